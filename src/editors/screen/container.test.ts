/*
 * Drives editors through their buttons and fields in a browser, against a test server, to check
 * what becomes of entered work when the app ends, the session ends or an answer gets lost. Each
 * test begins with a fresh session and a Home screen. endApp() and start() together play an app
 * that is killed and started again; endSession() and signIn() play a session that ends and is
 * renewed. Server behaviour is bent with trials or a replaced fetch, and results are read from the
 * server's records as well as from the page.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { findObject, recordsOf } from '../../../server/company/index.ts';
import type { TestSuite } from '../../../server/for-tests.ts';
import { startSession } from '../../../test/session.ts';
import {
  isOpenHere,
  markWorkClosed,
  openScreen,
  pageScriptNews,
  VeltoConstants,
  VeltoGlobal,
} from '../../base/index.ts';
import { DeviceFileUtil } from '../../bridges/index.ts';
import { MenuEntry } from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { ObjDetails } from '../../objects/index.ts';
import {
  listWaiting,
  MVeltoOffline,
  navigateToEditor,
  registerAttachmentUploader,
  sync,
  unfinishedTransactions,
  writeOfflineDataToFile,
  type WaitingTransaction,
} from '../../offline/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { contribute } from '../contribution.ts';
import type { EditorArguments, VeltoEditorContainer } from './index.ts';

const state = VeltoGlobal.getInstance();
/**
 * Replaced before each test, and once more by the test that runs as OMAR. The helpers read it when
 * they are called, so they follow the current session.
 */
let suite: TestSuite;

contribute();
registerAttachmentUploader({ upload: async () => {} });

beforeEach(() => {
  suite = startSession();
  new WallToWallPanel('Home').enter();
});
/**
 * Compares the whole name, with the aria-label taking precedence over the text. Buttons that are
 * hidden or lie in an inert part are passed over, so a test cannot press what a user could not
 * reach.
 */
const find = (name: string) =>
  [...document.querySelectorAll('button')].find(
    (button) => (button.ariaLabel ?? button.textContent) === name && !button.closest('[inert]') && !button.hidden,
  );
/**
 * A missing button makes expect.fail throw, which waitFor takes as a reason to try again. So a
 * test may press a button that appears only after some asynchronous work, and a timeout names the
 * button.
 */
const press = async (name: string) => (await vi.waitFor(() => find(name) ?? expect.fail(`no button ${name}`))).click();
/**
 * The heading belongs to the form at hand, the title below to the screen around it. An order
 * reopened from the device has 'Order' as heading and 'Sales Orders' as title.
 */
const heading = () => document.querySelector('.editor-header h2')?.textContent;
const title = () => document.querySelector('.titleLabel')?.textContent;

function type(fieldId: string, value: string): void {
  const input = document.getElementById(fieldId) as HTMLInputElement;
  input.value = value;
  input.dispatchEvent(new Event('input', { bubbles: true }));
}

/**
 * Resolves once the first form is drawn, so callers can type at once. It expects the heading
 * 'Order' for any object but customer, which is why tests of other objects call openScreen
 * themselves.
 */
async function open(args: EditorArguments, entry: Partial<MenuEntry> = {}): Promise<void> {
  const order = MenuEntry.of({ objName: 'sales_order', objType: 'T', title: 'Orders', ...entry });
  await openScreen('editor', order, args);
  await vi.waitFor(() => expect(heading()).toBe(order.objName === 'customer' ? 'Customer' : 'Order'));
}

/**
 * The server forgets its open editors too, so work that comes back after the next sign-in cannot
 * simply go on with its old transaction.
 */
function endSession(): void {
  state.setSignedIn(false);
  suite.company.openEditors.clear();
  new WallToWallPanel('Sign in').enter();
}

/** Signs the user in. The device then sends waiting transactions at once. */
async function signIn(userId: string): Promise<void> {
  VeltoConstants.userId = userId;
  suite.signIn(userId);
  state.setSignedIn(true);
  await sync();
  new WallToWallPanel('Home').enter();
  // Makes the app look for unfinished work. It comes after sync() and Home, so waiting
  // transactions have had their turn and a reopened editor stands above Home.
  state.events.emit('started', state);
}

// An untouched form is left without a question. After typing, Abort asks first, and Cancel must
// keep both the screen and the text.
test('Abort asks when something would be lost', async () => {
  await open({ mode: 'A' });
  await press('Abort');
  expect(title()).toBe('Home');
  await open({ mode: 'A' });
  type('Detail1.1.reference', 'typed');
  await press('Abort');
  await press('Cancel');
  expect([title(), document.querySelector<HTMLInputElement>('[id="Detail1.1.reference"]')?.value]).toEqual([
    'Orders',
    'typed',
  ]);
});

