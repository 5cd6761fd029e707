import { checkNull, copyMarkPrefix, isCopyMark, isPersistent, messageOf, pageStore, writeLog } from '../base/index.ts';
import { setKeyOwner, userKey } from './keys.ts';
import { database, largerStore, saveWork, type LargerStore } from './larger-store.ts';
import { convertOldMarks } from './old-marks.ts';
import { copyKeys, isMarked, NotSaved, pageKeys, remove, save, saveCopy } from './web-storage.ts';

/*
 * Each value that the app stores is declared once, beside its owner, by one of three functions:
 *
 * - deviceValue(name) belongs to the device and all its users. It stays until its owner removes it.
 * - userWork(name) is what the signed-in user has entered, at this site. It is on the disk when `save` has resolved,
 *   and stays until its owner removes it. ownedWork(name) is the same for work that does not depend on the site.
 * - userCopy(name) is what the server can tell the signed-in user again. It goes when the device is full, and when the
 *   server has a new build.
 *
 * Where a part of the name varies, a function declares it: const pinOf = (userId) => deviceValue(`iPin_${userId}`).
 */

abstract class StoredValue {
  constructor(protected readonly name: string) {}

  /** Key under which the value is stored. It is worked out at each call, as another user may have signed in. */
  protected get key(): string {
    return userKey(this.name);
  }

  /** Null where nothing is stored. Reads answer in the order in which they were asked. */
  find(): Promise<string | null> {
    const found = this.load();
    const answer = lastRead.then(() => found);
    lastRead = answer;
    return answer;
  }

  /** The empty text where nothing is stored. */
  async read(): Promise<string> {
    return (await this.find()) ?? '';
  }

  /** A value that was stored as JSON; `empty` where nothing is stored, or nothing that can be read. */
  async readJson<T>(empty: T): Promise<T> {
    return parseStored(this.name, await this.read(), empty);
  }

  protected abstract load(): Promise<string | null>;
  abstract remove(): Promise<void>;
}

let lastRead: Promise<unknown> = Promise.resolve();

function parseStored<T>(name: string, text: string, empty: T): T {
  if (!text) return empty;
  try {
    return JSON.parse(text) as T;
  } catch (error) {
    writeLog(`${name} cannot be read: ${messageOf(error)}`);
    return empty;
  }
}

/** The value in web storage. */
function pageValue(key: string): string | null {
  const value = pageStore().getItem(key);
  return value === null ? null : checkNull(value);
}

/**
 * Reads a value from the larger store, or else from web storage, where it may have been stored before the app knew its
 * device.
 */
async function loadValue(key: string): Promise<string | null> {
  const found = await largerStore()
    ?.find(key)
    .catch(() => null);
  return found ?? pageValue(key);
}

/** Removes a value from a store. It never fails: a store that cannot remove a value cannot read it either. */
const removeFrom = (store: LargerStore | null, key: string) => store?.remove(key).catch(() => {});

async function removeEverywhere(key: string): Promise<void> {
  remove(key);
  await removeFrom(largerStore(), key);
}

class DeviceValue extends StoredValue {
  protected override get key(): string {
    return this.name;
  }

  /** The value in web storage, without waiting: the empty text where nothing is stored. */
  get text(): string {
    return pageStore().getItem(this.key) ?? '';
  }

  /** The value in web storage, read as JSON; `empty` where nothing is stored, or nothing that can be read. */
  json<T>(empty: T): T {
    return parseStored(this.name, this.text, empty);
  }

  protected load(): Promise<string | null> {
    return loadValue(this.key);
  }

  /** Web storage has the value as soon as this returns. Rejects with NotSaved when the device is full. */
  async save(text: string): Promise<void> {
    save(this.key, text);
    await this.saveInLargerStore(text);
    if (!isPersistent()) throw new NotSaved();
  }

  private async saveInLargerStore(text: string): Promise<void> {
    const store = largerStore();
    // If the value cannot be written, the older one is removed, so that it does not come back.
    await store?.set(this.key, text).catch(() => removeFrom(store, this.key));
  }

  /** Saves a value that the app can do without. Returns false when the device is full. */
  keep(text: string): Promise<boolean> {
    return wasSaved(this.name, this.save(text));
  }

  /** Changes a list of words in one step, so that no other tab's change is lost. Throws NotSaved. */
  changeList(change: (list: string[]) => string[]): void {
    if (!isPersistent()) throw new NotSaved();
    const text = change(this.list).join(', ');
    save(this.key, text);
    void this.saveInLargerStore(text);
  }

  /** The words of a comma-separated list. */
  get list(): string[] {
    return this.text
      .split(',')
      .map((item) => item.trim())
      .filter(Boolean);
  }

