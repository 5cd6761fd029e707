/*
 * Drives whole editor sessions against a test server and checks four things: what the session
 * holds, which requests went out, which records the server saved and what the user was told. Each
 * test gets a fresh suite from the setup, opens sessions through a shared helper, and usually
 * fills an order before it takes the steps under test. Signed-in state, constants, local storage
 * and kept transactions outlive a single test, so setup and teardown reset them. Teardown ends the
 * sessions first, then deletes what the device kept, and stops the suite last.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { recordsOf } from '../../../server/company/index.ts';
import { startSuite, type TestSuite } from '../../../server/for-tests.ts';
import { VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { MenuEntry } from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { registerOfflineRoad } from '../../net/index.ts';
import { listKept, offlineRoad, offlineStates, performOfflineDelete, sync } from '../../offline/index.ts';
import { ContainerServiceHandler } from './service-handlers.ts';
import { EditorSession, type EditorStart } from './session.ts';

/**
 * A copy of the constants from before any test, which the setup writes back before it lays its own
 * values over them.
 */
const before = { ...VeltoConstants };
const state = VeltoGlobal.getInstance();
let suite: TestSuite;
/**
 * Sessions that teardown has to end; a session made without the helper must be pushed here by
 * hand.
 */
const opened: EditorSession[] = [];

beforeEach(() => {
  suite = startSuite();
  suite.signIn('MAYA');
  localStorage.clear();
  Object.assign(VeltoConstants, before, { userId: 'MAYA', conApplNm: 'SFA', GEO_POS_OPTION: '0', deviceUuid: 'd' });
  // Ending a session closes its offline state only while the user is signed in, and teardown
  // checks that none stays open.
  state.setSignedIn(true);
  registerOfflineRoad(offlineRoad);
  vi.spyOn(console, 'log').mockImplementation(() => {});
  // Questions are answered with no, so a failed request is not repeated unless a test sets the
  // answer to yes.
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(false);
});
afterEach(async () => {
  state.offline = false;
  // Taking the sessions out with splice also empties the list, so the next test does not end them
  // again.
  for (const session of opened.splice(0)) session.end();
  expect(offlineStates.current).toBeUndefined();
  for (const kept of await listKept()) {
    // The setup made the answer no; deleting a kept transaction gets a yes, or it could be left
    // for the next test to count.
    vi.mocked(VeltoAlertBox.getInstance().showConfirm).mockResolvedValue(true);
    await performOfflineDelete(kept);
  }
  suite.stop();
});

/**
 * The type decides the kind of editor: T gives "trans", P "process", and W falls through to
 * "wizard". Values in the last two arguments win over the defaults, so a test can pass its own
 * type, mode or key.
 */
async function open(objName: string, start: Partial<EditorStart> = {}, entry: Partial<MenuEntry> = {}) {
  const objType = objName === 'visit' ? 'W' : 'T';
  const session = new EditorSession({ entry: MenuEntry.of({ objName, objType, ...entry }), mode: 'A', ...start });
  // Noted before it opens, so that a session whose opening fails is ended too.
  opened.push(session);
  expect(await session.open()).toBe(true);
  return session;
}

/** An order with one line, ready to be finished. */
async function fillOrder(session: EditorSession, custCode = 'C1001', reference = ''): Promise<void> {
  // Filling sets values without reporting an item change, so amounts are worked out only when a
  // step such as saving the row reaches the server.
  session.fill({ 'Detail1.1.cust_code': custCode, 'Detail1.1.reference': reference });
  expect(await session.next()).toBe(true);
  expect(await session.addRow()).toBe(true);
  // Adding a row opens its page, so the place now names the new row.
  const row = `Detail2.${session.place.domId}.`;
  session.fill({ [`${row}item_code`]: 'I2007', [`${row}qty`]: '2' });
  expect(await session.saveRow()).toBe(true);
}

/**
 * Reads the action from each form-encoded request body, in the order sent; a request without one
 * gives null.
 */
const actions = () => suite.requests.map(({ body }) => new URLSearchParams(body).get('ACTION'));
const count = (action: string) => actions().filter((other) => other === action).length;
const orders = () => recordsOf(suite.company, 'sales_order').map(([head]) => head!.values);
/**
 * This needs window.alert to be a mock already, as vi.mocked changes only its type.
 */
const alerts = () => vi.mocked(window.alert).mock.calls.map(([message]) => message);

