import type { FormField } from '../../contract/index.ts';
import type { ObjDetails } from '../../objects/index.ts';

/** The last amount that only the server works out tells what a row is worth. */
export const findWorth = (details: ObjDetails, formNo: number): FormField | undefined =>
  details
    .getLayout(formNo)
    ?.fields.findLast(({ dataType, readOnly, visible }) => dataType === 'decimal' && readOnly && visible);
