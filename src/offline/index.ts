export {
  addCachingKeyToLocalStorage,
  registerAttachmentUploader,
  syncAttachment,
  type AttachmentUploader,
} from './attachments.ts';
export * from './data-models.ts';
export { connectionPrefix, getOfflineKey, listKept, readKeptForms, tellPages, type KeptTransaction } from './kept.ts';
export * from './news.ts';
export { registerObjectDetails, type ObjectDetails } from './object-details.ts';
export * from './qr-code.ts';
export * from './reopen.ts';
export { isOffline, offlineRoad } from './road.ts';
export {
  getExistingOfflineFileId,
  getOfflineFormDataMap,
  isSyncRequired,
  setLastDCRDate,
  syncTodaysDashboard,
  writeOfflineDataToFile,
} from './save.ts';
export * from './scope-data.ts';
export { joinForms, MVeltoOffline, offlineStates, type FormTexts } from './state.ts';
export * from './sync.ts';
