/*
 * Drives the feed in a browser against a test company whose answers, rights and network the tests
 * control. A test opens a list, acts on its elements as a user would, and waits until the texts,
 * the logged requests or the calls of the editor are as expected. The request log tells whether a
 * result came from the server or from the device. The session starts anew before each test, and
 * transactions still waiting are deleted after it, so that they don't turn up as rows in the next
 * one.
 */
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { recordsOf } from '../../../server/company/index.ts';
import type { TestSuite } from '../../../server/for-tests.ts';
import { holdRequests } from '../../../test/answers.ts';
import { signIn, startSession } from '../../../test/session.ts';
import { defineScreen, VeltoGlobal } from '../../base/index.ts';
import { MenuEntry, SuiteFailure } from '../../contract/index.ts';
import { h, VeltoAlertBox, Widget } from '../../kit/index.ts';
import { noteChange, objectNews } from '../../objects/index.ts';
import {
  addCachingKeyToLocalStorage,
  listWaiting,
  MVeltoOffline,
  offlineNews,
  performOfflineDelete,
  registerAttachmentUploader,
  saveAndSend,
  writeOfflineDataToFile,
  type WaitingTransaction,
} from '../../offline/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { followChanges } from './changes.ts';
import { openFeed, selectCardRecord, type VeltoHomePageContainer } from './index.ts';

followChanges();

/**
 * Replaced before each test. The helpers below read it when they are called, so they see the
 * requests of the running test.
 */
let suite: TestSuite;
/**
 * Takes the place of the real editor: tests judge what was opened by the object name and start
 * values that it was called with.
 */
const editor = vi.fn();

beforeEach(() => {
  suite = startSession('MAYA');
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(true);
  // The mock lives as long as the module. Without this, a call from an earlier test would satisfy
  // toHaveBeenCalled at once.
  editor.mockClear();
  defineScreen('editor', async () => (entry: MenuEntry, start?: object) => {
    editor(entry.objName, start);
    return new WallToWallPanel('Editor');
  });
});
afterEach(async () => {
  for (const transaction of await listWaiting()) await performOfflineDelete(transaction);
});

/**
 * Resolves as soon as the screen is entered, not when its rows have come, so callers wait for the
 * rows themselves.
 */
async function open(objName: string, presets?: Record<string, string>): Promise<WallToWallPanel> {
  const screen = openFeed(MenuEntry.of({ objName, objType: 'T', title: 'Records' }), { presets }) as WallToWallPanel;
  screen.enter();
  return screen;
}
/**
 * Finds the rows that have elements at the moment. Loaded rows far from the screen are missing
 * here; tests that need them read the rows of the screen instead.
 */
const elements = () => [...document.querySelectorAll<HTMLElement>('.feed-row')];
/**
 * Line breaks between title, date and status become single spaces, so a whole row can be compared
 * as one line that ends with its status.
 */
const texts = () => elements().map((row) => row.innerText.replace(/\s+/g, ' ').trim());
const note = () => document.querySelector<HTMLElement>('.feed-notice, .feed-empty')?.innerText ?? '';
/**
 * The aria-label goes before the text, because icon buttons have no text. The sort button
 * therefore changes its name here, from "Sort" to "Sorted by Total, descending".
 */
const button = (name: string) =>
  [...document.querySelectorAll('button')].find((one) => (one.ariaLabel ?? one.textContent) === name)!;
/** Waits until the rows near the screen are there, which may come with a second page. */
const waitForAllRows = () =>
  vi.waitFor(() => {
    expect(texts()).not.toHaveLength(0);
    expect(button('Refresh').className).not.toContain('turning');
  });
/**
 * Setting the value from a script fires no event, so the input event is sent by hand. The feed
 * then searches at once if it has all rows on the device, and otherwise after its typing pause.
 */
const searchFor = (text: string) => {
  const box = document.querySelector<HTMLInputElement>('input[type=search]')!;
  box.value = text;
  box.dispatchEvent(new Event('input'));
};
/**
 * Counts since the session began, by a part of the URL. Tests with earlier requests take a count
 * first and compare with it. A short text also counts longer ones: "SEARCH_PARAM=al" is found in
 * "SEARCH_PARAM=albion" too.
 */
const countRequests = (text: string) => suite.requests.filter(({ url }) => url.includes(text)).length;
/**
 * Marks the requests for a page of rows.
 */
const data = 'ACTION=XML_DATA_HDR_LIST';

/**
 * Scrolls again on each attempt, because each page that arrives makes the list longer and moves
 * its end away. It is done when the last drawn row contains the given text.
 */
