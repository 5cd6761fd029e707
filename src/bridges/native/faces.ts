import { messageOf, plainAlert } from '../../base/index.ts';
import { callBridge, NativeFailure, type Callback } from './bridge.ts';
import { callKeyValues } from './key-values.ts';

/** A function by which pages call a service of the shell. */
type ServiceFunction = (...values: unknown[]) => void;

function call(success: unknown, error: unknown, service: string, action: string, args?: unknown): void {
  callBridge((success ?? null) as Callback, (error ?? null) as Callback, service, action, args);
}

/** Whether both callbacks are functions; only the error callback may be missing. If not, the console says so. */
function areCallbacks(success: unknown, error: unknown, service: string, action: string): boolean {
  const name = action === 'getGPSStatus' ? action : `${service}.${action}`;
  const isErrorValid = typeof (error ?? (() => {})) === 'function';
  if (!isErrorValid) console.log(`${name} failure: failure parameter not a function`);
  else if (typeof success !== 'function') console.log(`${name} failure: success callback parameter must be a function`);
  return isErrorValid && typeof success === 'function';
}

/** Calls a service only if its callbacks are functions. */
function callChecked(success: unknown, error: unknown, service: string, action: string, args: unknown): void {
  if (areCallbacks(success, error, service, action)) call(success, error ?? (() => {}), service, action, args);
}

/** Like `callChecked`, but every answer reaches the success callback, also a failure. */
function callForAnyAnswer(success: unknown, error: unknown, service: string, action: string, args: unknown): void {
  if (areCallbacks(success, error, service, action)) call(success, success, service, action, args);
}

/** Calls a service for a file. The parameter `params` may be left out; then there is no error callback either. */
const callForFile =
  (service: string, action: string): ServiceFunction =>
  (fileUrl, params, success, error) =>
    error
      ? call(success, error, service, action, [fileUrl, params])
      : call(params, null, service, action, [fileUrl, null]);

/** Returns a face with a function `open`, which takes both callbacks in one object, and the function of the action. */
const createOpenableFace = (service: string, action: string): Record<string, ServiceFunction> => ({
  open(callbacks) {
    const { success, error } = (callbacks ?? {}) as { success?: unknown; error?: unknown };
    call(success, error, service, 'open');
  },
  [action]: (success, error, options) => callChecked(success, error, service, action, options),
});

/** Returns a face whose functions show exceptions in a message, which begins in the same way for all of them. */
const withAlerts = (face: Record<string, ServiceFunction>): Record<string, ServiceFunction> =>
  Object.fromEntries(
    Object.entries(face).map(([name, run]) => [
      name,
      (...values) => {
        try {
          run(...values);
        } catch (error) {
          plainAlert(` Exception :: pushToken : getToken  [${messageOf(error)}]`);
        }
      },
    ]),
  );

/** Reads a shortcut, which pages send as JSON. */
function parseShortcut(shortcut: unknown): unknown {
  if (typeof shortcut !== 'string') return shortcut;
  try {
    return JSON.parse(shortcut);
  } catch (error) {
    console.log('Exception:', error);
    return shortcut;
  }
}

/**
 * The "faces" of the shell's services: objects in the window's `plugins` table, whose functions pages call. All names,
 * and the order of the parameters, are the shell's own.
 */
