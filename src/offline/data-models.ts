import {
  debugLog,
  debugTraceLog,
  equalsIgnoreCase,
  formatDate,
  isTrue,
  messageOf,
  parseDate,
  perSession,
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
  readPophelpAnswer,
  type DataModelDetails,
  type RowValues,
} from '../contract/index.ts';
import { askSuite, isOffline } from '../net/index.ts';
import { deviceValue, userCopy } from '../storage/index.ts';
import { offlineNews } from './news.ts';
import { findObject } from './object-details.ts';
import { putRow } from './saved-row.ts';

/*
 * Data models are files with the rows of an object, customers for instance. The device stores them, so that look-ups
 * and lists work without a network. The server's log of data models tells their formats and expiry dates.
 */

const isOnPhone = () => {
  const state = VeltoGlobal.getInstance();
  return equalsIgnoreCase(state.callerInterface, 'MOBILE') && !state.isHostedMode();
};

/** Asks the data sync servlet. */
const askDataSync = async (ACTION: string, parameters: Record<string, string>): Promise<string> => {
  // The request has a time limit: a network that broke silently would keep the menu shut (`isSettingUp`).
  const options = { method: 'POST', quiet: true, isRepeatable: true } as const;
  return (await askSuite({ servlet: 'RIADataSyncServlet', parameters: { ACTION, ...parameters }, ...options })).trim();
};

/** Asks for the data models of the current application. */
const askForModels = (action: string, parameters: Record<string, string> = {}): Promise<string> =>
  askDataSync(action, { APPL_NAME: VeltoConstants.conApplNm.toUpperCase(), IS_MOBILE: 'true', ...parameters });

/** Details of the data models by their names, as the server's log tells them. */
const detailsByName = perSession(() => new Map<string, DataModelDetails>());

const storedLog = () => userCopy(`OFFLINE-DATAMODEL-LOG-${VeltoConstants.userId}`);

function setDetails(log: string): void {
  detailsByName().clear();
  for (const details of log ? readDataModelDetails(log) : []) detailsByName().set(details.dataModelName, details);
}

/** Returns the format of a file by its name: "JSON" or "XML", or the empty text when it is not in the log. */
export const getDataModelFormat = (fileName: string): string =>
  detailsByName().get(fileName.replaceAll('~', '/'))?.format ?? '';

const withoutEnding = (file: string) => file.replace(/\.[^.]*$/, '');

/** Texts that the device has no room for, by file name. They are lost when the page closes. */
const unstoredTexts = perSession(() => new Map<string, string>());

/** Texts of data models: on a phone files in the user's folder, in a browser values of the storage. */
const copies = {
  folder: () => `scopeData/${VeltoConstants.userId}`,
  pathOf: (file: string) => `${copies.folder()}/${file}`,
  async read(name: string): Promise<string> {
    const text = unstoredTexts().get(name);
    if (text !== undefined) return text;
    if (!isOnPhone()) return userCopy(name).read();
    // The log does not list the copies of a single scope, and the server may send another format than the log says.
    for (const ending of new Set([getDataModelFormat(name).toLowerCase() || 'json', 'json', 'xml'])) {
      const file = await nativeShell.files.read(copies.pathOf(`${name}.${ending}`));
      if (file) return file.text();
    }
    return '';
  },
  writeFile: (file: string, text: string): Promise<boolean> =>
    nativeShell.files.write(copies.pathOf(file), text).then(
      () => true,
      (error) => {
        writeTraceLog(`${file} is not stored: ${messageOf(error)}`);
        return false;
      },
    ),
  async write(file: string, text: string): Promise<void> {
    const name = withoutEnding(file);
    const isStored = await (isOnPhone() ? copies.writeFile(file, text) : userCopy(name).keep(text));
    if (isStored) unstoredTexts().delete(name);
    else unstoredTexts().set(name, text);
    offlineNews.emit('dataModel', name);
  },
};

/** Whether a text holds records. Half a file must not be stored: lookups would find nothing from then on. */
function isReadable(text: string): boolean {
  try {
    return Boolean(readPophelpAnswer(text));
  } catch {
    return false;
  }
}

/** State of each file of the last set-up, by path: "NA" until it is stored, then "true". The sync screen shows it. */
const storedStatus = deviceValue('DATA_MODEL_LIST');
const readStatus = () => storedStatus.json<Record<string, string>>({});

export interface DownloadStatus {
  done: number;
  total: number;
  isRunning: boolean;
}

let runningDownloads = 0;

/** Counts the files of the last set-up, and those of them that are stored. */
export function getDownloadStatus(): DownloadStatus {
  const states = Object.values(readStatus());
  return { done: states.filter(isTrue).length, total: states.length, isRunning: runningDownloads > 0 };
}

const announceStatus = () => offlineNews.emit('download', getDownloadStatus());

