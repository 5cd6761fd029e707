import {
  checkNull,
  debugLog,
  getDeviceType,
  messageOf,
  VeltoConstants,
  VeltoGlobal,
  whileBusy,
} from '../../base/index.ts';
import { execInTime, nativeShell } from '../../bridges/index.ts';
import { expectNoRefusal } from '../../contract/index.ts';
import {
  askSuite,
  findDevice,
  suiteAddress,
  SuiteFailure,
  type Parameters,
  type SuiteQuestion,
} from '../../net/index.ts';
import { account, isHostedLogin } from './account.ts';

/** Returns the phone's IMEI number; the empty text if the phone doesn't give it. */
async function getIMEINumber(): Promise<string> {
  try {
    return checkNull((await execInTime<{ imei: unknown }>('DeviceDetails', 'getDeviceIMEI')).imei);
  } catch (error) {
    debugLog(`getIMEINumber: ${messageOf(error)}`);
    return '';
  }
}

/** Replaces a failure of the phone by an empty text, because the sign-in works without the answer. */
const orEmpty = (answer: Promise<string>) =>
  answer.catch((error) => {
    debugLog(`The phone gives no data about the app: ${messageOf(error)}`);
    return '';
  });

/**
 * Adds the details of this device that the server asks for. `active` is false if the user does not want to keep the
 * device active.
 */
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

/** Address on the server that the user signs in to. The last connection may have another one. */
export const signInAddress = (servlet: string, parameters?: Parameters): string =>
  suiteAddress(`${VeltoConstants.loginHostUrl}/tarvex/${servlet}`, parameters);

/** Sends a request of the sign-in. A failure is thrown without a dialog, because the form shows it. */
const askForForm = (question: SuiteQuestion): Promise<string> =>
  whileBusy(() => askSuite({ ...question, isRepeatable: true, quiet: true, needsPosition: true, isExempt: true }));

export const ask = (servlet: string, parameters: Parameters): Promise<string> =>
  askForForm({ servlet: signInAddress(servlet), parameters });

/** Sends data to the `AuthenticateServlet`, by POST, because passwords must not be part of an address. */
export const authenticate = (data: Parameters, query?: Parameters): Promise<string> =>
  askForForm({ servlet: signInAddress('AuthenticateServlet', query), parameters: data, method: 'POST' });

export const authenticateDevice = async (data: Parameters, active?: boolean): Promise<string> =>
  authenticate(await withDevice(data, active));

/** User id and digest of the password, as the server expects them. */
export const credentials = (): Parameters => ({
  USER: account.userId,
  PASSWORD: VeltoConstants.currentPassword,
  isSHA256Appld: 'true',
});

export const signInData = (): Promise<Parameters> => withDevice({ ...credentials(), action: 'MVLOGIN' });
export const requestServer = async (): Promise<string> => authenticate(await signInData());

/** Path of the request that ends the session. The server knows the session by the page's cookie. */
export const logoutPath = 'InstanceRemoveServlet?ACTION=LOGOUT';

/**
 * Reads the answer to a change. Throws if the server refuses it. Returns the sentence with which the server has
 * answered, for the user; the empty text if the answer is a single word, such as "Success".
 */
export function readConfirmation(answer: string): string {
  const words = expectNoRefusal(answer);
  return words.includes(' ') ? words : '';
}

/** Parameters that tell the server for which site the user works. */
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

/** Returns the answer; a default value if the server has answered with an error. Other failures are thrown. */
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