const notice = () => document.querySelector('.editor-notice:not([hidden])')?.textContent;

/** Ends the app while an editor has unsaved changes. */
async function endApp(): Promise<void> {
  const screen = state.currentScreen as VeltoEditorContainer;
  // Waits until the page holds the work, so that there is a hold for markWorkClosed to release.
  await vi.waitFor(() => expect(isOpenHere(screen.transaction.editorId)).toBe(true));
  // The page's hold ends with the page. Without it, the editor that closes here leaves the work on the device.
  markWorkClosed(screen.transaction.editorId);
  // Called directly, because pressing Abort would ask the user and give the work up.
  screen.close();
}

/** Opens an order, types a reference, and ends the app. */
async function beginAndKill(args: EditorArguments, reference: string): Promise<void> {
  await open(args, { isOfflineEnabled: 'true' });
  type('Detail1.1.reference', reference);
  await endApp();
  expect(title()).toBe('Home');
}

/** Starts the app. `meanwhile` runs before unfinished work is found. */
async function start(meanwhile = () => {}): Promise<void> {
  new WallToWallPanel('Home').enter();
  state.events.emit('started', state);
  // Runs in the same turn as the event, so a screen entered here is already there when an
  // asynchronous search for unfinished work ends.
  meanwhile();
  // Long enough to find nothing.
  await new Promise((resolve) => setTimeout(resolve, 200));
}

test('what was entered is there again after the app was killed, until the user gives it up', async () => {
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(true);
  await beginAndKill({ mode: 'A' }, 'Gate 3');
  await start();
  await vi.waitFor(() => expect(notice()).toContain('still here'));
  expect(document.querySelector<HTMLInputElement>('[id="Detail1.1.reference"]')?.value).toBe('Gate 3');
  await press('Abort');
  await vi.waitFor(() => expect(title()).toBe('Home'));
  // A second start shows that Abort has also removed the copy on the device, not just closed the
  // screen.
  await start();
  expect(title()).toBe('Home');
});

test('a deleted line and a discarded change do not come back after the app was killed', async () => {
  const confirm = vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(true);
  /** The user answers the question first with no, which changes nothing. */
  const pressTwice = async (name: string) => {
    // The mock serves each question of this test, so calls are counted from here. The first press
    // is answered once with no; the second falls back to the general yes. With 3 earlier calls,
    // the test expects 4 and then 5.
    const count = confirm.mock.calls.length;
    confirm.mockResolvedValueOnce(false);
    await press(name);
    await vi.waitFor(() => expect(confirm).toHaveBeenCalledTimes(count + 1));
    await press(name);
    expect(confirm).toHaveBeenCalledTimes(count + 2);
  };
  await open({ mode: 'E', keyValues: 'SO-1138' }, { isOfflineEnabled: 'true' });
  // Read from the server's record on each call: once for the lines as they were, and again at the
  // end for what was saved. Each line becomes a text such as 'name: 4', so one comparison covers
  // both identity and quantity.
  const linesOf = () =>
    recordsOf(suite.company, 'sales_order')
      .find(([head]) => head!.dbId === 'SO-1138')!
      .filter(({ formNo }) => formNo === 2)
      .map(({ values }) => `${values.item_descr}: ${values.qty}`);
  const [first, second, ...others] = linesOf();
  const openLine = async (name: string) => {
    await vi.waitFor(() => expect(document.querySelectorAll('.line-texts').length).toBeGreaterThan(0));
    // Cards are matched by the description alone, the part before the colon, because the quantity
    // in the text comes from the server's record and need not be written that way on the card.
    const line = [...document.querySelectorAll<HTMLElement>('.line-texts')].find((card) =>
      card.textContent!.includes(name.split(':')[0]!),
    );
    line!.click();
    // The quantity field with row number 1 exists only for the first line; for another line the
    // Delete button tells that its form is open.
    await vi.waitFor(() => expect(document.getElementById('Detail2.1.qty') ?? find('Delete')).toBeTruthy());
  };
  await press('Next');
  await openLine(first!);
  await pressTwice('Delete');
  await vi.waitFor(() => expect(find('Finish')).toBeDefined());
  await openLine(second!);
  // The second line keeps its row number 2 although the first one has just been deleted.
  type('Detail2.2.qty', '100');
  // The device has the change before it is discarded.
  await new Promise((resolve) => setTimeout(resolve, 900));
  await pressTwice('Cancel');
  await vi.waitFor(() => expect(find('Finish')).toBeDefined());
  // The same wait again, so that the discard can reach the device as well before the app ends.
  await new Promise((resolve) => setTimeout(resolve, 900));
  await endApp();
  await start();
  await vi.waitFor(() => expect(notice()).toContain('still here'));
  await press('Next');
  await press('Finish');
  await vi.waitFor(() => expect(document.querySelector('#summary_msgLabel')).not.toBeNull());
  // The first line is gone, and the second has its old quantity rather than 100.
  expect(linesOf()).toEqual([second, ...others]);
});

