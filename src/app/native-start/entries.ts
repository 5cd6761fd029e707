import { checkNull, debugLog, messageOf, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { readTexts } from '../../contract/index.ts';
import { getHostUrl, tellFailure } from '../../net/index.ts';
import type { DownloadRequest } from './downloads.ts';
import { downloadDataModel, setVeltoConstant } from './hand-over.ts';
import {
  applyPendingRedirect,
  getAppResumeRedirect,
  redirectApplication,
  setRedirectionDataFromNative,
} from './redirect.ts';
import { exitAppWithFeedback, getDevicePlatform, getNativeMode } from './shell-services.ts';

type Run = (...args: never[]) => Promise<void>;

/**
 * Returns a function that runs `run` and logs its failures. If `run` opens a screen, the user sees them too.
 * `failure` is the beginning of the logged line.
 */
function guard(failure: string, run: Run, opensScreen = true) {
  return async (...args: unknown[]): Promise<void> => {
    let hasFailed = false;
    try {
      await run(...(args as never[]));
    } catch (error) {
      hasFailed = true;
      debugLog(`${failure}${messageOf(error)}`);
      if (opensScreen) tellFailure(error);
    }
    // The loading text stays until there is something else to see.
    if (opensScreen && (hasFailed || VeltoGlobal.getInstance().currentScreen))
      document.getElementById('loading')?.replaceChildren();
  };
}

/** Returns a function of `openers.ts`, which opens a screen. Its code loads with the first call. */
const opener = (failure: string, name: keyof typeof import('./openers.ts')) =>
  guard(failure, async (...args: never[]) => ((await import('./openers.ts'))[name] as Run)(...args));

/** Parameters for the wizard that is opened next. */
let wizardParameters = '';
const openApplication = opener('Exception in openTesselAssistant: ', 'openApplication');
const openTransaction = opener('Exception :openTransaction: ', 'openTransaction');

/**
 * Opens an object by its entry in the user's menus, or by a new entry of these texts. Pages call it in every kind of
 * start.
 */
export function openTransactionGWT(id: unknown, objName: unknown, objType: unknown, title: unknown): Promise<void> {
  if (getNativeMode()) VeltoConstants.isNativeMode = true;
  const parameters = wizardParameters;
  wizardParameters = '';
  return openTransaction(id, objName, objType, title, parameters);
}

const loadOffline = () => import('../../offline/index.ts');
const loadFailure = 'Exception while loading app: ';

/** Functions that the native shell and the pages around the app call on the window. */
export const nativeEntries = {
  redirectApplicationGWT: guard('Exception :redirectApplication: ', redirectApplication),
  resumeAppGWT: guard('Exception :resumeApp: ', getAppResumeRedirect),
  setRedirectionDataFromNative,
  openTransactionPage: (objName: unknown, title: unknown, objType: unknown) =>
    openTransactionGWT(undefined, objName, objType, title),
  openNativeApplication: opener('Exception in openNativeApplication:: ', 'openNativeApplication'),
  redirectDashboard: opener('Exception :redirectToDashboard: ', 'redirectToDashboard'),
  openMenuObject: opener('Exception :openMenuObject: ', 'openMenuObject'),
  drawObjectHomePage: opener(loadFailure, 'drawObjectHomePage'),
  drawCompactEditor: opener(`${loadFailure}drawCompactEditor:`, 'drawCompactEditor'),
  drawEditors: opener(`[drawEditors]${loadFailure}`, 'drawEditors'),
  createEditors: opener(`[createEditors]${loadFailure}`, 'createEditors'),
  drawSocial: opener(`[drawSocial]${loadFailure}`, 'drawSocial'),
  exitAppWithFeedback,
  getNativeMode,
  getDevicePlatform,
  getDeviceVersion: async (): Promise<string> => (await nativeShell.deviceInfo()).version,
  resetStorage: guard(
    'Exception in resetStorage: ',
    async () => (await import('./shell-storage.ts')).resetStorage(),
    false,
  ),

  networkConnected: guard(
    'Exception :networkFoundAndSync: ',
    async (isNetwork: string) => (await loadOffline()).networkFoundAndSync(isNetwork),
    false,
  ),
  refreshDatamodelViaNotification: guard(
    'Exception :refreshDatamodelViaNotification: ',
    async (notice: string) => (await loadOffline()).refreshDatamodelViaNotification(notice),
    false,
  ),
  onTextBoxFocusOrBlur: guard(
    'Exception :onTextBoxFocusOrBlur: ',
    async (state: string) => (await import('../../widgets/index.ts')).onTextBoxFocusOrBlur(state),
    false,
  ),

  /** XML whose `startForm` names the form that the wizard begins with. */
  setWizardParamMapGWT(parameters: string): void {
    wizardParameters = checkNull(parameters);
  },
  /** Returns the signed-in user as JSON, or the empty text if nobody has signed in. */
  getLoginDetails(): string {
    const { userId, userName, employeeCode, employeeName, userType, userLanguage, conApplNm } = VeltoConstants;
    return userId
      ? JSON.stringify({
          USER_ID: userId,
          USER_NAME: userName,
          EMP_CODE: employeeCode,
          EMP_NAME: employeeName,
          USER_TYPE: userType,
          USER_LANG: userLanguage,
          APPL_NAME: conApplNm,
          HOST_URL: getHostUrl(),
        })
      : '';
  },
  /** Returns the object and transaction of the current screen as JSON. */
  transInfoExport(): string {
    const { objName = '', objType = '', editorId = '' } = VeltoGlobal.getInstance().currentScreen?.object ?? {};
    return JSON.stringify({ OBJ_NAME: objName, OBJ_TYPE: objType, EDITOR_ID: editorId });
  },
};

/** Functions for a shell that has signed the user in itself and wants his data models on the device. */
export const dataModelEntries = {
  setVeltoConstant,
  downloadDataModel: guard('Exception in downloadDataModel: ', downloadDataModel, false),
};

/** Opens the target of a notification that came before the sign-in. */
export const openPendingRedirect = guard('Exception :applyPendingRedirect: ', applyPendingRedirect);

const download = guard('Exception in exportDownloadFile: ', async (request: DownloadRequest) =>
  (await import('./downloads.ts')).downloadFile(request),
);

/**
 * Handles messages from pages of the suite around the app, which open objects: "parameters~~id~~object~~type~~title".
 * These pages and our own one also request downloads.
 */
export function onWindowMessage({ origin, data }: MessageEvent<unknown>): void {
  const hostAddress = (window as { _getHostURL?: () => string })._getHostURL?.();
  const host = hostAddress && new URL(hostAddress, location.href).origin;
  debugLog(`Host URL [${host}] origin [${origin}]`);
  if (typeof data !== 'string') {
    const { FILE_URL, FILE_NAME } = (data ?? {}) as Partial<DownloadRequest>;
    const isRequest = typeof FILE_URL === 'string' && typeof FILE_NAME === 'string' && FILE_URL !== '';
    if (isRequest && [host, location.origin].includes(origin)) void download(data);
    return;
  }
  // Any page may report that the keyboard opens or closes. That only hides or shows the footer.
  if (data === 'onfocus' || data === 'onblur') return void nativeEntries.onTextBoxFocusOrBlur(data);
  if (origin !== host) return;
  debugLog(() => `Message [${data}]`);
  const [parameters = '', id, objName, objType, title, ...more] = data.split('~~');
  if (title === undefined || more.length > 0) return debugLog('data array not found.');
  nativeEntries.setWizardParamMapGWT(parameters);
  void openTransactionGWT(id, objName, objType, title);
}

/** Opens the assistant with a request. The shell's button for the assistant calls it. */
export async function openTesselAssistant(json: string): Promise<void> {
  const texts = readTexts(json);
  await openApplication({ ...texts, IS_TESSEL_ASSISTANT: 'true' });
}
