import { equalsIgnoreCase, webPageMessage, isWebPage, plainAlert, VeltoGlobal } from '../base/index.ts';
import { readErrors, reportsErrors, tellsSessionEnd, type ServerError } from '../contract/index.ts';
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

const isForUser = (error: ServerError, handleError?: HandleError) =>
  !handleError?.(error) && equalsIgnoreCase(error.type, 'X');

/** Shows the errors meant for the user, and returns their number. `onClosed` is called as each message closes. */
function showErrors(xml: string, onClosed?: () => void, handleError?: HandleError): number {
  const shown = readErrors(xml).filter((error) => isForUser(error, handleError));
  for (const { message, description } of shown)
    void showOnce(`Message : ${message}\nDescription: ${description}`).then(onClosed);
  return shown.length;
}

/** Shows the errors in a text with one or more `Errors`. */
export function showServerErrors(text: string, handleError?: HandleError): void {
  const errors = errorsIn(text);
  try {
    showErrors(`<Root>${errors}</Root>`, undefined, handleError);
  } catch {
    plainAlert(`Return Exception Message : ${errors}`);
  }
}

/** Opens the sign-in when the user has closed the server's messages, or at once if there are none. */
function endSession(text: string): void {
  let messages = 0;
  try {
    messages = showErrors(text, redirectToLoginPage);
  } catch {
    // A bare session code is no XML.
  }
  if (messages === 0) redirectToLoginPage();
}

/** Returns the part of a text from the first list of errors to the last one; the empty text where there is none. */
const errorsIn = (text: string) => /<Errors>.*<\/Errors>/s.exec(text)?.[0] ?? '';

/** Returns the errors that are meant for the user as one text; undefined where there are none. */
function refusalText(text: string, handleError?: HandleError): string | undefined {
  const errors = errorsIn(text);
  try {
    const errorsForUser = readErrors(`<Root>${errors}</Root>`).filter((error) => isForUser(error, handleError));
    return errorsForUser.length
      ? errorsForUser.map(({ message, description }) => `${message}\n${description}`.trim()).join('\n')
      : undefined;
  } catch {
    return `Return Exception Message : ${errors}`;
  }
}

export interface Expectation {
  /** The server's errors are not shown; the failure's message holds them. */
  quiet?: boolean;
  handleError?: HandleError;
  /** The request asks for a web page. */
  isPage?: boolean;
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
  { quiet, handleError }: Expectation = {},
  requestSession: number = currentSession(),
): void {
  const { text } = answer;
  const isFile = answer.file !== undefined;
  if (tellsSessionEnd(text, isFile)) throwSessionEnd(answer, requestSession);
  if (!reportsErrors(text, isFile)) return;
  if (quiet) throw new SuiteFailure('errors', { words: refusalText(text, handleError), answer });
  const errors = errorsIn(text);
  if (errors) showServerErrors(errors, handleError);
  throw new SuiteFailure('errors', { answer });
}

/** Throws if the server has failed, or if another one has answered with a web page, such as a network's sign-in. */
export function throwIfFailed(answer: Answer, isPage = false): void {
  const { status, text } = answer;
  if (status < 200 || status > 299)
    throw new SuiteFailure('answer', {
      words: `The server has not answered (status ${status}). Please try again.`,
      answer,
    });
  if (!isPage && isWebPage(text)) throw new SuiteFailure('answer', { words: webPageMessage, answer });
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