test('a record that was being changed when the app was killed goes on with the server, and is not unfinished once it is sent', async () => {
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(true);
  await beginAndKill({ mode: 'E', keyValues: 'SO-1140' }, 'Gate 3');
  // Another screen is entered while the app still looks for unfinished work. The recovered editor
  // must not cover it; it shows up after Back.
  await start(() => new WallToWallPanel('From a notification').enter());
  expect(title()).toBe('From a notification');
  await press('Back');
  await vi.waitFor(() => expect(notice()).toContain('still here'));
  await press('Next');
  await vi.waitFor(() => expect(heading()).toBe('Lines'));
  let answer = () => {};
  const answered = new Promise<void>((resolve) => (answer = resolve));
  // Taken before fetch is replaced, since the replacement passes requests on to it and would
  // otherwise call itself.
  const real = globalThis.fetch;
  const fetching = vi.spyOn(globalThis, 'fetch').mockImplementation(async (input, init) => {
    if (String(input).includes('RIADataSyncServlet')) await answered;
    return real(input, init);
  });
  await press('Finish');
  // The answer is held back until answer() is called. In this gap the order must already count as
  // waiting and no longer as unfinished; otherwise an app that ended now would offer it twice.
  await vi.waitFor(async () => expect(await listWaiting()).toHaveLength(1));
  expect(unfinishedTransactions().subjects).toEqual([]);
  answer();
  await vi.waitFor(() => expect(document.body.textContent).toContain('Transaction Completed #ID SO-1140'));
  fetching.mockRestore();
  const saved = recordsOf(suite.company, 'sales_order').find(([head]) => head!.dbId === 'SO-1140')!;
  // Six rows are the head and its five lines, so recovering the order has neither lost nor doubled
  // a line.
  expect([saved[0]!.values.reference, saved.length]).toEqual(['Gate 3', 6]);
  await press('Close');
});

test('a record that only the server can save outlives the app, which tells when it may be saved already', async () => {
  const city = () => document.querySelector<HTMLInputElement>('[id="Detail1.1.city"]')?.value;
  const saved = () => recordsOf(suite.company, 'customer').find(([head]) => head!.dbId === 'C1002')![0]!.values.city;
  // The entry does not enable offline work, so this record goes to the server with ACTION=finish
  // instead of waiting on the device.
  await open({ mode: 'E', keyValues: 'C1002' }, { objName: 'customer' });
  type('Detail1.1.city', 'Port Karli');
  // A change that locks the record for others does not lock it for the user who has not saved it yet.
  vi.spyOn(ObjDetails.prototype, 'getLockMessage').mockImplementation(({ city }) =>
    city === 'Port Karli' ? 'Locked' : '',
  );
  await endApp();
  await start();
  await vi.waitFor(() => expect(notice()).toContain('You can go on'));
  expect(city()).toBe('Port Karli');
  suite.try('never', { match: 'ACTION=finish' });
  await press('Finish');
  // The app must end after the finish request has gone out. From then on it cannot know whether
  // the record was saved, so the notice changes from 'You can go on' to 'may have been done
  // already'.
  await vi.waitFor(() => expect(suite.requests.some(({ body }) => body.includes('ACTION=finish'))).toBe(true));
  await endApp();
  await start();
  await vi.waitFor(() => expect(notice()).toContain('may have been done already'));
  await press('Finish');
  await vi.waitFor(() => expect(saved()).toBe('Port Karli'));
  await vi.waitFor(() => expect(document.body.textContent).toContain('Transaction Completed'));
  expect(unfinishedTransactions().subjects).toEqual([]);
  await press('Close');
});

