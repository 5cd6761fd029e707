import { splitKey, type FormField } from '../../contract/index.ts';
import type { ObjDetails } from '../../objects/index.ts';
import type { TransactionState } from './state.ts';

/** Key columns of a row, without those that name the row above. */
export function getOwnKeyColumns(details: ObjDetails, formNo: number): string[] {
  const parentColumns = splitKey(details.getForm(formNo)?.parentKeyCol ?? '');
  return details.getKeyColumns(formNo).filter((column) => !parentColumns.includes(column));
}

/**
 * The key field whose lookup offers the rows that can be chosen in a form. Undefined if no rows are chosen there, or if
 * the server sends the offered rows with the form.
 */
export function findLookupField(details: ObjDetails, formNo: number): FormField | undefined {
  if (!details.getView(formNo).isSelection) return undefined;
  const name = getOwnKeyColumns(details, formNo).find((column) => details.pophelps.has(column));
  return name ? details.getField(formNo, name) : undefined;
}

/** The fields of an offered row that the user fills in: all but those that name it. */
export function getEntryFields(details: ObjDetails, formNo: number): FormField[] {
  const names = details.getKeyColumns(formNo);
  return (details.getLayout(formNo)?.fields ?? []).filter(
    ({ name, readOnly, visible }) => visible && !readOnly && !names.includes(name),
  );
}

/** Whether the page at hand is a list in which the user chooses rows. */
export function isChoosing({ details, isReadOnly, pages }: TransactionState): boolean {
  const { formNo, domId, isSelection } = pages.current;
  // The records of a lookup are chosen on a page over the list. All other rows are chosen in the list itself.
  const isOffered = isSelection ?? (details.getView(formNo).isSelection && !findLookupField(details, formNo));
  return !isReadOnly && domId === 0 && isOffered;
}
