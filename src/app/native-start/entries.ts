import { checkNull, debugLog, messageOf, plainAlert, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { getHostUrl, RequestStopped } from '../../net/index.ts';
import { downloadDataModel, setVeltoConstant } from './hand-over.ts';
import { applyPendingRedirect, getAppResumeRedirect, redirectApplication } from './redirect.ts';

type Run = (...args: never[]) => Promise<void>;

/** A failure leaves the page as it was: it stands in the log, and the user is told of what does not open. */
function guard(failure: string, run: Run, opens = true) {
  return async (...args: unknown[]): Promise<void> => {
    try {
      await run(...(args as never[]));
    } catch (error) {
      debugLog(`${failure}${messageOf(error)}`);
      if (opens && !(error instanceof RequestStopped)) plainAlert(messageOf(error));
    } finally {
      // Nothing more comes, whatever has opened.
      if (opens) document.getElementById('loading')?.replaceChildren();
    }
  };
}

/** What opens screens loads when the shell first asks for one. */
const opener = (failure: string, name: keyof typeof import('./openers.ts')) =>
  guard(failure, async (...args: never[]) => ((await import('./openers.ts'))[name] as Run)(...args));

const offline = () => import('../../offline/index.ts');
const loading = 'Exception while loading app: ';

/** What the native shell and the pages around the app call on the window. */
export const nativeEntries = {
  redirectApplicationGWT: guard('Exception :redirectApplication: ', redirectApplication),
  resumeAppGWT: guard('Exception :resumeApp: ', getAppResumeRedirect),
  openTransactionGWT: opener('Exception :openTransaction: ', 'openTransaction'),
  redirectDashboard: opener('Exception :redirectToDashboard: ', 'redirectToDashboard'),
  openMenuObject: opener('Exception :openMenuObject: ', 'openMenuObject'),
  drawObjectHomePage: opener(loading, 'drawObjectHomePage'),
  drawCompactEditor: opener(`${loading}drawCompactEditor:`, 'drawCompactEditor'),
  drawEditors: opener(`[drawEditors]${loading}`, 'drawEditors'),
  createEditors: opener(`[createEditors]${loading}`, 'createEditors'),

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

  /** For the wizard that opens next: XML whose `startForm` names the form it begins with. */
  setWizardParamMapGWT(parameters: string): void {
    VeltoGlobal.getInstance().wizardParameters = checkNull(parameters);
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
    const { currentObjName, currentObjType } = VeltoConstants;
    const editorId = VeltoGlobal.getInstance().editorIds.get(currentObjName) ?? '';
    return JSON.stringify({ OBJ_NAME: currentObjName, OBJ_TYPE: currentObjType, EDITOR_ID: editorId });
  },
};

/** For a shell that hands the user over and wants his data models on the device. */
export const dataModelEntries = {
  setVeltoConstant,
  downloadDataModel: guard('Exception in downloadDataModel: ', downloadDataModel, false),
};

/** Opens what a notification has asked for before anybody was signed in. */
export const openWhatWaits = guard('Exception :applyPendingRedirect: ', applyPendingRedirect);

/** Pages of the suite's server, shown around the app, move it by messages. */
export function onWindowMessage({ origin, data }: MessageEvent<unknown>): void {
  const host = (window as { _getHostURL?: () => string })._getHostURL?.();
  if (!host || typeof data !== 'string') return;
  debugLog(`Host URL [${host}] origin [${origin}]`);
  debugLog(() => `Message [${data}]`);
  if (origin !== new URL(host, location.href).origin) return;
  if (data === 'onfocus' || data === 'onblur') return void nativeEntries.onTextBoxFocusOrBlur(data);
  const [parameters = '', id, objName, objType, title, ...more] = data.split('~~');
  if (title === undefined || more.length > 0) return debugLog('data array not found.');
  nativeEntries.setWizardParamMapGWT(parameters);
  void nativeEntries.openTransactionGWT(id, objName, objType, title);
}
