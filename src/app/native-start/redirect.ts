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
 * The object that a notification opens, or one of its records: `{"OBJ_NAME": "sales_order", "PK_VALUES": "SO-1140",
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
  target: Target | string;
  /** The only user for whom it opens; empty for any user. */
  userId: string;
  openedAt: number;
}
/** The redirect that waits for a sign-in or a network. */
let pending: Redirect | null = null;
/** The redirect that was opened last, with the user who was signed in. */
let lastRedirect: Redirect | null = null;

/**
 * Keeps the last redirect for the next sign-in, if the session has just ended. When a phone shows the app again after
 * hours, the app learns that the session has ended only when it asks the server for the target.
 */
export function keepForNextSignIn(): void {
  if (VeltoGlobal.getInstance().sessionOut && lastRedirect && Date.now() - lastRedirect.openedAt < 120_000)
    setPending(lastRedirect);
  lastRedirect = null;
}

function setPending(redirect: Redirect): void {
  pending = redirect;
  VeltoGlobal.getInstance().openedFromNotification = true;
}

/** Opens the redirect that waits, if its user has signed in. */
export async function applyPendingRedirect(): Promise<void> {
  const state = VeltoGlobal.getInstance();
  // An open question belongs to the current screen, so that it must be answered first.
  await VeltoAlertBox.getInstance().whenAnswered();
  debugLog(`VeltoGlobal.getRedirect  : ${typeof pending?.target === 'string'}`);
  debugLog(`VeltoGlobal.isNotification  : ${state.openedFromNotification}`);
  debugLog(`VeltoGlobal.isAuthenticated : ${state.isSignedIn()}`);
  if (!pending || !state.isSignedIn()) return;
  const { target, userId } = pending;
  pending = null;
  state.openedFromNotification = false;
  if (userId && userId !== VeltoConstants.userId) return;
  const opened = { target, userId: VeltoConstants.userId, openedAt: Date.now() };
  lastRedirect = opened;
  try {
    if (typeof target === 'string') return void (await openScreen('redirect', target));
    const { OBJ_NAME, PK_VALUES, KIND, start } = target;
    const { openMenuObject, openRecord } = await import('./openers.ts');
    await (PK_VALUES ? openRecord(OBJ_NAME, PK_VALUES, KIND === '1' ? 'V' : 'E') : openMenuObject(OBJ_NAME, start));
  } catch (error) {
    if (isOffline()) setPending(opened);
    throw error;
  }
}

async function open(target: Target | string): Promise<void> {
  setPending({ target, userId: '', openedAt: Date.now() });
  await applyPendingRedirect();
}

/** Opens the redirect of a notification. Any other text than a target is a path into the start screen. */
export async function redirectApplication(redirect: string): Promise<void> {
  const target = checkNull(redirect);
  if (target) await open(target.startsWith('{') ? readTarget(target) : target);
}

function readTarget(json: string): Target {
  try {
    return JSON.parse(json) as Target;
  } catch {
    throw new Error('What this notification leads to could not be read.');
  }
}

/** The target that the shell has set for the app's return. */
let resumeTarget: Target | null = null;

/**
 * Sets the target for the app's return, a form of a new visit: `{"ROOT": {"strg_code": "…", "locality_code": "…",
 * "FORM_NO": "2", "OBJ_NAME": "visit"}}`.
 */
export function setRedirectionDataFromNative(json: string): void {
  try {
    if (!checkNull(json)) return debugLog('NO XML JSON DATA FOUND.');
    const { ROOT } = JSON.parse(json) as { ROOT: Record<string, string> };
    const textOf = (name: string) => {
      if (typeof ROOT[name] !== 'string') throw new Error(`${name} is missing`);
      return ROOT[name].trim();
    };
    const presets = { strg_code: textOf('strg_code'), locality_code: textOf('locality_code') };
    const wizardParameters = xmlElement('root', {}, { xml: xmlElement('startForm', {}, textOf('FORM_NO')) });
    resumeTarget = { OBJ_NAME: textOf('OBJ_NAME'), start: { presets, wizardParameters } };
  } catch (error) {
    debugLog(`Exception in setRedirectionDataFromNative:::${messageOf(error)}`);
  }
}

/** Opens the target of the notification that the user has tapped, or else the one that the shell has set. */
export async function getAppResumeRedirect(): Promise<void> {
  const redirect = await nativeShell.exec<string>('LoginRedirect', 'appResumeRedirect', ['']).catch((error) => {
    debugLog(`Nothing is known of a notification: ${messageOf(error)}`);
    return '';
  });
  const start = resumeTarget;
  resumeTarget = null;
  if (checkNull(redirect)) await redirectApplication(redirect);
  else if (start) await open(start);
}
