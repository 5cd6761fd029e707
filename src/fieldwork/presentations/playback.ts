import { debugLog, formatDate, getRandomNumber, messageOf, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { hasNativeShell, playOnDevice } from '../../bridges/index.ts';
import { detailing, expectNoRefusal, playObject, playServlet, type Brand } from '../../contract/index.ts';
import { askSuite, SuiteFailure, tellFailure } from '../../net/index.ts';
import { MVeltoOffline, performOfflineAction, saveAndSend, writeOfflineDataToFile } from '../../offline/index.ts';
import { ContentPlugin } from '../../plugins/documents/index.ts';
import { contentTypeOf, extensionOf } from '../../plugins/index.ts';
import { bringToDevice, keepCopy } from './files.ts';
import { VisualAidPlayer } from './visual-aid-player.ts';

/**
 * Shows a presentation over the page, and resolves when the user has closed it. A film starts by itself if the browser
 * lets it, or else the user starts it. `onPlay` runs when it plays, and at once for all other files.
 */
const showInPage = ({ brand_doc_id: ID, file_name: NAME }: Brand, onPlay: () => void): Promise<void> =>
  new Promise((resolve) => {
    const plugin = new ContentPlugin();
    plugin.init({ CONTENTS: [{ ID, NAME }], VIEW_ONLY: true });
    const view = plugin.getViewUI();
    view.onDispose(resolve);
    if (contentTypeOf(extensionOf(NAME)) !== 'VIDEO') return onPlay();
    // Events of a film do not bubble.
    view.element.addEventListener('playing', onPlay, { capture: true, once: true });
    const start = ({ target }: Event) =>
      (target as HTMLMediaElement).play().catch((error) => debugLog(`The user starts the film: ${messageOf(error)}`));
    view.element.addEventListener('loadedmetadata', (event) => void start(event), { capture: true });
  });

/** One play of a brand's presentation: it is shown and reported to the suite, and the user can enter feedback. */
export class PresentationPlayback {
  private readonly startedAt = new Date();
  /** Reports the play without feedback if there is no network. Its offline id is the id of the play. */
  private readonly transaction: MVeltoOffline;
  private hasFeedback = false;

  constructor(private readonly brand: Brand) {
    this.transaction = new MVeltoOffline(playObject, VeltoConstants.userId + getRandomNumber());
    this.fill(this.transaction);
  }

  /**
   * Shows the presentation. Resolves when the user has closed it: true if it was played. The device's own player does
   * not report its end, so there it resolves as soon as the player is open. Rejects if there is nothing to play.
   */
  async play(): Promise<boolean> {
    const { brand } = this;
    if (hasNativeShell()) {
      await playOnDevice(await bringToDevice(brand), brand);
      void this.reportPlay();
      return true;
    }
    if (!VeltoGlobal.getInstance().isHostedMode()) await keepCopy(brand);
    let isPlayed = false;
    await showInPage(brand, () => {
      isPlayed = true;
      void this.reportPlay();
    });
    return isPlayed;
  }

  askFeedback(): void {
    new VisualAidPlayer(this.brand.brand_name, (feedback) => this.submit(feedback)).show();
  }

  /** Reports the play to the suite, now or as soon as there is a network. */
  private async reportPlay(): Promise<void> {
    const { brand, transaction } = this;
    const parameters = { OBJ_NAME: detailing.objName, REF_ID: brand.brand_doc_id, PLAY_ID: transaction.offlineId };
    try {
      const request = askSuite({ servlet: playServlet, parameters, quiet: true, isRepeatable: true });
      await request.then(expectNoRefusal).catch((error) => {
        if (!(error instanceof SuiteFailure) || error.reason !== 'network') throw error;
        if (!this.hasFeedback) return writeOfflineDataToFile(transaction, brand.brand_name);
      });
    } catch (error) {
      tellFailure(error, 'Exception in PresentationPlayback::playVideo : ');
    }
  }

  /** The feedback is a transaction of its own, because the server may have the play already. */
  private async submit(feedback: string): Promise<void> {
    const transaction = new MVeltoOffline(playObject, VeltoConstants.userId + getRandomNumber());
    this.fill(transaction, feedback);
    const key = await saveAndSend(transaction, this.brand.brand_name, () => false);
    this.hasFeedback = true;
    // Without a key, the feedback waits on the device. It reports the play as well, so the play need not wait, too.
    if (key === null) await performOfflineAction('Delete', this.transaction);
  }

  private fill(transaction: MVeltoOffline, feedback = ''): void {
    const { brand_doc_id, brand_name } = this.brand;
    const played_at = formatDate(this.startedAt, `${VeltoConstants.applDateFormat} HH:mm:ss`);
    const values = { play_id: this.transaction.offlineId, brand_doc_id, brand_name, played_at, feedback };
    transaction.setRows(1, [{ formNo: 1, domId: 1, dbId: '', values }]);
  }
}
