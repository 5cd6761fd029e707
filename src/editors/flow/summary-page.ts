import { mdiCheckCircle, mdiClockOutline } from '@mdi/js';
import { equalsIgnoreCase, parseXml, plainAlert, writeXml } from '../../base/index.ts';
import type { ActionInfoBean, StatusChange } from '../../contract/index.ts';
import { h, icon, keepFingersOff, popupNews, loadPurifier, VeltoAlertBox, Widget } from '../../kit/index.ts';
import { suiteAddress, tellFailure } from '../../net/index.ts';
import {
  applyStatus,
  callServiceHandler,
  downloadRecord,
  objectNews,
  readChange,
  type ActionKind,
  type RecordAtHand,
  type RecordChoice,
} from '../../objects/index.ts';
import { offlineNews, performOfflineAction, syncTodaysDashboard } from '../../offline/index.ts';
import { deviceValue } from '../../storage/index.ts';
import { Resources } from '../../styles/index.ts';
import { getAllFormSummaryXsl, type EditorMode, type SavedTransaction } from '../transaction/index.ts';
import type { EditorScreen } from '../interfaces/index.ts';
import { exportSummaryButtons } from './page-script.ts';
import { getSummaryActions, getSummaryForm, getSummaryLinks, buttonsByKind } from './summary-actions.ts';
import './summary.css';

const drawButton = (title: string, picture: Element, run: () => void) =>
  h(
    'button',
    { type: 'button', id: title, class: 'summaryButton', onclick: run },
    h('span', { class: 'circle_BG' }, picture),
    h('span', { class: 'summaryLabel' }, title),
  );

/** Draws the server's picture for a button, or another one if the server has none. */
function drawPicture(title: string, style: string, otherPicture: string): HTMLElement {
  const file = encodeURIComponent(`summary_${title}.${style === 'circle_svg_Icon' ? 'svg' : 'png'}`);
  const picture = h('img', {
    id: `summary_${title}`,
    class: style,
    src: suiteAddress(`webqxt/images/Summary/${file}`),
    alt: '',
    onerror: () => picture.replaceWith(icon(otherPicture)),
  });
  return picture;
}

/** Draws the server's markup of the saved transaction. */
function drawPreview(html: string): HTMLElement {
  const none = h('span', { id: 'summary_noxslLabel', class: 'noxslmsg-label' }, 'No Preview Available');
  const empty = h('div', { id: 'Summary-noxslPanel' }, none);
  if (!html) return empty;
  // With a `tabindex`, keys can scroll it.
  const preview = h('div', { id: 'summaryDataPreviewPanel', class: 'previewPanelStyle served-markup', tabindex: 0 });
  // Without a network the code that cleans markup may not load.
  loadPurifier().then(
    (purify) => preview.append(purify(html)),
    () => preview.replaceWith(empty),
  );
  return preview;
}

/** The page that covers the editor after a save, with the saved transaction and the actions that are possible now. */
export class SummaryPage extends Widget<HTMLDialogElement> {
  private readonly heading: HTMLElement;
  private readonly notice = h('p', { class: 'summary-news', role: 'status' });
  private preview: HTMLElement;
  private statusIcon: SVGElement;
  /** Buttons that work on the transaction while it waits on the device. */
  private readonly waitingButtons: HTMLElement[] = [];
  private isBusy = false;

