import { messageOf, VeltoGlobal, writeTraceLog } from '../base/index.ts';
import { isOffline } from '../net/index.ts';

/** Pauses before another try, in milliseconds. */
const [firstPause, longestPause] = [30_000, 900_000];

/**
 * Runs work in the background. Work that fails is tried again, after longer and longer pauses, because the server may
 * fail just when the network returns. Without a network it rests until `begin` is called again.
 */
export class AutomaticWork {
  private timer = 0;
  private pause = firstPause;

  /** `run` resolves to false when the work must be tried again. `isRetry` is true from the second try on. */
  constructor(private readonly run: (isRetry: boolean) => Promise<boolean>) {}

  async begin(): Promise<void> {
    this.pause = firstPause;
    await this.try(false);
  }

  /** Tries the work after the first pause, unless another try is planned. */
  beginLater(): void {
    if (this.timer) return;
    this.pause = firstPause;
    this.planRetry();
  }

  private planRetry(): void {
    this.timer = window.setTimeout(() => void this.try(true), this.pause);
    this.pause = Math.min(2 * this.pause, longestPause);
  }

  private cancelRetry(): void {
    window.clearTimeout(this.timer);
    this.timer = 0;
  }

  private async try(isRetry: boolean): Promise<void> {
    this.cancelRetry();
    if (!VeltoGlobal.getInstance().isSignedIn() || isOffline()) return;
    const isDone = await this.run(isRetry).catch((error) => {
      writeTraceLog(`Work still waits on the device: ${messageOf(error)}`);
      return false;
    });
    this.cancelRetry();
    if (!isDone) this.planRetry();
  }
}
