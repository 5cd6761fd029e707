/*
 * Drives real `OpenTransaction` objects against an in-process suite and checks what a user would
 * see, what requests went out and what the suite's records hold afterwards. `open` starts an
 * editor, `fillOrder` takes an order up to the point of finishing, and `recordsOf` reads back what
 * was saved. The tests share the global state with its `offline` and `keepOnline` flags, the list
 * of opened transactions and a confirm box that answers no unless a test says otherwise. The hook
 * after each test resets the flags, ends the transactions, waits for their locks and deletes
 * waiting work, in that order. Faults are planted with `suite.try`, `rewriteAnswers`,
 * `suite.network` or replaced functions, mostly just before the step that is to meet them.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { money, number, type Form } from '../../../server/company/definitions.ts';
import { findObject, recordsOf } from '../../../server/company/index.ts';
import type { TestSuite } from '../../../server/for-tests.ts';
import { rewriteAnswers } from '../../../test/answers.ts';
import { startSession } from '../../../test/session.ts';
import { VeltoGlobal } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { MenuEntry, readTransaction } from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { listWaiting, MVeltoOffline, performOfflineDelete, sync, writeOfflineDataToFile } from '../../offline/index.ts';
import { ContainerServiceHandler } from './service-handler.ts';
import { OpenTransaction, type EditorStart } from './open-transaction.ts';

/**
 * One global object serves every test here, so a flag set in one test would leak into the next if
 * the hook below did not put it back.
 */
const state = VeltoGlobal.getInstance();
let suite: TestSuite;
/**
 * Each transaction is registered here so that the hook can end it, whether or not its test got to
 * the finish.
 */
const opened: OpenTransaction[] = [];

beforeEach(() => {
  suite = startSession();
  // No is the default answer to every question. A test that needs a yes must give it, and one that
  // forgets to sees the step refused rather than passed unnoticed.
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(false);
});
afterEach(async () => {
  state.offline = state.keepOnline = false;
  // `splice(0)` hands over the whole list and empties it in one go, so the next test starts
  // without old transactions.
  for (const transaction of opened.splice(0)) transaction.end();
  // A transaction whose lock is still held would never be sent.
  await vi.waitFor(async () => expect((await navigator.locks.query()).held).toEqual([]));
  // Work kept on the device outlives a transaction. Left there, it would show up in the next
  // test's `listWaiting` or be sent by its `sync`. The answer is switched to yes first because the
  // default no would stand for a refusal.
  for (const waiting of await listWaiting()) {
    vi.mocked(VeltoAlertBox.getInstance().showConfirm).mockResolvedValue(true);
    await performOfflineDelete(waiting);
  }
});

/**
 * Opens an editor and insists that it opens. A test in which opening may fail has to build its
 * `OpenTransaction` itself and push it to `opened`.
 */
async function open(objName: string, start: Partial<EditorStart> = {}, entry: Partial<MenuEntry> = {}) {
  const objType = objName === 'visit' ? 'W' : 'T';
  // Both spreads come last so that a caller can override the defaults: `objType: 'P'` turns the
  // entry into a process, and `mode: 'E'` with a key opens a saved record instead of a new one.
  const transaction = new OpenTransaction({ entry: MenuEntry.of({ objName, objType, ...entry }), mode: 'A', ...start });
  // Registered before it opens, so that it is ended even if the expectation on the next line
  // fails.
  opened.push(transaction);
  expect(await transaction.open()).toBe(true);
  return transaction;
}

/** An order with one line, ready to be finished. */
async function fillOrder(transaction: OpenTransaction, custCode = 'C1001', reference = ''): Promise<void> {
  // The head is filled on form 1 before `next` leads to the lines on form 2. The optional
  // reference lets a test find its own order among the saved ones.
  transaction.fields.fill({ 'Detail1.1.cust_code': custCode, 'Detail1.1.reference': reference });
  expect(await transaction.mainForms.next()).toBe(true);
  expect(await transaction.rows.add()).toBe(true);
  // The number of the new row is read from the page that `add` has opened instead of being
  // assumed, since field names carry it, as in `Detail2.1.qty`.
  const row = `Detail2.${transaction.pages.current.domId}.`;
  // Two pieces at a rate of 32.00 give the total of 64.00 that many tests below expect.
  transaction.fields.fill({ [`${row}item_code`]: 'I2007', [`${row}qty`]: '2' });
  expect(await transaction.rows.save()).toBe(true);
}

/**
 * Lists the `ACTION` parameter of every request so far, in the order in which the suite got them.
 * A body without one yields null.
 */
const actions = () => suite.requests.map(({ body }) => new URLSearchParams(body).get('ACTION'));
const count = (action: string) => actions().filter((other) => other === action).length;
/**
 * A saved record is an array of rows with the head first, so this gives the head values of each
 * order, the newest last.
 */
const orders = () => recordsOf(suite.company, 'sales_order').map(([head]) => head!.values);
const alerts = () => vi.mocked(window.alert).mock.calls.map(([message]) => message);