function setStatus(paths: string[], state: string, others: Record<string, string> = {}): void {
  const status = { ...others, ...Object.fromEntries(paths.map((path) => [path, state])) };
  void storedStatus.keep(JSON.stringify(status));
  announceStatus();
}

/** Names of the files that were fetched in this session. They are valid, although the log may say that they expired. */
const renewed = perSession(() => new Set<string>());

/** Stores one file of the server. */
async function downloadFile(path: string): Promise<void> {
  const text = await askSuite({ servlet: encodeURI(path), quiet: true });
  if (!isReadable(text)) throw new Error(`The server has nothing under ${path}`);
  const file = path.slice(path.lastIndexOf('/') + 1);
  await copies.write(file, text);
  renewed().add(withoutEnding(file));
  const status = readStatus();
  if (path in status) setStatus([path], 'true', status);
}

/**
 * Downloads files one after the other. A file that fails does not stop the others. Resolves to false when one has
 * failed.
 */
export async function downloadDataModelFiles(paths: string[]): Promise<boolean> {
  let isComplete = paths.length > 0;
  runningDownloads++;
  announceStatus();
  for (const path of paths)
    await downloadFile(path).catch((error) => {
      isComplete = false;
      writeTraceLog(`Failed to Download File[${messageOf(error)}]`);
    });
  runningDownloads--;
  announceStatus();
  return isComplete;
}

async function askForPaths(name = '', scopeParams = ''): Promise<string[]> {
  const format = isOnPhone() ? { RESPONSE_FORMAT: 'JSON' } : null;
  const params = { DATA_MODEL_NAME: name, SCOPE_PARAMS: scopeParams, ...format };
  const { browser, phone } = readDataModelPaths(await askForModels('DOWNLOAD_DATAMODELS', params));
  return isOnPhone() ? phone : browser;
}

/** Server calls of a running set-up. While the value contains "false", the explorer and the favourites open nothing. */
const runningCalls = deviceValue('SERVER_CALL_LIST');

export const isSettingUp = (): boolean => runningCalls.text.includes('false');

/** Marks the set-up as over, also one that ended because the app was closed. */
export const endSetUp = (): void => void runningCalls.remove();

/** Downloads one data model, or all of the application. Returns false when a file has not arrived. */
export async function downloadDataModels(name = '', scopeParams = ''): Promise<boolean> {
  if (isOffline()) {
    debugTraceLog('Requested data model not found. ');
    return false;
  }
  if (name) return downloadDataModelFiles(await askForPaths(name, scopeParams));
  let paths: string[];
  void runningCalls.keep(JSON.stringify({ DOWNLOAD_DATAMODELS: 'false' }));
  // A server that is slow, or gives no answer, must not keep the menu shut.
  const timer = setTimeout(endSetUp, 20_000);
  try {
    paths = await askForPaths();
  } finally {
    clearTimeout(timer);
    endSetUp();
  }
  setStatus(paths, 'NA');
  return downloadDataModelFiles(paths);
}

/** Gets the log, and with it the list of the objects that the user may work on offline. */
export async function getDataModelLog(): Promise<void> {
  const log = readDataModelLog(await askForModels('DATAMODEL_LOG'));
  if (!log) return;
  setDetails(log.xml);
  await storedLog().keep(log.xml);
  await deviceValue(`OFFLINE-OBJ-${VeltoConstants.userId}`).keep(log.offlineObjects);
}

const isExpired = ({ expiraryDate }: DataModelDetails): boolean => {
  const pattern = VeltoConstants.applDateFormat;
  try {
    // Formatting and parsing removes the time of day, which the expiry date does not have either.
    const today = parseDate(formatDate(new Date(), pattern), pattern);
    return expiraryDate !== '' && parseDate(expiraryDate, pattern) <= today;
  } catch {
    return false;
  }
};

/** On its expiry date a data model is no longer valid. */
export function checkValidity(name: string): boolean {
  const details = detailsByName().get(name);
  return !details || !isExpired(details);
}

/** "customer" of "DataModels/customer.json". */
const nameOfFile = (file: string) => file.replace(/^.*\/|\..*$/g, '');

/** Downloads the expired data models anew. */
export async function updateInvalidDatamodels(): Promise<void> {
  for (const details of detailsByName().values())
    if (isExpired(details)) await downloadDataModels(nameOfFile(details.dataModelName));
}

/**
 * Prepares the user's data models after the sign-in. The first sign-in on a device downloads all of them, later ones
 * only those that are missing or expired.
 */
export async function setUpDataModels(): Promise<void> {
  endSetUp();
  const log = await storedLog().read();
  setDetails(log);
  if (isOffline()) return;
  await getDataModelLog().catch((error) => writeTraceLog(`Data model log: ${messageOf(error)}`));
  if (!log) {
    // Files that the device already has come from another server, or from an earlier version of the app.
    await nativeShell.files.removeFolder(copies.folder());
    for (const { dataModelName } of detailsByName().values()) await storeDataModelListForRefresh(dataModelName, '');
    await downloadDataModels().catch(async (error) => {
      // The next sign-in counts as the first one again.
      await storedLog().remove();
      throw error;
    });
    return;
  }
  const missing = Object.entries(readStatus()).filter(([, state]) => !isTrue(state));
  await downloadDataModelFiles(missing.map(([path]) => path));
  await updateInvalidDatamodels();
}

