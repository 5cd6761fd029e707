/*
 * Shows on the sync screen how far the download of data models has come, and lets the user load
 * single ones again. The progress panel follows the `download` news of the offline part, while the
 * rows come from a list that is read once, when the panel is created. Each row starts its own
 * download and shows the result in its icon.
 */
import { getDefaultDisplayName, messageOf } from '../../base/index.ts';
import { h, Panel, VeltoAlertBox, Widget } from '../../kit/index.ts';
import {
  downloadDataModels,
  getDownloadStatus,
  offlineNews,
  readRefreshList,
  type DownloadStatus,
  type RefreshEntry,
} from '../../offline/index.ts';
import { Resources } from '../../styles/index.ts';

/** Shows the progress of the data models' download. */
export class DownloadProgressPanel extends Widget {
  private readonly label = h('span', { class: 'downloadInfoLabel' });
  private readonly bar = h('progress', { 'aria-label': 'Download' });

  constructor() {
    super(h('div', { class: 'containerOfDownloadInfo', role: 'status' }));
    const image = h('img', { class: 'dataModelImage', src: Resources.dataModelImage.uri, alt: '' });
    this.element.append(image, this.label, this.bar);
    // News reports only changes, so the present status is drawn separately below. Disposing the
    // widget ends the subscription.
    this.onDispose(offlineNews.on('download', (status) => this.show(status)));
    this.show(getDownloadStatus());
  }

  /**
   * With 3 of 12 models and no download running, the bar is hidden and the label reads "3 of 12
   * data models on this device". With a total of 0 the whole panel is hidden.
   */
  private show({ done, total, isRunning }: DownloadStatus): void {
    this.element.hidden = total === 0;
    this.bar.hidden = !isRunning;
    Object.assign(this.bar, { max: total, value: done });
    this.label.textContent = isRunning ? 'Datamodels downloading...' : `${done} of ${total} data models on this device`;
    this.label.classList.toggle('datamodel_done', done === total);
  }
}

/** Row of a data model, with a button that downloads it again. */
class DataModelRow extends Widget {
  private readonly image = h('img', { class: 'sync-img', src: Resources.syncImage.uri, alt: '' });

  constructor({ name, scopeParams }: RefreshEntry) {
    super(h('div', { class: 'sync-row' }));
    const title = getDefaultDisplayName(name);
    const label = `Refresh ${title}`;
    const refresh = () => this.refresh(name, scopeParams);
    this.element.append(
      h('span', { class: 'mainfeedStyle' }, title),
      h('button', { type: 'button', 'aria-label': label, onclick: refresh }, this.image),
    );
  }

  private async refresh(name: string, scopeParams: string): Promise<void> {
    // The class that turns the icon also serves as the lock: a second tap during a download does
    // nothing.
    if (this.image.classList.contains('sync-img-rotate')) return;
    this.image.classList.add('sync-img-rotate');
    // Both outcomes become a text, and an empty one means success. As a rejection is handled here
    // too, the icon stops turning in either case.
    const failure = await downloadDataModels(name, scopeParams).then(
      (complete) =>
        complete ? '' : `${getDefaultDisplayName(name)} could not be downloaded. The copy on this device stays.`,
      (error) => `Exception :: VeltoDMHandler :: download DataModels [${messageOf(error)}]`,
    );
    this.image.classList.remove('sync-img-rotate');
    if (failure) await VeltoAlertBox.getInstance().showAlert(failure);
    else this.image.src = Resources.summaryDoneIcon.uri;
  }
}

/** List of the data models that the user can download again. It is hidden if there are none. */
export class DataModelPanel extends Panel {
  constructor() {
    super(h('section', { hidden: true }, h('h2', {}, 'Sync Data Model')));
    void this.drawDataModelFeeds();
  }

  private async drawDataModelFeeds(): Promise<void> {
    const entries = await readRefreshList();
    for (const entry of entries) this.add(new DataModelRow(entry));
    // The section starts hidden and appears only after its rows are in place, so an empty heading
    // is never seen.
    this.element.hidden = !entries.length;
  }
}
