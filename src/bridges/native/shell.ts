import { checkNull, equalsIgnoreCase, getValueByTagName, messageOf, parseXml, VeltoGlobal } from '../../base/index.ts';
import { awaitServices, exec, execInTime, hasNativeShell, NativeFailure } from './bridge.ts';
import { hasFilePlugin, pluginFiles } from './plugin-files.ts';
import { networkType } from './stand-in/device.ts';

export interface Position {
  latitude: number;
  longitude: number;
  /** In metres above the sea, as the device writes it; empty when unknown. */
  altitude?: string;
  place: string;
  accuracy: string;
}

export interface DeviceInfo {
  /** "Android", "iOS" or "browser". */
  platform: string;
  version: string;
  uuid: string;
  model: string;
}

export interface DeviceFileInfo {
  name: string;
  /** In bytes. */
  size: number;
  /** Empty where the device does not know it. */
  type: string;
  /** Milliseconds since 1970. */
  lastModified: number;
}

/**
 * Files in the app's own folder on the device. Paths are relative to that folder, with names as they are: "%" is a
 * letter like others. Cameras and pickers return addresses ("file:///…"), which name files anywhere on the device and
 * are encoded. A folder exists as long as it holds files.
 */
export interface DeviceFiles {
  /** Returns the address of the app's folder, with a slash at its end. */
  folder(): Promise<string>;
  read(path: string): Promise<Blob | null>;
  info(path: string): Promise<DeviceFileInfo | null>;
  /** Resolves when the file has moved. */
  move(from: string, to: string): Promise<void>;
  copy(from: string, to: string): Promise<void>;
  write(path: string, content: Blob | string): Promise<void>;
  remove(path: string): Promise<void>;
  /** Removes a folder and everything in it. */
  removeFolder(path: string): Promise<void>;
  /** Paths of all files below a folder. */
  list(folder: string): Promise<string[]>;
}

/** One method for each device service that the app itself asks. */
export interface NativeShell {
  exec<T = unknown>(service: string, action: string, args?: unknown[]): Promise<T>;
  deviceInfo(): Promise<DeviceInfo>;
  appName(): Promise<string>;
  appVersion(): Promise<string>;
  /** "wifi", "ethernet", "2g", "3g", "4g", "cellular", "none" or "unknown". */
  networkType(): string;
  /** A text that holds "POOR" when the network is too weak to work on. Hosted pages always get "Good". */
  checkBandwidth(): Promise<string>;
  isLocationOn(): Promise<boolean>;
  /** Rejects with a NativeFailure whose reason is 0 unknown, 1 denied, 2 unavailable or 3 timed out. */
  position(): Promise<Position>;
  /** The platform's secure credential store. */
  readSecret(name: string): Promise<string | null>;
  writeSecret(name: string, value: string | null): Promise<void>;
  /** Whether the device can recognise its owner by a fingerprint. */
  hasFingerprint(): Promise<boolean>;
  /** Shows the shell's own prompt. Returns "true", "ShowPassword", "UsePin", "cancel" or the text of a failure. */
  askFingerprint(title: string): Promise<string>;
  /** Tells the shell that the session has ended. For shells that sign their users in themselves. */
  sessionEnded(): Promise<void>;
  files: DeviceFiles;
}

/** Asks the shell's own service, which also knows the name of the place. */
async function askLocationService(): Promise<Position> {
  const answer = checkNull(await execInTime('GpsTracking', 'getCurrentLatLong', []));
  if (!answer.includes('<LATITUDE>')) throw new NativeFailure('GpsTracking', 'getCurrentLatLong', Number(answer) || 0);
  const xml = parseXml(answer);
  const latitude = Number(getValueByTagName(xml, 'LATITUDE'));
  const longitude = Number(getValueByTagName(xml, 'LONGITUDE'));
  // A device that has not found its place yet answers with zeros.
  if (!latitude && !longitude) throw new NativeFailure('GpsTracking', 'getCurrentLatLong', 2);
  return {
    latitude,
    longitude,
    altitude: getValueByTagName(xml, 'ALTITUDE').trim(),
    place: getValueByTagName(xml, 'CURRENT_ADDRESS').trim(),
    accuracy: getValueByTagName(xml, 'ACCURACY').trim(),
  };
}

