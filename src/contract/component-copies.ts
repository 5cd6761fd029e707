import { copyMarkPrefix, pageStore } from '../base/index.ts';

/**
 * Key of the list of copies that the component bundle stores in web storage. Their own keys have no common prefix,
 * because other code reads them, too. The list has these keys, and the user and site that the copies belong to. The
 * copies are removed at logout, and when another user or site is found.
 */
const listKey = 'componentCopies';

/**
 * Key of the answer that a component begins with. While there is a copy, the menu opens the component without a
 * network.
 */
export const openingCopyKey = (component: string): string => `${component}_OPENING`;

interface Copies {
  /** The site's code and the user's name. */
  owner: string;
  /** The site's code in a list of an earlier version, which has no `owner`. */
  site?: string;
  keys: string[];
}

function readList(): Copies {
  const [site, user] = ['siteCode', 'userName'].map((key) => pageStore().getItem(key) ?? '');
  const owner = `${site} ${user}`;
  const copies = JSON.parse(pageStore().getItem(listKey) || '{"keys": []}') as Copies;
  if (copies.owner === owner || copies.site === site) return { owner, keys: copies.keys };
  forget(copies.keys);
  return { owner, keys: [] };
}

function forget(keys: string[]): void {
  for (const key of keys) {
    pageStore().removeItem(key);
    pageStore().removeItem(copyMarkPrefix + key);
  }
  pageStore().removeItem(listKey);
}

export const componentCopies = {
  /** Null when there is none, or when the browser keeps nothing. */
  get(key: string): string | null {
    try {
      return readList().keys.includes(key) ? pageStore().getItem(key) : null;
    } catch {
      return null;
    }
  },
  /** Stores a copy, if there is room for it. */
  put(key: string, text: string): void {
    try {
      const { owner, keys } = readList();
      pageStore().setItem(listKey, JSON.stringify({ owner, keys: [...keys.filter((other) => other !== key), key] }));
      pageStore().setItem(copyMarkPrefix + key, String(Math.floor(Date.now() / 3_600_000)));
      pageStore().setItem(key, text);
    } catch {
      componentCopies.remove(key);
    }
  },
  /** Removes a copy. `put` also calls it when there is no room for a new text, so that the older one does not stay. */
  remove(key: string): void {
    try {
      pageStore().removeItem(key);
      pageStore().removeItem(copyMarkPrefix + key);
    } catch {
      // A browser that keeps nothing has nothing to remove.
    }
  },
  clear(): void {
    try {
      forget(readList().keys);
    } catch {
      // A browser that keeps nothing has nothing to clear.
    }
  },
};