async function scrollToEnd({ content: { element } }: WallToWallPanel, last: string): Promise<void> {
  await vi.waitFor(() => {
    element.scrollTop = element.scrollHeight;
    expect(texts().at(-1)).toContain(last);
  });
}

test('the rows do not wait for the lookups of the editor', async () => {
  // The lookup gets no answer at all, so rows can appear only if the feed draws them without it.
  suite.try('never', { match: 'ACTION=OBJ_POPHELPINFO' });
  await open('sales_order');
  await vi.waitFor(() => expect(texts()).not.toHaveLength(0), 10_000);
});

test.each(['17', '/VeltoRIA/lists/17.xml'])('rows also come from a file of the server: %s', async (file) => {
  const ask = globalThis.fetch;
  let rows = '';
  // Plays a server that answers with the name of a file. The real rows are kept aside, the feed is
  // told "Success,17" or "Success," and the path, and the rows are handed out when it asks for
  // that file. Other requests pass through unchanged.
  globalThis.fetch = async (input, init) => {
    const { url } = new Request(input, init);
    if (/HDR_DATA\(17\)\.xml|lists\/17\.xml/.test(url)) return new Response(rows);
    const answer = await ask(input, init);
    if (!url.includes(data)) return answer;
    rows = await answer.text();
    return new Response(`Success,${file}`);
  };
  // Registered before the list opens, so the real fetch comes back even if an expectation fails.
  onTestFinished(() => void (globalThis.fetch = ask));
  const screen = await open('sales_order');
  await waitForAllRows();
  const online = texts();
  screen.close();
  // The device keeps the rows, not the name of the file.
  suite.network = false;
  // With the network off, neither the answer nor the file can be fetched again, so equal texts
  // prove that the rows themselves were stored.
  await open('sales_order');
  await vi.waitFor(() => expect(texts()).toEqual(online));
});

test.each([
  ['VI', false],
  ['VE', true],
])('with the rights %s, the button for a new record is hidden: %s', async (rights, isHidden) => {
  const object = suite.company.objects.find(({ name }) => name === 'sales_order')!;
  const ownRights = object.rights;
  // The rights are changed on the object of the test company itself, so they are put back whether
  // the test passes or fails.
  onTestFinished(() => void (object.rights = ownRights));
  object.rights = { MAYA: rights };
  await open('sales_order');
  await vi.waitFor(() => expect(texts()).not.toHaveLength(0));
  expect(document.querySelector<HTMLElement>('.addOverIconContainer')!.hidden).toBe(isHidden);
});

test('a card that the server has drawn selects its record', async () => {
  const screen = (await open('sales_order')) as VeltoHomePageContainer;
  await vi.waitFor(() => expect(texts()).not.toHaveLength(0));
  const row = screen.rows[2]!;
  // The card writes its field names in capitals, the row has order_no in small letters, and the
  // record must be found all the same.
  selectCardRecord(JSON.stringify({ ORDER_NO: row.values.order_no, AMOUNT: 12 }), screen);
  expect(screen.chosen).toEqual([row]);
});

test('where a panel lies over the list, Back closes it and stays with the list', async () => {
  // Gives the list a screen beneath it, to which the second Back can return.
  new WallToWallPanel('Menu').enter();
  const screen = (await open('sales_order')) as VeltoHomePageContainer;
  await vi.waitFor(() => expect(texts()).not.toHaveLength(0));
  // Two facts in one value: whether a screen of the list's class is current, and whether its side
  // panel is open. The first Back turns only the second fact to false, the next one leaves the
  // list.
  const shown = () => [
    VeltoGlobal.getInstance().currentScreen?.constructor === screen.constructor,
    screen.isSidePanelOpen,
  ];
  screen.showPanel(new Widget(h('div', {}, 'Scope')));
  screen.backButton.click();
  expect(shown()).toEqual([true, false]);
  screen.backButton.click();
  expect(shown()).toEqual([false, false]);
});

test('rows come page by page, and only those near the screen have elements', async () => {
  const screen = await open('sales_order');
  await vi.waitFor(() => expect(texts()[0]).toMatch(/^\S.* SO-1140 · .* Open$/));
  await scrollToEnd(screen, 'SO-1001');
  // Though 140 rows are loaded by now, those far from the screen must have lost their elements or
  // never had any.
  expect(elements().length).toBeLessThan(30);
  // The 140 orders fill seven pages: an eighth one is empty.
  await vi.waitFor(() => expect(screen.content.element.innerText).toContain('No more records'));
  // A page holds 20 rows, and 140 / 20 = 7. The seventh page is full and so does not tell that it
  // is the last, which takes one more request.
  expect(countRequests(data)).toBe(8);
  screen.close();
});

