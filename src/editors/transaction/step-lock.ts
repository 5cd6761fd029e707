import { tellFailure } from '../../net/index.ts';

/** What the user does in a transaction, one step at a time. */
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
   * Null when the step did not succeed: the user has been told why, and what he has typed is still there. Asked for
   * again while it runs, a step is not run a second time.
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

  /** For a step that gives nothing: whether it succeeded. */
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
