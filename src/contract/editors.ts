import { parseXml } from '../base/index.ts';
import { readErrors } from './errors.ts';
import { SuiteFailure } from './failure.ts';
import { readAnsweredTransaction, type TransactionAnswer } from './rows.ts';

/** The servlet that answers open editors. It also has the menu, the metadata of objects and their look-ups. */
export const wizardServlet = 'RIAWizardHandlerServlet';

/**
 * Requests of an open editor: POSTs to `RIAWizardHandlerServlet`, parameters in the body, each with `OBJ_NAME`,
 * `FORM_NO`, `EDITOR_ID` and `ACTION`. The server keeps one transaction for each editor id, from the first call to the
 * finish. Unless the table says otherwise an answer is a transaction (`rows.ts`), with all rows of each form that is in
 * it.
 *
 * | ACTION | beside the common parameters | answers |
 * | --- | --- | --- |
 * | FIRST_CALL | `EDIT_FLAG` (A, E, V), `PKVLAUE` (key values, each followed by ":") | the form: one new row, or the record's |
 * | next, previous | the fields of the form that is left; `FORM_NO` is the form wanted | the wanted form |
 * | GET_DETAIL_FORM_DATA | `PK_COL_VAL`: key of the row above, for a sub-form | the form's rows |
 * | BLANK_DOM_FOR_ADD | `FORM_TYPE`, `LAST_DOM_ID`, `PK_COL_VAL` | the new row, which joins the form when it is first sent |
 * | ONCLICK | `DETAIL_XML` with the row | that row |
 * | ITEM_CHANGE | `FIELD_NAME`, `DOM_ID`, `DETAIL_XML` with the form | the form recomputed, and rows of others that follow |
 * | VALIDATE | `DETAIL_XML` with the row, `EDITOR` "MobWizard" | the form with the row taken in |
 * | DESELECT | `DETAIL_XML` with the row, `EDITOR` "MobWizard" | the form without the row |
 * | CREATE_WIZARD_BEAN | `ALL_FORM_XML`, `NO_OF_FORMS` | any answer but a refusal; the editor goes on from these forms |
 * | finish | the fields of the current form, `FORM_TYPE`, `isAttachMandatory` | the saved transaction with its key in `prv_tran_id` |
 *
 * "The fields of a form" are `writeFieldParameters` of all its rows. A refusal is an answer with `Errors` that name the
 * column; the editor stays open and can be finished again. An answer whose errors all have the type "W" only warns. If
 * it has the wanted rows, or the key of the saved transaction, the step is done. Otherwise the user decides: `next`,
 * `VALIDATE` and `finish` are sent again with `FORCESAVE` "true", which passes the warnings.
 *
 * In mode "V" the server ignores sent rows. An item change may lock and rename sub-forms by the columns
 * `protect_subform` ("3,4") and `chg_subFormName` ("3:Samples,4:Feedback") of the parent row.
 *
 * In a form with `selectionMode` "S" rows are chosen in their list. Unless a look-up of its key column offers them, the
 * form comes with all that may be chosen: `selected="N"` marks a row that is only offered, "Y" a chosen one, and both
 * keep their number. In such a form, ITEM_CHANGE, VALIDATE and DESELECT send only the rows that have changed, several
 * at once, and the answer may be limited to these rows of the form. The fields of a form never include rows that are
 * only offered. Errors name the row by `dom_id`.
 *
 * Rows of a sub-form name the row above in their `parentKeyCol`. An answer may leave these columns out, or empty: its
 * rows belong to the `PK_COL_VAL` of the request. The client always sends them, because nothing else in a whole
 * transaction tells where its rows belong.
 *
 * Settled: a client repeats a request that got no answer.
 *
 * - The server removes new rows that are missing among the fields of their form: the answer that held them was lost, so
 *   that the user has not seen them.
 * - A finish that is repeated gets the first answer; nothing is added twice. If a new transaction was changed after its
 *   first finish, the server refuses the second one with an error that names the saved key.
 * - A client that has worked on without an answer continues under a new `EDITOR_ID` (CREATE_WIZARD_BEAN), so that late
 *   requests with the earlier id change nothing.
 * - Only if the answer to a finish was lost, it continues under the earlier id, also after the app has ended: the
 *   server remembers the finish.
 *
 * Settled: a server that no longer knows an open editor, after a restart for instance, answers with an error that has
 * the id "EDITOR". The client then sends the whole transaction (CREATE_WIZARD_BEAN), and repeats its request.
 *
 * Processes send `post_item_change` to `WebQXTProcessServlet` (`DETAIL_DOM` instead of `DETAIL_XML`, `EDITORID`,
 * `FIELD_NAME`); the answer is that of ITEM_CHANGE.
 */
export interface FinishAnswer extends TransactionAnswer {
  /** The saved data, which the summary is made from. */
  dataXml: string;
}

