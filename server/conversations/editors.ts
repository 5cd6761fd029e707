import {
  errorAnswer,
  forgottenEditor,
  readFieldParameters,
  readTransaction,
  taxPreference,
  writeStatusChange,
  writeTaxLines,
  writeTransaction,
  type TransactionRow,
} from '../../src/contract/index.ts';
import {
  createRow,
  checkRow,
  enterRows,
  findRecord,
  headOf,
  may,
  numberChoices,
  mergeSentRows,
  recordsOf,
  rowsOf,
  saveRows,
  workOut,
  type OpenEditor,
  type SuiteObject,
  type Transaction,
} from '../company/index.ts';
import type { Call, Conversation, Reply, SessionCall } from '../suite.ts';
import { ofObject } from './objects.ts';

/** A request of an open editor. `formNo` is the form that it asks for. */
export interface Step {
  call: SessionCall;
  editor: OpenEditor;
  transaction: Transaction;
  formNo: number;
}

const editorKeyOf = ({ get, session }: Call) => `${session?.user.code}/${get('EDITOR_ID') || get('EDITORID')}`;

/** Answers a request of an open editor, or refuses it if the editor is not open. */
export const answerStep = (answer: (step: Step) => Reply) =>
  ofObject((_, call) => {
    const { company } = call.suite;
    const editor = company.openEditors.get(editorKeyOf(call));
    if (!editor)
      return errorAnswer({
        id: forgottenEditor,
        message: 'This is no longer open.',
        description: 'Please open it again.',
      });
    const transaction = { company, user: call.session.user, rows: editor.rows };
    return answer({ call, editor, transaction, formNo: Number(call.get('FORM_NO') || 1) });
  });

/** Rows in a request. Some actions send them as XML, others as a parameter for each field. */
function readSentRows({ get, parameters }: Call): TransactionRow[] {
  const xml = get('DETAIL_XML') || get('DETAIL_DOM') || get('CHG_STR');
  return xml ? readTransaction(xml).rows : readFieldParameters(parameters);
}

/** Copies sent rows into the transaction, and computes what follows from them. */
function applyRows({ call, editor, transaction }: Step, rows: TransactionRow[]): void {
  if (editor.mode === 'V') return;
  const isTaxedAnew = call.get(taxPreference) === 'Y';
  const entered = rows.map((row) => (isTaxedAnew && row.taxes ? { ...row, taxes: writeTaxLines([]) } : row));
  enterRows(transaction, editor.object, entered);
  const [name, domId] = isTaxedAnew ? ['tax_perc', rows[0]?.domId] : [call.get('FIELD_NAME'), call.get('DOM_ID')];
  const formNo = rows[0]?.formNo ?? 0;
  workOut(transaction, editor.object, name ? { formNo, domId: Number(domId) || 1, name } : undefined);
}

/**
 * Applies the rows of the form that the client leaves, and returns them. The client sends all rows of the form. A new
 * row that it does not send was lost with an answer, so it is removed.
 */
export function applyForm(step: Step): TransactionRow[] {
  const { call, editor, transaction } = step;
  const rows = readSentRows(call);
  const remains = ({ formNo, domId, dbId }: TransactionRow) =>
    dbId || formNo !== rows[0]?.formNo || rows.some((row) => row.domId === domId);
  transaction.rows = editor.rows = editor.rows.filter(remains);
  applyRows(step, rows);
  return rows;
}

/** Numbers of a form and of its sub-forms: for form 2 of the type "1:MP:5" they are 2, 3 and 4. */
function formsWith({ forms }: SuiteObject, formNo: number): number[] {
  const [first, last] = (forms[formNo - 1]?.formType ?? '').split(':MP:').map(Number);
  const inner = last ? Array.from({ length: last - first! - 2 }, (_, index) => first! + 2 + index) : [];
  return [formNo, ...inner];
}

const nextDomId = (transaction: Transaction, formNo: number) =>
  Math.max(0, ...rowsOf(transaction.rows, formNo).map(({ domId }) => domId)) + 1;

/**
 * Whether an answer has this row. Forms with rows to choose from are long, so an answer about `sentRows` has only these
 * rows of them.
 */
