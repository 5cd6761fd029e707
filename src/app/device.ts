import { equalsIgnoreCase, VeltoGlobal, type OSVersion } from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import type { DeviceClass } from '../styles/index.ts';

interface Browser {
  platform: string;
  userAgent: string;
}

/**
 * Returns the class of a device. In a native start, a Mac counts as an iPad, because iPads present themselves as Macs.
 */
export function deviceClassOf({ platform, userAgent }: Browser, nativeStart = false): DeviceClass {
  if (platform.includes('iPhone')) return 'iPhone';
  if (platform.includes('iPad') || (nativeStart && platform.includes('MacIntel'))) return 'iPad';
  if (!userAgent.includes('Android')) return 'Other';
  return userAgent.includes('Mobile') ? 'Mobile' : 'Tablet';
}

/** Returns the version as the style sheets distinguish it. Only its first digit counts. */
function osVersionOf(os: 'iOS' | 'Android', version: string): OSVersion {
  const major = version.charAt(0);
  if (os === 'iOS') return /[6-9]/.test(major) ? 'iOS6to9' : 'iOSOther';
  return /[3-6]/.test(major) ? (`Android${major}` as OSVersion) : 'AndroidOther';
}

/** Stores the system, type and version of a phone or tablet. For a computer it stores nothing. */
export function setDeviceDetails(osName: string, deviceClass: DeviceClass, version: string): void {
  const state = VeltoGlobal.getInstance();
  const os = (['iOS', 'Android'] as const).find((name) => equalsIgnoreCase(name, osName));
  if (!os) return;
  state.deviceOS = os;
  const isPhone = deviceClass === 'iPhone' || deviceClass === 'Mobile';
  if (os === 'Android' || deviceClass.startsWith('iP')) state.setDeviceType(isPhone ? 'Mobile' : 'Tablet');
  state.osVersion = osVersionOf(os, version);
}

/** Reads the details of the device that the first screen needs. */
export async function readDevice(deviceClass: DeviceClass): Promise<void> {
  const { platform, version } = await nativeShell.deviceInfo();
  setDeviceDetails(platform, deviceClass, version);
  VeltoGlobal.getInstance().localFilesFolder = await nativeShell.files.folder();
}

/**
 * Passes on that the device has a network again, or has lost it. On an iPhone, the shell's network service tells that
 * to the document only.
 */
export function followNetwork(): void {
  for (const name of ['online', 'offline'])
    document.addEventListener(name, () => {
      if (VeltoGlobal.getInstance().deviceOS === 'iOS') window.dispatchEvent(new Event(name));
    });
}

interface Battery extends EventTarget {
  /** The charge: from 0 to 1 in browsers, in percent in the shell's event. */
  level: number;
}

/** Follows the battery's charge in percent, which the server gets at the beginning and the end of a session. */
export async function followBattery(): Promise<void> {
  const storeCharge = (percent: number) => (VeltoGlobal.getInstance().batteryStatus = String(Math.round(percent)));
  // The web view of an iPhone does not know the battery. The shell sends this event there.
  window.addEventListener('batterystatus', (event) => storeCharge((event as Event & Battery).level));
  const battery = await (navigator as { getBattery?(): Promise<Battery> }).getBattery?.();
  if (!battery) return;
  storeCharge(battery.level * 100);
  battery.addEventListener('levelchange', () => storeCharge(battery.level * 100));
}
