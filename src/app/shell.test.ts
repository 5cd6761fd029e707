/*
 * Checks the start-up and page helpers of the app against a real document head and the shared
 * singletons. Inputs go through the exported functions, and the results are read back from
 * `VeltoGlobal`, the window, the head or the stored device value. The two hooks below serve every
 * test here, also those written above them: they set the server address and afterwards empty the
 * head of scripts and links. What the hooks do not undo, such as the `cordova` stub, the viewport
 * tag or the fake clock, its own test has to take away.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { replacePlainAlert, VeltoConstants, VeltoGlobal } from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import { deviceValue } from '../storage/index.ts';
import { checkAppVersion } from './app-version.ts';
import { deviceClassOf, setDeviceDetails } from './device.ts';
import { retryMissingSheets } from './missing-sheets.ts';
import { exportHostUrl, pageFunctions } from './page-functions.ts';

/**
 * Differs from the tablet's text only in the word "Mobile", so the expected classes below hang on
 * that word alone.
 */
const phone = 'Mozilla/5.0 (Linux; Android 14) Mobile Safari';
const tablet = 'Mozilla/5.0 (Linux; Android 14) Safari';

test.each([
  ['iPhone', '', false, 'iPhone'],
  ['Linux armv8l', phone, false, 'Mobile'],
  ['Linux armv8l', tablet, false, 'Tablet'],
  ['MacIntel', 'Safari', false, 'Other'],
  ['MacIntel', 'Safari', true, 'iPad'],
] as const)('%s is the device class …', (platform, userAgent, nativeStart, expected) => {
  expect(deviceClassOf({ platform, userAgent }, nativeStart)).toBe(expected);
});

// Only the leading part of the version counts: 9.3 falls into "iOS6to9", while 12.4 falls into
// "iOSOther". The system name may come in small letters, and an iPad is stored as a "Tablet".
test.each([
  ['iOS', 'iPad', '9.3', 'Tablet', 'iOS6to9'],
  ['ios', 'iPhone', '12.4', 'Mobile', 'iOSOther'],
  ['Android', 'Mobile', '6.0', 'Mobile', 'Android6'],
  ['Android', 'Tablet', '14', 'Tablet', 'AndroidOther'],
] as const)('%s %s %s', (os, deviceClass, version, type, osVersion) => {
  setDeviceDetails(os, deviceClass, version);
  const state = VeltoGlobal.getInstance();
  expect([state.deviceType, state.osVersion]).toEqual([type, osVersion]);
});

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  VeltoConstants.hostUrl = 'https://suite.example';
});
// The tests share one document, so a script left behind would count as already included in the
// next test.
afterEach(() => {
  VeltoConstants.hostUrl = null;
  document.querySelectorAll('head script[src], head link').forEach((element) => element.remove());
});

/**
 * Reads the attribute and not the `src` property, because the property would turn
 * "/objects/orders.js" into a full address.
 */
const scripts = () => [...document.querySelectorAll('head script[src]')].map((script) => script.getAttribute('src'));

// The second orders.js lies in another folder and is still refused, so a repeat is recognised by
// its file name and not by its whole address. The text "undefined" is what a page script passes
// when its variable was never set.
test('only scripts of the app and its server come into the page, each once', () => {
  pageFunctions.includeScriptFile('https://elsewhere.example/x.js');
  pageFunctions.includeScriptFile('https://suite.example/a/orders.js');
  pageFunctions.includeScriptFile('https://suite.example/b/orders.js');
  pageFunctions.includeScriptFile('undefined');
  expect(scripts()).toEqual(['https://suite.example/a/orders.js']);
});

test('a script that is missing is replaced by the empty one of its folder, once', async () => {
  pageFunctions.includeScriptFile('/objects/orders.js');
  document.querySelector('head script[src="/objects/orders.js"]')!.dispatchEvent(new Event('error'));
  document.querySelector('head script[src="/objects/noScript.js"]')!.dispatchEvent(new Event('error'));
  expect(scripts()).toEqual(['/objects/orders.js', '/objects/noScript.js']);
});

test('on a phone, components and pages of the suite learn the address of the server', () => {
  exportHostUrl();
  expect('_getHostURL' in window).toBe(false);
  vi.stubGlobal('cordova', { exec: () => {} });
  VeltoConstants.userConnections = 'true';
  exportHostUrl();
  expect((window as unknown as { _getHostURL(): string })._getHostURL()).toBe('https://suite.example');
  // `unstubAllGlobals` takes back only what `stubGlobal` has set. This function was put on the
  // window by `exportHostUrl` and needs its own removal.
  Reflect.deleteProperty(window, '_getHostURL');
  VeltoConstants.userConnections = '';
  vi.unstubAllGlobals();
});

