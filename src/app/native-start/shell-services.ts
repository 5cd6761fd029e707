import {
  checkNull,
  debugLog,
  messageOf,
  nullToEmpty,
  VeltoConstants,
  VeltoGlobal,
  writeLog,
} from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import type { NativeHandOver } from '../../contract/index.ts';
import { lastSignIn } from '../../storage/index.ts';
import { switchTheme } from '../../styles/index.ts';
import { deviceClassOf, setDeviceDetails } from '../device.ts';

/** Stores the details of the device and applies the theme that the native shell asks for. */
export async function applyDeviceDetails(themeName: string, color?: string): Promise<void> {
  const { platform, version } = await nativeShell.deviceInfo().catch((error) => {
    debugLog(`Exception in setDeviceDetails: ${messageOf(error)}`);
    return { platform: '', version: '' };
  });
  debugLog(`[setDeviceDetails] platform: [${platform}] version: [${version}]`);
  const deviceClass = deviceClassOf(navigator, true);
  setDeviceDetails(deviceClass.startsWith('iP') ? 'iOS' : platform, deviceClass, version);
  await switchTheme(themeName, deviceClass, color);
}

async function openExitView(...user: [isSignedIn: boolean, userId: string | null, hostUrl: string]): Promise<void> {
  try {
    const answer = await nativeShell.exec('ExitApp', 'openView', user);
    writeLog(`In exportNativeisAuthenticateMethod result${answer}`);
  } catch (error) {
    writeLog(`In exportNativeisAuthenticateMethod error::[ ${messageOf(error)} ]`);
  }
}

/**
 * Opens the shell's exit view for the signed-in user, or for the last one if nobody has signed in. The shell, too,
 * calls the function by this name.
 */
export function checkIfAuthenticated(): Promise<void> {
  const userId = VeltoConstants.userId || lastSignIn.userName.text || null;
  const hostUrl = VeltoConstants.hostUrl || VeltoConstants.loginHostUrl;
  return openExitView(VeltoGlobal.getInstance().isSignedIn(), userId, hostUrl);
}

/** Opens the shell's exit view without a user, which closes the app. */
export const exitAppWithFeedback = (): Promise<void> => openExitView(false, '', '');

const isAndroid = () => navigator.userAgent.includes('Android');

/** Whether a native shell hosts the page. On Android, `ISNATIVE` has the opposite meaning. */
export function getNativeMode(): boolean {
  const { NATIVE } = window as { NATIVE?: NativeHandOver };
  if (!NATIVE) return false;
  return isAndroid() ? !NATIVE.ISNATIVE : NATIVE.ISNATIVE === true;
}

export const getDevicePlatform = (): string => (isAndroid() ? 'Android' : 'iOS');

/**
 * Returns a member of each of the shell's details of the installed app. The details are a list, or `{"DETAILS": […]}`.
 */
function readAppDetails(json: string, member: string): unknown[] {
  if (!json) return [];
  const appDetails = JSON.parse(json) as { DETAILS: object[] } | object[];
  const details = Array.isArray(appDetails) ? appDetails : appDetails.DETAILS;
  return details.filter((detail) => member in detail).map((detail) => (detail as Record<string, unknown>)[member]);
}

export function readApplicationId(json: string): void {
  for (const id of readAppDetails(json, 'app_id'))
    VeltoConstants.applicationId = checkNull(id) || VeltoConstants.applicationId;
}

/** Stores the hash by which the server marks text messages for this app. */
export function readApplicationHash(json: string): void {
  for (const hash of readAppDetails(json, 'app_hash')) {
    VeltoConstants.applicationHashCode = nullToEmpty(hash);
    debugLog(`VeltoRIA APPLICATION_HASH_CODE set as [${VeltoConstants.applicationHashCode}]`);
  }
}
