import {
  debugLog,
  messageOf,
  openScreen,
  plainAlert,
  preloadScreen,
  screenRegistry,
  VeltoConstants,
  VeltoGlobal,
  writeLog,
  type LoginMode,
} from '../base/index.ts';
import { deviceValue } from '../storage/index.ts';
import { chooseTheme } from '../styles/index.ts';
import { deviceClassOf, readDevice } from './device.ts';

const textOf = (id: string): string => document.getElementById(id)?.textContent?.trim() ?? '';

/** Reads the settings in the page's hidden elements, which disappear when the app takes the page over. */
function readPageSettings(): void {
  VeltoConstants.userConnections = textOf('user_connections').toLowerCase();
  VeltoConstants.bmrObjName = document.getElementById('BMR_OBJ_NAME') ? textOf('BMR_OBJ_NAME') : 'NO_VALUE';
  VeltoConstants.codeLoginHost = textOf('otp-host-url');
  VeltoGlobal.getInstance().loginMode = textOf('LoginMode') as LoginMode;
}

/** The start object: takes the page over, gets the look ready and opens the first screen. */
export class MV {
  private static initialising: Promise<void> | undefined;
  /** "True" in a page that the server hosts, else "False". */
  private hostedMode = '';

  async start(startArgument = ''): Promise<void> {
    try {
      readPageSettings();
      if (VeltoConstants.isNativeMode) {
        // The page's login mode is that of the sign-in screen, which a native start does not have: the shell is told
        // when the session ends.
        VeltoGlobal.getInstance().loginMode = '';
        return await this.initialize();
      }
      const state = VeltoGlobal.getInstance();
      state.callerInterface = textOf('callerInterface');
      this.hostedMode = textOf('hostedMode');
      state.setHostedModeText(this.hostedMode);
      await this.openMVModule(startArgument);
    } catch (error) {
      plainAlert(`Exception : MV() [${messageOf(error)}]`);
      writeLog(`Exception : MV() [${messageOf(error)}]`);
    }
  }

  async openMVModule(startArgument: string): Promise<void> {
    try {
      debugLog('In openMVModule');
      preloadScreen('login');
      await this.initialize();
      const screen = VeltoGlobal.getInstance().isSignedIn() && startArgument ? screenRegistry.get(startArgument) : null;
      if (screen) screen.enter();
      else await openScreen('login', `Login:${this.hostedMode}%${startArgument}`);
      // The loading text stays until there is something else to see.
      document.getElementById('loading')?.replaceChildren();
    } catch (error) {
      plainAlert(`Exception : MV : openMVModule()${messageOf(error)}`);
    }
  }

  /** Reads the device and chooses the theme, once for each page. */
  initialize(): Promise<void> {
    return (MV.initialising ??= this.prepare());
  }

  private async prepare(): Promise<void> {
    debugLog('IN initialize method ');
    const failed = (error: unknown) => writeLog(`Exception : MV : initialize():${messageOf(error)}`);
    const deviceClass = deviceClassOf(navigator);
    // Without an answer of the device the app still needs its style sheets.
    await readDevice(deviceClass).catch(failed);
    const themeColor = await chooseTheme(deviceClass).catch(failed);
    if (themeColor) await deviceValue('themeColor').keep(themeColor);
  }
}
