import { messageOf, openScreen, plainAlert, VeltoConstants, VeltoGlobal } from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import { VeltoAlertBox } from '../kit/index.ts';
import { SuiteFailure } from './failure.ts';

let session = 0;

/** A number that changes with each sign-in and sign-out. */
export const currentSession = (): number => session;

/** Called whenever somebody has signed in or out. */
export function beginSession(signedIn: boolean): void {
  session++;
  if (signedIn) Object.assign(VeltoGlobal.getInstance(), { sessionOut: false, loginReopened: false });
}

/** Opens the session on the server; null when it is open, or when nobody has signed in. */
let openPendingSession: (() => Promise<boolean>) | null = null;

/**
 * Called when the user has signed in without a network, so that he has no session on the server yet. The next request
 * calls `open`, and all others wait for it. If it returns false, he has to sign in again.
 */
export function waitForSession(open: () => Promise<boolean>): void {
  let opening: Promise<boolean> | undefined;
  // The request itself was not sent. So a failing server counts as one out of reach, and the device's data serves.
  const countAsUnreached = (error: unknown): never => {
    const hasFailed = error instanceof SuiteFailure && error.reason === 'answer';
    throw hasFailed ? new SuiteFailure('network', { words: error.message }) : error;
  };
  const openOnce = async () => {
    opening ??= open()
      .catch(countAsUnreached)
      .finally(() => (opening = undefined));
    const isOpen = await opening;
    stopWaiting();
    return isOpen;
  };
  const stopWaiting = () => {
    if (openPendingSession === openOnce) openPendingSession = null;
    stopListening();
  };
  const stopListening = VeltoGlobal.getInstance().events.on('sessionChanged', (signedIn) => signedIn || stopWaiting());
  openPendingSession = openOnce;
}

/** Whether the user has a session on the server. One that is pending is opened first. */
export const hasSession = async (): Promise<boolean> => !openPendingSession || openPendingSession();

/** Opens the sign-in. Its code may be missing when there is no network; the user can try until it has loaded. */
async function openLogin(): Promise<void> {
  // Tells the sign-in screen whether the server hosts this page.
  const marker = `Login:${VeltoGlobal.getInstance().isHostedMode() ? 'True' : 'False'}`;
  for (let tries = 1; ; tries++) {
    try {
      return void (await openScreen('login', marker));
    } catch (error) {
      await VeltoAlertBox.getInstance().showAlert(messageOf(error));
      // After an update of the app the old code is gone: only loading the page anew helps.
      if (tries > 1 && navigator.onLine) return location.reload();
    }
  }
}

/** Opens the sign-in by which the page was started. */
export function redirectToLoginPage(): void {
  const state = VeltoGlobal.getInstance();
  state.sessionOut = true;
  if (state.isSignedIn()) state.setSignedIn(false);
  if (state.loginMode === 'MV') {
    if (state.loginReopened) return;
    state.loginReopened = true;
    void openLogin();
  } else if (state.loginMode === 'TarvexVelto') {
    document.body.replaceChildren();
    window.open('/tarvex/jsp/login.html', '_self');
  } else if (VeltoConstants.isNativeMode) void nativeShell.sessionEnded();
  else plainAlert('No LoginMode set');
}
