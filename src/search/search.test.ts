/*
 * Drives the search screens in a browser, from a press or a typed text to the rows drawn, against
 * a suite server whose data and requests the tests can reach directly. A new session precedes each
 * test; most then open a list with `open`, act through `press`, `tick` and the page's labels, and
 * compare `texts()` or a message with what is expected. `suite.try` makes a matching request fail,
 * lag or lose its answer, and `suite.network` cuts the connection. Since drawing follows later,
 * checks after a request wait with `vi.waitFor`. Two tests do without a list screen: one uses
 * `SettingsStore` alone, the other filters an editor's rows.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { findObject, recordsOf } from '../../server/company/index.ts';
import { searchStateOf, settingsOf } from '../../server/company/search.ts';
import type { TestSuite } from '../../server/for-tests.ts';
import { expectFreshStartToShowTheSame, startSession } from '../../test/session.ts';
import { MenuEntry } from '../contract/index.ts';
import { openFeed } from '../home/feed/index.ts';
import { DialogPopup, VeltoAlertBox } from '../kit/index.ts';
import { createNewWizardObjDetails, createRowFilter, type RowList } from '../objects/index.ts';
import type { WallToWallPanel } from '../widgets/index.ts';
import { contribute } from './contribution.ts';
import { SettingsStore } from './model/settings.ts';

let suite: TestSuite;
contribute();
beforeEach(() => {
  suite = startSession('MAYA');
  // Confirmations get a yes unless a test queues a no with `mockResolvedValueOnce(false)`, which
  // holds for one question and then gives way to this answer again.
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(true);
});

/**
 * Returns once at least one row is drawn, so a list that stays empty makes it fail. Where a
 * question stands before the rows, the caller must answer it before awaiting the result.
 */
async function open(objName: string): Promise<WallToWallPanel> {
  const screen = openFeed(MenuEntry.of({ objName, objType: 'T', title: 'Records' })) as WallToWallPanel;
  screen.enter();
  await vi.waitFor(() => expect(texts()).not.toHaveLength(0));
  return screen;
}
/**
 * Joins the lines and cells of a row into one line, so that a pattern can rely on the order of
 * words, such as a total followed by the status at the end.
 */
const texts = () =>
  [...document.querySelectorAll<HTMLElement>('.feed-row')].map((row) => row.innerText.replace(/\s+/g, ' ').trim());
/** Finds a button by its name; of two, the one in front. */
function button(name: string | RegExp) {
  // A text must match the whole name: `Scope` no longer finds the button once it reads `Scope, 1
  // in use`, so tests then pass `/^Scope/`. The choice below relies on a modal dialog coming later
  // in the document than the buttons behind it.
  const all = page.getByRole('button', { name, exact: true });
  return document.querySelector('dialog:modal') ? all.last() : all.first();
}
const options = () => [...document.querySelectorAll('[aria-label^="Options of"]')].map(({ ariaLabel }) => ariaLabel);
const press = (name: string | RegExp) => userEvent.click(button(name));
const tick = (name: string | RegExp) => userEvent.click(page.getByLabelText(name).first());
/**
 * Counts from the start of the session, so a test compares two readings. Address and body are
 * searched together, wherever the parameters are.
 */
const countRequests = (text: string) =>
  suite.requests.filter(({ url, body }) => `${url} ${body}`.includes(text)).length;
const countRowRequests = () => countRequests('XML_DATA_HDR_LIST');

test('the smart filter keeps rows of several values, counts them, and asks nobody', async () => {
  const screen = await open('invoice');
  await press('Scope');
  await userEvent.selectOptions(page.getByLabelText('Kind of period'), 'Year');
  await press('Previous');
  const earlier = countRowRequests();
  await press('Search');
  await vi.waitFor(() => expect(countRowRequests()).toBeGreaterThan(earlier));
  await vi.waitFor(() => expect(texts().length).toBeGreaterThan(5));
  await vi.waitFor(() => expect(screen.element.querySelector('.feed-turning')).toBeNull());
  // Read only when the rows are there and the turning sign is gone; a request of the period still
  // under way would otherwise be counted against the filter below.
  const before = countRowRequests();
  await press('Smart Filter');
  await tick(/^Open/);
  await tick(/^Late/);
  // The last word of a row is its status, so a set of last words shows which kinds remain.
  expect(new Set(texts().map((text) => text.split(' ').at(-1)))).not.toContain('Paid');
  expect(button('Smart Filter, 2 in use').element()).toBeTruthy();
  await press('Clear All');
  await press('Done');
  expect(countRowRequests()).toBe(before);
  screen.close();
});

