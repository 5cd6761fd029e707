import { closeFront, exportToWindow, messageOf, nullToEmpty, plainAlert, writeLog } from '../base/index.ts';
import { hasNativeShell, inAppBrow, nativeShell } from '../bridges/index.ts';
import { checkConnection, getHostUrl } from '../net/index.ts';

type ValueCallback = ((value: unknown) => void) | undefined;
type FileKind = 'script' | 'sheet';

/** The window, on which the shell and other scripts may have put functions. */
const page = window as unknown as Record<string, ((...args: unknown[]) => unknown) | undefined>;
const callBack = (callback: unknown, value: unknown) => {
  if (typeof callback === 'function') (callback as (value: unknown) => void)(value);
};

const fileElements = { script: ['script', 'src'], sheet: ['link', 'href'] } as const;

function findFileElements(fileName: string, kind: FileKind): Element[] {
  const [tag, attribute] = fileElements[kind];
  return [...document.querySelectorAll(tag)].filter((element) => element.getAttribute(attribute)?.includes(fileName));
}
const isFileIncluded = (fileName: string, kind: FileKind) => findFileElements(fileName, kind).length > 0;

function removeScriptOrSheetFile(fileName: string, kind: FileKind): void {
  for (const element of findFileElements(fileName, kind).reverse()) {
    writeLog(` Removed file name [${element.getAttribute(fileElements[kind][1])}]`);
    element.remove();
  }
}

const fileNameOf = (path: string) => path.slice(path.lastIndexOf('/') + 1);

/** Whether the page still lacks a script or style sheet. An empty path names no file. */
function isMissing(path: string | undefined, kind: FileKind): path is string {
  return Boolean(path?.trim()) && path !== 'undefined' && !isFileIncluded(fileNameOf(path!), kind);
}

function includeCSSfile(path?: string): void {
  if (!isMissing(path, 'sheet')) return;
  writeLog(`=====Included File is [${path}]`);
  const link = document.createElement('link');
  Object.assign(link, { rel: 'stylesheet', type: 'text/css', href: path });
  document.head.append(link);
}

/** Name of an empty script in each script folder. It replaces the script of an object that has none. */
const placeholderScript = 'noScript.js';

function includeScriptFile(path?: string): void {
  if (!isMissing(path, 'script')) return;
  const { origin } = new URL(path, document.baseURI);
  const host = getHostUrl();
  if (origin !== location.origin && !(host && origin === new URL(host).origin)) {
    writeLog(`A script from ${origin} is not let into the page.`);
    return;
  }
  const script = document.createElement('script');
  script.src = path;
  script.addEventListener('error', () => {
    writeLog('There is an error to inject file!');
    const placeholder = path.slice(0, -fileNameOf(path).length) + placeholderScript;
    if (path === placeholder || placeholder.includes('removeJS')) return;
    removeScriptOrSheetFile(placeholderScript, 'script');
    includeScriptFile(placeholder);
  });
  document.head.append(script);
}

let injectedFileName = '';

function injectCSSFile(): void {
  injectedFileName = ['iPad', 'iPhone'].includes(navigator.platform) ? 'platform-ios.css' : 'platform-android.css';
  includeCSSfile(`styles/${injectedFileName}`);
}

function resizeIframe(frame: HTMLIFrameElement): void {
  // Null for a page of another origin, which keeps its size and scrolls by itself.
  const body = frame.contentDocument?.body;
  if (!body) return;
  frame.style.height = `${body.scrollHeight}px`;
  frame.style.width = `${body.scrollWidth}px`;
}

/** Fixes the height of the page, so that the keyboard of an Android phone does not squeeze it. */
function setViewportHeight(): void {
  const height = window.innerHeight || document.body.offsetHeight;
  const meta = document.querySelector('meta[name="viewport"]');
  meta?.setAttribute('content', `width=device-width, initial-scale=1, viewport-fit=cover, height=${height}`);
}

function setViewportHeightForAndroid(): void {
  if (!navigator.userAgent.toLowerCase().includes('android')) return;
  setViewportHeight();
  let { innerWidth: width, innerHeight: height } = window;
  window.addEventListener('resize', () => {
    // The height is only taken again if the phone was turned, or if the keyboard was open at the first measurement.
    if (window.innerWidth === width && window.innerHeight <= height) return;
    ({ innerWidth: width, innerHeight: height } = window);
    setViewportHeight();
  });
}

/** Scrolls an input into view when the keyboard has opened. */
function scrollToViewInput(input: HTMLElement): void {
  setTimeout(() => {
    input.scrollIntoView({ block: 'nearest' });
    if (document.body.clientHeight - 50 < input.getBoundingClientRect().bottom) window.scrollBy(0, 50);
  }, 500);
}

const logFailure = (error: unknown) => writeLog(messageOf(error));

/** Enters the code from a text message and confirms it. The shell calls this when the message arrives. */
function loadOTP(code: string): void {
  const box = document.getElementById('otpTxtBox') as HTMLInputElement | null;
  if (box) {
    box.value = code;
    box.dispatchEvent(new Event('input', { bubbles: true }));
  }
  document.getElementById('verifyOTP')?.click();
}

