import { escapeXml, xmlElement } from '../base/index.ts';
import {
  readFieldId,
  readTransaction,
  writeAttributeNode,
  writeFieldId,
  writeFieldParameters,
  writeRow,
  writeTransaction,
  type FormLayout,
  type RowState,
  type TransactionRow,
} from '../contract/index.ts';
import { isOffline } from '../offline/index.ts';
import { getPrimaryKeyValue } from './keys.ts';

/** Transactions are edited row by row, wizards and processes choose among rows. */
export type EditorKind = 'trans' | 'wizard' | 'process';

/** Form 1 of a transaction that the server has not been asked for. */
export function writeBlankForm(objName: string, { fields }: FormLayout): string {
  return [
    "<?xml version='1.0' encoding='UTF-8'?>",
    '<DocumentRoot><description>Datawindow Root</description>',
    '<group0><description>Group0 description</description>',
    '<Header0><description>Header0 members</description>',
    `<Detail1 objName='${escapeXml(objName)}' objContext='1' dbID='' domID='1'>`,
    "<attribute selected='N' updateFlag='A' status='N' pkNames='' />",
    ...fields.map(({ name }) => xmlElement(name, {})),
    '</Detail1></Header0></group0></DocumentRoot>',
  ].join('');
}

/** Rows that a finished editor hands over: a transaction's own, or those that a wizard has chosen. */
const filterSelectedDetails = (rows: TransactionRow[], kind: EditorKind): TransactionRow[] =>
  kind === 'trans'
    ? rows.filter(({ state }) => state && state.updateFlag !== '' && state.updateFlag !== 'D')
    : rows.filter(({ selected }) => selected !== 'N');

const isStateName = (name: string): name is Exclude<keyof RowState, 'pkNames'> =>
  name === 'selected' || name === 'updateFlag' || name === 'status';

/**
 * Rows of an open transaction with the values that the user sees. A widget finds its value by its own field id.
 */
export class FormDataMap {
  currentForm = 1;
  /** Number of the row at hand. */
  currentRow = 1;
  /** Fields that must still be filled, by field id or by bare name. */
  readonly mandatory = new Map<string, string>();
  private readonly forms = new Map<number, TransactionRow[]>();
  /** Fields that each item change brought back. */
  private readonly returned = new Map<string, string[]>();

  /** Takes in an answer of the server: the form asked for, and others that it tells of. */
  load(formNo: number, text: string): TransactionRow[] {
    const { rows } = readTransaction(text);
    const told = new Set([formNo, ...rows.map((row) => row.formNo)]);
    for (const no of told) this.forms.set(no, rows.filter((row) => row.formNo === no)); // prettier-ignore
    return this.getRows(formNo);
  }

  /** Takes in a whole transaction. A form that it does not tell of has no rows. */
  saveAllFormDataMap(text: string, formCount: number): void {
    for (let formNo = 1; formNo <= formCount; formNo++) this.forms.set(formNo, []);
    this.load(1, text);
  }

  clear(): void {
    this.forms.clear();
    this.mandatory.clear();
    this.returned.clear();
  }

  getRows(formNo: number): TransactionRow[] {
    return this.forms.get(formNo) ?? [];
  }
  setRows(formNo: number, rows: TransactionRow[]): void {
    this.forms.set(formNo, rows);
  }
  getRow(formNo: number, domId: number): TransactionRow | undefined {
    return this.getRows(formNo).find((row) => row.domId === domId);
  }
  /** Puts a row in the place of the one with its number, or behind the last, and makes it the row at hand. */
  putRow(row: TransactionRow): void {
    const rows = [...this.getRows(row.formNo)];
    const at = rows.findIndex(({ domId }) => domId === row.domId);
    rows.splice(at < 0 ? rows.length : at, 1, row);
    this.setRows(row.formNo, rows);
    this.currentForm = row.formNo;
    this.currentRow = row.domId;
  }
  removeRow(formNo: number, domId: number): void {
    this.setRows(formNo, this.getRows(formNo).filter((row) => row.domId !== domId)); // prettier-ignore
  }
  /** Rows that are not deleted. */
  countRows(formNo: number): number {
    return this.getRows(formNo).filter(({ state }) => state?.updateFlag !== 'D').length;
  }
  /** Rows of a sub-form that hang on the row above with that key. */
  getSubRows(formNo: number, parentKeyCol: string, key: string): TransactionRow[] {
    return this.getRows(formNo).filter(({ values }) => getPrimaryKeyValue(parentKeyCol, values) === key);
  }
  /** Takes in an answer that tells of the rows under one key alone. */
  loadSubRows(formNo: number, parentKeyCol: string, key: string, text: string): TransactionRow[] {
    const before = new Set(this.getSubRows(formNo, parentKeyCol, key));
    const others = this.getRows(formNo).filter((row) => !before.has(row));
    this.setRows(formNo, [...others, ...readTransaction(text).rows.filter((row) => row.formNo === formNo)]);
    return this.getSubRows(formNo, parentKeyCol, key);
  }
  /** Number for a new row. */
  getNextDomId(formNo: number): number {
    return Math.max(0, ...this.getRows(formNo).map(({ domId }) => domId)) + 1;
  }
  /** Chooses every row of a selection, or none. */
  selectRows(formNo: number, selected: 'Y' | 'N'): void {
    for (const row of this.getRows(formNo)) row.selected = selected;
  }

