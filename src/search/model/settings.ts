import { Events, VeltoConstants, whileBusy } from '../../base/index.ts';
import { expectNoRefusal, readFeedSettings, type FeedSettings } from '../../contract/index.ts';
import { askSuite, type Parameters } from '../../net/index.ts';
import { askCached, keepCached, requestServlet } from '../../objects/index.ts';

/** Title of the group of all expressions. No other filter may have this name. */
export const expressionsTitle = 'Filter condition';

/** The user's quick filters and tags for an object. The server stores them, and the device has a copy. */
export class SettingsStore {
  readonly events = new Events<{ change: FeedSettings }>();
  settings: FeedSettings = { filters: [], tags: [] };

  constructor(readonly objName: string) {}

  private get name(): string {
    return `GET_TAG_DTL_${this.objName}_${VeltoConstants.userId}`;
  }
  private createRequest(ACTION: string, more: Parameters = {}) {
    const parameters = { ACTION, OBJ_NAME: this.objName, USER_ID: VeltoConstants.userId, ...more };
    return { servlet: requestServlet, method: 'POST' as const, parameters, quiet: true };
  }

  async load(): Promise<void> {
    this.setSettings(await askCached({ ...this.createRequest('GET_TAG_DTL'), isRepeatable: true, name: this.name }));
  }

  /** Changes the settings on the server. Returns its code for a refusal, such as "Exist", or an empty text. */
  async change(action: string, more: Parameters): Promise<string> {
    const text = await whileBusy(() => askSuite(this.createRequest(action, more)));
    expectNoRefusal(text);
    if (/^\w+$/.test(text.trim())) return text.trim();
    this.setSettings(text);
    await keepCached(this.name, text);
    return '';
  }

  private setSettings(text: string): void {
    this.settings = readFeedSettings(text);
    this.events.emit('change', this.settings);
  }
}