/** Longest time, in milliseconds, that the web view may take to find the position. */
const webViewPatience = 10_000;
const [unavailable, timedOut] = [2, 3];

/** Asks the web view for the position. Its failure code tells the user why there is none. */
function askWebView(): Promise<Position> {
  return new Promise((resolve, reject) => {
    const fail = (code: number) => reject(new NativeFailure('geolocation', 'getCurrentPosition', code));
    if (!navigator.geolocation) return fail(unavailable);
    // The web view's own limit does not count the time in which it asks for the permission.
    const timer = setTimeout(() => fail(timedOut), webViewPatience);
    navigator.geolocation.getCurrentPosition(
      ({ coords: { latitude, longitude, altitude, accuracy } }) => {
        clearTimeout(timer);
        resolve({ latitude, longitude, altitude: String(altitude ?? ''), place: '', accuracy: String(accuracy) });
      },
      ({ code }) => {
        clearTimeout(timer);
        fail(code);
      },
      { timeout: webViewPatience, maximumAge: 60_000 },
    );
  });
}

/** Files of a shell that offers them by a service of its own, and those of a browser. */
const serviceFiles: DeviceFiles = {
  folder: () => execInTime<string>('DeviceFiles', 'folder'),
  async read(path) {
    const content = await exec<ArrayBuffer | null>('DeviceFiles', 'read', [path]);
    return content && new Blob([content]);
  },
  info: (path) => exec<DeviceFileInfo | null>('DeviceFiles', 'info', [path]),
  async move(from, to) {
    await exec('DeviceFiles', 'move', [from, to]);
  },
  async copy(from, to) {
    await exec('DeviceFiles', 'copy', [from, to]);
  },
  async write(path, content) {
    await exec('DeviceFiles', 'write', [path, await new Blob([content]).arrayBuffer()]);
  },
  async remove(path) {
    await exec('DeviceFiles', 'remove', [path]);
  },
  async removeFolder(path) {
    await exec('DeviceFiles', 'removeFolder', [path]);
  },
  list: (folder) => exec<string[]>('DeviceFiles', 'list', [folder]),
};

/** Most shells have the published file plugin. */
async function chooseFiles(): Promise<DeviceFiles> {
  await awaitServices();
  return hasNativeShell() && hasFilePlugin() ? pluginFiles : serviceFiles;
}

export const isPoor = (bandwidth: string): boolean => bandwidth.includes('POOR');

export const nativeShell: NativeShell = {
  exec,
  deviceInfo: () => execInTime<DeviceInfo>('Device', 'getDeviceInfo'),
  appName: async () => checkNull(await execInTime('AppVersion', 'getAppName')),
  appVersion: async () => checkNull(await execInTime('AppVersion', 'getVersionNumber')),
  networkType,
  checkBandwidth: async () =>
    VeltoGlobal.getInstance().isHostedMode()
      ? 'Good'
      : checkNull(await execInTime('AppNetworkBandwidth', 'checkBandwidth')),
  isLocationOn: async () => equalsIgnoreCase(await execInTime('GpsTracking', 'getGPSStatus', []), 'true'),

  position: () =>
    askLocationService().catch((error) => {
      // In a browser, the service asks the web view itself.
      if (hasNativeShell()) return askWebView();
      throw error;
    }),

  readSecret: (name) => execInTime<string | null>('SecureStore', 'read', [name]),
  async writeSecret(name, value) {
    await execInTime('SecureStore', 'write', [name, value]);
  },
  hasFingerprint: async () => checkNull(await execInTime('TouchID', 'availability', [{}]).catch(messageOf)) === 'true',
  askFingerprint: async (title) => checkNull(await exec('TouchID', 'authenticate', [title]).catch(messageOf)),
  sessionEnded: () => exec('NativeSession', 'sessionEnded'),

  files: {
    folder: async () => (await chooseFiles()).folder(),
    read: async (path) => (await chooseFiles()).read(path),
    info: async (path) => (await chooseFiles()).info(path),
    move: async (from, to) => (await chooseFiles()).move(from, to),
    copy: async (from, to) => (await chooseFiles()).copy(from, to),
    write: async (path, content) => (await chooseFiles()).write(path, content),
    remove: async (path) => (await chooseFiles()).remove(path),
    removeFolder: async (path) => (await chooseFiles()).removeFolder(path),
    list: async (path) => (await chooseFiles()).list(path),
  },
};
