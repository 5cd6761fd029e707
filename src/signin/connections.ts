import { nullToEmpty, VeltoConstants, VeltoGlobal } from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import { checkBuildVersion } from '../net/index.ts';
import { VeltoStorage } from '../storage/index.ts';

/** One sign-in that the device remembers: the user, the server, the site and what the application is called. */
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

/** For keys that no user's name is added to: what is read before anybody has signed in. */
export async function storeForAll(key: string, value: string): Promise<void> {
  VeltoStorage.addGlobalKey(key);
  await VeltoStorage.setItem(key, value);
}
export function readForAll(key: string): Promise<string | null> {
  VeltoStorage.addGlobalKey(key);
  return VeltoStorage.findItem(key);
}

/** What would end a value early is written in its percent form. */
const writeValue = (value: string) => value.replace(/[%,{}=]/g, encodeURIComponent);
function readValue(text: string): string {
  try {
    return nullToEmpty(decodeURIComponent(text));
  } catch {
    // Written before the percent form came.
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

/** The next user of an application takes its connection over; each still has his own copy. */
const copyKey = (userId: string, application: string) => `${userId}_h:${application}`;

/** Those that the user has ever signed in to, in whatever letter case he types his name. */
export async function readConnectionsOf(userId: string): Promise<StoredConnectionRecord[]> {
  const start = copyKey(userId, '').toLowerCase();
  return readConnections((await VeltoStorage.getKeys()).filter((key) => key.toLowerCase().startsWith(start)));
}

export async function writeConnection(record: StoredConnectionRecord): Promise<void> {
  const { curUser, selectedAppName } = record;
  for (const key of [`h:${selectedAppName}`, copyKey(curUser, selectedAppName)])
    await storeForAll(key, textOfConnection(record));
}

/** What the user calls the connection. */
export const titleOf = ({ curAppDesc, selectedAppName }: StoredConnectionRecord): string =>
  curAppDesc.includes('No description') ? selectedAppName : curAppDesc;

/** The session goes on in this connection: its server, its site, its caches. */
export async function enterConnection(record: StoredConnectionRecord): Promise<void> {
  const state = VeltoGlobal.getInstance();
  VeltoConstants.hostUrl = record.currhostUrl;
  // Another application's group is looked up when it is shown.
  if (VeltoConstants.conApplNm !== record.selectedAppName) VeltoConstants.applicationGroup = '';
  VeltoConstants.conApplNm = record.selectedAppName;
  VeltoConstants.applicationDescription = record.curAppDesc;
  VeltoConstants.profileId = record.selectedSiteProfileId;
  VeltoConstants.applDateFormat = (await readForAll('APPL_DATE_FORMAT')) || VeltoConstants.applDateFormat;
  VeltoConstants.applDateTimeFormat = (await readForAll('APPL_DATETIME_FORMAT')) || VeltoConstants.applDateTimeFormat;
  if (record.selectedDeviceType === 'Mobile' || record.selectedDeviceType === 'Tablet')
    state.deviceType = record.selectedDeviceType;
  state.connectionKeyPath = connectionPrefix(record);
  await storeForAll('curConnection', state.connectionKeyPath);
  await storeForAll('CURR_CONN_ID', state.connectionKeyPath);
  await storeForAll('hostUrl', record.currhostUrl);
  // The storage facade tells users and sites apart by these two.
  await storeForAll('userName', record.curUser);
  await storeForAll('siteCode', record.selectedSiteCode);
}

/** Begins the keys of what is kept for one connection. */
export const connectionPrefix = ({ selectedAppName }: StoredConnectionRecord): string => `/h:${selectedAppName}./`;

/** Under this name the platform's secure credential store keeps the connection's password, as its digest. */
export const keptPasswordName = ({ selectedAppName, curUser }: StoredConnectionRecord): string =>
  `h:${selectedAppName}_${curUser}`;
/** "1" once the user wants it kept. */
export const keepsPasswordKey = (userId: string): string => `${userId}_isPasswordStore`;

/** The device keeps the session's password for this connection. */
export async function keepPassword(record: StoredConnectionRecord): Promise<void> {
  await storeForAll(keepsPasswordKey(record.curUser), '1');
  await nativeShell.writeSecret(keptPasswordName(record), VeltoConstants.currentPassword);
}

/** Keeps the connection of a sign-in that has reached its site, and goes on in it. */
export async function storeConnection(record: StoredConnectionRecord, buildNumber: string): Promise<void> {
  // The cached answers of an application are those of one server, and of one build.
  const { currhostUrl } = retrieveMap((await readForAll(copyKey(record.curUser, record.selectedAppName))) ?? '');
  const isElsewhere = currhostUrl !== '' && currhostUrl !== record.currhostUrl;
  if (isElsewhere || checkBuildVersion(buildNumber, connectionPrefix(record))) await VeltoStorage.removeAnswers();
  await writeConnection(record);
  await storeForAll(`${connectionPrefix(record)}BUILD_NO`, buildNumber);
  const signIns = Number.parseInt((await readForAll('counter')) ?? '', 10) || 0;
  await storeForAll('counter', String(signIns + 1));
  await storeForAll(`${record.curUser}IP`, record.currhostUrl);
  if ((await readForAll(keepsPasswordKey(record.curUser))) === '1') await keepPassword(record);
  await enterConnection(record);
}