const faces: Record<string, Record<string, ServiceFunction>> = {
  pdfViewer: {
    showPdf: (url) => call(null, null, 'PdfViewer', 'showPdf', url),
  },
  unzipper: {
    extractZip: (zipName) => call(null, null, 'UnzipPlugin', 'readContents', [zipName]),
  },
  showstatusbar: {
    hideStatusBar: (status) => call(null, null, 'showhideStatusBarplugin', 'setStatusbarHidden', [status]),
  },
  pushToken: withAlerts({
    getToken: (success, error, options) => call(success, error, 'PushToken', 'getToken', options),
    unregister: (success, error) => callChecked(success, error, 'PushToken', 'unregister', []),
    setApplicationIconBadgeNumber: (success, badge) =>
      callForAnyAnswer(success, null, 'PushToken', 'setApplicationIconBadgeNumber', [{ badge }]),
    getAppId: (success, error, options) => call(success, error, 'PushToken', 'getAppId', options),
  }),
  fileExistsCheck: {
    isFileExists: callForFile('FileExistsCheck', 'isFileExists'),
    dateCheck: (fileUrl, date, success, error) => call(success, error, 'FileExistsCheck', 'dateCheck', [fileUrl, date]),
    fileDelete: callForFile('FileExistsCheck', 'fileDelete'),
  },
  downloader: {
    downloadFile: callForFile('Downloader', 'downloadFile'),
  },
  gpstracking: {
    enableGeoFencing: (success, error, options) =>
      callChecked(success, error, 'GpsTracking', 'enableGeoFencing', options),
    getGeoFenceRecords: (success, error, option) =>
      callChecked(success, error, 'GpsTracking', 'getGeoFenceRecords', option),
    getGPSStatus: (success, error, option) => callChecked(success, error, 'GpsTracking', 'getGPSStatus', option),
    removeGeoFenceRecord: (success, error, option) =>
      callForAnyAnswer(success, error, 'GpsTracking', 'removeGeoFenceRecord', option),
    getCurrentLatLong: (success, error, option) =>
      callForAnyAnswer(success, error, 'GpsTracking', 'getCurrentLatLong', option),
    showSettingsAlert: (option, success) => call(success, success, 'GpsTracking', 'showSettingsAlert', option),
    setGPSEnforcedVal: (option) => call(null, null, 'GpsTracking', 'setGPSEnforcedVal', option),
    showGPSSettings: (option, success, error) => call(success, error, 'GpsTracking', 'showGPSSettings', option),
  },
  MultipleFileSelector: {
    type: (success, error, type) => call(success, error, 'ChooseFiles', 'select', type),
  },
  checkAdvertise: {
    getAdvertisingDetails: (success, error) => call(success, error, 'AdvertiseDetails', 'getAdvertisingDetails'),
    updateToggleValue: (success, error, toggleValue) =>
      call(success, error, 'AdvertiseDetails', 'updateToggleValue', [toggleValue]),
  },
  privateInfo: {
    getPrivateInfo: (success, error) => call(success, error, 'PrivateInfo', 'getPrivateInfo'),
  },
  touchid: {
    authenticate: (success, error, params) => call(success, error, 'TouchID', 'authenticate', [params]),
    checkSupport: (success, error) => call(success, error, 'TouchID', 'availability', [{}]),
  },
  loginRedirect: {
    appResumeRedirect: (success, error) => call(success, error, 'LoginRedirect', 'appResumeRedirect', ['']),
  },
  WatchPlugin: {
    isWatchConnected: (success, error) =>
      call(success, error, 'WatchConnectivity', 'cordovaGetFileContents', ['hello']),
    shareCredentialForWatch: (data) =>
      call(null, null, 'WatchConnectivity', 'cordovaGetFileContentsWithattachemnts', data),
  },
  logReader: {
    readFile: (fileName, success) => call(success, null, 'ManageAttachementsLog', 'getLog', [fileName]),
    getAllLogs: (fileName, success) => call(success, null, 'ManageAttachementsLog', 'getAllLogs', [fileName]),
  },
  btleConnection: {
    connect: (success, error, data) => call(success, error, 'VideoPlayer', 'connect', data),
    disconnect: (success, error, data) => call(success, error, 'VideoPlayer', 'disconnect', [data]),
  },
  syncgeofence: {
    syncgeofence: (action, geodata, success, error) =>
      call(success, error, 'SyncGeofence', String(action), action === 'deletegeofence' ? [geodata] : geodata),
  },
  appExit: {
    openView: (args, success, error) => call(success, error, 'ExitApp', 'openView', args),
  },
  appBandwith: {
    checkBandwidth: (success, error) => call(success, error, 'AppNetworkBandwidth', 'checkBandwidth'),
    setNetworkOptionVal: (data) => call(null, null, 'AppNetworkBandwidth', 'setNetworkOptionVal', data),
  },
  deviceImei: {
    getDeviceIMEI: (success, error) => call(success, error, 'DeviceDetails', 'getDeviceIMEI'),
  },
  indexData: {
    getIndexData: (success, error, data) => call(success, error, 'IndexData', 'getIndexData', data),
  },
  silentNotificationSync: {
    getSilentData: (success, error, options) =>
      callChecked(success, error, 'SilentNotificationSync', 'getSilentData', options),
    removeSilentData: (success, error, option) =>
      callForAnyAnswer(success, error, 'SilentNotificationSync', 'removeSilentData', option),
  },
  AIObjectCamera: createOpenableFace('AIObjectCamera', 'captureImage'),
  imageViewer: {
    showImage: (url, success, error) => call(success, error, 'ImageViewer', 'showImage', url),
  },
  SyncShortcuts: {
    syncFavourite: (shortcut, success, error) =>
      call(success, error, 'SyncShortcuts', 'syncFavourite', [parseShortcut(shortcut)]),
    removeFavourite: (shortcutName, success, error) =>
      call(success, error, 'SyncShortcuts', 'removeFavourite', [shortcutName]),
    isExistfavorite: (shortcutName, success, error) =>
      call(success, error, 'SyncShortcuts', 'isExistfavorite', [shortcutName]),
  },
  TesselSenseCamera: createOpenableFace('TesselSenseCamera', 'openTesselSenseCamera'),
  StoragePermission: createOpenableFace('StoragePermission', 'openStoragePermission'),
  MapDirection: {
    open: (latlng, success, error) => call(success, error, 'MapDirection', 'open', latlng),
  },
  openARObject: {
    open: (success, error, options) => call(success, error, 'OpenARObject', 'open', options),
  },
  safe: {
    encrypt: (path, password, success, error) => path && call(success, error, 'Safe', 'encrypt', [path, password]),
    decrypt: (path, password, success, error) => path && call(success, error, 'Safe', 'decrypt', [path, password]),
  },
  userdetails: {
    getNumber: (success, error) => call(success, error, 'UserDetails', 'number', ['data']),
    getEmail: (success, error) => call(success, error, 'UserDetails', 'email', ['data']),
  },
  PresentationPlayer: {
    play: (data, success, error) => call(success, error, 'PresentationPlayer', 'play', [data]),
    getIndexData: (data, success, error) => call(success, error, 'PresentationPlayer', 'getIndexData', [data]),
  },
  // A shell may have a face of its own for this service.
  SQLitePlugin: Object.fromEntries(
    ['openDatabase', 'insertItem', 'deleteItem', 'selectItem', 'selectALL'].map((action): [string, ServiceFunction] => [
      action,
      (success, error, args) =>
        void callKeyValues(action, args as string[]).then(success as Callback, (reason) =>
          (error as Callback)?.(reason instanceof NativeFailure ? reason.reason : reason),
        ),
    ]),
  ),
  autoSync: {
    openView: (success, error) => call(success, error, 'AutoSyncWakeUp', 'startService'),
  },
  checkfirstlaunch: {
    firstlaunch: (success, error) => call(success, error, 'FirstLaunch', 'checkfirstlaunch'),
  },
};

/** Puts the faces into the window's `plugins` table. Entries that the shell has made stay. */
export function installPluginFaces(): void {
  const page = window as { plugins?: Record<string, Record<string, ServiceFunction>> };
  const plugins = (page.plugins ??= {});
  for (const [entry, face] of Object.entries(faces)) plugins[entry] ??= { ...face };
}
