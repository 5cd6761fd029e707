import {
  readFieldId,
  writeAttributeNode,
  writeFieldId,
  writeReportHeader,
  writeRow,
  writeTransaction,
  type FieldId,
  type FormField,
  type RowState,
  type TransactionRow,
} from '../contract/index.ts';
import { getPrimaryKeyValue } from './keys.ts';

/** Transactions are edited row by row, wizards and processes choose among rows. */
export type EditorKind = 'trans' | 'wizard' | 'process';

/** Creates an empty row on the device, without asking the server. */
export const createBlankRow = (formNo: number, domId: number, fields: FormField[]): TransactionRow => ({
  formNo,
  domId,
  dbId: '',
  state: { selected: 'N', updateFlag: 'A', status: 'N', pkNames: [] },
  values: Object.fromEntries(fields.map(({ name }) => [name, ''])),
});

/** Whether a row belongs to the transaction. Other rows are only offered, for the user to choose from. */
export const isOwn = ({ selected }: TransactionRow): boolean => selected !== 'N';

export const isRemoved = ({ state }: TransactionRow): boolean => state?.updateFlag === 'D';

const isStateName = (name: string): name is Exclude<keyof RowState, 'pkNames'> =>
  name === 'selected' || name === 'updateFlag' || name === 'status';

/** Changes of a row that the server has not got yet. */
interface UnsentRow {
  /** Whether the server has not got the row at all. */
  isNew: boolean;
  /** Columns that have changed since the row was last sent. */
  names: Set<string>;
}

const rowKeyOf = ({ formNo, domId }: Pick<TransactionRow, 'formNo' | 'domId'>) => `${formNo}.${domId}`;

/** Rows of an open transaction, by form, as the user sees them. A widget finds its value by its own field id. */
export class FormDataMap {
  private readonly forms = new Map<number, TransactionRow[]>();
  /** Rows that the user has removed and the database still has. */
  private removed: TransactionRow[] = [];
  /** Rows with changes that the server has not got yet, by `rowKeyOf`. */
  private readonly unsent = new Map<string, UnsentRow>();

  /** `parentKeyColOf` returns the columns by which a sub-form's rows name the row above, or nothing for a main form. */
  constructor(private readonly parentKeyColOf: (formNo: number) => string | undefined = () => undefined) {}

  /**
   * Takes an answer of the server: replaces the rows of the requested form, and of other forms that it has rows of. In
   * a sub-form, the answer may have only the rows under one row above: all others stay. So does what the user has
   * entered in other rows, and has not sent yet.
   */
  load(formNo: number, rows: TransactionRow[]): TransactionRow[] {
    this.replaceForms(
      formNo,
      [...rows].sort((one, other) => one.domId - other.domId),
    );
    return this.getRows(formNo);
  }
  private replaceForms(formNo: number, rows: readonly TransactionRow[]): void {
    for (const loadedForm of new Set([formNo, ...rows.map((row) => row.formNo)])) {
      const formRows = rows.filter((row) => row.formNo === loadedForm);
      const others = this.getRowsUnderOthers(loadedForm, formRows);
      this.setRows(loadedForm, [...others, ...this.keepUnsent(loadedForm, [...others, ...formRows], formRows)]);
    }
  }

  /**
   * Returns answered rows of a form with the entries that the server has not got yet. `present` are the rows that the
   * form will have: new rows that it lacks are added.
   */
  private keepUnsent(
    formNo: number,
    present: readonly TransactionRow[],
    answered: readonly TransactionRow[],
  ): TransactionRow[] {
    const before = this.getRows(formNo);
    const rows = answered.map((row) => {
      const names = this.unsent.get(rowKeyOf(row))?.names;
      const earlier = before.find(({ domId }) => domId === row.domId);
      if (!names || !earlier || earlier === row) return row;
      const kept = { ...row, state: row.state && { ...row.state }, values: { ...row.values } };
      for (const name of names) this.changeValue(kept, name, earlier.values[name] ?? '');
      return kept;
    });
    const isMissing = (row: TransactionRow) =>
      this.unsent.get(rowKeyOf(row))?.isNew && !present.some(({ domId }) => domId === row.domId);
    return [...rows, ...before.filter(isMissing)];
  }

  /** Adds a new row, which the server may not have before it is sent. */
  addRow(row: TransactionRow): void {
    this.putRow(row);
    this.unsent.set(rowKeyOf(row), { isNew: true, names: new Set() });
  }
  /** Rows of a form with changes that the server has not got yet. */
  getUnsentRows(formNo: number): TransactionRow[] {
    return this.getRows(formNo).filter((row) => this.unsent.has(rowKeyOf(row)));
  }
  /** Notes that these rows go to the server now. Returns a function to be called if they do not arrive. */
  markSent(rows: readonly TransactionRow[]): () => void {
    const sent = rows.flatMap((row): [string, UnsentRow][] => {
      const changes = this.unsent.get(rowKeyOf(row));
      return changes ? [[rowKeyOf(row), changes]] : [];
    });
    for (const [key] of sent) this.unsent.delete(key);
    return () => {
      for (const [key, { isNew, names }] of sent)
        this.unsent.set(key, { isNew, names: new Set([...names, ...(this.unsent.get(key)?.names ?? [])]) });
    };
  }