describe('item changes', () => {
  test('go one at a time, in order, and on after one that fails', async () => {
    const session = await open('sales_order');
    await fillOrder(session);
    await session.openRow(session.getListRows()[0]!.domId);
    const real = globalThis.fetch;
    const heard: string[] = [];
    let out = 0;
    globalThis.fetch = async (input, init) => {
      // Counts requests that are still unanswered; a second one sent too early would make this 2.
      // The error would be caught by the item change and shown as an alert, so it is the checks on
      // names and alerts below that would fail.
      expect(++out).toBe(1);
      heard.push(new URLSearchParams(String(init?.body)).get('FIELD_NAME')!);
      await new Promise((resolve) => setTimeout(resolve, 20));
      out--;
      if (heard.length === 2) throw new TypeError('Failed to fetch');
      return real(input, init);
    };
    const change = (name: string, value: string) => {
      session.setValue(`Detail2.1.${name}`, value);
      return session.itemChange(`Detail2.1.${name}`);
    };
    // All three are started without waiting for each other, so only the queue keeps them apart.
    await Promise.all([change('qty', '3'), change('disc_perc', '10'), change('item_code', 'I2001')]);
    globalThis.fetch = real;
    expect(heard).toEqual(['qty', 'disc_perc', 'item_code']);
    expect(alerts()).toEqual(['ParentUtils : performItemChange :Failed to fetch']);
    // The request for the discount failed, but the typed 10 stayed in the row: 4.86 is 5.40 less
    // 10 percent.
    expect(session.getValue('Detail2.1.amount')).toBe('4.86');
  });

  test('hold a step up until they are answered, or the user moves on', async () => {
    const session = await open('sales_order');
    const pending: (string | null)[] = [];
    session.events.on('pending', (activity) => pending.push(activity));
    const choose = (code: string) => {
      session.setValue('Detail1.1.cust_code', code);
      // Not awaited, so the step that follows finds the change still under way.
      void session.itemChange('Detail1.1.cust_code');
    };
    suite.try('delay', { match: 'RIAWizardHandlerServlet', milliseconds: 50 });
    choose('C1001');
    expect(await session.next()).toBe(true);
    expect([pending, actions().slice(-2)]).toEqual([['item change', null], ['ITEM_CHANGE', 'next']]); // prettier-ignore

    await session.previous();
    // This change gets no answer, so the step would wait for good if the user did not move on.
    suite.try('never', { match: 'RIAWizardHandlerServlet' });
    choose('C1002');
    const going = session.next();
    // The first wait left two entries, and the third shows that this step is now waiting as well.
    await vi.waitFor(() => expect(pending).toHaveLength(3));
    session.moveOn();
    expect([await going, session.place.formNo]).toEqual([true, 2]);
    await session.previous();
    // The item change was never answered, so the name came with the step itself, which carried the
    // new code.
    expect(session.getValue('Detail1.1.cust_name')).toBe('Blue Anchor Deli');
  });

  test('of a process go to the process servlet, and one that is refused restores the field', async () => {
    suite.signIn('OMAR');
    const session = await open('price_revision', {}, { objType: 'P' });
    const change = (value: string) => {
      session.setValue('Detail1.1.item_group', value);
      return session.itemChange('Detail1.1.item_group');
    };
    await change('DAI');
    expect(session.getValue('Detail1.1.effects')).toContain('items');
    // The fault applies only to requests for this servlet, so the restored value also shows where
    // the change was sent.
    suite.try('errors', { match: 'WebQXTProcessServlet' });
    await change('DRK');
    expect(session.getValue('Detail1.1.item_group')).toBe('DAI');
  });

  test('a row that gets another key leaves the rows under the old one behind', async () => {
    const session = await open('visit', { mode: 'E', key: 'V-1002' });
    await session.next();
    await session.openRow(1);
    const [samples, feedback] = session.getSubForms();
    expect([samples, feedback]).toMatchObject([{ title: 'Samples', count: 1, isLocked: false }, { count: 1 }]);
    const item = 'Detail2.1.item_code';
    session.setValue(item, '');
    expect(session.getSubForms().map(({ isLocked }) => isLocked)).toEqual([true, true]);
    // The session remembers a field's value from before the first unsent change. Emptying the
    // field and then typing a new code still leaves the original code as the old key, and by that
    // key the orphaned rows are found.
    session.setValue(item, 'I2019');
    await session.itemChange(item);
    // Nobody leaves samples of cleaning goods.
    expect(session.getSubForms()).toMatchObject([{ count: 0, isLocked: true }, { isLocked: false }]);
    // The rows have left the data itself and are not merely missing from the count.
    expect(session.data.getRows(3)).toEqual([]);
  });
});