// A lower height at the same width is taken for the keyboard, so 390×500 after 390×844 keeps 844.
// A new width means a turned phone, and its height is taken as it is: 390, then 500. At the same
// width a greater height wins again, which brings back 844.
test('an Android page keeps its height under the keyboard, and takes the new one when the phone is turned', () => {
  const meta = document.createElement('meta');
  meta.name = 'viewport';
  document.head.prepend(meta);
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(phone);
  const [width, height] = [vi.spyOn(window, 'innerWidth', 'get'), vi.spyOn(window, 'innerHeight', 'get')];
  const resize = (newWidth: number, newHeight: number) => {
    width.mockReturnValue(newWidth);
    height.mockReturnValue(newHeight);
    window.dispatchEvent(new Event('resize'));
    return /height=(\d+)/.exec(meta.content)?.[1];
  };
  // The starting size has to be in place before the function is called. The calls in the array
  // then run from left to right, each judged against the size before it.
  resize(390, 844);
  pageFunctions.setViewportHeightForAndroid();
  expect([resize(390, 500), resize(844, 390), resize(390, 500), resize(390, 844)]).toEqual([
    '844',
    '390',
    '500',
    '844',
  ]);
  meta.remove();
});

test('a style sheet that did not come with its screen is asked for again', () => {
  // The clock is replaced before the error occurs, so that the second below passes at once for the
  // retry.
  vi.useFakeTimers();
  retryMissingSheets();
  const sheet = Object.assign(document.createElement('link'), { rel: 'stylesheet', crossOrigin: '', href: 'data:,' });
  document.head.append(sheet);
  sheet.dispatchEvent(new Event('error'));
  vi.advanceTimersByTime(1000);
  vi.useRealTimers();
  // The failed element is gone and exactly one link with its address remains: the new request
  // replaces the old one instead of standing beside it.
  expect([sheet.isConnected, document.head.querySelectorAll('link[href="data:,"]').length]).toEqual([false, 1]);
});

// Months of `Date` count from zero, so 10 is November; read month first, "05-11-2021" would be 11
// May. Both separators are accepted.
test('a date is read day first', () => {
  expect(pageFunctions.formatDate('05-11-2021')).toBe(new Date(2021, 10, 5).getTime());
  expect(pageFunctions.formatDate('31/12/2020')).toBe(new Date(2020, 11, 31).getTime());
});

// Going from 2-4-0 to 2.4.1 clears the files, and an equal version does not. A version without
// dots clears nothing even when it has changed, as from 7 to 8.
test.each([
  ['v2.4.1', '2-4-0', true],
  ['2.4.1', '2-4-1', false],
  ['2.4.1', '', false],
  ['8', '7', false],
])('version %s after %s clears the old files: %s', async (installed, previous, cleared) => {
  void deviceValue('apkVersion').save(previous);
  const remove = vi.spyOn(nativeShell.files, 'removeFolder').mockResolvedValue();
  await checkAppVersion(installed);
  expect(remove.mock.calls.length > 0).toBe(cleared);
  // The version is stored without its "v" and with dashes, also when nothing was cleared; the next
  // start compares against this form.
  expect(deviceValue('apkVersion').text).toBe(installed.replace('v', '').replaceAll('.', '-'));
});

// The text after the second colon of the title comes first, then the message. If that part is
// blank, the message stands alone without its "Description" label; a title that ends right at the
// colon leaves the label in place. Only the label is cut, so the colon in "10:30" survives.
test.each([
  ['Error:Save:Record locked', 'Try later', 'Record locked\nTry later'],
  ['Error:Save: ', 'Description : disk full', 'disk full'],
  ['Error:Save:', 'Description : disk full', 'Description : disk full'],
  ['', 'Description: the lorry left at 10:30', 'the lorry left at 10:30'],
  [null, undefined, ''],
])('the shell tells "%s" and "%s"', (title, message, shown) => {
  const messages: string[] = [];
  // The replacement holds for the whole module, so each case puts in a function that fills its own
  // list.
  replacePlainAlert((text) => messages.push(text));
  pageFunctions.nativeAlert(title, message);
  expect(messages).toEqual([shown]);
});
