import {
  errorAnswer,
  readFieldParameters,
  readTransaction,
  taxPreference,
  writeStatusChange,
  writeTaxLines,
  writeTransaction,
  type TransactionRow,
} from '../../src/contract/index.ts';
import {
  beginRow,
  checkRow,
  enterRows,
  findRecord,
  headOf,
  may,
  numberChoices,
  rebuild,
  recordsOf,
  rowsOf,
  saveRows,
  type OpenEditor,
  type SuiteObject,
  type Work,
} from '../company/index.ts';
import type { Call, Conversation, Reply, Session } from '../suite.ts';
import { ofObject } from './objects.ts';

/** One request of an open editor. */
export interface Step {
  call: Call & { session: Session };
  editor: OpenEditor;
  work: Work;
  formNo: number;
}

const placeOf = ({ get, session }: Call) => `${session?.user.code}/${get('EDITOR_ID') || get('EDITORID')}`;

export const step = (answer: (step: Step) => Reply) =>
  ofObject((_, call) => {
    const { company } = call.suite;
    const editor = company.openEditors.get(placeOf(call));
    if (!editor)
      return errorAnswer({ id: 'EDITOR', message: 'This is no longer open.', description: 'Please open it again.' });
    const work = { company, user: call.session.user, rows: editor.rows };
    return answer({ call, editor, work, formNo: Number(call.get('FORM_NO') || 1) });
  });

/** The rows that a request brings, in whichever way. */
function sentRows({ get, parameters }: Call): TransactionRow[] {
  const xml = get('DETAIL_XML') || get('DETAIL_DOM') || get('CHG_STR');
  return xml ? readTransaction(xml).rows : readFieldParameters(parameters);
}

function takeIn({ call, editor, work }: Step, rows: TransactionRow[]): void {
  if (editor.mode === 'V') return;
  const isTaxedAnew = call.get(taxPreference) === 'Y';
  const entered = rows.map((row) => (isTaxedAnew && row.taxes ? { ...row, taxes: writeTaxLines([]) } : row));
  enterRows(work, editor.object, entered);
  editor.object.recompute?.(work);
}

/**
 * Takes the rows of the form that the client leaves. The client sends all of them: a missing one was lost with an
 * answer, and is removed.
 */
export function takeForm(now: Step): TransactionRow[] {
  const { call, editor, work } = now;
  const rows = sentRows(call);
  const isKnown = ({ formNo, domId, dbId }: TransactionRow) =>
    dbId || formNo !== rows[0]?.formNo || rows.some((row) => row.domId === domId);
  work.rows = editor.rows = editor.rows.filter(isKnown);
  takeIn(now, rows);
  return rows;
}

/** A form and, for a parent, its sub-forms: "1:MP:5" tells of 2 with 3 and 4. */
function formsWith({ forms }: SuiteObject, formNo: number): number[] {
  const [first, last] = (forms[formNo - 1]?.formType ?? '').split(':MP:').map(Number);
  const inner = last ? Array.from({ length: last - first! - 2 }, (_, index) => first! + 2 + index) : [];
  return [formNo, ...inner];
}

const nextDomId = (work: Work, formNo: number) =>
  Math.max(0, ...rowsOf(work.rows, formNo).map(({ domId }) => domId)) + 1;

/**
 * Whether an answer holds this row. Forms with rows to choose from are long, so a step answers only the rows sent to
 * it.
 */
function isTold(
  { forms }: SuiteObject,
  row: Pick<TransactionRow, 'formNo' | 'domId'>,
  about?: TransactionRow[],
): boolean {
  const isAbout = (sent: TransactionRow) => sent.formNo === row.formNo && sent.domId === row.domId;
  return !about || !forms[row.formNo - 1]?.choice || about.some(isAbout);
}

/** Rows that the user can still choose. */
function offer({ editor, work }: Step, formNo: number, about?: TransactionRow[]): TransactionRow[] {
  const { object } = editor;
  const chosen = rowsOf(work.rows, formNo).filter(({ state }) => state?.updateFlag !== 'D');
  const numbers = new Set(chosen.map(({ domId }) => domId));
  return (object.forms[formNo - 1]?.choice?.(work.company) ?? [])
    .map((_, index) => index + 1)
    .filter((domId) => !numbers.has(domId) && isTold(object, { formNo, domId }, about))
    .map((domId) => ({ ...beginRow(work.company, work.user, object, formNo, domId), selected: 'N' as const }));
}

