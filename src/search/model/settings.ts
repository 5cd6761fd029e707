import { Events, messageOf, plainAlert, VeltoConstants, whileBusy, writeLog } from '../../base/index.ts';
import { expectNoRefusal, readFeedSettings, sendChangeOnce, type FeedSettings } from '../../contract/index.ts';
import { askSuite, type Parameters } from '../../net/index.ts';
import { askAnew, askCached, forgetAnswer, keepCached, requestServlet } from '../../objects/index.ts';

/** Title of the group of all expressions. No other filter may have this name. */
export const expressionsTitle = 'Filter condition';

/** Codes by which the server refuses a new filter: its name, or its column, has one already. */
const refusalCodes = ['Exist', 'columnExist'];

/** Whether an answer holds the settings, and not only a word about a change. */
function holdsSettings(answer: string): boolean {
  if (!answer.trimStart().startsWith('<')) return false;
  const { filters, tags } = readFeedSettings(answer);
  return filters.length + tags.length > 0;
}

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

  /** Changes the settings on the server. Returns one of the `refusalCodes` if it refuses a filter, or an empty text. */
  change(action: string, more: Parameters): Promise<string> {
    return whileBusy(async () => {
      const before = JSON.stringify(this.settings);
      const isMade = async () => {
        await this.askAgain();
        return JSON.stringify(this.settings) !== before;
      };
      const question = this.createRequest(action, more);
      const send = () => askSuite({ ...question, isChange: true });
      const text = await sendChangeOnce(JSON.stringify(question), send, isMade);
      const words = expectNoRefusal(text);
      if (refusalCodes.includes(words)) return words;
      if (words) plainAlert(words);
      if (holdsSettings(text)) {
        this.setSettings(text);
        await keepCached(this.name, text);
      } else await this.reload();
      return '';
    });
  }

  /** Loads the settings after a change whose answer does not hold them. If that fails, the earlier ones stay. */
  private async reload(): Promise<void> {
    forgetAnswer(this.name);
    try {
      await this.askAgain();
    } catch (error) {
      writeLog(`The filters of ${this.objName} could not be reloaded: ${messageOf(error)}`);
    }
  }

  private async askAgain(): Promise<void> {
    this.setSettings(await askAnew({ ...this.createRequest('GET_TAG_DTL'), isRepeatable: true, name: this.name }));
  }

  private setSettings(text: string): void {
    this.settings = readFeedSettings(text);
    this.events.emit('change', this.settings);
  }
}