test('while another period loads, the list shows no record of the one before', async () => {
  const screen = await open('invoice');
  await press('Scope');
  await userEvent.selectOptions(page.getByLabelText('Kind of period'), 'Year');
  suite.try('delay', { match: 'XML_DATA_HDR_LIST', milliseconds: 700 });
  // Starts to watch before the press and reads the rows in the same step that sees the loading
  // message. Read after the load, the rows would be there again. The delay of 700 ms keeps that
  // moment long enough to be seen.
  const textsMeanwhile = vi.waitFor(() => {
    expect(screen.element.textContent).toContain('Requesting for data...');
    return texts();
  });
  await press('Search');
  expect(await textsMeanwhile).toEqual([]);
  await vi.waitFor(() => expect(texts()).not.toHaveLength(0));
  await vi.waitFor(() => expect(screen.element.querySelector('.feed-turning')).toBeNull());
  screen.close();
});

test('a filter that asks is built, saved, used with its answer after reopening, and deleted', async () => {
  const screen = await open('sales_order');
  await press('Scope');
  await press('Add');
  await userEvent.fill(page.getByLabelText('Filter Name'), 'From a size');
  await press('Done');
  await vi.waitFor(() =>
    expect(document.querySelector('.entryPopup [role=alert]')?.textContent).toBe('No Filter Expression Is Created !'),
  );
  await userEvent.selectOptions(page.getByLabelText('Field Name'), 'Total');
  await userEvent.selectOptions(page.getByLabelText('Operator'), '>=');
  await userEvent.selectOptions(page.getByLabelText('Value or prompt'), 'Prompt');
  suite.try('no', { match: 'SAVE_FILTER' });
  await press('Done');
  await vi.waitFor(() =>
    expect(document.querySelector('.entryPopup [role=alert]')?.textContent).toContain('has not done this'),
  );
  // The server saves the filter, but its answer gets lost.
  suite.try('lost', { match: 'SAVE_FILTER' });
  // The entries are still in the popup after the refusal, so the same filter goes out again.
  await press('Done');
  await vi.waitFor(() => expect(document.querySelector('.entryPopup')).toBeNull());
  await press('Cancel');
  screen.close();

  const again = await open('sales_order');
  await press('Scope');
  // The prompt made the popup save the name as `From a size?`, yet the sheet shows it without the
  // mark.
  await tick('From a size');
  await press('Search');
  expect(document.querySelector('.searchSheet [role=alert]')?.textContent).toBe(
    'Please enter value for From a size field.',
  );
  await userEvent.fill(page.getByLabelText(/^Total/), '3000');
  await press('Search');
  // A row that ends in `3120.00 Open` gives 3120. One that does not fit gives NaN, which is not >=
  // 3000 and fails the check.
  const totals = () => texts().map((text) => Number(/([\d.]+) \w+$/.exec(text)?.[1]));
  await vi.waitFor(() => expect(totals().every((total) => total >= 3000)).toBe(true));
  // `every` also holds for an empty list, so the number of rows is checked as well.
  expect(totals().length).toBeGreaterThan(1);

  await press(/^Scope/);
  // The first question gets a no, and no request may leave; the second press meets the standing
  // yes.
  const confirm = vi.mocked(VeltoAlertBox.getInstance().showConfirm).mockResolvedValueOnce(false);
  await press('Remove selected filter(s)');
  await vi.waitFor(() => expect(confirm).toHaveBeenCalled());
  expect(suite.requests.some(({ body }) => body.includes('DELETE_FILTER'))).toBe(false);
  await press('Remove selected filter(s)');
  await vi.waitFor(() => expect(document.querySelector('.searchFilters')?.textContent).not.toContain('From a size'));
  // If the server refuses, its message shows and the filter stays.
  await tick('Large ones');
  suite.try('errors', { match: 'DELETE_FILTER' });
  await press('Remove selected filter(s)');
  await vi.waitFor(() => expect(document.querySelector('.searchSheet [role=alert]')?.textContent).not.toBe(''));
  expect(document.querySelector('.searchFilters')?.textContent).toContain('Large ones');
  again.close();
});

