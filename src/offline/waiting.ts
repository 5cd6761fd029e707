import { openDB, type DBSchema, type IDBPDatabase } from 'idb';
import { isTrue, messageOf, VeltoConstants, VeltoGlobal, writeTraceLog } from '../base/index.ts';
import { getHostUrl } from '../net/index.ts';
import { currentOwner as ownerOfValues, deviceValue, NotSaved } from '../storage/index.ts';
import { listRefusedFiles } from './attachments.ts';
import { listReserved } from './reserved.ts';
import { offlineNews } from './news.ts';
import type { FormTexts } from './transaction.ts';

/** A transaction that waits on the device for the server. */
export interface WaitingTransaction {
  /** Place in the order of sending. */
  place: number;
  /** Id of the user who saved it, in capital letters. Only his sessions on the same server send or show it. */
  userId: string;
  server: string;
  /** Site for which it was saved. Transactions of earlier versions have none. */
  siteCode?: string;
  objName: string;
  /** Object name, "@", local id, "~SEP~" and data key. */
  fileId: string;
  /** Object name and editor id. */
  dataKey: string;
  /** Date or key under which a form finds it again. */
  localId: string;
  /** Id by which the server recognises a transaction that is sent again, so that it saves it only once. */
  offlineId: string;
  /** Type letter of the object. It decides which editor opens the transaction again. */
  objType?: string;
  /** Caching ids of its attachments. */
  attachments: string[];
  /** Number of saves. By it, a sync recognises a transaction that was changed after it was sent, and keeps it. */
  version: number;
  /** Why the server refused it; empty when it did not. */
  failure: string;
  /** Key of its record if the server has it, and only its files still wait. */
  recordKey?: string;
  /** Whether the server has it, also if its answer has named no key. Only the files are still sent. */
  isOnServer?: boolean;
}

interface Schema extends DBSchema {
  /** The waiting transactions. The store keeps this name, because the devices of users have it. */
  kept: {
    key: number;
    value: WaitingTransaction;
    indexes: { owner: [string, string, number]; offlineId: string };
  };
  /** Forms by offline id, apart from the rest, so that a long list is read quickly. */
  forms: { key: string; value: FormTexts };
}

let opening: Promise<IDBPDatabase<Schema>> | undefined;

function close(): void {
  void opening?.then((db) => db.close());
  opening = undefined;
}

/**
 * Waiting transactions have a database of their own. A save is there as a whole or not at all, it is on the disk when
 * it is reported, and it needs no room in web storage, which loses its last seconds when the app is killed.
 */
function database(): Promise<IDBPDatabase<Schema>> {
  opening ??= openDB<Schema>('VeltoWaiting', 1, {
    upgrade(db) {
      const kept = db.createObjectStore('kept', { keyPath: 'place', autoIncrement: true });
      kept.createIndex('owner', ['server', 'userId', 'place']);
      kept.createIndex('offlineId', 'offlineId', { unique: true });
      db.createObjectStore('forms');
      // Asks the browser to keep the app's storage even when the disk gets full.
      void navigator.storage?.persist?.();
    },
    blocking: close,
    terminated: () => (opening = undefined),
  });
  opening.catch(() => (opening = undefined));
  return opening;
}

/** Prefix of the storage keys that belong to the current connection, where the app has several. */
export const connectionPrefix = (): string =>
  isTrue(VeltoConstants.userConnections) ? VeltoGlobal.getInstance().connectionKeyPath : '';

const currentSite = () => ownerOfValues().siteCode ?? '';

/** Owner of what is saved now. The same user id on another server is another user. */
const currentOwner = (): Pick<WaitingTransaction, 'userId' | 'server'> => ({
  userId: VeltoConstants.userId.toUpperCase(),
  server: new URL(getHostUrl(), document.baseURI).host,
});

/** Whether the signed-in user has saved the transaction, for the server of this session. */
export function isOurs({ userId, server }: WaitingTransaction): boolean {
  const owner = currentOwner();
  return userId === owner.userId && server === owner.server;
}

/** Key range of the signed-in user's transactions that are sent after a place. */
function rangeAfter(place: number): IDBKeyRange {
  const { userId, server } = currentOwner();
  return IDBKeyRange.bound([server, userId, place], [server, userId, Infinity], true);
}

/** Prefix of the web-storage keys about an object's waiting transactions. */
export const getOfflineKey = (objName: string): string =>
  isTrue(VeltoConstants.userConnections) ? connectionPrefix() + objName : '';

