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

/** Catches the failures of a function and logs them. The user sees those that keep a screen from opening. */
function guard(failure: string, run: Run, opens = true) {
  return async (...args: unknown[]): Promise<void> => {
    let hasFailed = false;
    try {
      await run(...(args as never[]));
    } catch (error) {
      hasFailed = true;
      debugLog(`${failure}${messageOf(error)}`);
      if (opens) tellFailure(error);
    }
    // The loading text stays until there is something else to see.
    if (opens && (hasFailed || VeltoGlobal.getInstance().currentScreen))
      document.getElementById('loading')?.replaceChildren();
  };
}

/** A function that opens a screen. Its code loads with the first call. */
const opener = (failure: string, name: keyof typeof import('./openers.ts')) =>
  guard(failure, async (...args: never[]) => ((await import('./openers.ts'))[name] as Run)(...args));

/** Parameters for the wizard that is opened next. */
let wizardParameters = '';
const openApplication = opener('Exception in openTesselAssistant: ', 'openApplication');
const openTransaction = opener('Exception :openTransaction: ', 'openTransaction');

/** Opens an object, by the entry of the user's menus or by one made of these texts. Pages call it in every start. */
export function openTransactionGWT(id: unknown, objName: unknown, objType: unknown, title: unknown): Promise<void> {
  if (getNativeMode()) VeltoConstants.isNativeMode = true;
  const parameters = wizardParameters;
  wizardParameters = '';
  return openTransaction(id, objName, objType, title, parameters);
}

const offline = () => import('../../offline/index.ts');
const loading = 'Exception while loading app: ';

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
  drawObjectHomePage: opener(loading, 'drawObjectHomePage'),
  drawCompactEditor: opener(`${loading}drawCompactEditor:`, 'drawCompactEditor'),
  drawEditors: opener(`[drawEditors]${loading}`, 'drawEditors'),
  createEditors: opener(`[createEditors]${loading}`, 'createEditors'),
  drawSocial: opener(`[drawSocial]${loading}`, 'drawSocial'),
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
    async (isNetwork: string) => (await offline()).networkFoundAndSync(isNetwork),
    false,
  ),
  refreshDatamodelViaNotification: guard(
    'Exception :refreshDatamodelViaNotification: ',
    async (notice: string) => (await offline()).refreshDatamodelViaNotification(notice),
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
  /** The signed-in user as JSON text; the empty text when there is none. */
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
  /** The transaction at hand as JSON text. */
  transInfoExport(): string {
    const { objName = '', objType = '', editorId = '' } = VeltoGlobal.getInstance().currentScreen?.object ?? {};
    return JSON.stringify({ OBJ_NAME: objName, OBJ_TYPE: objType, EDITOR_ID: editorId });
  },
};

/** Functions for a shell that hands the user over and wants his data models on the device. */
export const dataModelEntries = {
  setVeltoConstant,
  downloadDataModel: guard('Exception in downloadDataModel: ', downloadDataModel, false),
};

/** Opens the target of a notification that came before the sign-in. */
export const openWhatWaits = guard('Exception :applyPendingRedirect: ', applyPendingRedirect);

const download = guard('Exception in exportDownloadFile: ', async (wanted: DownloadRequest) =>
  (await import('./downloads.ts')).downloadFile(wanted),
);

/**
 * Handles messages of the suite's pages around the app, which open objects. They and the page itself request downloads.
 */
export function onWindowMessage({ origin, data }: MessageEvent<unknown>): void {
  const told = (window as { _getHostURL?: () => string })._getHostURL?.();
  const host = told && new URL(told, location.href).origin;
  debugLog(`Host URL [${host}] origin [${origin}]`);
  if (typeof data !== 'string') {
    const { FILE_URL, FILE_NAME } = (data ?? {}) as Partial<DownloadRequest>;
    const isAsked = typeof FILE_URL === 'string' && typeof FILE_NAME === 'string' && FILE_URL !== '';
    if (isAsked && [host, location.origin].includes(origin)) void download(data);
    return;
  }
  if (origin !== host) return;
  debugLog(() => `Message [${data}]`);
  if (data === 'onfocus' || data === 'onblur') return void nativeEntries.onTextBoxFocusOrBlur(data);
  const [parameters = '', id, objName, objType, title, ...more] = data.split('~~');
  if (title === undefined || more.length > 0) return debugLog('data array not found.');
  nativeEntries.setWizardParamMapGWT(parameters);
  void openTransactionGWT(id, objName, objType, title);
}

/** Opens the assistant with a request; the shell's button for it calls this. */
export async function openTesselAssistant(json: string): Promise<void> {
  const texts = readTexts(json);
  await openApplication({ ...texts, IS_TESSEL_ASSISTANT: 'true' });
}
