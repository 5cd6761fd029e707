import { signal } from '@angular/core';
import { messageOf } from '../../base/index.ts';

/** Something that a component loads or saves: whether it is under way, and the message of its last failure. */
export class Attempt {
  readonly isRunning = signal(false);
  readonly failure = signal('');

  /** Runs the work, unless an earlier run is still under way. False when it has failed or did not begin. */
  async run(work: () => Promise<void>): Promise<boolean> {
    if (this.isRunning()) return false;
    this.isRunning.set(true);
    this.failure.set('');
    try {
      await work();
      return true;
    } catch (error) {
      this.failure.set(messageOf(error));
      return false;
    } finally {
      this.isRunning.set(false);
    }
  }
}
