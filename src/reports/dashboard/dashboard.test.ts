/*
 * Drives the dashboard reports through the DOM in a real browser and checks both what the user
 * reads and which queries went out. A test usually opens a report, waits until its status line
 * reads "Refreshed", presses something, and then looks at the tiles, the heading or the recorded
 * requests. The session in `suite` is renewed before each test and can make chosen requests fail
 * or come late. The report definitions and the global state are shared by the whole module, so a
 * test that changes a definition puts it back through `onTestFinished`.
 */
import { page, userEvent } from 'vitest/browser';
import { addHours, subDays } from 'date-fns';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { findRecord, headOf } from '../../../server/company/index.ts';
import type { TestSuite } from '../../../server/for-tests.ts';
import { dataSources, reports } from '../../../server/company/reports.ts';
import { startSession } from '../../../test/session.ts';
import { openScreen, VeltoGlobal } from '../../base/index.ts';
import { DeviceFileUtil } from '../../bridges/index.ts';
import { MenuEntry, writeTransaction, type TransactionRow } from '../../contract/index.ts';
import { getDataModelData, offlineNews } from '../../offline/index.ts';
import type { WallToWallPanel } from '../../widgets/index.ts';
import { contribute } from '../contribution.ts';

contribute();

/**
 * The helpers below read this variable when they are called, not when they are defined, so they
 * see the requests of the current test's session.
 */
let suite: TestSuite;
beforeEach(() => {
  suite = startSession('MAYA');
});

/**
 * The report begins its load by itself and nobody awaits it here, so figures may still be missing
 * when this resolves. Tests call `loaded()` before they read any. The screen is closed at the end
 * of the test even if an expectation fails.
 */
async function open(report = 'sales_overview'): Promise<WallToWallPanel> {
  const entry = MenuEntry.of({ objName: report, objType: 'G', title: report });
  const screen = (await openScreen('dashboardReport', entry)) as WallToWallPanel;
  onTestFinished(() => screen.close());
  return screen;
}

/** Finds a visible element. Reports that the user can return to stay in the page, hidden. */
const find = (selector: string) => document.querySelector<HTMLElement>(`${selector}:not([hidden] *)`);
/**
 * The title must match exactly, and a drilled tile has the pressed row in its title, as in "Towns:
 * North". Despite the `!`, the result is null while no such tile shows; some tests rely on that.
 */
const tile = (title: string) => find(`section[aria-label="${title}"]`)!;
/**
 * Gives undefined while the tile or its total is missing, so it can be polled inside `waitFor`.
 */
const sumOf = (title: string) => tile(title)?.querySelector('.titleValLabel')?.textContent;
/**
 * Compares the aria-label, or the text if there is no label, and takes the first match in the
 * document. Unlike `find`, it does not leave out buttons of a hidden report.
 */
const button = (name: string) =>
  [...document.querySelectorAll('button')].find((one) => (one.ariaLabel ?? one.textContent) === name)!;
const age = () => find('.refreshDateTime')?.textContent ?? '';
/**
 * With a network, a press on Refresh sets the status to "Loading data..." before `click()`
 * returns, so this cannot pass on the text of the previous load. Without a network that may
 * happen, and tests wait for something more specific.
 */
const loaded = () => vi.waitFor(() => expect(age()).toContain('Refreshed'), 20_000);
/**
 * The queries of the data requests in the order they were sent. Requests to other servlets do not
 * count. The base is needed because `new URL` throws on a relative address without one.
 */
const dataRequests = () =>
  suite.requests
    .filter(({ url }) => url.includes('DashboardDataServlet'))
    .map(({ url }) => new URL(url, location.href).searchParams);
const view = (name: string) => userEvent.selectOptions(find('select[aria-label=View]')!, name);

test('sources are asked in turn, kept with their question, and asked again for a refresh or another filter', async () => {
  await open();
  await loaded();
  const first = dataRequests();
  // The order matters: sources are asked one after the other in the order of the report's
  // definition, and only those that a component of the current view uses.
  expect(first.map((question) => question.get('dataSourceName'))).toEqual([
    ...['regions', 'months', 'region_customers', 'targets', 'groups', 'status'],
  ]);
  expect(first[0]!.get('reportName')).toBe('sales_overview');
  expect(first[0]!.get('viewOptionSelectd')).toBe('Overview');
  const sum = sumOf('Sales by region');

  // A second opening asks the same questions, so the kept answers serve and the number of requests
  // stays the same.
  await open();
  await loaded();
  expect(dataRequests()).toHaveLength(first.length);
  button('Refresh').click();
  // Refresh passes over the kept answers and asks each source again, which doubles the count.
  await vi.waitFor(() => expect(dataRequests()).toHaveLength(2 * first.length));
  await loaded();

  button('Filter').click();
  await userEvent.selectOptions(find('.report-filter select')!, 'North');
  button('Done').click();
  await loaded();
  // The new region makes another question, for which nothing is kept, so requests go out without a
  // refresh.
  expect(dataRequests().at(-1)!.get('region')).toBe('North');
  expect(sumOf('Sales by region')).not.toBe(sum);
  expect(find('.report-title')!.textContent).toContain('Region: North');
});

