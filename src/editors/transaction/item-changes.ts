/** Work that must be done one at a time, in the order in which it came. One that fails holds up none of the others. */
export class ItemChangeQueue {
  private last: Promise<void> = Promise.resolve();
  private waiting = 0;
  private stop = new AbortController();

  get isBusy(): boolean {
    return this.waiting > 0;
  }

  /** Runs the work in its turn, and resolves when it is done. The signal aborts when its result is no longer needed. */
  add(run: (signal: AbortSignal) => Promise<void>): Promise<void> {
    const { signal } = this.stop;
    this.waiting++;
    const turn = this.last.then(() => run(signal)).finally(() => this.waiting--);
    this.last = turn.catch(() => {});
    return turn;
  }

  /** Resolves when nothing waits any more. */
  async settle(): Promise<void> {
    while (this.isBusy) await this.last;
  }

  skip(): void {
    this.stop.abort();
    this.stop = new AbortController();
  }
}
