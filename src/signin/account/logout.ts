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
import { account, untoldLogoutName } from './account.ts';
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

/** Ends the session on the device after a logout. The next sign-in never happens without a question. */
function leave(): void {
  void countSignIn();
  VeltoGlobal.getInstance().setSignedIn(false);
  VeltoConstants.currentPassword = '';
  componentCopies.clear();
  redirectToLoginPage();
}

interface UntoldLogout {
  userId: string;
  hostUrl: string;
}

/** A logout that the server has not heard of. It outlives a restart of the app, as the server's session does. */
const storedLogout = deviceValue(untoldLogoutName);
const findUntold = () => storedLogout.json<UntoldLogout | null>(null);
let telling: Promise<void> | undefined;

/** Signs the user out on the device, and tells the server later. */
function leaveUntold(): void {
  const untold: UntoldLogout = { userId: VeltoConstants.userId, hostUrl: getHostUrl() };
  void storedLogout.keep(JSON.stringify(untold));
  account.loggedOutOffline = true;
  leave();
  tellLater();
}

/** Tells the server of the logout as soon as it can be reached. */
function tellLater(): void {
  const timer = setInterval(() => tellAgain(), 60_000);
  const tellAgain = () => {
    if (findUntold()) return void tellLogout();
    clearInterval(timer);
    window.removeEventListener('online', tellAgain);
  };
  window.addEventListener('online', tellAgain);
}

async function logoutConnection({ userId, hostUrl }: UntoldLogout): Promise<void> {
  const hasNewSession = VeltoGlobal.getInstance().isSignedIn();
  // The server has replaced the old session by that of the user who is signed in now.
  if (!hasNewSession) await askWithoutSession(`${hostUrl}/tarvex/${logoutPath}`);
  await storedLogout.remove();
  if (!hasNewSession || VeltoConstants.userId !== userId) await updateActiveStatus(userId, hostUrl);
}

/** Tells the server of an earlier logout, if it hasn't heard of it. Never fails. */
function tellLogout(): Promise<void> {
  const untold = findUntold();
  telling ??= (untold ? logoutConnection(untold) : Promise.resolve())
    .catch((error) => writeLog(`Error in logout process${messageOf(error)}`))
    .finally(() => (telling = undefined));
  return telling;
}

/** Tells the server of a logout from before the start of the app. */
export function resumeLogout(): void {
  tellLater();
  void tellLogout();
}

/** Called before a sign-in: a logout that reached the server later would end the new session. */
export async function finishLogout(): Promise<void> {
  await tellLogout();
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
