import {
  buildQueryString,
  debugLog,
  debugTraceLog,
  dummyInt,
  equalsIgnoreCase,
  formatDate,
  isTrue,
  messageOf,
  parseDate,
  parseXml,
  VeltoConstants,
  VeltoGlobal,
  writeTraceLog,
} from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import {
  dataModelFile,
  readDataModelDetails,
  readDataModelLog,
  readDataModelPaths,
  type DataModelDetails,
} from '../contract/index.ts';
import { checkResponse, getHostUrl, plainRequest } from '../net/index.ts';
import { rawStore, VeltoStorage } from '../storage/index.ts';
import { offlineNews } from './news.ts';
import { findObject } from './object-details.ts';
import { isOffline } from './road.ts';

const isOnPhone = () => {
  const state = VeltoGlobal.getInstance();
  return equalsIgnoreCase(state.callerInterface, 'MOBILE') && !state.isHostedMode();
};

/** Asks the data sync servlet; null when the answer is not to be read. */
async function ask(action: string, params: Record<string, string>): Promise<string | null> {
  const query = buildQueryString(
    Object.entries({
      ACTION: action,
      APPL_NAME: VeltoConstants.conApplNm.toUpperCase(),
      IS_MOBILE: 'true',
      dummyInt: dummyInt(),
      ...params,
    }),
  );
  const answer = await plainRequest('POST', `${getHostUrl()}/tarvex/RIADataSyncServlet?${query}`);
  return answer.status === 200 && checkResponse(answer) ? answer.text.trim() : null;
}

/** What the log tells of each data model, by its name. */
let known = new Map<string, DataModelDetails>();

const logKey = () => `OFFLINE-DATAMODEL-LOG-${VeltoConstants.userId}`;

const takeIn = (log: string) =>
  (known = new Map(log ? readDataModelDetails(log).map((details) => [details.dataModelName, details]) : []));

/** "JSON" or "XML", by the name of the file; the empty text for one that the log does not know. */
export const getDataModelFormat = (fileName: string): string => known.get(fileName.replaceAll('~', '/'))?.format ?? '';

/** Texts of data models: on a phone files in the user's folder, in a browser values of the storage. */
const copies = {
  folder: () => `scopeData/${VeltoConstants.userId}`,
  pathOf: (file: string) => `${copies.folder()}/${file}`,
  async read(name: string): Promise<string> {
    if (!isOnPhone()) return VeltoStorage.getItem(name);
    const ending = (getDataModelFormat(name) || 'json').toLowerCase();
    return (await (await nativeShell.files.read(copies.pathOf(`${name}.${ending}`)))?.text()) ?? '';
  },
  write: (file: string, text: string): Promise<void> =>
    isOnPhone()
      ? nativeShell.files.write(copies.pathOf(file), text)
      : VeltoStorage.setItem(file.replace(/\.[^.]*$/, ''), text),
};

/** Which files the last set-up has stored: "NA" becomes "true". The sync screen follows it. */
const statusKey = 'DATA_MODEL_LIST';

const readStatus = (): Record<string, string> => JSON.parse(rawStore.get(statusKey) || '{}') as Record<string, string>;

export interface DownloadStatus {
  done: number;
  total: number;
  isRunning: boolean;
}

let running = 0;

/** Of the files that the last set-up has listed. */
export function getDownloadStatus(): DownloadStatus {
  const states = Object.values(readStatus());
  return { done: states.filter(isTrue).length, total: states.length, isRunning: running > 0 };
}

const tellStatus = () => offlineNews.emit('download', getDownloadStatus());

function setStatus(paths: string[], state: string, others: Record<string, string> = {}): void {
  const status = { ...others, ...Object.fromEntries(paths.map((path) => [path, state])) };
  rawStore.set(statusKey, JSON.stringify(status));
  tellStatus();
}