function tell(now: Step, formNos: number[], parentKey = '', about?: TransactionRow[]): string {
  const { editor, work } = now;
  for (const formNo of formNos) {
    const form = editor.object.forms[formNo - 1];
    // A free form has a row from the start; a sub-form hangs on the row above.
    if (form?.scrFlag !== 'F' || (form.parentKeyCol && !parentKey)) continue;
    const isOwn = ({ values }: TransactionRow) => !parentKey || values[form.parentKeyCol!] === parentKey;
    if (!rowsOf(work.rows, formNo).some(isOwn))
      work.rows.push(beginUnder(work, editor.object, formNo, nextDomId(work, formNo), parentKey));
  }
  const rows = work.rows.filter(({ formNo, values, state }) => {
    const { parentKeyCol } = editor.object.forms[formNo - 1]!;
    const fits = !parentKey || !parentKeyCol || values[parentKeyCol] === parentKey;
    return formNos.includes(formNo) && fits && state?.updateFlag !== 'D';
  });
  const listed = rows
    .filter((row) => isTold(editor.object, row, about))
    .map((row) => (editor.object.forms[row.formNo - 1]!.choice ? { ...row, selected: 'Y' as const } : row));
  const offered = formNos.flatMap((formNo) => offer(now, formNo, about));
  const all = [...listed, ...offered].sort((one, other) => one.formNo - other.formNo || one.domId - other.domId);
  return writeTransaction({ editFlag: editor.mode, rows: offered.length ? all : listed });
}

function beginUnder(work: Work, object: SuiteObject, formNo: number, domId: number, parentKey: string): TransactionRow {
  const row = beginRow(work.company, work.user, object, formNo, domId);
  const { parentKeyCol } = object.forms[formNo - 1]!;
  if (parentKeyCol) row.values[parentKeyCol] = parentKey;
  return row;
}

/** Makes a change, and answers the form with all other forms that have changed with it. */
function tellChanges(now: Step, change: () => void, about = sentRows(now.call)): string {
  const { editor, work, formNo } = now;
  const textOf = (no: number) => JSON.stringify(rowsOf(work.rows, no));
  const others = editor.object.forms.map((_, index) => index + 1).filter((no) => no !== formNo);
  const before = others.map(textOf);
  change();
  return tell(now, [formNo, ...others.filter((no, index) => textOf(no) !== before[index])], '', about);
}

