import { copyMarkPrefix, equalsIgnoreCase, isPersistent, VeltoGlobal } from '../base/index.ts';
import { valueStore, write } from './database.ts';
import { logAndThrow } from './failures.ts';
import { VeltoStorageIndexedDB } from './indexed-db.ts';
import { VeltoNativeSqliteDB } from './native-sqlite.ts';
import { currentHour } from './web-storage.ts';

/** A store with more room than web storage. A copy has its mark beside it, as in web storage. */
export interface LargerStore {
  find(key: string): Promise<string | null>;
  set(key: string, value: string): Promise<void>;
  setCopy(key: string, value: string): Promise<void>;
  isCopy(key: string): Promise<boolean>;
  /** Removes the mark too. */
  remove(key: string): Promise<void>;
  /** Returns the keys of all values and marks. */
  keys(): Promise<string[]>;
}

/** Keys of values that have a mark, as far as this page has looked. */
const copies = new Set<string>();

async function hasMark(store: LargerStore, key: string): Promise<boolean> {
  if (!copies.has(key) && (await store.find(copyMarkPrefix + key)) !== null) copies.add(key);
  return copies.has(key);
}

const cannotWrite = logAndThrow('Error writing to IndexedDB%');

/** The browser's database. */
export const database: LargerStore = {
  find: VeltoStorageIndexedDB.getIndexedDBStoreItem,
  set: VeltoStorageIndexedDB.setIndexedDBStoreItem,
  setCopy: (key, value) =>
    write(valueStore, (store) =>
      Promise.all([
        store.put({ keyId: copyMarkPrefix + key, keyValue: currentHour() }),
        store.put({ keyId: key, keyValue: value }),
      ]),
    ).catch(cannotWrite),
  isCopy: (key) => hasMark(database, key),
  async remove(key) {
    copies.delete(key);
    await write(valueStore, (store) => Promise.all([store.delete(copyMarkPrefix + key), store.delete(key)])).catch(
      logAndThrow('Error while removing from IndexedDB: %'),
    );
  },
  keys: VeltoStorageIndexedDB.getIndexedDBStoreKeys,
};

/** Saves what the user has entered: it is on the disk when this has resolved. */
export const saveWork = (key: string, value: string): Promise<void> =>
  write(
    valueStore,
    (store) => Promise.all([store.delete(copyMarkPrefix + key), store.put({ keyId: key, keyValue: value })]),
    'strict',
  ).catch(cannotWrite);

const sqlite = new VeltoNativeSqliteDB('SQLITEDB', 'SQLITESTORAGE');

/** The native shell's database. */
const shell: LargerStore = {
  find: (key) => sqlite.getItem(key),
  set: (key, value) => sqlite.insertDataItemOnNative(key, value),
  async setCopy(key, value) {
    // Writes the mark first: a copy without one would count as work.
    if (!copies.has(key)) await sqlite.insertDataItemOnNative(copyMarkPrefix + key, currentHour());
    copies.add(key);
    await sqlite.insertDataItemOnNative(key, value);
  },
  isCopy: (key) => hasMark(shell, key),
  async remove(key) {
    copies.delete(key);
    await sqlite.removeItem(key);
    await sqlite.removeItem(copyMarkPrefix + key);
  },
  keys: () => sqlite.getKeys(),
};

/**
 * The store behind web storage, for device values and copies. Null where web storage stands alone. Chosen anew for each
 * call, as the first calls come before the app knows its device.
 */
export function largerStore(): LargerStore | null {
  const state = VeltoGlobal.getInstance();
  if (equalsIgnoreCase(state.callerInterface, 'BROWSER') || state.isHostedMode())
    return isPersistent() ? database : null;
  return state.deviceOS === 'Other' ? null : shell;
}
