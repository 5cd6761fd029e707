import { equalsIgnoreCase, messageOf, nullToEmpty, writeLog, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { useStoredDateFormats } from '../../net/index.ts';
import { deviceValue, type DeviceValue, lastSignIn, removeCopies, setOwner, storedNames } from '../../storage/index.ts';

/** A stored connection: the user, the server, the site and the application of an earlier sign-in. */
export interface StoredConnectionRecord {
  selectedAppName: string;
  curUser: string;
  curUserName: string;
  /** The server's address without its scheme. */
  curServerIP: string;
  /** The server's address: scheme, host and port. */
  currhostUrl: string;
  /** Label of the application, "SFA [Sales Force Automation]" for instance. */
  curDescrLable: string;
  curAppDesc: string;
  /** "0" or empty if the application only works online. */
  appConnOpt: string;
  selectedSiteCode: string;
  selectedSiteDescr: string;
  selectedSiteProfileId: string;
  /** "Mobile" or "Tablet": the layout that the user has signed in with. */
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

/** Reads a connection from its stored text. */
export function retrieveMap(text: string): StoredConnectionRecord {
  const pieces = text.slice(1, Math.max(1, text.indexOf('}'))).split(',');
  const entries = pieces.map((piece) => {
    const [name = '', ...value] = piece.split('=');
    return [name.trim(), readValue(value.join('=').trim())];
  });
  return { ...emptyConnection(), ...Object.fromEntries(entries) };
}

/** Names under which connections are stored: `h:NAME` for each application. */
export const listConnectionKeys = async (): Promise<string[]> =>
  (await storedNames()).filter((name) => name.startsWith('h:'));

export const readConnections = async (names?: string[]): Promise<StoredConnectionRecord[]> =>
  Promise.all((names ?? (await listConnectionKeys())).map(async (name) => retrieveMap(await deviceValue(name).read())));

/** `h:NAME` holds the connection of an application's last user. Each user has one of his own beside it. */
const ownName = (userId: string, application: string) => `${userId}_h:${application}`;

/** All connections of a user. The letter case of his name doesn't matter. */
export async function readConnectionsOf(userId: string): Promise<StoredConnectionRecord[]> {
  const start = ownName(userId, '').toLowerCase();
  return readConnections((await storedNames()).filter((name) => name.toLowerCase().startsWith(start)));
}

/** Addresses of the servers that the user has connections to. */
export async function readServers(): Promise<string[]> {
  const connections = [...(await readConnections()), ...(await readConnectionsOf(VeltoConstants.userId))];
  return connections.map(({ currhostUrl }) => currhostUrl);
}

export async function writeConnection(record: StoredConnectionRecord): Promise<void> {
  const { curUser, selectedAppName } = record;
  // A full device is no error here: the user gets in all the same.
  for (const name of [`h:${selectedAppName}`, ownName(curUser, selectedAppName)])
    await deviceValue(name).keep(textOfConnection(record));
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
  await useStoredDateFormats(record.currhostUrl);
  if (record.selectedDeviceType === 'Mobile' || record.selectedDeviceType === 'Tablet')
    state.setDeviceType(record.selectedDeviceType);
  state.connectionKeyPath = connectionPrefix(record);
  await lastSignIn.connection.keep(state.connectionKeyPath);
  await deviceValue('CURR_CONN_ID').keep(state.connectionKeyPath);
  await lastSignIn.hostUrl.keep(record.currhostUrl);
  await setOwner(record.curUser, record.selectedSiteCode);
}

/** First part of the storage keys that belong to one connection. */
export const connectionPrefix = ({ selectedAppName }: StoredConnectionRecord): string => `/h:${selectedAppName}./`;

/** Name in the device's secure store under which the digest of the connection's password is stored. */
export const keptPasswordName = ({ selectedAppName, curUser }: StoredConnectionRecord): string =>
  `h:${selectedAppName}_${curUser}`;
/** The user's answer whether the device may store his password: "1" yes, "0" no; nothing if he was not asked. */
export const passwordChoice = (userId: string): DeviceValue => deviceValue(`${userId}_isPasswordStore`);

/** Stores the current password for this connection. Rejects if the phone's secure store fails. */
export async function keepPassword(record: StoredConnectionRecord): Promise<void> {
  await nativeShell.writeSecret(keptPasswordName(record), VeltoConstants.currentPassword);
  await passwordChoice(record.curUser).keep('1');
}

/** Number of sign-ins and logouts on this device. */
const counter = deviceValue('counter');
const readCounter = async () => Number.parseInt(await counter.read(), 10) || 0;

export const countSignIn = async (): Promise<unknown> => counter.keep(String((await readCounter()) + 1));

/** At the second start of the app the stored password signs the user in without a question. */
export const isSecondStart = async (): Promise<boolean> => (await readCounter()) === 1;

const storedBuild = (record: StoredConnectionRecord) => deviceValue(`${connectionPrefix(record)}BUILD_NO`);

/** Whether the connection's server has another build than before, so that its cached answers must go. */
async function checkBuildVersion(build: string, record: StoredConnectionRecord): Promise<boolean> {
  const oldBuild = (await storedBuild(record).read()).trim();
  return build !== '' && oldBuild !== '' && !equalsIgnoreCase(build, oldBuild);
}

/** Address of the server at which a user has signed in last. */
export const usedServer = (userId: string): DeviceValue => deviceValue(`${userId}IP`);

/** Stores the connection at the end of a sign-in, and makes it the current one. */
export async function storeConnection(record: StoredConnectionRecord, buildNumber: string): Promise<void> {
  // Cached answers of another server or an older build don't fit any more.
  const { currhostUrl } = retrieveMap(await deviceValue(ownName(record.curUser, record.selectedAppName)).read());
  const isElsewhere = currhostUrl !== '' && currhostUrl !== record.currhostUrl;
  if (isElsewhere || (await checkBuildVersion(buildNumber, record))) await removeCopies();
  await writeConnection(record);
  await storedBuild(record).keep(buildNumber);
  await countSignIn();
  await usedServer(record.curUser).keep(record.currhostUrl);
  // Without a stored password the user types it next time.
  if ((await passwordChoice(record.curUser).read()) === '1')
    await keepPassword(record).catch((error) => writeLog(`The password is not kept: ${messageOf(error)}`));
  await enterConnection(record);
}
