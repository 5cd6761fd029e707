import { inject, Injectable, signal } from '@angular/core';
import { messageOf } from '../../../../base/index.ts';
import { Refusal } from './editor-request-service.ts';
import { OpenOrder } from './open-order.ts';

/** Milliseconds of waiting after which the user may cancel, as for every save. */
const cancelDelay = 8000;

/** Runs the steps of the order editor, such as item changes and the save, and holds the message for the user. */
@Injectable()
export class OrderSteps {
  private readonly order = inject(OpenOrder);
  /** Message of the last step, mostly an error. */
  readonly notice = signal('');
  /** True while a step runs that excludes others. */
  readonly isBusy = signal(false);
  /** True while a step waits for the end of others, and when that has taken so long that the user may cancel. */
  readonly isWaiting = signal(false);
  readonly canCancel = signal(false);
  /** Ends the waiting, without the step that waits. */
  cancel = (): void => {};
  /** Steps that have started and not ended yet. */
  private readonly runningSteps = new Set<Promise<void>>();

  /** Runs a step, and shows its error beside the buttons. */
  run(step: () => Promise<void>): Promise<void> {
    const running = step()
      .catch((error: unknown) => {
        if (!(error instanceof Refusal && error.isDeclined)) this.notice.set(messageOf(error));
      })
      .finally(() => this.runningSteps.delete(running));
    this.runningSteps.add(running);
    return running;
  }

  /**
   * Runs a step after all that have started, such as item changes. Ignored while another such step runs. If the user
   * cancels the waiting, the step does not run, and the others go on.
   */
  async runAlone(step: () => Promise<void>): Promise<void> {
    if (this.isBusy() || this.order.isReadOnly) return;
    this.isBusy.set(true);
    this.notice.set('');
    if (await this.waitForOthers()) await this.run(step);
    else this.notice.set('The server has not answered yet. Please try again in a moment.');
    this.isBusy.set(false);
  }

  /**
   * Resolves when all steps have ended, or to false when the user cancels. The page stays usable meanwhile, because a
   * step may ask the user something.
   */
  private async waitForOthers(): Promise<boolean> {
    const timer = setTimeout(() => this.canCancel.set(true), cancelDelay);
    this.isWaiting.set(this.runningSteps.size > 0);
    const othersEnd = async () => {
      while (this.runningSteps.size) await Promise.all(this.runningSteps);
      return true;
    };
    const isCancelled = new Promise<false>((resolve) => (this.cancel = () => resolve(false)));
    const mayRun = await Promise.race([othersEnd(), isCancelled]);
    clearTimeout(timer);
    this.isWaiting.set(false);
    this.canCancel.set(false);
    return mayRun;
  }
}