  /** Rows of a sub-form that belong to other rows above than the answered ones. */
  private getRowsUnderOthers(formNo: number, answered: readonly TransactionRow[]): TransactionRow[] {
    const columns = this.parentKeyColOf(formNo);
    if (!columns) return [];
    const keyOf = ({ values }: TransactionRow) => getPrimaryKeyValue(columns, values);
    const [keys, ids] = [new Set(answered.map(keyOf)), new Set(answered.map(({ domId }) => domId))];
    return this.getRows(formNo).filter((row) => !keys.has(keyOf(row)) && !ids.has(row.domId));
  }

  /**
   * Updates or adds some rows of a form and keeps its other rows, in their order. Other forms in the answer are
   * replaced as by `load`.
   */
  merge(formNo: number, rows: TransactionRow[]): void {
    // The caller has sent these rows, or brings earlier ones back.
    this.markSent(rows);
    const newRows = new Map(rows.filter((row) => row.formNo === formNo).map((row) => [row.domId, row]));
    const all = this.getRows(formNo).map((row) => newRows.get(row.domId) ?? row);
    const presentIds = new Set(all.map(({ domId }) => domId));
    const added = [...newRows.values()].filter(({ domId }) => !presentIds.has(domId));
    this.replaceForms(formNo, [...all, ...added, ...rows.filter((row) => row.formNo !== formNo)]);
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
  /** Replaces the row with the same number, or adds the row at the end. */
  putRow(row: TransactionRow): void {
    const rows = [...this.getRows(row.formNo)];
    const at = rows.findIndex(({ domId }) => domId === row.domId);
    rows.splice(at < 0 ? rows.length : at, 1, row);
    this.setRows(row.formNo, rows);
  }
  removeRow(row: TransactionRow): void {
    this.unsent.delete(rowKeyOf(row));
    const others = this.getRows(row.formNo).filter(({ domId }) => domId !== row.domId);
    this.setRows(row.formNo, others);
    this.rememberRemoved(row);
  }
  /** Sets the rows of a stored transaction, of which the user may have removed some. */
  restoreRows(formNo: number, rows: readonly TransactionRow[]): void {
    this.setRows(
      formNo,
      rows.filter((row) => !isRemoved(row)),
    );
    this.removed = [...this.removed, ...rows.filter(isRemoved)];
  }
  /** Returns a function that brings the present rows back, after a step that has failed halfway. */
  rememberRows(): () => void {
    const { removed } = this;
    const forms = [...this.forms];
    return () => {
      for (const [formNo, rows] of forms) this.setRows(formNo, rows);
      this.removed = removed;
    };
  }
  private rememberRemoved(row: TransactionRow): void {
    const { formNo, domId, dbId, state } = row;
    // A server may leave the key of saved rows empty.
    const isSaved = dbId || (state?.status === 'O' && state.updateFlag !== 'A');
    if (!state || !isSaved) return;
    const others = this.removed.filter((other) => other.formNo !== formNo || other.domId !== domId);
    this.removed = [...others, { ...row, selected: undefined, state: { ...state, updateFlag: 'D' } }];
  }

  /** Removes a chosen row from the transaction, and offers it again. */
  offerRow(row: TransactionRow): void {
    this.rememberRemoved(row);
    this.putRow({ ...row, selected: 'N' });
  }

  /** Rows of a form that belong to the transaction: without those that are only offered. */
  getOwnRows(formNo: number): TransactionRow[] {
    return this.getRows(formNo).filter(isOwn);
  }
  /** The rows to save: those of all forms that belong to the transaction, and the removed ones. */
  getSavedRows(): TransactionRow[] {
    const isNoLongerOwn = ({ formNo, domId }: TransactionRow) => {
      const row = this.getRow(formNo, domId);
      return !row || !isOwn(row);
    };
    // Tax lines are saved inside their rows.
    const rows = [...this.forms.values()].flat().filter((row) => row.formNo > 0 && isOwn(row));
    return [...rows, ...this.removed.filter(isNoLongerOwn)];
  }

  /** Rows of a sub-form that belong to the row with that key in the form above. */
  getSubRows(formNo: number, parentKeyCol: string, key: string): TransactionRow[] {
    return this.getRows(formNo).filter(({ values }) => getPrimaryKeyValue(parentKeyCol, values) === key);
  }
  /**
   * Replaces the rows of a sub-form that belong to one parent key. They may have been loaded without that key before,
   * when it was not known yet.
   */
  loadSubRows(formNo: number, parentKeyCol: string, key: string, rows: TransactionRow[]): TransactionRow[] {
    const replaced = new Set(this.getSubRows(formNo, parentKeyCol, key));
    const loadedIds = new Set(rows.map(({ domId }) => domId));
    const isKeyless = ({ values }: TransactionRow) => !getPrimaryKeyValue(parentKeyCol, values).replaceAll(':', '');
    const others = this.getRows(formNo).filter(
      (row) => !replaced.has(row) && !(isKeyless(row) && loadedIds.has(row.domId)),
    );
    const answered = rows.filter((row) => row.formNo === formNo).sort((one, other) => one.domId - other.domId);
    this.setRows(formNo, [...others, ...this.keepUnsent(formNo, [...others, ...answered], answered)]);
    return this.getSubRows(formNo, parentKeyCol, key);
  }
  /** Number for a new row. Those of removed rows are not given again. */
  getNextDomId(formNo: number): number {
    const numbered = [...this.getRows(formNo), ...this.removed.filter((row) => row.formNo === formNo)];
    return Math.max(0, ...numbered.map(({ domId }) => domId)) + 1;
  }

  /** Value of a field; null when there is no such row or column. */
  getValue(fieldId: string): string | null {
    const field = readFieldId(fieldId);
    const row = field && this.getRow(field.formNo, field.domId);
    if (!row) return null;
    const { name } = field;
    if (name in row.values) return row.values[name]!;
    if (name === 'domID') return String(row.domId);
    if (!row.state) return null;
    if (name === 'ATTRIBUTE_NODE') return writeAttributeNode(row.state);
    if (name === 'pkNames') return row.state.pkNames.join(':');
    return isStateName(name) ? row.state[name] : null;
  }

  /** Sets the value of a field. The row is created if it does not exist. */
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
    const changes = this.unsent.get(rowKeyOf(row)) ?? { isNew: false, names: new Set() };
    if (row.values[name] !== value) this.unsent.set(rowKeyOf(row), changes);
    changes.names.add(name);
    this.changeValue(row, name, value);
  }
  private changeValue(row: TransactionRow, name: string, value: string): void {
    if (row.state?.updateFlag === '' && row.values[name] !== value) row.state.updateFlag = 'E';
    row.values[name] = value;
  }

