export { findLookupField, getEntryFields } from './choosing.ts';
export * from './laid-aside.ts';
export { findLocalChanges, forgetLocalItemChange, registerLocalItemChange } from './local-change.ts';
export * from './service-handler.ts';
export * from './open-transaction.ts';
export { newEditorId } from './request.ts';
export type { SubForm } from './sub-forms.ts';
export * from './summary.ts';
export * from './worth.ts';
