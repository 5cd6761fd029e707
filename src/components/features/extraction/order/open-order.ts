import { inject, Injectable, signal } from '@angular/core';
import {
  readFinishAnswer,
  readFormLayout,
  readItemChangeFields,
  readPophelpInfo,
  readTransaction,
  writeFieldParameters,
  writeTransaction,
  type FormLayout,
  type ItemChangeField,
  type RowValues,
  type ServerError,
  type TransactionRow,
} from '../../../../contract/index.ts';
import { page } from '../../../core/page.ts';
import { EditorPophelpService, type EditorData } from './editor-pophelp-service.ts';
import { EditorRequestService, Refusal } from './editor-request-service.ts';

const noLayout: FormLayout = { fields: [], groupBoxes: [], keyFields: [] };

export const rowKeyOf = ({ formNo, domId }: Pick<TransactionRow, 'formNo' | 'domId'>): string => `${formNo}_${domId}`;

const unreadable = new Error('The answer of the server cannot be read. Please try again.');
function readRows(text: string): TransactionRow[] {
  try {
    return readTransaction(text).rows;
  } catch {
    throw unreadable;
  }
}

/** The rows of an order, as the device keeps them. */
export interface KeptOrder {
  header: TransactionRow;
  lines: readonly TransactionRow[];
  removed: readonly TransactionRow[];
}

/**
 * The rows of an open order: a header (form 1) and its lines (form 2). The suite keeps the same rows under the editor's
 * id; requests go to it one after the other.
 */
@Injectable()
export class OpenOrder {
  private readonly requests = inject(EditorRequestService);
  private readonly popHelp = inject(EditorPophelpService);
  readonly layouts = signal<readonly [FormLayout, FormLayout]>([noLayout, noLayout]);
  readonly header = signal<TransactionRow | null>(null);
  readonly lines = signal<readonly TransactionRow[]>([]);
  /** Saved lines that the user has deleted. */
  private removed: readonly TransactionRow[] = [];
  private itemChangeList: readonly ItemChangeField[] = [];
  private compData!: EditorData;
  private last: Promise<unknown> = Promise.resolve();
  /** Values that the suite has of each row, by its key. */
  private readonly known = new Map<string, RowValues>();

  get isReadOnly(): boolean {
    return this.compData.EDIT_FLAG === 'V';
  }

  async open(compData: EditorData): Promise<void> {
    this.compData = this.popHelp.compData = compData;
    const { OBJ_NAME, PK_VALUES, EDIT_FLAG } = compData;
    const tell = (ACTION: string, FORM_NO = '') => this.requests.sendRequest({ ACTION, OBJ_NAME, FORM_NO });
    const [header, detail, lookups, itemChanges] = await Promise.all([
      tell('OBJ_METADATA', '1'),
      tell('OBJ_METADATA', '2'),
      tell('OBJ_POPHELPINFO_ALL'),
      tell('OBJ_ITEMCHANGE_DET'),
    ]);
    try {
      this.popHelp.pophelpDataList = readPophelpInfo(lookups);
      this.itemChangeList = readItemChangeFields(itemChanges);
    } catch {
      throw unreadable;
    }
    const layouts = [readFormLayout(header), readFormLayout(detail)] as const;
    const first = readRows(await this.ask('FIRST_CALL', 1, { PKVLAUE: PK_VALUES && `${PK_VALUES}:` }));
    const lines = EDIT_FLAG === 'A' ? [] : readRows(await this.ask('GET_DETAIL_FORM_DATA', 2));
    if (!first[0] || !layouts[0].fields.length) throw unreadable;
    this.layouts.set(layouts);
    this.header.set(first[0]);
    this.lines.set(lines.filter(({ formNo }) => formNo === 2));
    this.noteKnown([first[0], ...this.lines()]);
  }
  private noteKnown(rows: readonly TransactionRow[]): void {
    for (const row of rows) this.known.set(rowKeyOf(row), row.values);
  }

