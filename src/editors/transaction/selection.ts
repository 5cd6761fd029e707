import { readFieldId, writeFieldId, type RowValues, type TransactionRow, type Viewing } from '../../contract/index.ts';
import { isOwn, taxForm } from '../../objects/index.ts';
import type { FieldHost } from '../../widgets/index.ts';
import { getEntryFields, getOwnKeyColumns, isChoosing } from './choosing.ts';
import type { Fields } from './fields.ts';
import type { RowStore } from './row-store.ts';
import type { ServerSide } from './server.ts';
import type { TransactionState } from './state.ts';
import type { StepLock } from './step-lock.ts';

/** One viewing of a card's document, as it is reported to the object's script. */
export type CardUsage = Omit<Viewing, 'USER_ID' | 'USER_NAME'> & { DOC_ID: string };

/** A list in which the user chooses rows and fills them in. The server gets the chosen rows when the user is done. */
export class Selection {
  /** Earlier versions of the rows that the user has changed, by form and row number. */
  private readonly touched = new Map<number, Map<number, TransactionRow>>();
  /** Values with which the fields of a newly chosen row begin, by form. */
  private readonly initialValues = new Map<number, RowValues>();

  constructor(
    private readonly transaction: TransactionState,
    private readonly lock: StepLock,
    private readonly server: ServerSide,
    private readonly fields: Fields,
    private readonly store: RowStore,
  ) {}

  /** Whether the user chooses rows in the list at hand. */
  get isOpen(): boolean {
    return isChoosing(this.transaction);
  }

  /** Opens the records of a lookup as a list. Rows that the form already has appear there as chosen. */
  open(records: readonly RowValues[]): Promise<boolean> {
    const { store, lock } = this;
    const { data, pages } = this.transaction;
    return lock.do('openSelection', async () => {
      const { formNo, above } = pages.current;
      const [key = ''] = getOwnKeyColumns(this.transaction.details, formNo);
      const newRow = await store.askForNewRow();
      const blank = { ...newRow.values };
      for (const { name } of getEntryFields(this.transaction.details, formNo)) blank[name] = '';
      this.initialValues.set(formNo, newRow.values);
      const own = store.list();
      const others = data.getRows(formNo).filter((row) => !own.includes(row));
      const offered = new Map(records.map((record) => [record[key], record]));
      const listed = own.filter(({ values }) => !offered.has(values[key]));
      let { domId } = newRow;
      for (const [name, values] of offered) {
        const ownRows = own.filter((row) => row.values[key] === name);
        const row = {
          ...structuredClone(newRow),
          domId: domId++,
          selected: 'N' as const,
          values: { ...blank, ...values },
        };
        listed.push(...(ownRows.length ? ownRows : [row]));
      }
      data.setRows(formNo, [...others, ...listed]);
      pages.open({ formNo, domId: 0, above, isSelection: true });
    });
  }

  /** The host for the inputs in the list. Typing into a row chooses it. */
  hostOf(formNo: number): FieldHost {
    const host = this.fields.hostOf(formNo);
    return {
      ...host,
      setValue: (fieldId, value) => {
        const { domId, name } = readFieldId(fieldId)!;
        if (host.getValue(fieldId) === value) return;
        this.touch(formNo, domId);
        host.setValue(fieldId, value);
        if (value.trim()) this.choose(formNo, domId, true, name);
      },
    };
  }

  /** Gives a row up if its fields have no values any more. Returns whether that was so. */
  dropEmpty(formNo: number, domId: number): boolean {
    const { values = {} } = this.transaction.data.getRow(formNo, domId) ?? {};
    const isEmpty = !getEntryFields(this.transaction.details, formNo).some(({ name }) => values[name]);
    if (isEmpty) this.choose(formNo, domId, false);
    return isEmpty;
  }

  private touch(formNo: number, domId: number): TransactionRow | undefined {
    const row = this.transaction.data.getRow(formNo, domId);
    const touched = this.touched.get(formNo) ?? new Map<number, TransactionRow>();
    this.touched.set(formNo, touched);
    if (row && !touched.has(domId)) touched.set(domId, structuredClone(row));
    return row;
  }

  /**
   * Chooses a row, or gives it up again. A row that is given up loses the values that were entered. `typedField` is the
   * field whose first character chooses the row: its item change will work out the row's worth.
   */
  choose(formNo: number, domId: number, isChosen = true, typedField = ''): void {
    const { fields } = this;
    const { data, events, isReadOnly } = this.transaction;
    const offeredRow = data.getRow(formNo, domId);
    if (isReadOnly || !offeredRow || isOwn(offeredRow) === isChosen) return;
    const row = this.touch(formNo, domId)!;
    row.selected = isChosen ? 'Y' : 'N';
    this.transaction.isChanged = true;
    const startValues = isChosen ? (this.initialValues.get(formNo) ?? {}) : {};
    // Documents are kept under the value of their field: a row that is chosen again still has them.
    const entryFields = getEntryFields(this.transaction.details, formNo).filter(
      ({ editStyle }) => editStyle !== 'attach',
    );
    const names = entryFields.map(({ name }) => name);
    const changedNames = names.filter((name) =>
      isChosen ? !row.values[name] : formNo !== taxForm && name !== 'tax_perc',
    );
    fields.replace(row, Object.fromEntries(changedNames.map((name) => [name, startValues[name] ?? ''])));
    fields.runObjectScript({ field: { formNo, domId, name: isChosen ? 'select' : 'deselect' } });
    if (!isChosen) fields.itemChanges.forgetRow(row);
    if (!isChosen || this.transaction.details.hasItemChange(formNo, typedField)) fields.clearRow(row);
    events.emit('selection', row);
  }

