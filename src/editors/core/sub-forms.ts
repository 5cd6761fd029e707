import type { RowValues, TransactionRow } from '../../contract/index.ts';
import { getPrimaryKeyValue, type FormDataMap, type ObjDetails } from '../../objects/index.ts';

/** A form whose rows belong to one row of the form above. */
export interface SubForm {
  formNo: number;
  title: string;
  /** Value of the row above by which its rows are found; empty when it has none yet. */
  parentKey: string;
  isLocked: boolean;
  /** Rows of it that are known. */
  count: number;
}

/** "3:Samples,4:Feedback" */
const namesOf = ({ chg_subFormName: names = '' }: RowValues) =>
  new Map(names.split(',').map((entry) => [Number(entry.split(':')[0]), entry.slice(entry.indexOf(':') + 1).trim()]));

/**
 * Sub-forms of a row. They are locked until the row has its key, and where an item change has put them on the row's
 * list; it can also rename them.
 */
export function getSubForms(details: ObjDetails, data: FormDataMap, { formNo, values }: TransactionRow): SubForm[] {
  const names = namesOf(values);
  const locked = (values.protect_subform ?? '').split(',').map(Number);
  return details.getSubForms(formNo).map((no) => {
    const { parentKeyCol = '', title = '' } = details.getForm(no) ?? {};
    const parentKey = getPrimaryKeyValue(parentKeyCol, values);
    const hasKey = !parentKeyCol || parentKey.replaceAll(':', '') !== '';
    return {
      formNo: no,
      title: names.get(no) || title,
      parentKey,
      isLocked: !hasKey || locked.includes(no),
      count: data.getSubRows(no, parentKeyCol, parentKey).length,
    };
  });
}