test('a new record is saved once, although the app ended before the answer came', async () => {
  const entry = MenuEntry.of({ objName: 'purchase_request', objType: 'T', title: 'Requests' });
  // Lists the amount of each request from this supplier and drops the others. A request saved
  // twice would give ['12', '12'], so comparing with ['12'] also proves that it was saved only
  // once.
  const saved = () =>
    recordsOf(suite.company, 'purchase_request').flatMap(([head]) =>
      head!.values.supplier === 'Once Ltd' ? head!.values.amount : [],
    );
  await openScreen('editor', entry, { presets: { purpose: 'OFF' } });
  await vi.waitFor(() => expect(document.getElementById('Detail1.1.amount')).not.toBeNull());
  type('Detail1.1.supplier', 'Once Ltd');
  type('Detail1.1.amount', '12');
  // The server saves the request but its answer does not get through. Nine times are allowed for,
  // so that repeated attempts before the app ends meet the same trouble.
  suite.try('half', { match: 'ACTION=finish', times: 9 });
  await press('Finish');
  await vi.waitFor(() => expect(saved()).toEqual(['12']));
  await endApp();
  // Drops the trials not used up; the Finish after the restart needs a proper answer.
  suite.trials.length = 0;
  await start();
  await vi.waitFor(() => expect(notice()).toContain('may have been done already'));
  await press('Finish');
  await vi.waitFor(() => expect(document.body.textContent).toContain('Transaction Completed'));
  expect(saved()).toEqual(['12']);
  await press('Close');
});

/** Saves an order that waits on the device. */
async function saveOrder(reference: string): Promise<WaitingTransaction> {
  // The second argument is the id under which the unfinished changes to this order are looked up
  // later, with unfinishedTransactions().get('MAYA1').
  const order = new MVeltoOffline('sales_order', 'MAYA1');
  order.setRows(1, [
    {
      formNo: 1,
      domId: 1,
      dbId: '',
      values: { order_date: '01/02/2026', terms: 'CASH', cust_code: 'C1001', reference },
    },
  ]);
  order.setRows(2, [{ formNo: 2, domId: 1, dbId: '', values: { item_code: 'I2001', qty: '3' } }]);
  return writeOfflineDataToFile(order);
}

test('changes to an order that waits on the device outlive the app, and hold the order back until they are saved or given up', async () => {
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(true);
  const reference = () => document.querySelector<HTMLInputElement>('[id="Detail1.1.reference"]')?.value;
  // Keeps only references that begin with 'trip'. exec gives an array with the match, which
  // flatMap unpacks, or null, which is turned into an empty list.
  const references = () =>
    recordsOf(suite.company, 'sales_order').flatMap(([head]) => /^trip.*/.exec(head!.values.reference ?? '') ?? []);
  await saveOrder('trip');

  /** Opens the waiting order, changes it, and ends the app. */
  const changeAndKill = async (text: string) => {
    await navigateToEditor((await listWaiting())[0]!);
    await vi.waitFor(() => expect(reference()).toBeDefined());
    type('Detail1.1.reference', text);
    await endApp();
  };
  await changeAndKill('trip, changed');
  // Kept so that it can be put back later, as if the app had ended between saving the order and
  // forgetting its copy.
  const copy = unfinishedTransactions().get('MAYA1')!;
  await sync();
  // The unsaved changes hold the order back: after sync() it still waits, and the server has no
  // order of that name.
  expect([await listWaiting(), references()]).toEqual([[expect.anything()], []]);
  await start();
  await vi.waitFor(() => expect(notice()).toContain('still here'));
  expect(reference()).toBe('trip, changed');
  await press('Next');
  await vi.waitFor(() => expect(heading()).toBe('Lines'));
  // Without a connection the finished order stays on the device, where the next steps need it.
  state.offline = true;
  await press('Finish');
  await vi.waitFor(() => expect(document.body.textContent).toContain('It waits to be sent.'));
  await press('Close');
  // The app may end before it has forgotten the copy of a saved order.
  unfinishedTransactions().set('MAYA1', copy);
  // The copy that was put back belongs to an order already saved, so the start must drop it and
  // stay at Home instead of opening the editor.
  await start();
  await vi.waitFor(() => expect([title(), unfinishedTransactions().subjects]).toEqual(['Home', []]));
  state.offline = false;

  await changeAndKill('trip, given up');
  // The user opens the order himself, before the app finds the changes.
  await navigateToEditor((await listWaiting())[0]!);
  await vi.waitFor(() => expect(reference()).toBe('trip, given up'));
  await press('Abort');
  await vi.waitFor(() => expect(title()).toBe('Home'));
  await sync();
  // Giving up concerns only the latest changes. The order itself is sent as it was last saved,
  // with 'trip, changed', and nothing waits any more.
  expect([await listWaiting(), references()]).toEqual([[], ['trip, changed']]);
  await start();
  expect(title()).toBe('Home');
});

test('unfinished work that cannot be opened any more can be deleted', async () => {
  const ask = vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(true);
  await beginAndKill({ mode: 'E', keyValues: 'SO-1140' }, 'Gate 3');
  // Makes opening the editor fail from here on, as for a user who has lost the right to it.
  vi.spyOn(ObjDetails.prototype, 'getTabType').mockImplementation(() => {
    throw new Error('You may no longer open this.');
  });
  ask.mockClear();
  await start();
  // Both questions are answered with yes: the first tells that the work cannot be opened now, and
  // after the second it is deleted. The next start therefore asks nothing.
  await vi.waitFor(() => expect(ask.mock.calls.map(([text]) => text)).toHaveLength(2));
  expect([title(), ask.mock.calls[0]![0]]).toEqual(['Home', expect.stringContaining('cannot be opened now')]);
  ask.mockClear();
  await start();
  expect(ask).not.toHaveBeenCalled();
});