test('a filter replaces another of its name only when the user agrees, and counts as saved once the server has it', async () => {
  const saved = [{ name: 'Medium?', expression: " H.TOTAL = '?' ", isDefault: false }];
  // The server works on this very array, so the test can read from it what was saved. The key is
  // the user's code and the object's name.
  searchStateOf(suite.company).saved.set('MAYA sales_order', saved);
  const fault = () => document.querySelector('.entryPopup [role=alert]')?.textContent;
  const screen = await open('sales_order');
  await press('Scope');
  await press('Add');
  await userEvent.fill(page.getByLabelText('Filter Name'), 'Medium');
  await userEvent.selectOptions(page.getByLabelText('Field Name'), 'Total');
  await userEvent.selectOptions(page.getByLabelText('Operator'), 'BETWEEN');
  // The sheet behind has a From and a To of its own for the period; the popup's come last.
  await userEvent.fill(page.getByLabelText('From', { exact: true }).last(), '300');
  await userEvent.fill(page.getByLabelText('To', { exact: true }).last(), '200');
  // 300 to 200 is a wrong range, so `join` shows the row's fault and takes the AND back. Filling
  // To below fires an `input`, which clears the message.
  await userEvent.selectOptions(page.getByLabelText('Joined by'), 'AND');
  expect(fault()).toBe('The second value lies before the first one.');
  await userEvent.fill(page.getByLabelText('To', { exact: true }).last(), '400');
  expect(fault()).toBe('');
  vi.mocked(VeltoAlertBox.getInstance().showConfirm).mockResolvedValueOnce(false);
  await press('Done');
  await vi.waitFor(() => expect(fault()).toBe('A filter of this name exists already.'));
  expect(saved).toHaveLength(1);
  // The object's details, with the filters, cannot be loaded after the change.
  suite.try('status500', { match: 'OBJ_DETAILS', times: 2 });
  await press('Done');
  // Undefined means that the popup itself is gone; an empty message would be ''.
  await vi.waitFor(() => expect(fault()).toBeUndefined());
  const names = () => [...document.querySelectorAll('.searchFilter')].map(({ textContent }) => textContent);
  await vi.waitFor(() => expect([names(), saved.map(({ name }) => name)]).toEqual([['Medium'], ['Medium']]));
  screen.close();
});

test('a default filter whose question is left open gives way; a wrong period and a removed filter count no more', async () => {
  const saved = [{ name: 'Of a customer?', expression: " H.CUST_CODE = '?' ", isDefault: true }];
  searchStateOf(suite.company).saved.set('MAYA sales_order', saved);
  // Not awaited yet: the rows come only after the question of the default filter has been
  // cancelled.
  const opening = open('sales_order');
  await press('Cancel');
  const screen = await opening;
  await press('Scope');
  await userEvent.selectOptions(page.getByLabelText('Kind of period'), 'Year');
  await userEvent.fill(page.getByLabelText('Period', { exact: true }), 'sometime');
  await press('Search');
  // The period has its own message and the sheet another; the `>` in both selectors keeps them
  // apart.
  const fault = () => document.querySelector('.searchPeriod > [role=alert]')!.textContent;
  expect(fault()).toBe('Please Enter Year In 4 Digit Format');
  // A tap on the next field ends the typing of the year, and must not replace that field.
  const from = page.getByLabelText('From', { exact: true });
  const before = from.element();
  await press('Next');
  // `toBe` compares the element itself, so a new field with the same label would fail.
  expect(from.element()).toBe(before);
  await userEvent.fill(from, '99/99/2025');
  await press('Search');
  const sheetFault = () => document.querySelector('.searchSheet > [role=alert]')!.textContent;
  expect(sheetFault()).toContain('99/99/2025');
  await press('Next');
  expect(sheetFault()).toBe('');
  await tick('Of a customer');
  expect(fault()).toBe('');
  await press('Remove selected filter(s)');
  await vi.waitFor(() => expect(document.querySelector('.searchFilters')?.textContent).toContain('No filter'));
  await press('Cancel');
  // The plain name without a count shows that the removed filter is not counted.
  expect(button('Scope').query()).toBeTruthy();
  screen.close();
});

