import { debugLog, DynamicHashMap } from '../base/index.ts';
import { openDatabase } from './database.ts';
import { documentStore, VeltoStorageIndexedDB } from './indexed-db.ts';
import { pageStore, save } from './web-storage.ts';

/** Tells the extension module and the sign-in whether documents can lie in the browser's database. */
export async function recordPreference(): Promise<void> {
  const store = documentStore(VeltoStorageIndexedDB.getTableName());
  const created = await openDatabase(store).then(
    () => 'Yes',
    () => 'No',
  );
  save('Preference', `isIndexedDbSupported=Yes&isTableCreated=${created}&isBlobSupported=No`);
}

/**
 * Returns "Yes" or "No" by name, read from the record by the order of its values. Empty when there is no record that
 * can be read.
 */
export function getPreference(): DynamicHashMap {
  const values = (pageStore().getItem('Preference') ?? '').split('&').map((part) => part.split('=')[1]);
  const [isIDBSupported, isTableCreated, isBlobSupported] = values;
  if (isIDBSupported && isTableCreated && isBlobSupported)
    return DynamicHashMap.of<string | null>({ isIDBSupported, isTableCreated, isBlobSupported });
  debugLog(`Exception in getPreference [${values.length} values]`);
  return new DynamicHashMap();
}
