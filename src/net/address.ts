import {
  buildQueryString,
  checkNull,
  isTrue,
  messageOf,
  VeltoConstants,
  VeltoGlobal,
  writeLog,
} from '../base/index.ts';
import { nativeShell, type DeviceInfo } from '../bridges/index.ts';
import { followPosition } from './position.ts';

/** Returns the server's address (scheme, host and port), and gives it to the scripts of the page. */
export function getHostUrl(): string {
  const { userConnections, hostUrl, loginHostUrl } = VeltoConstants;
  // An app that stores connections has opened one of them. Other apps know only the address of the sign-in.
  const entered = (isTrue(userConnections) ? hostUrl || loginHostUrl : loginHostUrl || hostUrl) ?? '';
  // An address with a path loses the path, and becomes an https address. A slash at the end does not count as a path.
  const trimmed = entered.replace(/\/+$/, '');
  const schemeAt = trimmed.lastIndexOf('https://');
  const withoutScheme = trimmed.slice(schemeAt < 0 ? 'http://'.length : schemeAt + 'https://'.length);
  const address = withoutScheme.includes('/')
    ? `https://${withoutScheme.slice(0, withoutScheme.indexOf('/'))}`
    : trimmed;
  VeltoGlobal.getInstance().setPageHostUrl(address);
  return address;
}

export const originOf = (address: string) => new URL(address, document.baseURI).origin;

/** Whether an address belongs to the suite's server. */
export const isSuiteAddress = (address: string): boolean => originOf(address) === originOf(getHostUrl());

/** The device's id and system; both are empty where the shell's service fails. */
export async function findDevice(): Promise<Pick<DeviceInfo, 'uuid' | 'platform'>> {
  try {
    return await nativeShell.deviceInfo();
  } catch (error) {
    writeLog(`The device's id cannot be read: ${messageOf(error)}`);
    return { uuid: '', platform: '' };
  }
}

/**
 * Adds the server's host, the device's id and, if the suite wants it, the position to an address. The address of an XML
 * file stays as it is.
 */
export async function appendDeviceParams(url: string): Promise<string> {
  const address = checkNull(url);
  if (address.endsWith('.xml')) return address;
  VeltoConstants.deviceUuid ||= (await findDevice()).uuid;
  const params: [string, string][] = [['DEVICEUUID', VeltoConstants.deviceUuid]];
  if (VeltoConstants.GEO_POS_OPTION !== '0') {
    void followPosition();
    if (VeltoConstants.geoPosStatus)
      params.push(
        ['CURRENT_GEO_POS', VeltoConstants.currentGeoPos],
        ['CURRENT_GEO_POS_NAME', VeltoConstants.currentGeoPosName],
        ['GEOPOS_ACCURACY', VeltoConstants.geoPosAccuracy],
      );
  }
  const host = address.startsWith('/') ? getHostUrl() : '';
  return `${host}${address}${address.includes('?') ? '&' : '?'}${buildQueryString(params)}`;
}