test('a record is viewed, then edited; a confirmed one stays as it is', async () => {
  // No mode is given, and the record opens for viewing: it offers Edit, and the field of the
  // second record is read-only until Edit is pressed.
  await open({ keyValues: 'SO-1001:' });
  await press('Edit');
  await vi.waitFor(() => expect(window.alert).toHaveBeenCalledWith('A confirmed order stays as it is.'));
  await press('Back');
  await open({ keyValues: 'SO-1140:' });
  expect(document.querySelector<HTMLInputElement>('[id="Detail1.1.reference"]')?.readOnly).toBe(true);
  await press('Edit');
  await vi.waitFor(() => expect(find('Abort')).toBeDefined());
  type('Detail1.1.reference', 'mended');
  await press('Next');
  await press('Finish');
  await vi.waitFor(() => expect(document.body.textContent).toContain('Transaction Completed #ID SO-1140'));
  await press('Close');
  expect(title()).toBe('Home');
});

test('the way back from a record that is viewed leads to the list of its object, past what was opened from it', async () => {
  new WallToWallPanel('Orders', null, true).enter();
  // This screen lies between the list and the record, yet Back must pass over it.
  new WallToWallPanel('Customer').enter();
  await open({ mode: 'V', keyValues: 'SO-1140:' });
  await press('Back');
  expect(title()).toBe('Orders');
});

test('the second tap of a double tap presses nothing that has come under the finger', async () => {
  await open({ mode: 'E', keyValues: 'SO-1140' });
  // Measured before the press, because the point of the first tap is where a second tap would
  // land.
  const { x, y, width, height } = find('Next')!.getBoundingClientRect();
  await press('Next');
  await vi.waitFor(() => expect(heading()).toBe('Lines'));
  const tapped = () => document.elementFromPoint(x + width / 2, y + height / 2)!.closest('button');
  // Finish is already in the page, but a tap at that point must reach no button yet. A little
  // later the same point does reach Finish.
  expect([find('Finish')!.isConnected, tapped()]).toEqual([true, null]);
  await vi.waitFor(() => expect(tapped()).toBe(find('Finish')));
});

test('where five buttons are too wide for a footer, one of them stands behind More', async () => {
  const lines = async (width: number) => {
    await page.viewport(width, 600);
    await open({ mode: 'E', keyValues: 'SO-1140:' });
    await press('Next');
    await vi.waitFor(() => expect(heading()).toBe('Lines'));
  };
  await lines(800);
  expect(find('Select')).toBeDefined();
  await press('Abort');
  await lines(200);
  expect(find('Select')).toBeUndefined();
  await press('More');
  await press('Select');
  await vi.waitFor(() => expect(heading()).toBe('Select'));
  // The viewport outlasts the test, so a size is set here for those that follow.
  await page.viewport(390, 844);
});

test.each([
  ['Expand', true],
  ['Collapse', false],
  ['', false],
])('tax details open as the user wants them: "%s"', async (body, isOpen) => {
  // Bound before answer is replaced, so that other requests still reach the real method with its
  // own suite. Only the request for the tax details gets the text of the case.
  const answer = suite.answer.bind(suite);
  vi.spyOn(suite, 'answer').mockImplementation((request) =>
    request.url.includes('TAX_DETAILS') ? Promise.resolve({ status: 200, type: 'text/plain', body }) : answer(request),
  );
  const invoice = MenuEntry.of({ objName: 'invoice', objType: 'T', title: 'Invoices' });
  await openScreen('editor', invoice, { mode: 'V', keyValues: 'INV-2300' });
  await vi.waitFor(() => expect(find('Tax details')?.ariaExpanded).toBe(String(isOpen)));
  // In the closed cases the button may say 'false' before the setting was even asked for. Waiting
  // for the request as well makes sure that it was.
  await vi.waitFor(() => expect(suite.requests.some(({ url }) => url.includes('TAX_DETAILS'))).toBe(true));
  find('Tax details')!.click();
  expect(find('Tax details')!.ariaExpanded).toBe(String(!isOpen));
});

