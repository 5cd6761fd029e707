import { isCodeMissing, messageOf, plainAlert, writeLog } from '../base/index.ts';
import { SuiteFailure } from '../contract/index.ts';

export { SuiteFailure, type Answer, type FailureReason } from '../contract/index.ts';

/** Returns the message of a failure for the user; the empty text when he knows of it already. */
export const failureText = (error: unknown): string =>
  error instanceof SuiteFailure && error.isKnown ? '' : messageOf(error);

/**
 * Tells the user what went wrong, unless he knows already. `words` stand in front of the message. They are left out
 * when code could not be fetched, as that message says by itself what to do.
 */
export function tellFailure(error: unknown, words = ''): void {
  const message = failureText(error);
  if (!message) return;
  plainAlert(isCodeMissing(error) ? message : words + message);
  writeLog((error instanceof Error && error.stack) || messageOf(error));
}
