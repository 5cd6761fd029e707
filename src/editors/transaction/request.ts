import { getRandomNumber, VeltoConstants } from '../../base/index.ts';
import { writeFieldParameters, writeRow, type TransactionRow } from '../../contract/index.ts';
import type { ObjDetails } from '../../objects/index.ts';

/**
 * A step that the suite works out for an open editor; `contract/editors.ts` tells what each action brings and answers.
 */
export interface TransactionRequest {
  action: string;
  /** Form that the answer is for. */
  formNo: number;
  parameters?: Record<string, string>;
  /** Rows that go along, as the fields of their form. */
  fields?: TransactionRow[];
  /** Rows that go along as one XML. */
  detail?: TransactionRow[];
  /** Whether the user can go on during the request: no busy sign covers the page, and the caller reports a refusal. */
  isQuiet?: boolean;
}

export const writeRows = (rows: TransactionRow[]): string =>
  `<Root>${rows.map((row) => writeRow(row)).join('')}</Root>`;

/** Sent with every request; each open editor has its own. */
export const newEditorId = (): string => `${VeltoConstants.userId}${getRandomNumber()}`;

/** The parameters of a step's request. */
export function writeRequest(
  { details, objName }: { details: ObjDetails; objName: string },
  editorId: string,
  { action, formNo, parameters, fields = [], detail = [] }: TransactionRequest,
): Record<string, string> {
  const writeFields = (row: TransactionRow) =>
    writeFieldParameters(row, (name) => details.getField(row.formNo, name)?.visible === false);
  return {
    OBJ_NAME: objName,
    FORM_NO: String(formNo),
    ACTION: action,
    EDITOR_ID: editorId,
    ...parameters,
    ...(detail.length && { DETAIL_XML: writeRows(detail) }),
    ...Object.fromEntries(fields.flatMap(writeFields)),
  };
}