function isInAnswer(
  { forms }: SuiteObject,
  row: Pick<TransactionRow, 'formNo' | 'domId'>,
  sentRows?: TransactionRow[],
): boolean {
  const wasSent = (sent: TransactionRow) => sent.formNo === row.formNo && sent.domId === row.domId;
  return !sentRows || !forms[row.formNo - 1]?.rowsToChooseFrom || sentRows.some(wasSent);
}

/** Rows of a form that the user can choose and has not chosen yet. */
function choosableRows({ editor, transaction }: Step, formNo: number, sentRows?: TransactionRow[]): TransactionRow[] {
  const { object } = editor;
  const chosen = rowsOf(transaction.rows, formNo).filter(({ state }) => state?.updateFlag !== 'D');
  const numbers = new Set(chosen.map(({ domId }) => domId));
  return (object.forms[formNo - 1]?.rowsToChooseFrom?.(transaction.company) ?? [])
    .map((_, index) => index + 1)
    .filter((domId) => !numbers.has(domId) && isInAnswer(object, { formNo, domId }, sentRows))
    .map((domId) => ({
      ...createRow(transaction.company, transaction.user, object, formNo, domId),
      selected: 'N' as const,
    }));
}

/** Whether a row belongs to the parent row with this key. Without a key, and in a main form, all rows do. */
function isUnder({ forms }: SuiteObject, { formNo, values }: TransactionRow, parentKey: string): boolean {
  const { parentKeyCol } = forms[formNo - 1]!;
  return !parentKey || !parentKeyCol || values[parentKeyCol] === parentKey;
}

/** Adds the row of a free form, which always has one. That of a sub-form needs the key of its parent row. */
function addMissingRow({ editor: { object }, transaction }: Step, formNo: number, parentKey: string): void {
  const form = object.forms[formNo - 1];
  if (form?.scrFlag !== 'F' || (form.parentKeyCol && !parentKey)) return;
  if (rowsOf(transaction.rows, formNo).some((row) => isUnder(object, row, parentKey))) return;
  transaction.rows.push(createRowUnder(transaction, object, formNo, nextDomId(transaction, formNo), parentKey));
}

/** Writes the rows of some forms. `parentKey` limits sub-forms to the rows under one parent row. */
function writeForms(step: Step, formNos: number[], parentKey = '', sentRows?: TransactionRow[]): string {
  const { object, mode } = step.editor;
  for (const formNo of formNos) addMissingRow(step, formNo, parentKey);
  const rows = step.transaction.rows
    .filter((row) => formNos.includes(row.formNo) && row.state?.updateFlag !== 'D')
    .filter((row) => isUnder(object, row, parentKey) && isInAnswer(object, row, sentRows))
    .map((row) => (object.forms[row.formNo - 1]!.rowsToChooseFrom ? { ...row, selected: 'Y' as const } : row));
  const choosable = formNos.flatMap((formNo) => choosableRows(step, formNo, sentRows));
  if (choosable.length) {
    rows.push(...choosable);
    rows.sort((one, other) => one.formNo - other.formNo || one.domId - other.domId);
  }
  return writeTransaction({ editFlag: mode, rows });
}

function createRowUnder(
  transaction: Transaction,
  object: SuiteObject,
  formNo: number,
  domId: number,
  parentKey: string,
): TransactionRow {
  const row = createRow(transaction.company, transaction.user, object, formNo, domId);
  const { parentKeyCol } = object.forms[formNo - 1]!;
  if (parentKeyCol) row.values[parentKeyCol] = parentKey;
  return row;
}

/** Applies a change, and writes the step's form and all other forms that have changed. */
function writeChanges(step: Step, change: () => void, sentRows = readSentRows(step.call)): string {
  const { editor, transaction, formNo } = step;
  const textOf = (no: number) => JSON.stringify(rowsOf(transaction.rows, no));
  const others = editor.object.forms.map((_, index) => index + 1).filter((no) => no !== formNo);
  const before = others.map(textOf);
  change();
  return writeForms(step, [formNo, ...others.filter((no, index) => textOf(no) !== before[index])], '', sentRows);
}

