import { debugLog, messageOf, VeltoGlobal } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { h, Panel, VeltoAlertBox, Widget } from '../../kit/index.ts';
import { isOffline, tellFailure } from '../../net/index.ts';
import {
  connectFirst,
  listRefusedFiles,
  listWaiting,
  offlineNews,
  sync,
  SyncStopped,
  type RefusedFile,
  type WaitingTransaction,
} from '../../offline/index.ts';
import { Resources } from '../../styles/index.ts';
import { VirtualList } from '../../widgets/index.ts';
import { WaitingRow } from './waiting-row.ts';

/** Sends the waiting transactions, after the user has pressed "Sync". */
export async function startSync(): Promise<void> {
  const box = VeltoAlertBox.getInstance();
  // He may be connected, but has chosen to work without the server.
  const isOwnChoice = VeltoGlobal.getInstance().offline && nativeShell.networkType() !== 'none';
  if (isOwnChoice) return box.showAlert('You have signed in with "Work Offline". Sign in without it to send this.');
  if (isOffline()) return box.showAlert(connectFirst);
  try {
    const { size } = await sync();
    debugLog(`onSuccess :: result : [${size}]`);
    if ((await listWaiting()).length)
      await box.showAlert(
        'What is open in an editor or has unfinished changes was not sent. Finish it there, or give up the changes.',
      );
  } catch (error) {
    debugLog(`onFailure :: reason : [${messageOf(error)}]`);
    // The row of a refused transaction shows the reason already.
    const isShownInRow = error instanceof SyncStopped && error.reason !== 'unanswered';
    if (!isShownInRow && messageOf(error)) await box.showAlert(messageOf(error));
  }
}

/** Title and progress of the sync, and the button that starts one. */
export class SyncHeader extends Widget {
  private readonly title = h('h2', { role: 'status' }, 'Offline Data');
  private readonly image = h('img', { class: 'sync-img', src: Resources.syncImage.uri, alt: '' });
  private readonly button = h('button', { type: 'button', onclick: startSync }, this.image, 'Sync');

  constructor() {
    super(h('div', { class: 'sync-header' }));
    const picture = h('img', { class: 'dataModelImage', src: Resources.dataModelImage.uri, alt: '' });
    this.element.append(picture, this.title, this.button);
    const { events } = VeltoGlobal.getInstance();
    this.onDispose(events.on('syncRunning', (running) => this.showRunning(running)));
    this.onDispose(offlineNews.on('progress', (text) => (this.title.textContent = text)));
    this.showRunning(VeltoGlobal.getInstance().isSyncRunning());
  }

  private showRunning(running: boolean): void {
    this.image.classList.toggle('sync-img-rotate', running);
    this.button.disabled = running;
  }
}

/**
 * List of the waiting transactions, kept up to date. Refused ones stand above the others, with the whole reason. Of the
 * others, only visible ones have elements, because many elements would slow down the sync.
 */
export class SyncDataPanel extends Panel {
  /** The waiting transactions, by their place in the order of sending. */
  private readonly waiting = new Map<number, WaitingTransaction>();
  private readonly rows = new WeakMap<WaitingTransaction, HTMLElement>();
  private readonly refused = h('div');
  private readonly emptyText = h('p', { id: 'syncFeed_noFeedData', hidden: true }, 'No Offline Saved Transactions');
  private readonly list: VirtualList<WaitingTransaction>;
  private frame = 0;
  /** Refused files stand above the list, so that it is not the place to say that there is nothing. */
  private hasRefusedFiles = false;

  /** `scroller` is the element around the panel that scrolls it. */
  constructor(scroller: HTMLElement) {
    super(h('div', { class: 'sync-rows' }));
    this.element.append(this.refused, this.emptyText);
    this.list = this.add(new VirtualList<WaitingTransaction>((transaction) => this.rowOf(transaction), scroller));
    this.list.element.classList.add('sync-waiting');
    this.onDispose(
      offlineNews.on('changed', (transaction) => this.change(() => this.waiting.set(transaction.place, transaction))),
    );
    this.onDispose(offlineNews.on('gone', ({ place }) => this.change(() => this.waiting.delete(place))));
    const noteFiles = (files: RefusedFile[]) => this.change(() => (this.hasRefusedFiles = files.length > 0));
    this.onDispose(offlineNews.on('files', noteFiles));
    listRefusedFiles().then(noteFiles, (error) => tellFailure(error));
    this.onDispose(() => cancelAnimationFrame(this.frame));
    // Another tab has changed the waiting transactions.
    this.listen(window, 'storage', ({ key }) => key === 'offlineDataIDList' && this.updateSyncDataPanel());
    this.updateSyncDataPanel().catch((error) => tellFailure(error, 'What waits on this device cannot be read: '));
  }

  async updateSyncDataPanel(): Promise<void> {
    const all = await listWaiting();
    this.change(() => {
      this.waiting.clear();
      for (const transaction of all) this.waiting.set(transaction.place, transaction);
    });
  }

  /** Changes the transactions, and draws them in the next frame because a sync changes many at once. */
  private change(update: () => void): void {
    update();
    this.frame ||= requestAnimationFrame(() => {
      this.frame = 0;
      this.draw();
    });
  }

  private draw(): void {
    const all = [...this.waiting.values()];
    this.refused.replaceChildren(...all.filter(({ failure }) => failure).map((transaction) => this.rowOf(transaction)));
    this.list.update(all.filter(({ failure }) => !failure));
    this.emptyText.hidden = all.length > 0 || this.hasRefusedFiles;
  }

  private rowOf(transaction: WaitingTransaction): HTMLElement {
    const row = this.rows.get(transaction) ?? new WaitingRow(transaction).element;
    this.rows.set(transaction, row);
    return row;
  }
}