describe('item changes', () => {
  test('go one at a time, in order, and on after one that fails', async () => {
    const transaction = await open('sales_order');
    await fillOrder(transaction);
    await transaction.rows.open(transaction.rows.list()[0]!.domId);
    // The global function is replaced by assignment and not by a spy, so the test has to put the
    // real one back itself.
    const real = globalThis.fetch;
    const heard: string[] = [];
    let out = 0;
    globalThis.fetch = async (input, init) => {
      // Proves that no two requests overlap. If a second one started early, the count would reach
      // 2, the expectation would reject that call, and the count would stay too high for the calls
      // after it, so the list of names below would no longer match.
      expect(++out).toBe(1);
      heard.push(new URLSearchParams(String(init?.body)).get('FIELD_NAME')!);
      await new Promise((resolve) => setTimeout(resolve, 20));
      out--;
      // Only the second call fails, which is the first attempt for `disc_perc`. It fails before
      // the suite is reached, like a lost connection.
      if (heard.length === 2) throw new TypeError('Failed to fetch');
      return real(input, init);
    };
    const change = (name: string, value: string) => {
      transaction.fields.set(`Detail2.1.${name}`, value);
      return transaction.fields.itemChange(`Detail2.1.${name}`);
    };
    // All three changes are started without waiting for one another, so the order of the requests
    // comes from the queue behind `itemChange` and not from the test.
    await Promise.all([change('qty', '3'), change('disc_perc', '10'), change('item_code', 'I2001')]);
    globalThis.fetch = real;
    // The one without an answer is asked again.
    expect(heard).toEqual(['qty', 'disc_perc', 'disc_perc', 'item_code']);
    // The amount reflects all three changes together: 3 pieces at 1.80 make 5.40, and 10 percent
    // off leaves 4.86. A change that was lost on the way would give another figure.
    expect([transaction.fields.get('Detail2.1.amount'), alerts(), transaction.faults.all.size]).toEqual([
      '4.86',
      [],
      0,
    ]);
  });

  // The first three trials stand for a server that gives no usable answer, the last for one that
  // answers with a refusal. The message at the field has to tell the two apart.
  test.each([
    ['status500', /not worked this out yet/],
    ['half', /not worked this out yet/],
    ['page', /not worked this out yet/],
    ['errors', /The server refused this/],
  ] as const)(
    'that get no good answer say so at the field, and no amount stands there as if it were right: %s',
    async (trial, message) => {
      const transaction = await open('sales_order', { mode: 'E', key: 'SO-1140' });
      await transaction.mainForms.next();
      await transaction.rows.open(1);
      const [qty, amount] = ['Detail2.1.qty', 'Detail2.1.amount'];
      transaction.fields.set(qty, '24');
      suite.try(trial, { match: 'RIAWizardHandlerServlet' });
      await transaction.fields.itemChange(qty);
      // The typed quantity stays, while the amount of the line and the total on form 1, which both
      // depend on it, are emptied. An old amount beside a new quantity would pass for a correct
      // one.
      expect([
        transaction.fields.get(qty),
        transaction.fields.get(amount),
        transaction.fields.get('Detail1.1.total'),
      ]).toEqual(['24', '', '']);
      expect([transaction.faults.all.get(qty), alerts()]).toEqual([expect.stringMatching(message), []]);
      expect(VeltoAlertBox.getInstance().showConfirm).not.toHaveBeenCalled();
      // Saving the row makes up for the answer that is owing, so an amount stands there again.
      // Whether the fault has gone is checked only where the server had not refused the value.
      await transaction.rows.save();
      expect(Number(transaction.fields.get(amount))).toBeGreaterThan(0);
      if (trial !== 'errors') expect(transaction.faults.all.size).toBe(0);
    },
  );

  test('during which the session ends leave no earlier amount beside the new quantity', async () => {
    const transaction = await open('sales_order', { mode: 'E', key: 'SO-1140' });
    await transaction.mainForms.next();
    // The session ends on this very request, so the change gets no answer. The quantity must stay
    // and the amount must go, just as with a failing server.
    suite.try('session', { match: 'ITEM_CHANGE' });
    transaction.fields.set('Detail2.1.qty', '24');
    await transaction.fields.itemChange('Detail2.1.qty');
    expect(['qty', 'amount'].map((name) => transaction.fields.get(`Detail2.1.${name}`))).toEqual(['24', '']);
  });

  test('tell the server of the whole form', async () => {
    const transaction = await open('sales_order', { mode: 'E', key: 'SO-1140' });
    await transaction.mainForms.next();
    const sent = transaction.rows.list().length;
    transaction.fields.set('Detail2.1.qty', '5');
    await transaction.fields.itemChange('Detail2.1.qty');
    const xml = new URLSearchParams(suite.requests.at(-1)!.body).get('DETAIL_XML')!;
    // Only one line was changed, yet the XML of the request holds all five, the same number as the
    // editor lists.
    expect([sent, readTransaction(xml).rows.length]).toEqual([5, 5]);
    await transaction.rows.open(1);
    await transaction.rows.save();
    expect(suite.requests.at(-1)!.body).toMatch(/ACTION=VALIDATE&.*EDITOR=MobWizard/);
  });

  test('hold a step up until they are answered, or the user moves on', async () => {
    const transaction = await open('sales_order');
    // Collects the `pending` events: the name of an activity when it begins to hold things up, and
    // null when nothing does any more.
    const pending: (string | null)[] = [];
    transaction.events.on('pending', (activity) => pending.push(activity));
    const choose = (code: string) => {
      // The item change is deliberately not awaited, so that the following step meets it while it
      // is still running.
      transaction.fields.set('Detail1.1.cust_code', code);
      void transaction.fields.itemChange('Detail1.1.cust_code');
    };
    suite.try('delay', { match: 'RIAWizardHandlerServlet', milliseconds: 50 });
    choose('C1001');
    expect(await transaction.mainForms.next()).toBe(true);
    // The step was pressed during the delay of 50 milliseconds. That the suite heard `ITEM_CHANGE`
    // before `next` shows that the step waited for the answer.
    expect([pending, actions().slice(-2)]).toEqual([
      ['item change', null],
      ['ITEM_CHANGE', 'next'],
    ]);

    await transaction.mainForms.previous();
    // This change will never be answered, so only `moveOn` can release the step that waits for it.
    suite.try('never', { match: 'RIAWizardHandlerServlet' });
    choose('C1002');
    const going = transaction.mainForms.next();
    // Two events came from the first change, so the third one means that the second change is now
    // holding the step up. Calling `moveOn` before that would test nothing.
    await vi.waitFor(() => expect(pending).toHaveLength(3));
    transaction.fields.moveOn();
    expect([await going, transaction.pages.current.formNo]).toEqual([true, 2]);
    await transaction.mainForms.previous();
    // The name belongs to C1002, the customer whose item change hung. Moving on has put the answer
    // off but not lost it.
    expect(transaction.fields.get('Detail1.1.cust_name')).toBe('Blue Anchor Deli');
  });

  test('that the server carries out after the user has moved on change nothing that he has entered since', async () => {
    const transaction = await open('sales_order');
    const field = 'Detail1.1.cust_code';
    suite.try('delay', { match: 'ITEM_CHANGE', milliseconds: 100 });
    transaction.fields.set(field, 'C1001');
    const late = transaction.fields.itemChange(field);
    // Waits until the suite has received the change for C1001. Only then is the other code typed,
    // so that the late answer belongs to a value that is no longer in the field.
    await vi.waitFor(() => expect(actions().at(-1)).toBe('ITEM_CHANGE'));
    transaction.fields.set(field, 'C1002');
    const going = transaction.mainForms.next();
    transaction.fields.moveOn();
    await Promise.all([late, going]);
    // The answer was delayed by 100 milliseconds. Waiting 200 makes sure that it has arrived and
    // had its chance to overwrite C1002 before the field is looked at.
    await new Promise((resolve) => setTimeout(resolve, 200));
    await transaction.mainForms.previous();
    expect([transaction.pages.current.formNo, transaction.fields.get(field)]).toEqual([1, 'C1002']);
  });

  test('of a process go to the process servlet, and one that is refused restores the field', async () => {
    suite.signIn('OMAR');
    const transaction = await open('price_revision', {}, { objType: 'P' });
    const change = (value: string) => {
      transaction.fields.set('Detail1.1.item_group', value);
      return transaction.fields.itemChange('Detail1.1.item_group');
    };
    // A change that is accepted first, so that there is a good value for the field to return to.
    await change('DAI');
    expect(transaction.fields.get('Detail1.1.effects')).toContain('items');
    suite.try('errors', { match: 'WebQXTProcessServlet' });
    await change('DRK');
    // The refused `DRK` is replaced by `DAI`, the last value that was accepted. This differs from
    // the order line above, where a refused quantity stays in the field with a fault beside it.
    expect(transaction.fields.get('Detail1.1.item_group')).toBe('DAI');
  });

  test('of a quantity set the value of its row, also without a network', async () => {
    const object = findObject(suite.company, 'sales_order')!;
    const [head, lines, ...others] = object.forms as [Form, Form, ...Form[]];
    // The columns are added to the definition before the editor opens, because it takes its fields
    // from the definition that the suite sends.
    const columns = [
      ...lines.columns,
      number('quantity', 'Quantity', { edit: 'calc' }),
      money('landing_rate', 'Rate', { fixed: true }),
      money('value', 'Value', { fixed: true }),
    ];
    object.forms = [head, { ...lines, columns }, ...others];
    const transaction = await open('sales_order', { mode: 'E', key: 'SO-1140' });
    await transaction.mainForms.next();
    await transaction.rows.open(1);
    // With the network off, the value below can only have been worked out on the device.
    suite.network = false;
    transaction.fields.fill({ 'Detail2.1.landing_rate': '1,010.25', 'Detail2.1.quantity': '2' });
    await transaction.fields.itemChange('Detail2.1.quantity');
    // The comma in the rate is read as a separator of thousands: 1010.25 times 2 is 2020.5. The
    // result is written without the comma and without a trailing zero.
    expect(transaction.fields.get('Detail2.1.value')).toBe('2020.5');
    transaction.fields.set('Detail2.1.quantity', '');
    await transaction.fields.itemChange('Detail2.1.quantity');
    // An empty quantity counts as zero, and the result is written as `0.0` rather than left empty
    // or as it was.
    expect(transaction.fields.get('Detail2.1.value')).toBe('0.0');
  });

  test('follow what an order is opened with, as if it had been typed', async () => {
    const transaction = await open('sales_order', { presets: { cust_code: 'C1002' } });
    // `MainForms.show` starts the item changes of the presets without awaiting them, so the
    // customer's name arrives some time after `open` has returned and has to be waited for.
    await vi.waitFor(() => expect(transaction.fields.get('Detail1.1.cust_name')).toBe('Blue Anchor Deli'));
  });

  // Each case names how the row is left, how many samples remain and which item the row holds in
  // the end. Saving keeps the new key and drops the old sample, while cancelling brings back the
  // old key together with its sample.
  test.each([
    ['save', 0, 'I2019'],
    ['cancel', 1, 'I2006'],
  ] as const)(
    'a row that gets another key leaves the rows under the old one behind on %s',
    async (ending, samples, item) => {
      const transaction = await open('visit', { mode: 'E', key: 'V-1002' });
      await transaction.mainForms.next();
      await transaction.rows.open(1);
      expect(transaction.subForms.of()).toMatchObject([{ title: 'Samples', count: 1, isLocked: false }, { count: 1 }]);
      // Without a key there is nothing that rows of a sub-form could belong to, so both sub-forms
      // are locked until an item is entered.
      transaction.fields.set('Detail2.1.item_code', '');
      expect(transaction.subForms.of().map(({ isLocked }) => isLocked)).toEqual([true, true]);
      transaction.fields.set('Detail2.1.item_code', 'I2019');
      await transaction.fields.itemChange('Detail2.1.item_code');
      // Cleaning goods have no samples, so their sub-form is locked.
      expect(transaction.subForms.of()).toMatchObject([{ count: 0, isLocked: true }, { isLocked: false }]);
      if (ending === 'save') {
        // A user who has only mistyped the key says no, and keeps the rows that belong to it.
        expect([await transaction.rows.save(), transaction.data.getRows(3).length]).toEqual([false, 1]);
        vi.mocked(VeltoAlertBox.getInstance().showConfirm).mockResolvedValueOnce(true);
      }
      // Calls `save` or `cancel` by its name. In the save case this is the second attempt, and the
      // yes given above lets it remove the sample under the old key.
      await transaction.rows[ending]();
      expect(transaction.data.getRows(3)).toHaveLength(samples);
      expect((await transaction.finish())?.tranId).toBe('V-1002');
      // The suite's own record is checked as well, since a sample removed only in the editor would
      // still be there after the finish.
      const saved = recordsOf(suite.company, 'visit').find(([head]) => head!.dbId === 'V-1002')!;
      const under = (formNo: number) =>
        saved.filter((row) => row.formNo === formNo).map(({ values }) => values.item_code);
      expect([under(2)[0], under(3).length]).toEqual([item, samples]);
    },
  );
});

