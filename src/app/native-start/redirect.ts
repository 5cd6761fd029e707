import { checkNull, debugLog, messageOf, openScreen, VeltoGlobal, xmlElement } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import type { ObjectStart } from '../../objects/index.ts';

/**
 * A notification asks for an object, or for one of its records: `{"OBJ_NAME": "sales_order", "PK_VALUES": "SO-1140",
 * "KIND": "1"}`. The kind "1" opens the record to be viewed, any other to be edited.
 */
interface Target {
  OBJ_NAME: string;
  PK_VALUES?: string;
  KIND?: string;
  start?: ObjectStart;
}

/** A target, or a path into the start screen. It waits until somebody is signed in, and until it could be opened. */
let pending: Target | string = '';

export async function applyPendingRedirect(): Promise<void> {
  const state = VeltoGlobal.getInstance();
  debugLog(`VeltoGlobal.getRedirect  : ${typeof pending === 'string' && pending !== ''}`);
  debugLog(`VeltoGlobal.isNotification  : ${state.openedFromNotification}`);
  debugLog(`VeltoGlobal.isAuthenticated : ${state.isSignedIn()}`);
  if (!state.openedFromNotification || !state.isSignedIn()) return;
  if (typeof pending === 'string') await openScreen('redirect', pending);
  else {
    const { OBJ_NAME, PK_VALUES, KIND, start } = pending;
    const { openMenuObject, openRecord } = await import('./openers.ts');
    await (PK_VALUES ? openRecord(OBJ_NAME, PK_VALUES, KIND === '1' ? 'V' : 'E') : openMenuObject(OBJ_NAME, start));
  }
  pending = '';
  state.openedFromNotification = false;
}

async function open(wanted: Target | string): Promise<void> {
  pending = wanted;
  VeltoGlobal.getInstance().openedFromNotification = true;
  await applyPendingRedirect();
}

/** Takes what a notification asks for; any other text than a target is a path into the start screen. */
export async function redirectApplication(redirect: string): Promise<void> {
  const wanted = checkNull(redirect);
  if (wanted) await open(wanted.startsWith('{') ? (JSON.parse(wanted) as Target) : wanted);
}

/** Where the shell wants the app to go on when it comes back. */
let onResume: Target | null = null;

/** `{"ROOT": {"strg_code": "…", "locality_code": "…", "FORM_NO": "2", "OBJ_NAME": "visit"}}`: a form of a new visit. */
export function setRedirectionDataFromNative(json: string): void {
  try {
    if (!checkNull(json)) return debugLog('NO XML JSON DATA FOUND.');
    const { ROOT } = JSON.parse(json) as { ROOT: Record<string, string> };
    const told = (name: string) => {
      if (typeof ROOT[name] !== 'string') throw new Error(`${name} is missing`);
      return ROOT[name].trim();
    };
    const presets = { strg_code: told('strg_code'), locality_code: told('locality_code') };
    const wizardParameters = xmlElement('root', {}, { xml: xmlElement('startForm', {}, told('FORM_NO')) });
    onResume = { OBJ_NAME: told('OBJ_NAME'), start: { presets, wizardParameters } };
  } catch (error) {
    debugLog(`Exception in setRedirectionDataFromNative:::${messageOf(error)}`);
  }
}

/** A notification may have brought the app back. */
export async function getAppResumeRedirect(): Promise<void> {
  const redirect = await nativeShell.exec<string>('LoginRedirect', 'appResumeRedirect', ['']).catch((error) => {
    debugLog(`Nothing is known of a notification: ${messageOf(error)}`);
    return '';
  });
  const wanted = onResume;
  onResume = null;
  if (checkNull(redirect)) await redirectApplication(redirect);
  else if (wanted) await open(wanted);
}