describe('a list that the device has a copy of', () => {
  /** Opens the list once, and signs the user in again, as on the next day. */
  const openAndLeave = async () => {
    const screen = await open('sales_order');
    await waitForAllRows();
    screen.close();
    signIn(suite, 'MAYA');
  };
  const press = (name: string) => button(name).click();

  test('shows at once, while the server is asked for rows and rights side by side', async () => {
    await openAndLeave();
    // Requests are logged but not answered until release is called, so whatever shows before that
    // comes from the device.
    const release = holdRequests(suite, 'sales_order');
    const requests = [data, 'ACTION=OBJ_DETAILS'];
    const before = requests.map(countRequests);
    await open('sales_order');
    await vi.waitFor(() => expect(texts()[0]).toContain('SO-1140'));
    // Both counts rise by one while neither request has an answer. If one waited for the other,
    // the second count would stay as it was.
    await vi.waitFor(() => expect(requests.map(countRequests)).toEqual(before.map((count) => count + 1)));
    // A new record waits for the present rights.
    press('Add');
    // Gives a wrongly opened editor time to appear. Checked straight after the click, the next
    // line would pass in any case.
    await new Promise((resolve) => setTimeout(resolve, 100));
    expect(editor).not.toHaveBeenCalled();
    release();
    await vi.waitFor(() => expect(editor).toHaveBeenCalled());
  });

  test('a right that was taken away is not used', async () => {
    await openAndLeave();
    const object = suite.company.objects.find(({ name }) => name === 'sales_order')!;
    const ownRights = object.rights;
    onTestFinished(() => void (object.rights = ownRights));
    // Changed after the copy was made: the device still knows the old rights, while the server
    // will answer with the new ones.
    object.rights = { MAYA: 'V' };
    const alert = vi.spyOn(VeltoAlertBox.getInstance(), 'showAlert').mockResolvedValue();
    const release = holdRequests(suite, 'sales_order');
    await open('sales_order');
    await vi.waitFor(() => expect(texts()[0]).toContain('SO-1140'));
    // Pressed while the old copy still shows the button. The decision must wait for the held
    // answer, which then refuses and hides the button.
    press('Add');
    release();
    await vi.waitFor(() => expect(alert).toHaveBeenCalledWith('You are not authorized user to add transaction.'));
    expect(editor).not.toHaveBeenCalled();
    expect(button('Add').hidden).toBe(true);
  });

  test.each(['saved', 'sent', 'perhaps changed'])(
    'waits for the server after this device has %s a record',
    async (event) => {
      await openAndLeave();
      // Three kinds of news that make the copy doubtful. The "saved" event names the object in
      // capitals, so the match with sales_order must not depend on case.
      if (event === 'perhaps changed') await noteChange();
      else if (event === 'saved') objectNews.emit('saved', { objName: 'SALES_ORDER', key: 'SO-1141', rows: [] });
      else offlineNews.emit('gone', { objName: 'sales_order' } as WaitingTransaction);
      const release = holdRequests(suite, data);
      const before = countRequests(data);
      await open('sales_order');
      // Waits until the request is out, so that the empty list below is judged while the answer is
      // held and not merely before the feed has begun.
      await vi.waitFor(() => expect(countRequests(data)).toBe(before + 1));
      expect(texts()).toEqual([]);
      release();
      await vi.waitFor(() => expect(texts()[0]).toContain('SO-1140'));
    },
  );

  test('stays under the words of a refusal', async () => {
    await openAndLeave();
    suite.try('errors', { match: data });
    await open('sales_order');
    // A refusal adds a notice above the rows of the copy; it does not take them away.
    await vi.waitFor(() => expect(note()).toContain('This list could not be loaded.'));
    expect(texts()[0]).toContain('SO-1140');
  });

  test('a touch counts for the record that stood there before the rows moved', async () => {
    await openAndLeave();
    const release = holdRequests(suite, data);
    await open('sales_order');
    await vi.waitFor(() => expect(texts()[0]).toContain('SO-1140'));
    // Place and key of the second row are noted while the copy is shown, before the answer moves
    // the rows.
    const { left, top } = elements()[1]!.getBoundingClientRect();
    const [seen] = /SO-\d+/.exec(texts()[1]!)!;
    // Another user has entered an order meanwhile.
    const orders = suite.company.records.get('sales_order')!;
    const [head, ...lines] = structuredClone(orders.at(-1)!);
    // The new order is a clone with its own key, added at the end of the records, and the feed
    // shows it first. The rows SO-1140, SO-1139 become SO-1141, SO-1140, SO-1139.
    orders.push([{ ...head!, dbId: 'SO-1141', values: { ...head!.values, order_no: 'SO-1141' } }, ...lines]);
    release();
    await vi.waitFor(() => expect(texts()[0]).toContain('SO-1141'));
    // The old place of SO-1139 now holds SO-1140. The touch falls on that element, yet the editor
    // must get the key that was seen there before.
    const element = document.elementFromPoint(left + 20, top + 10)!;
    const touch = { bubbles: true, clientX: left + 20, clientY: top + 10, detail: 1 };
    element.dispatchEvent(new PointerEvent('pointerdown', touch));
    element.dispatchEvent(new MouseEvent('click', touch));
    await vi.waitFor(() => expect(editor).toHaveBeenCalled());
    expect(editor.mock.lastCall![1]).toMatchObject({ keyValues: `${seen}:` });
  });
});

