/*
 * Tests the explorer menu in a browser page: walking through folders, reloading, opening entries,
 * refusing them, and adding favourites. Before each test, beginSession signs MAYA in and empties
 * the shared lists `alerts` and `opened`. The doubles of feed and editor write their arguments to
 * `opened`, so the two lists tell whether an entry was opened or refused. `suite` plays the
 * server: tests cut its network, change rights in its company or replace its answers.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { TestSuite } from '../../../server/for-tests.ts';
import { openScreen, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import type { WallToWallPanel } from '../../widgets/index.ts';
import { contribute } from '../contribution.ts';
import { alerts, beginSession, defineDoubles, opened } from '../for-tests.ts';
import { userMenu } from '../../objects/index.ts';
import { VeltoMobFvrtGridGen } from './favourites.ts';

const state = VeltoGlobal.getInstance();
let suite: TestSuite;

contribute();
defineDoubles('feed', 'editor');

beforeEach(() => {
  suite = beginSession();
});

const textOf = (selector: string) => document.querySelector(selector)?.textContent;
const rows = () =>
  [...document.querySelectorAll('.menu-row .menu-row-text > :first-child')].map((row) => row.textContent);
/**
 * Clicks the first button that is not hidden and whose text contains the name. Without a match
 * nothing happens and no error is raised, so the row must be there before it is pressed.
 */
const press = (name: string) =>
  [...document.querySelectorAll('button')]
    .find((button) => !button.hidden && button.textContent?.includes(name))
    ?.click();
const menuShows = (...expected: string[]) => vi.waitFor(() => expect(rows()).toEqual(expect.arrayContaining(expected)));

/**
 * Waits for the top level once, then presses the names in turn. No wait is needed between them, as
 * a folder's rows are drawn within the click.
 */
async function openMenu(...names: string[]): Promise<void> {
  await openScreen('explorer', 'Explorer');
  await menuShows('Sales', 'Goods');
  for (const name of names) press(name);
}

test('the menu is walked level by level, and an entry leads to its object', async () => {
  await openMenu('Sales');
  expect(rows()).toEqual(expect.arrayContaining(['Sales Orders', 'Customers', 'Customer Visits', 'New Sales Order']));
  expect([textOf('.titleLabel'), textOf('#pathHtmlPanel')]).toEqual(['Sales', 'SFA › Sales']);
  press('SFA ›');
  // After going up, the focus is on the row of the folder that was just left.
  expect([rows()[0], document.activeElement?.textContent]).toEqual(['Sales', 'Sales']);
  press('Goods');
  // Inside a folder, Back leads to the parent and leaves the screen open.
  press('Back');
  expect(rows()[0]).toBe('Sales');
  press('Sales');
  press('Customers');
  await vi.waitFor(() => expect(opened).toMatchObject([['feed', { objName: 'customer' }]]));
  press('Back');
  // Closing the feed uncovers the explorer with the same folder still open.
  expect(textOf('.titleLabel')).toBe('Sales');
});

test('a double tap on a folder opens nothing that comes up under the finger', async () => {
  await openMenu();
  await page.getByRole('button', { name: 'Goods' }).dblClick();
  // The first tap opens Goods, whose rows then lie under the pointer. An empty `opened` shows that
  // the second tap did not reach them.
  expect([rows()[0], opened]).toEqual(['Items', []]);
});

test("a new session sees the device's copy of the menu, until the server has told its own", async () => {
  await openMenu('Sales');
  expect(userMenu.find('customer')?.title).toBe('Customers');
  state.setSignedIn(true);
  // A new sign-in starts without the entries of the session before, until a menu is loaded again.
  expect(userMenu.entries).toEqual([]);

  // Without a network nobody is asked anything.
  const showConfirm = vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm');
  suite.network = false;
  await openMenu();
  expect(showConfirm).not.toHaveBeenCalled();

  suite.network = true;
  state.setSignedIn(true);
  suite.company.objects.find(({ name }) => name === 'customer')!.rights = {};
  await openMenu('Sales');
  await menuShows('Sales Orders', 'Customer Visits', 'New Sales Order');
  // MenuList looks up the open folder by its id when a changed menu arrives, so the user stays in
  // Sales.
  expect(textOf('.titleLabel')).toBe('Sales');
});

test.each([
  ['<Root/><!-- 0 entries -->', 'There is nothing in this menu.'],
  ['<Root><MenuEntry id="SFA.1.0.0.0.0" title="Sales" menuType="FOLDER"/></Root>\r\n<!-- 1 entry -->', 'Sales'],
])('the suite may write a menu in its own way: %s', async (body, text) => {
  // Bound before the spy replaces the method. Otherwise the fallback below would call the mock
  // itself without end.
  const answer = suite.answer.bind(suite);
  vi.spyOn(suite, 'answer').mockImplementation((request) =>
    request.url.includes('EXPLORER') ? Promise.resolve({ status: 200, type: 'text/xml', body }) : answer(request),
  );
  await openScreen('explorer', 'Explorer');
  await vi.waitFor(() => expect(textOf('.menu-rows')).toContain(text));
});

