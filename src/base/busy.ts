import { Events } from './events.ts';

/** How long, in milliseconds, the user waits before he is offered to leave. */
const patience = 8000;

/** Something that the user can do instead of waiting. */
export interface WayOut {
  /** Caption of its button. */
  title: string;
  leave(): void;
}

/** The waits that the user sees. The busy indicator shows as long as there is one. */
class BusyStack {
  readonly events = new Events<{ change: BusyStack }>();
  /** One entry for each wait, with the text that the indicator shows for it. */
  private readonly waits: { text: string }[] = [];
  private nextText = '';
  /** Functions that end the waits begun by `push`, the latest one last. */
  private readonly unnamed: (() => void)[] = [];
  private readonly offered = new Set<WayOut>();
  /** Functions that end waits for data. Leaving the screen calls them at once. */
  private readonly endable = new Set<() => void>();

  get size(): number {
    return this.waits.length;
  }

  /** Text of the latest wait that has one. */
  get info(): string {
    return this.waits.findLast(({ text }) => text)?.text ?? 'Loading';
  }

  /** Changes the text of the latest wait. Without one it is the text of the next. */
  setInfo(text: string): void {
    const wait = this.waits.at(-1);
    if (wait) wait.text = text;
    else this.nextText = text;
    this.changed();
  }

  /** Begins a wait. The returned function ends it and must run, also after a failure; `whileBusy` sees to that. */
  begin(text = '', wayOut?: WayOut): () => void {
    const wait = { text: text || this.nextText };
    this.nextText = '';
    this.waits.push(wait);
    const withdraw = wayOut && this.offer(wayOut);
    this.changed();
    return () => {
      const at = this.waits.indexOf(wait);
      if (at < 0) return;
      this.waits.splice(at, 1);
      withdraw?.();
      this.changed();
    };
  }

  /** Begins a wait that `pop` ends, for callers that cannot keep a function. Each `push` needs its `pop`. */
  push(): void {
    this.unnamed.push(this.begin());
  }
  pop(): void {
    this.unnamed.pop()?.();
  }

  /** Offers a way out to the user. The returned function takes the offer back. */
  private offer(wayOut: WayOut): () => void {
    this.offered.add(wayOut);
    this.changed();
    return () => void (this.offered.delete(wayOut) && this.changed());
  }

  /**
   * Offers a Cancel button when the work takes long. Returns a function that takes the offer back: call it when the
   * work has ended. With `isQuestion`, the work changes nothing on the server: then Back ends it at once.
   */
  offerWayOut(leave: () => void, isQuestion = false): () => void {
    let withdraw: () => void;
    if (isQuestion) this.endable.add(leave);
    const timer = setTimeout(() => (withdraw = this.offer({ title: 'Cancel', leave })), patience);
    return () => {
      clearTimeout(timer);
      this.endable.delete(leave);
      withdraw?.();
    };
  }

  /** Captions of the ways out, each one once. */
  get waysOut(): string[] {
    return [...new Set([...this.offered].map(({ title }) => title))];
  }

  /** Runs all ways out with this caption. Without a caption, runs every one, and ends all waits for data. */
  leave(title?: string): void {
    if (!title) for (const end of [...this.endable]) end();
    for (const wayOut of [...this.offered]) if (!title || title === wayOut.title) wayOut.leave();
  }

  private changed(): void {
    this.events.emit('change', this);
  }
}
export const busyStack = new BusyStack();

/** Shows the busy indicator while the work runs, however it ends. */
export async function whileBusy<T>(work: () => Promise<T>, info?: string, wayOut?: WayOut): Promise<T> {
  const end = busyStack.begin(info, wayOut);
  try {
    return await work();
  } finally {
    end();
  }
}