test('the server searches what is not loaded whole; the device searches the rest, and sorts the rows that it has', async () => {
  const screen = await open('sales_order');
  await vi.waitFor(() => expect(texts()).not.toHaveLength(0));
  searchFor('albion open');
  await vi.waitFor(() =>
    expect(texts().every((text) => text.startsWith('Albion Stores') && text.endsWith('Open'))).toBe(true),
  );
  // The words go to the server as typed, with the space encoded, in one parameter.
  expect(suite.requests.at(-1)!.url).toMatch(/SEARCH_PARAM=albion%20open/);
  searchFor('');
  await vi.waitFor(() => expect(texts()[0]).toContain('SO-1140'));
  // Waits until loading has ended. A page arriving later would change both the totals and the
  // request count that are compared below.
  await vi.waitFor(() => expect(screen.element.querySelector('.feed-turning')).toBeNull());
  const requestCount = countRequests(data);
  const totals = () => (screen as VeltoHomePageContainer).rows.map(({ values }) => Number(values.total));
  // Sorts an array that map has just made, so the order of the screen's own rows is untouched.
  const sortedTotals = totals().sort((one, other) => other - one);
  button('Sort').click();
  button('Total').click();
  // Checked without waiting, since the device sorts by itself. The first choice of a number column
  // puts the largest first, and the notice says that rows not yet loaded are left out.
  expect([totals(), note()]).toEqual([sortedTotals, 'Only the loaded records are sorted.\nLoad more']);
  button('Sorted by Total, descending').click();
  button('Total').click();
  expect(button('Sorted by Total, ascending')).toBeTruthy();
  // Choosing the same column again reverses the order, still with no new request. The array is
  // reversed in place; after this only its length is used.
  expect([totals(), countRequests(data)]).toEqual([sortedTotals.reverse(), requestCount]);
  // The next page is sorted in.
  button('Load more').click();
  await vi.waitFor(() => expect(totals().length).toBeGreaterThan(sortedTotals.length));
  expect(totals()).toEqual(totals().sort((one, other) => one - other));
  screen.close();

  const items = await open('customer');
  // Scrolling to the last customer loads the list whole, and from then on the device can search it
  // alone.
  await scrollToEnd(items, 'Albion Stores');
  const before = countRequests(data);
  searchFor('HIGHBRIDGE');
  // No wait is needed: with all rows on the device the input event searches at once. The capitals
  // also show that case does not matter.
  expect(texts()).toHaveLength(5);
  button('Sort').click();
  button('Name').click();
  // A text column begins with A on the first choice, unlike the totals above.
  expect(texts()[0]).toMatch(/^Cedar & Sons Highbridge/);
  searchFor('nowhere');
  expect(note()).toBe('Nothing found for “nowhere”');
  expect(countRequests(data)).toBe(before);
  items.close();
});

test('the server is asked for one or two letters only on Enter, and no longer for what was typed before', async () => {
  const screen = await open('sales_order');
  await vi.waitFor(() => expect(texts()).not.toHaveLength(0));
  searchFor('al');
  await vi.waitFor(() => expect(screen.element.textContent).toContain('Go on typing, or press Enter.'));
  // Two letters are below the minimum of three, so the typing pause ended with the hint and not
  // with a request.
  expect(countRequests('SEARCH_PARAM=al')).toBe(0);
  suite.try('never', { match: 'SEARCH_PARAM=al' });
  // Unlike submit(), requestSubmit() fires the submit event, which is where the feed handles
  // Enter.
  document.querySelector<HTMLFormElement>('.feed-search')!.requestSubmit();
  await vi.waitFor(() => expect(countRequests('SEARCH_PARAM=al')).toBe(1));
  searchFor('pearl');
  await vi.waitFor(() => expect(texts()[0]).toMatch(/^Pearl/));
  // The search for "al" never got its answer. Once "pearl" has replaced it, it must leave neither
  // a notice nor the busy mark behind.
  expect([note(), document.querySelector('.searchboxinput.busy')]).toEqual(['', null]);
  screen.close();
});

