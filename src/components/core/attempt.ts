import { signal } from '@angular/core';
import { messageOf } from '../../base/index.ts';

/** Something that a component loads or saves: whether it is under way, and the message of its last failure. */
export class Attempt {
  readonly isRunning = signal(false);
  readonly failure = signal('');
  private loads = 0;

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

  /**
   * Loads what a component shows. It begins at once, also while an earlier load is under way, whose answer or failure
   * is then dropped: only the answer to the latest question reaches `show`. False when it has failed or was dropped.
   */
  async load<T>(ask: () => Promise<T>, show: (answer: T) => void): Promise<boolean> {
    const load = ++this.loads;
    this.isRunning.set(true);
    this.failure.set('');
    try {
      const answer = await ask();
      if (load !== this.loads) return false;
      show(answer);
      return true;
    } catch (error) {
      if (load === this.loads) this.failure.set(messageOf(error));
      return false;
    } finally {
      if (load === this.loads) this.isRunning.set(false);
    }
  }

  /** Drops the answer of a load that is under way, because the component now shows something else. */
  dropLoad(): void {
    this.loads++;
    this.isRunning.set(false);
    this.failure.set('');
  }
}
