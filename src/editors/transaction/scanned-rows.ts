import { equalsIgnoreCase, messageOf } from '../../base/index.ts';
import { readErrors, type ServerError, type TransactionRow } from '../../contract/index.ts';
import { SuiteFailure } from '../../net/index.ts';
import type { RowStore } from './row-store.ts';
import type { ServerSide } from './server.ts';
import type { TransactionState } from './state.ts';
import type { StepLock } from './step-lock.ts';
import { wordsOf } from './warnings.ts';

/** Names and values of a row as they were scanned. */
export type ScannedValues = readonly (readonly [name: string, value: string])[];

interface ScannedRow {
  formNo: number;
  /** The scanned values; null if one of the row's scans was refused. */
  values: Promise<ScannedValues | null>;
  /** Whether the scan belongs to a row that is already in the list, and fills in its other values. */
  isCheck: boolean;
  /** Resolves when no scale is asked for the row any more; null from then on. */
  weighing: Promise<void> | null;
}
type ResolvedRow = ScannedRow & { scannedValues: ScannedValues };

/** Number of rows that are sent to the server together. */
const batchSize = 20;
const noAnswer = 'The server has not answered.';
/** Name of a scanned weight that names no field: it belongs to the row's field for weights. */
const plainWeight = 'WEIGHT';

/**
 * Scanned rows on their way to the server. They join the list in the order of the scans. A refused row is left out;
 * while the server cannot be reached, all rows stay in the queue.
 */
export class ScannedRows {
  /** Scans of a row that is not complete yet. */
  incompleteRow = '';
  private readonly queue: ScannedRow[] = [];
  private entering: Promise<void> | null = null;
  /** The reason why the queue has stopped; empty while rows are being sent. */
  private obstacle = '';
  /** Rows that the server may have added, although it has refused them or its answer was lost. */
  private unwanted: TransactionRow[] = [];
  private refusedCount = 0;
  /** Whether a step of the user waits for a scale. */
  private holdsUpStep = false;

  constructor(
    private readonly transaction: TransactionState,
    private readonly lock: StepLock,
    private readonly server: ServerSide,
    private readonly store: RowStore,
  ) {}

  get count(): number {
    return this.queue.length;
  }

  /** Adds a scanned row to the queue, for the list at hand. */
  add(values: Promise<ScannedValues | null>, isCheck = false, weighing: Promise<void> | null = null): void {
    const row: ScannedRow = { formNo: this.transaction.pages.current.formNo, values, isCheck, weighing };
    void weighing?.then(() => (row.weighing = null));
    this.queue.push(row);
    this.transaction.isChanged = true;
    this.report();
    this.enterQueue();
  }

  /** Sends the queue to the server, also after an obstacle. */
  enterQueue(): void {
    if (this.count) this.entering ??= this.enterAll().finally(() => (this.entering = null));
  }

  /**
   * Resolves when the queue is empty. Rejects if the server cannot take the rows now, or refuses one of them meanwhile:
   * the user has not seen that yet, and would go on with an incomplete list. An incomplete row stops the user once.
   */
  async waitUntilIdle(): Promise<void> {
    const { incompleteRow } = this;
    this.incompleteRow = '';
    if (incompleteRow)
      throw new Error(`The row with ${incompleteRow} is not complete. Scan the rest, or go on without it.`);
    if (!this.count) return;
    const { refusedCount } = this;
    const { events } = this.transaction;
    await this.waitForScales();
    this.enterQueue();
    events.emit('pending', 'scan');
    await this.entering;
    events.emit('pending', null);
    if (this.count) throw new Error(`${this.count} scans are not entered yet. ${this.obstacle}`.trim());
    // The refusal shows beside the scans, because a message in front would catch the next scan.
    if (this.refusedCount > refusedCount) throw new SuiteFailure('errors');
  }

  /** Waits without the busy indicator, because it would cover the box for the weight and the button "Stop". */
  private async waitForScales(): Promise<void> {
    const findReading = () => this.queue.find(({ weighing }) => weighing)?.weighing;
    if (!findReading()) return;
    this.holdsUpStep = true;
    this.report();
    for (let reading = findReading(); reading; reading = findReading()) await reading;
    this.holdsUpStep = false;
    this.report();
  }

  private report(refused?: { text: string; reason: string }): void {
    const { count, holdsUpStep, obstacle } = this;
    this.transaction.events.emit('scans', { count, obstacle, refused, holdsUpStep });
  }

  private async enterAll(): Promise<void> {
    this.obstacle = '';
    this.report();
    while (this.count && !this.obstacle) {
      const [{ formNo, isCheck, weighing }] = this.queue as [ScannedRow];
      await weighing;
      // Rows that have their weight do not wait for the scale of a later one.
      const end = this.queue.findIndex((row) => row.formNo !== formNo || row.isCheck !== isCheck || row.weighing);
      const batch = this.queue.slice(0, Math.min(batchSize, end < 0 ? batchSize : end));
      const rows: ResolvedRow[] = [];
      for (const row of batch) {
        const scannedValues = await row.values;
        if (scannedValues) rows.push({ ...row, scannedValues });
        else {
          this.refusedCount++;
          this.removeFromQueue(row);
        }
      }
      // Failures show beside the scans, so that the user can go on scanning.
      let failure = noAnswer;
      await this.lock.run('enterScanned', () =>
        (isCheck ? this.check(rows) : this.enter(rows)).then(
          () => (failure = ''),
          (error) => (failure = messageOf(error) || noAnswer),
        ),
      );
      this.obstacle = failure;
      this.report();
      this.transaction.events.emit('fields', []);
    }
  }

