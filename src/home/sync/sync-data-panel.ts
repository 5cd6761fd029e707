import { debugLog, messageOf, VeltoGlobal } from '../../base/index.ts';
import { h, Panel, VeltoAlertBox, Widget } from '../../kit/index.ts';
import { isOffline, tellFailure } from '../../net/index.ts';
import { connectFirst, listKept, offlineNews, sync, SyncStopped, type KeptTransaction } from '../../offline/index.ts';
import { Resources } from '../../styles/index.ts';
import { VirtualList } from '../../widgets/index.ts';
import { KeptRow } from './kept-row.ts';

/** Sends the waiting transactions because the user has pressed "Sync". */
export async function startSync(): Promise<void> {
  const box = VeltoAlertBox.getInstance();
  if (isOffline()) return box.showAlert(connectFirst);
  try {
    const { size } = await sync();
    debugLog(`onSuccess :: result : [${size}]`);
    if (!size && (await listKept()).length)
      await box.showAlert('What is open in an editor is sent when it is finished there.');
  } catch (error) {
    debugLog(`onFailure :: reason : [${messageOf(error)}]`);
    // The row of a refused transaction shows the reason already.
    const isTold = error instanceof SyncStopped && error.reason !== 'unanswered';
    if (!isTold && messageOf(error)) await box.showAlert(messageOf(error));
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
 * The transactions that wait, as they come and go. Refused ones stand above the others, with the whole reason. Of the
 * others only those in sight have elements, as each of them would slow down the sync.
 */
export class SyncDataPanel extends Panel {
  /** The transactions by their places in the order of sending. */
  private readonly waiting = new Map<number, KeptTransaction>();
  private readonly rows = new WeakMap<KeptTransaction, HTMLElement>();
  private readonly refused = h('div');
  private readonly none = h('p', { id: 'syncFeed_noFeedData', hidden: true }, 'No Offline Saved Transactions');
  private readonly list: VirtualList<KeptTransaction>;
  private frame = 0;

  /** The list scrolls with the element in which the panel stands. */
  constructor(scroller: HTMLElement) {
    super(h('div', { class: 'sync-rows' }));
    this.element.append(this.refused, this.none);
    this.list = this.add(new VirtualList<KeptTransaction>((kept) => this.rowOf(kept), scroller));
    this.list.element.classList.add('sync-waiting');
    this.onDispose(offlineNews.on('kept', (kept) => this.change(() => this.waiting.set(kept.place, kept))));
    this.onDispose(offlineNews.on('gone', ({ place }) => this.change(() => this.waiting.delete(place))));
    this.onDispose(() => cancelAnimationFrame(this.frame));
    // Another tab has changed the waiting transactions.
    this.listen(window, 'storage', ({ key }) => key === 'offlineDataIDList' && this.updateSyncDataPanel());
    this.updateSyncDataPanel().catch((error) => tellFailure(error, 'What waits on this device cannot be read: '));
  }

  async updateSyncDataPanel(): Promise<void> {
    const all = await listKept();
    this.change(() => {
      this.waiting.clear();
      for (const kept of all) this.waiting.set(kept.place, kept);
    });
  }

  /** Changes the transactions and draws them in the next frame, because a sync changes many at once. */
  private change(work: () => void): void {
    work();
    this.frame ||= requestAnimationFrame(() => {
      this.frame = 0;
      this.draw();
    });
  }

  private draw(): void {
    const all = [...this.waiting.values()];
    this.refused.replaceChildren(...all.filter(({ failure }) => failure).map((kept) => this.rowOf(kept)));
    this.list.update(all.filter(({ failure }) => !failure));
    this.none.hidden = all.length > 0;
  }

  private rowOf(kept: KeptTransaction): HTMLElement {
    const row = this.rows.get(kept) ?? new KeptRow(kept).element;
    this.rows.set(kept, row);
    return row;
  }
}
