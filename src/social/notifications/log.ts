import {
  notificationServlet,
  readNotifications,
  writeNotifications,
  type VeltoNotification,
} from '../../contract/index.ts';
import { askSuite } from '../../net/index.ts';
import { findCached, keepCached, SuiteAnswer } from '../../objects/index.ts';
import { change, understand } from '../data/ask.ts';

/** The suite's messages to the user. The server may send each of them only once, so the device keeps them. */
export class NotificationLog {
  readonly answer = new SuiteAnswer<readonly VeltoNotification[]>({
    ask: () => this.ask(),
    findCopy: () => this.findCopy(),
    showsCopyFirst: true,
  });
  /** Ids of cleared messages, which an answer that was on its way may still hold. */
  private readonly cleared = new Set<string>();

  constructor(private readonly objName: string) {}

  /** Newest first. */
  get messages(): readonly VeltoNotification[] {
    return this.answer.value ?? [];
  }

  private get name(): string {
    return `OBJ_NAME=${this.objName}&ACTION=GET_NOTIFICATION_LOG&OBJ_TYPE=N`;
  }

  private async findCopy(): Promise<readonly VeltoNotification[] | undefined> {
    const copy = await findCached(this.name);
    return copy ? readNotifications(copy) : undefined;
  }

  private async ask(): Promise<readonly VeltoNotification[]> {
    const parameters = { OBJ_NAME: this.objName, action: 'GET_NOTIFICATION_LOG', OBJ_TYPE: 'N' };
    const text = await askSuite({ servlet: notificationServlet, parameters, quiet: true });
    const latest = understand(text, readNotifications).filter(({ msg_id }) => !this.cleared.has(msg_id));
    const ids = new Set(latest.map(({ msg_id }) => msg_id));
    const messages = [...latest, ...this.messages.filter(({ msg_id }) => !ids.has(msg_id))];
    // A message that is cleared meanwhile must not come back, so nothing waits here.
    void keepCached(this.name, writeNotifications(messages));
    return messages;
  }

  /** Clears messages. Resolves when the server has noted it. */
  async clear(messages: readonly VeltoNotification[]): Promise<void> {
    const ids = new Set(messages.map(({ msg_id }) => msg_id));
    if (!ids.size) return;
    const parameters = { OBJ_NAME: this.objName, OBJ_TYPE: 'N', msgIds: [...ids].join(',') };
    await change('UPDATE_NOTIFICATION_LOG_STATUS', parameters, notificationServlet);
    for (const id of ids) this.cleared.add(id);
    const left = this.messages.filter(({ msg_id }) => !ids.has(msg_id));
    await keepCached(this.name, writeNotifications(left));
    this.answer.set(left);
  }
}