  private removeFromQueue({ values }: ScannedRow): void {
    const index = this.queue.findIndex((row) => row.values === values);
    if (index >= 0) this.queue.splice(index, 1);
  }

  // Called only within a step

  /** Adds rows to the list. If the server refuses some of them, these are left out and the others are sent again. */
  private async enter(rows: readonly ResolvedRow[]): Promise<void> {
    if (!rows.length) return;
    await this.dropUnwanted();
    const newRow = await this.store.askForNewRow(true);
    const filledRows = rows.map(({ scannedValues }, index) =>
      this.fill({ ...structuredClone(newRow), domId: newRow.domId + index }, scannedValues),
    );
    const errors = await this.validate(filledRows);
    if (!errors.length) return rows.forEach((row) => this.removeFromQueue(row));
    await this.dropUnwanted();
    const isSingle = rows.length === 1;
    const reasonOf = (row: ResolvedRow) =>
      errors.find(({ domId }) => isSingle || domId === filledRows[rows.indexOf(row)]!.domId)?.message;
    const others = rows.filter((row) => reasonOf(row) === undefined);
    for (const row of rows) if (!others.includes(row)) this.finishScan(row, reasonOf(row)!);
    if (others.length < rows.length) return this.enter(others);
    // The server's error names no row, so each row is sent by itself.
    for (const row of rows) await this.enter([row]);
  }

  /** Fills scanned values into rows that are in the list already, found by their key columns. */
  private async check(rows: readonly ResolvedRow[]): Promise<void> {
    const { data, details } = this.transaction;
    for (const row of rows) {
      const keys = details.getKeyColumns(row.formNo);
      const keyValues = row.scannedValues.filter(([name]) => keys.some((key) => equalsIgnoreCase(key, name)));
      const listedRow = data
        .getOwnRows(row.formNo)
        .find(({ values }) =>
          (keyValues.length ? keyValues : row.scannedValues.slice(0, 1)).every(([name, value]) =>
            equalsIgnoreCase(values[name], value),
          ),
        );
      const errors = listedRow && (await this.validate([this.fill(structuredClone(listedRow), row.scannedValues)]));
      this.finishScan(row, errors ? (errors[0]?.message ?? '') : 'is not on the list.');
    }
  }

  private finishScan(row: ResolvedRow, reason: string): void {
    this.removeFromQueue(row);
    if (reason) this.refusedCount++;
    this.report(reason ? { text: row.scannedValues.map(([, value]) => value).join(', '), reason } : undefined);
  }

  /** Fills scanned values into the fields of a row. The letter case of names does not matter. */
  private fill(row: TransactionRow, scanned: ScannedValues): TransactionRow {
    const fields = this.transaction.details.getLayout(row.formNo)?.fields ?? [];
    for (const [name, value] of scanned) {
      const isWeight = name === plainWeight;
      const named = fields.find((field) => equalsIgnoreCase(field.name, name));
      const field = named ?? (isWeight ? fields.find(({ editStyle }) => editStyle === 'weigh') : undefined);
      if (field) row.values[field.name] = value;
    }
    return row;
  }

  /** Sends rows of one form to the server. Returns its errors if it refuses them. */
  private async validate(rows: TransactionRow[]): Promise<Partial<ServerError>[]> {
    const { data } = this.transaction;
    const [{ formNo }] = rows as [TransactionRow];
    const before = rows.map(({ domId }) => data.getRow(formNo, domId));
    // Without the server, the device answers from the rows at hand.
    for (const row of rows) data.putRow(row);
    try {
      const answer = await this.server.ask({ action: 'VALIDATE', formNo, detail: rows, isQuiet: true });
      data.load(formNo, answer.rows);
      this.store.markChanged(rows[0]!);
      if (answer.warnings?.length) this.report({ text: 'Warning', reason: wordsOf(answer.warnings) });
      return [];
    } catch (error) {
      rows.forEach((row, index) => (before[index] ? data.putRow(before[index]) : data.removeRow(row)));
      this.unwanted.push(...rows.filter((_, index) => !before[index]));
      if (!(error instanceof SuiteFailure) || error.reason !== 'errors') throw error;
      const errors = readErrors(error.answer?.text ?? '<Root/>');
      return errors.length ? errors : [{ message: messageOf(error) }];
    }
  }

  /** Removes refused rows from the server's transaction, because its later answers would bring them back. */
  private async dropUnwanted(): Promise<void> {
    const [first] = this.unwanted;
    if (!first) return;
    const { formNo } = first;
    const detail = this.unwanted.filter((row) => row.formNo === formNo);
    const answer = await this.server.ask({ action: 'DESELECT', formNo, detail, isQuiet: true });
    this.unwanted = this.unwanted.filter((row) => row.formNo !== formNo);
    this.transaction.data.load(formNo, answer.rows);
  }
}