describe('what a server works out only when it is asked', () => {
  // `times: Infinity` keeps this trial going through every test of the group, beneath any further
  // trial that a test adds.
  beforeEach(() => suite.try('literal', { times: Infinity }));

  // Types a value the way the screen does, through the host of form 2, and then reports it as an
  // item change. The row is taken from the page at hand, so a line has to be open.
  const type = (transaction: OpenTransaction, name: string, value: string) => {
    const domId = transaction.pages.current.domId;
    transaction.fields.hostOf(2).setValue(`Detail2.${domId}.${name}`, value);
    return transaction.fields.itemChange(`Detail2.${domId}.${name}`);
  };
  // Takes the last row of the last order, so it fits only orders whose newest line is the one
  // under test.
  const savedLine = () => {
    const { item_descr, disc_perc, rate, amount } = recordsOf(suite.company, 'sales_order').at(-1)!.at(-1)!.values;
    return [item_descr, disc_perc, rate, amount];
  };
  const begin = async (isOfflineEnabled = 'false') => {
    const transaction = await open('sales_order', {}, { isOfflineEnabled });
    transaction.fields.fill({ 'Detail1.1.cust_code': 'C1001' });
    await transaction.fields.itemChange('Detail1.1.cust_code');
    expect(await transaction.mainForms.next()).toBe(true);
    return transaction;
  };

  // Every case spoils the item changes and not the saving of the row. The last column says whether
  // the entry is enabled for offline work, so that both kinds of editor are covered.
  test.each([
    ['no network', () => (suite.network = false), 'false'],
    ['no network, on the device', () => void Object.assign(state, { offline: true }), 'true'],
    ['a failing server', () => suite.try('status500', { match: 'ITEM_CHANGE', times: 3 }), 'false'],
    ['half an answer', () => suite.try('half', { match: 'ITEM_CHANGE' }), 'true'],
    ['an error page', () => suite.try('page', { match: 'ITEM_CHANGE', times: 2 }), 'true'],
  ])('is asked again before the line is sent, and what was typed stays: %s', async (_, fail, isOfflineEnabled) => {
    const transaction = await begin(isOfflineEnabled);
    expect(await transaction.rows.add()).toBe(true);
    // Called only after the row was added, so that the trouble begins with the first value typed
    // into it.
    fail();
    await type(transaction, 'item_code', 'I2007');
    await type(transaction, 'qty', '4');
    await type(transaction, 'disc_perc', '10');
    // Both ways of being offline are undone whichever case is running. For the failing server
    // these lines change nothing.
    suite.network = true;
    state.offline = false;
    expect(await transaction.rows.save()).toBe(true);
    expect([await transaction.finish(), transaction.faults.all.size]).toEqual([expect.anything(), 0]);
    // The rate of 32.00 less 10 percent is 28.80, and four pieces of that make 115.20. The
    // description comes from the item change too, so all three answers must have been made up for.
    expect(savedLine()).toEqual(['Olive oil 5 l', '10', '28.80', '115.20']);
    expect(VeltoAlertBox.getInstance().showConfirm).not.toHaveBeenCalled();
  });

  test('and has not told is asked before the order is saved without it', async () => {
    const transaction = await begin();
    await transaction.rows.add();
    await type(transaction, 'item_code', 'I2007');
    suite.try('status500', { match: 'ITEM_CHANGE', times: Infinity });
    await type(transaction, 'qty', '4');
    // The row can be saved although the quantity still has no answer. Its fault stays, which is
    // what makes the finish ask first.
    expect([await transaction.rows.save(), transaction.faults.get('Detail2.1.qty')]).toEqual([
      true,
      expect.stringMatching(/not worked this out/),
    ]);
    const before = recordsOf(suite.company, 'sales_order').length;
    // The default no to the question means that nothing is sent: the finish gives null and the
    // number of orders is the same as before.
    expect([await transaction.finish(), recordsOf(suite.company, 'sales_order').length]).toEqual([null, before]);
    const confirm = vi.mocked(VeltoAlertBox.getInstance().showConfirm);
    expect(confirm.mock.calls).toEqual([[expect.stringContaining('Do you want to save it so?'), 'Warning']]);
    // Ends the trial added last, the failing server. The one from the group's own setup stays in
    // force.
    suite.trials.pop();
    expect(await transaction.finish()).not.toBeNull();
    // With no discount the rate stays at 32.00, and four pieces make 128.00.
    expect(savedLine()).toEqual(['Olive oil 5 l', '', '32.00', '128.00']);
  });

  test('does not hold up a line that was discarded, whose total comes back', async () => {
    const transaction = await open('sales_order', { mode: 'E', key: 'SO-1139' });
    await transaction.mainForms.next();
    // Remembered before the line is touched, to be compared after the line is discarded.
    const total = transaction.fields.get('Detail1.1.total');
    await transaction.rows.open(1);
    suite.try('errors', { match: 'ITEM_CHANGE' });
    await type(transaction, 'qty', '999');
    // The refused quantity empties the total on form 1 and leaves one fault, although only a line
    // on form 2 was edited.
    expect([transaction.fields.get('Detail1.1.total'), transaction.faults.all.size]).toEqual(['', 1]);
    expect(await transaction.rows.cancel()).toBe(true);
    // Cancelling has to undo more than the row: the total on the other form returns and the fault
    // goes. A fault left behind would hold up a finish for a line that no longer has the value.
    expect([transaction.fields.get('Detail1.1.total'), transaction.faults.all.size]).toEqual([total, 0]);
    expect(transaction.fields.lacksAnswers).toBe(false);
  });

  test('is asked also if the list of fields with item changes came late', async () => {
    // The request for the list of fields with item changes fails at first, so the editor cannot
    // know from the start which fields to ask about.
    suite.try('status500', { match: 'OBJ_ITEMCHANGE_DET' });
    const transaction = await begin();
    await transaction.rows.add();
    await type(transaction, 'item_code', 'I2007');
    expect(transaction.fields.get('Detail2.1.amount')).toBe('32.00');
  });

  test('goes on after the server has forgotten the editor', async () => {
    const transaction = await begin();
    await transaction.rows.add();
    // Emptying `openEditors` makes the suite forget this editor. It is done before an item change,
    // before saving a row and before the finish, because each of these has to recover by itself.
    suite.company.openEditors.clear();
    await type(transaction, 'item_code', 'I2007');
    suite.company.openEditors.clear();
    expect(await transaction.rows.save()).toBe(true);
    suite.company.openEditors.clear();
    expect(await transaction.finish()).not.toBeNull();
    expect([savedLine(), alerts()]).toEqual([['Olive oil 5 l', '', '32.00', '32.00'], []]);
  });
});

