import { debugLog, messageOf } from '../../base/index.ts';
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
import { populateItemChangeFields, taxForm } from '../../objects/index.ts';
import { ItemChanges, noAnswerYet, type FieldActivity, type QuestionEnd } from '../../transactions/index.ts';
import type { FieldHost } from '../../widgets/index.ts';
import { isChoosing } from './choosing.ts';
import { poorNetwork, type Faults } from './faults.ts';
import { runLocalItemChange, type LocalEvent } from './local-change.ts';
import type { ServerSide } from './server.ts';
import type { TransactionState } from './state.ts';
import type { Taxes } from './taxes.ts';
import { findWorth } from './worth.ts';

/** Column of the tax lines that the user may change. */
const taxPercentage = 'tax_perc';

/** Steps that send rows, or save the transaction. */
const sendingSteps = [
  'next',
  'previous',
  'saveRow',
  'goToRow',
  'leaveList',
  'openSubForm',
  'doneSelection',
  'recalculateTaxes',
  'finish',
];

const rowKeyOf = ({ formNo, domId }: Pick<FieldId, 'formNo' | 'domId'>) => `${formNo}.${domId}`;

/** The fields of an open transaction: inputs read and write them here, and changes bring further values. */
export class Fields {
  readonly itemChanges = new ItemChanges({
    handRows: () => this.handRows(),
    hasItemChange: (field) => this.hasItemChange(field),
    ask: (field, signal) => this.askServer(field, signal),
    showMissing: (field, isMissing) => this.showMissing(field, isMissing),
  });
  private readonly activities = this.itemChanges.activities;
  /**
   * The latest change of each field: the field that shows its messages, its value before, and whether the object's
   * script has worked out the row.
   */
  private readonly changes = new Map<string, { shownAt: string; before: string; isDoneByScript: boolean }>();
  /** Rows whose worth was cleared because the server has refused a value. */
  private readonly refusedRows = new Set<string>();
  /** The total of the transaction that was cleared because of one row. */
  private clearedTotal: { by: string; value: string } | null = null;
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
      setValue: (fieldId, value) => {
        if (value !== this.get(fieldId)) this.itemChanges.noteEntry(fieldId);
        this.set(fieldId, value);
      },
      itemChange: (name, rowId) => this.itemChange(writeFieldId({ formNo, domId: parseInt(rowId, 10), name })),
      setFault: (fieldId, message) => this.faults.set(fieldId, message),
      warn: (fieldId, message) => this.faults.warn(fieldId, message),
      repeatsSearches: true,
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
   * the server has a part, it is asked: the promise resolves when the answer is in the fields, or when the field shows
   * why there is none. `find` first replaces a typed text by the record that it stands for. It resolves to false if
   * there is none, and rejects if the search has failed.
   */
  async itemChange(fieldId: string, find?: (signal: AbortSignal) => Promise<boolean>): Promise<void> {
    const changedField = readFieldId(fieldId);
    const before = this.earlierValues.get(fieldId) ?? '';
    this.earlierValues.delete(fieldId);
    const { details, isReadOnly } = this.transaction;
    if (!changedField || isReadOnly) return;
    const { formNo, name } = changedField;
    if (details.getField(formNo, name)?.editStyle === 'calc') this.evalQuantity(changedField);
    // A tax line belongs to the row that it taxes. It is asked about even after the list of tax lines has closed.
    const field = formNo === taxForm && name === taxPercentage ? { ...this.taxes.taxedRow, name } : changedField;
    const runScript = () => {
      const isDoneByScript = this.runObjectScript({ field: changedField, before });
      this.changes.set(writeFieldId(field), { shownAt: fieldId, before, isDoneByScript });
    };
    if (!find) runScript();
    if (!find && !this.mayHaveItemChange(field)) return;
    const findAndRun = async (signal: AbortSignal) => {
      if (!(await find!(signal))) return null;
      this.earlierValues.delete(fieldId);
      runScript();
      return this.get(fieldId);
    };
    await this.itemChanges.add(field, this.get(writeFieldId(field)), find && findAndRun);
  }