  /** Chooses a card because the user has viewed its documents, and reports the viewings to the object's script. */
  reportUsage(formNo: number, domId: number, usage: readonly CardUsage[]): void {
    if (!usage.length || !this.isOpen || this.transaction.details.getTabType(formNo) !== 'C') return;
    this.choose(formNo, domId);
    const field = { formNo, domId, name: '' };
    this.fields.runObjectScript({ field });
    this.fields.runObjectScript({ field, action: 'usagedata', value: JSON.stringify(usage) });
  }

  /** Chooses or gives up a row by its tick box. The values that a chosen row begins with cause an item change. */
  async tick(formNo: number, domId: number, isChosen: boolean): Promise<void> {
    this.choose(formNo, domId, isChosen);
    const { values = {} } = this.transaction.data.getRow(formNo, domId) ?? {};
    const filledField = getEntryFields(this.transaction.details, formNo).find(({ name }) => values[name]);
    if (isChosen && filledField) await this.fields.itemChange(writeFieldId({ formNo, domId, name: filledField.name }));
  }

  /** Sends the chosen rows to the server and closes the list. */
  done(): Promise<boolean> {
    const { lock } = this;
    const { pages } = this.transaction;
    return lock.do('doneSelection', async () => {
      await this.sendTouched(pages.current.formNo);
      this.close();
    });
  }

  /** Restores the rows as they were before, and closes the list. */
  cancel(): Promise<boolean> {
    const { lock } = this;
    const { data, details, pages } = this.transaction;
    return lock.do('cancelSelection', async () => {
      const { formNo } = pages.current;
      const before = [...(this.touched.get(formNo)?.values() ?? [])];
      const typed = before.flatMap(({ domId }) => data.getRow(formNo, domId) ?? []);
      data.merge(formNo, structuredClone(before));
      try {
        // The server may have received the typed values with an item change, so the earlier ones are sent again.
        if (!details.itemChanges || details.itemChanges.some((change) => Number(change.formNo) === formNo))
          await this.sendTouched(formNo);
      } catch (error) {
        data.merge(formNo, typed);
        throw error;
      }
      for (const row of before) this.fields.forgetChanges(row, row);
      this.close();
    });
  }

  get isTouched(): boolean {
    return Boolean(this.touched.get(this.transaction.pages.current.formNo)?.size);
  }

  private close(): void {
    const { data, pages } = this.transaction;
    const { formNo, isSelection } = pages.current;
    this.touched.delete(formNo);
    if (isSelection) {
      const own = data.getOwnRows(formNo).sort((one, other) => one.domId - other.domId);
      // The chosen rows become ordinary lines of the form.
      data.setRows(
        formNo,
        own.map((row) => ({ ...row, selected: undefined })),
      );
    }
    pages.close();
  }

  // Called only within a step

  private getTouched(formNo: number): TransactionRow[] {
    const { data } = this.transaction;
    const touched = this.touched.get(formNo) ?? new Map<number, TransactionRow>();
    return [...touched].flatMap(([domId, { values }]) => {
      const row = data.getRow(formNo, domId);
      if (row) return [row];
      // The missing row is reported only once, so that the user can go on without it.
      touched.delete(domId);
      const name = Object.values(values).find(Boolean) ?? '';
      throw new Error(`${name} is no longer in the list. Please look whether something else is to be chosen.`);
    });
  }

  /** Sends all rows that the user has changed to the server. */
  async sendTouched(formNo: number): Promise<void> {
    await this.dropUnchosen(formNo);
    const { server } = this;
    const { data } = this.transaction;
    const detail = this.getTouched(formNo).filter(isOwn);
    if (detail.length) data.merge(formNo, (await server.ask({ action: 'VALIDATE', formNo, detail })).rows);
  }

  /** Removes rows that are no longer chosen from the server's transaction. */
  async dropUnchosen(formNo: number): Promise<void> {
    const { server } = this;
    const { data } = this.transaction;
    const detail = this.getTouched(formNo).filter((row) => !isOwn(row));
    if (!detail.length) return;
    const { rows } = await server.ask({ action: 'DESELECT', formNo, detail });
    for (const row of detail) data.offerRow(row);
    // Rows of this list are left out, because the user may have typed more than the server knows.
    data.merge(
      formNo,
      rows.filter((row) => row.formNo !== formNo),
    );
  }
}