/** A data model that the user may refresh by hand. */
export interface RefreshEntry {
  name: string;
  scopeParams: string;
  /** Number of times that the data model was fetched. */
  count: number;
}

const refreshList = () => userCopy(`refresh_datamodel_list-${VeltoConstants.userId}`);
const entryPattern = /^\[datamodel=(.*?)\$\$scopeparameter=(.*?)\$\$(?:count=(\d*))?.*\]$/s;

/** Entries that can't be read are left out. */
export async function readRefreshList(): Promise<RefreshEntry[]> {
  const entries = (await refreshList().read()).split('~~~').map((entry) => entryPattern.exec(entry.trim()));
  return entries.flatMap((parts) => {
    const [, name = '', scopeParams = '', count] = parts ?? [];
    return name ? [{ name, scopeParams, count: Number(count) || 0 }] : [];
  });
}

/** Puts a data model at the end of the list, with the scope that it was fetched for last. */
export async function storeDataModelListForRefresh(name: string, scopeParams: string): Promise<void> {
  const entries = await readRefreshList();
  const oldEntry = entries.find((entry) => equalsIgnoreCase(entry.name, name));
  const latest = { name, scopeParams, count: (oldEntry?.count ?? 0) + 1 };
  const written = [...entries.filter((entry) => entry !== oldEntry), latest].map(
    (entry) => `[datamodel=${entry.name}$$scopeparameter=${entry.scopeParams}$$count=${entry.count}]`,
  );
  await refreshList().keep(written.join('~~~') + (written.length === 1 ? '~~~' : ''));
}

/** Names of the copies that were found readable in this session. */
const readableCopies = perSession(() => new Set<string>());

/**
 * Reads a copy. Returns the empty text for an unreadable one: earlier versions of the app stored every answer
 * unchecked.
 */
async function readCopy(name: string): Promise<string> {
  const text = await copies.read(name);
  if (!text || (!readableCopies().has(name) && !isReadable(text))) return '';
  readableCopies().add(name);
  return text;
}

/**
 * Text of a data model: the device's copy while it is valid, else the server's. Without a network an old copy is used;
 * rejects when there is none. Each scope has its own copy. The scope consists of the parameters in `scopeParams`
 * ("SITE=S001&TYPE=A") that `scopeKey` names ("SITE&TYPE"), or of all when it names none.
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
  const isValid = !refresh && (checkValidity(name) || renewed().has(copy));
  const storedText = isValid && (await readCopy(copy));
  if (storedText) return storedText;
  await downloadDataModels(name, scope).catch((error) => debugLog(`Exception :: VeltoDMHandler [${messageOf(error)}]`));
  await storeDataModelListForRefresh(name, scope);
  const text = await readCopy(copy);
  if (!text) throw new Error(`The data model ${name} is not on this device.`);
  return text;
}

/** Called by the native shell with a notice of the server: one data model has changed, or all of them. */
export async function refreshDatamodelViaNotification(notice: string): Promise<void> {
  const { DATAMODEL_NAME: name, SCOPE_PARAMETERS: scopeParams } = JSON.parse(notice) as Record<string, string>;
  if (name) await getDataModelData(name, scopeParams, '', true);
  else await downloadDataModels();
}

/** Tells the server that an object has changed, so that it makes the object's data models anew. */
export async function updateDirtyDataModel(objName: string): Promise<void> {
  const forms = findObject(objName)?.forms.length ?? 0;
  await askDataSync('UPDATE_DIRTY_DATAMODEL', { OBJ_NAME: objName, NO_OF_FORMS: String(forms) }).catch((error) =>
    debugLog(` RequestException in updateDirtyDataModel ==>  ${messageOf(error)}`),
  );
}

/**
 * Adds a saved record to the data model on the device, with the values of its first form, so that lookups find it. The
 * server's own columns come when the data model expires.
 */
export async function followSavedRecord(objName: string, key: string, values: RowValues): Promise<void> {
  const details = [...detailsByName().values()].find(({ dataModelName }) => nameOfFile(dataModelName) === objName);
  if (!details) return;
  const text = await copies.read(objName);
  const changed = text && putRow(text, key, values);
  if (changed) await copies.write(`${objName}.${(details.format || 'JSON').toLowerCase()}`, changed);
  if (isOffline()) return;
  await updateDirtyDataModel(objName);
  // `putRow` found no row to take the columns from, so the data model is fetched again.
  if (text && !changed)
    await getDataModelData(objName, '', '', true).catch((error) => debugLog(`${objName}: ${messageOf(error)}`));
}
