import {
  buildQueryString,
  dummyInt,
  messageOf,
  plainAlert,
  VeltoConstants,
  VeltoGlobal,
  writeLog,
} from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import {
  getHostUrl,
  isNetworkPoor,
  plainRequest,
  redirectToLoginPage,
  RequestStopped,
  VeltoRequestBuilder,
} from '../net/index.ts';
import { logoutPath } from './requests.ts';
import { signInSession } from './session.ts';

/** Ends the session on the device, and on the server as soon as there is a network. */
export async function logoutUser(): Promise<void> {
  const state = VeltoGlobal.getInstance();
  if (await isNetworkPoor()) return leaveOffline();
  const query = buildQueryString([
    ['CURRENT_GEO_POS', VeltoConstants.currentGeoPos],
    ['dummyInt', dummyInt()],
    ['BATTERY_STATUS', state.batteryStatus],
  ]);
  try {
    await new VeltoRequestBuilder('GET', `/tarvex/${logoutPath}&${query}`).sendDataRequest('');
    void updateActiveStatus(VeltoConstants.userId, getHostUrl());
    leave();
  } catch (error) {
    writeLog(`RequestException : ${messageOf(error)}`);
    if (!(error instanceof RequestStopped)) plainAlert(messageOf(error));
    else if (error.reason === 'network' && !state.isHostedMode()) leaveOffline();
  }
}

/** The next sign-in begins afresh, not where this user was. */
function leave(): void {
  Object.assign(VeltoGlobal.getInstance(), { currentPath: '', redirectPath: '', returnScreenName: '' });
  VeltoConstants.currentPassword = '';
  redirectToLoginPage();
}

function leaveOffline(): void {
  const { userId } = VeltoConstants;
  const hostUrl = getHostUrl();
  signInSession.loggedOutOffline = true;
  // Whoever is in by then gets a session of his own.
  const end = () => {
    if (!VeltoGlobal.getInstance().isSignedIn()) void logoutConnection(userId, hostUrl);
    else if (VeltoConstants.userId !== userId) void updateActiveStatus(userId, hostUrl);
  };
  window.addEventListener('online', end, { once: true });
  leave();
}

/** Ends a session that is not the app's any more. */
async function logoutConnection(userId: string, hostUrl: string): Promise<void> {
  try {
    await plainRequest('GET', `${hostUrl}/tarvex/${logoutPath}`);
    await updateActiveStatus(userId, hostUrl);
  } catch (error) {
    writeLog(`Error in logout process${messageOf(error)}`);
  }
}

/** The user works on this device no more; his next sign-in says that he does again. */
async function updateActiveStatus(userId: string, hostUrl: string): Promise<void> {
  try {
    const { uuid } = await nativeShell.deviceInfo();
    const query = buildQueryString([
      ['USER_ID', userId],
      ['DEVICE_ID', uuid],
      ['action', 'UPDATE_ACTIVE_STATUS'],
    ]);
    await plainRequest('GET', `${hostUrl}/tarvex/AuthenticateServlet?${query}`);
  } catch (error) {
    writeLog(`Exception inside updateActiveStatus ===> ${messageOf(error)}`);
  }
}