test('from one line to the next, what was typed stays', async () => {
  const transaction = await open('sales_order', { mode: 'E', key: 'SO-1140' });
  await transaction.mainForms.next();
  await transaction.rows.open(1);
  transaction.fields.set('Detail2.1.qty', '7');
  // Going to another line saves the one at hand first, so the 7 has to appear in the list at the
  // end.
  expect([await transaction.rows.goTo(2), transaction.pages.current.domId]).toEqual([true, 2]);
  suite.network = false;
  transaction.fields.set('Detail2.2.qty', '8');
  expect([await transaction.rows.goTo(1), transaction.pages.current.domId]).toEqual([false, 2]);
  suite.network = true;
  await transaction.rows.save();
  expect(transaction.rows.list().map(({ values }) => values.qty)).toEqual(['7', '8', '5', '22', '39']);
});

test.each(['<Root><message>Success</message><statusCode></statusCode></Root>', 'Success'])(
  'lines stay when the suite only confirms that it has taken one in, or removed one: %s',
  async (confirmation) => {
    const transaction = await open('sales_order', { mode: 'E', key: 'SO-1140' });
    await transaction.mainForms.next();
    // The function gives the text that replaces an answer, or null to leave it alone. Only saving
    // and removing a row are confirmed without data, so the editor has to go on from the rows it
    // already holds.
    rewriteAnswers(suite, (_, request) => (/ACTION=(VALIDATE|DESELECT)/.test(request) ? confirmation : null));
    await transaction.rows.open(1);
    transaction.fields.set('Detail2.1.qty', '7');
    expect([await transaction.rows.save(), await transaction.rows.remove(2)]).toEqual([true, true]);
    expect(transaction.rows.list().map(({ values }) => values.qty)).toEqual(['7', '5', '22', '39']);
    expect((await transaction.finish())?.rows.filter(({ formNo }) => formNo === 2)).toHaveLength(4);
  },
);

