export * from './columns.ts';
export * from './field-controller.ts';
export { FreeFormPage } from './form-page.ts';
export { createInput, labelOf, type RowOwner } from './inputs.ts';
export { lookupOf } from './lookups.ts';
export * from './success-page.ts';
