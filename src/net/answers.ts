import {
  equalsIgnoreCase,
  messageOf,
  openScreen,
  plainAlert,
  refuseWebPage,
  VeltoConstants,
  VeltoGlobal,
} from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import { errorMarker, readErrors, sessionCodes, type ServerError } from '../contract/index.ts';
import { VeltoAlertBox } from '../kit/index.ts';

export interface Answer {
  status: number;
  text: string;
}

let session = 0;

/** Tells sessions apart: what an earlier one still answers says nothing about this one. */
export const currentSession = (): number => session;

export function beginSession(): void {
  session++;
  const state = VeltoGlobal.getInstance();
  state.sessionOut = false;
  state.loginReopened = false;
}

let waiting: (() => Promise<boolean>) | null = null;

/**
 * The server does not know the user yet who is about to come in: his requests wait until `open` has made him known there.
 * Where that gives false he has to sign in again.
 */
export function waitForSession(open: () => Promise<boolean>): void {
  let opening: Promise<boolean> | undefined;
  const wait = async () => {
    opening ??= open().finally(() => (opening = undefined));
    const isOpen = await opening;
    end();
    return isOpen;
  };
  const end = () => {
    if (waiting === wait) waiting = null;
    stopListening();
  };
  const stopListening = VeltoGlobal.getInstance().events.on('signedIn', (signedIn) => signedIn || end());
  waiting = wait;
}

export const hasSession = async (): Promise<boolean> => !waiting || waiting();

/** Leads to the sign-in that the page was started with. */
export function redirectToLoginPage(): void {
  const state = VeltoGlobal.getInstance();
  state.sessionOut = true;
  if (state.isSignedIn()) state.setSignedIn(false);
  if (state.loginMode === 'MV') {
    if (state.loginReopened) return;
    state.loginReopened = true;
    openScreen('login', `Login:${state.isHostedMode() ? 'True' : 'False'}`).catch((error) =>
      plainAlert(messageOf(error)),
    );
  } else if (state.loginMode === 'TarvexVelto') {
    document.body.replaceChildren();
    window.open('/tarvex/jsp/login.html', '_self');
  } else if (VeltoConstants.isNativeMode) void nativeShell.sessionEnded();
  else plainAlert('No LoginMode set');
}

const open = new Map<string, Promise<unknown>>();

/** Requests that are refused together, for the same reason, show it once. */
function showOnce(text: string): Promise<unknown> {
  let shown = open.get(text);
  if (!shown) {
    shown = VeltoAlertBox.getInstance().showConfirm(text).finally(() => open.delete(text)); // prettier-ignore
    open.set(text, shown);
  }
  return shown;
}

/** Who asks may take over what the server finds wrong: true when the user sees it without a message. */
export type TakeError = (error: ServerError) => boolean;

/** Shows the errors meant for the user; gives how many there are. `closed` runs as each message goes. */
function showErrors(xml: string, closed?: () => void, takeError?: TakeError): number {
  const shown = readErrors(xml).filter((error) => !takeError?.(error) && equalsIgnoreCase(error.type, 'X'));
  for (const { message, description } of shown)
    void showOnce(`Message : ${message}\nDescription: ${description}`).then(closed);
  return shown.length;
}

/** Shows what a text with one or more `Errors` reports. */
export function showServerErrors(errors: string, takeError?: TakeError): void {
  try {
    showErrors(`<Root>${errors}</Root>`, undefined, takeError);
  } catch {
    plainAlert(`Return Exception Message : ${errors}`);
  }
}

/** A message stays the way out of the session until the user has read it; without one the way is open at once. */
function endSession(text: string): void {
  let messages = 0;
  try {
    messages = showErrors(text, redirectToLoginPage);
  } catch {
    // A bare session code is no XML.
  }
  if (messages === 0) redirectToLoginPage();
}

/** Why an answer is not to be read; the user has been told. Nothing when it may be. */
export function refusalOf(
  { text }: Answer,
  takeError?: TakeError,
  askedIn = session,
): 'session' | 'errors' | undefined {
  if (sessionCodes.some((code) => text.includes(code))) {
    if (askedIn === session && !VeltoGlobal.getInstance().sessionOut) endSession(text);
    return 'session';
  }
  if (!text.includes(errorMarker)) return undefined;
  const errors = /<Errors>.*<\/Errors>/s.exec(text)?.[0];
  if (errors) showServerErrors(errors, takeError);
  return 'errors';
}

/** What the server has answered. One that fails sends a page of its own instead, and so may the network. */
export function textOf({ status, text }: Answer): string {
  if (status !== 200) throw new Error(`The server has not answered (status ${status}). Please try again.`);
  refuseWebPage(text);
  return text;
}

/** For answers of plain requests: whether they may be read. */
export const checkResponse = (answer: Answer, takeError?: TakeError): boolean =>
  refusalOf(answer, takeError) === undefined;
