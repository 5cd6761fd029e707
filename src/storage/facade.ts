import { checkNull, equalsIgnoreCase, messageOf, VeltoGlobal, writeLog } from '../base/index.ts';
import { VeltoStorageIndexedDB } from './indexed-db.ts';
import { effectiveKey, globalKeys, isGlobal, setOwner } from './keys.ts';
import { VeltoNativeSqliteDB } from './native-sqlite.ts';
import { copyKeys, isPersistent, pageKeys, pageStore, remove, save, saveCopy } from './web-storage.ts';

/** A larger store behind web storage, which then only holds copies. */
interface BackEnd {
  find(key: string): Promise<string | null>;
  set(key: string, value: string): Promise<void>;
  remove(key: string): Promise<void>;
  keys(): Promise<string[]>;
}

const database: BackEnd = {
  find: VeltoStorageIndexedDB.getIndexedDBStoreItem,
  set: VeltoStorageIndexedDB.setIndexedDBStoreItem,
  remove: VeltoStorageIndexedDB.removeIndexedDbItem,
  keys: VeltoStorageIndexedDB.getIndexedDBStoreKeys,
};

const sqlite = new VeltoNativeSqliteDB('SQLITEDB', 'SQLITESTORAGE');
const shell: BackEnd = {
  find: (key) => sqlite.getItem(key),
  set: (key, value) => sqlite.insertDataItemOnNative(key, value),
  remove: (key) => sqlite.removeItem(key),
  keys: () => sqlite.getKeys(),
};

/** Chosen anew for each call, as the first calls come before the app knows its device. */
function backEnd(): BackEnd | null {
  const state = VeltoGlobal.getInstance();
  if (equalsIgnoreCase(state.callerInterface, 'BROWSER') || state.isHostedMode())
    return isPersistent() ? database : null;
  return state.deviceOS === 'Other' ? null : shell;
}

/** The value in web storage. */
function pageValue(at: string): string | null {
  const value = pageStore().getItem(at);
  return value === null ? null : checkNull(value);
}

/** Looks into web storage too, since the value may have been stored before the app knew its device. */
async function find(at: string): Promise<string | null> {
  const found = await backEnd()
    ?.find(at)
    .catch(() => null);
  return found ?? pageValue(at);
}

let lastRead: Promise<unknown> = Promise.resolve();

/** Server answers are XML or JSON, and can be asked for again. */
const isAnswer = (value: string) => /^\s*[<{[]/.test(value);

/** Key/value storage of the signed-in user on the site at hand. */
export const VeltoStorage = {
  /** An absent key reads as the empty text. */
  getItem: async (key: string): Promise<string> => (await VeltoStorage.findItem(key)) ?? '',

  /** Null for an absent key. Reads answer in the order in which they were asked. */
  findItem(key: string): Promise<string | null> {
    const found = find(effectiveKey(key));
    const answer = lastRead.then(() => found);
    lastRead = answer;
    return answer;
  },

  /** Rejects with NotSaved when the value was not saved. Web storage has it as soon as this returns. */
  async setItem(key: string, value: string): Promise<void> {
    const at = effectiveKey(key);
    const store = backEnd();
    const isPersonal = at !== key;
    const saveHere = () => save(at, value, isPersonal && isAnswer(value));
    if (store && isPersonal) saveCopy(at, value);
    else saveHere();
    await store?.set(at, value).catch(async () => {
      saveHere();
      // The larger store may hold an older value, which must not come back. If it can't remove it, it can't read it
      // either.
      await store.remove(at).catch(() => {});
    });
  },

  /** Stores a copy of what the server has told. A full device is no error here. */
  keepCopy: (key: string, value: string): Promise<void> =>
    VeltoStorage.setItem(key, value).catch((error) => writeLog(`${key} is not kept: ${messageOf(error)}`)),

  async removeItem(key: string): Promise<void> {
    const at = effectiveKey(key);
    remove(at);
    await backEnd()?.remove(at);
  },

  /** The value in web storage under exactly this key: that of a global key, or one stored without this facade. */
  getItemSync: (key: string): string | null => pageStore().getItem(key),

  /** All keys as they are stored, with user and site, also those stored without this facade. */
  async getKeys(): Promise<string[]> {
    const behind = backEnd()
      ?.keys()
      .catch(() => []);
    return [...new Set([...((await behind) ?? []), ...pageKeys()])];
  },

  /** Removes the cached answers of all users. Work that waits to be sent and what all users share stay. */
  async removeAnswers(): Promise<void> {
    for (const key of copyKeys()) remove(key);
    const store = backEnd();
    const behind = (await store?.keys()) ?? [];
    await Promise.all(behind.filter((key) => !isGlobal(key)).map((key) => store!.remove(key)));
  },

  /** From now on this page reads and writes the values of this user at this site. */
  async setOwner(userName: string, siteCode: string): Promise<void> {
    setOwner(userName, siteCode);
    const written = Object.entries({ userName, siteCode }).map(([key, value]) => VeltoStorage.keepCopy(key, value));
    await Promise.all(written);
  },

  globalKeys,
  /** Marks a key as shared by all users of the device, until the page closes. */
  addGlobalKey: (key: string): void => void globalKeys.add(key),
};
