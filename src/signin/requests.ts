import {
  buildQueryString,
  checkNull,
  debugLog,
  getDeviceType,
  messageOf,
  VeltoConstants,
  VeltoGlobal,
} from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import { RequestStopped, textOf, VeltoRequestBuilder } from '../net/index.ts';
import { isHostedLogin, signInSession } from './session.ts';

type Parameters = Record<string, string>;

/** The empty text where the phone keeps it to itself. */
async function getIMEINumber(): Promise<string> {
  try {
    return checkNull((await nativeShell.exec<{ imei: unknown }>('DeviceDetails', 'getDeviceIMEI')).imei);
  } catch (error) {
    debugLog(`getIMEINumber: ${messageOf(error)}`);
    return '';
  }
}

/** The device presents itself with what it asks. */
async function withDevice(data: Parameters, active = true): Promise<Parameters> {
  const { uuid, platform } = await nativeShell.deviceInfo();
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
    APP_NAME: await nativeShell.appName(),
    CURRENTAPKVERSION: await nativeShell.appVersion(),
    IMEI_NO: state.imeiNumber,
  };
}

/** Asks the server that the sign-in goes to. */
export async function send(method: 'GET' | 'POST', path: string, data = ''): Promise<string> {
  const request = new VeltoRequestBuilder(method, `${VeltoConstants.loginHostUrl}/tarvex/${path}`);
  request.isRepeatable = true;
  const answer = await request.sendDataRequest(data);
  // Only these paths answer with pages.
  return path.startsWith('jsp/') && answer.status === 200 ? answer.text : textOf(answer);
}

/** What is secret travels in the body. */
export const authenticate = (data: Parameters): Promise<string> =>
  send('POST', 'AuthenticateServlet', buildQueryString(Object.entries(data)));

export const authenticateDevice = async (data: Parameters, active?: boolean): Promise<string> =>
  authenticate(await withDevice(data, active));

/** Those of the session; the password travels as its digest. */
export const credentials = (): Parameters => ({
  USER: signInSession.userId,
  PASSWORD: VeltoConstants.currentPassword,
  isSHA256Appld: 'true',
});

export const signInData = (): Promise<Parameters> => withDevice({ ...credentials(), action: 'MVLOGIN' });
export const requestServer = async (): Promise<string> => authenticate(await signInData());

/** Below /tarvex/. The session cookie says whose session ends. */
export const logoutPath = 'InstanceRemoveServlet?ACTION=LOGOUT';

export const ask = (servlet: string, parameters: Parameters): Promise<string> =>
  send('GET', `${servlet}?${buildQueryString(Object.entries(parameters))}`);

/** Where the server only reports errors, the sign-in goes on with a value that suits most users. */
export async function orElse(answer: Promise<string>, value: string): Promise<string> {
  try {
    return await answer;
  } catch (error) {
    if (error instanceof RequestStopped && error.reason === 'errors') return value;
    throw error;
  }
}

/** The administrator gets to see the device; what he says comes with the next sign-in. */
export const registerDevice = (details: string): Promise<string> =>
  send(
    'POST',
    `jsp/UpdateUserDevice.jsp?${buildQueryString([
      ['DETAIL_XML', details],
      ['USER_CODE', signInSession.userId],
      ['REMOTE_HOST', ''],
    ])}`,
  );