test('an order is entered as usual if the suite leaves out the numbers of single rows', async () => {
  rewriteAnswers(suite, (text, request) => {
    // Answers to the listed actions lose their row numbers, but only if they hold a single row of
    // form 2 or none. Splitting at `<Detail2` gives two parts for one such row, so more than two
    // parts means several rows, and these keep their numbers.
    const isNumbered = !/ACTION=(FIRST_CALL|next|BLANK_DOM_FOR_ADD|ITEM_CHANGE)/.test(request);
    return isNumbered || text.split('<Detail2').length > 2 ? null : text.replace(/ domID="\d+"/g, ' domID=""');
  });
  const transaction = await open('sales_order');
  await fillOrder(transaction);
  await transaction.rows.add();
  // The suite left the number of the new row empty, so the editor had to number it itself, after
  // the 1 that is taken.
  expect(transaction.pages.current.domId).toBe(2);
  transaction.fields.set('Detail2.2.item_code', 'I2001');
  await transaction.fields.itemChange('Detail2.2.item_code');
  expect(transaction.rows.list().map(({ domId, values }) => [domId, values.item_code])).toEqual([
    [1, 'I2007'],
    [2, 'I2001'],
  ]);
});

test('a row is not complete without a sub-form that must be filled', async () => {
  const object = findObject(suite.company, 'visit')!;
  // Index 2 is form 3, the samples. `with` returns a new array, so the definition is replaced as a
  // whole and before the editor reads it.
  object.forms = object.forms.with(2, { ...object.forms[2]!, formViewOpts: 'required=Y' });
  const transaction = await open('visit', { mode: 'E', key: 'V-1001' });
  await transaction.mainForms.next();
  await transaction.rows.open(1);
  expect([await transaction.rows.save(), alerts().at(-1)]).toEqual([
    false,
    expect.stringContaining('Samples is mandatory.'),
  ]);
  expect([await transaction.rows.goTo(2), transaction.pages.current.domId]).toEqual([false, 1]);
  await transaction.subForms.open(3);
  await transaction.rows.add();
  transaction.fields.fill({ 'Detail3.1.batch': 'B1', 'Detail3.1.qty': '1' });
  await transaction.rows.save();
  // Saving the sample has led back to the list of samples. One more `close` leads from there to
  // the row of form 2, which can now be saved.
  transaction.pages.close();
  expect(await transaction.rows.save()).toBe(true);
});

describe('a finish', () => {
  test('pressed twice is sent once', async () => {
    const transaction = await open('sales_order');
    await fillOrder(transaction, 'C1001', 'twice');
    // The second call comes while the first is still running. Both get the same result, and the
    // suite hears a single `finish`.
    const [one, other] = await Promise.all([transaction.finish(), transaction.finish()]);
    expect([one, count('finish')]).toEqual([other, 1]);
    expect(one).toMatchObject({ tranId: 'SO-1141', isWaiting: false, rows: [{ values: { total: '64.00' } }, {}] });
    expect(transaction.isChanged).toBe(false);
  });

  test('that is declined says so at the field, and can be sent again', async () => {
    const transaction = await open('sales_order');
    // This customer is on hold.
    await fillOrder(transaction, 'C1013');
    const { showConfirm } = VeltoAlertBox.getInstance();
    expect(await transaction.finish()).toBeNull();
    const message = 'This customer is on hold. Ask your manager before you sell.';
    // The fault is filed under the field's full name on form 1, although the finish was pressed on
    // form 2.
    expect([...transaction.faults.all]).toEqual([['Detail1.1.cust_code', message]]);
    // The field stands on another page.
    expect(showConfirm).toHaveBeenCalledOnce();
    await transaction.mainForms.previous();
    // On the page of the field itself its message is enough, so the number of questions stays at
    // 1.
    expect([await transaction.finish(), vi.mocked(showConfirm).mock.calls.length]).toEqual([null, 1]);
    transaction.fields.set('Detail1.1.cust_code', 'C1001');
    // Typing another customer clears the fault at once, without waiting for a new answer from the
    // server.
    expect([transaction.faults.all.size, await transaction.mainForms.next()]).toEqual([0, true]);
    expect((await transaction.finish())?.tranId).toBe('SO-1141');
  });

  test('saves one order as it was entered, also when every answer gets lost once', async () => {
    vi.mocked(VeltoAlertBox.getInstance().showConfirm).mockResolvedValue(true);
    const transaction = await open('sales_order');
    const { length } = orders();
    // Bound before the spy takes its place, since the spy has to call the real method and would
    // otherwise call itself.
    const answer = suite.answer.bind(suite);
    const heard = new Set<string>();
    vi.spyOn(suite, 'answer').mockImplementation(async (request) => {
      const response = await answer(request);
      const body = new TextDecoder().decode(request.body);
      // The suite has already carried the request out when its answer is dropped. The body serves
      // as the key, so an identical repetition gets through. A repetition with a different body
      // would be dropped again as a new request.
      if (heard.has(body) || body.includes('ITEM_CHANGE')) return response;
      heard.add(body);
      throw new TypeError('Failed to fetch');
    });
    await fillOrder(transaction, 'C1001', 'lost');
    expect(await transaction.finish()).toMatchObject({ tranId: 'SO-1141', rows: [{ values: { total: '64.00' } }, {}] });
    // The finish was sent twice and carried out by a suite that had seen it before, yet just one
    // order was added.
    expect([count('finish'), orders().length]).toEqual([2, length + 1]);
  });

  test.each([
    ['no network', () => void (suite.network = false)],
    ['an error of the server', () => suite.try('status500', { match: 'RIAWizard' })],
  ])('that meets %s leaves everything as it was', async (_, prepare) => {
    const transaction = await open('customer', { mode: 'E', key: 'C1001' });
    transaction.fields.set('Detail1.1.city', 'Elsewhere');
    prepare();
    expect([await transaction.finish(), transaction.fields.get('Detail1.1.city'), transaction.isChanged]).toEqual([
      null,
      'Elsewhere',
      true,
    ]);
    // Needed only after the case without a network. The finish is then repeated with what the
    // editor has kept, without entering the city again.
    suite.network = true;
    expect((await transaction.finish())?.tranId).toBe('C1001');
  });
});

