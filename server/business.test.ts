/*
 * Plays the client of the business suite without a network: requests go to `suite.answer` as
 * encoded forms, and the contract's own readers take the answers apart. `signIn` starts a session
 * and returns functions bound to it. By default it creates a new suite, so what one test saves
 * does not reach the next, while passing a suite lets several users work on the same company.
 * Expected keys and amounts come from the company's sample records and change with them. The tests
 * of signatures and of kept transactions call the company's functions directly.
 */
import { expect, test } from 'vitest';
import {
  readErrors,
  readFeedRows,
  readFinishAnswer,
  readMenu,
  readStatusChange,
  readTransaction,
  reportsErrors,
  writeFieldParameters,
  writeRow,
  type TransactionRow,
} from '../src/contract/index.ts';
import { createSuite } from './index.ts';
import { findInbox, signRecord } from './company/approvals.ts';
import { saveTransaction } from './company/index.ts';

function signIn(userCode: string, suite = createSuite()) {
  const user = suite.company.users.find(({ code }) => code === userCode)!;
  const { id } = suite.startSession(user, 'SFA');
  // These tests send only the parameters that matter to them.
  suite.isStrict = false;
  // Parameters and rows become one form body, the rows after the parameters. Only the session id
  // tells the suite which user is asking.
  const ask = async (servlet: string, parameters: Record<string, string | number>, rows: TransactionRow[] = []) => {
    const texts = Object.entries(parameters).map(([name, value]) => [name, String(value)]);
    const body = new TextEncoder().encode(
      new URLSearchParams([...texts, ...rows.flatMap((row) => writeFieldParameters(row))]).toString(),
    );
    const contentType = 'application/x-www-form-urlencoded';
    return String(
      (await suite.answer({ method: 'POST', url: `/tarvex/${servlet}`, contentType, body, sessionId: id })).body,
    );
  };
  const feed = async (objName: string, parameters = {}) =>
    readFeedRows(
      await ask('WEBQXTRIARequestHandlerServlet', { ACTION: 'XML_DATA_HDR_LIST', OBJ_NAME: objName, ...parameters }),
    );
  /** An open editor. */
  const edit =
    (objName: string) =>
    (ACTION: string, formNo: number, parameters = {}, rows: TransactionRow[] = []) =>
      ask(
        'RIAWizardHandlerServlet',
        { OBJ_NAME: objName, EDITOR_ID: `${userCode}1`, ACTION, FORM_NO: formNo, ...parameters },
        rows,
      );
  return { suite, user, ask, feed, edit };
}

/**
 * Copies the row, so the same blank line can be sent with one quantity after another.
 */
const changed = (row: TransactionRow, values: Record<string, string>) => ({
  ...row,
  values: { ...row.values, ...values },
});

test('an order goes from its first call into the feed', async () => {
  const { feed, edit } = signIn('MAYA');
  // Every call of `send` carries the same editor id, by which the steps below belong to one open
  // order.
  const send = edit('sales_order');
  const [head] = readTransaction(await send('FIRST_CALL', 1, { EDIT_FLAG: 'A' })).rows;
  expect(head).toMatchObject({ formNo: 1, domId: 1, dbId: '', values: { terms: 'D30', total: '0.00' } });

  // The next form does not open while the customer is missing.
  expect(readErrors(await send('next', 2, {}, [head!]))).toMatchObject([{ column: 'cust_code' }]);
  // The total of 1.00 is a client's claim. The totals expected below follow from the line alone.
  await send('next', 2, {}, [changed(head!, { cust_code: 'C1003', total: '1.00' })]);

  const [line] = readTransaction(await send('BLANK_DOM_FOR_ADD', 2, { LAST_DOM_ID: 1 })).rows;
  // Merges the values of all rows in the answer, so the line's rate and amount and the order's
  // total can be compared in one object.
  const itemChange = async (values: Record<string, string>) => {
    const rows = readTransaction(await send('ITEM_CHANGE', 2, { DETAIL_XML: writeRow(changed(line!, values)) })).rows;
    return Object.assign({}, ...rows.map((row) => row.values)) as Record<string, string>;
  };
  // 2 pieces at 32.00 make 64.00.
  expect(await itemChange({ item_code: 'I2007', qty: '2' })).toMatchObject({
    rate: '32.00',
    amount: '64.00',
    total: '64.00',
  });
  // 100 pieces cost 30.40 each, 5% less, which makes 3040.00. The change replaces the 2 pieces
  // from before: added to them, the total would be 3104.00.
  expect(await itemChange({ item_code: 'I2007', qty: '100' })).toMatchObject({ rate: '30.40', total: '3040.00' });

  // No rows are sent here, so the order is made of what the editor received in the earlier steps.
  const saved = readFinishAnswer(await send('finish', 2));
  expect(saved.tranId).toBe('SO-1141');
  // A client that missed the answer gets it again, not a second order.
  expect(readFinishAnswer(await send('finish', 2)).tranId).toBe(saved.tranId);
  // A repeated finish gets the old answer only if it brings nothing new. With a changed line it is
  // refused, since the client would otherwise believe that 3 pieces were saved.
  const late = await send('finish', 2, {}, [changed(line!, { item_code: 'I2007', qty: '3' })]);
  expect(readErrors(late)).toMatchObject([{ id: 'SAVED' }]);
  // The feed starts with the newest record, so the new order pushes SO-1140, the latest of the
  // samples, to the second place.
  const [newest, next] = await feed('sales_order', { CURR_ROW_NUM: 1, UPTO_ROW_NUM: 20 });
  expect(newest).toMatchObject({
    domId: 1,
    dbId: saved.tranId,
    state: { pkNames: ['order_no'] },
    values: { total: '3040.00', cust_name: 'Cedar & Sons' },
  });
  expect(next!.dbId).toBe('SO-1140');
});

