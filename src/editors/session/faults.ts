import { writeFieldId, type ServerError } from '../../contract/index.ts';
import type { EditorSession } from './session.ts';

export interface Fault {
  fieldId: string;
  message: string;
  /** Its field stands on the page at hand. */
  isInView: boolean;
}

/**
 * Finds the field that an error of the server is about; null for one that is about none. Where the server names no
 * row, the one at hand counts first, then one where the column is empty.
 */
export function readFault(
  { details, data, selection, way: { place } }: EditorSession,
  error: ServerError,
): Fault | null {
  const { column: name = '', domId, message, description } = error;
  const formNos = [place.formNo, ...details.forms.map(({ no }) => Number(no))];
  const formNo = formNos.find((no) => details.getField(no, name));
  if (!formNo) return null;
  const rows = data.getRows(formNo);
  const atHand = formNo === place.formNo ? data.getRow(formNo, place.domId) : undefined;
  const named = domId ? data.getRow(formNo, domId) : undefined;
  const row = named ?? atHand ?? rows.find(({ values }) => !values[name]) ?? rows[0];
  if (!row) return null;
  return {
    fieldId: writeFieldId({ formNo, domId: row.domId, name }),
    message: `${message} ${description}`.trim(),
    isInView: selection.isOpen
      ? formNo === place.formNo && selection.getEntryFields(formNo).some((field) => field.name === name)
      : row === atHand && details.getField(formNo, name)!.visible,
  };
}
