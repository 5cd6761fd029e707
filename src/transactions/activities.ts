/** Work of a field that goes on while the user does other things. A user who has to wait for it reads its name. */
export type FieldActivity = 'item change' | 'upload' | 'scale';

/**
 * Keeps account of the activities in an open transaction's fields. Item changes run one at a time, in the order in
 * which they came; uploads and readings of scales run beside them.
 */
export class FieldActivities {
  private last: Promise<void> = Promise.resolve();
  private count = 0;
  private readonly others = new Map<Promise<void>, FieldActivity>();
  private stop = new AbortController();

  /** An activity that is under way; undefined when there is none. */
  get current(): FieldActivity | undefined {
    return this.count ? 'item change' : [...this.others.values()][0];
  }

  /** Runs an item change in its turn, and resolves when it is done. `skip` aborts its signal. */
  runInTurn(change: (signal: AbortSignal) => Promise<void>): Promise<void> {
    const { signal } = this.stop;
    this.count++;
    const turn = this.last.then(() => change(signal)).finally(() => this.count--);
    this.last = turn.catch(() => {});
    return turn;
  }

  /** Runs another activity at once. `skip` aborts its signal, too. */
  runBeside(activity: FieldActivity, work: (signal: AbortSignal) => Promise<void>): Promise<void> {
    const running = work(this.stop.signal).finally(() => this.others.delete(running));
    this.others.set(running, activity);
    return running;
  }

  /** Resolves when no scale is asked any more. */
  async waitForScales(): Promise<void> {
    const findReading = () => [...this.others].find(([, activity]) => activity === 'scale')?.[0];
    for (let reading = findReading(); reading; reading = findReading()) await reading.catch(() => {});
  }

  /** Resolves when nothing is under way. */
  async waitUntilIdle(): Promise<void> {
    while (this.current) await Promise.allSettled([this.last, ...this.others.keys()]);
  }

  /** Aborts what is under way, because the user no longer waits for it. */
  skip(): void {
    this.stop.abort();
    this.stop = new AbortController();
  }
}