describe('the answer to a finish', () => {
  // Rewrites answers to `finish` alone, so the steps that lead up to it run as usual.
  const answerFinish = (rewrite: (text: string) => string) =>
    rewriteAnswers(suite, (text, request) => (request.includes('ACTION=finish') ? rewrite(text) : null));

  test.each([
    ['the saved data is one of several parts', (text: string) => `1~#~2~#~a~b~c~${text}`, 'SO-1141'],
    ['the saved data names no key', (text: string) => text.replace(/<prv_tran_id>.*?<\/prv_tran_id>/, ''), ''],
    ['a word confirms the save', () => 'Success', ''],
    ['an element confirms the save', () => '<Root><message>Success</message><statusCode></statusCode></Root>', ''],
  ])('is understood where %s', async (_, rewrite, tranId) => {
    state.keepOnline = true;
    const transaction = await open('sales_order', {}, { isOfflineEnabled: 'true' });
    await fillOrder(transaction);
    answerFinish(rewrite);
    // The rows are expected in every case, also where the answer is a bare word and carries none.
    // The key is empty when the answer does not name one, which still counts as saved.
    expect(await transaction.finish()).toMatchObject({
      tranId,
      isWaiting: false,
      rows: [{ formNo: 1 }, { formNo: 2 }],
    });
    // The device would send a second order.
    expect(await listWaiting()).toEqual([]);
  });

  // A plain `false` is a clear no. An empty text or an empty document says neither yes nor no, so
  // the outcome has to admit that the order may have been saved.
  test.each([
    ['false', 'Not sent'],
    ['', 'It may have been saved'],
    ['<Root></Root>', 'It may have been saved'],
  ])('"%s" leaves the order open with all that was entered', async (text, outcome) => {
    const transaction = await open('sales_order');
    await fillOrder(transaction);
    answerFinish(() => text);
    expect([await transaction.finish(), transaction.outcome, transaction.isChanged]).toEqual([null, outcome, true]);
    expect(transaction.rows.list()).toHaveLength(1);
  });
});

test('a record that the server tells nothing of does not open as a blank one', async () => {
  // Built by hand because the helper `open` expects success, and this record must fail to open.
  const transaction = new OpenTransaction({
    entry: MenuEntry.of({ objName: 'customer', objType: 'T' }),
    mode: 'E',
    key: 'C1001',
  });
  opened.push(transaction);
  const real = suite.answer.bind(suite);
  vi.spyOn(suite, 'answer').mockImplementation(async (request) => {
    const isFirstCall = new TextDecoder().decode(request.body).includes('FIRST_CALL');
    return isFirstCall ? { status: 200, type: 'text/xml', body: '<Root></Root>' } : real(request);
  });
  expect(await transaction.open()).toBe(false);
  // The message is the one that `MainForms.show` throws when form 1 of a record with a key comes
  // without rows. It reaches the user as an alert, and `open` gives false.
  expect(alerts()).toEqual([expect.stringContaining('nothing of this record')]);
});

