import { debugLog, messageOf, VeltoGlobal } from '../../base/index.ts';
import { h, Panel, VeltoAlertBox, Widget } from '../../kit/index.ts';
import { isOffline, tellFailure } from '../../net/index.ts';
import { connectFirst, listKept, offlineNews, sync, SyncStopped, type KeptTransaction } from '../../offline/index.ts';
import { Resources } from '../../styles/index.ts';
import { KeptRow } from './kept-row.ts';

/** Sends what waits, as the user has asked for. */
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
    // What the server refused stands in its row.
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

/** The transactions that wait, as they come and go. */
export class SyncDataPanel extends Panel {
  private readonly rows = new Map<number, KeptRow>();

  constructor() {
    super(h('div', { class: 'sync-rows' }));
    this.onDispose(offlineNews.on('kept', (kept) => this.show(kept)));
    this.onDispose(offlineNews.on('gone', (kept) => this.remove(kept)));
    // Another page of the app tells what waits there.
    this.listen(window, 'storage', ({ key }) => key === 'offlineDataIDList' && this.updateSyncDataPanel());
    this.updateSyncDataPanel().catch((error) => tellFailure(error, 'What waits on this device cannot be read: '));
  }

  async updateSyncDataPanel(): Promise<void> {
    const waiting = await listKept();
    this.clear();
    this.rows.clear();
    for (const kept of waiting) this.show(kept);
    this.showWhetherEmpty();
  }

  private show(kept: KeptTransaction): void {
    const before = this.rows.get(kept.place);
    const at = before ? this.children.indexOf(before) : this.children.length;
    before?.dispose();
    this.rows.set(kept.place, this.insert(new KeptRow(kept), at));
    this.showWhetherEmpty();
  }

  private remove({ place }: KeptTransaction): void {
    this.rows.get(place)?.dispose();
    this.rows.delete(place);
    this.showWhetherEmpty();
  }

  private showWhetherEmpty(): void {
    const id = 'syncFeed_noFeedData';
    this.element.querySelector(`#${id}`)?.remove();
    if (!this.rows.size) this.element.append(h('p', { id }, 'No Offline Saved Transactions'));
  }
}
