import {
  checkNull,
  debugLog,
  messageOf,
  openScreen,
  VeltoConstants,
  VeltoGlobal,
  xmlElement,
} from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { isOffline } from '../../net/index.ts';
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

/** The redirect of a notification: a target, or a path into the start screen. */
interface Redirect {
  wanted: Target | string;
  /** The only user who is led there; empty if nobody had signed in. */
  userId: string;
  at: number;
}
/** The redirect that waits for a sign-in or a network. */
let pending: Redirect | null = null;
let last: Redirect | null = null;

/**
 * Keeps the last target for the next sign-in, if the session has just ended. When a phone brings the app back after
 * hours, the end of the session shows only when the server is asked for the target.
 */
export function keepForNextSignIn(): void {
  if (VeltoGlobal.getInstance().sessionOut && last && Date.now() - last.at < 120_000) wait(last);
  last = null;
}

function wait(redirect: Redirect): void {
  pending = redirect;
  VeltoGlobal.getInstance().openedFromNotification = true;
}

export async function applyPendingRedirect(): Promise<void> {
  const state = VeltoGlobal.getInstance();
  // An open question belongs to the current screen, so that it must be answered first.
  await VeltoAlertBox.getInstance().whenAnswered();
  debugLog(`VeltoGlobal.getRedirect  : ${typeof pending?.wanted === 'string'}`);
  debugLog(`VeltoGlobal.isNotification  : ${state.openedFromNotification}`);
  debugLog(`VeltoGlobal.isAuthenticated : ${state.isSignedIn()}`);
  if (!pending || !state.isSignedIn()) return;
  const { wanted, userId } = pending;
  pending = null;
  state.openedFromNotification = false;
  if (userId && userId !== VeltoConstants.userId) return;
  const opened = { wanted, userId: VeltoConstants.userId, at: Date.now() };
  last = opened;
  try {
    if (typeof wanted === 'string') return void (await openScreen('redirect', wanted));
    const { OBJ_NAME, PK_VALUES, KIND, start } = wanted;
    const { openMenuObject, openRecord } = await import('./openers.ts');
    await (PK_VALUES ? openRecord(OBJ_NAME, PK_VALUES, KIND === '1' ? 'V' : 'E') : openMenuObject(OBJ_NAME, start));
  } catch (error) {
    if (isOffline()) wait(opened);
    throw error;
  }
}

async function open(wanted: Target | string): Promise<void> {
  wait({ wanted, userId: '', at: Date.now() });
  await applyPendingRedirect();
}

/** Opens the redirect of a notification. Any other text than a target is a path into the start screen. */
export async function redirectApplication(redirect: string): Promise<void> {
  const wanted = checkNull(redirect);
  if (wanted) await open(wanted.startsWith('{') ? readTarget(wanted) : wanted);
}

function readTarget(json: string): Target {
  try {
    return JSON.parse(json) as Target;
  } catch {
    throw new Error('What this notification leads to could not be read.');
  }
}

/** The target that the shell has set for the app's return. */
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

/** Opens the target of the notification that has brought the app back, or else the one that the shell has set. */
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
