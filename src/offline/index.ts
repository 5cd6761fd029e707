export { addCachingKeyToLocalStorage, listRefusedFiles, removeRefusedFile, syncAttachment } from './attachments.ts';
export * from './data-models.ts';
export { defineDrafts, loadDrafts } from './drafts.ts';
export { release, reserve } from './reserved.ts';
export {
  belongsToWaiting,
  connectionPrefix,
  isFilesOnly,
  listForOtherSites,
  listWaiting,
  listStranded,
  moveToSite,
  objTypeOf,
  readWaitingForms,
  registerServers,
  takeOver,
  updateWaitingLists,
  type WaitingTransaction,
} from './waiting.ts';
export * from './news.ts';
export { registerObjectDetails, type ObjectDetails } from './object-details.ts';
export * from './qr-code.ts';
export * from './reopen.ts';
export { findWaiting, syncTodaysDashboard, visitObject, writeOfflineDataToFile } from './save.ts';
export * from './scope-data.ts';
export { joinForms, MVeltoOffline, type FormTexts } from './transaction.ts';
export * from './sync.ts';
export {
  currentApplicationAndSite,
  dropUnfinished,
  findUnfinishedChanges,
  forgetChanges,
  keepUnfinished,
  listUnfinishedFiles,
  unfinishedTransactions,
} from './unfinished.ts';
export { registerAttachmentUploader, type AttachmentUploader, type RefusedFile } from './uploader/index.ts';
