/*
 * Two screens list messages: those the user has received, which can be opened and cleared, and
 * those the user has sent. Both reload their messages on entering, and a change event of the
 * answer that holds them leads to drawRows, which builds the rows. Clearing goes through the log,
 * which drops messages only after the server has answered.
 */
import { mdiClose } from '@mdi/js';
import { formatDate, openScreen, VeltoConstants, whileBusy, type AppScreen } from '../../base/index.ts';
import { socialServlet, type MenuEntry, type SentMessage, type VeltoNotification } from '../../contract/index.ts';
import { h, icon, keepFingersOff, VeltoAlertBox, Widget } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import { sheets } from '../../styles/index.ts';
import { AnswerNote, WallToWallPanel } from '../../widgets/index.ts';
import { cachedList } from '../data/ask.ts';
import '../people/people.css';
import { userPicture } from '../people/pictures.ts';
import { drawRows } from '../people/rows.ts';
import { NotificationLog } from './log.ts';
import './notifications.css';

/**
 * A failure ends in tellFailure, so the click handler can ignore the promise.
 */
const openSubject = (target: string) =>
  whileBusy(() => openScreen('redirect', target)).catch((error) => tellFailure(error));

/** The suite's messages to the user. Each one opens its subject, and stays until it is cleared. */
export class VeltoPushnotification extends WallToWallPanel {
  private readonly log: NotificationLog;
  /**
   * Stays the same element for the life of the panel, because drawRows remembers by element what
   * it drew last.
   */
  private readonly list = h('ul', { class: 'notifications' });
  private readonly clearAll = h('button', { type: 'button', class: 'clearAllImg' }, 'Clear All');

  constructor(readonly object: MenuEntry) {
    super(object.title);
    this.log = new NotificationLog(object.objName);
    this.clearAll.addEventListener('click', () => void this.clearEverything());
    const describe = () => (this.log.messages.length ? [] : ['No notification']);
    const note = new AnswerNote(this.log.answer, { name: 'The notifications', describe });
    for (const part of [new Widget(this.clearAll), note, new Widget(this.list)]) this.addToContent(part);
    this.log.answer.events.on('change', () => this.draw());
  }

  override enter(): void {
    super.enter();
    // Shows what the log holds already, before the reload answers. It also redraws the rows if the
    // connection came or went since the last drawing.
    this.draw();
    void this.log.answer.reload();
  }

  private draw(): void {
    const { messages } = this.log;
    this.clearAll.hidden = !messages.length;
    drawRows(this.list, messages, (message) => this.createRow(message));
  }

  /**
   * An empty message falls back to msg_txt, and an empty user name to the sender's code. Without a
   * redirect the text is no button, as there is nothing to open. The clear button stands beside
   * the text, not inside it, so pressing it does not open the subject.
   */
  private createRow(notification: VeltoNotification): HTMLElement {
    const { message, msg_txt, user_name, fromcode, redirect } = notification;
    const text = message || msg_txt;
    const texts = h('span', {}, text, h('small', {}, user_name || fromcode));
    const clear = { type: 'button', class: 'clearImg', title: 'Clear', 'aria-label': `Clear: ${text}` };
    return h(
      'li',
      {},
      redirect
        ? h('button', { type: 'button', class: 'mainfeedStyle', onclick: () => void openSubject(redirect) }, texts)
        : h('div', { class: 'mainfeedStyle' }, texts),
      h('button', { ...clear, onclick: () => void this.clearMessages([notification]) }, icon(mdiClose)),
    );
  }

  private async clearEverything(): Promise<void> {
    // Taken before the question, so messages that arrive while it is open are neither counted nor
    // cleared.
    const { messages } = this.log;
    const question = `Clear all ${messages.length} notifications?`;
    if (await VeltoAlertBox.getInstance().showConfirm(question, '', 'Clear All')) await this.clearMessages(messages);
  }

  /**
   * Needs at least one message, since the first one decides where the focus goes.
   */
  private async clearMessages(messages: readonly VeltoNotification[]): Promise<void> {
    // Found before clearing, because the message has left the log afterwards.
    const at = this.log.messages.findIndex(({ msg_id }) => msg_id === messages[0]!.msg_id);
    try {
      await this.log.clear(messages);
      const buttons = [...this.list.querySelectorAll<HTMLElement>('.clearImg')];
      // The next row moves under the finger, and gets the focus.
      keepFingersOff(buttons);
      // With three rows, clearing the last gives at = 2 and leaves two buttons, so the focus goes
      // to index 1. With no row left the index is -1, which finds no button, and nothing is
      // focused.
      buttons[Math.min(at, buttons.length - 1)]?.focus();
    } catch (error) {
      // When the request fails, the log has not removed anything yet, so the rows stay and can be
      // cleared again.
      tellFailure(error);
    }
  }
}

/** The posts and documents that the user has shared with others. */
export class MessageNotificationPlugin extends WallToWallPanel {
  private readonly messages = cachedList(
    'GET_MESSAGES',
    socialServlet,
    { action: 'GET_MESSAGES', USER_ID: VeltoConstants.userId },
    (messages: SentMessage[]) => messages,
  );

  constructor(readonly object: MenuEntry) {
    super(object.title);
    const describe = ({ length }: readonly SentMessage[]) => (length ? [] : ['You have not shared anything yet.']);
    this.addToContent(new AnswerNote(this.messages, { name: 'The list', describe }));
    const list = h('div', { class: 'notificationVPanel' });
    this.addToContent(new Widget(list));
    // A missing value counts as an empty list, so the rows disappear instead of drawRows failing.
    this.messages.events.on('change', ({ value = [] }) => drawRows(list, value, (message) => this.createRow(message)));
  }

  override enter(): void {
    super.enter();
    void this.messages.reload();
  }

  /**
   * The picture and name are the current user's in every row, because the user sent all of these
   * messages.
   */
  private createRow({ CHG_DATE, POST_DESCR, toList }: SentMessage): HTMLElement {
    const { userId, userName, employeeName } = VeltoConstants;
    const recipients = h('button', { type: 'button', class: 'toListLbl' }, `To : ${toList}`);
    // A long list opens to its full length.
    recipients.addEventListener('click', () => recipients.classList.toggle('activeToList'));
    return h(
      'div',
      { class: 'notificatinFeed' },
      userPicture(userId),
      h(
        'div',
        { class: 'notificationDetailsDiv' },
        h(
          'div',
          { class: 'nameDateDiv' },
          h('b', { class: 'notificationNameLbl' }, userName || employeeName),
          h('time', { class: 'notificationDate' }, formatDate(new Date(CHG_DATE), 'dd/MM/yy')),
        ),
        h('p', { class: 'notificationMsg', dir: 'auto' }, POST_DESCR),
        recipients,
      ),
    );
  }
}

export const openLog = (entry: MenuEntry): AppScreen => new VeltoPushnotification(entry);
export async function openSentMessages(entry: MenuEntry): Promise<AppScreen> {
  // Awaited before the panel is built, so it does not appear without its styles. If this fails, no
  // panel is made.
  await sheets.NotificationSheet.ensureInjected();
  return new MessageNotificationPlugin(entry);
}
