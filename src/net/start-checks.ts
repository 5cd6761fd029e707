import {
  debugLog,
  equalsIgnoreCase,
  messageOf,
  VeltoConstants,
  VeltoGlobal,
  writeLog,
  writeTraceLog,
} from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import { VeltoStorage } from '../storage/index.ts';

const probeTimeout = 180_000;

/** The page's view of its network: "online:WiFi connection", for instance. */
export function checkConnection(): string {
  const names: Record<string, string> = {
    unknown: 'Unknown connection',
    ethernet: 'Ethernet connection',
    wifi: 'WiFi connection',
    '2g': 'Cell 2G connection',
    '3g': 'Cell 3G connection',
    '4g': 'Cell 4G connection',
    cellular: 'Cell generic connection',
    none: 'No network connection',
  };
  return `${navigator.onLine ? 'online' : 'offline'}:${names[nativeShell.connectionType()] ?? names.unknown}`;
}

/** Asks an address of the server, past the request road. Rejects when nothing comes back. */
export async function checkNativeInternetStatus(url: string): Promise<string> {
  writeLog(`in native js checkNativeInternetStatus serverUrl [${url}]`);
  const response = await fetch(url, { signal: AbortSignal.timeout(probeTimeout), credentials: 'include' });
  if (response.status !== 200) throw new Error(`The server answered with status ${response.status}`);
  const answer = await response.text();
  writeLog(answer);
  return answer;
}

/** The first look at the server after the start. It never holds a sign-in up; a failure only stands in the log. */
export function checkIsNetworkActiveFirst(hostUrl: string): void {
  const state = VeltoGlobal.getInstance();
  writeTraceLog(`Inside VeltoGlobal checkIsNetworkActiveFirst [${state.networkProbed}]`);
  if (state.networkProbed) return;
  state.networkProbed = true;
  if (state.isHostedMode()) return;
  const [status, network] = checkConnection().split(':');
  if (status !== 'online' || network === 'Unknown connection' || network === 'No network connection') return;
  // An address that is none fails here, before any credentials leave.
  const { href } = new URL(`${hostUrl}/tarvex/WelcomeMsgServlet?action=WELCOMEMSG`);
  checkNativeInternetStatus(href).catch((error) => writeTraceLog(`No answer from the server: ${messageOf(error)}`));
}

/** Where the position is required, the device shows its location settings; its answer comes back. */
export async function checkGpsShowSetting(): Promise<unknown> {
  const state = VeltoGlobal.getInstance();
  const option = VeltoConstants.GEO_POS_OPTION;
  writeTraceLog(`In VeltoGlobal checkGpsShowSetting GPS_ENFORCED [${option}]`);
  const required = option === '2' || option === '3';
  if (!equalsIgnoreCase(state.callerInterface, 'MOBILE') || state.isHostedMode() || !required) return true;
  debugLog('In VeltoGlobal befor calling showGPSSettings');
  return nativeShell.exec('GpsTracking', 'showGPSSettings', [option]);
}

/** Whether the server of a connection has a new build, so that cached answers must go. */
export function checkBuildVersion(build: string, connectionPrefix: string): boolean {
  const stored = (VeltoStorage.getItemSync(`${connectionPrefix}BUILD_NO`) ?? '').trim();
  debugLog(`buildVersion [${build}] storedBuildVersion [${stored}]`);
  const deleteCache = build !== '' && stored !== '' && !equalsIgnoreCase(build, stored);
  debugLog(` in checkBuildVersion deleteCacheReqd [${deleteCache}]`);
  return deleteCache;
}
