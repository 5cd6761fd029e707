import { readFieldId, writeFieldId, type RowValues, type TransactionRow, type Viewing } from '../../contract/index.ts';
import { isOwn, taxForm } from '../../objects/index.ts';
import type { FieldHost } from '../../widgets/index.ts';
import { getEntryFields, getOwnKeyColumns, isChoosing } from './choosing.ts';
import type { Fields } from './fields.ts';
import type { RowStore } from './row-store.ts';
import type { ServerSide } from './server.ts';
import type { TransactionState } from './state.ts';
import type { StepLock } from './step-lock.ts';

/** One viewing of a card's document, as the object's script gets it. */
export type CardUsage = Omit<Viewing, 'USER_ID' | 'USER_NAME'> & { DOC_ID: string };

/** A list in which the user chooses rows and fills them in where they stand. The server takes it in as a whole. */
export class Selection {
  /** Rows that the user has touched, as they were before: by form and row number. */
  private readonly touched = new Map<number, Map<number, TransactionRow>>();
  /** First values in the fields of a chosen row, by form. */
  private readonly beginnings = new Map<number, RowValues>();

  constructor(
    private readonly state: TransactionState,
    private readonly lock: StepLock,
    private readonly server: ServerSide,
    private readonly fields: Fields,
    private readonly store: RowStore,
  ) {}

  /** Whether the user chooses rows in the list at hand. */
  get isOpen(): boolean {
    return isChoosing(this.state);
  }

  /** Opens the records of a lookup as a list. Rows that the form already has show there as chosen. */
  open(records: readonly RowValues[]): Promise<boolean> {
    const { store, lock } = this;
    const { data, way } = this.state;
    return lock.do('openSelection', async () => {
      const { formNo, above } = way.place;
      const [key = ''] = getOwnKeyColumns(this.state.details, formNo);
      const begun = await store.askNew();
      const blank = { ...begun.values };
      for (const { name } of getEntryFields(this.state.details, formNo)) blank[name] = '';
      this.beginnings.set(formNo, begun.values);
      const own = store.list();
      const others = data.getRows(formNo).filter((row) => !own.includes(row));
      const offered = new Map(records.map((record) => [record[key], record]));
      const listed = own.filter(({ values }) => !offered.has(values[key]));
      let { domId } = begun;
      for (const [name, values] of offered) {
        const known = own.filter((row) => row.values[key] === name);
        const row = {
          ...structuredClone(begun),
          domId: domId++,
          selected: 'N' as const,
          values: { ...blank, ...values },
        };
        listed.push(...(known.length ? known : [row]));
      }
      data.setRows(formNo, [...others, ...listed]);
      way.enter({ formNo, domId: 0, above, isSelection: true });
    });
  }

  /** The host for the inputs in the list. Typing into a row chooses it. */
  hostOf(formNo: number): FieldHost {
    const host = this.fields.hostOf(formNo);
    return {
      ...host,
      setValue: (fieldId, value) => {
        const { domId } = readFieldId(fieldId)!;
        if (host.getValue(fieldId) === value) return;
        this.touch(formNo, domId);
        host.setValue(fieldId, value);
        if (value.trim()) this.choose(formNo, domId);
      },
      itemChange: async (name, rowId) => {
        const domId = parseInt(rowId, 10);
        const { values = {} } = this.state.data.getRow(formNo, domId) ?? {};
        // A row without any typed value is no longer chosen.
        if (getEntryFields(this.state.details, formNo).some((field) => values[field.name]))
          await host.itemChange(name, rowId);
        else this.choose(formNo, domId, false);
      },
    };
  }

  private touch(formNo: number, domId: number): TransactionRow | undefined {
    const row = this.state.data.getRow(formNo, domId);
    const touched = this.touched.get(formNo) ?? new Map<number, TransactionRow>();
    this.touched.set(formNo, touched);
    if (row && !touched.has(domId)) touched.set(domId, structuredClone(row));
    return row;
  }

