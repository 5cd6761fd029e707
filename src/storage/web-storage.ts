import { copyMarkPrefix, isCopyMark, pageStore } from '../base/index.ts';

/** The value was not stored. The caller must not go on as if it were. */
export class NotSaved extends Error {
  constructor() {
    super('Not saved: the storage of this device is full or switched off.');
  }
}

/** The present hour, counted from 1970. Marks of copies hold it, so that the oldest copies are removed first. */
export const currentHour = (): string => String(Math.floor(Date.now() / 3_600_000));
/** Characters that are freed at once, so that the next values find room without a search for old copies. */
const roomAtOnce = 256 * 1024;

/**
 * Prefix of the marks of earlier versions. They stand beside every value that may be XML or JSON, also if the user has
 * entered it, and beside every value that a larger store has too.
 */
export const oldCopyMark = 'VeltoStorageCopy:';

export const allKeys = (): string[] => [...Array(pageStore().length).keys()].map((index) => pageStore().key(index)!);
export const pageKeys = (): string[] => allKeys().filter((key) => !isCopyMark(key) && !key.startsWith(oldCopyMark));
export const copyKeys = (): string[] =>
  allKeys()
    .filter(isCopyMark)
    .map((mark) => mark.slice(copyMarkPrefix.length));

export const isMarked = (key: string): boolean => pageStore().getItem(copyMarkPrefix + key) !== null;

export function remove(key: string): void {
  for (const item of [key, copyMarkPrefix + key, oldCopyMark + key]) pageStore().removeItem(item);
}

function write(key: string, value: string, isCopy: boolean): void {
  const store = pageStore();
  const [mark, now] = [copyMarkPrefix + key, currentHour()];
  if (!isCopy) store.removeItem(mark);
  else if (store.getItem(mark) !== now) store.setItem(mark, now);
  store.setItem(key, value);
}

/** Removes the oldest copies until about `size` characters are free. Returns false if there were no copies. */
function makeRoom(size: number): boolean {
  const store = pageStore();
  const writtenAt = (key: string) => Number(store.getItem(copyMarkPrefix + key));
  const oldestFirst = copyKeys().sort((one, other) => writtenAt(one) - writtenAt(other));
  let freed = 0;
  for (const key of oldestFirst) {
    if (freed >= Math.max(size, roomAtOnce)) break;
    freed += store.getItem(key)?.length ?? 0;
    remove(key);
  }
  return freed > 0;
}

/** Stores a value. If the storage is full, older copies are removed for it. Throws NotSaved if that isn't enough. */
export function save(key: string, value: string, isCopy = false): void {
  for (;;) {
    try {
      return write(key, value, isCopy);
    } catch {
      if (!makeRoom(key.length + value.length)) throw new NotSaved();
    }
  }
}

/** Stores a copy of what another store holds already, if there is room. */
export function saveCopy(key: string, value: string): void {
  try {
    write(key, value, true);
  } catch {
    remove(key);
  }
}