/** Selects the record of a card. The cards that the server has drawn call this with the record's key. */
function getRowWisePkValue(key: string): void {
  try {
    writeLog(key);
    page.getRowWiseValue?.(key);
    const card = document.getElementById(key);
    page.getRowFeedData?.(card?.getAttribute('feeddatajson'));
    document.querySelector('.selected-feed1')?.classList.remove('selected-feed1');
    card?.classList.add('selected-feed1');
  } catch (error) {
    writeLog(`Exception in getRowWisePkValue[${messageOf(error)}]`);
  }
}

const permissions = [
  'ACCESS_FINE_LOCATION', 'ACCESS_COARSE_LOCATION', 'READ_EXTERNAL_STORAGE', 'WRITE_EXTERNAL_STORAGE', 'CAMERA',
  'READ_PHONE_STATE', 'GET_ACCOUNTS', 'READ_CALENDAR', 'WRITE_CALENDAR', 'READ_CONTACTS', 'WRITE_CONTACTS',
  'RECEIVE_SMS', 'READ_SMS',
]; // prettier-ignore

async function askPermissions(): Promise<void> {
  try {
    const answers = await nativeShell.exec<Record<string, string>>('Diagnostic', 'requestRuntimePermissions', [
      permissions,
    ]);
    for (const [permission, status] of Object.entries(answers)) writeLog(`${permission}: ${status}`);
  } catch (error) {
    writeLog(`The permissions could not be asked for: ${messageOf(error)}`);
  }
}

/** Returns a function that calls a service of the device and logs the answer. */
const logAnswer = (service: string, action: string, args: unknown[]) => () =>
  nativeShell.exec(service, action, args).then((answer) => writeLog(String(answer)), logFailure);

/** Returns the time of a day-first date ("31/12/2026") at local midnight, in milliseconds since 1970. */
function formatDate(text: string): number {
  const separator = text.includes('/') ? '/' : '-';
  const [day, month, ...rest] = text.split(separator);
  return new Date([month, day, ...rest].join(separator)).getTime();
}

/** Opens the native shell's exit view. */
function exitApp(): void {
  writeLog('inside exitApp');
  page.checkIfAuthenticated?.();
}

/**
 * Shows a message of the native shell, without the names around it. "Error:Save:Record locked" shows as "Record
 * locked", and "Description : disk full" as "disk full".
 */
function nativeAlert(title: unknown, message: unknown): void {
  const [where, text] = [nullToEmpty(title), nullToEmpty(message)];
  const [, , fault] = where.replace(/:+$/, '').split(':');
  if (fault?.trim()) plainAlert(`${fault.trim()}\n${text}`);
  else if (fault !== undefined) plainAlert(text.replaceAll('Description : ', ''));
  else plainAlert((!where && /^[^:]*Description[^:]*:\s*(.+)/s.exec(text)?.[1]) || text);
}

/**
 * Exports the function by which pages of the suite and components get the server's address, unless the shell has done
 * so. By this function they also recognise the app on a phone, so that it is missing in a browser.
 */
export function exportHostUrl(): void {
  if (hasNativeShell() && !('_getHostURL' in window)) exportToWindow({ _getHostURL: getHostUrl });
}

/** Functions of the start page, under the names by which the shell and pages shown in the app call them. */
export const pageFunctions = {
  customLog: (text: unknown) => console.log(text),
  consoleLog: (text: unknown) => console.log(text),
  injectCSSFile,
  includeCSSfile,
  includeScriptFile,
  removeCSSFile: () => removeScriptOrSheetFile(injectedFileName, 'sheet'),
  removeScriptOrSheetFile,
  isFileIncluded,
  resizeIframe,
  setViewportHeight,
  setViewportHeightForAndroid,
  backpressevent: () => document.addEventListener('backbutton', () => closeFront() || exitApp()),
  exitApp,
  checkApkVersion: (callback: ValueCallback) =>
    void nativeShell.appVersion().then((version) => callBack(callback, version), logFailure),
  getAppName: (callback: ValueCallback) =>
    void nativeShell.appName().then((name) => callBack(callback, name), logFailure),
  deleteAndroidCache: (callback: ValueCallback) =>
    void nativeShell.exec('CacheClear', 'task').then(
      (status) => callBack(callback, status),
      (status) => callBack(callback, status),
    ),
  checkConnection,
  scrollToViewInput,
  inAppBrow,
  loadOTP,
  getRowWisePkValue,
  filterJSON: (json: string, expression: string, callback: ValueCallback) =>
    void import('./filter-rows.ts').then(
      ({ filterRows }) => callBack(callback, filterRows(json, expression)),
      logFailure,
    ),
  Permissions: askPermissions,
  getUserDetails: logAnswer('UserDetails', 'number', ['data']),
  getCurrnttLatLong: logAnswer('GpsTracking', 'getCurrentLatLong', []),
  formatDate,
  nativeAlert,
};
