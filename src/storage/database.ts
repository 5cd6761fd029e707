import { openDB, type IDBPDatabase, type IDBPObjectStore } from 'idb';
import { plainAlert, writeLog } from '../base/index.ts';

/** The store of all values (`values.ts`), by their keys. Every other store has the documents of one content table. */
export const valueStore = 'VELTOSTORAGE';

/** Names of the stores. All of them are created when the database is first opened. */
const stores = new Set([valueStore]);
let connection: Promise<IDBPDatabase> | undefined;

function createMissingStores(database: IDBPDatabase): void {
  for (const name of stores) {
    if (database.objectStoreNames.contains(name)) continue;
    if (name === valueStore) database.createObjectStore(name, { keyPath: 'keyId' });
    else {
      const documents = database.createObjectStore(name, { keyPath: 'local_id' });
      documents.createIndex('DOC_ID', 'doc_id');
      documents.createIndex('OFFLINE_FILE_NAME', 'offline_file_name');
    }
  }
}

/** Opens the database as it is; one that lacks a store gets it with a new version. */
async function connect(onClosed: () => void, version?: number): Promise<IDBPDatabase> {
  try {
    const database = await openDB('VeltoStorageIDB', version, {
      upgrade: createMissingStores,
      // A store is added, by another page or by this one. That waits until all older connections are closed.
      blocking(_version, _newVersion, event) {
        onClosed();
        (event.target as IDBDatabase).close();
      },
      terminated: onClosed,
    });
    if ([...stores].every((name) => database.objectStoreNames.contains(name))) return database;
    database.close();
    return connect(onClosed, database.version + 1);
  } catch (error) {
    // Another page has made a newer version meanwhile.
    if (version && (error as Error).name === 'VersionError') return connect(onClosed);
    throw error;
  }
}

/** Milliseconds after which the database counts as one that does not open. */
const openingLimit = 10_000;

function open(): Promise<IDBPDatabase> {
  const forget = () => {
    if (connection === opening) connection = undefined;
  };
  const timeout = new Promise<never>((_, reject) =>
    setTimeout(reject, openingLimit, new Error('The database does not answer.')),
  );
  const opening = Promise.race([connect(forget), timeout]);
  // A failure holds for all callers of the next ten seconds, so that they don't wait for the same one.
  opening.catch(() => setTimeout(forget, openingLimit));
  return opening;
}

/**
 * Opens the database, and adds the store if it is new. Rejects when the database does not open, even when the browser
 * never answers.
 */
export function openDatabase(store = valueStore): Promise<IDBPDatabase> {
  if (!stores.has(store)) {
    stores.add(store);
    // A new connection creates the store if it is missing, and `blocking` then closes the present one.
    connection = undefined;
  }
  return (connection ??= open());
}

let hasAlerted = false;

/** Tells the user once that the database does not open. The caller gets the error each time. */
function reportClosed(error: unknown): never {
  if (!window.indexedDB) writeLog('Browser does not support IndexedDB');
  else if (!hasAlerted) plainAlert('Failed to open Database');
  hasAlerted = true;
  throw error;
}

type Store = IDBPObjectStore<unknown, [string], string, 'readwrite'>;

export async function read<T>(store: string, request: (store: Store) => Promise<T>): Promise<T> {
  const database = await openDatabase(store).catch(reportClosed);
  return request(database.transaction(store).store as unknown as Store);
}

/**
 * Changes a store. The commit is sent together with the change, so that a page that is closed right now loses nothing.
 * With "strict" the change is on the disk when this has resolved.
 */
export async function write(
  store: string,
  change: (store: Store) => Promise<unknown>,
  durability: IDBTransactionDurability = 'default',
): Promise<void> {
  const database = await openDatabase(store).catch(reportClosed);
  const transaction = database.transaction(store, 'readwrite', { durability });
  const changed = change(transaction.store as unknown as Store);
  transaction.commit();
  await Promise.all([changed, transaction.done]);
}
