import { formatDate, getRandomNumber, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { hasNativeShell, playOnDevice } from '../../bridges/index.ts';
import { detailing, playObject, playServlet, type Brand } from '../../contract/index.ts';
import { askSuite, SuiteFailure, tellFailure } from '../../net/index.ts';
import { MVeltoOffline, saveAndSend, writeOfflineDataToFile } from '../../offline/index.ts';
import { ContentPlugin } from '../../plugins/documents/index.ts';
import { bringToDevice, keepCopy } from './files.ts';
import { VisualAidPlayer } from './visual-aid-player.ts';

/** Resolves when the user has closed it. */
const showInPage = ({ brand_doc_id: ID, file_name: NAME }: Brand): Promise<void> =>
  new Promise((resolve) => {
    const plugin = new ContentPlugin();
    plugin.init({ CONTENTS: [{ ID, NAME }], VIEW_ONLY: true });
    plugin.getViewUI().onDispose(resolve);
  });

/** One play of a brand's presentation: it is shown, noted, and asked about. */
export class PresentationPlayback {
  private readonly startedAt = new Date();

  constructor(private readonly brand: Brand) {}

  /**
   * Resolves when the user is back. A device's own player lies over the page and tells nobody of its end: there it
   * resolves as soon as that is open. Rejects when there is nothing to play.
   */
  async play(): Promise<void> {
    const { brand } = this;
    if (hasNativeShell()) {
      await playOnDevice(await bringToDevice(brand), brand);
      void this.note();
    } else {
      if (!VeltoGlobal.getInstance().isHostedMode()) await keepCopy(brand);
      void this.note();
      await showInPage(brand);
    }
  }

  askFeedback(): void {
    new VisualAidPlayer(this.brand.brand_name, (feedback) => this.submit(feedback)).show();
  }

  /** The suite hears of it now, or as soon as there is a network. */
  private async note(): Promise<void> {
    const parameters = { OBJ_NAME: detailing.objName, REF_ID: this.brand.brand_doc_id };
    try {
      await askSuite({ servlet: playServlet, parameters, quiet: true }).catch((error) => {
        if (!(error instanceof SuiteFailure) || error.reason !== 'network') throw error;
        return writeOfflineDataToFile(this.describe(), this.brand.brand_name);
      });
    } catch (error) {
      tellFailure(error, 'Exception in PresentationPlayback::playVideo : ');
    }
  }

  private async submit(feedback: string): Promise<void> {
    await saveAndSend(this.describe(feedback), this.brand.brand_name, () => false);
  }

  private describe(feedback = ''): MVeltoOffline {
    const { brand_doc_id, brand_name } = this.brand;
    const played_at = formatDate(this.startedAt, `${VeltoConstants.applDateFormat} HH:mm:ss`);
    const transaction = new MVeltoOffline(playObject, VeltoConstants.userId + getRandomNumber());
    const values = { brand_doc_id, brand_name, played_at, feedback };
    transaction.setRows(1, [{ formNo: 1, domId: 1, dbId: '', values }]);
    return transaction;
  }
}