  remove(): Promise<void> {
    return removeEverywhere(this.key);
  }
}

class UserWork extends StoredValue {
  /** Reads the value from the browser's database, or else from the stores in which earlier versions have kept it. */
  protected async load(): Promise<string | null> {
    const { key } = this;
    return (await database.find(key).catch(() => null)) ?? loadValue(key);
  }

  /** The value is on the disk when this has resolved. Rejects with NotSaved when the device can't store it. */
  async save(text: string): Promise<void> {
    const { key } = this;
    await saveWork(key, text).catch(() => {
      throw new NotSaved();
    });
    remove(key);
  }

  async remove(): Promise<void> {
    const { key } = this;
    remove(key);
    await Promise.all([removeFrom(database, key), removeFrom(largerStore(), key)]);
  }
}

class OwnedWork extends UserWork {
  protected override get key(): string {
    return this.name;
  }
}

/**
 * Saves a value of the signed-in user. Where there is a larger store, web storage only holds a copy that may be
 * removed.
 */
async function saveUserValue(key: string, text: string, isCopy: boolean): Promise<void> {
  const store = largerStore();
  const saveHere = () => save(key, text, isCopy);
  if (!store) return saveHere();
  saveCopy(key, text);
  await (isCopy ? store.setCopy(key, text) : store.set(key, text)).catch(async () => {
    saveHere();
    await removeFrom(store, key);
  });
}

class UserCopy extends StoredValue {
  protected async load(): Promise<string | null> {
    const { key } = this;
    const found = await loadValue(key);
    const store = largerStore();
    if (found === null || !store || !oldCopiesAreVoid.text || isMarked(key)) return found;
    if (await store.isCopy(key).catch(() => true)) return found;
    // A copy without a mark was stored by an earlier version.
    await this.remove();
    return null;
  }

  /** Saves the copy. Returns false when the device has no room. Web storage has the value as soon as this returns. */
  keep(text: string): Promise<boolean> {
    return wasSaved(this.name, saveUserValue(this.key, text, true));
  }

  remove(): Promise<void> {
    return removeEverywhere(this.key);
  }
}

/** Returns whether a value has been stored. A failure is logged without the value itself. */
const wasSaved = (name: string, stored: Promise<void>): Promise<boolean> =>
  stored.then(
    () => true,
    (error) => {
      writeLog(`${name} is not kept: ${messageOf(error)}`);
      return false;
    },
  );

export type { DeviceValue, UserCopy, UserWork };
export const deviceValue = (name: string): DeviceValue => new DeviceValue(name);
export const userWork = (name: string): UserWork => new UserWork(name);
/** Work that belongs to a user at all his sites. The name says whose it is. */
export const ownedWork = (name: string): UserWork => new OwnedWork(name);
export const userCopy = (name: string): UserCopy => new UserCopy(name);

/** A value of the signed-in user that is declared neither as work nor as a copy. It stays. */
class UserValue extends StoredValue {
  protected load(): Promise<string | null> {
    return loadValue(this.key);
  }
  save(text: string): Promise<void> {
    return saveUserValue(this.key, text, false);
  }
  remove(): Promise<void> {
    return removeEverywhere(this.key);
  }
}
export const userValue = (name: string): UserValue => new UserValue(name);

/** Names of all stored device values, and the keys of users' values among them. */
export async function storedNames(): Promise<string[]> {
  const largerStoreKeys = largerStore()
    ?.keys()
    .catch(() => []);
  return [...new Set([...((await largerStoreKeys) ?? []), ...pageKeys()])].filter((key) => !isCopyMark(key));
}

/**
 * Is '1' when the copies of earlier versions are no longer valid. They have no mark in the larger store, so each one is
 * recognised, and removed, only when a `userCopy` is read.
 */
const oldCopiesAreVoid = deviceValue('oldCopiesAreVoid');

/** Removes the copies of all users: they come from another server or an older build. Everything else stays. */
export async function removeCopies(): Promise<void> {
  await convertOldMarks();
  await oldCopiesAreVoid.keep('1');
  for (const key of copyKeys()) remove(key);
  const store = largerStore();
  const marks = ((await store?.keys()) ?? []).filter(isCopyMark);
  await Promise.all(marks.map((mark) => store!.remove(mark.slice(copyMarkPrefix.length))));
}

/** From now on this page reads and writes the values of this user at this site. */
export async function setOwner(user: string, site: string): Promise<void> {
  setKeyOwner(user, site);
  void convertOldMarks().catch((error) => writeLog(`Copies of an earlier version stay: ${messageOf(error)}`));
  await Promise.all([deviceValue('userName').keep(user), deviceValue('siteCode').keep(site)]);
}