test('who has changed an order can be looked up while it is edited', async () => {
  const { actions } = findObject(suite.company, 'sales_order')!;
  const serviceCodeCData = 'RecordFileServlet';
  actions!.push({
    id: 'V',
    title: 'View Audit',
    actionType: 'U',
    objContext: '1',
    serviceHandler: '1',
    serviceCodeCData,
  });
  // The action was added to the object's own definition, so it is taken off again even if the test
  // fails.
  onTestFinished(() => void actions!.pop());
  const saveForUser = vi.spyOn(DeviceFileUtil, 'saveForUser').mockResolvedValue();
  await open({ mode: 'E', keyValues: 'SO-1140' });
  type('Detail1.1.reference', 'typed');
  await press('More');
  await press('View Audit');
  await vi.waitFor(() => expect(saveForUser).toHaveBeenCalled());
  // The typed text survives because an audit action ends without beginning the record anew, which
  // other actions do.
  expect((document.getElementById('Detail1.1.reference') as HTMLInputElement).value).toBe('typed');
});

test('an order that was saved, though its answer got lost, is not called unsent', async () => {
  vi.spyOn(window, 'alert').mockReturnValue();
  // Unlike the helper of the same name above, this one also reads a notice that is hidden.
  const notice = () => document.querySelector('.editor-notice')?.textContent;
  await open({ mode: 'E', keyValues: 'SO-1140' });
  type('Detail1.1.reference', 'once');
  await press('Next');
  // The save happens, but its answer gets lost. The first Finish therefore can only say that the
  // order may have been saved; the second one completes it.
  suite.try('half', { match: 'ACTION=finish' });
  await press('Finish');
  await vi.waitFor(() => expect(notice()).toContain('It may have been saved.'));
  await press('Finish');
  await vi.waitFor(() => expect(document.querySelector('#summary_msgLabel')).not.toBeNull());
  await press('Close');
});

test('a toggle and a map that page scripts have drawn fill the fields of the open editor', async () => {
  await open({ mode: 'A' });
  const reference = () => document.querySelector<HTMLInputElement>('[id="Detail1.1.reference"]')!.value;
  // The title carries the bare field name, and the editor has to find the field of the form at
  // hand: 'reference' fills Detail1.1.reference.
  pageScriptNews.emit('toggle', { value: 'Y', title: 'reference' });
  expect(reference()).toBe('Y');
  // The event with the coordinates does not name a field. The id of the map does: it is the
  // field's id followed by '.popupmap'.
  const map = Object.assign(document.createElement('div'), { id: 'Detail1.1.reference.popupmap' });
  document.body.append(map);
  onTestFinished(() => map.remove());
  pageScriptNews.emit('latlong', '(19.1, 72.9)');
  expect(reference()).toBe('(19.1, 72.9)');
});

test('keys go on at the line behind one that was deleted', async () => {
  await open({ mode: 'E', keyValues: 'SO-1140' });
  await press('Next');
  const lines = () => [...document.querySelectorAll('.line-texts')].map(({ textContent }) => textContent);
  await vi.waitFor(() => expect(lines()).toHaveLength(5));
  const [, , third] = lines();
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(true);
  // Index 1 is the second of five lines. The focus must then be on the former third line, and four
  // lines remain.
  document.querySelectorAll<HTMLElement>('[aria-label^="Delete "]')[1]!.click();
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe(third));
  expect(lines()).toHaveLength(4);
});

test('a process outlives the app, which tells when it may have run; at its end it leads back, and can not be sent again', async () => {
  // Starts over as another user; the session made before the test is replaced, and with it the
  // request list that starts() reads.
  suite = startSession('OMAR');
  new WallToWallPanel('Home').enter();
  const entry = MenuEntry.of({ objName: 'price_revision', objType: 'P', title: 'Prices', isOfflineEnabled: 'true' });
  await openScreen('editor', entry, { presets: { item_group: 'DAI' } });
  await vi.waitFor(() => expect(document.getElementById('Detail1.1.percent')).not.toBeNull());
  type('Detail1.1.percent', '1');
  await endApp();
  await start();
  await vi.waitFor(() => expect(notice()).toContain('You can go on'));
  const starts = () => suite.requests.filter(({ body }) => body.includes('ACTION=start_process'));
  suite.try('never', { match: 'start_process' });
  await press('Finish');
  await vi.waitFor(() => expect(starts()).toHaveLength(1));
  await endApp();
  await start();
  await vi.waitFor(() => expect(notice()).toContain('may have been done already'));
  await press('Finish');
  await vi.waitFor(() => expect(document.querySelector('.successPage')).not.toBeNull());
  // find() passes over buttons in inert parts. Without this wait, the missing Finish and Abort
  // below would prove nothing.
  await vi.waitFor(() => expect(document.querySelector('[inert]')).toBeNull());
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', ctrlKey: true }));
  expect([find('Finish'), find('Abort')]).toEqual([undefined, undefined]);
  await press('Back');
  expect(title()).toBe('Home');
  // One start before the app ended and one after it. The keys pressed on the result page must not
  // have sent a third.
  expect(starts()).toHaveLength(2);
});