test('a menu that cannot be loaded says so, and is asked for again', async () => {
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(false);
  suite.network = false;
  await openScreen('explorer', 'Explorer');
  await vi.waitFor(() => expect(textOf('.menu-rows')).toContain('The menu could not be loaded.'));
  suite.network = true;
  press('Try again');
  await menuShows('Sales', 'Goods');
});

const waits = 'The option set up is going on, you can check the status in sync dashboard and try again later.';
const needsNetwork = 'This transaction requires network connection.\nPlease connect and try again.';
// Each row gives the test's name, the entry, changes to the global state, the offline restriction,
// the stored SERVER_CALL_LIST and the expected alert. With null as the alert, the entry must open.
test.each([
  ['while data models are set up', 'Items', {}, '0', '{"DOWNLOAD_DATAMODELS":"false"}', waits],
  ['frozen', 'Stock-taking', {}, '0', '', 'Stock-taking begins at the end of the quarter.'],
  ['without a network', 'Items', { offline: true, connectionMode: 'AUTO' }, '0', '', needsNetwork],
  ['without a network, unrestricted', 'Items', { offline: true, connectionMode: 'AUTO' }, '1', '', null],
] as const)('an entry %s', async (_, name, properties, offlineRestriction, calls, message) => {
  // The menu is loaded before the state changes, so the restriction meets the opening of the entry
  // and not the loading of the menu.
  await openMenu('Goods');
  Object.assign(state, properties);
  Object.assign(VeltoConstants, { offlineRestriction });
  localStorage.setItem('SERVER_CALL_LIST', calls);
  press(name);
  // Exactly one thing may happen, an alert or an opened screen. The next line tells which of them
  // it was.
  await vi.waitFor(() => expect([...alerts, ...opened]).toHaveLength(1));
  expect(alerts).toEqual(message ? [message] : []);
});

test('an entry for adding opens the list and a new transaction over it, where the user may add', async () => {
  await openMenu('Sales');
  press('New Sales Order');
  await vi.waitFor(() => expect(opened).toHaveLength(2));
  expect(opened).toMatchObject([
    ['feed', { objName: 'sales_order', title: 'Sales Orders' }],
    ['editor', { objName: 'sales_order', objType: 'T', title: 'New Sales Order' }, { mode: 'A' }],
  ]);
  // The double's title is its screen name, so this says that the editor lies on top of the list.
  expect(state.currentScreen).toMatchObject({ title: 'editor' });

  suite.company.objects.find(({ name }) => name === 'sales_order')!.rights = { MAYA: 'V' };
  // The menu is kept for a session, so a new sign-in follows the change of rights.
  state.setSignedIn(true);
  await openMenu('Sales');
  press('New Sales Order');
  await vi.waitFor(() => expect(alerts).toEqual(['You are not authorized user to add transaction.']));
  // Still the two screens from before: without the right to add, not even the list is opened.
  expect(opened).toHaveLength(2);
});

test('a tablet opens an entry once, and again when the user has come back', async () => {
  state.currentScreen?.close();
  state.deviceType = 'Tablet';
  state.setMenuCollapsed(true);
  await openMenu('Goods');
  press('Items');
  // The second press comes before the first has been waited for, and must not open the feed twice.
  press('Items');
  await vi.waitFor(() => expect(state.currentScreen).toMatchObject({ title: 'feed' }));
  expect(opened).toHaveLength(1);
  (state.currentScreen as WallToWallPanel).goBack();
  press('Items');
  await vi.waitFor(() => expect(opened).toHaveLength(2));
});

test('an entry offers to become a favourite, and its object to add to', async () => {
  await openMenu('Sales');
  // 'New Sales Order' does not contain 'Sales Orders', so the search passes over that row.
  const row = [...document.querySelectorAll('.menu-row')].find(({ textContent }) =>
    textContent?.includes('Sales Orders'),
  )!;
  // By the menu key.
  const offer = () => {
    row.dispatchEvent(new KeyboardEvent('keydown', { key: 'ContextMenu', bubbles: true }));
    row.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
  };
  offer();
  // The suite may confirm the change without the new list.
  const answer = suite.answer.bind(suite);
  // The real answer is awaited first, so the company does store the favourite. Only the body is
  // exchanged; as it holds no entries, add() has to load the list again.
  vi.spyOn(suite, 'answer').mockImplementation(async (request) => {
    const whole = await answer(request);
    return request.url.includes('ACTION=UPDATE') ? { ...whole, body: 'Success' } : whole;
  });
  press('Add to Favourite');
  await vi.waitFor(() => expect(row.textContent).toContain('Added to your favourites.'));
  // The customer and the new sales order, which shows that the list was loaded again after the
  // bare 'Success'.
  expect(VeltoMobFvrtGridGen.getInstance().value).toHaveLength(2);
  expect(suite.company.favourites.get('MAYA SFA')).toEqual(['customer', 'sales_order']);
  offer();
  press('Add New');
  await vi.waitFor(() =>
    expect(opened).toMatchObject([
      ['feed', { objName: 'sales_order' }],
      ['editor', {}, { mode: 'A' }],
    ]),
  );
});