/** Whether the server has a waiting transaction already, so that only its files are still sent. */
export const isFilesOnly = ({ isOnServer, recordKey }: WaitingTransaction): boolean => isOnServer || Boolean(recordKey);

/** Transactions of the signed-in user, in the order of sending. */
export async function listWaiting(): Promise<WaitingTransaction[]> {
  const places = rangeAfter(0);
  return (await database()).getAllFromIndex('kept', 'owner', places);
}

/** Type letter of an object that was opened on this device. */
export const openedType = (objName: string): string => deviceValue(`${objName}_OFFLINE-OBJTYPE`).text;

/**
 * Type letter of a transaction's object: "S" for a survey, "W" for a wizard, "T" for any other. Earlier versions noted
 * it in web storage only, which may have lost it.
 */
export const objTypeOf = ({ objName, objType }: WaitingTransaction): string =>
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
export async function listStranded(): Promise<WaitingTransaction[]> {
  const { userId, server } = currentOwner();
  const reachable = new Set([server, ...(await findServers()).map(hostOf)]);
  const allUsers = await (await database()).getAll('kept');
  return allUsers.filter((entry) => entry.userId === userId && !reachable.has(entry.server));
}

/** Assigns stranded transactions to the server that the user is signed in to. */
export const takeOver = (stranded: WaitingTransaction[]): Promise<void> =>
  reassign(stranded, { ...currentOwner(), siteCode: currentSite(), failure: '' });

/** Transactions that have been saved for another site. The server would assign them to that of the session. */
export const listForOtherSites = async (siteCode: string): Promise<WaitingTransaction[]> =>
  (await listWaiting()).filter((entry) => !isFilesOnly(entry) && entry.siteCode && entry.siteCode !== siteCode);

/** Notes that the user wants transactions to be sent for another site. */
export const moveToSite = (entries: WaitingTransaction[], siteCode: string): Promise<void> =>
  reassign(entries, { siteCode });

async function reassign(entries: WaitingTransaction[], change: Partial<WaitingTransaction>): Promise<void> {
  const transaction = (await database()).transaction('kept', 'readwrite');
  const current = await Promise.all(entries.map(({ place }) => transaction.store.get(place)));
  // Another page may have moved or deleted some of them.
  const moved = current.filter((entry) => entry !== undefined).map((entry) => ({ ...entry, ...change }));
  await Promise.all([...moved.map((entry) => transaction.store.put(entry)), transaction.done]);
  for (const entry of moved) announce('changed', entry);
}

/** Number of saves in this page. */
let saves = 0;
/** Number of transactions that are read at a time. Reading one costs nearly as much as reading them all. */
const batchSize = 25;

/**
 * Yields waiting transactions in sending order, including those that are saved meanwhile. Transactions that an editor
 * has open are left out, except the one with `ownId`.
 */
export async function* walkWaiting(ownId?: string): AsyncGenerator<[WaitingTransaction, FormTexts]> {
  for (let place = 0; ;) {
    const savesBefore = saves;
    const places = rangeAfter(place);
    const transaction = (await database()).transaction(['kept', 'forms']);
    const batch = await transaction.objectStore('kept').index('owner').getAll(places, batchSize);
    const forms = await Promise.all(batch.map(({ offlineId }) => transaction.objectStore('forms').get(offlineId)));
    if (!batch.length) return;
    const openIds = await listReserved();
    for (const [index, waiting] of batch.entries()) {
      // A save during the loop may have changed one of these transactions, so they are read again.
      if (savesBefore !== saves) break;
      place = waiting.place;
      if (waiting.offlineId === ownId || !openIds.has(waiting.offlineId)) yield [waiting, forms[index] ?? new Map()];
    }
  }
}