describe('a finish', () => {
  test('pressed twice is sent once', async () => {
    const session = await open('sales_order');
    await fillOrder(session, 'C1001', 'twice');
    // The second call finds a step of the same name running and gets its promise, so both resolve
    // to one result.
    const [one, other] = await Promise.all([session.finish(), session.finish()]);
    expect([one, count('finish')]).toEqual([other, 1]);
    expect(one).toMatchObject({ tranId: 'SO-1141', isWaiting: false, rows: [{ values: { total: '64.00' } }, {}] });
    expect(session.isChanged).toBe(false);
  });

  test('that is declined says so at the field, and can be sent again', async () => {
    const session = await open('sales_order');
    // Nobody sells to a customer on hold.
    await fillOrder(session, 'C1013');
    const { showConfirm } = VeltoAlertBox.getInstance();
    expect(await session.finish()).toBeNull();
    const told = 'This customer is on hold. Ask your manager before you sell.';
    expect([...session.faults]).toEqual([['Detail1.1.cust_code', told]]);
    // The field stands on another page.
    expect(showConfirm).toHaveBeenCalledOnce();
    await session.previous();
    expect([await session.finish(), vi.mocked(showConfirm).mock.calls.length]).toEqual([null, 1]);
    session.setValue('Detail1.1.cust_code', 'C1001');
    // Typing another value took the fault back; the size is read before the step runs.
    expect([session.faults.size, await session.next()]).toEqual([0, true]);
    expect((await session.finish())?.tranId).toBe('SO-1141');
  });

  test('saves one order as it was entered, also when every answer gets lost once', async () => {
    vi.mocked(VeltoAlertBox.getInstance().showConfirm).mockResolvedValue(true);
    const session = await open('sales_order');
    const { length } = orders();
    const answer = suite.answer.bind(suite);
    const heard = new Set<string>();
    vi.spyOn(suite, 'answer').mockImplementation(async (request) => {
      // The server does its work before the answer is dropped, so a repeated finish could save a
      // second order. A repeat is let through only if its body is exactly the same as the lost
      // one.
      const given = await answer(request);
      const body = new TextDecoder().decode(request.body);
      if (heard.has(body) || body.includes('ITEM_CHANGE')) return given;
      heard.add(body);
      throw new TypeError('Failed to fetch');
    });
    await fillOrder(session, 'C1001', 'lost');
    expect(await session.finish()).toMatchObject({ tranId: 'SO-1141', rows: [{ values: { total: '64.00' } }, {}] });
    expect([count('finish'), orders().length]).toEqual([2, length + 1]);
  });

  test.each([
    ['no network', () => void (suite.network = false)],
    ['an error of the server', () => suite.try('status500', { match: 'RIAWizard' })],
  ])('that meets %s leaves everything as it was', async (_, prepare) => {
    const session = await open('customer', { mode: 'E', key: 'C1001' });
    session.setValue('Detail1.1.city', 'Elsewhere');
    prepare();
    // The finish is awaited first, so the other two values are read after it has failed.
    expect([await session.finish(), session.getValue('Detail1.1.city'), session.isChanged]).toEqual([
      null,
      'Elsewhere',
      true,
    ]);
    suite.network = true;
    expect((await session.finish())?.tranId).toBe('C1001');
  });
});

test('a record that the server tells nothing of does not open as a blank one', async () => {
  // Built by hand because the helper expects every opening to succeed.
  const session = new EditorSession({ entry: MenuEntry.of({ objName: 'customer', objType: 'T' }), mode: 'E', key: 'C1001' }); // prettier-ignore
  opened.push(session);
  const real = suite.answer.bind(suite);
  vi.spyOn(suite, 'answer').mockImplementation(async (request) => {
    const isFirstCall = new TextDecoder().decode(request.body).includes('FIRST_CALL');
    return isFirstCall ? { status: 200, type: 'text/xml', body: '<Root></Root>' } : real(request);
  });
  expect(await session.open()).toBe(false);
  expect(alerts()).toEqual([expect.stringContaining('nothing of this record')]);
});

