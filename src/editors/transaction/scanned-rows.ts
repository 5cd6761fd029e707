import { equalsIgnoreCase, messageOf } from '../../base/index.ts';
import { readErrors, type ServerError, type TransactionRow } from '../../contract/index.ts';
import { SuiteFailure } from '../../net/index.ts';
import type { RowStore } from './row-store.ts';
import type { ServerSide } from './server.ts';
import type { TransactionState } from './state.ts';
import type { StepLock } from './step-lock.ts';

/** Names and values of a row as they were scanned. */
export type ScannedValues = readonly (readonly [name: string, value: string])[];

interface ScannedRow {
  formNo: number;
  /** The scanned values; null if one of the row's scans was refused. */
  values: Promise<ScannedValues | null>;
  /** Whether the scan belongs to a row that is already in the list, and fills in its other values. */
  isCheck: boolean;
}
type ReadRow = ScannedRow & { read: ScannedValues };

/** Number of rows that are sent to the server together. */
const most = 20;
const noAnswer = 'The server has not answered.';
/** Name of a scanned weight that does not say which field it is for. */
const plainWeight = 'WEIGHT';

/**
 * Rows that were scanned and wait for the server. They join the list in the order of the scans. One that is refused
 * stays out of it; while the server cannot be reached, all of them wait on.
 */
export class ScannedRows {
  private readonly waiting: ScannedRow[] = [];
  private entering: Promise<void> | null = null;
  /** The reason why the rows still wait; empty while they are being sent. */
  private obstacle = '';
  /** Rows that the server may have, though they were refused or their answer is lost. */
  private unwanted: TransactionRow[] = [];
  private refusedCount = 0;

  constructor(
    private readonly state: TransactionState,
    private readonly lock: StepLock,
    private readonly server: ServerSide,
    private readonly store: RowStore,
  ) {}

  get count(): number {
    return this.waiting.length;
  }

  /** Takes a row for the list at hand. */
  add(values: Promise<ScannedValues | null>, isCheck = false): void {
    this.waiting.push({ formNo: this.state.way.place.formNo, values, isCheck });
    this.state.isChanged = true;
    this.tell();
    this.goOn();
  }

  /** Enters the waiting rows, also after an obstacle. */
  goOn(): void {
    if (this.count) this.entering ??= this.enterAll().finally(() => (this.entering = null));
  }

  /**
   * Resolves when nothing waits any more. Rejects when the server does not take the rows now, and when one is refused
   * meanwhile: the user has not seen that yet, and would send the list without it.
   */
  async settle(): Promise<void> {
    if (!this.count) return;
    const { refusedCount } = this;
    const { events } = this.state;
    this.goOn();
    events.emit('pending', 'scan');
    await this.entering;
    events.emit('pending', null);
    if (this.count) throw new Error(`${this.count} scans are not entered yet. ${this.obstacle}`.trim());
    // The refusal shows beside the scans, because a message in front would catch the next scan.
    if (this.refusedCount > refusedCount) throw new SuiteFailure('errors');
  }

  private tell(refused?: { text: string; reason: string }): void {
    this.state.events.emit('scans', { count: this.count, obstacle: this.obstacle, refused });
  }

  private async enterAll(): Promise<void> {
    this.obstacle = '';
    this.tell();
    while (this.count && !this.obstacle) {
      const [{ formNo, isCheck }] = this.waiting as [ScannedRow];
      const end = this.waiting.findIndex((row) => row.formNo !== formNo || row.isCheck !== isCheck);
      const batch = this.waiting.slice(0, Math.min(most, end < 0 ? most : end));
      const rows: ReadRow[] = [];
      for (const row of batch) {
        const read = await row.values;
        if (read) rows.push({ ...row, read });
        else {
          this.refusedCount++;
          this.leaveOut(row);
        }
      }
      // Failures are told beside the scans: the user goes on.
      let failure = noAnswer;
      await this.lock.run('enterScanned', () =>
        (isCheck ? this.check(rows) : this.enter(rows)).then(
          () => (failure = ''),
          (error) => (failure = messageOf(error) || noAnswer),
        ),
      );
      this.obstacle = failure;
      this.tell();
      this.state.events.emit('fields', []);
    }
  }

  private leaveOut({ values }: ScannedRow): void {
    const at = this.waiting.findIndex((row) => row.values === values);
    if (at >= 0) this.waiting.splice(at, 1);
  }