test('a period that ends before it begins is told at its end', async () => {
  await open();
  await loaded();
  button('Filter').click();
  // Without `exact`, the label would be matched as a part of the text in any case, and "Export to
  // spreadsheet" would fit as well.
  await userEvent.fill(page.getByLabelText('To', { exact: true }), '01/01/2020');
  button('Done').click();
  await vi.waitFor(() =>
    expect(find('.report-filter')!.textContent).toContain('The last day lies before the first one.'),
  );
  // The fault has kept the popup open, since `submit` returned false, so it must be closed here.
  button('Cancel').click();
});

test('one source that fails leaves the others standing, and can be asked again', async () => {
  // `match` picks the request by a part of its address, so only this source is hit while the
  // others get their usual answers.
  suite.try('status500', { match: 'dataSourceName=months' });
  suite.try('half', { match: 'dataSourceName=status' });
  await open();
  // The age appears in spite of the failures, because it comes from the tiles that did get
  // figures.
  await loaded();
  expect(tile('Sales by month').textContent).toContain('has not answered');
  expect(tile('Orders by status').querySelector('.report-note')!.textContent).not.toBe('');
  expect(tile('Sales by region').querySelector('canvas')).toBeTruthy();
  button('Refresh').click();
  // The trial was used up by the first request, so the same source answers now and its note gives
  // way to a chart.
  await vi.waitFor(() => expect(tile('Sales by month').querySelector('canvas')).toBeTruthy());
  await loaded();
});

test('a late answer does not count for the view that was chosen meanwhile', async () => {
  await open();
  suite.try('delay', { match: 'dataSourceName=regions', milliseconds: 300 });
  // Waits until the slow request is under way. A change of view before that would leave no late
  // answer to test.
  await vi.waitFor(() => expect(dataRequests()).toHaveLength(1));
  // The change starts a new load, which aborts the signal of the one before.
  await view('Goods');
  await loaded();
  // 400 ms is longer than the delay of 300 ms, so the late answer would have arrived by now and
  // could have drawn its tile.
  await new Promise((resolve) => setTimeout(resolve, 400));
  expect(tile('Sales by region')).toBeNull();
  expect(tile('What sells where').querySelector('canvas')).toBeTruthy();
});

test('a press opens what is behind it, and the way back leads over each report', async () => {
  const screen = await open();
  await loaded();
  // The marks of a chart are reached through buttons inside the canvas element, which are not
  // painted but can be focused and clicked.
  const marks = tile('Sales by region').querySelector<HTMLElement>('canvas button')!;
  marks.focus();
  marks.click();
  // Only the beginning of the title is given, because the rest names the row that was pressed.
  await vi.waitFor(() => expect(find('section[aria-label^="Customers: "] td button')).toBeTruthy());
  const customer = find('section[aria-label^="Customers: "] td button')!;
  const name = customer.textContent!;
  customer.click();
  await vi.waitFor(() => expect(tile('What they buy')?.querySelector('canvas')).toBeTruthy());
  await loaded();
  expect(screen.title).toBe(name);
  expect(find('.report-title')!.textContent).toContain(`Customer: ${name}`);
  // The code comes from the pressed row: `followLink` hands the row's columns to the next report
  // as values for its filters.
  expect(dataRequests().at(-1)!.get('cust_code')).toMatch(/^C\d+$/);
  // There is no screen to go back to, but a report.
  expect(screen.backButton.hidden).toBe(false);
  // Going back shows the earlier report again instead of building it anew, so the very same button
  // element must be found, with its drilled table still open.
  screen.backButton.click();
  // The table that was opened before is still open.
  expect(find('section[aria-label^="Customers: "] td button')).toBe(customer);
  expect(screen.title).toBe('Sales');
  expect(screen.backButton.hidden).toBe(true);
});

