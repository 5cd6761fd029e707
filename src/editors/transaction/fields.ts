import { messageOf } from '../../base/index.ts';
import {
  readFieldId,
  writeFieldId,
  type FieldId,
  type PophelpRow,
  type RowValues,
  type TransactionRow,
} from '../../contract/index.ts';
import { isOffline, SuiteFailure } from '../../net/index.ts';
import { taxForm } from '../../objects/index.ts';
import type { FieldHost } from '../../widgets/index.ts';
import { isChoosing } from './choosing.ts';
import { notWorkedOut, type Faults } from './faults.ts';
import { ItemChangeQueue } from './item-changes.ts';
import { runLocalItemChange, type LocalEvent } from './local-change.ts';
import type { ServerSide } from './server.ts';
import type { TransactionState } from './state.ts';
import type { Taxes } from './taxes.ts';
import { findWorth } from './worth.ts';

/** The fields of an open transaction as inputs read and write them. */
export class Fields {
  private readonly changes = new ItemChangeQueue();
  /** Values of changed fields from before the change, until the server is told of it. */
  private readonly earlier = new Map<string, string>();

  constructor(
    private readonly state: TransactionState,
    private readonly server: ServerSide,
    private readonly taxes: Taxes,
    private readonly faults: Faults,
  ) {}

  get(fieldId: string): string {
    return this.state.data.getValue(fieldId) ?? '';
  }

  /** Keeps what the user types. */
  set(fieldId: string, value: string): void {
    const { state } = this;
    const before = this.get(fieldId);
    if (state.isReadOnly || before === value) return;
    if (!this.earlier.has(fieldId)) this.earlier.set(fieldId, before);
    state.data.setValue(fieldId, value);
    state.isChanged = true;
    this.faults.set(fieldId, '');
  }

  /** Gives fields values that the user has not typed into them. */
  fill(values: Record<string, string>): void {
    for (const [fieldId, value] of Object.entries(values)) this.set(fieldId, value);
    this.state.events.emit('fields', Object.keys(values));
  }

  /** Gives a row other values, by column. */
  replace({ formNo, domId }: TransactionRow, values: RowValues): void {
    const named = Object.entries(values).map(([name, value]) => [writeFieldId({ formNo, domId, name }), value]);
    this.fill(Object.fromEntries(named) as RowValues);
  }

  /** The host for the inputs of a form's page. */
  hostOf(formNo: number): FieldHost {
    return {
      getValue: (fieldId) => this.get(fieldId),
      setValue: (fieldId, value) => this.set(fieldId, value),
      itemChange: (name, rowId) => this.itemChange(writeFieldId({ formNo, domId: parseInt(rowId, 10), name })),
      setFault: (fieldId, message) => this.faults.set(fieldId, message),
      findRecord: (name, rowId, find) =>
        void this.itemChange(writeFieldId({ formNo, domId: parseInt(rowId, 10), name }), find),
      recordPicked: (fieldId, record) => this.server.isAlone && this.fillFrom(readFieldId(fieldId)!, record),
    };
  }

  /** Without the server, read-only fields take what the chosen record has under their names. */
  private fillFrom({ formNo, domId }: FieldId, record: PophelpRow): void {
    const fields = (this.state.details.getLayout(formNo)?.fields ?? []).filter(
      ({ name, readOnly }) => readOnly && name in record,
    );
    this.fill(Object.fromEntries(fields.map(({ name }) => [writeFieldId({ formNo, domId, name }), record[name]!])));
  }

  // Item changes

  /**
   * Works out what follows when the user has changed a field and left it. The device's part is in the fields at once.
   * If the server has a part, the change joins the queue: the promise resolves when the answer is in the fields, or
   * when the field shows why there is none. `find` first replaces the typed value.
   */
  async itemChange(fieldId: string, find?: (signal: AbortSignal) => Promise<boolean>): Promise<void> {
    const field = readFieldId(fieldId);
    const before = this.earlier.get(fieldId) ?? '';
    this.earlier.delete(fieldId);
    const { details, isReadOnly } = this.state;
    if (!field || isReadOnly) return;
    const isTax = field.formNo === taxForm && field.name === 'tax_perc';
    const isForServer = isTax || details.hasItemChange(field.formNo, field.name);
    const isWorkedOut = !find && this.workOutHere({ field, before });
    if (!find && !isForServer) return;
    await this.changes.add(async (signal) => {
      if (!find) return this.workOut(field, before, isWorkedOut, signal);
      if (!(await find(signal))) return;
      this.earlier.delete(fieldId);
      const isKnown = this.workOutHere({ field, before });
      if (isForServer) await this.workOut(field, before, isKnown, signal);
    });
  }

