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
let usableStore: PageStore | undefined;

function isWebStorageUsable(): boolean {
  try {
    // A full storage refuses new keys, but it holds data that must not be lost.
    if (localStorage.length > 0) return true;
    localStorage.setItem('VeltoStorageCheck', 'VeltoStoragedummy');
    return localStorage.getItem('VeltoStorageCheck') === 'VeltoStoragedummy';
  } catch {
    return false;
  }
}

/** Web storage; if the browser has none, a map that lives as long as the page. */
export const pageStore = (): PageStore => (usableStore ??= isWebStorageUsable() ? localStorage : memory);
export const isPersistent = (): boolean => pageStore() !== memory;
