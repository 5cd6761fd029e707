import { equalsIgnoreCase, nullToEmpty, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { VeltoStorage } from '../../storage/index.ts';

/** A stored connection: the user, the server, the site and the application of an earlier sign-in. */
export interface StoredConnectionRecord {
  selectedAppName: string;
  curUser: string;
  curUserName: string;
  curServerIP: string;
  currhostUrl: string;
  /** Label of the application, "SFA [Sales Force Automation]" for instance. */
  curDescrLable: string;
  curAppDesc: string;
  /** "0": online only. */
  appConnOpt: string;
  selectedSiteCode: string;
  selectedSiteDescr: string;
  selectedSiteProfileId: string;
  selectedDeviceType: string;
}

export const emptyConnection = (): StoredConnectionRecord => ({
  selectedAppName: '',
  curUser: '',
  curUserName: '',
  curServerIP: '',
  currhostUrl: '',
  curDescrLable: '',
  curAppDesc: '',
  appConnOpt: '',
  selectedSiteCode: '',
  selectedSiteDescr: '',
  selectedSiteProfileId: '',
  selectedDeviceType: '',
});

/**
 * Stores a value that is read before anybody has signed in, so its key gets no user's name. A full device is no error:
 * the user gets in all the same.
 */
export async function storeForAll(key: string, value: string): Promise<void> {
  VeltoStorage.addGlobalKey(key);
  await VeltoStorage.keepCopy(key, value);
}
export function readForAll(key: string): Promise<string | null> {
  VeltoStorage.addGlobalKey(key);
  return VeltoStorage.findItem(key);
}

/** Separators inside a value are percent-encoded. */
const writeValue = (value: string) => value.replace(/[%,{}=]/g, encodeURIComponent);
function readValue(text: string): string {
  try {
    return nullToEmpty(decodeURIComponent(text));
  } catch {
    // An earlier version of the app has stored it without encoding.
    return text;
  }
}

export const textOfConnection = (record: StoredConnectionRecord): string =>
  `{${Object.entries(record)
    .map(([name, value]) => `${name}=${writeValue(value)}`)
    .join(', ')}}`;

export function retrieveMap(text: string): StoredConnectionRecord {
  const pieces = text.slice(1, Math.max(1, text.indexOf('}'))).split(',');
  const entries = pieces.map((piece) => {
    const [name = '', ...value] = piece.split('=');
    return [name.trim(), readValue(value.join('=').trim())];
  });
  return { ...emptyConnection(), ...Object.fromEntries(entries) };
}

/** Keys of the stored connections: one for each application. */
export const connectionKeys = async (): Promise<string[]> =>
  (await VeltoStorage.getKeys()).filter((key) => key.startsWith('h:'));

export const readConnections = async (keys?: string[]): Promise<StoredConnectionRecord[]> =>
  Promise.all((keys ?? (await connectionKeys())).map(async (key) => retrieveMap((await readForAll(key)) ?? '')));

/** `h:NAME` holds the connection of an application's last user. Each user has a copy of his own beside it. */
const copyKey = (userId: string, application: string) => `${userId}_h:${application}`;

/** All connections of a user. The letter case of his name doesn't matter. */
export async function readConnectionsOf(userId: string): Promise<StoredConnectionRecord[]> {
  const start = copyKey(userId, '').toLowerCase();
  return readConnections((await VeltoStorage.getKeys()).filter((key) => key.toLowerCase().startsWith(start)));
}

/** Addresses of the servers that the user has connections to. */
export async function readServers(): Promise<string[]> {
  const connections = [...(await readConnections()), ...(await readConnectionsOf(VeltoConstants.userId))];
  return connections.map(({ currhostUrl }) => currhostUrl);
}

export async function writeConnection(record: StoredConnectionRecord): Promise<void> {
  const { curUser, selectedAppName } = record;
  for (const key of [`h:${selectedAppName}`, copyKey(curUser, selectedAppName)])
    await storeForAll(key, textOfConnection(record));
}

/** The connection's name for the user. */
export const titleOf = ({ curAppDesc, selectedAppName }: StoredConnectionRecord): string =>
  curAppDesc.includes('No description') ? selectedAppName : curAppDesc;

/** Makes this the app's current connection: its server, site and caches are used from now on. */
export async function enterConnection(record: StoredConnectionRecord): Promise<void> {
  const state = VeltoGlobal.getInstance();
  VeltoConstants.hostUrl = record.currhostUrl;
  // The menu looks up the new application's group when it shows it.
  if (VeltoConstants.conApplNm !== record.selectedAppName) VeltoConstants.applicationGroup = '';
  VeltoConstants.conApplNm = record.selectedAppName;
  VeltoConstants.applicationDescription = record.curAppDesc;
  VeltoConstants.profileId = record.selectedSiteProfileId;
  VeltoConstants.applDateFormat = (await readForAll('APPL_DATE_FORMAT')) || VeltoConstants.applDateFormat;
  VeltoConstants.applDateTimeFormat = (await readForAll('APPL_DATETIME_FORMAT')) || VeltoConstants.applDateTimeFormat;
  if (record.selectedDeviceType === 'Mobile' || record.selectedDeviceType === 'Tablet')
    state.setDeviceType(record.selectedDeviceType);
  state.connectionKeyPath = connectionPrefix(record);
  await storeForAll('curConnection', state.connectionKeyPath);
  await storeForAll('CURR_CONN_ID', state.connectionKeyPath);
  await storeForAll('hostUrl', record.currhostUrl);
  await VeltoStorage.setOwner(record.curUser, record.selectedSiteCode);
}

/** First part of the storage keys that belong to one connection. */
export const connectionPrefix = ({ selectedAppName }: StoredConnectionRecord): string => `/h:${selectedAppName}./`;

/** Name of the connection's password in the device's secure store. Only its digest is stored. */
export const keptPasswordName = ({ selectedAppName, curUser }: StoredConnectionRecord): string =>
  `h:${selectedAppName}_${curUser}`;
/** Key that holds "1" if the user wants his password kept. */
export const keepsPasswordKey = (userId: string): string => `${userId}_isPasswordStore`;

/** Stores the current password for this connection. */
export async function keepPassword(record: StoredConnectionRecord): Promise<void> {
  await storeForAll(keepsPasswordKey(record.curUser), '1');
  await nativeShell.writeSecret(keptPasswordName(record), VeltoConstants.currentPassword);
}

const readCounter = async () => Number.parseInt((await readForAll('counter')) ?? '', 10) || 0;

export const countSignIn = async (): Promise<void> => storeForAll('counter', String((await readCounter()) + 1));

/** At the second start of the app a kept password signs the user in without a question. */
export const isSecondStart = async (): Promise<boolean> => (await readCounter()) === 1;

/** Whether a server of the connection has another build than before, so that its cached answers must go. */
async function checkBuildVersion(build: string, record: StoredConnectionRecord): Promise<boolean> {
  const known = ((await readForAll(`${connectionPrefix(record)}BUILD_NO`)) ?? '').trim();
  return build !== '' && known !== '' && !equalsIgnoreCase(build, known);
}

/** Stores the connection at the end of a sign-in, and makes it the current one. */
export async function storeConnection(record: StoredConnectionRecord, buildNumber: string): Promise<void> {
  // Cached answers of another server or an older build don't fit any more.
  const { currhostUrl } = retrieveMap((await readForAll(copyKey(record.curUser, record.selectedAppName))) ?? '');
  const isElsewhere = currhostUrl !== '' && currhostUrl !== record.currhostUrl;
  if (isElsewhere || (await checkBuildVersion(buildNumber, record))) await VeltoStorage.removeAnswers();
  await writeConnection(record);
  await storeForAll(`${connectionPrefix(record)}BUILD_NO`, buildNumber);
  await countSignIn();
  await storeForAll(`${record.curUser}IP`, record.currhostUrl);
  if ((await readForAll(keepsPasswordKey(record.curUser))) === '1') await keepPassword(record);
  await enterConnection(record);
}
