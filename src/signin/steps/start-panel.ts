import {
  isScreenDefined,
  isTrue,
  messageOf,
  openScreen,
  plainAlert,
  screenRegistry,
  VeltoConstants,
  VeltoGlobal,
  whileBusy,
  writeLog,
} from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { deviceValue } from '../../storage/index.ts';
import { VeltoParentSplitPanel } from '../../widgets/index.ts';
import { account } from '../account/account.ts';
import { connectionPrefix, titleOf } from '../account/connections.ts';
import type { SignInScreen } from '../forms/ask-on-screen.ts';

type StartScreen = 'startPanel' | 'dashboard' | 'inbox' | 'favourites' | 'explorer';

/** Screens that a start key names, with their titles. */
const startScreens: Record<string, [name: StartScreen, title: string]> = {
  m_flow: ['inbox', 'Workflow'],
  m_favourite: ['favourites', 'Favourite'],
  m_veltoexplorer: ['explorer', 'Velto Explorer'],
};

/** Opens a start screen; the explorer if the app lacks that one. */
export const openStartScreen = (name: StartScreen, title: string) =>
  openScreen(isScreenDefined(name) ? name : 'explorer', title);

/** Tells the native shell's location service that the server wants positions. */
function tellLocationService(): void {
  const option = VeltoConstants.GEO_POS_OPTION;
  if (option === '0') return;
  nativeShell
    .exec('GpsTracking', 'setGPSEnforcedVal', [option])
    .catch((error) => writeLog(`The location service was not told: ${messageOf(error)}`));
}

/** Begins the session. Screens of an earlier one can't be reached any more. */
export async function beginSession(): Promise<void> {
  const { connection } = account;
  const state = VeltoGlobal.getInstance();
  const authenticateUrl = `${VeltoConstants.loginHostUrl}/tarvex/AuthenticateServlet`;
  await deviceValue(`${connectionPrefix(connection)}AuthenticateURL`).keep(authenticateUrl);
  state.homeTitle = isTrue(VeltoConstants.userConnections) ? titleOf(connection) : 'Velto Options';
  tellLocationService();
  state.setSignedIn(true);
}

/** Begins the session, opens the start panel and closes the sign-in. */
export async function proceedAfterAuthentication(screen: SignInScreen): Promise<void> {
  const state = VeltoGlobal.getInstance();
  await beginSession();
  if (state.deviceType === 'Tablet') {
    VeltoParentSplitPanel.getInstance().repaint();
    try {
      await openStartScreen('dashboard', account.connection.curAppDesc);
    } catch (error) {
      plainAlert(`ERROR: Error while creating dashboard: ${messageOf(error)}`);
      return;
    }
  }
  await whileBusy(() => proceedToNextPanel(screen.startKey));
  screen.close();
  state.events.emit('started', state);
}

/**
 * Opens the screen that the start key names, or shows it again if it exists. Without such a screen, opens the object of
 * a notification that the user has tapped, or the start panel.
 */
export async function proceedToNextPanel(startKey: string): Promise<void> {
  const registered = screenRegistry.get(startKey);
  if (registered) return registered.enter();
  const startScreen = startScreens[startKey.toLowerCase()];
  if (startScreen) return void (await openStartScreen(...startScreen));

  // "DAS." is the path of the dashboard.
  if (startKey === 'M_Dashboard') await openScreen('redirect', 'DAS.');
  else if (VeltoConstants.pendingObjName) await openScreen('redirect', VeltoConstants.pendingObjName);
  else await openStartScreen('startPanel', VeltoGlobal.getInstance().homeTitle);
}