describe('without a network', () => {
  const offline = { isOfflineEnabled: 'true' };
  const arrived = (reference: string) => orders().filter((values) => values.reference === reference);

  test('a new order is kept, and arrives when the network is back', async () => {
    // The device knows the object, and how the server begins its rows.
    const known = await open('sales_order', {}, offline);
    await fillOrder(known, 'C1001', 'known');
    expect(await known.finish()).toMatchObject({ tranId: 'SO-1141', isWaiting: false });

    state.offline = true;
    const asked = suite.requests.length;
    const session = await open('sales_order', {}, offline);
    expect(session.getValue('Detail1.1.terms')).toBe('D30');
    await fillOrder(session, 'C1002', 'trip');
    expect(await session.finish()).toMatchObject({ tranId: '', isWaiting: true });
    // The request count has not moved since the network went, so opening, filling and finishing
    // ran on the device alone.
    expect([suite.requests.length, (await listKept()).length]).toEqual([asked, 1]);
    state.offline = false;
    await sync();
    expect(arrived('trip')).toMatchObject([{ cust_code: 'C1002', total: '64.00' }]);
  });

  test('lost on the way, the rest goes on the device, removed lines included', async () => {
    const session = await open('sales_order', { mode: 'E', key: 'SO-1140' }, offline);
    session.fill({ 'Detail1.1.reference': 'less' });
    // Form 2 must be loaded while the server still answers; otherwise its lines would be unknown
    // to the device and could not be shown.
    await session.next();
    const lines = session.getListRows();
    state.offline = true;
    expect(await session.removeRow(lines[0]!.domId)).toBe(true);
    expect(session.getListRows()).toHaveLength(lines.length - 1);
    expect((await session.finish())?.isWaiting).toBe(true);
    state.offline = false;
    await sync();
    const saved = recordsOf(suite.company, 'sales_order').find(([head]) => head!.dbId === 'SO-1140')!;
    // The saved record is its head plus the lines left: with three lines at first, 1 + 2 makes 3
    // again.
    expect([saved[0]!.values.reference, saved.length]).toEqual(['less', lines.length]);
  });

  test('what the device does not know of a record stays as it is', async () => {
    const session = await open('sales_order', { mode: 'E', key: 'SO-1140' }, offline);
    session.fill({ 'Detail1.1.reference': 'short' });
    state.offline = true;
    // The lines were never loaded, so the step is refused and form 1 stays. An existing record may
    // be finished from there, as blank lines could otherwise replace the real ones.
    expect([await session.next(), session.place.formNo, session.canFinish]).toEqual([false, 1, true]);
    await session.finish();
    state.offline = false;
    const before = recordsOf(suite.company, 'sales_order').find(([head]) => head!.dbId === 'SO-1140')!;
    await sync();
    const saved = recordsOf(suite.company, 'sales_order').find(([head]) => head!.dbId === 'SO-1140')!;
    expect([saved[0]!.values.reference, saved.slice(1)]).toEqual(['short', before.slice(1)]);
  });

  test('the server goes on from what was entered meanwhile', async () => {
    const session = await open('sales_order', {}, offline);
    state.offline = true;
    await fillOrder(session);
    expect(session.getValue('Detail2.1.amount')).toBe('');
    state.offline = false;
    await session.openRow(1);
    // Before this row is validated, the server is given all rows entered without it, and only then
    // can it work out the amount.
    await session.saveRow();
    expect(session.getValue('Detail2.1.amount')).toBe('64.00');
    expect((await session.finish())?.tranId).toBe('SO-1141');
  });

  test('what the server refuses from the device is mended in the editor', async () => {
    const session = await open('sales_order', {}, offline);
    await fillOrder(session, 'C1013');
    expect(await session.finish()).toBeNull();
    // A refused order must not stay among the kept ones, where it would wait to be sent.
    expect([[...session.faults.keys()], await listKept()]).toEqual([['Detail1.1.cust_code'], []]);
    session.fill({ 'Detail1.1.cust_code': 'C1001' });
    expect((await session.finish())?.tranId).toBe('SO-1141');
  });
});

test('an action offers rows, and the chosen ones join the form', async () => {
  const session = await open('sales_order', { mode: 'E', key: 'SO-1140' });
  await session.next();
  const [action] = session.details.getActions(2);
  const handler = new ContainerServiceHandler(session, action!);
  const offered = await handler.getServiceHandlerData();
  const before = session.getListRows().length;
  await handler.setData(offered.slice(0, 2));
  expect(session.getListRows()).toHaveLength(before + 2);
  // Choosing nothing neither adds rows nor takes away those that joined before.
  await handler.setData([]);
  expect(session.getListRows()).toHaveLength(before + 2);
});

test.each(['false', 'true'])('two editors of one object keep apart, offline-enabled: %s', async (isOfflineEnabled) => {
  // Both are open before either is filled, so values shared between them would show up in the
  // saved orders.
  const [one, other] = [
    await open('sales_order', {}, { isOfflineEnabled }),
    await open('sales_order', {}, { isOfflineEnabled }),
  ];
  await fillOrder(one, 'C1001', 'one');
  await fillOrder(other, 'C1002', 'other');
  await one.finish();
  await other.finish();
  expect(orders().slice(-2)).toMatchObject([
    { reference: 'one', cust_code: 'C1001', total: '64.00' },
    { reference: 'other', cust_code: 'C1002', total: '64.00' },
  ]);
});
