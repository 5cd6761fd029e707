import { completeBrowser, exportToWindow, messageOf, VeltoGlobal, writeLog } from '../base/index.ts';
import { awaitServices, cameraFunctions, installPluginFaces, nativeShell } from '../bridges/index.ts';
import { shieldFromDoubleTaps } from '../kit/index.ts';
import { checkAppVersion } from './app-version.ts';
import { followBrowserBack, followInnerLinks } from './browser-back.ts';
import { registerContributions } from './contributions.ts';
import { followBattery, followNetwork } from './device.ts';
import { MV } from './mv.ts';
import { retryMissingSheets } from './missing-sheets.ts';
import { VeltoRIA } from './native-start/index.ts';
import { exportHostUrl, pageFunctions } from './page-functions.ts';

async function compareVersions(): Promise<void> {
  try {
    await checkAppVersion(await nativeShell.appVersion());
  } catch (error) {
    writeLog(`The app's version could not be compared: ${messageOf(error)}`);
  }
}

/** Loads the functions for page scripts. Only the screens of a signed-in user need them. */
async function offerToolbox(): Promise<void> {
  try {
    const { pageScriptCallbacks, VeltoCommonUtils } = await import('./common-utils.ts');
    exportToWindow({ ...pageScriptCallbacks, VeltoCommonUtils });
  } catch (error) {
    writeLog(`Page scripts lack their toolbox: ${messageOf(error)}`);
  }
}

/** Puts the functions for pages and the shell on the window, then starts the app. */
function launch(startArgument: string): Promise<void> {
  retryMissingSheets();
  installPluginFaces();
  exportToWindow({ hostURL: '', ...pageFunctions, ...cameraFunctions });
  VeltoGlobal.getInstance().events.on('sessionChanged', (signedIn) => signedIn && void offerToolbox());
  pageFunctions.injectCSSFile();
  registerContributions();
  followBrowserBack();
  followInnerLinks();
  shieldFromDoubleTaps();
  void compareVersions();
  void followBattery();
  followNetwork();
  VeltoRIA.exportToShell();
  VeltoRIA.setExportedMethodForNative();
  return new MV().start(startArgument);
}

async function start(startArgument: string, isPhone: boolean): Promise<void> {
  // The shell's event may come before the first call of a service.
  void awaitServices();
  // The start page has told the user that this browser is too old.
  if (document.getElementById('too-old')) return;
  const completion = completeBrowser();
  if (completion) await completion;
  const started = launch(startArgument);
  if (isPhone) {
    exportHostUrl();
    pageFunctions.setViewportHeightForAndroid();
    pageFunctions.backpressevent();
  }
  return started;
}

export const startApp = (startArgument = ''): Promise<void> => start(startArgument, false);

/** Starts the app on a phone, where it also handles the shell's back button and the keyboard. */
export const startPhoneApp = (startArgument = ''): Promise<void> => start(startArgument, true);
