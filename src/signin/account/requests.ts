import {
  checkNull,
  debugLog,
  getDeviceType,
  messageOf,
  VeltoConstants,
  VeltoGlobal,
  whileBusy,
} from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import {
  askSuite,
  findDevice,
  suiteAddress,
  SuiteFailure,
  type Parameters,
  type SuiteQuestion,
} from '../../net/index.ts';
import { account, isHostedLogin } from './account.ts';

/** Empty if the phone doesn't tell it. */
async function getIMEINumber(): Promise<string> {
  try {
    return checkNull((await nativeShell.exec<{ imei: unknown }>('DeviceDetails', 'getDeviceIMEI')).imei);
  } catch (error) {
    debugLog(`getIMEINumber: ${messageOf(error)}`);
    return '';
  }
}

/** Replaces a failure of the phone by an empty text, because the sign-in works without the answer. */
const orEmpty = (answer: Promise<string>) =>
  answer.catch((error) => {
    debugLog(`The phone does not tell about the app: ${messageOf(error)}`);
    return '';
  });

/** Adds the details of this device that the server asks for. */
async function withDevice(data: Parameters, active = true): Promise<Parameters> {
  const { uuid, platform } = await findDevice();
  const device = {
    ...data,
    conApplNm: VeltoConstants.conApplNm,
    DEVICETYPE: getDeviceType(),
    DEVICEUUID: VeltoConstants.deviceUuid || uuid,
    DEVICEID: uuid,
    ACTIVE: active ? 'Y' : 'N',
    DEVICEOS: platform,
  };
  if (isHostedLogin()) return device;
  const state = VeltoGlobal.getInstance();
  state.imeiNumber ||= await getIMEINumber();
  return {
    ...device,
    BATTERY_STATUS: state.batteryStatus,
    APP_NAME: await orEmpty(nativeShell.appName()),
    CURRENTAPKVERSION: await orEmpty(nativeShell.appVersion()),
    IMEI_NO: state.imeiNumber,
  };
}

/** Address at the server that the sign-in goes to, which may be another one than that of the last connection. */
export const signInAddress = (servlet: string, parameters?: Parameters): string =>
  suiteAddress(`${VeltoConstants.loginHostUrl}/tarvex/${servlet}`, parameters);

/** Sends a question of the sign-in. No dialog opens: the form shows what goes wrong. */
const askForForm = (question: SuiteQuestion): Promise<string> =>
  whileBusy(() => askSuite({ ...question, isRepeatable: true, quiet: true, needsPosition: true }));

export const ask = (servlet: string, parameters: Parameters): Promise<string> =>
  askForForm({ servlet: signInAddress(servlet), parameters });

/** A POST, since passwords must not stand in an address. */
export const authenticate = (data: Parameters, query?: Parameters): Promise<string> =>
  askForForm({ servlet: signInAddress('AuthenticateServlet', query), parameters: data, method: 'POST' });

export const authenticateDevice = async (data: Parameters, active?: boolean): Promise<string> =>
  authenticate(await withDevice(data, active));

/** The password travels as its digest. */
export const credentials = (): Parameters => ({
  USER: account.userId,
  PASSWORD: VeltoConstants.currentPassword,
  isSHA256Appld: 'true',
});

export const signInData = (): Promise<Parameters> => withDevice({ ...credentials(), action: 'MVLOGIN' });
export const requestServer = async (): Promise<string> => authenticate(await signInData());

/** Ends the session that the page's cookie names. */
export const logoutPath = 'InstanceRemoveServlet?ACTION=LOGOUT';

/** Tells the server for which site the user works. */
export function siteChoice(): Parameters {
  const { selectedSiteCode, selectedSiteDescr, selectedSiteProfileId } = account.connection;
  return {
    userId: account.userId,
    ACTION: 'SET_SELECTED_SITE_CODE',
    selectedSiteCode,
    selectedSiteDescr,
    selectedProfileId: selectedSiteProfileId,
  };
}

/** If the server answers with an error, the sign-in goes on with a default value. */
export async function orElse(answer: Promise<string>, value: string): Promise<string> {
  try {
    return await answer;
  } catch (error) {
    if (error instanceof SuiteFailure && error.reason === 'errors') return value;
    throw error;
  }
}

/** Asks the administrator to accept this device. The answer comes with the next sign-in. */
export async function registerDevice(details: string): Promise<void> {
  const device = { DETAIL_XML: details, USER_CODE: account.userId, REMOTE_HOST: '' };
  await askForForm({ servlet: signInAddress('jsp/UpdateUserDevice.jsp', device), method: 'POST', isPage: true });
}
