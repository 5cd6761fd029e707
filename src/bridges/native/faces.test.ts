import { beforeEach, expect, test, vi } from 'vitest';
import { cameraFunctions, galleryAddress, installPluginFaces, nativeShell } from './index.ts';

const exec = vi.fn();
const page = window as unknown as {
  cordova?: unknown;
  plugins?: Record<string, Record<string, (...args: unknown[]) => void>>;
};

beforeEach(() => {
  exec.mockReset();
  page.cordova = { exec };
  delete page.plugins;
});

const s = () => {};
const e = () => {};

test.each([
  ['fileExistsCheck', 'isFileExists', ['u', s], [s, null, 'FileExistsCheck', 'isFileExists', ['u', null]]],
  ['fileExistsCheck', 'dateCheck', ['u', 'd', s, e], [s, e, 'FileExistsCheck', 'dateCheck', ['u', 'd']]],
  ['AIObjectCamera', 'open', [{ success: s }], [s, null, 'AIObjectCamera', 'open', []]],
  ['gpstracking', 'getCurrentLatLong', [s, e, ['1']], [s, s, 'GpsTracking', 'getCurrentLatLong', ['1']]],
  ['syncgeofence', 'syncgeofence', ['deletegeofence', 'x', s, e], [s, e, 'SyncGeofence', 'deletegeofence', ['x']]],
  ['syncgeofence', 'syncgeofence', ['add', ['x'], s, e], [s, e, 'SyncGeofence', 'add', ['x']]],
  ['SyncShortcuts', 'syncFavourite', ['{"a":1}', s, e], [s, e, 'SyncShortcuts', 'syncFavourite', [{ a: 1 }]]],
  ['SyncShortcuts', 'syncFavourite', ['no json', s, e], [s, e, 'SyncShortcuts', 'syncFavourite', ['no json']]],
  [
    'pushToken',
    'setApplicationIconBadgeNumber',
    [s, 3],
    [s, s, 'PushToken', 'setApplicationIconBadgeNumber', [{ badge: 3 }]],
  ],
  ['touchid', 'checkSupport', [s, e], [s, e, 'TouchID', 'availability', [{}]]],
  ['btleConnection', 'disconnect', [s, e, 'd'], [s, e, 'VideoPlayer', 'disconnect', ['d']]],
  ['safe', 'encrypt', ['', 'secret', s, e], undefined],
])('%s.%s', (entry, operation, args, sent) => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  installPluginFaces();
  page.plugins![entry]![operation]!(...args);
  if (sent) expect(exec.mock.calls).toEqual([sent]);
  else expect(exec).not.toHaveBeenCalled();
});

test('a callback that is no function stops the call, and an entry that is taken stays', () => {
  const mine = { type: vi.fn() };
  page.plugins = { MultipleFileSelector: mine };
  const log = vi.spyOn(console, 'log').mockImplementation(() => {});
  installPluginFaces();
  expect(page.plugins.MultipleFileSelector).toBe(mine);
  page.plugins.AIObjectCamera!.captureImage!(s, 'no');
  expect(log).toHaveBeenCalledWith('AIObjectCamera.captureImage failure: failure parameter not a function');
  page.plugins.gpstracking!.getGPSStatus!(null, e);
  expect(log).toHaveBeenCalledWith('getGPSStatus failure: success callback parameter must be a function');
  expect(exec).not.toHaveBeenCalled();
});

test('a picture from the gallery is reported under its own address', () => {
  expect(galleryAddress('content://com.android.providers.media.documents/document/image%3A42')).toBe(
    'content://media/external/images/media/42',
  );
  const success = vi.fn();
  exec.mockImplementation((done: (value: unknown) => void, _fail, service) =>
    done(service === 'Camera' ? 'file:///a.jpg' : {}),
  );
  cameraFunctions.getPhoto(success, e);
  expect(exec).toHaveBeenCalledTimes(1);
  document.dispatchEvent(new Event('deviceready'));
  return vi.waitFor(() => expect(success).toHaveBeenCalledWith('file:///a.jpg'));
});

test.each([
  [
    'the web view has found it',
    (done: PositionCallback) => done({ coords: { latitude: 52.5, longitude: 13.4, accuracy: 8 } } as never),
    { latitude: 52.5, longitude: 13.4, accuracy: '8' },
  ],
  [
    'the web view may not tell it',
    (_: unknown, fail: (error: { code: number }) => void) => fail({ code: 1 }),
    { reason: 1 },
  ],
])('a location service that knows no position yet: %s', async (_, locate, outcome) => {
  vi.spyOn(navigator.geolocation, 'getCurrentPosition').mockImplementation(locate as never);
  exec.mockImplementation((done: (value: string) => void) =>
    done('<GEO><LATITUDE>0.0</LATITUDE><LONGITUDE>0.0</LONGITUDE><ACCURACY></ACCURACY></GEO>'),
  );
  const position = nativeShell.position();
  document.dispatchEvent(new Event('deviceready'));
  expect(await position.catch((error: unknown) => error)).toMatchObject(outcome);
});

test('a service that the shell lacks, and that never answers, holds nothing up', async () => {
  vi.useFakeTimers();
  const version = nativeShell.appVersion().then(
    () => 'answered',
    () => 'failed',
  );
  document.dispatchEvent(new Event('deviceready'));
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  expect(await version).toBe('failed');
});

test('an ordinary browser has files, secrets and a network', async () => {
  delete page.cordova;
  await nativeShell.files.write('scopeData/u1/a.json', '{}');
  await nativeShell.files.write('scopeData/u12/a.json', 'other');
  await nativeShell.files.removeFolder('scopeData/u1');
  expect(await nativeShell.files.read('scopeData/u1/a.json')).toBeNull();
  expect(await (await nativeShell.files.read('scopeData/u12/a.json'))?.text()).toBe('other');
  await nativeShell.writeSecret('k', 'v');
  expect(await nativeShell.readSecret('k')).toBe('v');
  expect(await nativeShell.checkBandwidth()).toBe('Good');
});
