import { exportToWindow, messageOf, writeLog } from '../base/index.ts';
import { installPluginFaces, cameraFunctions, nativeShell } from '../bridges/index.ts';
import { checkAppVersion } from './app-version.ts';
import { pageScriptCallbacks, VeltoCommonUtils } from './common-utils.ts';
import { registerContributions } from './contributions.ts';
import { followBattery } from './device.ts';
import { MV } from './mv.ts';
import { VeltoRIA } from './native-start/index.ts';
import { pageFunctions } from './page-functions.ts';

async function compareVersions(): Promise<void> {
  try {
    await checkAppVersion(await nativeShell.appVersion());
  } catch (error) {
    writeLog(`The app's version could not be compared: ${messageOf(error)}`);
  }
}

/** Offers what pages and the shell look for on the window, then starts the app. */
export function startApp(startArgument = ''): Promise<void> {
  installPluginFaces();
  exportToWindow({ hostURL: '', ...pageFunctions, ...cameraFunctions, ...pageScriptCallbacks, VeltoCommonUtils });
  pageFunctions.injectCSSFile();
  registerContributions();
  void compareVersions();
  void followBattery();
  VeltoRIA.exportToShell();
  VeltoRIA.setExportedMethodForNative();
  return new MV().start(startArgument);
}

/** The same on a phone, where the shell's back button and the keyboard are looked after too. */
export function startPhoneApp(startArgument = ''): Promise<void> {
  const started = startApp(startArgument);
  pageFunctions.setViewportHeightForAndroid();
  pageFunctions.backpressevent();
  return started;
}