const itemChange = step((now) => tellChanges(now, () => takeIn(now, sentRows(now.call))));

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
      const hidden = record && object.shows?.(headOf(record), user) === false;
      if (!may(object, user, mode) || hidden)
        return errorAnswer({ id: 'RIGHTS', message: 'You may not do this.', description: object.title });
      if (mode !== 'A' && !record)
        return errorAnswer({ id: 'GONE', message: 'This record is no longer there.', description: object.title });
      const rows = mode === 'A' ? [] : numberChoices(company, object, structuredClone(record!));
      const editor: OpenEditor = { object, mode, rows };
      company.openEditors.set(placeOf(call), editor);
      const formNo = Number(call.get('FORM_NO') || 1);
      return tell({ call, editor, work: { company, user, rows }, formNo }, [formNo]);
    }),
  },
  {
    path: wizard,
    action: 'CREATE_WIZARD_BEAN',
    answer: ofObject((object, call) => {
      const { company } = call.suite;
      const rows = rebuild(company, call.session.user, object, readTransaction(call.get('ALL_FORM_XML')).rows);
      const mode = rows.some(({ dbId }) => dbId) ? 'E' : 'A';
      company.openEditors.set(placeOf(call), { object, mode, rows });
      return 'Success';
    }),
  },
  {
    path: wizard,
    action: 'next',
    answer: step((now) => {
      const left = new Set(takeForm(now).map(({ formNo }) => formNo));
      const errors = now.work.rows
        .filter(({ formNo }) => left.has(formNo))
        .flatMap((row) => checkRow(now.work.company, now.editor.object, row));
      return errors.length ? errorAnswer(...errors) : tell(now, formsWith(now.editor.object, now.formNo));
    }),
  },
  {
    path: wizard,
    action: 'previous',
    answer: step((now) => {
      takeForm(now);
      return tell(now, formsWith(now.editor.object, now.formNo));
    }),
  },
  {
    path: wizard,
    action: 'GET_DETAIL_FORM_DATA',
    answer: step((now) => tell(now, [now.formNo], now.call.get('PK_COL_VAL'))),
  },
  {
    path: wizard,
    action: 'BLANK_DOM_FOR_ADD',
    answer: step(({ call, editor, work, formNo }) => {
      const domId = Math.max(nextDomId(work, formNo), Number(call.get('LAST_DOM_ID')));
      // The row joins the transaction when the client first sends it. If this answer is lost, no empty row stays.
      const row = beginUnder(work, editor.object, formNo, domId, call.get('PK_COL_VAL'));
      return writeTransaction({ editFlag: editor.mode, rows: [row] });
    }),
  },
  {
    path: wizard,
    action: 'ONCLICK',
    answer: step((now) => {
      const [clicked] = sentRows(now.call);
      const rows = [...rowsOf(now.work.rows, now.formNo), ...offer(now, now.formNo)];
      return writeTransaction({
        editFlag: now.editor.mode,
        rows: rows.filter(({ domId }) => domId === clicked?.domId),
      });
    }),
  },
  { path: wizard, action: 'ITEM_CHANGE', answer: itemChange },
  { path: 'WebQXTProcessServlet', action: 'post_item_change', answer: itemChange },
  {
    path: wizard,
    action: 'VALIDATE',
    answer: step((now) => {
      const rows = sentRows(now.call);
      const answer = tellChanges(now, () => takeIn(now, rows));
      const taken = now.work.rows.filter((row) =>
        rows.some((sent) => sent.formNo === row.formNo && sent.domId === row.domId),
      );
      const errors = taken.flatMap((row) => checkRow(now.work.company, now.editor.object, row));
      return errors.length ? errorAnswer(...errors) : answer;
    }),
  },
  {
    path: wizard,
    action: 'DESELECT',
    answer: step((now) =>
      tellChanges(now, () =>
        takeIn(
          now,
          sentRows(now.call).map((row) => ({ ...row, state: { ...row.state!, updateFlag: 'D' } })),
        ),
      ),
    ),
  },
  {
    path: wizard,
    action: 'finish',
    answer: step((now) => {
      const { editor, work } = now;
      takeForm(now);
      if (editor.mode === 'V') return writeTransaction({ editFlag: 'V', tranId: work.rows[0]?.dbId, rows: work.rows });
      const content = JSON.stringify(work.rows);
      const before = editor.finished;
      if (before?.content === content) return before.answer;
      if (before && editor.mode === 'A')
        return errorAnswer({
          id: 'SAVED',
          message: `This was saved already, as ${before.tranId}.`,
          description: 'Your last changes are not in it. Please open it to make them there.',
        });
      const isForced = now.call.get('FORCESAVE') === 'true';
      const { tranId, errors, rows } = saveRows(work.company, work.user, editor.object, work.rows, isForced);
      if (errors.length) return errorAnswer(...errors);
      const answer = writeTransaction({ editFlag: editor.mode, tranId, rows });
      editor.finished = { content, tranId, answer };
      return answer;
    }),
  },
  // Nothing here has attachments.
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
    answer: step(({ call, editor, work }) => {
      const offered = editor.object.offers?.[call.get('METHOD_NAME')]?.(work) ?? [];
      return offered.length ? writeTransaction({ editFlag: editor.mode, rows: offered }) : 'false';
    }),
  },
  {
    path: 'WebQXTRequestHandlerServlet',
    action: 'USER_ACTION_SET_DATA',
    answer: step((now) => {
      const chosen = sentRows(now.call);
      if (!chosen.length || now.editor.mode === 'V') return 'false';
      const { formNo } = chosen[0]!;
      const first = nextDomId(now.work, formNo);
      const added = chosen.map((row, index) => ({ ...row, domId: first + index }));
      return tellChanges({ ...now, formNo }, () => takeIn(now, added));
    }),
  },
];
