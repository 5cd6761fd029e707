import { openDB, type DBSchema, type IDBPDatabase } from 'idb';
import { isTrue, messageOf, VeltoConstants, VeltoGlobal, writeTraceLog } from '../base/index.ts';
import { getHostUrl } from '../net/index.ts';
import { deviceValue, NotSaved } from '../storage/index.ts';
import { listHeld } from './holds.ts';
import { offlineNews } from './news.ts';
import type { FormTexts } from './transaction.ts';

/** A transaction that waits on the device for the server. */
export interface KeptTransaction {
  /** Place in the order of sending. */
  place: number;
  /** Id of the user who saved it, in capital letters. Only his sessions on the same server send or show it. */
  userId: string;
  server: string;
  objName: string;
  /** Object name, "@", local id, "~SEP~" and data key. */
  fileId: string;
  /** Object name and editor id. */
  dataKey: string;
  /** Date or key under which a form finds it again. */
  localId: string;
  /** Id by which the server recognises a transaction that is sent again, so that it saves it only once. */
  offlineId: string;
  /** Type letter of the object, which tells the editor that opens it again. */
  objType?: string;
  /** Caching ids of its attachments. */
  attachments: string[];
  /** Number of saves. By it, a sync recognises a transaction that was changed after it was sent, and keeps it. */
  version: number;
  /** Why the server refused it; empty when it did not. */
  failure: string;
}

interface Schema extends DBSchema {
  kept: {
    key: number;
    value: KeptTransaction;
    indexes: { owner: [string, string, number]; offlineId: string };
  };
  /** Forms by offline id, apart from the rest, so that a long list is read quickly. */
  forms: { key: string; value: FormTexts };
}

let opened: Promise<IDBPDatabase<Schema>> | undefined;

function close(): void {
  void opened?.then((db) => db.close());
  opened = undefined;
}

/**
 * Waiting transactions have a database of their own. A save is there as a whole or not at all, it is on the disk when
 * it is reported, and it needs no room in web storage, which loses its last seconds when the app is killed.
 */
function database(): Promise<IDBPDatabase<Schema>> {
  opened ??= openDB<Schema>('VeltoWaiting', 1, {
    upgrade(db) {
      const kept = db.createObjectStore('kept', { keyPath: 'place', autoIncrement: true });
      kept.createIndex('owner', ['server', 'userId', 'place']);
      kept.createIndex('offlineId', 'offlineId', { unique: true });
      db.createObjectStore('forms');
      // Else a browser may clear it when the disk gets full.
      void navigator.storage?.persist?.();
    },
    blocking: close,
    terminated: () => (opened = undefined),
  });
  opened.catch(() => (opened = undefined));
  return opened;
}

/** Prefix of the storage keys that belong to the current connection, where the app has several. */
export const connectionPrefix = (): string =>
  isTrue(VeltoConstants.userConnections) ? VeltoGlobal.getInstance().connectionKeyPath : '';

/** The same user id on another server is another user. */
const currentOwner = (): Pick<KeptTransaction, 'userId' | 'server'> => ({
  userId: VeltoConstants.userId.toUpperCase(),
  server: new URL(getHostUrl(), document.baseURI).host,
});

export function isOurs({ userId, server }: KeptTransaction): boolean {
  const owner = currentOwner();
  return userId === owner.userId && server === owner.server;
}

/** The signed-in user's transactions that are sent after the one at that place. */
function placesBehind(place: number): IDBKeyRange {
  const { userId, server } = currentOwner();
  return IDBKeyRange.bound([server, userId, place], [server, userId, Infinity], true);
}

/** Prefix of the web-storage keys about an object's waiting transactions. */
export const getOfflineKey = (objName: string): string =>
  isTrue(VeltoConstants.userConnections) ? connectionPrefix() + objName : '';

/** Transactions of the signed-in user, in the order of sending. */
export async function listKept(): Promise<KeptTransaction[]> {
  const all = placesBehind(0);
  return (await database()).getAllFromIndex('kept', 'owner', all);
}

