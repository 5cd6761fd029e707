import { Events, messageOf, writeLog } from '../base/index.ts';
import { failureText, isOffline, SuiteFailure } from '../net/index.ts';
import { askAnew, findCached, type CachedQuestion } from './cached.ts';

/** Where a `SuiteAnswer` gets its value from. */
export interface AnswerSource<Value> {
  /** Asks the server. */
  ask(): Promise<Value>;
  /** The device's copy; undefined where there is none. */
  findCopy?(): Promise<Value | undefined>;
  /** The copy shows at once, while the server is asked. Otherwise it shows only if the server gives no answer. */
  showsCopyFirst?: boolean;
}

/**
 * An answer of the server that may be out of date: its value, and how the last request ended. `AnswerNote` of
 * `src/widgets` shows the latter, with "Try again".
 */
export class SuiteAnswer<Value> {
  readonly events = new Events<{ change: SuiteAnswer<Value> }>();
  /** Undefined until there is an answer or a copy. */
  value: Value | undefined;
  isLoading = false;
  /** The server could not be reached: the value is as the user last saw it. */
  isOffline = false;
  /** Why the last request failed; the empty text if the user knows already, null if it did not fail. */
  failure: string | null = null;
  private error: unknown;
  private reloading: Promise<void> | null = null;

  constructor(private readonly source: AnswerSource<Value>) {}

  /** Asks the server anew. Calls during a request share it. Never rejects. */
  reload(): Promise<void> {
    return (this.reloading ??= this.load(() => this.source.ask()).finally(() => (this.reloading = null)));
  }

  /** Loads the value by another request than the source's, for further rows for instance. Never rejects. */
  async load(ask: () => Promise<Value>): Promise<void> {
    this.isLoading = true;
    this.failure = null;
    this.emitChange();
    try {
      if (this.source.showsCopyFirst) await this.loadCopy();
      if (isOffline()) throw new SuiteFailure('network', { words: true });
      this.value = await ask();
      this.isOffline = false;
    } catch (error) {
      const reason = error instanceof SuiteFailure ? error.reason : '';
      this.isOffline = reason === 'network';
      if (this.isOffline || reason === 'answer') await this.loadCopy();
      this.error = error;
      this.failure = failureText(error);
    } finally {
      this.isLoading = false;
      this.emitChange();
    }
  }

  /** The value as soon as there is one, which may be the copy. Rejects if there is none. */
  async get(): Promise<Value> {
    if (this.value === undefined) {
      let end = () => {};
      const found = new Promise<void>((resolve) => {
        end = this.events.on('change', ({ value }) => value !== undefined && resolve());
      });
      await Promise.race([found, this.reload()]).finally(end);
    }
    if (this.value === undefined) throw this.error;
    return this.value;
  }

  /** Sets a value that was changed on the device, or that came with another answer. */
  set(value: Value): void {
    this.value = value;
    this.emitChange();
  }

  /** Shows the device's copy, if there is no value yet. */
  async loadCopy(): Promise<void> {
    if (this.value !== undefined || !this.source.findCopy) return;
    const copy = await this.source.findCopy().catch((error) => writeLog(`A copy cannot be read: ${messageOf(error)}`));
    if (copy !== undefined && this.value === undefined) this.set(copy);
  }

  private emitChange(): void {
    this.events.emit('change', this);
  }
}

/** Source of an answer that is cached on the device. As long as its text is the same, its value is the same object. */
export function cachedSource<Value>(question: CachedQuestion, read: (text: string) => Value): AnswerSource<Value> {
  let last: { text: string; value: Value } | undefined;
  const valueOf = (text: string) => {
    if (last?.text !== text) last = { text, value: read(text) };
    return last.value;
  };
  return {
    ask: async () => valueOf((await askAnew({ quiet: true, ...question })).trim()),
    async findCopy() {
      const copy = (await findCached(question.name)).trim();
      return copy ? valueOf(copy) : undefined;
    },
  };
}