test('a total that nobody can know is not shown as a figure', async () => {
  await open({ mode: 'E', keyValues: 'SO-1140' }, { isOfflineEnabled: 'true' });
  await press('Next');
  const total = () => document.querySelector('.line-total')?.textContent;
  await vi.waitFor(() => expect(total()).toMatch(/^5 linesAmount \d+\.\d\d$/));
  state.offline = true;
  await press('Add');
  await vi.waitFor(() => expect(find('Done')).toBeDefined());
  // The order has five lines, so the added one gets row number 6. It is entered offline, where its
  // amount cannot be had from the server.
  type('Detail2.6.item_code', 'I2001');
  type('Detail2.6.qty', '2');
  await press('Done');
  // The line is counted, but a dash replaces the sum, since a total of the five known amounts
  // would look complete and be wrong.
  await vi.waitFor(() => expect(total()).toBe('6 linesAmount –'));
});

test.each(['sales_order', 'customer'])(
  'what was typed into a %s outlives the transaction, for its user alone',
  async (objName) => {
    const reference = objName === 'customer' ? 'city' : 'reference';
    // Only the order may be kept on the device for sending, so the two cases cover both ways of
    // saving.
    const entry = { objName, isOfflineEnabled: String(objName === 'sales_order') };
    const field = () => document.querySelector<HTMLInputElement>(`[id="Detail1.1.${reference}"]`);
    await open({ mode: 'E', keyValues: objName === 'customer' ? 'C1002' : 'SO-1140' }, entry);
    type(`Detail1.1.${reference}`, 'typed');
    endSession();
    expect(field()).toBeNull();
    await signIn('MAYA');
    await vi.waitFor(() => expect(field()?.value).toBe('typed'));
    if (objName === 'sales_order') await press('Next');
    await press('Finish');
    await vi.waitFor(() => expect(document.body.textContent).toContain('Transaction Completed'));
    await press('Close');
    const [saved] = recordsOf(suite.company, objName).find(([head]) => Object.values(head!.values).includes('typed'))!;
    expect(saved!.values[reference]).toBe('typed');

    await open({ mode: 'A' });
    type('Detail1.1.reference', 'secret');
    endSession();
    await signIn('OMAR');
    // Gives a wrongly reopened editor time to appear; without the wait the check could pass too
    // early.
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect([title(), document.querySelectorAll('[id="Detail1.1.reference"]').length]).toEqual(['Home', 0]);
    state.setSignedIn(false);
    await signIn('MAYA');
    await vi.waitFor(() =>
      expect(document.querySelector('[id="Detail1.1.reference"]')).toHaveProperty('value', 'secret'),
    );
    // The page still holds this work, so closing gives it up. endApp() releases the hold first,
    // which is what leaves work on the device.
    (state.currentScreen as VeltoEditorContainer).close();
  },
);

test('an order that was begun in another application or site is named there, and opens again where it was begun', async () => {
  const alert = vi.spyOn(window, 'alert').mockImplementation(() => {});
  const { conApplNm } = VeltoConstants;
  await open({ mode: 'A' });
  type('Detail1.1.reference', 'typed');
  endSession();
  // The order was begun under the former name. Under this one it is only mentioned in an alert and
  // Home stays; once the name is restored, the editor opens again with the typed text.
  VeltoConstants.conApplNm = 'ESS';
  await signIn('MAYA');
  await vi.waitFor(() => expect(String(alert.mock.calls)).toContain('Not finished yet: Orders.'));
  expect(title()).toBe('Home');
  alert.mockClear();
  state.setSignedIn(false);
  VeltoConstants.conApplNm = conApplNm;
  await signIn('MAYA');
  await vi.waitFor(() => expect(document.querySelector('[id="Detail1.1.reference"]')).toHaveProperty('value', 'typed'));
  expect(String(alert.mock.calls)).not.toContain('Not finished');
  (state.currentScreen as VeltoEditorContainer).close();
});

