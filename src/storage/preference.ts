import { debugLog, DynamicHashMap, pageStore } from '../base/index.ts';
import { openDatabase } from './database.ts';
import { documentStore, VeltoStorageIndexedDB } from './indexed-db.ts';
import { save } from './web-storage.ts';

/** Records whether the browser's database can store documents. The extension module reads it. */
export async function recordPreference(): Promise<void> {
  const store = documentStore(VeltoStorageIndexedDB.getTableName());
  const created = await openDatabase(store).then(
    () => 'Yes',
    () => 'No',
  );
  save('Preference', `isIndexedDbSupported=Yes&isTableCreated=${created}&isBlobSupported=No`);
}

/**
 * Returns the recorded answers, "Yes" or "No", by name. They are read by their order, because the
 * record has another name for the first one. The map is empty when there is no record that can be read.
 */
export function getPreference(): DynamicHashMap {
  const values = (pageStore().getItem('Preference') ?? '').split('&').map((part) => part.split('=')[1]);
  const [isIDBSupported, isTableCreated, isBlobSupported] = values;
  if (isIDBSupported && isTableCreated && isBlobSupported)
    return DynamicHashMap.of<string | null>({ isIDBSupported, isTableCreated, isBlobSupported });
  debugLog(`Exception in getPreference [${values.length} values]`);
  return new DynamicHashMap();
}
