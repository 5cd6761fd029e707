import { messageOf, VeltoGlobal, writeTraceLog } from '../base/index.ts';
import { isOffline } from '../net/index.ts';

const [firstPause, longestPause] = [30_000, 900_000];

/**
 * Work that runs by itself. Where it gets no answer it is tried again after a while, and then less and less often: the
 * server may fail just when the network returns. Without a network it rests until it is begun again.
 */
export class AutomaticWork {
  private timer = 0;
  private pause = firstPause;

  /** `run` gives false where the work is to be tried again, and hears whether this is another try. */
  constructor(private readonly run: (isRetry: boolean) => Promise<boolean>) {}

  async begin(): Promise<void> {
    this.pause = firstPause;
    await this.try(false);
  }

  private async try(isRetry: boolean): Promise<void> {
    window.clearTimeout(this.timer);
    if (!VeltoGlobal.getInstance().isSignedIn() || isOffline()) return;
    const isDone = await this.run(isRetry).catch((error) => {
      writeTraceLog(`Work still waits on the device: ${messageOf(error)}`);
      return false;
    });
    window.clearTimeout(this.timer);
    if (isDone) return;
    this.timer = window.setTimeout(() => void this.try(true), this.pause);
    this.pause = Math.min(2 * this.pause, longestPause);
  }
}
