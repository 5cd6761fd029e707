import { checkNull, equalsIgnoreCase, parseDataModelJsonToOptionMap, shownDay } from '../../base/index.ts';
import { Widget } from '../../kit/index.ts';
import { VeltoDateBox } from './dates.ts';
import type { FieldHost, InputField } from './field.ts';
import { ListField, loadScopeDataList } from './lists.ts';
import { NumberField, VeltoTextBox } from './text.ts';

/** A cell of a table: its value and the rules for it. */
export interface CellModel {
  colName: string;
  data: string;
  /** The text before it was edited. */
  originalText: string;
  isEditing?: boolean;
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

const isEditable = (model: CellModel | undefined) =>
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

/** Returns the nearest cell for which `fits` is true, in reading order or in the column. */
function findCell(from: Element, step: 'next' | 'previous', inColumn: boolean, fits: (cell: HTMLElement) => boolean) {
  const sibling = `${step}ElementSibling` as const;
  const column = [...from.parentElement!.children].indexOf(from);
  for (let cell: Element | null | undefined = from; cell;) {
    const row: Element | null = cell.parentElement![sibling];
    if (inColumn) cell = row?.children[column];
    else cell = cell[sibling] ?? (step === 'next' ? row?.firstElementChild : row?.lastElementChild);
    if (cell && fits(cell as HTMLElement)) return cell as HTMLElement;
  }
  return null;
}

const isCell = (target: EventTarget | null): target is HTMLElement =>
  target instanceof HTMLElement && target.matches('td, [role=gridcell]');

/**
 * Lets the cells of a table be edited in place: one at a time, with the inputs of forms. Tab leads to the table, arrows
 * from cell to cell, Enter into one and out again.
 */
export class VeltoCustomCell {
  private edit: { cell: HTMLElement; model: CellModel; input: InputField } | undefined;
  private committing: Promise<boolean> | undefined;
  /** The cell that had the focus last. */
  private lastCell: HTMLElement | undefined;

  constructor(
    private readonly table: HTMLElement,
    private readonly owner: CellOwner,
  ) {
    table.tabIndex = 0;
    table.addEventListener('focusin', ({ target }) => this.onFocusIn(target));
    table.addEventListener('click', ({ target }) => {
      const cell = (target as Element).closest<HTMLElement>('td, [role=gridcell]');
      if (cell && cell !== this.edit?.cell) void this.onClick(cell, true);
    });
    table.addEventListener('keydown', (event) => this.onKey(event));
    table.addEventListener('focusout', ({ relatedTarget }) => this.onFocusOut(relatedTarget as Element | null));
  }

  private async onClick(cell: HTMLElement, isPressed = false): Promise<void> {
    const started = await this.startEdit(cell);
    if (!started && !this.edit) this.goTo(cell);
    const input = this.edit?.input;
    // The picker opens for a press only. Keyboard users type the date.
    if (started && isPressed && input instanceof VeltoDateBox) input.openPicker();
  }

  /** When Tab reaches the table, the focus goes to the cell that had it last. */
  private onFocusIn(target: EventTarget | null): void {
    if (target === this.table) {
      const first = this.table.querySelector<HTMLElement>('td, [role=gridcell]');
      const cell = this.lastCell?.isConnected ? this.lastCell : first;
      if (cell) this.goTo(cell);
    } else this.table.tabIndex = -1;
  }

  private goTo(cell: HTMLElement): void {
    this.lastCell = cell;
    cell.tabIndex = -1;
    cell.focus();
  }

  /** Opens the input of a cell. False when the cell cannot be edited, or when the cell before has a wrong value. */
  async startEdit(cell: HTMLElement): Promise<boolean> {
    const model = this.owner.modelOf(cell);
    if (!isEditable(model) || !(await this.commitOnce())) return false;
    const edited = model!;
    const host: FieldHost = {
      getValue: () => edited.data,
      setValue: (_, value) => void (edited.data = value),
      itemChange: async () => {},
    };
    edited.originalText = edited.data;
    edited.isEditing = true;
    const input = this.owner.createInput?.(edited, host) ?? createInput(edited, host);
    input.control.setAttribute('aria-label', edited.colName);
    this.edit = { cell, model: edited, input };
    // The text stays under the input, so that no row or column changes its size: a page that moves loses clicks.
    cell.append(input.element);
    input.control.focus();
    (input.control as Partial<HTMLInputElement>).select?.();
    return true;
  }

  /** Shows the value of a cell that is not being edited. */
  render(cell: HTMLElement, { data, isDateField, options }: CellModel): void {
    const text = options && [...options].find(([, id]) => equalsIgnoreCase(id, data))?.[0];
    cell.textContent = text ?? (isDateField ? shownDay(data) : data);
  }

  /**
   * Commits the edited cell. Its input stays open if the value is wrong, and until the item change is answered. False
   * if the value is wrong.
   */
  private commitOnce(): Promise<boolean> {
    this.committing ??= this.commit().finally(() => (this.committing = undefined));
    return this.committing;
  }

