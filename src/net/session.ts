import { messageOf, openScreen, plainAlert, VeltoConstants, VeltoGlobal } from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import { VeltoAlertBox } from '../kit/index.ts';

let session = 0;

/** A number that changes with each sign-in and sign-out. */
export const currentSession = (): number => session;

/** Called whenever somebody has signed in or out. */
export function beginSession(signedIn: boolean): void {
  session++;
  if (signedIn) Object.assign(VeltoGlobal.getInstance(), { sessionOut: false, loginReopened: false });
}

let waiting: (() => Promise<boolean>) | null = null;

/**
 * The user has signed in without a network, so the server doesn't know him yet. His first request that has a network
 * calls `open`, and all others wait for it. If it gives false, he has to sign in again.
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

/** Opens the sign-in. Its code may be missing when there is no network; the user can try until it has loaded. */
async function openLogin(): Promise<void> {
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

/** Leads to the sign-in that the page was started with. */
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