test('a feed of 5,000 rows comes in pages, and is searched', async () => {
  const { feed } = signIn('MAYA');
  const ids = async (parameters: object) =>
    (await feed('stock_move', parameters)).map(({ domId, dbId }) => `${domId} ${dbId}`);
  expect(await ids({ CURR_ROW_NUM: 21, UPTO_ROW_NUM: 22 })).toEqual(['21 M-14980', '22 M-14979']);
  // A range behind the last row gives an empty list and no error, by which a client can tell that
  // it has reached the end.
  expect(await ids({ CURR_ROW_NUM: 5001, UPTO_ROW_NUM: 5020 })).toEqual([]);
  // The small "m" also finds keys that are written with a capital one.
  expect(await ids({ SEARCH_PARAM: 'm-1234 delivered' })).toHaveLength(4);
});

test('users see and do what their rights allow', async () => {
  const maya = signIn('MAYA');
  // All three share one suite, so they act on the same leave request.
  const omar = signIn('OMAR', maya.suite);
  const tess = signIn('TESS', maya.suite);
  const titles = async ({ ask }: typeof maya) => {
    const menu = readMenu(await ask('RIAWizardHandlerServlet', { ACTION: 'EXPLORER', APPL_NAME: 'SFA' }));
    return menu.roots.flatMap(({ id }) => menu.children.get(id)!.map(({ title }) => title));
  };
  expect(await titles(maya)).not.toContain('Price Revision');
  expect(await titles(omar)).toContain('Price Revision');
  expect(await titles(tess)).toEqual([]);

  const waiting = (await omar.feed('leave_request')).find(({ values }) => values.approval === 'W')!;
  const approve = ({ ask }: typeof maya) =>
    ask('WebQXTServiceHandlerServlet2', { OBJ_NAME: 'leave_request', REF_ID: waiting.dbId, SERVICE_CODE: 'approve' });
  // Tess has to try first, while the request still waits. Her refusal must leave it open, or
  // Omar's approval would not succeed.
  expect(reportsErrors(await approve(tess))).toBe(true);
  expect(readStatusChange(await approve(omar))).toEqual({ column: 'CONFIRM_COL', value: 'Y' });
  // The set reduces the rows to their distinct names: Tess sees her own requests and nobody
  // else's.
  expect(new Set((await tess.feed('leave_request')).map(({ values }) => values.emp_name))).toEqual(
    new Set(['Tess Okafor']),
  );
});

test('a decision that is sent again succeeds, and another one of the same user does not', () => {
  const { suite, user: maya } = signIn('MAYA');
  const omar = signIn('OMAR', suite).user;
  // A second role is needed: Maya's signature then does not settle the request, and Omar can sign
  // after her.
  const refId = findInbox(suite.company, maya).find(
    ({ label, roles }) => label === 'Purchase Requests' && roles[1],
  )!.refId;
  const sign = (user: typeof maya, kind: 'S' | 'R') =>
    signRecord(suite.company, user, { objName: 'purchase_request', refId, kind, remarks: '' });
  // The calls run from left to right and build on each other. Maya's repeated "S" succeeds
  // although Omar's refusal has closed the request by then, because `signRecord` compares earlier
  // signatures before it asks whether one is still needed.
  expect([sign(maya, 'S'), sign(omar, 'R'), sign(maya, 'S'), sign(maya, 'R')]).toEqual([true, true, true, false]);
});

test('a wizard holds the rows of a sub-form under their parent', async () => {
  const send = signIn('MAYA').edit('visit');
  await send('FIRST_CALL', 1, { EDIT_FLAG: 'E', PKVLAUE: 'V-1002:' });
  const products = readTransaction(await send('next', 2)).rows;
  expect(products.map(({ formNo }) => formNo)).toEqual([2, 3, 4]);
  // Form 3 belongs to a product of form 2, so its rows are asked for by the key of that product. A
  // key without samples gives an empty list.
  const samples = async (item: string) =>
    readTransaction(await send('GET_DETAIL_FORM_DATA', 3, { PK_COL_VAL: item })).rows;
  expect(await samples(products[0]!.values.item_code!)).toHaveLength(1);
  expect(await samples('I2020')).toEqual([]);
});

test('a transaction that was kept on a device is saved, or refused with what to mend', () => {
  const { suite, user } = signIn('MAYA');
  const save = (xml: string) => saveTransaction(suite.company, user, 'sales_order', `<Root>${xml}</Root>`);
  const head = '<Detail1 domID="1"><cust_code>C1001</cust_code><order_no>SO-1</order_no></Detail1>';
  expect(save(head).errors).toMatchObject([{ message: 'The order has no lines.' }]);
  // The amount of 0.01 is not believed: 3 pieces at 1.80 make 5.40. The number SO-1 from the
  // device is replaced too, and the refused attempt above has used up no number, so the order
  // becomes SO-1141.
  const line = '<Detail2 domID="1"><item_code>I2001</item_code><qty>3</qty><amount>0.01</amount></Detail2>';
  expect(save(head + line)).toMatchObject({ tranId: 'SO-1141', rows: [{ values: { total: '5.40' } }, {}] });
  // A confirmed order stays as it is.
  expect(save(`<Detail1 domID="1" dbID="SO-1001"/>`).errors).toMatchObject([{ column: 'order_status' }]);
});
