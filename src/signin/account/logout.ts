import { messageOf, VeltoConstants, VeltoGlobal, whileBusy, writeLog } from '../../base/index.ts';
import { componentCopies } from '../../contract/index.ts';
import {
  askSuite,
  findDevice,
  getHostUrl,
  isNetworkPoor,
  redirectToLoginPage,
  SuiteFailure,
  tellFailure,
} from '../../net/index.ts';
import { askWithoutSession } from '../../net/signin/index.ts';
import { deviceValue } from '../../storage/index.ts';
import { account, pendingLogoutName } from './account.ts';
import { countSignIn } from './connections.ts';
import { logoutPath } from './requests.ts';

/** Signs the user out. If the server can't be reached, it gets the logout later. */
export async function logoutUser(): Promise<void> {
  const state = VeltoGlobal.getInstance();
  if (await isNetworkPoor()) return leaveWithoutServer();
  const parameters = { CURRENT_GEO_POS: VeltoConstants.currentGeoPos, BATTERY_STATUS: state.batteryStatus };
  try {
    await whileBusy(() => askSuite({ servlet: logoutPath, parameters, quiet: true }));
    void updateActiveStatus(VeltoConstants.userId, getHostUrl());
    leave();
  } catch (error) {
    writeLog(`RequestException : ${messageOf(error)}`);
    const isUnanswered = error instanceof SuiteFailure && ['network', 'answer'].includes(error.reason);
    // A page that the server hosts would let the next person into the old session, so the user must stay until it has
    // ended.
    if (isUnanswered && !state.isHostedMode()) leaveWithoutServer();
    else tellFailure(error);
  }
}

/**
 * Ends the session on the device. The counter of sign-ins goes up, so that the stored password does not sign the user
 * in again at once: see `isSecondStart`.
 */
function leave(): void {
  void countSignIn();
  VeltoGlobal.getInstance().setSignedIn(false);
  VeltoConstants.currentPassword = '';
  componentCopies.clear();
  redirectToLoginPage();
}

interface PendingLogout {
  userId: string;
  hostUrl: string;
}

/** A logout that the server does not know of yet. It is stored, because the server's session outlives the app. */
const storedLogout = deviceValue(pendingLogoutName);
const findPending = () => storedLogout.json<PendingLogout | null>(null);
let sending: Promise<void> | undefined;

/** Signs the user out on the device, and tells the server later. */
function leaveWithoutServer(): void {
  const logout: PendingLogout = { userId: VeltoConstants.userId, hostUrl: getHostUrl() };
  void storedLogout.keep(JSON.stringify(logout));
  account.loggedOutOffline = true;
  leave();
  retryLogout();
}

/** Tells the server of the logout as soon as it can be reached. */
function retryLogout(): void {
  const timer = setInterval(() => retry(), 60_000);
  const retry = () => {
    if (findPending()) return void sendPendingLogout();
    clearInterval(timer);
    window.removeEventListener('online', retry);
  };
  window.addEventListener('online', retry);
}

async function logoutConnection({ userId, hostUrl }: PendingLogout): Promise<void> {
  const hasNewSession = VeltoGlobal.getInstance().isSignedIn();
  // After a new sign-in there is nothing to end, because the server has replaced the old session by the new one.
  if (!hasNewSession) await askWithoutSession(`${hostUrl}/tarvex/${logoutPath}`);
  await storedLogout.remove();
  if (!hasNewSession || VeltoConstants.userId !== userId) await updateActiveStatus(userId, hostUrl);
}

/** Tells the server of an earlier logout, if it hasn't heard of it. Never fails. */
function sendPendingLogout(): Promise<void> {
  const logout = findPending();
  sending ??= (logout ? logoutConnection(logout) : Promise.resolve())
    .catch((error) => writeLog(`Error in logout process${messageOf(error)}`))
    .finally(() => (sending = undefined));
  return sending;
}

/** Tells the server of a logout from before the start of the app. */
export function resumeLogout(): void {
  retryLogout();
  void sendPendingLogout();
}

/** Tells the server of an earlier logout before a sign-in. If it arrived later, it would end the new session. */
export async function finishLogout(): Promise<void> {
  await sendPendingLogout();
  await storedLogout.remove();
}

/** Tells the server that the user doesn't use this device any more. */
async function updateActiveStatus(userId: string, hostUrl: string): Promise<void> {
  try {
    const { uuid } = await findDevice();
    const parameters = { USER_ID: userId, DEVICE_ID: uuid, action: 'UPDATE_ACTIVE_STATUS' };
    await askWithoutSession(`${hostUrl}/tarvex/AuthenticateServlet`, parameters);
  } catch (error) {
    writeLog(`Exception inside updateActiveStatus ===> ${messageOf(error)}`);
  }
}
