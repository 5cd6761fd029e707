import { messageOf, VeltoConstants, VeltoGlobal, whileBusy, writeLog } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { componentCopies } from '../../contract/index.ts';
import {
  askSuite,
  getHostUrl,
  isNetworkPoor,
  redirectToLoginPage,
  SuiteFailure,
  tellFailure,
} from '../../net/index.ts';
import { askWithoutSession } from '../../net/signin/index.ts';
import { account } from './account.ts';
import { countSignIn } from './connections.ts';
import { logoutPath } from './requests.ts';

/** Signs the user out. If the server can't be reached, it is told later. */
export async function logoutUser(): Promise<void> {
  const state = VeltoGlobal.getInstance();
  if (await isNetworkPoor()) return leaveUntold();
  const parameters = { CURRENT_GEO_POS: VeltoConstants.currentGeoPos, BATTERY_STATUS: state.batteryStatus };
  try {
    await whileBusy(() => askSuite({ servlet: logoutPath, parameters, quiet: true }));
    void updateActiveStatus(VeltoConstants.userId, getHostUrl());
    leave();
  } catch (error) {
    writeLog(`RequestException : ${messageOf(error)}`);
    const isUntold = error instanceof SuiteFailure && ['network', 'answer'].includes(error.reason);
    // A page that the server hosts would let the next person into the old session, so the user must stay until it has
    // ended.
    if (isUntold && !state.isHostedMode()) leaveUntold();
    else tellFailure(error);
  }
}

/** The user has signed out himself: the next sign-in begins at the start panel, and never without a question. */
function leave(): void {
  void countSignIn();
  VeltoGlobal.getInstance().setSignedIn(false);
  VeltoConstants.currentPassword = '';
  componentCopies.clear();
  redirectToLoginPage();
}

/** A logout that the server has not heard of. */
let untold: { userId: string; hostUrl: string } | null = null;
let telling: Promise<void> | undefined;

/** Signs the user out on the device, and tells the server later. */
function leaveUntold(): void {
  untold = { userId: VeltoConstants.userId, hostUrl: getHostUrl() };
  account.loggedOutOffline = true;
  leave();
  const timer = setInterval(() => tellAgain(), 60_000);
  const tellAgain = () => {
    if (untold) return void tellLogout();
    clearInterval(timer);
    window.removeEventListener('online', tellAgain);
  };
  window.addEventListener('online', tellAgain);
}

async function logoutConnection(): Promise<void> {
  const { userId, hostUrl } = untold!;
  const hasNewSession = VeltoGlobal.getInstance().isSignedIn();
  // The server has replaced the old session by that of the user who is signed in now.
  if (!hasNewSession) await askWithoutSession(`${hostUrl}/tarvex/${logoutPath}`);
  untold = null;
  if (!hasNewSession || VeltoConstants.userId !== userId) await updateActiveStatus(userId, hostUrl);
}

/** Tells the server of an earlier logout, if it hasn't heard of it. Never fails. */
const tellLogout = (): Promise<void> =>
  (telling ??= (untold ? logoutConnection() : Promise.resolve())
    .catch((error) => writeLog(`Error in logout process${messageOf(error)}`))
    .finally(() => (telling = undefined)));

/** Called before a sign-in: a logout that reached the server later would end the new session. */
export async function finishLogout(): Promise<void> {
  await tellLogout();
  untold = null;
}

/** Tells the server that the user doesn't use this device any more. */
async function updateActiveStatus(userId: string, hostUrl: string): Promise<void> {
  try {
    const { uuid } = await nativeShell.deviceInfo();
    const parameters = { USER_ID: userId, DEVICE_ID: uuid, action: 'UPDATE_ACTIVE_STATUS' };
    await askWithoutSession(`${hostUrl}/tarvex/AuthenticateServlet`, parameters);
  } catch (error) {
    writeLog(`Exception inside updateActiveStatus ===> ${messageOf(error)}`);
  }
}
