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
} from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import { VeltoParentSplitPanel } from '../widgets/index.ts';
import { connectionPrefix, storeForAll, titleOf } from './connections.ts';
import { signInSession, type SignInScreen } from './session.ts';

/** Screens that a start key names, with their titles. */
const startScreens: Record<string, [name: string, title: string]> = {
  m_flow: ['workflow', 'Workflow'],
  m_favourite: ['favourites', 'Favourite'],
  m_veltoexplorer: ['explorer', 'Velto Explorer'],
};

/** Where a screen is not part of the app the explorer leads everywhere. */
export const openStartScreen = (name: string, title: string) =>
  openScreen(isScreenDefined(name) ? name : 'explorer', title);

/** Where the server wants positions the shell's own service follows them. */
function tellLocationService(): void {
  const option = VeltoConstants.GEO_POS_OPTION;
  if (option === '0') return;
  nativeShell
    .exec('GpsTracking', 'setGPSEnforcedVal', [option])
    .catch((error) => writeLog(`The location service was not told: ${messageOf(error)}`));
}

/** The user is in: from here on nothing leads back into what was open before. */
export async function beginSession(): Promise<void> {
  const { connection } = signInSession;
  const state = VeltoGlobal.getInstance();
  const authenticateUrl = `${VeltoConstants.loginHostUrl}/tarvex/AuthenticateServlet`;
  await storeForAll(`${connectionPrefix(connection)}AuthenticateURL`, authenticateUrl);
  state.homeTitle = isTrue(VeltoConstants.userConnections) ? titleOf(connection) : 'Velto Options';
  tellLocationService();
  state.setSignedIn(true);
}

/** Leads the signed-in user from the sign-in to the start panel. */
export async function proceedAfterAuthentication(screen: SignInScreen): Promise<void> {
  const state = VeltoGlobal.getInstance();
  await beginSession();
  if (state.deviceType === 'Tablet') {
    VeltoParentSplitPanel.getInstance().repaint();
    try {
      await openStartScreen('dashboard', signInSession.connection.curAppDesc);
    } catch (error) {
      plainAlert(`ERROR: Error while creating dashboard: ${messageOf(error)}`);
      return;
    }
  }
  await whileBusy(() => proceedToNextPanel(screen.startKey));
  screen.close();
  state.events.emit('started', state);
}

export async function proceedToNextPanel(startKey: string): Promise<void> {
  const alive = screenRegistry.get(startKey);
  if (alive) return alive.enter();
  const wanted = startScreens[startKey.toLowerCase()];
  if (wanted) return void (await openStartScreen(...wanted));

  if (VeltoConstants.pendingObjName) await openScreen('redirect', VeltoConstants.pendingObjName);
  else await openStartScreen('options', VeltoGlobal.getInstance().homeTitle);
}
