export * from './facade.ts';
export { contentTableKey, VeltoIDBCache, VeltoStorageIndexedDB, type ContentRecord } from './indexed-db.ts';
export { currentOwner } from './keys.ts';
export { lastSignIn } from './last-sign-in.ts';
export { getPreference } from './preference.ts';
export {
  deviceValue,
  ownedWork,
  removeCopies,
  setOwner,
  storedNames,
  userCopy,
  userWork,
  type DeviceValue,
  type UserCopy,
  type UserWork,
} from './values.ts';
export { NotSaved, pageKeys } from './web-storage.ts';
