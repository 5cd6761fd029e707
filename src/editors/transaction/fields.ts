import { messageOf } from '../../base/index.ts';
import {
  readFieldId,
  readWarnings,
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
import { noAnswerYet, type Faults } from './faults.ts';
import { ItemChangeQueue, type FieldActivity } from './item-changes.ts';
import { runLocalItemChange, type LocalEvent } from './local-change.ts';
import type { ServerSide } from './server.ts';
import type { TransactionState } from './state.ts';
import type { Taxes } from './taxes.ts';
import { findWorth } from './worth.ts';

/** The fields of an open transaction: inputs read and write them here, and changes bring further values. */
export class Fields {
  private readonly changes = new ItemChangeQueue();
  /** Values that changed fields had before, by field id. They stay until the change is handled. */
  private readonly earlierValues = new Map<string, string>();
  /** Fields whose upload has failed while a step was waiting for it. */
  private readonly failedFields = new Set<string>();

  constructor(
    private readonly transaction: TransactionState,
    private readonly server: ServerSide,
    private readonly taxes: Taxes,
    private readonly faults: Faults,
  ) {}

  get(fieldId: string): string {
    return this.transaction.data.getValue(fieldId) ?? '';
  }

  /** Stores a value that the user has entered, and removes the field's fault. */
  set(fieldId: string, value: string): void {
    const { transaction } = this;
    const before = this.get(fieldId);
    if (transaction.isReadOnly || before === value) return;
    if (!this.earlierValues.has(fieldId)) this.earlierValues.set(fieldId, before);
    transaction.data.setValue(fieldId, value);
    transaction.isChanged = true;
    this.faults.set(fieldId, this.faults.getWarning(fieldId));
  }

  /** Sets fields to values that the user has not entered there, and refreshes their inputs. */
  fill(values: Record<string, string>): void {
    for (const [fieldId, value] of Object.entries(values)) this.set(fieldId, value);
    this.transaction.events.emit('fields', Object.keys(values));
  }

  /** Replaces values of a row, by column. */
  replace({ formNo, domId }: TransactionRow, values: RowValues): void {
    const valuesById = Object.entries(values).map(([name, value]) => [writeFieldId({ formNo, domId, name }), value]);
    this.fill(Object.fromEntries(valuesById) as RowValues);
  }

  /** The host for the inputs of a form's page. */
  hostOf(formNo: number): FieldHost {
    return {
      getValue: (fieldId) => this.get(fieldId),
      setValue: (fieldId, value) => this.set(fieldId, value),
      itemChange: (name, rowId) => this.itemChange(writeFieldId({ formNo, domId: parseInt(rowId, 10), name })),
      setFault: (fieldId, message) => this.faults.set(fieldId, message),
      warn: (fieldId, message) => this.faults.warn(fieldId, message),
      findRecord: (name, rowId, find) =>
        void this.itemChange(writeFieldId({ formNo, domId: parseInt(rowId, 10), name }), find),
      recordPicked: (fieldId, record) => this.server.isBypassed && this.fillFrom(readFieldId(fieldId)!, record),
    };
  }

  /** Fills read-only fields with the chosen record's values of the same names. Otherwise the server does this. */
  private fillFrom({ formNo, domId }: FieldId, record: PophelpRow): void {
    const fields = (this.transaction.details.getLayout(formNo)?.fields ?? []).filter(
      ({ name, readOnly }) => readOnly && name in record,
    );
    this.fill(Object.fromEntries(fields.map(({ name }) => [writeFieldId({ formNo, domId, name }), record[name]!])));
  }

  // Item changes

  /**
   * Updates other fields after the user has changed a field and left it. The object's script does its part at once. If
   * the server has a part, the change joins the queue: the promise resolves when the answer is in the fields, or when
   * the field shows why there is none. `find` first replaces a typed text by the record that it stands for, and
   * resolves to false if there is none.
   */
  async itemChange(fieldId: string, find?: (signal: AbortSignal) => Promise<boolean>): Promise<void> {
    const field = readFieldId(fieldId);
    const before = this.earlierValues.get(fieldId) ?? '';
    this.earlierValues.delete(fieldId);
    const { details, isReadOnly } = this.transaction;
    if (!field || isReadOnly) return;
    if (details.getField(field.formNo, field.name)?.editStyle === 'calc') this.evalQuantity(field);
    const isTax = field.formNo === taxForm && field.name === 'tax_perc';
    const isForServer = isTax || details.hasItemChange(field.formNo, field.name);
    const isDoneByScript = !find && this.runObjectScript({ field, before });
    if (!find && !isForServer) return;
    await this.changes.add(async (signal) => {
      if (!find) return this.updateFromServer(field, before, isDoneByScript, signal);
      if (!(await find(signal))) return;
      this.earlierValues.delete(fieldId);
      const isDoneNow = this.runObjectScript({ field, before });
      if (isForServer) await this.updateFromServer(field, before, isDoneNow, signal);
    });
  }

  /** Works out the value of a row from its quantity and landing rate. Forms name these fields alike. */
  private evalQuantity({ formNo, domId, name }: FieldId): void {
    const nameOf = (other: string) => name.replace('quantity', other);
    const numberIn = (other: string) =>
      Number(this.get(writeFieldId({ formNo, domId, name: nameOf(other) })).replaceAll(',', ''));
    const valueName = nameOf('value');
    if (valueName === name || !this.transaction.details.getField(formNo, valueName)) return;
    const value = numberIn('quantity') * numberIn('landing_rate');
    const text = Number.isFinite(value) ? value.toFixed(1) : '0.0';
    this.fill({ [writeFieldId({ formNo, domId, name: valueName })]: text });
  }

  /** Lets the object's script handle a change on the device. Returns whether it has changed any rows. */
  runObjectScript(event: LocalEvent): boolean {
    const { data, events } = this.transaction;
    const sent = structuredClone(data.getRows(event.field.formNo).filter(({ domId }) => domId === event.field.domId));
    const rows = runLocalItemChange(this.transaction, event);
    if (rows.length) events.emit('fields', data.applyItemChange(rows, sent, event.action ? undefined : event.field));
    return rows.length > 0;
  }

  /** Asks the server for the values that follow from a change, and puts them into the fields. */
  private async updateFromServer(
    field: FieldId,
    before: string,
    isDoneByScript: boolean,
    signal: AbortSignal,
  ): Promise<void> {
    const { server, taxes } = this;
    // The object's details end with the session, and with them the names of its amounts.
    const { data, details, events, kind, offline } = this.transaction;
    // The row whose worth is unknown without an answer. The object's script works out the worth of the changed row, but
    // not that of the whole transaction.
    const outdated = isDoneByScript ? { formNo: 1, domId: 1 } : field;
    const { formNo, domId } = field;
    const fieldId = writeFieldId(field);
    // After "Move On", the user's next step brings these values.
    if (signal.aborted || !data.getRow(formNo, domId)) return;
    if (server.isBypassed) return this.clearWorth(outdated);
    // In a list to choose from, only the changed row is sent and updated, because the user goes on typing in others.
    const isInSelection = isChoosing(this.transaction);
    const isAffected = (row: TransactionRow) => !isInSelection || row.formNo !== formNo || row.domId === domId;
    const sent = structuredClone(data.getRows(formNo).filter(isAffected));
    try {
      const isTax = formNo === taxForm;
      const rows = isTax
        ? await taxes.askItemChange(field, signal)
        : taxes.keepEntered(await server.askItemChange(field, sent, signal), field);
      if (!signal.aborted) events.emit('fields', data.applyItemChange(rows.filter(isAffected), sent, field));
    } catch (error) {
      const reason = error instanceof SuiteFailure ? error.reason : 'answer';
      if (signal.aborted) return;
      this.clearWorth(outdated, details);
      // After the sign-in, the user's next step brings the values.
      if (reason === 'session') return;
      const isWarned = error instanceof SuiteFailure && readWarnings(error.answer?.text ?? '').length > 0;
      const isRefused = reason === 'errors';
      const isLost = reason === 'network' || reason === 'poor';
      const isAsSent = this.get(fieldId) === sent.find((row) => row.domId === domId)?.values[field.name];
      if (isRefused && !isWarned && kind === 'process' && isAsSent) this.fill({ [fieldId]: before });
      // The message stands at the field: in front of the page, it would catch the keys of a user who types on.
      if (isRefused && !(error as SuiteFailure).isKnown) this.faults.set(fieldId, messageOf(error));
      else if (!isRefused && !(offline && isLost)) this.faults.set(fieldId, isOffline() ? 'Poor Network' : noAnswerYet);
    }
  }

  /** Clears the worth of a row and of the transaction, until the server has worked them out again. */
  clearWorth({ formNo, domId }: Pick<FieldId, 'formNo' | 'domId'>, details = this.transaction.details): void {
    const { data, events } = this.transaction;
    const cleared: string[] = [];
    const changed = data.getRow(formNo, domId);
    if (changed) this.taxes.clearAmounts(changed);
    for (const row of new Set([data.getRows(1)[0], changed])) {
      const name = row && findWorth(details, row.formNo)?.name;
      if (!name || !row.values[name]) continue;
      row.values[name] = '';
      cleared.push(writeFieldId({ ...row, name }));
    }
    events.emit('fields', cleared);
  }

  /** Clears the worth and the faults of a row that the user has given up. */
  clearRow(row: TransactionRow): void {
    const name = findWorth(this.transaction.details, row.formNo)?.name;
    if (name) row.values[name] = '';
    this.faults.clearRow(row);
  }

  /**
   * Runs an upload of a field, or the reading of its scale. The user's steps wait for it as they wait for item changes,
   * and "Move On" aborts the signal. If it rejects, the field shows the message, and one step stops there.
   */
  run(fieldId: string, activity: FieldActivity, work: (signal: AbortSignal) => Promise<void>): Promise<void> {
    this.faults.warn(fieldId, '');
    return this.changes.runBeside(activity, (signal) =>
      work(signal).catch((error) => {
        this.faults.warn(fieldId, messageOf(error));
        this.failedFields.add(fieldId);
      }),
    );
  }

  /** Resolves when no field is busy. Rejects if one has failed meanwhile, because the user has to see that first. */
  async waitUntilIdle(): Promise<void> {
    const { changes, failedFields } = this;
    const { events } = this.transaction;
    failedFields.clear();
    // The busy indicator would cover the box for the weight and the button that stops the scale.
    await changes.waitForScales();
    if (changes.activity) {
      events.emit('pending', changes.activity);
      await changes.waitUntilIdle();
      events.emit('pending', null);
    }
    for (const fieldId of failedFields) this.faults.takeWarning(fieldId);
    if (failedFields.size) throw new SuiteFailure('errors');
  }
  /** "Move On": the step that waits for item changes goes on at once, and brings their values with its answer. */
  moveOn(): void {
    this.changes.skip();
  }
}
