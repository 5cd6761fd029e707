import { errorMarker, readErrors, writeFieldId } from '../../contract/index.ts';
import type { EditorSession } from './session.ts';

/** The server names columns only: the row at hand counts first, then one where the column is empty. */
function findField({ details, data, place }: EditorSession, name: string): string | undefined {
  const formNos = [place.formNo, ...details.forms.map(({ no }) => Number(no))];
  const formNo = formNos.find((no) => details.getField(no, name));
  if (!formNo) return;
  const rows = data.getRows(formNo);
  const atHand = formNo === place.formNo ? data.getRow(formNo, place.domId) : undefined;
  const row = atHand ?? rows.find(({ values }) => !values[name]) ?? rows[0];
  return row && writeFieldId({ formNo, domId: row.domId, name });
}

/** Errors of the server, each with the id of the field that it is about. */
export function readFaults(session: EditorSession, answer = ''): [fieldId: string, message: string][] {
  if (!answer.includes(errorMarker)) return [];
  return readErrors(answer).flatMap(({ column, message }): [string, string][] => {
    const fieldId = column && findField(session, column);
    return fieldId ? [[fieldId, message]] : [];
  });
}
