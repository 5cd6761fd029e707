import { Events } from '../../base/index.ts';
import {
  notificationServlet,
  readNotifications,
  writeNotifications,
  type VeltoNotification,
} from '../../contract/index.ts';
import { askSuite, failureText, isOffline } from '../../net/index.ts';
import { findCached, keepCached } from '../../objects/index.ts';
import { change, understand } from '../data/ask.ts';

/** What the suite has told the user. The server may tell each message once only, so the device keeps them. */
export class NotificationLog {
  readonly events = new Events<{ change: NotificationLog }>();
  /** Newest first. */
  messages: readonly VeltoNotification[] = [];
  isKnown = false;
  failure = '';
  /** An answer that was on its way meanwhile may still tell these. */
  private readonly cleared = new Set<string>();

  constructor(private readonly objName: string) {}

  private get name(): string {
    return `OBJ_NAME=${this.objName}&ACTION=GET_NOTIFICATION_LOG&OBJ_TYPE=N`;
  }

  private async keep(messages: readonly VeltoNotification[]): Promise<void> {
    this.messages = messages;
    this.isKnown = true;
    await keepCached(this.name, writeNotifications(messages));
    this.events.emit('change', this);
  }

  async load(): Promise<void> {
    const copy = await findCached(this.name);
    this.messages = copy ? readNotifications(copy) : [];
    this.isKnown = Boolean(copy);
    this.failure = '';
    this.events.emit('change', this);
    if (isOffline()) return;
    try {
      const parameters = { OBJ_NAME: this.objName, action: 'GET_NOTIFICATION_LOG', OBJ_TYPE: 'N' };
      const answer = await askSuite({ servlet: notificationServlet, parameters, quiet: true });
      const told = understand(answer, readNotifications).filter(({ msg_id }) => !this.cleared.has(msg_id));
      const ids = new Set(told.map(({ msg_id }) => msg_id));
      await this.keep([...told, ...this.messages.filter(({ msg_id }) => !ids.has(msg_id))]);
    } catch (error) {
      this.failure = failureText(error);
      this.events.emit('change', this);
    }
  }

  /** Resolves when the server knows that these are done with. */
  async clear(messages: readonly VeltoNotification[]): Promise<void> {
    const ids = new Set(messages.map(({ msg_id }) => msg_id));
    if (!ids.size) return;
    const parameters = { OBJ_NAME: this.objName, OBJ_TYPE: 'N', msgIds: [...ids].join(',') };
    await change('UPDATE_NOTIFICATION_LOG_STATUS', parameters, notificationServlet);
    for (const id of ids) this.cleared.add(id);
    await this.keep(this.messages.filter(({ msg_id }) => !ids.has(msg_id)));
  }
}
