import { checkNull, debugLog, messageOf, openScreen, VeltoGlobal } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';

/**
 * A notification asks for an object, or for one of its records: `{"OBJ_NAME": "sales_order", "PK_VALUES": "SO-1140",
 * "KIND": "1"}`. The kind "1" opens the record to be viewed, any other to be edited.
 */
interface Target {
  OBJ_NAME: string;
  PK_VALUES?: string;
  KIND?: string;
}

/** Waits until somebody is signed in, and until it could be opened. */
let pending: Target | null = null;

export async function applyPendingRedirect(): Promise<void> {
  const state = VeltoGlobal.getInstance();
  debugLog(`VeltoGlobal.getRedirect  : ${state.hasRedirect()}`);
  debugLog(`VeltoGlobal.isNotification  : ${state.openedFromNotification}`);
  debugLog(`VeltoGlobal.isAuthenticated : ${state.isSignedIn()}`);
  if (!state.openedFromNotification || !state.isSignedIn()) return;
  if (state.hasRedirect()) await openScreen('redirect', state.redirectPath);
  else if (pending) {
    const { OBJ_NAME, PK_VALUES, KIND } = pending;
    const { openMenuObject, openRecord } = await import('./openers.ts');
    await (PK_VALUES ? openRecord(OBJ_NAME, PK_VALUES, KIND === '1' ? 'V' : 'E') : openMenuObject(OBJ_NAME));
    pending = null;
  }
  state.openedFromNotification = false;
}

/** Takes what a notification asks for; any other text than a target is a path into the start screen. */
export async function redirectApplication(redirect: string): Promise<void> {
  const wanted = checkNull(redirect);
  if (!wanted) return;
  const state = VeltoGlobal.getInstance();
  const isTarget = wanted.startsWith('{');
  pending = isTarget ? (JSON.parse(wanted) as Target) : null;
  state.redirectPath = isTarget ? '' : wanted;
  state.openedFromNotification = true;
  await applyPendingRedirect();
}

/** A notification may have brought the app back. */
export async function getAppResumeRedirect(): Promise<void> {
  const redirect = await nativeShell.exec<string>('LoginRedirect', 'appResumeRedirect', ['']).catch((error) => {
    debugLog(`Nothing is known of a notification: ${messageOf(error)}`);
    return '';
  });
  await redirectApplication(redirect);
}