test('what was pressed first still counts two components further down', async () => {
  const grid = (id: string, column: string) => {
    // The id serves as the title too, and `N` is added up, so `sumOf` tells which rows have
    // reached the tile.
    return { id, title: id, kind: 'grid' as const, source: 'towns', values: [{ column, title: id }], summary: ['N'] };
  };
  reports.towns = {
    metaData: '<Root><page_title>Towns</page_title></Root>',
    scope: [],
    sources: [{ name: 'towns', path: 'DashboardDataServlet', type: 'servlet' }],
    components: [
      { ...grid('Regions', 'R'), drill: { component: 'Towns', column: 'R' } },
      { ...grid('Towns', 'T'), drill: { component: 'Goods', column: 'T' }, isDrilled: true },
      { ...grid('Goods', 'G'), isDrilled: true },
    ],
  };
  // Both rows share town and goods, and only the region tells them apart. After North and then
  // Newport the sum must be 3; if the first press were forgotten, it would be 43.
  dataSources.towns = () => [
    { R: 'North', T: 'Newport', G: 'Tea', N: 3 },
    { R: 'South', T: 'Newport', G: 'Tea', N: 40 },
  ];
  // The definitions are module-wide, so both entries are removed again, or later tests would find
  // them.
  onTestFinished(() => void (delete reports.towns, delete dataSources.towns));
  await open('towns');
  await loaded();
  tile('Regions').querySelector<HTMLElement>('td button')!.click();
  await vi.waitFor(() => expect(sumOf('Towns: North')).toBe('3'));
  tile('Towns: North').querySelector<HTMLElement>('td button')!.click();
  await vi.waitFor(() => expect(sumOf('Goods: Newport')).toBe('3'));
});

test('obligatory filters come first; nothing is asked until they are set', async () => {
  await open('customer_sales');
  // The filter popup opens without a press, because a required value is missing.
  await vi.waitFor(() => expect(button('Done')).toBeTruthy());
  button('Done').click();
  // No waiting is needed: with nothing typed there are no names to look up, so `finish` reaches
  // `submit` before `click()` returns.
  expect(find('.report-filter')!.textContent).toContain('Please enter value for Customer field.');
  button('Cancel').click();
  // Until the filters are set, the heading offers only the Filter tool, and `button` gives
  // undefined for the others.
  expect([button('Refresh'), button('Export to spreadsheet')]).toEqual([undefined, undefined]);
  expect(dataRequests()).toHaveLength(0);
  button('Filter').click();
  await userEvent.fill(find('.report-filter input')!, 'albion');
  await vi.waitFor(() => expect(find('.report-filter [role=option]')!.textContent).toContain('Albion Stores'));
  await userEvent.keyboard('{Enter}');
  button('Done').click();
  await loaded();
  // What goes to the server is the code of the chosen record, not the typed text.
  expect(dataRequests()[0]!.get('cust_code')).toBe('C1001');
});

test.each([
  ['name', 'juniper'],
  ['code', 'c1010'],
])('a typed %s stands for its record, unless several have it', async (_, typed) => {
  // Another customer's name equals the code.
  headOf(findRecord(suite.company, 'customer', 'C1002')!).cust_name = 'C1010';
  await open('customer_sales');
  await vi.waitFor(() => expect(button('Done')).toBeTruthy());
  await userEvent.fill(find('.report-filter input')!, 'market');
  // The app is not told that it is offline. The request for the list simply fails, and the field
  // must show this and keep the popup open.
  suite.network = false;
  button('Done').click();
  await vi.waitFor(() => expect(find('.report-filter')!.textContent).toContain('nothing was found for "market"'));
  suite.network = true;
  // The same text now reaches the list, but fits several records, so `codeNamedBy` gives null and
  // no code is put in.
  button('Done').click();
  await vi.waitFor(() => expect(find('.report-filter')!.textContent).toContain('Several records match'));
  expect(dataRequests()).toHaveLength(0);
  await userEvent.fill(find('.report-filter input')!, typed);
  button('Done').click();
  await loaded();
  // Both spellings must end at the same record. For "c1010" the record with that code wins over
  // the customer who merely bears it as a name, and case does not matter.
  expect(dataRequests()[0]!.get('cust_code')).toBe('C1010');
});

