import { messageOf, VeltoGlobal, writeLog } from '../../../base/index.ts';
import { page } from '../../core/page.ts';

/** Milliseconds between a change and its writing, so that not every pressed key writes. */
const pause = 400;

/** Entered work on the device, so that it outlives the page and the session. */
export class KeptWork<Work> {
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** True once the component has read or written the kept work. */
  private isKnown = false;

  constructor(private readonly name: string) {}

  keep(work: Work): void {
    this.isKnown = true;
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      page
        .keepWork(this.name, work)
        .catch((error) => writeLog(`What was entered is not kept on the device: ${messageOf(error)}`));
    }, pause);
  }

  async find(): Promise<Work | null> {
    const work = await page.findWork<Work>(this.name).catch(() => null);
    this.isKnown = true;
    return work;
  }

  async drop(): Promise<void> {
    clearTimeout(this.timer);
    await page.dropWork(this.name).catch((error) => writeLog(`Entered work stays on the device: ${messageOf(error)}`));
  }

  /**
   * Call it when the component ends. It drops the work, which the user has saved or given up by then. The work stays
   * when the session has ended, or when the component never got as far as to show it.
   */
  end(): void {
    clearTimeout(this.timer);
    if (this.isKnown && VeltoGlobal.getInstance().isSignedIn()) void this.drop();
  }
}