/** Stores one file of the server. */
async function downloadFile(path: string): Promise<void> {
  const answer = await plainRequest('GET', getHostUrl() + encodeURI(path));
  if (answer.status !== 200) throw new Error(`The server answered with status ${answer.status}`);
  if (!checkResponse(answer) || !answer.text) throw new Error(`The server has nothing under ${path}`);
  // What broke off, or came from someone else, would stay until the data model expires.
  (/^\s*</.test(answer.text) ? parseXml : JSON.parse)(answer.text);
  await copies.write(path.slice(path.lastIndexOf('/') + 1), answer.text);
  const status = readStatus();
  if (path in status) setStatus([path], 'true', status);
}

/** One file after the other. What does not arrive holds up none of the others; false tells of it. */
export async function downloadDataModelFiles(paths: string[]): Promise<boolean> {
  let complete = paths.length > 0;
  running++;
  tellStatus();
  for (const path of paths)
    await downloadFile(path).catch((error) => {
      complete = false;
      writeTraceLog(`Failed to Download File[${messageOf(error)}]`);
    });
  running--;
  tellStatus();
  return complete;
}

async function askForPaths(name = '', scopeParams = ''): Promise<string[]> {
  const format = isOnPhone() ? { RESPONSE_FORMAT: 'JSON' } : null;
  const params = { DATA_MODEL_NAME: name, SCOPE_PARAMS: scopeParams, ...format };
  const { browser, phone } = readDataModelPaths((await ask('DOWNLOAD_DATAMODELS', params)) ?? '');
  return isOnPhone() ? phone : browser;
}

/** Explorer and favourites open nothing while this says "false". */
const callsKey = 'SERVER_CALL_LIST';

export const isSettingUp = (): boolean => rawStore.get(callsKey).includes('false');

/** Whatever ended a set-up, also the app itself: it is over. */
export const endSetUp = (): void => rawStore.remove(callsKey);

/** Downloads one data model, or all of the application. False when something has not arrived. */
export async function downloadDataModels(name = '', scopeParams = ''): Promise<boolean> {
  if (isOffline()) {
    debugTraceLog('Requested data model not found. ');
    return false;
  }
  if (name) return downloadDataModelFiles(await askForPaths(name, scopeParams));
  let paths: string[];
  rawStore.set(callsKey, JSON.stringify({ DOWNLOAD_DATAMODELS: 'false' }));
  try {
    paths = await askForPaths();
  } finally {
    endSetUp();
  }
  setStatus(paths, 'NA');
  return downloadDataModelFiles(paths);
}

/** Gets the log, and with it the list of the objects that the user may work on offline. */
export async function getDataModelLog(): Promise<void> {
  const log = readDataModelLog((await ask('DATAMODEL_LOG', {})) ?? '');
  if (!log) return;
  takeIn(log.xml);
  await VeltoStorage.setItem(logKey(), log.xml);
  await VeltoStorage.setItem(`OFFLINE-OBJ-${VeltoConstants.userId}`, log.offlineObjects);
}

const isOver = ({ expiraryDate }: DataModelDetails): boolean => {
  const pattern = VeltoConstants.applDateFormat;
  try {
    // Parts of the time that the pattern lacks do not count.
    const today = parseDate(formatDate(new Date(), pattern), pattern);
    return expiraryDate !== '' && parseDate(expiraryDate, pattern) <= today;
  } catch {
    return false;
  }
};

/** On its expiry date a data model is no longer valid. */
export function checkValidity(name: string): boolean {
  const details = known.get(name);
  return !details || !isOver(details);
}

/** Downloads anew what has expired. */
export async function updateInvalidDatamodels(): Promise<void> {
  for (const details of known.values())
    if (isOver(details)) await downloadDataModels(details.dataModelName.replace(/^.*\/|\..*$/g, ''));
}

/**
 * Gets a user's data models ready after the sign-in: everything at his first one on this device, later what a broken
 * download has left open and what has expired.
 */
