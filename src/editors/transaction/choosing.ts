import { splitKey, type FormField } from '../../contract/index.ts';
import type { ObjDetails } from '../../objects/index.ts';
import type { TransactionState } from './state.ts';

/** Columns that name a row, without those that name the row above. */
export function getOwnKeyColumns(details: ObjDetails, formNo: number): string[] {
  const above = splitKey(details.getForm(formNo)?.parentKeyCol ?? '');
  return details.getKeyColumns(formNo).filter((column) => !above.includes(column));
}

/** The field whose lookup offers rows for a form. Without one the server offers them with the form. */
export function findSource(details: ObjDetails, formNo: number): FormField | undefined {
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
export function isChoosing({ details, isReadOnly, way }: TransactionState): boolean {
  const { formNo, domId, isSelection } = way.place;
  const isOffered = isSelection ?? (details.getView(formNo).isSelection && !findSource(details, formNo));
  return !isReadOnly && domId === 0 && isOffered;
}