  constructor(
    private readonly screen: EditorScreen,
    private saved: SavedTransaction,
  ) {
    super(h('dialog', { id: 'summary-maincontainer', 'aria-labelledby': 'summary_msgLabel' }));
    const { html, isWaiting, message } = saved;
    this.element.className = `summaryDataPanel ${isWaiting ? 'summary-waiting' : ''}`;
    this.heading = h('h1', { id: 'summary_msgLabel', class: 'msg-label', tabindex: -1 }, message);
    this.statusIcon = icon(isWaiting ? mdiClockOutline : mdiCheckCircle);
    const closeIcon = h('img', { id: 'SummaryPage_SummryData_Done', src: Resources.summaryDoneIcon.uri, alt: '' });
    const actions = getSummaryActions(screen.transaction, isWaiting);
    this.preview = drawPreview(html);
    this.element.append(
      h('div', { id: 'Summary-msgPanel', class: 'blurMsgPanel' }, this.statusIcon, this.heading),
      this.notice,
      this.preview,
      h('div', { id: 'Summary-borderPanel', class: 'summaryborderPanel' }),
      h(
        'div',
        { id: 'summaryActionPanel', class: 'summaryBtnPanel' },
        ...actions.map(([action, kind]) => this.drawSummaryActionButton(action, kind)),
        // A waiting transaction has no links, because the server does not know it yet.
        ...(isWaiting ? [] : getSummaryLinks(screen.transaction, this.record, actions.length)).map((link) =>
          this.drawSummaryLinkButton(link),
        ),
        drawButton('Close', closeIcon, () => screen.leave()),
      ),
    );
  }

  /** Opens the summary in front of the editor. Escape and the device's Back close it as its button does. */
  show(): void {
    const { transaction } = this.screen;
    this.element.showModal();
    this.element.addEventListener('cancel', (event) => {
      event.preventDefault();
      this.screen.leave();
    });
    keepFingersOff([...this.element.querySelectorAll('button')]);
    this.heading.focus();
    if (this.saved.isWaiting) this.followSync();
    // A question that was open already comes in front again.
    popupNews.emit('show', this);
    if (!this.saved.html) return;
    const formNo = getSummaryForm(transaction);
    const buttons = [...transaction.details.getActions(formNo), ...transaction.details.getLinks(formNo)];
    const titles = buttons.map(({ title }) => title.trim());
    exportSummaryButtons(titles, this.saved.dataXml);
  }

  /** Says so when the sync has sent the transaction meanwhile. */
  private followSync(): void {
    const { offline } = this.screen.transaction;
    const stop = offlineNews.on('gone', ({ offlineId, recordKey }) => {
      // Without a key, the transaction was deleted.
      if (offlineId !== offline?.offlineId || !recordKey || this.isBusy) return;
      stop();
      this.heading.textContent = `Transaction Completed #ID ${recordKey}`;
      this.element.classList.remove('summary-waiting');
      const doneIcon = icon(mdiCheckCircle);
      this.statusIcon.replaceWith(doneIcon);
      this.statusIcon = doneIcon;
      for (const button of this.waitingButtons) button.remove();
    });
    this.onDispose(stop);
  }

  private drawSummaryActionButton(action: ActionInfoBean, kind: ActionKind): HTMLElement {
    const title = action.title.trim();
    const isSvg = kind === 'call' && equalsIgnoreCase(title, 'Confirm');
    const picture = drawPicture(title, isSvg ? 'circle_svg_Icon' : 'circle_Icon', buttonsByKind[kind].picture);
    const button: HTMLElement = drawButton(title, picture, () => void this.perform(button, action, kind));
    if (kind !== 'begin') this.waitingButtons.push(button);
    return button;
  }

  private drawSummaryLinkButton(link: RecordChoice): HTMLElement {
    const title = link.title.trim();
    const picture = drawPicture(title, 'summaryButtonImage', buttonsByKind.link.picture);
    return drawButton(title, picture, () => void this.openLink(link));
  }

  // Actions of the buttons

  private readonly actionsByKind: Record<ActionKind, (action: ActionInfoBean) => unknown> = {
    begin: () => this.startEditor('A'),
    open: () => this.startEditor('E', this.saved.tranId),
    view: () => {}, // has no button
    download: async (action) => {
      await downloadRecord(action, this.screen.transaction.objName, this.saved.tranId);
      this.notice.textContent = `${action.title.trim()}: done`;
    },
    call: async (action) => {
      const answer = await this.performServiceAction(action);
      if (answer === null) return;
      this.notice.textContent = `${action.title.trim()}: done`;
      await this.showChange(readChange(action, answer));
    },
    remove: (action) => (this.saved.isWaiting ? this.removeFromDevice(action) : this.removeFromServer(action)),
  };

