import { inject, Injectable, signal } from '@angular/core';
import { messageOf } from '../../../../base/index.ts';
import { EditorRequestService, Refusal, StoppedWaiting } from './editor-request-service.ts';
import { OpenOrder } from './open-order.ts';

/** Milliseconds of waiting after which the page says so, and after which the user may cancel, as for every save. */
const [noticeDelay, cancelDelay] = [500, 8000];

/** Runs the steps of the order editor, such as item changes and the save, and holds the message for the user. */
@Injectable()
export class OrderSteps {
  private readonly order = inject(OpenOrder);
  private readonly requests = inject(EditorRequestService);
  /** Message of the last step, mostly an error. */
  readonly notice = signal('');
  /** True while a step runs that excludes others. */
  readonly isBusy = signal(false);
  /** True when such a step takes some time, and when it takes so long that the user may cancel. */
  readonly isWaiting = signal(false);
  readonly canCancel = signal(false);
  /** Steps that have started and not ended yet. */
  private readonly runningSteps = new Set<Promise<void>>();

  /** Runs a step, and shows its error beside the buttons. */
  run(step: () => Promise<void>): Promise<void> {
    const running = this.try(step).finally(() => this.runningSteps.delete(running));
    this.runningSteps.add(running);
    return running;
  }

  private async try(step: () => Promise<void>, isAlone = false): Promise<void> {
    try {
      await step();
    } catch (error) {
      // The user has cancelled another step. The values that depend on a changed field are still needed.
      if (error instanceof StoppedWaiting && !isAlone) return this.try(step);
      if (!(error instanceof Refusal && error.isDeclined)) this.notice.set(messageOf(error));
    }
  }

  /** Runs a step after all that have started, such as item changes. Ignored while another such step runs. */
  async runAlone(step: () => Promise<void>): Promise<void> {
    if (this.isBusy() || this.order.isReadOnly) return;
    this.isBusy.set(true);
    this.notice.set('');
    const timers = [
      setTimeout(() => this.isWaiting.set(true), noticeDelay),
      setTimeout(() => this.canCancel.set(true), cancelDelay),
    ];
    await this.try(async () => {
      await this.requests.untilStopped((signal) => this.waitForOthers(signal));
      await step();
    }, true);
    timers.forEach(clearTimeout);
    for (const state of [this.isWaiting, this.canCancel, this.isBusy]) state.set(false);
  }

  /** Cancels the step that excludes others. Requests without an answer end, and those of other steps are sent again. */
  cancel(): void {
    this.requests.stopWaiting();
  }

  /** Resolves when all steps have ended. The page stays usable meanwhile, because a step may ask the user something. */
  private waitForOthers(signal: AbortSignal): Promise<void> {
    return new Promise((resolve, reject) => {
      signal.addEventListener('abort', reject);
      const wait = async () => {
        while (this.runningSteps.size) await Promise.all(this.runningSteps);
      };
      void wait().then(resolve);
    });
  }
}