  /** Null when there is no such row or column. */
  getValue(fieldId: string): string | null {
    const field = readFieldId(fieldId);
    const row = field && this.getRow(field.formNo, field.domId);
    if (!row) return null;
    const { name } = field;
    if (name in row.values) return row.values[name]!;
    if (name === 'domID') return String(row.domId);
    if (!row.state) return null;
    if (name === 'ATTRIBUTE_NODE') return writeAttributeNode(row.state);
    return name === 'pkNames' ? row.state.pkNames.join(':') : isStateName(name) ? row.state[name] : null;
  }

  /** A row that nobody has told of begins here. */
  setValue(fieldId: string, value: string): void {
    const field = readFieldId(fieldId);
    if (!field) throw new Error(`${fieldId} names no field`);
    const { formNo, domId, name } = field;
    let row = this.getRow(formNo, domId);
    if (!row) this.setRows(formNo, [...this.getRows(formNo), (row = { formNo, domId, dbId: '', values: {} })]);
    if (row.state && !(name in row.values) && isStateName(name)) {
      row.state[name] = value;
      return;
    }
    if (row.state?.updateFlag === '' && row.values[name] !== value) row.state.updateFlag = 'E';
    row.values[name] = value;
  }

  /** First column of the form's first row that has a value and is not hidden. */
  getFirstVisibleField(formNo: number): string | null {
    const values = this.getRows(formNo)[0]?.values ?? {};
    const isVisible = (name: string) => (values[`${name}~visible~`] ?? '1') === '1';
    return Object.keys(values).find((name) => !name.includes('~') && values[name] && isVisible(name)) ?? null;
  }

  /** A form as it is stored and sent. With a row number only that row. */
  getFormXml(formNo: number, domId?: number): string {
    return writeTransaction({ rows: this.getRows(formNo).filter((row) => domId === undefined || row.domId === domId) });
  }
  /** Element of one row; the empty text when there is none. */
  getCurrentDomIdString(formNo: number, domId: number, withTaxes = true): string {
    const row = this.getRow(formNo, domId);
    return row ? writeRow(withTaxes ? row : { ...row, taxes: '' }) : '';
  }
  /** What a finished editor hands over. */
  generateAllFormXML(kind: EditorKind): string {
    const rows = filterSelectedDetails([...this.forms.values()].flat(), kind);
    return `<DocumentRoot>${rows.map((row) => writeRow(row)).join('')}</DocumentRoot>`;
  }
  /** The chosen rows of a process. */
  getProcessXml(objName: string): string {
    const rows = filterSelectedDetails([...this.forms.values()].flat(), 'process');
    return `<Root>${rows.map((row) => writeRow({ ...row, dbId: '', selected: 'Y' }, objName)).join('')}</Root>`;
  }
  /** Fields of the form at hand, as a step of the editor sends them in its body. */
  getFieldParameters(): string {
    return new URLSearchParams(this.getRows(this.currentForm).flatMap(writeFieldParameters)).toString();
  }

  /**
   * Takes over what the server has worked out, and gives the ids of the fields that changed. `sent` is the XML that the
   * item change went out with: what the user has typed since then stays.
   */
  applyItemChange(answer: string, sent: string, itemChangeKey: string): string[] {
    const before = readTransaction(sent).rows;
    const changed: string[] = [];
    for (const row of readTransaction(answer).rows) {
      const { formNo, domId } = row;
      const own = this.getRow(formNo, domId);
      if (!own) {
        this.setRows(formNo, [...this.getRows(formNo), row]);
        continue;
      }
      const known = before.find((other) => other.formNo === formNo && other.domId === domId) ?? own;
      own.state = row.state ?? own.state;
      for (const [name, value] of Object.entries(row.values)) {
        if (value === own.values[name] || known.values[name] !== own.values[name]) continue;
        own.values[name] = value;
        changed.push(writeFieldId({ formNo, domId, name }));
      }
    }
    this.returned.set(itemChangeKey, [...(this.returned.get(itemChangeKey) ?? []), ...changed]);
    return changed;
  }

  /** What an item change has filled need not be filled by the user any more. */
  removeItmChangeMandatoryFieldsFromMandatoryMap(itemChangeKey: string): void {
    for (const fieldId of this.returned.get(itemChangeKey) ?? []) {
      this.mandatory.delete(fieldId);
      this.mandatory.delete(fieldId.slice(fieldId.lastIndexOf('.') + 1));
    }
    this.returned.delete(itemChangeKey);
  }

  /** Without a network, dates and kinds of a day's work follow the forms in front. */
  getOfflineFieldValue(fieldName: string, value: string): string {
    if (!isOffline()) return value;
    const told = (formNo: number, name: string) => {
      const row = formNo === this.currentForm ? this.getRow(formNo, this.currentRow) : this.getRows(formNo)[0];
      return row?.values[name] ?? '';
    };
    const dates = ['work_date', 'event_date', 'travel_date'];
    if (dates.includes(fieldName)) return dates.map((name) => told(1, name)).find(Boolean) ?? value;
    return fieldName === 'activity_code' || fieldName === 'event_type' ? told(2, 'activity_code') || value : value;
  }
}
