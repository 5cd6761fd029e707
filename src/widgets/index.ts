export { AnswerNote, failureNote, unreachedReason, type NoteParts } from './answer-note.ts';
export * from './frame/index.ts';
export * from './inputs/index.ts';
export { offerOptions } from './offer-options.ts';
export { createPageFrame } from './page-frame.ts';
export { createObjActions, loadRowData } from './record-actions.ts';
export { showRecordMenu } from './record-menu.ts';
export * from './row-picture.ts';
export * from './row-title.ts';
