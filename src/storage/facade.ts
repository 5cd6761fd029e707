import { checkNull, equalsIgnoreCase, VeltoGlobal } from '../base/index.ts';
import { VeltoStorageIndexedDB } from './indexed-db.ts';
import { effectiveKey, globalKeys, isGlobal } from './keys.ts';
import { VeltoNativeSqliteDB } from './native-sqlite.ts';
import { copyKeys, isPersistent, pageKeys, pageStore, remove, save, saveCopy } from './web-storage.ts';

/** A store behind web storage. Where there is one, web storage holds copies. */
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

/** Chosen afresh for each call: the app learns its device and mode only after the first ones. */
function backEnd(): BackEnd | null {
  const state = VeltoGlobal.getInstance();
  if (equalsIgnoreCase(state.callerInterface, 'BROWSER') || state.isHostedMode())
    return isPersistent() ? database : null;
  return state.deviceOS === 'Other' ? null : shell;
}

/** What web storage holds under a key: the only value where there is no store behind it. */
function pageValue(at: string): string | null {
  const value = pageStore().getItem(at);
  return value === null ? null : checkNull(value);
}

/** A value that the store behind lacks or does not give may have been written before the app knew its device. */
async function find(at: string): Promise<string | null> {
  const found = await backEnd()?.find(at).catch(() => null); // prettier-ignore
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
      // An older value must not come back from behind. A store that cannot remove it cannot read it either.
      await store.remove(at).catch(() => {});
    });
  },

  async removeItem(key: string): Promise<void> {
    const at = effectiveKey(key);
    remove(at);
    await backEnd()?.remove(at);
  },

  /** What web storage holds under the plain key: a global one, or one that was written without the facade. */
  getItemSync: (key: string): string | null => pageStore().getItem(key),

  /** Keys as they lie on the device, with user and site; also those written without the facade. */
  async getKeys(): Promise<string[]> {
    const behind = backEnd()?.keys().catch(() => []); // prettier-ignore
    return [...new Set([...((await behind) ?? []), ...pageKeys()])];
  },

  /** Removes the cached answers of all users. Work that waits to be sent and what all users share stay. */
  async removeAnswers(): Promise<void> {
    for (const key of copyKeys()) remove(key);
    const store = backEnd();
    const behind = (await store?.keys()) ?? [];
    await Promise.all(behind.filter((key) => !isGlobal(key)).map((key) => store!.remove(key)));
  },

  globalKeys,
  /** Makes a key one that all users of the device share, as long as the page lives. */
  addGlobalKey: (key: string): void => void globalKeys.add(key),
};
