import {
  notificationServlet,
  readNotifications,
  writeNotifications,
  type VeltoNotification,
} from '../../contract/index.ts';
import { askSuite, askForChange } from '../../net/index.ts';
import { findCached, keepCached, SuiteAnswer } from '../../objects/index.ts';
import { readAnswer, throwIfOffline } from '../data/ask.ts';

/** The suite's messages to the user. The server may send each of them only once, so the device keeps them. */
export class NotificationLog {
  readonly answer = new SuiteAnswer<readonly VeltoNotification[]>({
    ask: () => this.ask(),
    findCopy: () => this.findCopy(),
    showsCopyFirst: true,
  });
  /** Ids of cleared messages. An answer that was requested earlier may still contain them. */
  private readonly cleared = new Set<string>();

  constructor(private readonly objName: string) {}

  /** Newest first. */
  get messages(): readonly VeltoNotification[] {
    return this.answer.value ?? [];
  }

  private get cacheName(): string {
    return `OBJ_NAME=${this.objName}&ACTION=GET_NOTIFICATION_LOG&OBJ_TYPE=N`;
  }

  private async findCopy(): Promise<readonly VeltoNotification[] | undefined> {
    const copy = await findCached(this.cacheName);
    return copy ? readNotifications(copy) : undefined;
  }

  private async ask(): Promise<readonly VeltoNotification[]> {
    const parameters = { OBJ_NAME: this.objName, action: 'GET_NOTIFICATION_LOG', OBJ_TYPE: 'N' };
    const text = await askSuite({ servlet: notificationServlet, parameters, quiet: true });
    const latest = readAnswer(text, readNotifications).filter(({ msg_id }) => !this.cleared.has(msg_id));
    const ids = new Set(latest.map(({ msg_id }) => msg_id));
    const messages = [...latest, ...this.messages.filter(({ msg_id }) => !ids.has(msg_id))];
    // Not awaited: a message that is cleared while the list is stored would come back with this result.
    void keepCached(this.cacheName, writeNotifications(messages));
    return messages;
  }

  /** Clears messages, and resolves when the server has confirmed it. */
  async clear(messages: readonly VeltoNotification[]): Promise<void> {
    const ids = new Set(messages.map(({ msg_id }) => msg_id));
    if (!ids.size) return;
    throwIfOffline();
    const record = { OBJ_NAME: this.objName, action: 'UPDATE_NOTIFICATION_LOG_STATUS', OBJ_TYPE: 'N' };
    const parameters = { ...record, msgIds: [...ids].join(',') };
    // This servlet takes GETs only.
    await askForChange({ servlet: notificationServlet, parameters, patience: 30_000, quiet: true }, 'repeat');
    for (const id of ids) this.cleared.add(id);
    const remaining = this.messages.filter(({ msg_id }) => !ids.has(msg_id));
    await keepCached(this.cacheName, writeNotifications(remaining));
    this.answer.set(remaining);
  }
}