const itemChange = answerStep((step) => writeChanges(step, () => applyRows(step, readSentRows(step.call))));

const wizard = 'RIAWizardHandlerServlet';

export const conversations: Conversation[] = [
  {
    path: wizard,
    action: 'FIRST_CALL',
    answer: ofObject((object, call) => {
      const { company } = call.suite;
      const { user } = call.session;
      const mode = call.get('EDIT_FLAG') || 'A';
      const record = findRecord(company, object.name, call.get('PKVLAUE').replace(/:$/, ''));
      const isHidden = record && object.isVisibleTo?.(headOf(record), user) === false;
      if (!may(object, user, mode) || isHidden)
        return errorAnswer({ id: 'RIGHTS', message: 'You may not do this.', description: object.title });
      if (mode !== 'A' && !record)
        return errorAnswer({ id: 'GONE', message: 'This record is no longer there.', description: object.title });
      const rows = mode === 'A' ? [] : numberChoices(company, object, structuredClone(record!));
      const editor: OpenEditor = { object, mode, rows };
      company.openEditors.set(editorKeyOf(call), editor);
      const formNo = Number(call.get('FORM_NO') || 1);
      return writeForms({ call, editor, transaction: { company, user, rows }, formNo }, [formNo]);
    }),
  },
  {
    path: wizard,
    action: 'CREATE_WIZARD_BEAN',
    answer: ofObject((object, call) => {
      const { company } = call.suite;
      const rows = mergeSentRows(company, call.session.user, object, readTransaction(call.get('ALL_FORM_XML')).rows);
      const mode = rows.some(({ dbId }) => dbId) ? 'E' : 'A';
      // A client that has lost the answer to a finish may go on under the same id.
      const finished = company.openEditors.get(editorKeyOf(call))?.finished;
      company.openEditors.set(editorKeyOf(call), { object, mode, rows, finished });
      return 'Success';
    }),
  },
  {
    path: wizard,
    action: 'next',
    answer: answerStep((step) => {
      const left = new Set(applyForm(step).map(({ formNo }) => formNo));
      const errors = step.transaction.rows
        .filter(({ formNo }) => left.has(formNo))
        .flatMap((row) => checkRow(step.transaction.company, step.editor.object, row));
      return errors.length ? errorAnswer(...errors) : writeForms(step, formsWith(step.editor.object, step.formNo));
    }),
  },
  {
    path: wizard,
    action: 'previous',
    answer: answerStep((step) => {
      applyForm(step);
      return writeForms(step, formsWith(step.editor.object, step.formNo));
    }),
  },
  {
    path: wizard,
    action: 'GET_DETAIL_FORM_DATA',
    answer: answerStep((step) => writeForms(step, [step.formNo], step.call.get('PK_COL_VAL'))),
  },
  {
    path: wizard,
    action: 'BLANK_DOM_FOR_ADD',
    answer: answerStep(({ call, editor, transaction, formNo }) => {
      const domId = Math.max(nextDomId(transaction, formNo), Number(call.get('LAST_DOM_ID')));
      // The row is added to the transaction when the client first sends it. If this answer is lost, no empty row stays.
      const row = createRowUnder(transaction, editor.object, formNo, domId, call.get('PK_COL_VAL'));
      return writeTransaction({ editFlag: editor.mode, rows: [row] });
    }),
  },
  {
    path: wizard,
    action: 'ONCLICK',
    answer: answerStep((step) => {
      const [clicked] = readSentRows(step.call);
      const rows = [...rowsOf(step.transaction.rows, step.formNo), ...choosableRows(step, step.formNo)];
      return writeTransaction({
        editFlag: step.editor.mode,
        rows: rows.filter(({ domId }) => domId === clicked?.domId),
      });
    }),
  },
  { path: wizard, action: 'ITEM_CHANGE', answer: itemChange },
  { path: 'WebQXTProcessServlet', action: 'post_item_change', answer: itemChange },
  {
    path: wizard,
    action: 'VALIDATE',
    answer: answerStep((step) => {
      const rows = readSentRows(step.call);
      const answer = writeChanges(step, () => applyRows(step, rows));
      const appliedRows = step.transaction.rows.filter((row) =>
        rows.some((sent) => sent.formNo === row.formNo && sent.domId === row.domId),
      );
      const errors = appliedRows.flatMap((row) => checkRow(step.transaction.company, step.editor.object, row));
      return errors.length ? errorAnswer(...errors) : answer;
    }),
  },
  {
    path: wizard,
    action: 'DESELECT',
    answer: answerStep((step) =>
      writeChanges(step, () =>
        applyRows(
          step,
          readSentRows(step.call).map((row) => ({ ...row, state: { ...row.state!, updateFlag: 'D' } })),
        ),
      ),
    ),
  },
  {
    path: wizard,
    action: 'finish',
    answer: answerStep((step) => {
      const { editor, transaction } = step;
      applyForm(step);
      if (editor.mode === 'V')
        return writeTransaction({ editFlag: 'V', tranId: transaction.rows[0]?.dbId, rows: transaction.rows });
      const content = JSON.stringify(transaction.rows);
      const earlierFinish = editor.finished;
      if (earlierFinish?.content === content) return earlierFinish.answer;
      if (earlierFinish && editor.mode === 'A')
        return errorAnswer({
          id: 'SAVED',
          message: `This was saved already, as ${earlierFinish.tranId}.`,
          description: 'Your last changes are not in it. Please open it to make them there.',
        });
      const isForced = step.call.get('FORCESAVE') === 'true';
      const { tranId, errors, rows } = saveRows(
        transaction.company,
        transaction.user,
        editor.object,
        transaction.rows,
        isForced,
      );
      if (errors.length) return errorAnswer(...errors);
      const answer = writeTransaction({ editFlag: editor.mode, tranId, rows });
      editor.finished = { content, tranId, answer };
      return answer;
    }),
  },
  // A real suite prepares a record's attachments here. The stand-in has nothing to prepare.
  { path: 'VeltoEditorHandlerServlet', action: 'POPULATE_ATTACHMENT_DATA', answer: () => '<Root></Root>' },
  {
    path: 'WebQXTServiceHandlerServlet2',
    answer: ofObject((object, { suite, session, get }) => {
      const { company } = suite;
      const code = get('SERVICE_CODE');
      const action = object.actions?.find(({ serviceCodeCData }) => serviceCodeCData === code);
      const key = get('REF_ID').replace(/:$/, '');
      const record = findRecord(company, object.name, key);
      if (!action || !record || !may(object, session.user, action.id!))
        return errorAnswer({ id: 'SERVICE', message: 'This cannot be done.', description: `${object.title} ${key}` });
      if (code !== 'delete') return writeStatusChange(object.services![code]!(headOf(record)));
      const rest = recordsOf(company, object.name).filter((other) => other !== record);
      company.records.set(object.name, rest);
      return 'Success';
    }),
  },
  {
    path: 'WebQXTRequestHandlerServlet',
    action: 'USER_ACTION',
    answer: answerStep((step) => {
      const { call, editor, transaction } = step;
      applyRows(step, readSentRows(call));
      const offered = editor.object.offeredRows?.[call.get('METHOD_NAME')]?.(transaction) ?? [];
      return offered.length ? writeTransaction({ editFlag: editor.mode, rows: offered }) : 'false';
    }),
  },
  {
    path: 'WebQXTRequestHandlerServlet',
    action: 'USER_ACTION_SET_DATA',
    answer: answerStep((step) => {
      const chosen = readSentRows(step.call);
      if (!chosen.length || step.editor.mode === 'V') return 'false';
      const { formNo } = chosen[0]!;
      const first = nextDomId(step.transaction, formNo);
      // A page of fields has one row, which takes the values of the chosen one.
      const isPage = step.editor.object.forms[formNo - 1]?.scrFlag === 'F';
      const added = chosen.map((row, index) => ({ ...row, domId: isPage ? 1 : first + index }));
      return writeChanges({ ...step, formNo }, () => applyRows(step, added));
    }),
  },
];
