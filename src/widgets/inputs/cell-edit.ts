import { equalsIgnoreCase, shownDay, withoutTime } from '../../base/index.ts';
import { VeltoDateBox } from './dates.ts';
import type { FieldHost, InputField } from './field.ts';
import { ListField } from './lists.ts';
import { NumberField, VeltoTextBox } from './text.ts';

/** A cell of a table: its value and the rules for it. */
export interface CellModel {
  colName: string;
  data: string;
  /** The text before it was edited. */
  originalText: string;
  isEditing?: boolean;
  /** The column has a look-up. */
  isPophelp?: boolean;
  isDropDownField?: boolean;
  isDateField?: boolean;
  isTextarea?: boolean;
  isProtect?: boolean;
  isMandatory?: boolean;
  isNumber?: boolean;
  /** The column takes part in item change. */
  isItemChanged?: boolean;
  /** "[subForm]" marks a column that a sub-form fills. The user cannot edit it. */
  format?: string;
  precision?: number;
  limit?: number;
  /** Display text to id, of a drop-down cell. */
  options?: ReadonlyMap<string, string>;
}

/** The table that owns the cells. */
export interface CellOwner {
  objName: string;
  formNo: string | number;
  modelOf(cell: HTMLElement): CellModel | undefined;
  /** Returns the error message for a mandatory cell that is left empty. */
  missingMessage(model: CellModel): string;
  itemChange(model: CellModel, cell: HTMLElement): Promise<void>;
  /** Enter moves to the next cell, as Tab does. Otherwise it ends the editing. */
  enterLeadsOn?: boolean;
  /** Creates the table's own input for a cell, a look-up for instance. Undefined means the usual one. */
  createInput?(model: CellModel, host: FieldHost): InputField | undefined;
}

/** True if the user may edit the cell. */
export const isEditable = (model: CellModel | undefined): model is CellModel =>
  model !== undefined && !model.isProtect && !equalsIgnoreCase(model.format, '[subForm]');

function createInput(model: CellModel, host: FieldHost): InputField {
  const settings = { fieldId: `cell.${model.colName}`, host };
  const { precision, limit: maxLength, options } = model;
  if (model.isDropDownField) return new ListField({ ...settings, options });
  if (model.isDateField) return new VeltoDateBox(settings);
  if (model.isNumber) return new NumberField({ ...settings, precision, maxLength });
  return new VeltoTextBox({ ...settings, maxLength, multiline: model.isTextarea });
}

/** Returns the error message for a cell's value, or the empty text if the value is valid. */
function faultOf({ data, isMandatory, isNumber }: CellModel, missingMessage: string): string {
  const text = data.trim();
  if (isMandatory && !text) return `*${missingMessage}`;
  const isNumeric = text !== '' && Number.isFinite(Number(text));
  return isNumber && !isNumeric ? '*Please Enter Numeric Value!' : '';
}

/** Shows the value of a cell that is not being edited. */
export function renderCell(cell: HTMLElement, { data, isDateField, options }: CellModel): void {
  const text = options && [...options].find(([, id]) => equalsIgnoreCase(id, data))?.[0];
  cell.textContent = text ?? (isDateField ? shownDay(withoutTime(data)) : data);
}

/** The editing of one cell, from the opening of its input until the value is committed or reverted. */
export class CellEdit {
  readonly input: InputField;
  private committing: Promise<boolean> | undefined;

  constructor(
    readonly cell: HTMLElement,
    readonly model: CellModel,
    private readonly owner: CellOwner,
    /** Called when the editing ends, before the input is removed. */
    private readonly onEnd: () => void,
  ) {
    const host: FieldHost = {
      getValue: () => model.data,
      setValue: (_, value) => void (model.data = value),
      itemChange: async () => {},
    };
    model.originalText = model.data;
    model.isEditing = true;
    this.input = owner.createInput?.(model, host) ?? createInput(model, host);
    this.input.control.setAttribute('aria-label', model.colName);
  }

  showInput(): void {
    const { control, element } = this.input;
    // The text stays under the input, so that no row or column changes its size: a page that moves loses clicks.
    this.cell.append(element);
    control.focus();
    (control as Partial<HTMLInputElement>).select?.();
  }

  /** True until the entered value is checked and its item change is answered. */
  get isCommitting(): boolean {
    return this.committing !== undefined;
  }

  /**
   * Commits the entered value. The input stays open if the value is wrong, and until the item change is answered. False
   * if the value is wrong.
   */
  commit(): Promise<boolean> {
    this.committing ??= this.checkAndChange().finally(() => (this.committing = undefined));
    return this.committing;
  }

  private async checkAndChange(): Promise<boolean> {
    const { cell, input, model, owner } = this;
    input.commit();
    const fault = input.shownFault ? `*${input.shownFault}` : faultOf(model, owner.missingMessage(model));
    this.showFault(fault);
    if (fault) return false;
    const isSame = equalsIgnoreCase(model.data.trim(), model.originalText.trim());
    if ((model.isPophelp || model.isItemChanged) && !isSame) {
      input.readOnly = true;
      await owner.itemChange(model, cell).finally(() => this.end());
    } else this.end();
    return true;
  }

  /** Brings the old value back, also in the table's record. The input stays open if that value is wrong, too. */
  revert(): void {
    const { input, model, owner } = this;
    input.restore(model.originalText);
    model.data = model.originalText;
    if (!faultOf(model, owner.missingMessage(model))) this.end();
    this.showFault('');
  }

  private end(): void {
    this.onEnd();
    this.model.isEditing = false;
    this.input.dispose();
    renderCell(this.cell, this.model);
  }

  private showFault(fault: string): void {
    const { objName, formNo } = this.owner;
    const line = document.getElementById(`veltoDataTable-errorMsg-${objName}-${formNo}`);
    if (line) line.textContent = fault;
  }
}