/** Id of the error by which the server says that it no longer knows an open editor. */
export const forgottenEditor = 'EDITOR';
/** Whether a request has failed because the server no longer knows its editor. */
export const isEditorForgotten = (error: unknown): boolean =>
  error instanceof SuiteFailure &&
  error.reason === 'errors' &&
  readErrors(error.answer?.text ?? '').some(({ id }) => id === forgottenEditor);

/** Text before the saved data in an answer with several parts. */
const partsBeforeData = [
  // The data is the fourth "~" part of the third "~#~" part,
  /^(?:[^]*?~#~){2}(?:[^~]*~){3}/,
  // or the sixth "~" part,
  /^(?:[^~]*~){5}/,
  // or the first one, after which the end of a process may have others.
  /^/,
];

/** Returns the XML document with which a text begins; undefined if it begins with none. */
function findDocument(text: string): string | undefined {
  const [, name] = /^\s*(?:<\?[^]*?\?>\s*|<!--[^]*?-->\s*)*<([\w:.-]+)/.exec(text) ?? [];
  // A text of the user may hold the same closing tag.
  for (const { 0: tag, index } of name ? text.matchAll(new RegExp(`</${name}\\s*>`, 'g')) : []) {
    const document = text.slice(0, index + tag.length);
    try {
      parseXml(document);
      return document;
    } catch {
      continue;
    }
  }
  return undefined;
}

/** Returns the saved key if a part of an answer names it; otherwise the empty text. */
function findKey(text: string): string {
  for (const part of text.split(/~#~|~/)) {
    try {
      const { tranId } = readAnsweredTransaction(part);
      if (tranId) return tranId;
    } catch {
      continue;
    }
  }
  return '';
}

/**
 * Reads the answer to a finish. It is the saved data, or has several parts, one of which is that data. Separators in an
 * answer that is XML as a whole belong to a text of the user.
 */
export function readFinishAnswer(text: string): FinishAnswer {
  try {
    return { ...readAnsweredTransaction(text), dataXml: text };
  } catch (error) {
    for (const parts of partsBeforeData) {
      const before = parts.exec(text)?.[0];
      const dataXml = before === undefined ? undefined : findDocument(text.slice(before.length));
      if (!dataXml) continue;
      const saved = readAnsweredTransaction(dataXml);
      return { ...saved, tranId: saved.tranId || findKey(text), dataXml };
    }
    throw error;
  }
}

/** Whether the answer to a finish only says "Success", alone or in an element, without the saved data. */
export function isBareSuccess(text: string): boolean {
  const isSuccess = (word: string | null) => /^\s*"?success"?\s*$/i.test(word ?? '');
  // Saved data is long, and seldom has the word.
  if (!/success/i.test(text)) return false;
  if (!text.trimStart().startsWith('<')) return isSuccess(text);
  try {
    const elements = [...parseXml(text).getElementsByTagName('*')];
    // A column of the saved data may hold the same word.
    return elements.some(({ textContent }) => isSuccess(textContent)) && !readAnsweredTransaction(text).rows.length;
  } catch {
    return false;
  }
}

/**
 * Summary of a saved transaction. `RIAWizardHandlerServlet?ACTION=OBJ_SUMMARY_XSL` gives the object's XSL, which turns
 * the data of the finish into HTML; the empty text when the server draws the summary itself; `noSummary` when there is
 * none. `SummaryServlet?ACTION=GET_SUMMARY_XML` with `PK_VALUES`, `OBJ_NAME` and `SUM_RESPONSE` answers the HTML, or
 * `noSummary`.
 */
export const noSummary = '<Root></Root>';
/** Whether an answer holds no summary, in whichever form it says so. */
export const isNoSummary = (text: string): boolean =>
  /^\s*(<\?xml[^>]*>\s*)?(<Root\s*(\/>|>\s*<\/Root>)|false|null)?\s*$/i.test(text);

/**
 * Service handlers. `WebQXTServiceHandlerServlet2` with `REF_ID` (key values), `ACTION_ID` and `SERVICE_CODE` runs an
 * action on saved records. It answers "Success", or with the column that has changed in their feed rows:
 * "Success~SEP~CONFIRM_COL~SEP~Y".
 *
 * `WebQXTRequestHandlerServlet` serves an open editor: `ACTION=USER_ACTION` with `SERVICE_HANDLER`, `METHOD_NAME` and
 * the form's rows in `CHG_STR` answers rows to choose from, or "false" without any. `USER_ACTION_SET_DATA` with the
 * chosen rows in `CHG_STR` answers the current form with these rows, and other forms that have changed, or "false" if
 * nothing has.
 */
export interface StatusChange {
  column: string;
  value: string;
}
export const writeStatusChange = ({ column, value }: StatusChange): string => `Success~SEP~${column}~SEP~${value}`;
export function readStatusChange(text: string): StatusChange {
  const [, column = '', value = ''] = text.split('~SEP~');
  return { column: column.trim(), value: value.trim() };
}