  /** Lets the object's script work out a change on the device. Returns false if no script has an answer. */
  workOutHere(event: LocalEvent): boolean {
    const { data, events } = this.state;
    const sent = structuredClone(data.getRows(event.field.formNo).filter(({ domId }) => domId === event.field.domId));
    const rows = runLocalItemChange(this.state, event);
    if (rows.length) events.emit('fields', data.applyItemChange(rows, sent));
    return rows.length > 0;
  }

  private async workOut(field: FieldId, before: string, isWorkedOut: boolean, signal: AbortSignal): Promise<void> {
    const { server, taxes } = this;
    const { data, events, kind, offline } = this.state;
    // The object's script has worked out the row's worth, but not that of the whole transaction.
    const unknown = isWorkedOut ? { formNo: 1, domId: 1 } : field;
    const { formNo, domId } = field;
    const fieldId = writeFieldId(field);
    // The user has moved on: his next step brings what follows.
    if (signal.aborted || !data.getRow(formNo, domId)) return;
    if (server.isAlone) return this.forgetWorth(unknown);
    // In a list to choose from, only the changed row is sent and updated, because the user goes on typing in others.
    const isInSelection = isChoosing(this.state);
    const isConcerned = (row: TransactionRow) => !isInSelection || row.formNo !== formNo || row.domId === domId;
    const sent = structuredClone(data.getRows(formNo).filter(isConcerned));
    try {
      const isTax = formNo === taxForm;
      const rows = isTax ? await taxes.workOut(field, signal) : await server.askItemChange(field, sent, signal);
      if (!signal.aborted) events.emit('fields', data.applyItemChange(rows.filter(isConcerned), sent));
    } catch (error) {
      const reason = error instanceof SuiteFailure ? error.reason : 'answer';
      if (signal.aborted || reason === 'session') return;
      this.forgetWorth(unknown);
      const isRefused = reason === 'errors';
      const isLost = reason === 'network' || reason === 'poor';
      const isAsSent = this.get(fieldId) === sent.find((row) => row.domId === domId)?.values[field.name];
      if (isRefused && kind === 'process' && isAsSent) this.fill({ [fieldId]: before });
      // The user types on: a message in front of the page would take his keys.
      if (isRefused && !(error as SuiteFailure).isKnown) this.faults.set(fieldId, messageOf(error));
      else if (!isRefused && !(offline && isLost))
        this.faults.set(fieldId, isOffline() ? 'Poor Network' : notWorkedOut);
    }
  }

  /** Clears the worth of a row and of the transaction, until the server has worked them out again. */
  forgetWorth({ formNo, domId }: Pick<FieldId, 'formNo' | 'domId'>): void {
    const { data, details, events } = this.state;
    const forgotten: string[] = [];
    const changed = data.getRow(formNo, domId);
    if (changed) this.taxes.forgetAmounts(changed);
    for (const row of new Set([data.getRows(1)[0], changed])) {
      const name = row && findWorth(details, row.formNo)?.name;
      if (!name || !row.values[name]) continue;
      row.values[name] = '';
      forgotten.push(writeFieldId({ ...row, name }));
    }
    events.emit('fields', forgotten);
  }

  /** Clears the worth and the faults of a row that the user has given up. */
  forgetRow(row: TransactionRow): void {
    const name = findWorth(this.state.details, row.formNo)?.name;
    if (name) row.values[name] = '';
    this.faults.forgetRow(row);
  }

  /** Resolves when no item change is under way. */
  async settle(): Promise<void> {
    if (!this.changes.isBusy) return;
    const { events } = this.state;
    events.emit('pending', 'item change');
    await this.changes.settle();
    events.emit('pending', null);
  }
  /** "Move On": the step that waits goes on at once, and the server works out the rest with it. */
  moveOn(): void {
    this.changes.skip();
  }
}
