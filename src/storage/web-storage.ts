/** The device did not keep a value: whoever wrote it must not go on as if it were saved. */
export class NotSaved extends Error {
  constructor() {
    super('Not saved: the storage of this device is full or switched off.');
  }
}

type PageStore = Pick<Storage, 'getItem' | 'setItem' | 'removeItem' | 'key' | 'length'>;

class PageMemory implements PageStore {
  private readonly items = new Map<string, string>();
  get length() {
    return this.items.size;
  }
  key = (index: number) => [...this.items.keys()][index] ?? null;
  getItem = (key: string) => this.items.get(key) ?? null;
  setItem = (key: string, value: string) => void this.items.set(key, value);
  removeItem = (key: string) => void this.items.delete(key);
}

const memory = new PageMemory();
let chosen: PageStore | undefined;

function isWebStorageUsable(): boolean {
  try {
    // A full one takes no new key, and still holds what must not be lost.
    if (localStorage.length > 0) return true;
    localStorage.setItem('VeltoStorageCheck', 'VeltoStoragedummy');
    return localStorage.getItem('VeltoStorageCheck') === 'VeltoStoragedummy';
  } catch {
    return false;
  }
}

/** Web storage, or a map that lives as long as the page where the browser keeps nothing. */
export const pageStore = (): PageStore => (chosen ??= isWebStorageUsable() ? localStorage : memory);
export const isPersistent = (): boolean => pageStore() !== memory;

/**
 * Beside each value that can be had again stands an item with this in front of its key; it holds the hour of writing.
 * Only such values ever make room for others: everything else here may be work that waits to be sent.
 */
const copyMark = 'VeltoStorageCopy:';
const hour = () => String(Math.floor(Date.now() / 3_600_000));
const roomAtOnce = 256 * 1024;

const allKeys = () => Array.from({ length: pageStore().length }, (_, index) => pageStore().key(index)!);
const isMark = (key: string) => key.startsWith(copyMark);
export const pageKeys = (): string[] => allKeys().filter((key) => !isMark(key));
export const copyKeys = (): string[] => allKeys().filter(isMark).map((mark) => mark.slice(copyMark.length)); // prettier-ignore

export function remove(key: string): void {
  pageStore().removeItem(key);
  pageStore().removeItem(copyMark + key);
}

function write(key: string, value: string, isCopy: boolean): void {
  const store = pageStore();
  const [mark, now] = [copyMark + key, hour()];
  if (!isCopy) store.removeItem(mark);
  else if (store.getItem(mark) !== now) store.setItem(mark, now);
  store.setItem(key, value);
}

/** Removes the oldest copies until about so many characters are free. False when that gave nothing. */
function makeRoom(size: number): boolean {
  const store = pageStore();
  const writtenAt = (key: string) => Number(store.getItem(copyMark + key));
  const oldestFirst = copyKeys().sort((one, other) => writtenAt(one) - writtenAt(other));
  let freed = 0;
  for (const key of oldestFirst) {
    if (freed >= Math.max(size, roomAtOnce)) break;
    freed += store.getItem(key)?.length ?? 0;
    remove(key);
  }
  return freed > 0;
}

/** Writes a value for which older copies make room where there is none. Throws NotSaved when it still does not fit. */
export function save(key: string, value: string, isCopy = false): void {
  for (;;) {
    try {
      return write(key, value, isCopy);
    } catch {
      if (!makeRoom(key.length + value.length)) throw new NotSaved();
    }
  }
}

/** Writes what another store holds already, if there is room. */
export function saveCopy(key: string, value: string): void {
  try {
    write(key, value, true);
  } catch {
    remove(key);
  }
}

/** Web storage as it is, without a user in the key: the place of work that waits to be sent. */
export const rawStore = {
  get: (key: string): string => pageStore().getItem(key) ?? '',
  /** Throws NotSaved when the value was not saved. */
  set(key: string, value: string): void {
    if (!isPersistent()) throw new NotSaved();
    save(key, value);
  },
  remove,
  /** Reads the list afresh, changes it and writes it, in one step. */
  updateList(key: string, change: (list: string[]) => string[]): void {
    const list = rawStore.get(key).split(',').map((item) => item.trim()); // prettier-ignore
    rawStore.set(key, change(list.filter(Boolean)).join(', '));
  },
};
