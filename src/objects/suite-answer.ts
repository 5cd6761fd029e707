import { Events, messageOf, writeLog } from '../base/index.ts';
import { failureText, isOffline, SuiteFailure } from '../net/index.ts';
import { askAnew, findCached, type CachedQuestion } from './cached.ts';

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

  /** Gets the new value by another request, which loads further rows for instance. Never rejects. */
  async load(ask: () => Promise<Value>): Promise<void> {
    this.isLoading = true;
    this.failure = null;
    this.tell();
    try {
      if (this.source.showsCopyFirst) await this.recall();
      if (isOffline()) throw new SuiteFailure('network', { words: true });
      this.value = await ask();
      this.isOffline = false;
    } catch (error) {
      const reason = error instanceof SuiteFailure ? error.reason : '';
      this.isOffline = reason === 'network';
      if (this.isOffline || reason === 'answer') await this.recall();
      this.error = error;
      this.failure = failureText(error);
    } finally {
      this.isLoading = false;
      this.tell();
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

  /** Takes a value that was changed here, or that came with another answer. */
  set(value: Value): void {
    this.value = value;
    this.tell();
  }

  private async recall(): Promise<void> {
    if (this.value !== undefined || !this.source.findCopy) return;
    const copy = await this.source.findCopy().catch((error) => writeLog(`A copy cannot be read: ${messageOf(error)}`));
    if (copy !== undefined && this.value === undefined) this.set(copy);
  }

  private tell(): void {
    this.events.emit('change', this);
  }
}

/** A question whose answer the device keeps. While the answer is the same text, its value is the same object. */
export function cachedSource<Value>(question: CachedQuestion, read: (text: string) => Value): AnswerSource<Value> {
  let last: { text: string; value: Value } | undefined;
  const take = (text: string) => {
    if (last?.text !== text) last = { text, value: read(text) };
    return last.value;
  };
  return {
    ask: async () => take((await askAnew({ quiet: true, ...question })).trim()),
    async findCopy() {
      const copy = (await findCached(question.name)).trim();
      return copy ? take(copy) : undefined;
    },
  };
}