  private ask(ACTION: string, formNo: number, rest: Record<string, string> = {}): Promise<string> {
    const { OBJ_NAME, EDITOR_ID, EDIT_FLAG } = this.compData;
    return this.requests.sendRequest({ ACTION, OBJ_NAME, EDITOR_ID, EDIT_FLAG, FORM_NO: String(formNo), ...rest });
  }

  /** Sends a request when the earlier ones are answered. A server that no longer has the order gets it anew. */
  private askInTurn(action: string, formNo: number, tell: () => Record<string, string>): Promise<string> {
    const run = async () => {
      try {
        return await this.ask(action, formNo, tell());
      } catch (error) {
        if (!(error instanceof Refusal) || error.errors[0]?.id !== 'EDITOR' || this.isReadOnly) throw error;
        await this.tellAnew();
        return this.ask(action, formNo, tell());
      }
    };
    const answer = this.last.then(run, run);
    this.last = answer;
    return answer;
  }

  private async tellAnew(): Promise<void> {
    const rows = [this.header()!, ...this.lines(), ...this.removed];
    const ALL_FORM_XML = writeTransaction({ editFlag: this.compData.EDIT_FLAG, rows });
    this.noteKnown(rows);
    await this.ask('CREATE_WIZARD_BEAN', 1, { ALL_FORM_XML, NO_OF_FORMS: this.compData.NO_OF_FORMS });
  }

  /** The rows that the device has to keep. */
  get work(): KeptOrder {
    return { header: this.header()!, lines: this.lines(), removed: this.removed };
  }
  /**
   * Goes on with an order that was entered earlier. The suite gets it anew only when it no longer has it. It may have
   * saved the order, and then saves no second one.
   */
  async resume({ header, lines, removed }: KeptOrder): Promise<void> {
    this.header.set(header);
    this.lines.set(lines);
    this.removed = removed;
    this.known.clear();
    await this.onItemChange(header, 'itm_defaultedit');
  }

  rowsOf(formNo: number): readonly TransactionRow[] {
    return formNo === 1 ? [this.header()!] : this.lines();
  }
  private update(change: (row: TransactionRow) => TransactionRow): void {
    this.header.update((row) => row && change(row));
    this.lines.update((rows) => rows.map(change));
  }

  setValues(row: TransactionRow, values: RowValues): void {
    const key = rowKeyOf(row);
    this.update((one) => (rowKeyOf(one) === key ? { ...one, values: { ...one.values, ...values } } : one));
  }

  /** Takes the rows of the suite's answer. Values that were entered and not sent yet stay. */
  private take(text: string, sent: readonly TransactionRow[]): void {
    const told = new Map(readRows(text).map((row) => [rowKeyOf(row), row]));
    const before = new Map(sent.map((row) => [rowKeyOf(row), row.values]));
    this.update((row) => {
      const key = rowKeyOf(row);
      const [answered, known] = [told.get(key), this.known.get(key) ?? before.get(key) ?? {}];
      if (!answered) return row;
      this.known.set(key, answered.values);
      const typed = Object.entries(row.values).filter(([name, value]) => known[name] !== value);
      return { ...row, ...answered, values: { ...answered.values, ...Object.fromEntries(typed) } };
    });
  }

  private async askAboutRows(
    action: string,
    rows: () => readonly TransactionRow[],
    rest: Record<string, string> = {},
  ): Promise<void> {
    let sent: TransactionRow[] = [];
    const text = await this.askInTurn(action, rows()[0]!.formNo, () => {
      // The answer may change the other form, too.
      sent = [this.header()!, ...this.lines()];
      this.noteKnown(rows());
      return { ...rest, DETAIL_XML: writeTransaction({ editFlag: this.compData.EDIT_FLAG, rows: [...rows()] }) };
    });
    this.take(text, sent);
  }

  hasItemChange(formNo: number, name: string): boolean {
    return this.itemChangeList.some((field) => Number(field.formNo) === formNo && field.fieldName === name);
  }

