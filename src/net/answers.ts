import { equalsIgnoreCase, foreignPage, isWebPage, plainAlert, VeltoGlobal } from '../base/index.ts';
import { readErrors, reportsErrors, tellsSessionEnd, type ServerError } from '../contract/index.ts';
import { VeltoAlertBox } from '../kit/index.ts';
import { SuiteFailure, type Answer } from './failure.ts';
import { currentSession, redirectToLoginPage } from './session.ts';

const open = new Map<string, Promise<unknown>>();

/** Shows a message once, although several requests may be refused together for the same reason. */
function showOnce(text: string): Promise<unknown> {
  let shown = open.get(text);
  if (!shown) {
    shown = VeltoAlertBox.getInstance()
      .showConfirm(text)
      .finally(() => open.delete(text));
    open.set(text, shown);
  }
  return shown;
}

/** Lets the caller show an error itself: it returns true for those that it has shown. */
export type TakeError = (error: ServerError) => boolean;

const isForUser = (error: ServerError, takeError?: TakeError) =>
  !takeError?.(error) && equalsIgnoreCase(error.type, 'X');

/** Shows the errors meant for the user; gives how many there are. `closed` runs as each message goes. */
function showErrors(xml: string, closed?: () => void, takeError?: TakeError): number {
  const shown = readErrors(xml).filter((error) => isForUser(error, takeError));
  for (const { message, description } of shown)
    void showOnce(`Message : ${message}\nDescription: ${description}`).then(closed);
  return shown.length;
}

/** Shows the errors in a text with one or more `Errors`. */
export function showServerErrors(text: string, takeError?: TakeError): void {
  const errors = errorsIn(text);
  try {
    showErrors(`<Root>${errors}</Root>`, undefined, takeError);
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
function refusalText(text: string, takeError?: TakeError): string | undefined {
  const errors = errorsIn(text);
  try {
    const told = readErrors(`<Root>${errors}</Root>`).filter((error) => isForUser(error, takeError));
    return told.length
      ? told.map(({ message, description }) => `${message}\n${description}`.trim()).join('\n')
      : undefined;
  } catch {
    return `Return Exception Message : ${errors}`;
  }
}

export interface Expectation {
  /** The server's errors are not shown; the failure's message holds them. */
  quiet?: boolean;
  takeError?: TakeError;
  /** The request asks for a web page. */
  isPage?: boolean;
}

/** Ends the session, unless the answer belongs to an earlier one. During a sign-in its form tells the user. */
function refuseSessionEnd(answer: Answer, askedIn: number): never {
  const isCurrent = askedIn === currentSession();
  const isSignedIn = VeltoGlobal.getInstance().isSignedIn();
  if (isCurrent && isSignedIn) endSession(answer.text);
  throw new SuiteFailure('session', { words: (isCurrent && !isSignedIn) || undefined, answer });
}

/** Throws where the server has ended the session, or refuses what was asked. The user has been told, unless `quiet`. */
export function refuseErrors(
  answer: Answer,
  { quiet, takeError }: Expectation = {},
  askedIn: number = currentSession(),
): void {
  const { text } = answer;
  const isFile = answer.file !== undefined;
  if (tellsSessionEnd(text, isFile)) refuseSessionEnd(answer, askedIn);
  if (!reportsErrors(text, isFile)) return;
  if (quiet) throw new SuiteFailure('errors', { words: refusalText(text, takeError), answer });
  const errors = errorsIn(text);
  if (errors) showServerErrors(errors, takeError);
  throw new SuiteFailure('errors', { answer });
}

/** Throws where the server has failed, or something else has answered in its place. */
export function refuseFailure(answer: Answer, isPage = false): void {
  const { status, text } = answer;
  if (status < 200 || status > 299)
    throw new SuiteFailure('answer', {
      words: `The server has not answered (status ${status}). Please try again.`,
      answer,
    });
  if (!isPage && isWebPage(text)) throw new SuiteFailure('answer', { words: foreignPage, answer });
}

/** Whether an answer that did not come through `askSuite` may be read. Shows the errors that it reports. */
export function checkResponse(answer: Answer, takeError?: TakeError): boolean {
  try {
    refuseErrors(answer, { takeError });
    return true;
  } catch {
    return false;
  }
}