  private async perform(button: HTMLElement, action: ActionInfoBean, kind: ActionKind): Promise<void> {
    const { question } = buttonsByKind[kind];
    if (this.isBusy || (question && !(await VeltoAlertBox.getInstance().showConfirm(question)))) return;
    this.isBusy = true;
    this.notice.textContent = '';
    button.ariaBusy = 'true';
    try {
      await this.actionsByKind[kind](action);
    } catch (error) {
      tellFailure(error, 'Exception in Summary Page performSummaryAction : ');
    } finally {
      this.isBusy = false;
      button.ariaBusy = null;
    }
  }

  private get record(): RecordAtHand {
    const { details, data } = this.screen.transaction;
    const values = this.saved.rows.find(({ formNo }) => formNo === 1)?.values ?? data.getRows(1)[0]?.values ?? {};
    return { details, key: this.saved.tranId, values };
  }

  /** The linked screen takes the place of the editor: Back leads to what was open before. */
  private async openLink(link: RecordChoice): Promise<void> {
    if (this.isBusy) return;
    this.isBusy = true;
    try {
      await link.run();
      this.screen.leave();
    } catch (error) {
      tellFailure(error);
    } finally {
      this.isBusy = false;
    }
  }

  private async startEditor(mode: EditorMode, key?: string): Promise<void> {
    if (!(await this.screen.begin(mode, key))) return;
    this.dispose();
    this.screen.titleLabel.focus();
  }

  private async removeFromDevice(action: ActionInfoBean): Promise<void> {
    if (await performOfflineAction(action.title.trim(), this.screen.transaction.offline!)) this.screen.leave();
    else plainAlert('This is on its way to the server already. Please delete it in its list.');
  }

  private async removeFromServer(action: ActionInfoBean): Promise<void> {
    const { offline } = this.screen.transaction;
    if ((await this.performServiceAction(action)) === null) return;
    if (offline?.isStored) {
      // "D" means deleted: the device's summary of today must no longer count the transaction.
      syncTodaysDashboard(offline, offline.forms, 'D');
      void deviceValue('LAST_TRANS_XML').remove();
    }
    this.screen.leave();
  }

  /** Draws the summary again after an action has changed the record. */
  private async showChange(change: StatusChange): Promise<void> {
    const { details, objName } = this.screen.transaction;
    const data = parseXml(this.saved.dataXml);
    const head = data.getElementsByTagName('Detail1')[0];
    for (const [name, value] of Object.entries(applyStatus({}, details.object!, change))) {
      const [field] = head?.getElementsByTagName(name) ?? [];
      if (field) field.textContent = value;
    }
    this.saved = await getAllFormSummaryXsl(objName, { ...this.saved, dataXml: writeXml(data) });
    const preview = drawPreview(this.saved.html);
    this.preview.replaceWith(preview);
    this.preview = preview;
  }

  /**
   * Has the server run an action on the saved record. Returns the answer, or null after a failure, which the user has
   * seen. The summary also stays as it is if the server answers by a sentence, since that may be a refusal.
   */
  private async performServiceAction(action: ActionInfoBean): Promise<string | null> {
    const { details, objName } = this.screen.transaction;
    const { tranId: key } = this.saved;
    try {
      let sentence = '';
      const tell = (words: string) => void (sentence = words);
      const answer = await callServiceHandler(objName, action, details.getKeyColumns(1).join(':'), key, { tell });
      // Lists ask for their rows again.
      objectNews.emit('saved', { objName, key, rows: [] });
      this.notice.textContent = sentence;
      return sentence ? null : answer;
    } catch (error) {
      tellFailure(error, ' VeltoCommonUtils: callServiceHandler method');
      return null;
    }
  }
}
