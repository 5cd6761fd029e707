import { tellFailure } from '../../net/index.ts';

/** Runs the user's steps in a transaction, such as "next" or "saveRow", one at a time. */
export class StepLock {
  private running: { name: string; result: Promise<unknown> } | null = null;

  /**
   * `waitUntilIdle` resolves when the transaction has nothing under way that a step must wait for. `prepare` runs
   * before it, outside the lock. Both get the name of the step.
   */
  constructor(
    private readonly waitUntilIdle: (step: string) => Promise<void>,
    private readonly prepare: (step: string) => Promise<void> | undefined,
  ) {}

  /**
   * Runs a step and returns its result. After a failure the result is null: the user has seen the reason, and the
   * entered texts are still there. If a step of that name is running, its result is returned instead.
   */
  async run<T>(name: string, step: () => Promise<T>): Promise<T | null> {
    try {
      await this.prepare(name);
    } catch (error) {
      tellFailure(error);
      return null;
    }
    while (this.running) {
      if (this.running.name === name) return this.running.result as Promise<T | null>;
      await this.running.result;
    }
    const result = this.attempt(name, step).finally(() => (this.running = null));
    this.running = { name, result };
    return result;
  }

  /** Runs a step without a result. Returns whether it has succeeded. */
  async do(name: string, step: () => Promise<void>): Promise<boolean> {
    const isDone = await this.run(name, async () => {
      await step();
      return true;
    });
    return isDone ?? false;
  }

  private async attempt<T>(name: string, step: () => Promise<T>): Promise<T | null> {
    try {
      await this.waitUntilIdle(name);
      return await step();
    } catch (error) {
      tellFailure(error);
      return null;
    }
  }
}