describe('without a network', () => {
  const offline = { isOfflineEnabled: 'true' };
  // Finds orders on the suite by their reference, which tells whether an order came through and
  // whether it did so only once.
  const arrived = (reference: string) => orders().filter((values) => values.reference === reference);

  test('a new order is kept, and arrives when the network is back', async () => {
    // The first order leaves the object's metadata and a new row on the device.
    const firstOrder = await open('sales_order', {}, offline);
    await fillOrder(firstOrder, 'C1001', 'known');
    expect(await firstOrder.finish()).toMatchObject({ tranId: 'SO-1141', isWaiting: false });

    state.offline = true;
    const requestCount = suite.requests.length;
    const transaction = await open('sales_order', {}, offline);
    expect(transaction.fields.get('Detail1.1.terms')).toBe('D30');
    await fillOrder(transaction, 'C1002', 'trip');
    expect(await transaction.finish()).toMatchObject({ tranId: '', isWaiting: true });
    // Opening, filling and finishing the second order sent no request at all, and one transaction
    // now waits on the device.
    expect([suite.requests.length, (await listWaiting()).length]).toEqual([requestCount, 1]);
    state.offline = false;
    await sync();
    // The total was not known on the device. It is worked out when the order is sent, as 2 times
    // 32.00.
    expect(arrived('trip')).toMatchObject([{ cust_code: 'C1002', total: '64.00' }]);
  });

  test('on a weak one the first order of a device waits for the server, which knows how it begins', async () => {
    vi.spyOn(nativeShell, 'checkBandwidth').mockResolvedValue('POOR');
    const transaction = await open('sales_order', {}, offline);
    expect(transaction.fields.get('Detail1.1.terms')).toBe('D30');
    const requestCount = suite.requests.length;
    await open('sales_order', {}, offline);
    // The second order needs no request, since the first one has left on the device what a new
    // order begins with.
    expect(suite.requests.length).toBe(requestCount);
  });

  test.each([
    ['status500', /status 500.*values .* are missing/s],
    ['half', /has not answered.*values .* are missing/s],
  ] as const)('the first order of a device is not begun without its values after "%s"', async (trial, message) => {
    const { showConfirm } = VeltoAlertBox.getInstance();
    // The yes is given once and means trying again. The trial spoils only one request, so the
    // second attempt brings the terms from the server.
    vi.mocked(showConfirm).mockResolvedValueOnce(true);
    suite.try(trial, { match: 'FIRST_CALL' });
    const transaction = await open('sales_order', {}, offline);
    expect(transaction.fields.get('Detail1.1.terms')).toBe('D30');
    expect(vi.mocked(showConfirm).mock.calls).toEqual([[expect.stringMatching(message), 'Warning', 'Try again']]);
  });

  test.each([true, false])(
    'the first order may be begun without a network, if the user wants it: %s',
    async (goesOn) => {
      const { showConfirm } = VeltoAlertBox.getInstance();
      // The object is known, but none of its orders was opened here.
      state.keepOnline = true;
      await open('sales_order');
      state.keepOnline = false;
      state.offline = true;
      // The same test runs with both answers, and `open` has to return just what the user said.
      vi.mocked(showConfirm).mockResolvedValue(goesOn);
      const transaction = new OpenTransaction({
        entry: MenuEntry.of({ objName: 'sales_order', objType: 'T', ...offline }),
        mode: 'A',
      });
      opened.push(transaction);
      expect(await transaction.open()).toBe(goesOn);
      expect(vi.mocked(showConfirm).mock.calls).toEqual([
        [expect.stringContaining('will be missing. Do you want to go on'), 'Warning', 'Go on'],
      ]);
    },
  );

  test('an order whose steps are kept online waits whole on a weak one', async () => {
    state.keepOnline = true;
    const transaction = await open('sales_order', {}, offline);
    await fillOrder(transaction, 'C1001', 'weak');
    // The network turns weak only now, after all steps were taken online. The finish must
    // therefore put the whole order on the device, and not only what came after the change.
    vi.spyOn(nativeShell, 'checkBandwidth').mockResolvedValue('POOR');
    expect((await transaction.finish())?.isWaiting).toBe(true);
    vi.mocked(nativeShell.checkBandwidth).mockRestore();
    state.keepOnline = false;
    await sync();
    expect(arrived('weak')).toMatchObject([{ total: '64.00' }]);
  });

  test('an order that the server may have already does not wait on the device as well', async () => {
    state.keepOnline = true;
    const transaction = await open('sales_order', {}, offline);
    await fillOrder(transaction, 'C1001', 'once');
    // The suite saves the order but its answer is cut off, so the editor cannot know whether it
    // arrived.
    suite.try('half', { match: 'ACTION=finish' });
    expect(await transaction.finish()).toBeNull();
    // Makes the order differ from the one that the suite has saved, so the next finish is no mere
    // repetition.
    await transaction.rows.remove(1);
    // The server refuses to save another version of a transaction that it already has.
    expect(await transaction.finish()).toBeNull();
    vi.spyOn(nativeShell, 'checkBandwidth').mockResolvedValue('POOR');
    // On a weak network an order would normally be put on the device. Here that could lead to a
    // second order, so nothing waits and the outcome stays uncertain.
    expect([await transaction.finish(), transaction.outcome, await listWaiting()]).toEqual([
      null,
      'It may have been saved',
      [],
    ]);
    vi.mocked(nativeShell.checkBandwidth).mockRestore();
    state.keepOnline = false;
    expect(arrived('once')).toHaveLength(1);
  });

  test('lost on the way, the rest goes on the device, removed lines included', async () => {
    const transaction = await open('sales_order', { mode: 'E', key: 'SO-1140' }, offline);
    transaction.fields.fill({ 'Detail1.1.reference': 'less' });
    await transaction.mainForms.next();
    const lines = transaction.rows.list();
    state.offline = true;
    expect(await transaction.rows.remove(lines[0]!.domId)).toBe(true);
    expect(transaction.rows.list()).toHaveLength(lines.length - 1);
    expect((await transaction.finish())?.isWaiting).toBe(true);
    state.offline = false;
    await sync();
    const saved = recordsOf(suite.company, 'sales_order').find(([head]) => head!.dbId === 'SO-1140')!;
    // The saved record counts its head as a row: with one of five lines removed, 1 and 4 make 5
    // again, the original number of lines.
    expect([saved[0]!.values.reference, saved.length]).toEqual(['less', lines.length]);
  });

  test('a server that takes too long is not waited for', async () => {
    const transaction = await open('sales_order', {}, offline);
    // The device knows the forms that it has seen.
    await fillOrder(transaction);
    await transaction.mainForms.previous();
    suite.try('never', { match: 'ACTION=next' });
    // Created before the spy is set, so that it is a real signal. It then replaces the next
    // timeout that the client asks for, and the test need not wait for the full one.
    const shortly = AbortSignal.timeout(50);
    vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(shortly);
    expect([await transaction.mainForms.next(), transaction.pages.current.formNo]).toEqual([true, 2]);
  });

  test.each([
    ['VALIDATE', (transaction: OpenTransaction) => transaction.rows.save()],
    [
      'previous',
      (transaction: OpenTransaction) => transaction.rows.save().then(() => transaction.mainForms.previous()),
    ],
  ])('a step that reaches the server late changes nothing of what was entered since: %s', async (action, step) => {
    const transaction = await open('sales_order', {}, offline);
    await fillOrder(transaction, 'C1001', 'late');
    await transaction.rows.open(1);
    transaction.fields.fill({ 'Detail2.1.qty': '5' });
    suite.try('delay', { match: `ACTION=${action}`, milliseconds: 300 });
    const shortly = AbortSignal.timeout(50);
    // The one signal serves all requests during the step. Once its 50 milliseconds are over, every
    // later request that uses it is given up at once, while the suite takes 300 to answer.
    vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => shortly);
    await step(transaction);
    vi.mocked(AbortSignal.timeout).mockRestore();
    // This case has ended on form 1, and the lines can be reached only from form 2.
    if (action === 'previous') await transaction.mainForms.next();
    await transaction.rows.open(1);
    transaction.fields.fill({ 'Detail2.1.qty': '7' });
    await transaction.rows.save();
    // Gives the delayed request time to get through after the 7 was saved. Should it have any
    // effect, the old 5 would replace the 7 in the order checked below.
    await new Promise((resolve) => setTimeout(resolve, 300));
    await transaction.rows.add();
    transaction.fields.fill({ 'Detail2.2.item_code': 'I2001', 'Detail2.2.qty': '1' });
    await transaction.rows.save();
    await transaction.finish();
    const [, ...lines] = recordsOf(suite.company, 'sales_order').at(-1)!;
    expect(lines.map(({ values }) => `${values.item_code} ${values.qty}`)).toEqual(['I2007 7', 'I2001 1']);
  });

  test('what the device does not know of a record stays as it is', async () => {
    const transaction = await open('sales_order', { mode: 'E', key: 'SO-1140' }, offline);
    transaction.fields.fill({ 'Detail1.1.reference': 'short' });
    state.offline = true;
    // Form 2 was never opened, so the device has no lines to show and the step is refused. The
    // record can still be finished on form 1, because `canFinish` allows it for a saved record
    // while the server is bypassed.
    expect([
      await transaction.mainForms.next(),
      transaction.pages.current.formNo,
      transaction.mainForms.canFinish,
    ]).toEqual([false, 1, true]);
    await transaction.finish();
    state.offline = false;
    const before = recordsOf(suite.company, 'sales_order').find(([head]) => head!.dbId === 'SO-1140')!;
    await sync();
    const saved = recordsOf(suite.company, 'sales_order').find(([head]) => head!.dbId === 'SO-1140')!;
    // The head has the new reference and the lines are exactly as before. Forms that the device
    // never had must not be sent as empty ones.
    expect([saved[0]!.values.reference, saved.slice(1)]).toEqual(['short', before.slice(1)]);
  });

  test('the last sample of a visit that waits can be removed', async () => {
    const values = { item_code: 'I2001' };
    const waiting = new MVeltoOffline('visit', 'MAYA1');
    // Builds a waiting visit by hand, with a head, one item and one sample. The sample repeats the
    // `item_code` of its item, which is the key that ties it to that row.
    waiting.setRows(1, [{ formNo: 1, domId: 1, dbId: '', values: { cust_code: 'C1001' } }]);
    waiting.setRows(2, [{ formNo: 2, domId: 1, dbId: '', values }]);
    waiting.setRows(3, [{ formNo: 3, domId: 1, dbId: '', values: { ...values, batch: 'B1', qty: '1' } }]);
    await writeOfflineDataToFile(waiting);
    const transaction = await open('visit', { waiting: new MVeltoOffline('visit', 'MAYA1', waiting) }, offline);
    state.offline = true;
    await transaction.mainForms.next();
    await transaction.rows.open(1);
    await transaction.subForms.open(3);
    await transaction.rows.remove(1);
    transaction.pages.close();
    await transaction.rows.save();
    expect(await transaction.finish()).toMatchObject({ isWaiting: true, rows: [{ formNo: 1 }, { formNo: 2 }] });
    // The removed sample must leave a trace: form 3 is kept as an empty text and not dropped, so
    // that it differs from a form that the device knows nothing of.
    expect(transaction.offline!.getRows(3)).toEqual([]);
    expect(transaction.offline!.forms.get('3')).toBe('');
  });

  test.each([
    ['Success', 'Success'],
    ['nothing', ''],
    ['an empty document', '<Root></Root>'],
  ])('the server goes on from what was entered meanwhile, and says %s to it', async (_, answer) => {
    rewriteAnswers(suite, (__, request) => (request.includes('CREATE_WIZARD_BEAN') ? answer : null));
    const transaction = await open('sales_order', {}, offline);
    state.offline = true;
    await fillOrder(transaction);
    // Offline nobody has worked the amount out, so it is empty. It appears only once the row is
    // saved with the server back.
    expect(transaction.fields.get('Detail2.1.amount')).toBe('');
    state.offline = false;
    await transaction.rows.open(1);
    await transaction.rows.save();
    expect(transaction.fields.get('Detail2.1.amount')).toBe('64.00');
    expect((await transaction.finish())?.tranId).toBe('SO-1141');
  });

  test('a date that waits already is told before the user goes on with it', async () => {
    // Set before opening, so the new order begins without the server. The single yes below lets it
    // go on without the values that are missing.
    state.offline = true;
    const other = new MVeltoOffline('sales_order', 'MAYA1');
    other.setRows(1, [{ formNo: 1, domId: 1, dbId: '', values: { event_date: '01-Feb-2026' } }]);
    await writeOfflineDataToFile(other);
    const { showConfirm } = VeltoAlertBox.getInstance();
    vi.mocked(showConfirm).mockResolvedValueOnce(true);
    const transaction = await open('sales_order', {}, offline);
    // Forgets the question asked while opening but keeps the default no, so the count below covers
    // only the question about the date.
    vi.mocked(showConfirm).mockClear();
    transaction.fields.set('Detail1.1.event_date', '01-Feb-2026');
    // The no keeps the user on form 1. With a date that no waiting order has, the same step goes
    // through and asks nothing.
    expect([await transaction.mainForms.next(), transaction.pages.current.formNo]).toEqual([false, 1]);
    expect(showConfirm).toHaveBeenCalledOnce();
    transaction.fields.set('Detail1.1.event_date', '02-Feb-2026');
    expect([await transaction.mainForms.next(), transaction.pages.current.formNo]).toEqual([true, 2]);
    state.offline = false;
  });

  test('what the server refuses from the device is mended in the editor', async () => {
    const transaction = await open('sales_order', {}, offline);
    await fillOrder(transaction, 'C1013');
    expect(await transaction.finish()).toBeNull();
    // The refused order is not left waiting on the device, where it would be refused again. It
    // stays in the editor with its fault at the customer.
    expect([[...transaction.faults.all.keys()], await listWaiting()]).toEqual([['Detail1.1.cust_code'], []]);
    transaction.fields.fill({ 'Detail1.1.cust_code': 'C1001' });
    expect((await transaction.finish())?.tranId).toBe('SO-1141');
  });
});