  private isTax({ formNo, name }: FieldId): boolean {
    return name === taxPercentage && !this.transaction.details.getField(formNo, name);
  }
  /** Whether other values follow from a field. True while the list of these fields is missing. */
  private mayHaveItemChange(field: FieldId): boolean {
    const { details } = this.transaction;
    return this.isTax(field) || !details.itemChanges || details.hasItemChange(field.formNo, field.name);
  }
  private async hasItemChange(field: FieldId): Promise<boolean | null> {
    const { details, objName, offline } = this.transaction;
    if (!details.itemChanges)
      await populateItemChangeFields(objName, {}, { details, quiet: true }).catch((error) =>
        debugLog(messageOf(error)),
      );
    if (!details.itemChanges) return null;
    if (!this.mayHaveItemChange(field)) return false;
    if (!offline?.isInOfflineEdit) return true;
    // A waiting transaction reaches the server only by the sync, which works out all that is missing.
    this.clearOutdated(field);
    return false;
  }
  private async handRows(): Promise<boolean> {
    const { server } = this;
    await server.catchUp(true).catch((error) => debugLog(messageOf(error)));
    return !server.isBypassed;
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
  private async askServer(field: FieldId, signal: AbortSignal): Promise<QuestionEnd> {
    const { server, taxes } = this;
    // The object's details end with the session, and with them the names of its amounts.
    const { data, details, events, kind } = this.transaction;
    const { formNo, domId } = field;
    const fieldId = writeFieldId(field);
    if (!data.getRow(formNo, domId)) return 'answered';
    // In a list to choose from, only the changed row is sent and updated, because the user goes on typing in others.
    const isInSelection = isChoosing(this.transaction);
    const isAffected = (row: TransactionRow) => !isInSelection || row.formNo !== formNo || row.domId === domId;
    const taxLines = this.isTax(field) ? data.getRows(taxForm) : [];
    const sent = structuredClone([...data.getRows(formNo).filter(isAffected), ...taxLines]);
    const isNewer = (other: FieldId) => this.itemChanges.isNewer(writeFieldId(other), field);
    try {
      const rows = this.isTax(field)
        ? await taxes.askItemChange(field, signal)
        : taxes.keepEntered(await server.askItemChange(field, sent, signal), field);
      if (signal.aborted) return 'unanswered';
      events.emit('fields', data.applyItemChange(rows.filter(isAffected), sent, field, isNewer));
      return 'answered';
    } catch (error) {
      const reason = error instanceof SuiteFailure ? error.reason : 'answer';
      if (signal.aborted) return 'unanswered';
      this.clearOutdated(field, details);
      if (reason !== 'errors') return reason === 'network' ? 'unreachable' : 'unanswered';
      this.refusedRows.add(rowKeyOf(field));
      const isWarned = readWarnings((error as SuiteFailure).answer?.text ?? '').length > 0;
      const isAsSent = this.get(fieldId) === sent.find((row) => row.domId === domId)?.values[field.name];
      if (!isWarned && kind === 'process' && isAsSent)
        this.fill({ [fieldId]: this.changes.get(fieldId)?.before ?? '' });
      // The message stands at the field: in front of the page, it would catch the keys of a user who types on.
      if (!(error as SuiteFailure).isKnown) this.faults.set(fieldId, messageOf(error));
      return 'answered';
    }
  }

  /** Shows at a field that the server has not worked out what follows from it, or removes that message. */
  private showMissing(field: FieldId, isMissing: boolean): void {
    const fieldId = this.changes.get(writeFieldId(field))?.shownAt ?? writeFieldId(field);
    if (!isMissing) return this.faults.clearNoAnswer(fieldId);
    this.clearOutdated(field);
    // Without a network, the device keeps the order, and the server works it out when it comes.
    if (!this.transaction.offline || !isOffline()) this.faults.set(fieldId, isOffline() ? poorNetwork : noAnswerYet);
  }

  /** Whether amounts may be missing because the server has not answered, or has refused a value before it took it. */
  get lacksAnswers(): boolean {
    const { data, details } = this.transaction;
    const isEmptied = (key: string) => {
      const [formNo = 0, domId = 0] = key.split('.').map(Number);
      const row = data.getRow(formNo, domId);
      const name = row && findWorth(details, formNo)?.name;
      return name !== undefined && !row?.values[name];
    };
    return this.itemChanges.missing.length > 0 || [...this.refusedRows].some(isEmptied);
  }

  /** Clears the worth that no longer holds after a change. The object's script may have worked out that of the row. */
  private clearOutdated(field: FieldId, details = this.transaction.details): void {
    const isDoneByScript = this.changes.get(writeFieldId(field))?.isDoneByScript;
    this.clearWorth(isDoneByScript ? { formNo: 1, domId: 1 } : field, details);
  }

  /** Clears the worth of a row and of the transaction, until the server has worked them out again. */
  clearWorth({ formNo, domId }: Pick<FieldId, 'formNo' | 'domId'>, details = this.transaction.details): void {
    const { data, events } = this.transaction;
    const cleared: string[] = [];
    const changed = data.getRow(formNo, domId);
    if (this.clearedTotal?.by !== rowKeyOf({ formNo, domId })) this.clearedTotal = null;
    if (changed) this.taxes.clearAmounts(changed);
    for (const row of new Set([data.getRows(1)[0], changed])) {
      const name = row && findWorth(details, row.formNo)?.name;
      if (!name || !row.values[name]) continue;
      // The total of the transaction can come back if only this row has made it unknown.
      if (row !== changed) this.clearedTotal = { by: rowKeyOf({ formNo, domId }), value: row.values[name] };
      row.values[name] = '';
      cleared.push(writeFieldId({ ...row, name }));
    }
    events.emit('fields', cleared);
  }

  /**
   * Forgets what was asked about a row, after the user has deleted it or discarded its changes. `earlier` is the row as
   * it is again: then the questions count again that had no answer when its page opened, and the total comes back if
   * only these changes have made it unknown.
   */
  forgetChanges(row: Pick<TransactionRow, 'formNo' | 'domId'>, earlier?: TransactionRow): void {
    const { data, details, events, pages } = this.transaction;
    this.itemChanges.forgetRow(row, earlier && pages.current.missingBefore);
    this.faults.clearRow(row);
    this.refusedRows.delete(rowKeyOf(row));
    const [head] = data.getRows(1);
    const name = findWorth(details, 1)?.name;
    if (!earlier || this.clearedTotal?.by !== rowKeyOf(row) || !head || !name || head.values[name]) return;
    head.values[name] = this.clearedTotal.value;
    this.clearedTotal = null;
    events.emit('fields', [writeFieldId({ ...head, name })]);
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
    return this.activities.runBeside(activity, (signal) =>
      work(signal).catch((error) => {
        this.faults.warn(fieldId, messageOf(error));
        this.failedFields.add(fieldId);
      }),
    );
  }

  /** Resolves when a step may begin. Before rows are sent, the server is asked again for what it has not worked out. */
  async prepareStep(step: string): Promise<void> {
    await this.waitUntilIdle();
    if (!sendingSteps.includes(step) || !this.itemChanges.missing.length) return;
    void this.itemChanges.askMissing();
    await this.waitUntilIdle();
  }

  /** Resolves when no field is busy. Rejects if one has failed meanwhile, because the user has to see that first. */
  async waitUntilIdle(): Promise<void> {
    const { activities, failedFields } = this;
    const { events } = this.transaction;
    failedFields.clear();
    // The busy indicator would cover the box for the weight and the button that stops the scale.
    await activities.waitForScales();
    if (activities.current) {
      events.emit('pending', activities.current);
      await activities.waitUntilIdle();
      events.emit('pending', null);
    }
    for (const fieldId of failedFields) this.faults.takeWarning(fieldId);
    if (failedFields.size) throw new SuiteFailure('errors');
  }
  /** "Move On": the step that waits for item changes goes on at once, and brings their values with its answer. */
  moveOn(): void {
    this.activities.skip();
  }
}