export async function readWaitingForms({ offlineId }: WaitingTransaction): Promise<FormTexts> {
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
 * Lists in web storage by which component bundle and page scripts count the waiting and the refused transactions. The
 * transactions are safe even if the lists don't fit.
 */
const waitingList = deviceValue('offlineDataIDList');
const refusedList = deviceValue('offlineDataIDResultList');

/** Writes the lists of waiting and refused transactions anew, and counts what was refused. */
export async function updateWaitingLists(): Promise<void> {
  const waiting = await listWaiting();
  const refused = waiting.filter(({ failure }) => failure);
  await Promise.all([
    waitingList.keep(waiting.map(({ fileId }) => fileId).join(', ')),
    refusedList.keep(refused.map(({ dataKey }) => `${dataKey}_result`).join(', ')),
  ]);
  VeltoGlobal.getInstance().setRefusedCount(refused.length + (await listRefusedFiles()).length);
}

let listTimer = 0;

/** Tells the screens of a change. The lists are written once for all changes that come close together. */
function announce(event: 'changed' | 'gone', transaction: WaitingTransaction): void {
  listTimer ||= window.setTimeout(() => {
    listTimer = 0;
    updateWaitingLists().catch((error) => writeTraceLog(messageOf(error)));
  }, 300);
  offlineNews.emit(event, transaction);
}

/** Details that an editor saves beside the forms. The rest of a `WaitingTransaction` is added when it is stored. */
export type Saved = Omit<
  WaitingTransaction,
  'place' | 'userId' | 'server' | 'siteCode' | 'version' | 'failure' | 'recordKey' | 'isOnServer'
>;

/** Completes a transaction that the device has no room for, so that it can be sent without being stored. */
export const withoutStorage = (saved: Saved): WaitingTransaction => ({
  ...saved,
  ...currentOwner(),
  place: 0,
  version: 0,
  failure: '',
});

/**
 * Stores a transaction on the device. With `isStored` it replaces its earlier save, and keeps that one's place in the
 * order. Rejects with NotSaved when the device can't store it.
 */
export async function storeTransaction(saved: Saved, forms: FormTexts, isStored: boolean): Promise<WaitingTransaction> {
  const waiting = await write(saved, forms, isStored).catch((error) => {
    writeTraceLog(`A transaction was not saved: ${messageOf(error)}`);
    throw new NotSaved();
  });
  saves++;
  announce('changed', waiting);
  return waiting;
}

async function write(saved: Saved, forms: FormTexts, isStored: boolean): Promise<WaitingTransaction> {
  const owner = currentOwner();
  const transaction = (await database()).transaction(['kept', 'forms'], 'readwrite', { durability: 'strict' });
  const store = transaction.objectStore('kept');
  const stored = isStored ? await store.index('offlineId').get(saved.offlineId) : undefined;
  // Files of earlier saves are added, because web storage may have lost its list of them.
  const attachments = [...new Set([...(stored?.attachments ?? []), ...saved.attachments])];
  const version = (stored?.version ?? 0) + 1;
  const siteCode = currentSite();
  const state = { version, failure: '', recordKey: '', isOnServer: false };
  const entry = { ...stored, ...saved, attachments, ...owner, siteCode, ...state };
  // A new transaction gets its place from the store.
  const writing = [
    store.put(entry as WaitingTransaction),
    transaction.objectStore('forms').put(forms, saved.offlineId),
    transaction.done,
  ] as const;
  // Without this, the browser begins to write only after it has reported each request to the page.
  transaction.commit();
  const [place] = await Promise.all(writing);
  return { ...entry, place };
}

/**
 * Notes why the server refused a transaction, or the key of its record. Resolves to false when the transaction is not
 * stored, or was saved again since it was sent: then nothing is noted.
 */
export async function noteVerdict(
  sent: WaitingTransaction,
  verdict: Pick<WaitingTransaction, 'failure' | 'recordKey' | 'isOnServer'>,
): Promise<boolean> {
  const transaction = (await database()).transaction('kept', 'readwrite');
  const answered = { ...sent, ...verdict };
  const isSame = (await transaction.store.get(sent.place))?.version === sent.version;
  if (isSame) await transaction.store.put(answered);
  await transaction.done;
  if (isSame) announce('changed', answered);
  return isSame;
}

/** Removes transactions from the device, except those saved again since they were read. Returns the removed ones. */
export async function removeUnchanged(...finished: WaitingTransaction[]): Promise<WaitingTransaction[]> {
  if (!finished.length) return [];
  const transaction = (await database()).transaction(['kept', 'forms'], 'readwrite');
  const [store, forms] = [transaction.objectStore('kept'), transaction.objectStore('forms')];
  const current = await Promise.all(finished.map(({ place }) => store.get(place)));
  const removed = finished.filter(({ version }, index) => current[index]?.version === version);
  await Promise.all([
    ...removed.flatMap(({ place, offlineId }) => [store.delete(place), forms.delete(offlineId)]),
    transaction.done,
  ]);
  for (const entry of removed) announce('gone', entry);
  return removed;
}
