import { Events, VeltoConstants, whileBusy } from '../../base/index.ts';
import { readFeedSettings, type FeedSettings } from '../../contract/index.ts';
import { askSuite, type Parameters } from '../../net/index.ts';
import { askCached, keepCached, requestServlet } from '../../objects/index.ts';

/** Title of all expressions together; no other filter is called that. */
export const conditionsTitle = 'Filter condition';

/** Quick filters and tags of an object, as the server keeps them for the user. */
export class SettingsStore {
  readonly events = new Events<{ change: FeedSettings }>();
  settings: FeedSettings = { filters: [], tags: [] };

  constructor(readonly objName: string) {}

  private get name(): string {
    return `GET_TAG_DTL_${this.objName}_${VeltoConstants.userId}`;
  }
  private ask(ACTION: string, more: Parameters = {}) {
    const parameters = { ACTION, OBJ_NAME: this.objName, USER_ID: VeltoConstants.userId, ...more };
    return { servlet: requestServlet, method: 'POST' as const, parameters, quiet: true };
  }

  async load(): Promise<void> {
    this.take(await askCached({ ...this.ask('GET_TAG_DTL'), isRepeatable: true, name: this.name }));
  }

  /** Changes the settings on the server. Returns its code for a refusal, such as "Exist"; empty after a success. */
  async change(action: string, more: Parameters): Promise<string> {
    const text = await whileBusy(() => askSuite(this.ask(action, more)));
    if (/^\w+$/.test(text.trim())) return text.trim();
    this.take(text);
    await keepCached(this.name, text);
    return '';
  }

  private take(text: string): void {
    this.settings = readFeedSettings(text);
    this.events.emit('change', this.settings);
  }
}
