import { messageOf, plainAlert } from '../../base/index.ts';
import { callBridge, type Callback } from './bridge.ts';

/**
 * Faces of the shell's services, as pages find them in the window's `plugins` table. Names are the shell's own.
 *
 * An operation tells its parameters in order; among them `s` and `e` are the callbacks and `members` an object that
 * holds both. `list` is what goes over the bridge: a parameter's own value, a list of parameters, or fixed values.
 */
interface Operation {
  parameters: string[];
  service: string;
  action: string;
  list?: string | string[] | { fixed: unknown[] };
  /** Callbacks that are no functions stop the call with a line in the console. */
  validated?: boolean;
  /** Every answer reaches the success callback. */
  always?: boolean;
  /** May be called without its second parameter. */
  short?: boolean;
  /** Changes the values before they go. */
  prepare?: (values: Record<string, unknown>) => { list?: unknown; action?: string } | null;
}

type Extras = Pick<Operation, 'validated' | 'always' | 'short' | 'prepare'>;
const empty = { fixed: [] };

const on =
  (service: string) =>
  (action: string, parameters: string, list?: Operation['list'], extras: Extras = {}): Operation => ({
    service,
    action,
    parameters: parameters.split(' ').filter(Boolean),
    list,
    ...extras,
  });

const validated = { validated: true };
const short = { short: true };

function camera(service: string, action: string): Record<string, Operation> {
  return {
    open: on(service)('open', 'members', empty),
    [action]: on(service)(action, 's e options', 'options', validated),
  };
}

function parsedShortcut({ shortcut }: Record<string, unknown>) {
  if (typeof shortcut !== 'string') return {};
  try {
    return { list: [JSON.parse(shortcut)] };
  } catch (error) {
    console.log('Exception:', error);
    return {};
  }
}

const withPath = ({ path }: Record<string, unknown>) => (path ? {} : null);

const files = on('FileExistsCheck');
const player = on('PresentationPlayer');
const shortcuts = on('SyncShortcuts');
const advertising = on('AdvertiseDetails');
const bandwidth = on('AppNetworkBandwidth');
const bluetooth = on('VideoPlayer');
const attachmentLog = on('ManageAttachementsLog');
const gps = on('GpsTracking');
const push = on('PushToken');
const safe = on('Safe');
const silent = on('SilentNotificationSync');
const sqlite = on('SQLitePlugin');
const touch = on('TouchID');
const user = on('UserDetails');
const watch = on('WatchConnectivity');