test('the rows stay while a search is on its way, and Refresh stops turning when it is given up', async () => {
  const screen = await open('sales_order');
  await vi.waitFor(() => expect(texts()).not.toHaveLength(0));
  suite.try('never', { match: 'SEARCH_PARAM=pearl' });
  searchFor('pearl');
  await vi.waitFor(() => expect(countRequests('SEARCH_PARAM=pearl')).toBe(1));
  // Drawing anew while the answer is outstanding must not apply the new search to the rows already
  // there.
  (screen as VeltoHomePageContainer).redraw();
  expect(texts()[0]).toContain('SO-1140');
  // An empty text is not held back by the minimum number of letters, so it replaces the unanswered
  // search.
  searchFor('');
  // Row 21 begins the second page, so loading goes on for the whole list after the search was
  // given up.
  await vi.waitFor(() => expect(countRequests('CURR_ROW_NUM=21')).toBe(1));
  await vi.waitFor(() => expect(document.querySelector('.feed-turning')).toBeNull());
  screen.close();
});

test('an empty search box offers what was searched for before', async () => {
  const first = await open('sales_order');
  await vi.waitFor(() => expect(texts()).not.toHaveLength(0));
  searchFor('albion');
  // The feed keeps a search on the change event, which the browser would send when the user leaves
  // the box. A value set by a script needs it sent by hand.
  document.querySelector('input[type=search]')!.dispatchEvent(new Event('change'));
  await vi.waitFor(() => expect(countRequests('SEARCH_HISTORY')).toBe(1));
  first.close();
  const screen = await open('sales_order');
  await vi.waitFor(() => expect(texts()[0]).toContain('SO-1140'));
  // A real click is needed, because the suggestions are set up when the box first gets the focus.
  await userEvent.click(document.querySelector('input[type=search]')!);
  await userEvent.click(page.getByRole('option', { name: 'albion', exact: true }));
  await vi.waitFor(() => expect(texts().every((text) => text.startsWith('Albion Stores'))).toBe(true));
  screen.close();
});

test('a row opens its record, and what was saved shows at the place that was left', async () => {
  const screen = await open('sales_order');
  // Searches the drawn rows by their text. The result is undefined when the row is too far from
  // the screen or the list has been left.
  const rowOf = (key: string) => elements().find(({ innerText }) => innerText.includes(key));
  await vi.waitFor(() => expect(rowOf('SO-1140')).toBeTruthy());
  // Only the second page of rows makes the list long enough.
  await vi.waitFor(() => {
    // The browser limits scrollTop to the height there is, so the value is set again until enough
    // rows have come for it to hold.
    screen.content.element.scrollTop = 440;
    expect(screen.content.element.scrollTop).toBe(440);
  });
  await vi.waitFor(() => expect(rowOf('SO-1126')).toBeTruthy());
  // Kept to compare the place in pixels after the return.
  const { top } = rowOf('SO-1126')!.getBoundingClientRect();
  rowOf('SO-1126')!.click();
  await vi.waitFor(() => expect(rowOf('SO-1126')).toBeUndefined());
  expect(editor.mock.lastCall).toEqual(['sales_order', { mode: 'V', keyValues: 'SO-1126:' }]);

  const orders = recordsOf(suite.company, 'sales_order');
  const changed = orders.find(([head]) => head!.dbId === 'SO-1126')!;
  // Changes the record in the test company and announces it below, as if the editor had saved it.
  // The added order gets SO-1141 as both order_no and dbId, so it counts as a record of its own.
  changed[0]!.values.cust_name = 'Corner Shop';
  const added = structuredClone(changed);
  added[0]!.values.order_no = added[0]!.dbId = 'SO-1141';
  orders.push(added);
  for (const rows of [changed, added]) objectNews.emit('saved', { objName: 'sales_order', key: rows[0]!.dbId, rows });
  const before = countRequests(data);
  screen.enter();
  // The saved record shows before the server is asked, and also after its answer.
  for (const requests of [before, before + 1])
    await vi.waitFor(() => {
      // In the first round no new request is needed, so the saved values must show from the news
      // alone. The second round needs one more request and repeats the checks on what follows.
      expect(countRequests(data)).toBeGreaterThanOrEqual(requests);
      expect(rowOf('SO-1126')!.innerText).toContain('Corner Shop');
      // SO-1141 has been added above this row, so staying at the same pixel means that the scroll
      // position was moved along with it.
      expect(rowOf('SO-1126')!.getBoundingClientRect().top).toBe(top);
    });
  screen.content.element.scrollTop = 0;
  await vi.waitFor(() => expect(texts()[0]).toContain('SO-1141'));
  expect(texts()[1]).toContain('SO-1140');
  screen.close();
});