  /** XML of a form's rows, as lookups send it. With a row number, only that row. */
  getFormXml(formNo: number, domId?: number): string {
    return writeTransaction({ rows: this.getRows(formNo).filter((row) => domId === undefined || row.domId === domId) });
  }
  /** The chosen rows of a process, and the field that has changed. */
  getProcessXml(objName: string, { formNo, name }: FieldId): string {
    const rows = [...this.forms.values()].flat().filter(isOwn);
    const written = rows.map((row) => writeRow({ ...row, dbId: '', selected: 'Y' }, objName));
    return writeReportHeader(objName, name, formNo, written.join(''));
  }

  /** Hides and shows fields of a row as the answer says, and returns the ids of those that have changed. */
  private applyVisibility(current: TransactionRow, { hidden = [], values }: TransactionRow): string[] {
    const before = current.hidden ?? [];
    if (!before.length && !hidden.length) return [];
    current.hidden = [...before.filter((name) => !(name in values)), ...hidden];
    const toggled = [...before, ...hidden].filter((name) => before.includes(name) !== current.hidden!.includes(name));
    const { formNo, domId } = current;
    return toggled.map((name) => writeFieldId({ formNo, domId, name }));
  }

  /**
   * Applies the values that the server has calculated after a change, and gives the ids of the changed fields. `sent`
   * are the rows as they were sent: fields and tax lines that the user has changed since then keep his values. An
   * answer that locks no sub-forms of the row with the changed field unlocks them. `isNewer` tells which fields were
   * changed after the one that the answer is about: they keep their values, too.
   */
  applyItemChange(
    rows: TransactionRow[],
    sent: TransactionRow[],
    field?: FieldId,
    isNewer: (field: FieldId) => boolean = () => false,
  ): string[] {
    const changed: string[] = [];
    for (const row of rows) {
      const { formNo, domId } = row;
      const current = this.getRow(formNo, domId);
      if (!current) {
        this.setRows(formNo, [...this.getRows(formNo), row]);
        continue;
      }
      const sentRow = sent.find((other) => other.formNo === formNo && other.domId === domId) ?? current;
      current.state = row.state ?? current.state;
      if (row.taxes !== undefined && sentRow.taxes === current.taxes) current.taxes = row.taxes;
      changed.push(...this.applyVisibility(current, row));
      const isChangedRow = formNo === field?.formNo && domId === field.domId;
      const unlocked = isChangedRow && current.values.protect_subform ? { protect_subform: '' } : {};
      for (const [name, value] of Object.entries({ ...unlocked, ...row.values })) {
        if (value === current.values[name] || sentRow.values[name] !== current.values[name]) continue;
        if (isNewer({ formNo, domId, name })) continue;
        current.values[name] = value;
        changed.push(writeFieldId({ formNo, domId, name }));
      }
    }
    return changed;
  }
}