test('a dashboard that a tablet shows beside the menu does not ask before anybody has chosen it', async () => {
  const { sales_overview: sales } = reports;
  const { metaData } = sales!;
  // `replace` returns the text unchanged if the attribute is not there, so the sample metadata
  // must contain it in exactly this form. With the changed value the report has to ask for its
  // filters before it loads.
  sales!.metaData = metaData.replace("display='N'", "display='Y'");
  onTestFinished(() => void (sales!.metaData = metaData));
  VeltoGlobal.getInstance().deviceType = 'Tablet';
  const screen = (await openScreen('dashboard', 'Dashboard')) as WallToWallPanel;
  onTestFinished(() => screen.close());
  await vi.waitFor(() => expect(screen.element.textContent).toContain('Please choose'));
  // The report says that something must be chosen, but does not open the popup by itself. That
  // happens only after the second call below.
  expect(find('.report-filter')).toBeNull();
  await openScreen('dashboard', 'Dashboard', 1);
  await vi.waitFor(() => expect(find('.report-filter')).toBeTruthy());
});

test('a filter that begins with two values keeps both, and takes others to them', async () => {
  await open('key_accounts');
  await loaded();
  expect(dataRequests()[0]!.get('cust_code')).toBe('C1001,C1002');
  expect(find('.report-title')!.textContent).toContain('Albion Stores, Blue Anchor Deli');
  button('Filter').click();
  // The field itself holds codes; the names stand in the note below it.
  expect(find('.report-filter')!.textContent).toContain('Albion Stores, Blue Anchor Deli');
  button('List of Customers').click();
  await vi.waitFor(() => expect(find('[role=option]')).toBeTruthy());
  // The third option, after the two records that are chosen already. It must be added to them and
  // not replace them.
  [...document.querySelectorAll<HTMLElement>('[role=option]')][2]!.click();
  // Two popups are open, each with a "Done" button. The list was opened last and stands last in
  // the document, hence `findLast`; the next line then presses the one of the filter.
  [...document.querySelectorAll('button')].findLast((one) => one.textContent === 'Done')!.click();
  button('Done').click();
  await vi.waitFor(() => expect(dataRequests().at(-1)!.get('cust_code')).toBe('C1001,C1002,C1003'));
  await loaded();
  expect(find('.report-title')!.textContent).toContain('Albion Stores, Blue Anchor Deli, Cedar & Sons');
});

test('a card offers what can be done with its record', async () => {
  await open('key_accounts');
  await loaded();
  await userEvent.click(tile('Accounts').querySelector('a')!);
  const { searchParams } = new URL((find('.complaincePopupPnl iframe') as HTMLIFrameElement).src);
  const parameters = ['metadataname', 'name', 'cust_code', 'FLAG'].map((name) => searchParams.get(name));
  // The code parameter holds both values of the report's filter, not just the pressed card's own
  // record.
  expect(parameters).toEqual(['visits', 'Albion Stores', 'C1001,C1002', 'N']);
  await userEvent.keyboard('{Escape}');
  expect(button('New order')).toBeFalsy();
  await userEvent.click(tile('Accounts').querySelector('[role=button]')!);
  await vi.waitFor(() => expect(button('New order')).toBeTruthy());
});