  // Called only within a step

  /** Adds rows that have all their values already. Refused ones are left out, and the others sent again. */
  private async enter(rows: readonly ReadRow[]): Promise<void> {
    if (!rows.length) return;
    await this.dropUnwanted();
    const begun = await this.store.askNew(true);
    const made = rows.map(({ read }, index) =>
      this.fill({ ...structuredClone(begun), domId: begun.domId + index }, read),
    );
    const errors = await this.takeIn(made);
    if (!errors.length) return rows.forEach((row) => this.leaveOut(row));
    await this.dropUnwanted();
    const isAlone = rows.length === 1;
    const reasonOf = (row: ReadRow) =>
      errors.find(({ domId }) => isAlone || domId === made[rows.indexOf(row)]!.domId)?.message;
    const others = rows.filter((row) => reasonOf(row) === undefined);
    for (const row of rows) if (!others.includes(row)) this.end(row, reasonOf(row)!);
    if (others.length < rows.length) return this.enter(others);
    // The server's error names no row, so each row is sent by itself.
    for (const row of rows) await this.enter([row]);
  }

  /** Gives rows of the list the values that were scanned for them. */
  private async check(rows: readonly ReadRow[]): Promise<void> {
    const { data, details } = this.state;
    for (const row of rows) {
      const keys = details.getKeyColumns(row.formNo);
      const named = row.read.filter(([name]) => keys.some((key) => equalsIgnoreCase(key, name)));
      const known = data
        .getOwnRows(row.formNo)
        .find(({ values }) =>
          (named.length ? named : row.read.slice(0, 1)).every(([name, value]) => equalsIgnoreCase(values[name], value)),
        );
      const errors = known && (await this.takeIn([this.fill(structuredClone(known), row.read)]));
      this.end(row, errors ? (errors[0]?.message ?? '') : 'is not on the list.');
    }
  }

  private end(row: ReadRow, reason: string): void {
    this.leaveOut(row);
    if (reason) this.refusedCount++;
    this.tell(reason ? { text: row.read.map(([, value]) => value).join(', '), reason } : undefined);
  }

  /** Fills scanned values into the fields of a row. The letter case of names does not matter. */
  private fill(row: TransactionRow, scanned: ScannedValues): TransactionRow {
    const fields = this.state.details.getLayout(row.formNo)?.fields ?? [];
    for (const [name, value] of scanned) {
      const isWeight = name === plainWeight;
      const named = fields.find((field) => equalsIgnoreCase(field.name, name));
      const field = named ?? (isWeight ? fields.find(({ editStyle }) => editStyle === 'weigh') : undefined);
      if (field) row.values[field.name] = value;
    }
    return row;
  }

  /** Has the server take in rows of one form. Gives its errors when it refuses them. */
  private async takeIn(rows: TransactionRow[]): Promise<Partial<ServerError>[]> {
    const { data } = this.state;
    const [{ formNo }] = rows as [TransactionRow];
    const before = rows.map(({ domId }) => data.getRow(formNo, domId));
    // Without the server, the device answers from the rows at hand.
    for (const row of rows) data.putRow(row);
    try {
      const answer = await this.server.ask({ action: 'VALIDATE', formNo, detail: rows, isQuiet: true });
      data.load(formNo, answer.rows);
      this.store.note(rows[0]!);
      return [];
    } catch (error) {
      rows.forEach((row, index) => (before[index] ? data.putRow(before[index]) : data.removeRow(row)));
      this.unwanted.push(...rows.filter((_, index) => !before[index]));
      if (!(error instanceof SuiteFailure) || error.reason !== 'errors') throw error;
      const errors = readErrors(error.answer?.text ?? '<Root/>');
      return errors.length ? errors : [{ message: messageOf(error) }];
    }
  }

  /** The server forgets rows that were refused: its later answers would bring them back. */
  private async dropUnwanted(): Promise<void> {
    const [first] = this.unwanted;
    if (!first) return;
    const { formNo } = first;
    const detail = this.unwanted.filter((row) => row.formNo === formNo);
    const answer = await this.server.ask({ action: 'DESELECT', formNo, detail, isQuiet: true });
    this.unwanted = this.unwanted.filter((row) => row.formNo !== formNo);
    this.state.data.load(formNo, answer.rows);
  }
}
