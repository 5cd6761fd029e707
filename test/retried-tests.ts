import type { Reporter, TestCase } from 'vitest/node';

/** Lists the tests that have passed at a second try only, with the error of the first one. */
export class RetriedTests implements Reporter {
  private readonly notes: string[] = [];

  onTestCaseResult(test: TestCase): void {
    if (!test.diagnostic()?.flaky) return;
    const errors = (test.result().errors ?? []).map(({ message }) => `\n    ${message.replaceAll('\n', '\n    ')}`);
    this.notes.push(`  ${test.module.relativeModuleId} > ${test.fullName}${errors.join('')}`);
  }
  onTestRunEnd(): void {
    if (this.notes.length) console.warn(`\nPassed at a second try only:\n${this.notes.join('\n')}\n`);
  }
}