test('an action offers rows, and the chosen ones join the form', async () => {
  const transaction = await open('sales_order', { mode: 'E', key: 'SO-1140' });
  await transaction.mainForms.next();
  const [action] = transaction.details.getActions(2);
  const handler = new ContainerServiceHandler(transaction, action!);
  const offered = await handler.getServiceHandlerData();
  const before = transaction.rows.list().length;
  await handler.setData(offered.slice(0, 2));
  expect(transaction.rows.list()).toHaveLength(before + 2);
  // An empty choice must neither fail nor change the lines.
  await handler.setData([]);
  rewriteAnswers(suite, (_, request) => (request.includes('USER_ACTION_SET_DATA') ? '<Root></Root>' : null));
  // Rows are chosen here, but the answer brings none. The lines already in the form have to
  // survive that, so the count stays at two more than before.
  await handler.setData(offered.slice(2));
  expect(transaction.rows.list()).toHaveLength(before + 2);
});

test('an action adds its rows once, also if the answer is lost, and keeps what was typed', async () => {
  const transaction = await open('phone_order', {}, { isOfflineEnabled: 'false' });
  const [head] = recordsOf(suite.company, 'phone_order')[0] ?? [];
  transaction.fields.fill({
    'Detail1.1.cust_code': head?.values.cust_code ?? 'C1001',
    'Detail1.1.entered_on': '05/01/2027',
  });
  const [references] = transaction.details.getActions(1);
  await new ContainerServiceHandler(transaction, references!).setData([
    { formNo: 1, domId: 1, dbId: '', values: { reference: 'PO-7' } },
  ]);
  // The answer to the action fills in the reference and must leave the date as it was typed, in
  // the same notation.
  expect(['reference', 'entered_on'].map((name) => transaction.fields.get(`Detail1.1.${name}`))).toEqual([
    'PO-7',
    '05/01/2027',
  ]);

  const order = await open('sales_order', { mode: 'E', key: 'SO-1140' });
  await order.mainForms.next();
  const before = order.rows.list().length;
  const handler = new ContainerServiceHandler(order, order.details.getActions(2)[0]!);
  const [offered] = await handler.getServiceHandlerData();
  // The suite takes the row in but its answer arrives broken, so `setData` rejects although the
  // row may have been added.
  suite.try('half', { match: 'USER_ACTION_SET_DATA' });
  await expect(handler.setData([offered!])).rejects.toThrow();
  // The same choice again must end with one more line and not two.
  await handler.setData([offered!]);
  expect(order.rows.list()).toHaveLength(before + 1);
});

test.each(['false', 'true'])('two editors of one object keep apart, offline-enabled: %s', async (isOfflineEnabled) => {
  const [one, other] = [
    await open('sales_order', {}, { isOfflineEnabled }),
    await open('sales_order', {}, { isOfflineEnabled }),
  ];
  // The two orders are filled one after the other while both editors are open, and finished only
  // then. If they shared any state, the second customer or reference would turn up in the first
  // order.
  await fillOrder(one, 'C1001', 'one');
  await fillOrder(other, 'C1002', 'other');
  await one.finish();
  await other.finish();
  expect(orders().slice(-2)).toMatchObject([
    { reference: 'one', cust_code: 'C1001', total: '64.00' },
    { reference: 'other', cust_code: 'C1002', total: '64.00' },
  ]);
});
