import { messageOf, perSession } from '../../base/index.ts';
import { postServlet, type CollabContent } from '../../contract/index.ts';
import { askSuite, isOffline } from '../../net/index.ts';
import { copyToDevice, DownloadInfoPanel, findDeviceCopy } from '../../plugins/downloads/index.ts';
import { parseJson } from '../data/ask.ts';

/** Presentations that are shared with the user, on their way to the device: one comes after the other. */
class CollabContents {
  private queue: CollabContent[] = [];
  private isRunning = false;
  private readonly info = DownloadInfoPanel.getInstance();

  constructor() {
    // The bar outlives the session.
    this.info.addDownloadHandler(() => void (this.isCurrent && this.downloadCollabFiles()));
  }

  private get isCurrent(): boolean {
    return collabContents() === this;
  }

  get bar(): HTMLElement {
    return this.info.element;
  }

  /** Offers what the device does not have yet. */
  async check(): Promise<void> {
    if (this.isRunning || isOffline()) return;
    const parameters = { action: 'GET_COLLAB_CONTENTS_LIST', COLLAB_EXISTS: '' };
    const answer = await askSuite({ servlet: postServlet, parameters, quiet: true });
    const { CONTENTS } = parseJson<{ CONTENTS: CollabContent[] }>(answer);
    const copies = await Promise.all(CONTENTS.map(({ id }) => findDeviceCopy(id)));
    if (this.isRunning) return;
    this.queue = CONTENTS.filter((_, index) => !copies[index]);
    this.info.setInfoText(this.queue.length ? 'New contents available' : '');
    this.info.showDownloadPicture(this.queue.length > 0);
  }

  /** What fails stays in the queue, and the button comes back. */
  async downloadCollabFiles(): Promise<void> {
    if (this.isRunning) return;
    const { info } = this;
    const total = this.queue.length;
    this.isRunning = info.downloading = true;
    info.showDownloadPicture(false);
    info.showBar();
    try {
      for (let next = this.queue[0]; next && this.isCurrent; next = this.queue[0]) {
        info.setInfoText(`Downloading ${next.type} file.....`);
        await copyToDevice(next, true);
        this.queue.shift();
        info.setProgress((100 * (total - this.queue.length)) / total);
      }
      info.setInfoText('Contents download completed.');
    } catch (error) {
      info.setInfoText(messageOf(error));
      info.showDownloadPicture(true);
    } finally {
      info.hideProgress();
      this.isRunning = info.downloading = false;
    }
  }
}

export const collabContents = perSession(() => new CollabContents());