/** Type letter of an object that was opened on this device. */
export const openedType = (objName: string): string => deviceValue(`${objName}_OFFLINE-OBJTYPE`).text;

/** "S" for a survey, "W" for a wizard. Earlier versions noted it in web storage only, which may have lost it. */
export const objTypeOf = ({ objName, objType }: KeptTransaction): string =>
  (objType || openedType(objName) || 'T').toUpperCase();

let findServers = async (): Promise<string[]> => [];

/** Registers the function that gives the server addresses of the stored connections, which a higher floor keeps. */
export function registerServers(finder: typeof findServers): void {
  findServers = finder;
}

/** Host of an address; the empty text when the address is not valid. */
function hostOf(address: string): string {
  try {
    return new URL(address, document.baseURI).host;
  } catch {
    return '';
  }
}

/**
 * Transactions that the user has saved for an address which none of his connections has any more: his company has moved
 * its server, for instance. No session sends them until he takes them over.
 */
export async function listStranded(): Promise<KeptTransaction[]> {
  const { userId, server } = currentOwner();
  const reachable = new Set([server, ...(await findServers()).map(hostOf)]);
  const all = await (await database()).getAll('kept');
  return all.filter((kept) => kept.userId === userId && !reachable.has(kept.server));
}

/** Assigns stranded transactions to the server that the user is signed in to. */
export async function takeOver(stranded: KeptTransaction[]): Promise<void> {
  const transaction = (await database()).transaction('kept', 'readwrite');
  const found = await Promise.all(stranded.map(({ place }) => transaction.store.get(place)));
  // Another page may have moved or deleted some of them.
  const moved = found.filter((kept) => kept !== undefined).map((kept) => ({ ...kept, ...currentOwner(), failure: '' }));
  await Promise.all([...moved.map((kept) => transaction.store.put(kept)), transaction.done]);
  for (const kept of moved) tell('kept', kept);
}

let saves = 0;
/** Transactions that are read at a time. Reading one costs nearly as much as reading them all. */
const portion = 25;

/**
 * Yields waiting transactions in sending order, including those that are saved meanwhile. Transactions that an editor
 * has open are left out, except `own`.
 */
export async function* walkKept(own?: string): AsyncGenerator<[KeptTransaction, FormTexts]> {
  for (let place = 0; ;) {
    const seen = saves;
    const behind = placesBehind(place);
    const transaction = (await database()).transaction(['kept', 'forms']);
    const some = await transaction.objectStore('kept').index('owner').getAll(behind, portion);
    const forms = await Promise.all(some.map(({ offlineId }) => transaction.objectStore('forms').get(offlineId)));
    if (!some.length) return;
    const held = await listHeld();
    for (const [index, kept] of some.entries()) {
      // A save during the loop may have changed one of these transactions, so they are read again.
      if (seen !== saves) break;
      place = kept.place;
      if (kept.offlineId === own || !held.has(kept.offlineId)) yield [kept, forms[index] ?? new Map()];
    }
  }
}

export async function readKeptForms({ offlineId }: KeptTransaction): Promise<FormTexts> {
  return (await (await database()).get('forms', offlineId)) ?? new Map();
}

const waitingKeys =
  /^offlineDataID|_ATTACH_CACHING_IDS$|_OFFLINE-(OBJTYPE|DISPMETADATA)$|_(temp|upload)_images_url$|_title$|_DCR_DATE/;

/**
 * Whether a web-storage key belongs to waiting transactions: to their lists, their files, or how they are shown and
 * opened.
 */
export const belongsToWaiting = (key: string): boolean => waitingKeys.test(key);

/**
 * Lists of waiting and refused transactions for other scripts. The transactions are safe even if the lists don't fit.
 */
const waitingList = deviceValue('offlineDataIDList');
const refusedList = deviceValue('offlineDataIDResultList');

