import { messageOf, perSession } from '../../base/index.ts';
import { postServlet, type CollabContent } from '../../contract/index.ts';
import { askSuite, isOffline } from '../../net/index.ts';
import { copyToDevice, DownloadInfoPanel, findDeviceCopy } from '../../plugins/downloads/index.ts';
import { listOf, parseJson } from '../data/ask.ts';

/** Downloads the presentations that are shared with the user, one after the other. */
class CollabContents {
  private queue: CollabContent[] = [];
  private isRunning = false;
  private readonly info = DownloadInfoPanel.getInstance();

  constructor() {
    // The download bar outlives the session, so handlers of earlier sessions must do nothing.
    this.info.addDownloadHandler(() => void (this.isCurrent && this.downloadCollabFiles()));
  }

  private get isCurrent(): boolean {
    return collabContents() === this;
  }

  get bar(): HTMLElement {
    return this.info.element;
  }

  /** Offers the presentations that the device does not have yet. */
  async check(): Promise<void> {
    if (this.isRunning || isOffline()) return;
    const parameters = { action: 'GET_COLLAB_CONTENTS_LIST', COLLAB_EXISTS: '' };
    const answer = await askSuite({ servlet: postServlet, parameters, quiet: true });
    const CONTENTS = listOf(parseJson<{ CONTENTS?: CollabContent[] }>(answer).CONTENTS);
    const copies = await Promise.all(CONTENTS.map(({ id }) => findDeviceCopy(id)));
    if (this.isRunning) return;
    this.queue = CONTENTS.filter((_, index) => !copies[index]);
    this.info.setInfoText(this.queue.length ? 'New contents available' : '');
    this.info.showDownloadPicture(this.queue.length > 0);
  }

  /** Downloads the queue. Failed presentations stay in it, and the button for the download shows again. */
  async downloadCollabFiles(): Promise<void> {
    if (this.isRunning) return;
    const { info, queue } = this;
    this.isRunning = info.downloading = true;
    info.showDownloadPicture(false);
    info.showBar();
    const failed: CollabContent[] = [];
    let failure = '';
    for (const [index, content] of queue.entries()) {
      if (!this.isCurrent) break;
      info.setInfoText(`Downloading ${content.type} file.....`);
      try {
        await copyToDevice(content, true);
      } catch (error) {
        failed.push(content);
        failure = messageOf(error);
      }
      info.setProgress((100 * (index + 1)) / queue.length);
    }
    this.queue = failed;
    this.isRunning = info.downloading = false;
    info.hideProgress();
    if (!this.isCurrent) return;
    info.setInfoText(failure || 'Contents download completed.');
    info.showDownloadPicture(failed.length > 0);
  }
}

export const collabContents = perSession(() => new CollabContents());