test('a report that was left open overnight is about the new day', async () => {
  // The clock must be faked before the report opens, because its constructor starts the interval
  // that checks each minute. `setTimeout` stays real. Months count from 0, so this is 10 March,
  // 18:00.
  vi.useFakeTimers({ now: new Date(2027, 2, 10, 18), toFake: ['Date', 'setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  await open();
  await loaded();
  const before = dataRequests().length;
  vi.advanceTimersByTime(60_000);
  // The check has run once, but the day is still the same, so nothing is asked.
  expect(dataRequests()).toHaveLength(before);
  // Setting the time fires no timers. The next minute has to pass before the report notices the
  // new day.
  vi.setSystemTime(new Date(2027, 2, 11, 8));
  vi.advanceTimersByTime(60_000);
  // The user has set no filters, so the period is worked out anew from the current date.
  await vi.waitFor(() => expect(dataRequests().at(-1)!.get('to_date')).toBe('11/03/2027'));
  await loaded();
  expect(find('.report-title')!.textContent).toContain('To: 11/03/2027');
});

test('without a network the kept figures show with their age, and others say that they are missing', async () => {
  // This source never gets an answer, so nothing is kept for it, and its tile has nothing to show
  // offline.
  suite.try('status500', { match: 'dataSourceName=months' });
  await open();
  await loaded();
  VeltoGlobal.getInstance().offline = true;
  const before = dataRequests().length;
  await open();
  await loaded();
  expect(tile('Sales by region').querySelector('canvas')).toBeTruthy();
  button('Refresh').click();
  await vi.waitFor(() => expect(age()).toContain('No Network Coverage'));
  expect(tile('Sales by month').textContent).toContain('not on this device');
  expect(tile('Sales by region').querySelector('canvas')).toBeTruthy();
  // Rows that have the column of a new filter are filtered on the device.
  button('Filter').click();
  await userEvent.selectOptions(find('.report-filter select')!, 'North');
  button('Done').click();
  await vi.waitFor(() => expect(find('.report-title')!.textContent).toContain('Region: North'));
  // The pattern allows one name and one figure after the colon, so North must be the only region
  // left in the chart.
  await vi.waitFor(() => expect(tile('Sales by region').querySelector('canvas')?.ariaLabel).toMatch(/: North [^ ]+$/));
  expect(tile('Orders by status').textContent).toContain('not on this device');
  await view('Goods');
  await vi.waitFor(() => expect(tile('What sells where')?.textContent).toContain('not on this device'));
  // Neither the refresh, the filter nor the other view has sent a data request while offline.
  expect(dataRequests()).toHaveLength(before);
});

test('without a network the figures of yesterday show, with the dates that they are about', async () => {
  // The sample company's last orders are of today.
  const evening = new Date(new Date().setHours(18, 0, 0, 0));
  // 18:00 plus 14 hours is 08:00 on the next day.
  const morning = addHours(evening, 14);
  const periodUntil = (date: Date) => `To: ${date.toLocaleDateString('en-GB')}`;
  vi.useFakeTimers({ now: evening, toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  await open();
  await loaded();
  const state = VeltoGlobal.getInstance();
  state.offline = true;
  vi.setSystemTime(morning);
  await open();
  await loaded();
  expect(age()).toBe('Refreshed Yesterday');
  // The heading must tell the period of the kept figures, not the one that today's date would
  // give.
  expect(find('.report-title')!.textContent).toContain(periodUntil(evening));
  expect(tile('Sales by region').querySelector('canvas')).toBeTruthy();
  // With a network, the figures are renewed when the user returns to the report.
  state.offline = false;
  // The report was last asked this morning, so the day alone would not renew it. It reloads
  // because it shows stored values and the network is back.
  state.currentScreen!.enter();
  await vi.waitFor(() => expect(age()).toContain('Refreshed Today'));
  expect(find('.report-title')!.textContent).toContain(periodUntil(morning));
});

test('a data model that is on the device answers without a network, also in a report that was never open', async () => {
  reports.customer_list = {
    metaData: '<Root><page_title>Customers</page_title></Root>',
    // A filter without a value does not limit the data model.
    scope: [{ name: 'city', linkName: 'city', description: 'City', column: 'city', type: '1', showOnTitle: '1' }],
    sources: [{ name: 'list', path: 'customer', type: 'datamodel' }],
    components: [
      { id: 'list', title: 'List', kind: 'grid', source: 'list', values: [{ column: 'cust_name', title: 'Name' }] },
    ],
  };
  onTestFinished(() => void delete reports.customer_list);
  // The model and the report's metadata are both fetched while there is a network, so that offline
  // only the report itself is new.
  await getDataModelData('customer');
  const state = VeltoGlobal.getInstance();
  const { readMetadata } = await import('../data/metadata.ts');
  await readMetadata('customer_list');
  state.offline = true;
  await open('customer_list');
  await vi.waitFor(() => expect(tile('List')?.textContent).toContain('Albion Stores'));
  state.offline = false;
  button('Refresh').click();
  await loaded();
  expect(tile('List').textContent).toContain('Albion Stores');
});

test("the day's summary counts a report of the device once, until it is deleted or gets another date", async () => {
  await open('my_day');
  await loaded();
  const values = { strg_code: 'C1', item_descr: 'Tea', quantity: '4', value: '30' };
  const save = (date: Date, mode: 'A' | 'D' = 'A') => {
    const rows: TransactionRow[] = [
      { formNo: 1, domId: 1, dbId: '', values: { event_date: date.toLocaleDateString('en-GB') } },
      { formNo: 4, domId: 1, dbId: '', values: { strg_code: 'C1' } },
      { formNo: 5, domId: 1, dbId: '', values },
    ];
    // The same id is used each time, so a later save replaces the earlier one instead of adding a
    // second report.
    offlineNews.emit('today', { offlineId: 'a1', xml: writeTransaction({ rows }), mode });
  };
  const today = new Date();
  // Gives an empty list while the tile is missing, so that `waitFor` can go on trying.
  const items = () => [...(tile('Ordered today')?.querySelectorAll('td') ?? [])].map(({ textContent }) => textContent);
  for (const takeOut of [() => save(subDays(today, 1)), () => save(today, 'D')]) {
    save(today);
    // Saved twice on purpose: the count must stay 1 and the quantity 4, not 2 and 8.
    save(today);
    await open('my_day');
    await vi.waitFor(() => expect(items()).toEqual(['Tea', '1', '4']));
    await loaded();
    takeOut();
    // `enter` reloads only if something is out of date; here it is the count of changes on the
    // device, which `takeOut` has raised.
    VeltoGlobal.getInstance().currentScreen!.enter();
    await vi.waitFor(() => expect(tile('Ordered today').textContent).not.toContain('Tea'));
  }
});

test('figures of yesterday do not pass for those of today, nor those of a month for the next one', async () => {
  vi.useFakeTimers({ now: new Date(2027, 2, 10, 9), toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  await open('my_day');
  await loaded();
  VeltoGlobal.getInstance().offline = true;
  // A cell may be in the document without being shown, so its visibility is checked as well as its
  // presence.
  const hasFigures = (title: string) => Boolean(tile(title).querySelector('td')?.checkVisibility());
  // On 11 March the figures of the day are out of date but those of the month still hold. On 1
  // April neither may show.
  for (const [now, ofMonth] of [
    [new Date(2027, 2, 11, 9), true],
    [new Date(2027, 3, 1, 9), false],
  ] as const) {
    vi.setSystemTime(now);
    await open('my_day');
    await loaded();
    expect([hasFigures('Today'), hasFigures('This month')]).toEqual([false, ofMonth]);
    expect(find('.report')!.textContent).toContain('No Network Coverage');
  }
});

test("the app's own dashboard says when it could not be loaded, and tries again", async () => {
  suite.try('status500', { match: 'StaticDashboardServlet' });
  const screen = (await openScreen('dashboard', 'Dashboard')) as WallToWallPanel;
  onTestFinished(() => screen.close());
  await vi.waitFor(() => expect(button('Try again')).toBeTruthy());
  // Builds the report from the start, metadata included. The trial was used up by the first
  // attempt.
  button('Try again').click();
  await loaded();
  expect(screen.title).toBe('Sales');
});

test('charts go to the server all together, and a refusal is told', async () => {
  // A real alert would block the page, and the test needs the words.
  const alert = vi.spyOn(window, 'alert').mockImplementation(() => {});
  await open();
  await vi.waitFor(() => expect(button('Export charts')).toBeTruthy());
  // The charts are still being drawn.
  button('Export charts').click();
  // The export waits for the running load before it takes the pictures, hence the long limit.
  await vi.waitFor(() => expect(alert).toHaveBeenCalledWith('The charts have been sent.'), 20_000);
  const [sent] = suite.requests.filter(({ url }) => url.includes('QCBatchExportPDFServlet'));
  const names = new URL(sent!.url, location.href).searchParams.get('imgNameList')!.split(',');
  expect(names).toHaveLength(4);
  // Each name in the list needs its picture in the same request, or the server could not match
  // them.
  for (const name of names) expect(sent!.body).toContain(`filename="${name}.png"`);
  for (const [trial, words] of [
    ['status500', 'has not answered'],
    ['no', 'has not done this'],
  ] as const) {
    suite.try(trial, { match: 'QCBatchExportPDFServlet' });
    button('Export charts').click();
    await vi.waitFor(() => expect(alert.mock.lastCall![0]).toContain(words));
  }
});

test('the tables go out as a spreadsheet with their own titles', async () => {
  // Replaced so that no file is handed to the device; the arguments are what counts.
  const saveForUser = vi.spyOn(DeviceFileUtil, 'saveForUser').mockResolvedValue();
  await open();
  await loaded();
  button('Export to spreadsheet').click();
  await vi.waitFor(() => expect(saveForUser).toHaveBeenCalled());
  const [file, name, type] = saveForUser.mock.lastCall!;
  // The name is the report's title followed by the time in milliseconds, which has 13 digits.
  expect([name, type]).toEqual([expect.stringMatching(/^Sales\d{13}\.xlsx$/), 'MS_EXCEL']);
  // Only a rough lower bound that shows the file is not empty; its contents are not examined here.
  expect(file.size).toBeGreaterThan(2000);
});