/** Component bundle and page scripts count what waits, and what the server refused, by two lists in web storage. */
export async function tellPages(): Promise<void> {
  const kept = await listKept();
  const failed = kept.filter(({ failure }) => failure);
  await Promise.all([
    waitingList.keep(kept.map(({ fileId }) => fileId).join(', ')),
    refusedList.keep(failed.map(({ dataKey }) => `${dataKey}_result`).join(', ')),
  ]);
}

let telling = 0;

/** Writes the lists once for all changes that come close together. */
function tell(news: 'kept' | 'gone', kept: KeptTransaction): void {
  telling ||= window.setTimeout(() => {
    telling = 0;
    tellPages().catch((error) => writeTraceLog(messageOf(error)));
  }, 300);
  offlineNews.emit(news, kept);
}

export type Saved = Omit<KeptTransaction, 'place' | 'userId' | 'server' | 'version' | 'failure'>;

/** Describes a transaction that the device has no room for, so that it can be sent without being stored. */
export const withoutPlace = (saved: Saved): KeptTransaction => ({
  ...saved,
  ...currentOwner(),
  place: 0,
  version: 0,
  failure: '',
});

/**
 * Stores a transaction on the device. One that is saved again keeps its place in the order. Rejects with NotSaved when
 * the device can't store it.
 */
export async function keep(saved: Saved, forms: FormTexts, isKept: boolean): Promise<KeptTransaction> {
  const kept = await write(saved, forms, isKept).catch((error) => {
    writeTraceLog(`A transaction was not kept: ${messageOf(error)}`);
    throw new NotSaved();
  });
  saves++;
  tell('kept', kept);
  return kept;
}

async function write(saved: Saved, forms: FormTexts, isKept: boolean): Promise<KeptTransaction> {
  const owner = currentOwner();
  const transaction = (await database()).transaction(['kept', 'forms'], 'readwrite', { durability: 'strict' });
  const store = transaction.objectStore('kept');
  const before = isKept ? await store.index('offlineId').get(saved.offlineId) : undefined;
  // Files of earlier saves are added, because web storage may have lost its list of them.
  const attachments = [...new Set([...(before?.attachments ?? []), ...saved.attachments])];
  const entry = { ...before, ...saved, attachments, ...owner, version: (before?.version ?? 0) + 1, failure: '' };
  // A new one gets its place from the store.
  const writing = [
    store.put(entry as KeptTransaction),
    transaction.objectStore('forms').put(forms, saved.offlineId),
    transaction.done,
  ] as const;
  // Otherwise the browser begins to write only after it has told the page of each request.
  transaction.commit();
  const [place] = await Promise.all(writing);
  return { ...entry, place };
}

/** Notes why the server refused a transaction, unless it was saved again since it was sent. */
export async function noteFailure(kept: KeptTransaction, failure: string): Promise<void> {
  const transaction = (await database()).transaction('kept', 'readwrite');
  const refused = { ...kept, failure };
  const isSame = (await transaction.store.get(kept.place))?.version === kept.version;
  if (isSame) await transaction.store.put(refused);
  await transaction.done;
  if (isSame) tell('kept', refused);
}

/** Takes transactions off the device, but for those that were saved again since they were read. Gives what is gone. */
export async function drop(...leaving: KeptTransaction[]): Promise<KeptTransaction[]> {
  if (!leaving.length) return [];
  const transaction = (await database()).transaction(['kept', 'forms'], 'readwrite');
  const [store, forms] = [transaction.objectStore('kept'), transaction.objectStore('forms')];
  const current = await Promise.all(leaving.map(({ place }) => store.get(place)));
  const gone = leaving.filter(({ version }, index) => current[index]?.version === version);
  await Promise.all([
    ...gone.flatMap(({ place, offlineId }) => [store.delete(place), forms.delete(offlineId)]),
    transaction.done,
  ]);
  for (const kept of gone) tell('gone', kept);
  return gone;
}