export async function setUpDataModels(): Promise<void> {
  endSetUp();
  const log = await VeltoStorage.getItem(logKey());
  takeIn(log);
  if (isOffline()) return;
  await getDataModelLog();
  if (!log) {
    // Files from before are another server's, or an earlier build's.
    await nativeShell.files.removeFolder(copies.folder());
    for (const { dataModelName } of known.values()) await storeDataModelListForRefresh(dataModelName, '');
    await downloadDataModels();
    return;
  }
  const open = Object.entries(readStatus()).filter(([, state]) => !isTrue(state));
  await downloadDataModelFiles(open.map(([path]) => path));
  await updateInvalidDatamodels();
}

/** A data model that the user may refresh by hand. */
export interface RefreshEntry {
  name: string;
  scopeParams: string;
  /** How often it was fetched. */
  count: number;
}

const refreshKey = () => `refresh_datamodel_list-${VeltoConstants.userId}`;
const entryForm = /^\[datamodel=(.*?)\$\$scopeparameter=(.*?)\$\$(?:count=(\d*))?.*\]$/s;

/** What is no such entry is left out. */
export async function readRefreshList(): Promise<RefreshEntry[]> {
  const entries = (await VeltoStorage.getItem(refreshKey())).split('~~~').map((entry) => entryForm.exec(entry.trim()));
  return entries.flatMap((parts) => {
    const [, name = '', scopeParams = '', count] = parts ?? [];
    return name ? [{ name, scopeParams, count: Number(count) || 0 }] : [];
  });
}

/** Puts a data model at the end of the list, with the scope that it was fetched for last. */
export async function storeDataModelListForRefresh(name: string, scopeParams: string): Promise<void> {
  const entries = await readRefreshList();
  const before = entries.find((entry) => equalsIgnoreCase(entry.name, name));
  const latest = { name, scopeParams, count: (before?.count ?? 0) + 1 };
  const written = [...entries.filter((entry) => entry !== before), latest].map(
    (entry) => `[datamodel=${entry.name}$$scopeparameter=${entry.scopeParams}$$count=${entry.count}]`,
  );
  await VeltoStorage.setItem(refreshKey(), written.join('~~~') + (written.length === 1 ? '~~~' : ''));
}

/**
 * Text of a data model: the device's copy while it is valid, else fetched anew. Without a network an old copy has to do; it rejects when there is none.
 * Of the scope ("SITE=S001&TYPE=A") only the parameters that the scope key names tell copies apart, all without one.
 */
export async function getDataModelData(
  name: string,
  scopeParams = '',
  scopeKey = '',
  refresh = false,
): Promise<string> {
  const names = scopeKey.split('&').filter(Boolean);
  const pairs = scopeParams.split('&').filter((pair) => !names.length || names.includes(pair.split('=')[0]!));
  const scope = pairs.filter(Boolean).join('&');
  const copy = dataModelFile(name, scope);
  if (!refresh && checkValidity(name)) {
    const text = await copies.read(copy);
    if (text) return text;
  }
  await downloadDataModels(name, scope).catch((error) => debugLog(`Exception :: VeltoDMHandler [${messageOf(error)}]`));
  await storeDataModelListForRefresh(name, scope);
  const text = await copies.read(copy);
  if (!text) throw new Error(`The data model ${name} is not on this device.`);
  return text;
}

/** The native shell hands over a notice of the server: one data model has changed, or all of them. */
export async function refreshDatamodelViaNotification(notice: string): Promise<void> {
  const { DATAMODEL_NAME: name, SCOPE_PARAMETERS: scopeParams } = JSON.parse(notice) as Record<string, string>;
  if (name) await getDataModelData(name, scopeParams, '', true);
  else await downloadDataModels();
}

/** Tells the server that an object has changed, so that it makes the data models of it anew. */
export async function updateDirtyDataModel(objName: string): Promise<void> {
  const forms = findObject(objName)?.forms.length ?? 0;
  await ask('UPDATE_DIRTY_DATAMODEL', { OBJ_NAME: objName, NO_OF_FORMS: String(forms) }).catch((error) =>
    debugLog(` RequestException in updateDirtyDataModel ==>  ${messageOf(error)}`),
  );
}
