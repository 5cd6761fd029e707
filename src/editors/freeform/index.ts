import type { CreateFormPage } from '../core/session.ts';
import { FreeFormPage } from './form-page.ts';

export * from './columns.ts';
export * from './field-controller.ts';
export type { RowOwner } from './inputs.ts';
export * from './success-page.ts';

/** The page of a form's row: its fields with their labels, in the order of the layout. */
export const createFormPage: CreateFormPage = (session, formNo, domId) => new FreeFormPage(session, formNo, domId);
