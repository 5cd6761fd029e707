import type { FormField } from '../../contract/index.ts';
import type { ObjDetails } from '../../objects/index.ts';

/** The field that holds a row's worth: the last visible amount that only the server works out. */
export const findWorth = (details: ObjDetails, formNo: number): FormField | undefined =>
  details
    .getLayout(formNo)
    ?.fields.findLast(({ dataType, readOnly, visible }) => dataType === 'decimal' && readOnly && visible);
