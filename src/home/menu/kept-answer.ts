import { Events, messageOf, writeLog } from '../../base/index.ts';
import { isOffline } from '../../net/index.ts';
import { askAnew, findCached, type CachedQuestion } from '../../objects/index.ts';

/**
 * What the server tells a user once in a session, as his menu. The device's copy is there at once, also without a
 * network; the server is asked all the same, as rights come and go.
 */
export abstract class KeptAnswer<Value> {
  /** The server has told something else than what showed. */
  readonly events = new Events<{ change: Value }>();
  private text = '';
  private value: Promise<Value> | null = null;

  constructor(private readonly question: CachedQuestion) {}

  protected abstract read(text: string): Value;

  get(): Promise<Value> {
    return (this.value ??= this.load().catch((error) => {
      this.value = null;
      throw error;
    }));
  }

  /** Asks the server now. A request that changes what it tells may answer with the outcome. */
  protected async renew(question: Partial<CachedQuestion>): Promise<void> {
    const text = (await askAnew({ ...this.question, ...question })).trim();
    if (text === this.text) return;
    const news = this.take(text);
    this.value = Promise.resolve(news);
    this.events.emit('change', news);
  }

  private take(text: string): Value {
    this.text = text.trim();
    return this.read(text);
  }

  private async load(): Promise<Value> {
    const { name } = this.question;
    const copy = await findCached(name);
    if (!copy) return this.take(await askAnew(this.question));
    if (!isOffline())
      this.renew({ quiet: true }).catch((error) => writeLog(`${name} stays as it was: ${messageOf(error)}`));
    return this.take(copy);
  }
}
