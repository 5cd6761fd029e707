/**
 * Changes that the server works out what follows from: one at a time, in the order in which they came. One that fails
 * holds up none of the others.
 */
export class ItemChangeQueue {
  private last: Promise<void> = Promise.resolve();
  private waiting = 0;
  private stop = new AbortController();

  get isBusy(): boolean {
    return this.waiting > 0;
  }

  /** Resolves when the change has had its turn, or will have none any more. */
  add(run: (signal: AbortSignal) => Promise<void>): Promise<void> {
    const { signal } = this.stop;
    this.waiting++;
    const turn = this.last.then(() => (signal.aborted ? undefined : run(signal))).finally(() => this.waiting--);
    this.last = turn.catch(() => {});
    return turn;
  }

  /** Resolves when nothing waits any more. */
  async settle(): Promise<void> {
    while (this.isBusy) await this.last;
  }

  /** Nobody waits for what is under way: its answer no longer counts, and what stands behind it is not sent. */
  skip(): void {
    this.stop.abort();
    this.stop = new AbortController();
  }
}
