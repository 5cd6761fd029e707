import {
  checkNull,
  debugLog,
  equalsIgnoreCase,
  exportToWindow,
  messageOf,
  VeltoConstants,
  VeltoGlobal,
  writeLog,
} from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import type { NativeHandOver } from '../../contract/index.ts';
import {
  dataModelEntries,
  nativeEntries,
  onWindowMessage,
  openTesselAssistant,
  openTransactionGWT,
  openPendingRedirect,
} from './entries.ts';
import { setVeltoConstant } from './hand-over.ts';
import { keepForNextSignIn } from './redirect.ts';
import { checkIfAuthenticated, readApplicationHash, readApplicationId } from './shell-services.ts';

function readMode(): string {
  const element = document.getElementById('mode');
  return checkNull(element?.textContent) || checkNull(element?.getAttribute('mode'));
}

/**
 * The app as the native shell sees it. Usually the shell shows the start page with the sign-in. In a *native start*, it
 * has signed the user in itself, and opens single screens by functions on the window.
 */
export const VeltoRIA = {
  /** Offers the functions that each kind of start needs. */
  exportToShell(): void {
    exportToWindow({ checkIfAuthenticated, openTransactionGWT });
    const { events } = VeltoGlobal.getInstance();
    events.on('started', () => void openPendingRedirect());
    events.on('sessionChanged', (signedIn) => signedIn || keepForNextSignIn());
    nativeShell
      .exec<string>('PushToken', 'getAppId')
      .then((details) => {
        readApplicationId(details);
        readApplicationHash(details);
      })
      .catch((error) => writeLog(`The shell tells nothing of the app: ${messageOf(error)}`));
  },

  /** Offers the functions for a native start, if the page asks for one. The shell opens the screens then. */
  setExportedMethodForNative(): void {
    try {
      const mode = readMode();
      debugLog(`setExportedMethodForNative MODE=[${mode}]`);
      if (equalsIgnoreCase(mode, 'native')) {
        exportToWindow(nativeEntries);
        const shell = window as { NATIVE?: NativeHandOver };
        (shell.NATIVE ??= {}).openTesselAssistant = openTesselAssistant;
        window.addEventListener('message', onWindowMessage);
        VeltoConstants.isNativeMode = true;
      } else {
        // A notification may have started the app, or bring it back. In a native start the shell calls this itself.
        void nativeEntries.resumeAppGWT();
        document.addEventListener('resume', () => void nativeEntries.resumeAppGWT());
      }
      const handOver = document.getElementById('datamodel_info');
      if (!handOver) return;
      debugLog('exportNativeDownloadDataModel............');
      exportToWindow(dataModelEntries);
      const json = checkNull(handOver.textContent);
      if (json) setVeltoConstant(json);
    } catch (error) {
      debugLog(`Exception in setExportedMethodForNative:: ${messageOf(error)}`);
    }
  },
};