  /** Takes a row in, or gives it back to those that are only offered, without what was typed into it. */
  choose(formNo: number, domId: number, isWanted = true): void {
    const { fields } = this;
    const { data, events, isReadOnly } = this.state;
    const known = data.getRow(formNo, domId);
    if (isReadOnly || !known || isOwn(known) === isWanted) return;
    const row = this.touch(formNo, domId)!;
    row.selected = isWanted ? 'Y' : 'N';
    this.state.isChanged = true;
    const begun = isWanted ? (this.beginnings.get(formNo) ?? {}) : {};
    // Documents are kept under the value of their field: a row that is chosen again still has them.
    const entered = getEntryFields(this.state.details, formNo).filter(({ editStyle }) => editStyle !== 'attach');
    const names = entered.map(({ name }) => name);
    const concerned = names.filter((name) =>
      isWanted ? !row.values[name] : formNo !== taxForm && name !== 'tax_perc',
    );
    fields.replace(row, Object.fromEntries(concerned.map((name) => [name, begun[name] ?? ''])));
    fields.workOutHere({ field: { formNo, domId, name: isWanted ? 'select' : 'deselect' } });
    if (!isWanted) fields.forgetRow(row);
    events.emit('selection', row);
  }

  /** The user has looked at what a card has to show: that chooses the card, and the object's script hears of it. */
  takeUsage(formNo: number, domId: number, usage: readonly CardUsage[]): void {
    if (!usage.length || !this.isOpen || this.state.details.getTabType(formNo) !== 'C') return;
    this.choose(formNo, domId);
    const field = { formNo, domId, name: '' };
    this.fields.workOutHere({ field });
    this.fields.workOutHere({ field, action: 'usagedata', value: JSON.stringify(usage) });
  }

  /** The user ticks a row. What it is worth follows from what it begins with. */
  async tick(formNo: number, domId: number, isWanted: boolean): Promise<void> {
    this.choose(formNo, domId, isWanted);
    const { values = {} } = this.state.data.getRow(formNo, domId) ?? {};
    const filled = getEntryFields(this.state.details, formNo).find(({ name }) => values[name]);
    if (isWanted && filled) await this.fields.itemChange(writeFieldId({ formNo, domId, name: filled.name }));
  }

  /** Done: the server takes in what was chosen, and the list closes. */
  done(): Promise<boolean> {
    const { lock } = this;
    const { way } = this.state;
    return lock.do('doneSelection', async () => {
      await this.tell(way.place.formNo);
      this.leave();
    });
  }

  /** Closes the list, with everything as it was before. */
  cancel(): Promise<boolean> {
    const { lock } = this;
    const { data, details, way } = this.state;
    return lock.do('cancelSelection', async () => {
      const { formNo } = way.place;
      const before = [...(this.touched.get(formNo)?.values() ?? [])];
      const typed = before.flatMap(({ domId }) => data.getRow(formNo, domId) ?? []);
      data.merge(formNo, structuredClone(before));
      try {
        // The server has already worked with the typed values, so it gets the earlier ones again.
        if (details.itemChanges.some((change) => Number(change.formNo) === formNo)) await this.tell(formNo);
      } catch (error) {
        data.merge(formNo, typed);
        throw error;
      }
      this.leave();
    });
  }

  get isTouched(): boolean {
    return Boolean(this.touched.get(this.state.way.place.formNo)?.size);
  }

  private leave(): void {
    const { data, way } = this.state;
    const { formNo, isSelection } = way.place;
    this.touched.delete(formNo);
    if (isSelection) {
      const own = data.getOwnRows(formNo).sort((one, other) => one.domId - other.domId);
      // The chosen rows become ordinary lines of the form.
      data.setRows(
        formNo,
        own.map((row) => ({ ...row, selected: undefined })),
      );
    }
    way.leave();
  }

  // Called only within a step

  private getTouched(formNo: number): TransactionRow[] {
    const { data } = this.state;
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

  /** Sends all rows that the user has touched to the server. */
  async tell(formNo: number): Promise<void> {
    await this.dropUnchosen(formNo);
    const { server } = this;
    const { data } = this.state;
    const detail = this.getTouched(formNo).filter(isOwn);
    if (detail.length) data.merge(formNo, (await server.ask({ action: 'VALIDATE', formNo, detail })).rows);
  }

  /** Removes rows that are no longer chosen from the server's transaction. */
  async dropUnchosen(formNo: number): Promise<void> {
    const { server } = this;
    const { data } = this.state;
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