/** Entry in `plugins`, the face's class name, its operations. An entry that is taken stays as it is. */
const faces: [entry: string, face: string, operations: Record<string, Operation>][] = [
  ['pdfViewer', 'PdfViewer', { showPdf: on('PdfViewer')('showPdf', 'url', 'url') }],
  ['unzipper', 'Unzipper', { extractZip: on('UnzipPlugin')('readContents', 'zipName', ['zipName']) }],
  [
    'showstatusbar',
    'ShowStatusBar',
    { hideStatusBar: on('showhideStatusBarplugin')('setStatusbarHidden', 'status', ['status']) },
  ],
  [
    'pushToken',
    'PushToken',
    {
      getToken: push('getToken', 's e options', 'options'),
      unregister: push('unregister', 's e', empty, validated),
      setApplicationIconBadgeNumber: push('setApplicationIconBadgeNumber', 's badge', undefined, {
        ...validated,
        always: true,
        prepare: ({ badge }) => ({ list: [{ badge }] }),
      }),
      getAppId: push('getAppId', 's e options', 'options'),
    },
  ],
  [
    'fileExistsCheck',
    'FileExistsCheck',
    {
      isFileExists: files('isFileExists', 'fileUrl params s e', ['fileUrl', 'params'], short),
      dateCheck: files('dateCheck', 'fileUrl date s e', ['fileUrl', 'date']),
      fileDelete: files('fileDelete', 'fileUrl params s e', ['fileUrl', 'params'], short),
    },
  ],
  [
    'downloader',
    'Downloader',
    { downloadFile: on('Downloader')('downloadFile', 'fileUrl params s e', ['fileUrl', 'params'], short) },
  ],
  [
    'gpstracking',
    'GpsTracking',
    {
      enableGeoFencing: gps('enableGeoFencing', 's e options', 'options', validated),
      getGeoFenceRecords: gps('getGeoFenceRecords', 's e option', 'option', validated),
      getGPSStatus: gps('getGPSStatus', 's e option', 'option', validated),
      removeGeoFenceRecord: gps('removeGeoFenceRecord', 's e option', 'option', { ...validated, always: true }),
      getCurrentLatLong: gps('getCurrentLatLong', 's e option', 'option', { ...validated, always: true }),
      showSettingsAlert: gps('showSettingsAlert', 'option s e', 'option', { always: true }),
      setGPSEnforcedVal: gps('setGPSEnforcedVal', 'option', 'option'),
      showGPSSettings: gps('showGPSSettings', 'option s e', 'option'),
    },
  ],
  ['MultipleFileSelector', 'ChooseFiles', { type: on('ChooseFiles')('select', 's e type', 'type') }],
  [
    'checkAdvertise',
    'AdvertiseDetails',
    {
      getAdvertisingDetails: advertising('getAdvertisingDetails', 's e'),
      updateToggleValue: advertising('updateToggleValue', 's e toggleValue', ['toggleValue']),
    },
  ],
  ['privateInfo', 'PrivateInfo', { getPrivateInfo: on('PrivateInfo')('getPrivateInfo', 's e') }],
  [
    'touchid',
    'TouchID',
    {
      authenticate: touch('authenticate', 's e params', ['params']),
      checkSupport: touch('availability', 's e', { fixed: [{}] }),
    },
  ],
  [
    'loginRedirect',
    'LoginRedirect',
    { appResumeRedirect: on('LoginRedirect')('appResumeRedirect', 's e', { fixed: [''] }) },
  ],
  [
    'WatchPlugin',
    'WatchConnectivity',
    {
      isWatchConnected: watch('cordovaGetFileContents', 's e', { fixed: ['hello'] }),
      shareCredentialForWatch: watch('cordovaGetFileContentsWithattachemnts', 'data', 'data'),
    },
  ],
  [
    'logReader',
    'LogReader',
    {
      readFile: attachmentLog('getLog', 'fileName s', ['fileName']),
      getAllLogs: attachmentLog('getAllLogs', 'fileName s', ['fileName']),
    },
  ],
  [
    'btleConnection',
    'BLEConnection',
    {
      connect: bluetooth('connect', 's e data', 'data'),
      disconnect: bluetooth('disconnect', 's e data', ['data']),
    },
  ],
  [
    'syncgeofence',
    'SyncGeofence',
    {
      syncgeofence: on('SyncGeofence')('', 'action geodata s e', 'geodata', {
        prepare: ({ action, geodata }) => ({
          action: String(action),
          list: action === 'deletegeofence' ? [geodata] : geodata,
        }),
      }),
    },
  ],
  ['appExit', 'ExitApp', { openView: on('ExitApp')('openView', 'args s e', 'args') }],
  [
    'appBandwith',
    'AppNetworkBandwidth',
    {
      checkBandwidth: bandwidth('checkBandwidth', 's e', empty),
      setNetworkOptionVal: bandwidth('setNetworkOptionVal', 'data', 'data'),
    },
  ],
  ['deviceImei', 'DeviceDetails', { getDeviceIMEI: on('DeviceDetails')('getDeviceIMEI', 's e') }],
  ['indexData', 'IndexData', { getIndexData: on('IndexData')('getIndexData', 's e data', 'data') }],
  [
    'silentNotificationSync',
    'SilentNotificationSync',
    {
      getSilentData: silent('getSilentData', 's e options', 'options', validated),
      removeSilentData: silent('removeSilentData', 's e option', 'option', { ...validated, always: true }),
    },
  ],
  ['AIObjectCamera', 'AIObjectCamera', camera('AIObjectCamera', 'captureImage')],
  ['imageViewer', 'ImageViewer', { showImage: on('ImageViewer')('showImage', 'url s e', 'url') }],
  [
    'SyncShortcuts',
    'SyncShortcuts',
    {
      syncFavourite: shortcuts('syncFavourite', 'shortcut s e', ['shortcut'], { prepare: parsedShortcut }),
      removeFavourite: shortcuts('removeFavourite', 'shortcutName s e', ['shortcutName']),
      isExistfavorite: shortcuts('isExistfavorite', 'shortcutName s e', ['shortcutName']),
    },
  ],
  ['TesselSenseCamera', 'TesselSenseCamera', camera('TesselSenseCamera', 'openTesselSenseCamera')],
  ['StoragePermission', 'StoragePermission', camera('StoragePermission', 'openStoragePermission')],
  ['MapDirection', 'MapDirection', { open: on('MapDirection')('open', 'latlng s e', 'latlng') }],
  ['openARObject', 'openARObject', { open: on('OpenARObject')('open', 's e options', 'options') }],
  [
    'safe',
    'Safe',
    {
      encrypt: safe('encrypt', 'path password s e', ['path', 'password'], { prepare: withPath }),
      decrypt: safe('decrypt', 'path password s e', ['path', 'password'], { prepare: withPath }),
    },
  ],
  [
    'userdetails',
    'UserDetails',
    {
      getNumber: user('number', 's e', { fixed: ['data'] }),
      getEmail: user('email', 's e', { fixed: ['data'] }),
    },
  ],
  [
    'PresentationPlayer',
    'PresentationPlayer',
    {
      play: player('play', 'data s e', ['data']),
      getIndexData: player('getIndexData', 'data s e', ['data']),
    },
  ],
  // The shell brings its own face; this one serves an ordinary browser.
  [
    'SQLitePlugin',
    'SQLitePlugin',
    {
      openDatabase: sqlite('openDatabase', 's e args', 'args'),
      insertItem: sqlite('insertItem', 's e args', 'args'),
      deleteItem: sqlite('deleteItem', 's e args', 'args'),
      selectItem: sqlite('selectItem', 's e args', 'args'),
      selectALL: sqlite('selectALL', 's e args', 'args'),
    },
  ],
  ['autoSync', 'AutoSyncWakeUp', { openView: on('AutoSyncWakeUp')('startService', 's e') }],
  ['checkfirstlaunch', 'FirstLaunch', { firstlaunch: on('FirstLaunch')('checkfirstlaunch', 's e') }],
];

