import { messageOf, perSession, writeLog } from '../../base/index.ts';
import { page } from './page.ts';

/** Milliseconds between a change and its writing, so that not every pressed key writes. */
const writeDelay = 400;

/** A new object for each session. */
const currentSession = perSession(() => ({}));

/** Keeps what the user enters in a component on the device, so that it outlives the page and the session. */
export class KeptWork<Work> {
  private readonly session = currentSession();
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** Until then, the work on the device is that of an earlier page, and must stay there. */
  private wasReadOrWritten = false;
  /** A late answer may still change the work of a component that has ended. That is not kept any more. */
  private hasEnded = false;

  constructor(private readonly name: string) {}

  keep(work: Work): void {
    if (this.hasEnded) return;
    this.wasReadOrWritten = true;
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      page
        .keepWork(this.name, work)
        .catch((error) => writeLog(`What was entered is not kept on the device: ${messageOf(error)}`));
    }, writeDelay);
  }

  /** Null without kept work, and when it cannot be read. In that case it stays on the device. */
  async find(): Promise<Work | null> {
    try {
      const work = await page.findWork<Work>(this.name);
      this.wasReadOrWritten = true;
      return work;
    } catch (error) {
      writeLog(`Entered work on the device cannot be read: ${messageOf(error)}`);
      return null;
    }
  }

  /** Drops the kept work. Work that the component has neither read nor written stays. */
  async drop(): Promise<void> {
    clearTimeout(this.timer);
    if (!this.wasReadOrWritten) return;
    await page.dropWork(this.name).catch((error) => writeLog(`Entered work stays on the device: ${messageOf(error)}`));
  }

  /**
   * Call it when the component ends. It drops the work, which the user has saved or given up by then. The work stays
   * when the component ends with its session, as by a sign-out or at another site.
   */
  end(): void {
    this.hasEnded = true;
    if (this.session === currentSession()) void this.drop();
    else clearTimeout(this.timer);
  }
}