test('a name that is typed into a question stands for its record; one that several have is asked about', async () => {
  const saved = [{ name: 'Of a customer?', expression: " H.CUST_CODE = '?' ", isDefault: false }];
  searchStateOf(suite.company).saved.set('MAYA sales_order', saved);
  const screen = await open('sales_order');
  await press('Scope');
  await tick('Of a customer');
  suite.network = false;
  await userEvent.fill(page.getByLabelText('Customer', { exact: true }), 'o');
  await press('Search');
  await vi.waitFor(() => expect(screen.element.textContent).toContain('nothing was found for "o"'));
  suite.network = true;
  // The typed text is still in the field and is searched for again; with the network back, several
  // records match.
  await press('Search');
  await vi.waitFor(() => expect(screen.element.textContent).toContain('Several records match "o".'));
  await userEvent.fill(page.getByLabelText('Customer', { exact: true }), 'cedar');
  await press('Search');
  // The set is {true} only if there are rows and all of them fit; an empty list would give an
  // empty set and fail.
  await vi.waitFor(() =>
    expect(new Set(texts().map((text) => text.includes('Cedar & Sons')))).toEqual(new Set([true])),
  );
  screen.close();
});

test('records are tagged, found by their tags, and lose one that the server does not take', async () => {
  // The row is selected before the tags have come.
  suite.try('delay', { match: 'GET_TAG_DTL', milliseconds: 500 });
  const screen = await open('sales_order');
  const [row] = document.querySelectorAll<HTMLElement>('.feed-row');
  // Imitates a long press, which selects the row. The events bubble, so a listener further up gets
  // them too.
  const hold = () =>
    ['pointerdown', 'contextmenu'].forEach((name) => row!.dispatchEvent(new MouseEvent(name, { bubbles: true })));
  const marks = () => [...document.querySelectorAll('.feed-tags')].map((tags) => tags.getAttribute('aria-label'));
  hold();
  await press('Tag');
  await tick('Call back');
  await vi.waitFor(() => expect(marks()).toEqual(['Tags: Call back']));
  suite.try('status500', { match: 'UPDATE_REF_TAG' });
  await tick('Settled');
  await vi.waitFor(() =>
    expect(document.querySelector('.tagScrlPnl [role=status]')?.textContent).toContain('not answered'),
  );
  expect(marks()).toEqual(['Tags: Call back']);

  // The server allows what the user cannot enter.
  const user = suite.company.users.find(({ code }) => code === 'MAYA')!;
  settingsOf(suite.company, user, findObject(suite.company, 'sales_order')!).tags[1]!.description = 'Late, or lost';
  // Drops trials that are left over, so they cannot hit the requests that follow.
  suite.trials.length = 0;
  await press('Edit Tags');
  await userEvent.fill(page.getByLabelText('Tag red'), 'Call: now');
  await press('Done');
  await vi.waitFor(() =>
    expect(document.querySelector('.entryPopup [role=alert]')?.textContent).toBe(
      'A description cannot hold "," or ":".',
    ),
  );
  await userEvent.fill(page.getByLabelText('Tag red'), 'Call now');
  suite.try('no', { match: 'UPDATE_USER_TAG_SETTING' });
  await press('Done');
  await vi.waitFor(() =>
    expect(document.querySelector('.entryPopup [role=alert]')?.textContent).toContain('has not done this'),
  );
  // The server saves the filter, but its answer gets lost.
  suite.try('lost', { match: 'SAVE_FILTER' });
  await press('Done');
  await vi.waitFor(() => expect(marks()).toEqual(['Tags: Call now']));
  await press('End selection');
  await press('Smart Filter');
  await press('Call now');
  await vi.waitFor(() => expect(texts()).toHaveLength(1));
  screen.close();
});

