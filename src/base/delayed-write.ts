/** Milliseconds between the first unsaved change and its writing, so that not every pressed key writes. */
const writeDelay = 600;
/** A write waits this many times as long as the last one took, so that a slow phone mostly does other things. */
const restAfterWrite = 10;

/**
 * Writes something to the device soon after it has changed, and at once when the page is hidden, because a phone may
 * end a hidden app at any time.
 */
export class DelayedWrite {
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** Time before which no write begins, on the clock of `performance.now()`. */
  private earliest = 0;

  /** `write` may return a promise that resolves when the device has it. */
  constructor(private readonly write: () => unknown) {}

  /** To be called after each change. Further changes do not put the writing off. */
  request(): void {
    if (this.timer !== undefined) return;
    const delay = Math.max(writeDelay, this.earliest - performance.now());
    this.timer = setTimeout(() => void this.run(), document.hidden ? 0 : delay);
    document.addEventListener('visibilitychange', this);
    window.addEventListener('pagehide', this);
  }

  /** Writes now, whether or not something has changed. */
  async run(): Promise<void> {
    this.cancel();
    const begin = performance.now();
    await this.write();
    const end = performance.now();
    this.earliest = end + restAfterWrite * (end - begin);
  }

  /** Writes now what waits to be written. Resolves when the device has it. */
  async finish(): Promise<void> {
    if (this.timer !== undefined) await this.run();
  }

  cancel(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    document.removeEventListener('visibilitychange', this);
    window.removeEventListener('pagehide', this);
  }

  handleEvent({ type }: Event): void {
    if (type === 'pagehide' || document.hidden) void this.run();
  }
}
