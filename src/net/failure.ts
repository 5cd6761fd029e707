import { isCodeMissing, messageOf, plainAlert, writeLog } from '../base/index.ts';
import { SuiteFailure } from '../contract/index.ts';

export { SuiteFailure, type Answer, type FailureReason } from '../contract/index.ts';

/** What to tell the user of a failure; the empty text when he knows already. */
export const failureText = (error: unknown): string =>
  error instanceof SuiteFailure && error.isKnown ? '' : messageOf(error);

/**
 * Tells the user what went wrong, unless he knows already. `words` stand in front of it, but for code that could not be
 * fetched: whatever the user has opened then, the way out is the same.
 */
export function tellFailure(error: unknown, words = ''): void {
  const told = failureText(error);
  if (!told) return;
  plainAlert(isCodeMissing(error) ? told : words + told);
  writeLog((error instanceof Error && error.stack) || messageOf(error));
}
