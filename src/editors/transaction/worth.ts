import type { FormField } from '../../contract/index.ts';
import type { ObjDetails } from '../../objects/index.ts';
import { findWorthField } from '../../transactions/index.ts';

/** The field that holds the worth of a form's rows. */
export const findWorth = (details: ObjDetails, formNo: number): FormField | undefined =>
  findWorthField(details.getLayout(formNo)?.fields ?? []);
