/*
 * Answers requests about sales plans and stock sheets: default values, changes of a field, checks,
 * reading and saving. Both kinds share the same handlers, and `OBJ_NAME` tells them apart.
 * Reading, checking and saving first ask `refusalOf`, where an empty text means permission. Saved
 * sheets are kept by company under a key made from the criteria, with a status that moves from
 * empty to `S` when submitted and to `A` when approved.
 */
import {
  errorAnswer,
  planningServlet,
  planObject,
  type Figures,
  type SaveAnswer,
  type SavedFigures,
} from '../../src/contract/index.ts';
import {
  changesOf,
  isApprover,
  isHolder,
  isPartyOf,
  keyOfPlan,
  keyOfStock,
  planDefaultsOf,
  planOf,
  refusalOfPlan,
  sheetsOf,
  stockDefaultsOf,
  stockOf,
} from '../company/planning.ts';
import type { Call, Conversation, Reply, SessionCall } from '../suite.ts';

const json = (value: unknown): Reply => ({ type: 'application/json; charset=utf-8', body: JSON.stringify(value) });
const refuse = (message: string): Reply => errorAnswer({ id: 'PLANNING', message });

const criteriaOf = ({ get }: Call) => JSON.parse(get('DATA') || '{}') as Record<string, string>;

/**
 * For a stock sheet, the territory is checked before the customer, so a user learns nothing about
 * the customers of a territory that is not his.
 */
function refusalOf({ suite: { company }, session: { user }, get }: SessionCall, criteria: Record<string, string>) {
  const { pos_code = '', prd_code, sc_code = '' } = criteria;
  if (get('OBJ_NAME') === planObject) return refusalOfPlan(company, user, pos_code, prd_code);
  if (!isHolder(user, pos_code)) return 'This territory is not yours.';
  return isPartyOf(company, pos_code, sc_code) ? '' : 'The customer does not belong to this territory.';
}

/** The saved figures with the newly entered ones. A client sends only figures that the user has changed. */
function merge(before: Figures, typed: Figures): Figures {
  // Merges within each row, as replacing whole rows would lose figures: `{ a: 1, b: 2 }` with a
  // typed `{ b: 3 }` gives `{ a: 1, b: 3 }`. Rows that were not typed stay as they were.
  const rows = Object.entries(typed).map(([row, figures]) => [row, { ...before[row], ...figures }]);
  return { ...before, ...(Object.fromEntries(rows) as Figures) };
}

/**
 * Saves, submits or approves a plan or a stock sheet. After it was submitted, only a repetition of the same request
 * succeeds.
 */
function save(call: SessionCall): Reply {
  const { suite, session, body, get } = call;
  const { company } = suite;
  const { criteria, action, figures } = JSON.parse(body) as SavedFigures;
  const refusal = refusalOf(call, criteria);
  if (refusal) return refuse(refusal);
  const isPlan = get('OBJ_NAME') === planObject;
  const { pos_code = '', prd_code = '' } = criteria;
  const key = isPlan ? keyOfPlan(pos_code, prd_code) : keyOfStock(criteria);
  const before = sheetsOf(company).get(key);
  const status = before?.status ?? '';
  const reference = get('randomStr');
  // Recognises a request whose answer was lost by the random text that was stored when the status
  // changed. An empty text never counts, as it would match a sheet without a reference.
  const isRepeated = status !== '' && reference !== '' && before?.reference === reference;
  if (action === 'approve') {
    if (!isApprover(session.user) || (status !== 'S' && !isRepeated)) return refuse('Can not Approve the plan.');
  } else {
    if (!isHolder(session.user, pos_code)) return refuse('This territory is not yours.');
    if (status !== '' && !isRepeated) return refuse('The plan has been submitted already.');
  }
  // A save keeps the status. The reference below is replaced only when the status changes, so it
  // goes on naming the request that submitted or approved the sheet, and a repetition still
  // matches.
  const next = action === 'save' ? status : action === 'approve' ? 'A' : 'S';
  // Setting an existing key of a map keeps its old position. Deleting it first moves the sheet to
  // the end, so the sheets stay ordered by their last save.
  sheetsOf(company).delete(key);
  sheetsOf(company).set(key, {
    figures: merge(before?.figures ?? {}, figures),
    status: next,
    reference: next === status ? (before?.reference ?? '') : reference,
    chg_user: session.user.code,
    chg_date: new Date(),
  });
  return json({ status: next } satisfies SaveAnswer);
}

const conversation = (action: string, answer: (call: SessionCall) => Reply): Conversation => ({
  path: planningServlet,
  action,
  answer,
});

export const conversations: Conversation[] = [
  conversation('ITEM_DEFAULT', ({ suite: { company }, session: { user }, get }) => {
    const defaults =
      get('OBJ_NAME') === planObject ? planDefaultsOf(company, user, get('PRD_CODE')) : stockDefaultsOf(company, user);
    return defaults ? json(defaults) : refuse('You have no territory to plan.');
  }),
  conversation('ITEM_CHANGE', ({ suite: { company }, session: { user }, get }) =>
    json(changesOf(company, user, get('FIELD'), get('VALUE'))),
  ),
  conversation('VALIDATION', (call) => {
    const refusal = refusalOf(call, criteriaOf(call));
    return refusal ? refuse(refusal) : json({});
  }),
  conversation('GET_PLAN', (call) => {
    const criteria = criteriaOf(call);
    const refusal = refusalOf(call, criteria);
    const { pos_code = '', prd_code = '' } = criteria;
    return refusal ? refuse(refusal) : json(planOf(call.suite.company, call.session.user, pos_code, prd_code));
  }),
  conversation('GET_STOCK', (call) => {
    const criteria = criteriaOf(call);
    const refusal = refusalOf(call, criteria);
    return refusal ? refuse(refusal) : json(stockOf(call.suite.company, criteria));
  }),
  conversation('SAVE_PLAN', save),
  conversation('SAVE_STOCK', save),
];