test('without a network the feed shows what the device has, and says so', async () => {
  const first = await open('sales_order');
  await vi.waitFor(() => expect(texts()).not.toHaveLength(0));
  first.close();
  suite.network = false;
  const screen = await open('sales_order');
  await vi.waitFor(() => expect(texts()[0]).toContain('SO-1140'));
  expect(note()).toContain('The server cannot be reached. The list is as you last saw it.');
  searchFor('pearl');
  // The text before " SO" is the customer's name. A set with one name shows that the device has
  // filtered out all others, with no network and no waiting.
  expect(new Set(texts().map((text) => text.split(' SO')[0]))).toEqual(new Set(['Pearl Street Market']));
  suite.network = true;
  button('Try again').click();
  await vi.waitFor(() => expect(note()).toBe(''));
  // The search was typed without a network. Trying again sends it to the server once, and not the
  // unfiltered list in its place.
  expect(countRequests('SEARCH_PARAM=pearl')).toBe(1);
  screen.close();

  // A search that the server has answered stays applied when the list is refreshed without a network.
  const searched = await open('sales_order');
  await vi.waitFor(() => expect(texts()).not.toHaveLength(0));
  searchFor('pearl');
  await vi.waitFor(() => expect(texts()[0]).toMatch(/^Pearl/));
  suite.network = false;
  button('Refresh').click();
  await vi.waitFor(() => expect(note()).toContain('The server cannot be reached.'));
  expect(new Set(texts().map((text) => text.split(' SO')[0]))).toEqual(new Set(['Pearl Street Market']));
  searched.close();

  suite.network = false;
  // Customers have not been opened in this test, so there is no copy to fall back on and the
  // notice stands alone.
  const unknown = await open('customer');
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(false);
  await vi.waitFor(() => expect(note()).toContain('This list could not be loaded.'));
  suite.network = true;
  button('Try again').click();
  // The rows have their names, not only their keys.
  await vi.waitFor(() => expect(texts()[0]).toBe('York Road Minimart Eastmoor'));
  unknown.close();
});

test('an answer that fails is said, and asked for again when the user wants', async () => {
  suite.try('status500', { match: data });
  const screen = await open('sales_order');
  await vi.waitFor(() => expect(note()).toContain('The server has not answered'));
  button('Try again').click();
  await vi.waitFor(() => expect(texts()[0]).toContain('SO-1140'));
  // The next page may be on its way already.
  suite.try('status500', { match: data, times: 3 });
  button('Refresh').click();
  await vi.waitFor(() => expect(note()).toContain('This list could not be loaded.'));
  // A failed refresh keeps the rows that were there.
  expect(texts()[0]).toContain('SO-1140');
  screen.close();
});

test('rows that come later have room, also when the first one had little to say', async () => {
  const customers = recordsOf(suite.company, 'customer');
  // Takes all customers but the first out of the live array, so the server knows just one until
  // they are pushed back.
  const others = customers.splice(1);
  // Without a city the first row is as low as a row can get here, a poor measure for the rows that
  // follow.
  customers[0]![0]!.values.city = '';
  const screen = await open('customer');
  await vi.waitFor(() => expect(texts()).toEqual(['Albion Stores']));
  customers.push(...others);
  button('Refresh').click();
  await vi.waitFor(() => expect(texts()[0]).toBe('York Road Minimart Eastmoor'));
  // A scrollHeight above the clientHeight would mean that the content is cut off in a row too low
  // for it.
  expect(elements()[0]!.scrollHeight).toBeLessThanOrEqual(elements()[0]!.clientHeight);
  screen.close();
});

test('what waits on the device shows as waiting: a change in its place, a new record above the others', async () => {
  // Writes a transaction to the device without sending it. With an empty order_no it is a new
  // record, otherwise a change to the order of that number.
  const save = (order_no: string, cust_name: string) => {
    const state = new MVeltoOffline('sales_order', cust_name);
    state.setRows(1, [{ formNo: 1, domId: 1, dbId: order_no, values: { order_no, cust_name } }]);
    return writeOfflineDataToFile(state, '', cust_name);
  };
  const savedIds = [await save('SO-1139', 'Corner Shop'), await save('', 'New Deli')];
  const screen = await open('sales_order');
  await vi.waitFor(() => expect(texts()).not.toHaveLength(0));
  // The new record has no place in the server's order and goes on top. The change replaces the row
  // of SO-1139 where it stands, just below SO-1140.
  expect(texts().slice(0, 3)).toEqual([
    'New Deli Waiting',
    expect.stringContaining('SO-1140'),
    'Corner Shop SO-1139 Waiting',
  ]);
  for (const transaction of savedIds) await performOfflineDelete(transaction);
  // With both transactions gone, SO-1139 moves up to second place and shows the server's values
  // again.
  await vi.waitFor(() => expect(texts()[1]).toMatch(/SO-1139 .* Open$/));
  screen.close();
});