test('changes to a waiting order outlive the session, and can be given up in another application, which names them once', async () => {
  const alert = vi.spyOn(window, 'alert').mockImplementation(() => {});
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(true);
  const { conApplNm } = VeltoConstants;
  // Restores the name even when an expectation fails, so that later tests do not run in the other
  // application.
  onTestFinished(() => void (VeltoConstants.conApplNm = conApplNm));
  state.offline = true;
  const waiting = await saveOrder('trip');
  await navigateToEditor(waiting);
  await vi.waitFor(() => expect(heading()).toBe('Order'));
  type('Detail1.1.reference', 'trip, changed');
  state.offline = false;
  endSession();
  VeltoConstants.conApplNm = 'ESS';
  await signIn('MAYA');
  const isNamed = () => String(alert.mock.calls).includes('Not finished yet: Sales Order.');
  await vi.waitFor(() => expect(isNamed()).toBe(true));
  alert.mockClear();
  await start();
  // The same application has already named the work once, so another start keeps quiet about it.
  expect(isNamed()).toBe(false);
  // signIn() has synchronized in the meantime, yet the order still waits, because its unsaved
  // changes hold it back. Abort gives them up, and the next sync sends it.
  expect(await listWaiting()).toHaveLength(1);
  await navigateToEditor(waiting);
  await vi.waitFor(() => expect(heading()).toBe('Order'));
  expect(document.querySelector('[id="Detail1.1.reference"]')).toHaveProperty('value', 'trip, changed');
  await press('Abort');
  await vi.waitFor(() => expect(title()).toBe('Home'));
  await sync();
  expect(await listWaiting()).toEqual([]);
});

test('what the device has saved as the session ended does not come back as if it were unfinished', async () => {
  await open({ mode: 'E', keyValues: 'SO-1140' }, { isOfflineEnabled: 'true' });
  type('Detail1.1.reference', 'saved');
  await press('Next');
  const real = globalThis.fetch;
  // Only the request that sends waiting transactions is told that the session has ended; the
  // others go through. So the order is saved on the device but not yet on the server.
  vi.spyOn(globalThis, 'fetch').mockImplementation((input, init) =>
    String(input).includes('RIADataSyncServlet') ? Promise.resolve(new Response('SESSIONEXP')) : real(input, init),
  );
  await press('Finish');
  await vi.waitFor(() => expect(document.body.textContent).toContain('It waits to be sent.'));
  vi.mocked(globalThis.fetch).mockRestore();
  endSession();
  await signIn('MAYA');
  await new Promise((resolve) => setTimeout(resolve, 50));
  // The sync during sign-in has sent the order, so it is neither opened as unfinished nor left
  // waiting.
  expect([title(), await listWaiting()]).toEqual(['Home', []]);
});

test('an order that the server may have saved is not told as one that only waits', async () => {
  await open({ mode: 'E', keyValues: 'SO-1140' }, { isOfflineEnabled: 'true' });
  type('Detail1.1.reference', 'unclear');
  await press('Next');
  const real = globalThis.fetch;
  // This answer tells neither success nor failure, so the app must not claim that the order merely
  // waits.
  vi.spyOn(globalThis, 'fetch').mockImplementation((input, init) =>
    String(input).includes('RIADataSyncServlet') ? Promise.resolve(new Response('<Root/>')) : real(input, init),
  );
  await press('Finish');
  await vi.waitFor(() => expect(document.body.textContent).toContain('The server may have it too'));
  expect(document.body.textContent).not.toContain('It waits to be sent.');
  vi.mocked(globalThis.fetch).mockRestore();
});

test('what waits on the device is opened again, outlives the transaction, and takes its own place', async () => {
  const offline = { isOfflineEnabled: 'true' };
  await open({ mode: 'E', keyValues: 'SO-1140' }, offline);
  state.offline = true;
  type('Detail1.1.reference', 'first');
  // The lines are not on the device: the order can end without them.
  await press('Next');
  await press('Finish');
  await vi.waitFor(() => expect(document.body.textContent).toContain('It waits to be sent.'));
  await press('Close');
  await navigateToEditor((await listWaiting())[0]!);
  await vi.waitFor(() => expect([title(), heading()]).toEqual(['Sales Orders', 'Order']));
  type('Detail1.1.reference', 'second');
  state.offline = false;
  endSession();
  await signIn('MAYA');
  await vi.waitFor(() => expect(heading()).toBe('Order'));
  state.offline = true;
  await press('Finish');
  await vi.waitFor(() => expect(document.body.textContent).toContain('It waits to be sent.'));
  // Saving the reopened order replaces the waiting one; a second entry would send the same order
  // twice.
  expect(await listWaiting()).toHaveLength(1);
  state.offline = false;
  await sync();
  await vi.waitFor(() => expect(document.body.textContent).toContain('Transaction Completed #ID SO-1140'));
  const saved = recordsOf(suite.company, 'sales_order').find(([head]) => head!.dbId === 'SO-1140')!;
  // The later text has won, and the head and five lines are still there, although the device never
  // had the lines.
  expect([saved[0]!.values.reference, saved.length]).toEqual(['second', 6]);
  (state.currentScreen as VeltoEditorContainer).close();
});
