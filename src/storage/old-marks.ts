import { copyMarkPrefix, pageStore } from '../base/index.ts';
import { componentCopies } from '../contract/index.ts';
import { valueStore, write } from './database.ts';
import { largerStore } from './larger-store.ts';
import { allKeys, currentHour, oldCopyMark } from './web-storage.ts';

/** Adds a value to the database, unless it has one under this key: that one is newer. */
const addToDatabase = (key: string, value: string) =>
  write(valueStore, (store) => store.add({ keyId: key, keyValue: value })).catch((error: Error) => {
    if (error.name !== 'ConstraintError') throw error;
  });

/**
 * Makes room in web storage after an update. Values that an earlier version has marked there may be work, so each is
 * stored in the database before it may be removed. Called once the app knows its device.
 */
export async function convertOldMarks(): Promise<void> {
  const marks = allKeys().filter((key) => key.startsWith(oldCopyMark));
  if (!marks.length) return;
  const largerStoreKeys = new Set(await largerStore()?.keys());
  for (const mark of marks) {
    const key = mark.slice(oldCopyMark.length);
    const value = pageStore().getItem(key);
    // Copies of the component bundle can be loaded again, so they don't need this.
    if (value !== null && !largerStoreKeys.has(key) && componentCopies.get(key) === null)
      await addToDatabase(key, value);
    pageStore().removeItem(mark);
    if (value !== null) pageStore().setItem(copyMarkPrefix + key, currentHour());
  }
}