test('a record whose files wait shows once, with the values of the server, and opens there', async () => {
  // Each upload fails as if the network were gone, so the order itself arrives while its files
  // stay on the device.
  registerAttachmentUploader({ upload: () => Promise.reject(new SuiteFailure('network')) });
  const order = new MVeltoOffline('sales_order', 'MAYA1');
  const values = { cust_code: 'C1001', order_date: '01/02/2026', terms: 'CASH' };
  order.setRows(1, [{ formNo: 1, domId: 1, dbId: '', values }]);
  order.setRows(2, [{ formNo: 2, domId: 1, dbId: '', values: { item_code: 'I2001', qty: '3' } }]);
  addCachingKeyToLocalStorage('#1', 'sales_order', 'MAYA1');
  // The editor gets the key, so that the user does not enter the order again.
  expect(await saveAndSend(order, '', () => true)).toBe('SO-1141');
  const screen = await open('sales_order');
  // The order now exists on the server and also waits on the device. Since SO-1140 follows
  // directly, the two have become one row.
  await vi.waitFor(() => expect(texts()[0]).toMatch(/SO-1141 .* Files waiting$/));
  expect(texts()[1]).toContain('SO-1140');
  elements()[0]!.click();
  await vi.waitFor(() => expect(editor).toHaveBeenCalledWith('sales_order', { mode: 'V', keyValues: 'SO-1141:' }));
  screen.close();
});

test('chosen rows take the actions of the object', async () => {
  signIn(suite, 'OMAR');
  const screen = await open('sales_order');
  await vi.waitFor(() => expect(texts()).not.toHaveLength(0));
  const [first, second] = elements();
  // Imitates a long press, which begins a selection. While one is open, a click chooses a further
  // row and does not open it.
  const hold = (row: Element) =>
    ['pointerdown', 'contextmenu'].forEach((name) => row.dispatchEvent(new MouseEvent(name, { bubbles: true })));
  hold(first!);
  second!.click();
  expect(screen.element.querySelector('.feed-selection')?.textContent).toContain('2 selected');
  button('Confirm').click();
  // The last word of a row is its status, so the chosen two have changed and the third has not.
  await vi.waitFor(() =>
    expect(
      texts()
        .slice(0, 3)
        .map((text) => text.split(' ').at(-1)),
    ).toEqual(['Confirmed', 'Confirmed', 'Open']),
  );
  expect(screen.element.querySelector('.feed-selection')).toBeNull();

  // A record that the server refuses does not stop the others.
  const alert = vi.spyOn(VeltoAlertBox.getInstance(), 'showAlert').mockResolvedValue();
  hold(elements()[2]!);
  elements()[3]!.click();
  elements()[4]!.click();
  // One request is refused, the first of the three. The other two must still be sent, which gives
  // "2 of 3 done".
  suite.try('no', { match: 'WebQXTServiceHandlerServlet2' });
  button('Confirm').click();
  await vi.waitFor(() => expect(alert).toHaveBeenCalledOnce());
  expect(alert.mock.lastCall).toEqual([expect.stringMatching(/^2 of 3 done\.\n\n.* SO-1138 .*\n/), 'Confirm']);
  expect(
    texts()
      .slice(2, 5)
      .map((text) => text.split(' ').at(-1)),
  ).toEqual(['Open', 'Confirmed', 'Confirmed']);
  // The refused record stays chosen, so the user can try it again; those that were done are
  // released.
  expect(elements().filter(({ ariaSelected }) => ariaSelected === 'true')).toEqual([elements()[2]]);
  // The answer is no, so nothing is sent and only the question is checked. For a single record it
  // gives the name and key.
  const confirm = vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockResolvedValue(false);
  button('Confirm').click();
  await vi.waitFor(() => expect(confirm.mock.lastCall?.[0]).toBe('Confirm York Road Minimart (SO-1138)?'));
  button('End selection').click();

  // A sentence may be a refusal: the user reads it, and the list shows what is so.
  const answer = suite.answer.bind(suite);
  // Replaces the answers to the action alone. Other requests go to the function bound before the
  // spy was set, as calling suite.answer here would lead back into the mock.
  const spy = vi
    .spyOn(suite, 'answer')
    .mockImplementation((request) =>
      request.url.includes('WebQXTServiceHandlerServlet2')
        ? Promise.resolve({ status: 200, type: 'text/plain', body: 'The credit limit is reached.' })
        : answer(request),
    );
  confirm.mockResolvedValue(true);
  const requestCount = countRequests(data);
  hold(elements()[2]!);
  button('Confirm').click();
  await vi.waitFor(() => expect(window.alert).toHaveBeenCalledWith('The credit limit is reached.'));
  // A sentence does not tell whether the action was done, so the feed loads its rows again and
  // shows the server's status.
  await vi.waitFor(() => expect(countRequests(data)).toBeGreaterThan(requestCount));
  expect(texts()[2]).toMatch(/Open$/);
  spy.mockRestore();

  // The second row is chosen before the first. The records open in the order of choice, SO-1139
  // and then SO-1140, and Back leads from one to the next and at last to the list.
  hold(elements()[1]!);
  elements()[0]!.click();
  button('Open').click();
  for (const key of ['SO-1139:', 'SO-1140:']) {
    await vi.waitFor(() => expect(editor.mock.lastCall?.[1]).toEqual({ mode: 'V', keyValues: key }));
    await vi.waitFor(() => expect(VeltoGlobal.getInstance().currentScreen).toMatchObject({ title: 'Editor' }));
    button('Back').click();
  }
  expect(VeltoGlobal.getInstance().currentScreen).toBe(screen);
  screen.close();
});

