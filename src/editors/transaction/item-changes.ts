/** Item changes, handled one at a time in the order in which they came. A failed one does not stop the others. */
export class ItemChangeQueue {
  private last: Promise<void> = Promise.resolve();
  private count = 0;
  private stop = new AbortController();

  get isBusy(): boolean {
    return this.count > 0;
  }

  /** Runs an item change in its turn, and resolves when it is done. `skip` aborts its signal. */
  add(change: (signal: AbortSignal) => Promise<void>): Promise<void> {
    const { signal } = this.stop;
    this.count++;
    const turn = this.last.then(() => change(signal)).finally(() => this.count--);
    this.last = turn.catch(() => {});
    return turn;
  }

  /** Resolves when no item change is left. */
  async settle(): Promise<void> {
    while (this.isBusy) await this.last;
  }

  /** Aborts the item changes that are under way, because their results are no longer needed. */
  skip(): void {
    this.stop.abort();
    this.stop = new AbortController();
  }
}