test('own quick filters of a column and of an expression are made, enabled by default, and removed', async () => {
  const screen = await open('sales_order');
  await press('Smart Filter');
  await press('Add New');
  await press('Filter by column');
  await userEvent.selectOptions(page.getByLabelText('Column'), 'Status');
  await press('Done');
  // The company has a filter for this column already.
  await vi.waitFor(() =>
    expect(document.querySelector('.entryPopup [role=alert]')?.textContent).toBe('Filter Already Exits'),
  );
  await userEvent.selectOptions(page.getByLabelText('Column'), 'Name');
  await userEvent.fill(page.getByLabelText('Filter Name'), 'Who');
  await press('Done');
  await vi.waitFor(() => expect(page.getByLabelText(/^Cedar & Sons/).elements()).not.toHaveLength(0));

  await press('Add New');
  await press('Filter by expression');
  await userEvent.fill(page.getByLabelText('Filter Name'), 'Above 3:1');
  await userEvent.selectOptions(page.getByLabelText('Field Name'), 'Total');
  await userEvent.selectOptions(page.getByLabelText('Operator'), '>');
  await userEvent.fill(page.getByLabelText('Value', { exact: true }), '3000');
  await userEvent.click(page.getByLabelText('Enable By Default'));
  await press('Done');
  await vi.waitFor(() => expect(document.querySelector('.entryPopup')?.textContent).toContain('cannot hold ":"'));
  await userEvent.fill(page.getByLabelText('Filter Name'), 'Large');
  await press('Done');
  await vi.waitFor(() => expect(page.getByLabelText('Large').query()).toHaveProperty('checked', true));
  // The list has more than ten orders without the filter and fewer with it; the last check of this
  // test relies on that.
  expect(texts().length).toBeLessThan(10);
  screen.close();

  const again = await open('sales_order');
  // Nothing is ticked after the reopening: the filter counts as in use because it was saved as a
  // default.
  await vi.waitFor(() => expect(button('Smart Filter, 1 in use').query()).toBeTruthy());
  expect(texts().length).toBeLessThan(10);
  await press('Smart Filter, 1 in use');
  await press('Options of Filter condition');
  await press('Remove');
  await vi.waitFor(() => expect(texts().length).toBeGreaterThan(10));
  again.close();
});

test('the quick filters stay when the server confirms a change in a word, and one that was removed is gone', async () => {
  // Bound before the spy replaces it; otherwise the mock would call itself without end.
  const answer = suite.answer.bind(suite);
  // The server makes the change, but its answer is cut down to `Success`. That does not start with
  // `<`, so `holdsSettings` is false and the store must ask for the settings again.
  vi.spyOn(suite, 'answer').mockImplementation(async (request) => {
    const whole = await answer(request);
    return new TextDecoder().decode(request.body as Uint8Array).includes('QUICK_FLTR')
      ? { ...whole, body: 'Success' }
      : whole;
  });
  const screen = await open('invoice');
  await press('Smart Filter');
  await vi.waitFor(() => expect(options()).not.toHaveLength(0));
  const names = options();
  await press(/^Options of/);
  await press('Save Values');
  // One request on opening and one for the reload after the change.
  await vi.waitFor(() => expect(countRequests('GET_TAG_DTL')).toBe(2));
  await vi.waitFor(() => expect(options()).toEqual(names));
  await press(/^Options of/);
  await press('Remove');
  await vi.waitFor(() => expect(options()).toEqual(names.slice(1)));
  screen.close();
});

test('a quick filter whose answer gets lost is there, and is not refused as a second one', async () => {
  const store = new SettingsStore('invoice');
  await store.load();
  const add = {
    FORM_NO: 1,
    FILTER_NAME: 'Towns',
    EXPR_VALUE: 'city',
    FILTER_GUI: 'many',
    FILTER_TYPE: 'C',
    DEFAULT_OPT: 'N',
  };
  suite.try('lost', { match: 'ADD_QUICK_FLTR_DTL' });
  // An empty text means that the change counts as made although its answer was lost. Had the same
  // filter simply been sent twice, the server could have refused it with `Exist`.
  expect(await store.change('ADD_QUICK_FLTR_DTL', add)).toBe('');
  const names = () => store.settings.filters.map(({ name }) => name);
  expect(names().filter((name) => name === 'Towns')).toHaveLength(1);
  await expectFreshStartToShowTheSame(suite, () => store.load(), names);
});