  private async commit(): Promise<boolean> {
    if (!this.edit) return true;
    const { cell, model, input } = this.edit;
    input.commit();
    const fault = input.error ? `*${input.error}` : faultOf(model, this.owner.missingMessage(model));
    this.showFault(fault);
    if (fault) return false;
    const isSame = equalsIgnoreCase(model.data.trim(), model.originalText.trim());
    if ((model.isPophelp || model.isItemChanged) && !isSame) {
      input.readOnly = true;
      await this.owner.itemChange(model, cell).finally(() => this.endEdit());
    } else this.endEdit();
    return true;
  }

  private endEdit(): void {
    const { cell, model, input } = this.edit!;
    this.edit = undefined;
    model.isEditing = false;
    input.dispose();
    this.render(cell, model);
  }

  private revert(): void {
    const { model, input } = this.edit!;
    model.data = model.originalText;
    const fault = faultOf(model, this.owner.missingMessage(model));
    if (fault) input.refresh();
    else this.endEdit();
    this.showFault('');
  }

  private showFault(fault: string): void {
    const { objName, formNo } = this.owner;
    const line = document.getElementById(`veltoDataTable-errorMsg-${objName}-${formNo}`);
    if (line) line.textContent = fault;
  }

  private onFocusOut(next: Element | null): void {
    if (!this.table.contains(next)) this.table.tabIndex = 0;
    if (!this.edit || this.edit.cell.contains(next)) return;
    // A list that the cell has opened is still part of the editing.
    const popup = next?.closest('dialog');
    if (!popup || popup.contains(this.table)) void this.commitOnce();
  }

  private onKey(event: KeyboardEvent): void {
    // The input has handled the key.
    if (event.defaultPrevented) return;
    if (this.committing) return event.preventDefault();
    const isHandled = this.edit
      ? this.onEditKey(event, this.edit)
      : isCell(event.target) && this.onCellKey(event, event.target);
    if (!isHandled) return;
    event.preventDefault();
    event.stopPropagation();
  }

  private onCellKey(event: KeyboardEvent, cell: HTMLElement): boolean {
    const { key } = event;
    if (event.ctrlKey || event.altKey || event.metaKey) return false;
    if (key === 'Enter' || key === 'F2') void this.onClick(cell);
    else if ([...key].length === 1 && key !== ' ') {
      // The input is there before the browser types the character.
      void this.startEdit(cell);
      return false;
    } else if (!key.startsWith('Arrow')) return false;
    else {
      const step = /Up|Left/.test(key) ? 'previous' : 'next';
      const next = findCell(cell, step, /Up|Down/.test(key), () => true);
      if (next) this.goTo(next);
    }
    return true;
  }

  private onEditKey(
    { ctrlKey, key, shiftKey }: KeyboardEvent,
    { cell, model }: { cell: HTMLElement; model: CellModel },
  ): boolean {
    const leadsOn = key === 'Tab' || (key === 'Enter' && !ctrlKey && this.owner.enterLeadsOn);
    if (key === 'Escape') {
      this.revert();
      if (!this.edit) this.goTo(cell);
    } else if (key === 'Enter' && !shiftKey && !leadsOn)
      void this.commitOnce().then((isCommitted) => isCommitted && this.goTo(cell));
    else if (leadsOn || (/^Arrow(Up|Down)$/.test(key) && !model.isDropDownField)) {
      const back = key === 'ArrowUp' || (leadsOn && shiftKey);
      const next = findCell(cell, back ? 'previous' : 'next', !leadsOn, (other) =>
        isEditable(this.owner.modelOf(other)),
      );
      // Behind the last cell Tab leaves the table.
      if (!next && key === 'Tab') return false;
      if (next) void this.startEdit(next);
      else if (leadsOn) void this.commitOnce().then((isCommitted) => isCommitted && this.goTo(cell));
    } else return false;
    return true;
  }
}

/** A cell that only shows its value. */
export const VeltoCustomTextCell = {
  /** Shows the list's text for a value; of several values, the first one. */
  async viewValue(listName: string, cell: HTMLElement, value: string): Promise<void> {
    const options = parseDataModelJsonToOptionMap(await loadScopeDataList(listName, true));
    const texts = new Map([...options].map(([text, id]) => [id, text]));
    const [first = '', ...others] = value.split(',').map((id) => texts.get(checkNull(id)) ?? id);
    cell.textContent = others.length ? `${first}...` : first;
  },
};

/** Base of the app's own tables. It passes clicks on the rows of the body to the subclass. */
export abstract class AbstractDataGrid extends Widget<HTMLTableElement> {
  readonly selectedRows = new Set<number>();

  constructor(table: HTMLTableElement) {
    super(table);
    const onRow = (run: (index: number, event: MouseEvent) => void) => (event: MouseEvent) => {
      const row = (event.target as Element).closest('td')?.closest('tr');
      if (row?.parentElement?.matches('tbody')) run(row.sectionRowIndex, event);
    };
    this.listen(
      table,
      'click',
      onRow((index) => this.onRowClick(index)),
    );
    this.listen(
      table,
      'dblclick',
      onRow(() => this.onRowDoubleClick()),
    );
    const openMenu = (index: number, event: MouseEvent) => {
      event.preventDefault();
      this.onRowContextMenu(index, event.clientX, event.clientY);
    };
    this.listen(table, 'contextmenu', onRow(openMenu));
  }

  protected abstract onRowClick(index: number): void;
  protected abstract onRowDoubleClick(): void;
  protected abstract onRowContextMenu(index: number, x: number, y: number): void;
}