  /**
   * Runs the object's own script on the device after a change. Values for columns that the row does not have go to the
   * header.
   */
  async changeLocally({ formNo, domId, values }: TransactionRow, field: string, value: string): Promise<void> {
    if (!('runLocalItemChange' in window)) return;
    const objName = this.compData.OBJ_NAME;
    const changed = await page.runLocalItemChange({ objName, formNo, domId, field, value, values });
    const own = Object.entries(changed).filter(([name]) => name in values);
    const others = Object.entries(changed).filter(([name]) => !(name in values));
    if (own.length) this.setValues({ formNo, domId } as TransactionRow, Object.fromEntries(own));
    if (others.length) this.setValues(this.header()!, Object.fromEntries(others));
  }

  /** Has the suite work out the values that depend on a field. */
  onItemChange({ formNo, domId }: TransactionRow, field: string): Promise<void> {
    const about = { FIELD_NAME: field, DOM_ID: String(domId) };
    return this.askAboutRows('ITEM_CHANGE', () => this.rowsOf(formNo), about);
  }

  /** Has rows of one form checked, and keeps the errors of each. True when there are none. */
  async validate(rows: readonly TransactionRow[]): Promise<boolean> {
    if (!rows.length) return true;
    const keys = new Set(rows.map(rowKeyOf));
    const current = () => this.rowsOf(rows[0]!.formNo).filter((row) => keys.has(rowKeyOf(row)));
    try {
      await this.askAboutRows('VALIDATE', current);
      this.keepErrors(rows, []);
      return true;
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      this.keepErrors(rows, error.errors);
      return false;
    }
  }

  private keepErrors(rows: readonly TransactionRow[], errors: readonly ServerError[]): void {
    for (const row of rows) {
      const own = errors.filter(({ domId }) => (domId === undefined ? row === rows[0] : domId === row.domId));
      if (own.length) this.requests.addResponseToValidationMap(rowKeyOf(row), own);
      else this.requests.removeResponseFromValidationMap(rowKeyOf(row));
    }
  }

  private async loadBlankRow(): Promise<TransactionRow> {
    const next = Math.max(0, ...[...this.lines(), ...this.removed].map(({ domId }) => domId)) + 1;
    const [row] = readRows(await this.askInTurn('BLANK_DOM_FOR_ADD', 2, () => ({ LAST_DOM_ID: String(next) })));
    if (!row) throw unreadable;
    return row;
  }

  async addNewDetailRow(): Promise<TransactionRow> {
    const row = await this.loadBlankRow();
    this.lines.update((rows) => [...rows, row]);
    return row;
  }

  /** Removes rows from the order once the suite has accepted that. */
  async removeRows(rows: readonly TransactionRow[]): Promise<void> {
    if (!rows.length) return;
    const state = { selected: 'N', status: 'N', pkNames: [] };
    const deleted = rows.map((row) => ({ ...row, state: { ...state, ...row.state, updateFlag: 'D' } }));
    await this.askAboutRows('DESELECT', () => deleted);
    const keys = new Set(rows.map(rowKeyOf));
    this.lines.update((all) => all.filter((row) => !keys.has(rowKeyOf(row))));
    this.removed = [...this.removed, ...deleted];
    for (const key of keys) this.requests.removeResponseFromValidationMap(key);
  }

  /** Replaces all lines. Values for columns that a line does not have are left out. */
  async replaceLines(values: readonly RowValues[]): Promise<void> {
    const blank = await this.loadBlankRow();
    const rows = values.map((told, index) => {
      const known = Object.entries(told).filter(([name]) => name in blank.values);
      return { ...blank, domId: blank.domId + index, values: { ...blank.values, ...Object.fromEntries(known) } };
    });
    await this.removeRows(this.lines());
    this.lines.set(rows);
    if (rows[0]) await this.onItemChange(rows[0], 'itm_defaultedit');
    await this.validate(this.lines());
  }

  /** Saves the order, and gives its key. */
  async finish(): Promise<string> {
    const text = await this.askInTurn('finish', this.lines().length ? 2 : 1, () =>
      Object.fromEntries(
        (this.lines().length ? this.lines() : [this.header()!]).flatMap((row) => writeFieldParameters(row)),
      ),
    );
    let key = '';
    try {
      key = readFinishAnswer(text).tranId;
    } catch {
      throw unreadable;
    }
    if (!key) throw new Error('The server has not saved the order. Please try again.');
    return key;
  }
}
