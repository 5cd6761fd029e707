export * from './facade.ts';
export { contentTableKey, VeltoIDBCache, VeltoStorageIndexedDB, type ContentRecord } from './indexed-db.ts';
export { getPreference } from './preference.ts';
export { isPersistent, NotSaved, rawStore } from './web-storage.ts';
