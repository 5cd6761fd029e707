export { findWorth } from './fields.ts';
export * from './laid-aside.ts';
export { findLocalItemChange, forgetLocalItemChange } from './local-change.ts';
export * from './service-handler.ts';
export * from './session.ts';
export type { SubForm } from './sub-forms.ts';
export * from './summary.ts';
