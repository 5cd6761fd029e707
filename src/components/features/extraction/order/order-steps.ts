import { inject, Injectable, signal } from '@angular/core';
import { messageOf } from '../../../../base/index.ts';
import { Refusal } from './editor-request-service.ts';
import { OpenOrder } from './open-order.ts';

/** Runs the steps of the order editor, such as item changes and the save, and holds the message for the user. */
@Injectable()
export class OrderSteps {
  private readonly order = inject(OpenOrder);
  /** Message of the last step, mostly an error. */
  readonly notice = signal('');
  /** True while a step runs that excludes others. */
  readonly isBusy = signal(false);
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

  /** Runs a step after all that have started, such as item changes. Ignored while another such step runs. */
  async runAlone(step: () => Promise<void>): Promise<void> {
    if (this.isBusy() || this.order.isReadOnly) return;
    this.isBusy.set(true);
    this.notice.set('');
    await Promise.all(this.runningSteps);
    await this.run(step);
    this.isBusy.set(false);
  }
}
