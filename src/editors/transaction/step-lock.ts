import { tellFailure } from '../../net/index.ts';

/** Runs the steps of a user in a transaction, one at a time. */
export class StepLock {
  private running: { name: string; ending: Promise<unknown> } | null = null;

  /**
   * `settle` resolves when nothing is under way that a step has to wait for. `prepare` runs before, while other steps
   * can still run.
   */
  constructor(
    private readonly settle: () => Promise<void>,
    private readonly prepare: (step: string) => Promise<void> | undefined,
  ) {}

  /**
   * Runs a step and returns its result. After a failure that is null: the user was told the reason, and the entered
   * texts are still there. A step that is already running is not run a second time.
   */
  async run<T>(name: string, work: () => Promise<T>): Promise<T | null> {
    try {
      await this.prepare(name);
    } catch (error) {
      tellFailure(error);
      return null;
    }
    while (this.running) {
      if (this.running.name === name) return this.running.ending as Promise<T | null>;
      await this.running.ending;
    }
    const ending = this.attempt(work).finally(() => (this.running = null));
    this.running = { name, ending };
    return ending;
  }

  /** Runs a step without a result. Returns whether it has succeeded. */
  async do(name: string, work: () => Promise<void>): Promise<boolean> {
    const isDone = await this.run(name, async () => {
      await work();
      return true;
    });
    return isDone ?? false;
  }

  private async attempt<T>(work: () => Promise<T>): Promise<T | null> {
    try {
      await this.settle();
      return await work();
    } catch (error) {
      tellFailure(error);
      return null;
    }
  }
}