/** Returns the success and error callbacks of a call, or null if one of them is no function. */
function validCallbacks(
  name: string,
  { parameters }: Operation,
  success: unknown,
  error: unknown,
): [Callback, Callback] | null {
  const failure = parameters.includes('e') ? (error ?? (() => {})) : null;
  if (failure !== null && typeof failure !== 'function') {
    console.log(`${name} failure: failure parameter not a function`);
    return null;
  }
  if (typeof success !== 'function') {
    console.log(`${name} failure: success callback parameter must be a function`);
    return null;
  }
  return [success as Callback, failure as Callback];
}

function call(face: string, name: string, operation: Operation, given: unknown[]): void {
  const values = Object.fromEntries(operation.parameters.map((parameter, index) => [parameter, given[index]]));
  let [success, error] = [values.s, values.e] as [Callback, Callback];
  if (operation.parameters[0] === 'members') {
    const members = given[0] as { success?: Callback; error?: Callback } | undefined;
    [success, error] = [members?.success ?? null, members?.error ?? null];
  }
  if (operation.short && !error) {
    success = given[1] as Callback;
    values.params = null;
  }
  if (operation.validated) {
    const label = name === 'getGPSStatus' ? name : `${face}.${name}`;
    const callbacks = validCallbacks(label, operation, success, error);
    if (!callbacks) return;
    [success, error] = callbacks;
  }
  const prepared = operation.prepare ? operation.prepare(values) : {};
  if (!prepared) return;
  const { list } = operation;
  const wanted =
    typeof list === 'string' ? values[list] : Array.isArray(list) ? list.map((part) => values[part]) : list?.fixed;
  callBridge(
    success ?? null,
    (operation.always ? success : error) ?? null,
    operation.service,
    prepared.action ?? operation.action,
    'list' in prepared ? prepared.list : wanted,
  );
}

type PluginTable = Record<string, Record<string, (...args: unknown[]) => void>>;

/** Puts every face into the window's `plugins` table, where its entry is free. */
export function installPluginFaces(): void {
  const holder = window as { plugins?: PluginTable };
  const plugins = (holder.plugins ??= {});
  for (const [entry, face, operations] of faces) {
    plugins[entry] ??= Object.fromEntries(
      Object.entries(operations).map(([name, operation]) => [
        name,
        (...given: unknown[]) => {
          try {
            call(face, name, operation, given);
          } catch (error) {
            if (entry !== 'pushToken') throw error;
            plainAlert(` Exception :: pushToken : getToken  [${messageOf(error)}]`);
          }
        },
      ]),
    );
  }
}
