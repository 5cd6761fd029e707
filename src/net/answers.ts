import { equalsIgnoreCase, messageOf, openScreen, plainAlert, VeltoConstants, VeltoGlobal } from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import { errorMarker, readErrors, sessionCodes } from '../contract/index.ts';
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

/** Shows the errors meant for the user; gives how many there are. `closed` runs as each message goes. */
function showErrors(xml: string, closed?: () => void): number {
  const shown = readErrors(xml).filter(({ type }) => equalsIgnoreCase(type, 'X'));
  for (const { message, description } of shown)
    void VeltoAlertBox.getInstance().showConfirm(`Message : ${message}\nDescription: ${description}`).then(closed);
  return shown.length;
}

/** Shows what a text with one or more `Errors` reports. */
export function showServerErrors(errors: string): void {
  try {
    showErrors(`<Root>${errors}</Root>`);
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
export function refusalOf({ text }: Answer, askedIn = session): 'session' | 'errors' | undefined {
  if (sessionCodes.some((code) => text.includes(code))) {
    if (askedIn === session && !VeltoGlobal.getInstance().sessionOut) endSession(text);
    return 'session';
  }
  if (!text.includes(errorMarker)) return undefined;
  const errors = /<Errors>.*<\/Errors>/s.exec(text)?.[0];
  if (errors) showServerErrors(errors);
  return 'errors';
}

/** For answers of plain requests: whether they may be read. */
export const checkResponse = (answer: Answer): boolean => refusalOf(answer) === undefined;
