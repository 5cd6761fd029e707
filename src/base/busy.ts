import { Events } from './events.ts';

/**
 * Counts what the user waits for. The busy indicator shows as long as it is above zero, so every `push` needs its
 * `pop`, also after a failure.
 */
class BusyStack {
  readonly events = new Events<{ change: BusyStack }>();
  private depth = 0;
  private text = 'Loading';

  get size(): number {
    return this.depth;
  }
  get info(): string {
    return this.text;
  }
  push(): void {
    this.depth++;
    this.events.emit('change', this);
  }
  pop(): void {
    if (this.depth > 0) this.depth--;
    if (this.depth === 0) this.text = 'Loading';
    this.events.emit('change', this);
  }
  setInfo(text: string): void {
    this.text = text || 'Loading';
    this.events.emit('change', this);
  }
}
export const busyStack = new BusyStack();

/** Shows the busy indicator while the work runs, however it ends. */
export async function whileBusy<T>(work: () => Promise<T>, info?: string): Promise<T> {
  busyStack.push();
  if (info) busyStack.setInfo(info);
  try {
    return await work();
  } finally {
    busyStack.pop();
  }
}
