import { getRandomNumber, VeltoConstants } from '../../base/index.ts';
import { writeFieldParameters, writeRow, type TransactionRow } from '../../contract/index.ts';
import type { ObjDetails } from '../../objects/index.ts';

/**
 * A request of an open transaction to the suite. `contract/editors.ts` lists the actions with their parameters and
 * answers.
 */
export interface TransactionRequest {
  action: string;
  /** Form that the answer is for. */
  formNo: number;
  parameters?: Record<string, string>;
  /** For the rows of a sub-form, the row that they belong to. */
  above?: TransactionRow;
  /** Rows that go along, as the fields of their form. */
  fields?: TransactionRow[];
  /** Rows that go along as one XML. */
  detail?: TransactionRow[];
  /** Whether the user can go on during the request: no busy indicator covers the page, and the caller shows errors. */
  isQuiet?: boolean;
}

export const writeRows = (rows: TransactionRow[]): string =>
  `<Root>${rows.map((row) => writeRow(row)).join('')}</Root>`;

/** Creates the id by which the server tells open editors apart. It is sent with every request. */
export const newEditorId = (): string => `${VeltoConstants.userId}${getRandomNumber()}`;

/** The request as parameters of the suite. */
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
    ...((action === 'VALIDATE' || action === 'DESELECT') && { EDITOR: 'MobWizard' }),
    ...parameters,
    ...(detail.length && { DETAIL_XML: writeRows(detail) }),
    ...Object.fromEntries(fields.flatMap(writeFields)),
  };
}