test('without a network a list with a period is as it was last seen, and no other period takes its place', async () => {
  const first = await open('invoice');
  // Taken with the network on, as the measure for the list drawn later from the device's copy.
  const firstTexts = texts();
  first.close();
  suite.network = false;
  const screen = await open('invoice');
  // Late in a month the list is long, and its last rows are drawn after the others.
  await vi.waitFor(() => expect(texts().slice(0, firstTexts.length)).toEqual(firstTexts));
  await press('Scope');
  await userEvent.selectOptions(page.getByLabelText('Kind of period'), 'Year');
  await press('Previous');
  await press('Search');
  await vi.waitFor(() => expect(screen.element.textContent).toContain('This list is not on the device yet.'));
  screen.close();
});

test('without a network the rows at hand are filtered, by what the server would be asked for too', async () => {
  const first = await open('sales_order');
  first.close();
  suite.network = false;
  const screen = await open('sales_order');
  await press('Scope');
  await tick('Large ones');
  await press('Search');
  // Four digits before the decimals mean a total of 1000 or more.
  await vi.waitFor(() => expect(texts().every((text) => /\d{4}\.\d\d \w+$/.test(text))).toBe(true));
  expect(texts()).not.toHaveLength(0);
  await press(/^Scope/);
  await press('Add');
  await userEvent.fill(page.getByLabelText('Filter Name'), 'New');
  await userEvent.selectOptions(page.getByLabelText('Field Name'), 'Order');
  // Exact, because `Value or prompt` would match as well.
  await userEvent.fill(page.getByLabelText('Value', { exact: true }), 'x');
  await press('Done');
  // Without an answer nobody can tell whether the server has the filter, so the popup stays open
  // and says so.
  await vi.waitFor(() =>
    expect(document.querySelector('.entryPopup [role=alert]')?.textContent).toContain('The change may have arrived'),
  );
  await press('Cancel');
  screen.close();
});

test('new rows are filtered too', async () => {
  const screen = await open('sales_order');
  await press('Smart Filter');
  await tick(/^Open/);
  await press('Done');
  const count = texts().length;
  const orders = recordsOf(suite.company, 'sales_order');
  // A copy of an order with status `C`, which the filter on Open must keep out. Number and `dbId`
  // both change, so it counts as another record.
  const added = structuredClone(orders.find(([head]) => head!.values.order_status === 'C')!);
  added[0]!.values.order_no = added[0]!.dbId = 'SO-9001';
  orders.push(added);
  await press('Refresh');
  await vi.waitFor(() => expect(countRowRequests()).toBeGreaterThan(1));
  expect(texts().join()).not.toContain('SO-9001');
  expect(texts().length).toBeGreaterThanOrEqual(count - 1);
  screen.close();
});

test('rows of an editor’s form are filtered by what they hold, and the editor remembers it', async () => {
  const details = (await createNewWizardObjDetails({ objName: 'visit', objType: 'W', editor: 'wizard' }))!;
  const rows = ['Rice', 'Tea', 'Rice'].map((item_descr, at) => ({
    formNo: 2,
    domId: at + 1,
    dbId: '',
    values: { item_descr },
  }));
  // Stands for the editor. The second `createRowFilter` gets the same object and must find the
  // words entered under it.
  const editor = {};
  const popup = new DialogPopup({ glass: 'popupindex' }, false);
  const list: RowList = {
    details,
    formNo: 2,
    rows,
    redraw: vi.fn(),
    showPanel(panel) {
      if (panel) popup.add(panel);
      if (panel) popup.show();
      else popup.hide();
    },
  };
  const filter = (await createRowFilter(list, editor))!;
  await vi.waitFor(() => expect(list.redraw).toHaveBeenCalled());
  filter.button.click();
  await userEvent.fill(page.getByLabelText('Find in these rows'), 'rice');
  await press('Done');
  expect(rows.map((row) => filter.keeps(row))).toEqual([true, false, true]);

  // The calls of the first filter would let the next wait end at once.
  vi.mocked(list.redraw).mockClear();
  const again = (await createRowFilter(list, editor))!;
  await vi.waitFor(() => expect(list.redraw).toHaveBeenCalled());
  expect([again.button.ariaLabel, again.keeps(rows[1]!)]).toEqual(['Smart Filter, 1 in use', false]);
});
