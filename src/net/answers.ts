import { isWebPage, plainAlert, VeltoGlobal, webPageMessage } from '../base/index.ts';
import {
  errorsForUser,
  errorWords,
  hasNoErrors,
  readErrors,
  readWarnings,
  reportsErrors,
  tellsSessionEnd,
  unclearOutcome,
  type ServerError,
} from '../contract/index.ts';
import { VeltoAlertBox } from '../kit/index.ts';
import { SuiteFailure, type Answer } from './failure.ts';
import { currentSession, redirectToLoginPage } from './session.ts';

const openMessages = new Map<string, Promise<unknown>>();

/** Shows a message, unless the same one is open already: several requests may be refused for the same reason. */
function showOnce(text: string): Promise<unknown> {
  let message = openMessages.get(text);
  if (!message) {
    message = VeltoAlertBox.getInstance()
      .showConfirm(text)
      .finally(() => openMessages.delete(text));
    openMessages.set(text, message);
  }
  return message;
}

/** Shows an error in the caller's own way. Returns true for an error that it has shown. */
export type HandleError = (error: ServerError) => boolean;

/** Returns the errors that the user has to read. A caller shows some in his own way, for instance at their fields. */
function findErrorsToTell(errors: ServerError[], handleError?: HandleError): ServerError[] {
  const unhandled = new Set(errors.filter((error) => !handleError?.(error)));
  return errorsForUser(errors).filter((error) => unhandled.has(error) && errorWords(error));
}

/** Has the general message for a refusal, which the user reads if the server gives no reason. */
const withoutReason = new SuiteFailure('errors', { words: true });

/** Shows errors, and returns their number. `onClosed` is called as each message closes. */
function showErrors(errors: ServerError[], onClosed?: () => void): number {
  for (const { message, description } of errors)
    void showOnce(`Message : ${message}${description && `\nDescription: ${description}`}`).then(onClosed);
  return errors.length;
}

/** Shows why an answer refuses the request, unless `handleError` has shown it. */
export function showServerErrors(text: string, handleError?: HandleError): void {
  const errors = readErrors(text);
  showErrors(findErrorsToTell(errors, handleError));
  if (!errors.some(errorWords)) plainAlert(withoutReason.message);
}

/** Opens the sign-in when the user has closed the server's messages, or at once if there are none. */
function endSession(text: string): void {
  if (showErrors(findErrorsToTell(readErrors(text)), redirectToLoginPage) === 0) redirectToLoginPage();
}

export interface Expectation {
  /** The server's errors are not shown; the failure's message holds them. */
  quiet?: boolean;
  handleError?: HandleError;
  /** An answer that reports nothing worse than warnings is returned: `readWarnings` tells them. */
  acceptsWarnings?: boolean;
  /** The request checks something: an empty list of errors says that nothing is wrong. */
  isCheck?: boolean;
  /** The request asks for a web page. */
  isPage?: boolean;
  /** The request changes something on the server. */
  isChange?: boolean;
}

/**
 * Throws because the server has ended the session. Opens the sign-in, unless the request belongs to an earlier session.
 * During a sign-in, the form shows the failure.
 */
function throwSessionEnd(answer: Answer, requestSession: number): never {
  const isCurrent = requestSession === currentSession();
  const isSignedIn = VeltoGlobal.getInstance().isSignedIn();
  if (isCurrent && isSignedIn) endSession(answer.text);
  throw new SuiteFailure('session', { words: (isCurrent && !isSignedIn) || undefined, answer });
}

/** Throws if the server has ended the session, or refuses the request. The user has been told, unless `quiet`. */
export function throwIfRefused(
  answer: Answer,
  { quiet, handleError, acceptsWarnings, isCheck }: Expectation = {},
  requestSession: number = currentSession(),
): void {
  const { text } = answer;
  const isFile = answer.file !== undefined;
  if (tellsSessionEnd(text, isFile)) throwSessionEnd(answer, requestSession);
  if (!reportsErrors(text, isFile) || (isCheck && hasNoErrors(text))) return;
  if (acceptsWarnings && readWarnings(text).length) return;
  if (!quiet) {
    showServerErrors(text, handleError);
    throw new SuiteFailure('errors', { answer });
  }
  const errors = readErrors(text);
  const reasons = findErrorsToTell(errors, handleError).map(errorWords).join('\n');
  throw new SuiteFailure('errors', { words: reasons || !errors.some(errorWords) || undefined, answer });
}

/** Status of a server between, which got no answer from the suite's. The suite may have done its work. */
const lostBetween = [502, 504];

/** Throws if the server has failed, or if another one has answered with a web page, such as a network's sign-in. */
export function throwIfFailed(
  answer: Answer,
  { isPage, isChange }: Pick<Expectation, 'isPage' | 'isChange'> = {},
): void {
  const { status, text } = answer;
  if (isChange && lostBetween.includes(status)) throw new SuiteFailure('unclear', { words: true, answer });
  if (status < 200 || status > 299)
    throw new SuiteFailure('answer', {
      words: `The server has not answered (status ${status}). Please try again.`,
      answer,
    });
  if (isPage || !isWebPage(text)) return;
  if (isChange) throw new SuiteFailure('unclear', { words: `${webPageMessage}\n${unclearOutcome}`, answer });
  throw new SuiteFailure('answer', { words: webPageMessage, answer });
}

/** Whether an answer that did not come through `askSuite` may be read. Shows the errors that it reports. */
export function checkResponse(answer: Answer, handleError?: HandleError): boolean {
  try {
    throwIfRefused(answer, { handleError });
    return true;
  } catch {
    return false;
  }
}