test('keys walk through the rows, open and choose them', async () => {
  const screen = await open('sales_order');
  await vi.waitFor(() => expect(texts()).not.toHaveLength(0));
  const list = screen.element.querySelector<HTMLElement>('[role=listbox]')!;
  const press = (key: string) => list.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  // The rows do not get the focus themselves: the list keeps it and names the current row by its
  // id.
  const current = () => document.getElementById(list.getAttribute('aria-activedescendant')!)!.innerText;
  press('ArrowDown');
  // With 20 rows loaded the last is 1140 − 19 = SO-1121, with 40 it is SO-1101; the pattern below
  // accepts both.
  press('End');
  // The last of 20, 40, 60 … rows: how many are loaded ahead depends on their height.
  expect(current()).toMatch(/SO-1[01][02468]1/);
  press('Home');
  press('ArrowDown');
  expect(current()).toContain('SO-1139');
  press(' ');
  expect(screen.element.querySelector('[aria-selected=true]')?.textContent).toContain('SO-1139');
  // Ends the selection, after which Enter opens the row again. The current row stays SO-1139
  // throughout.
  press('Escape');
  press('Enter');
  await vi.waitFor(() => expect(editor.mock.lastCall?.[1]).toMatchObject({ keyValues: 'SO-1139:' }));
  screen.close();
});

test('an object may want to be searched before it shows anything', async () => {
  const answer = globalThis.fetch;
  // Rewrites the answers on their way to the feed, so that the object says it is not to be loaded
  // when opened.
  globalThis.fetch = async (...request) =>
    new Response((await (await answer(...request)).text()).replace('loadAtOpen="Y"', 'loadAtOpen="N"'));
  const milk = recordsOf(suite.company, 'item').find(([head]) => head!.values.item_descr === 'Whole milk')!;
  milk[0]!.values.rate = '-9.60';
  const screen = await open('item');
  await vi.waitFor(() => expect(note()).toBe('Search for what you need.'));
  // No rows were asked for, and the focus is already in the search box.
  expect([countRequests(data), document.activeElement?.getAttribute('type')]).toEqual([0, 'search']);
  searchFor('milk');
  await vi.waitFor(() => expect(texts()).toEqual([expect.stringContaining('Whole milk -9.60')]));
  screen.close();
});

test('a list that is opened for a customer shows his records, and new ones begin with him', async () => {
  const presets = { cust_code: 'C1003' };
  const screen = await open('sales_order', presets);
  // Compares the name before " SO-" with that of the first row, so the test need not know what
  // customer C1003 is called.
  const isHis = (text: string) => text.startsWith(texts()[0]!.split(' SO-')[0]!);
  await vi.waitFor(() => expect([texts().length > 1, texts().every(isHis)]).toEqual([true, true]));
  button('Add').click();
  // The presets that limit the list are passed on as the first values of the new record.
  await vi.waitFor(() => expect(editor).toHaveBeenCalledWith('sales_order', { mode: 'A', presets }));
  screen.close();
});
