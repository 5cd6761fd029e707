/*
 * Runs whole dashboards in a browser against a test server, and checks what a user would see and
 * which requests went out. Before a test, the suite starts anew with an empty local storage;
 * `open` then draws a dashboard and returns its state, which tests change through `filterBy` or
 * the service. Drawing and loading take time, so most checks poll the document until it fits. The
 * later tests swap the metadata for tiles of a small test kind, which records the host of a tile
 * in `drawnTiles`, so that tests can call it directly.
 */
import '@angular/compiler';
import { subMonths } from 'date-fns';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { startSuite, type TestSuite } from '../../../server/for-tests.ts';
import { exportToWindow, formatDate } from '../../base/index.ts';
import { pageGlue } from '../../bridges/bundle/index.ts';
import { loadComponentDashboard, startBundle } from '../../bridges/bundle/loader.ts';
import { accountActivitySource, type ComponentDashboard, type LinkRequest } from '../../contract/index.ts';
import { pageFunctions } from '../../reports/component-dashboard/page-glue/index.ts';
import { plugins, tileKinds } from '../contributions.ts';
import { DashboardService } from './engine/dashboard-service.ts';
import { DashboardLinks } from './engine/links.ts';
import type { OpenDashboard } from './engine/open-dashboard.ts';
import { rowsOf } from './engine/rows.ts';
import type { TileData, TileHost } from './engine/tile-kind.ts';
import { TestTileComponent } from './tile-for-tests.ts';

const invokeDashboardLink = vi.fn<(request: LinkRequest) => void>();
// The mock stands last in the spread and so replaces the page's own `invokeDashboardLink`. The
// other page functions go to the window as they are.
pageGlue.load = async () => exportToWindow({ ...pageFunctions, invokeDashboardLink });

let suite: TestSuite;
let service: DashboardService;
// The user is signed in and the storage emptied before the bundle starts, so that no copy from an
// earlier test can answer in place of the server.
beforeEach(async () => {
  suite = startSuite();
  suite.signIn('MAYA');
  localStorage.clear();
  localStorage.setItem('userName', 'MAYA');
  invokeDashboardLink.mockReset();
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const { componentPluginHost } = await startBundle();
  // This must be the application's own instance. A service made apart from it would hold other
  // dashboards than those on the page.
  service = (componentPluginHost.pluginMI as import('@angular/core').ApplicationRef).injector.get(DashboardService);
});
afterEach(() => suite.stop());

/**
 * Ends what an earlier call left under this name, gives the page an empty element for the
 * dashboard and loads it there. The element's id is the name, which is also the target that
 * `service.open` assumes when it gets none. Called after loading, that method finds the dashboard
 * on the page instead of creating one.
 */
async function open(name = 'sales_pulse'): Promise<OpenDashboard> {
  (await startBundle()).componentDashboardHost.destroyDashboard('dashboard', name);
  // Menus and dialogs have a place of their own, which is made once.
  const places = document.querySelectorAll('.cdk-overlay-container');
  document.body.replaceChildren(Object.assign(document.createElement('div'), { id: name }), ...places);
  await loadComponentDashboard(name);
  return service.open(name);
}
const tile = (title: string) =>
  [...document.querySelectorAll('dashboard-component')].find((one) => one.querySelector('h2')?.textContent === title);
/**
 * Gives an empty text while the tile is absent, so that a poll goes on instead of failing. Runs of
 * white space become one space, which lets patterns ignore the layout.
 */
const textOf = (title: string) => tile(title)?.textContent?.replace(/\s+/g, ' ') ?? '';
/**
 * Puts a changed copy in place of the filter, since a signal tells its readers only of a new
 * value. A column that no filter has changes nothing.
 */
const filterBy = (dashboard: OpenDashboard, col_name: string, changedValue: string) =>
  dashboard.filters.update((all) => all.map((one) => (one.col_name === col_name ? { ...one, changedValue } : one)));

test('tiles follow the filters, and a late answer of an earlier one does not count', async () => {
  const dashboard = await open();
  await expect.poll(() => textOf('Orders')).toContain('SO-');
  suite.try('delay', { match: 'region=North', times: 3, milliseconds: 400 });
  filterBy(dashboard, 'region', 'North');
  // Both requests for North must be out before the filter changes again. Otherwise there would be
  // no late answer to ignore.
  await expect.poll(() => suite.requests.filter(({ url }) => url.includes('region=North')).length).toBe(2);
  expect(textOf('Orders')).not.toContain('SO-');
  filterBy(dashboard, 'region', 'South');
  await expect.poll(() => textOf('Orders')).toContain('South');
  // The answers for North are held back for 400 ms. After another 500 ms they have come, and would
  // have replaced South if they counted.
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(textOf('Orders')).not.toContain('North');
});

test('what is entered as a date and is none is not applied', async () => {
  await open('stock_ledger');
  await page.getByRole('button', { name: 'Filter' }).click();
  const date = page.getByRole('textbox', { name: 'Date' });
  const requestedAddresses = () => suite.requests.filter(({ url }) => url.includes('StockMoves')).map(({ url }) => url);
  await expect.poll(() => requestedAddresses().length).toBe(1);
  // January has no day 32, so the first text must send nothing. The second is a date in a short
  // form, which is sent as 02/01/2027.
  for (const text of ['32/01/2027', '2/1/2027']) {
    await date.fill(text);
    await page.getByRole('button', { name: 'Apply' }).click();
  }
  await expect.poll(() => requestedAddresses().length).toBe(2);
  // The address at index 1 is the first one after opening. It has the second date, which shows
  // that the first text caused no request.
  expect(requestedAddresses()[1]).toContain('move_date=02%2F01%2F2027');
});

// Each pair holds a way in which the server fails and words that the tile must then show.
test.each([
  ['status500', 'status 500'],
  ['page', 'A web page came'],
  ['half', 'cannot be read'],
  ['no', 'refused'],
  ['errors', 'The server refused this.'],
] as const)('one source that fails (%s) says so in its place', async (kind, words) => {
  suite.try(kind, { match: 'CustomerSalesServlet' });
  await open();
  await expect.poll(() => textOf('Best customers')).toContain(words);
  await expect.poll(() => textOf('Orders')).toContain('SO-');
  // Only this tile is asked to try again. A word character after the colon in the canvas's label
  // shows that the chart has data, not just its title.
  tile('Best customers')!.querySelector<HTMLButtonElement>('[role=alert] button')!.click();
  await expect.poll(() => tile('Best customers')!.querySelector('canvas')?.ariaLabel).toMatch(/^Best customers: \w/);
});

test('a tile that cannot show what came leaves the others alone, and shows what comes next', async () => {
  // The function is taken from `pageFunctions`, because the spy replaces only the window's
  // property. The mock can therefore pass other questions on without calling itself.
  const { askSuite } = pageFunctions;
  const ask = vi.spyOn(window as unknown as typeof pageFunctions, 'askSuite');
  // The answer is valid JSON with a list of rows, but its one row is null. It therefore passes the
  // reading and fails in the drawing, which has a message of its own.
  ask.mockImplementation(async (question) =>
    question.servlet === 'CustomerSalesServlet' ? '{"data": [null]}' : askSuite(question),
  );
  const dashboard = await open();
  await expect.poll(() => textOf('Best customers')).toContain('cannot be shown');
  await expect.poll(() => textOf('Orders')).toContain('SO-');
  ask.mockImplementation(askSuite);
  // A new value makes the tiles ask again. The mock has to be back to normal by then, or the same
  // broken answer would return.
  dashboard.refreshedAt.set(1);
  await expect.poll(() => tile('Best customers')!.querySelector('canvas')?.ariaLabel).toMatch(/^Best customers: \w/);
});

test('what was seen is there without a network, and a full device shows it with one', async () => {
  await open();
  await expect.poll(() => textOf('Orders')).toContain('SO-');
  // The first opening has left copies of the metadata and of the unfiltered rows. From here on
  // requests fail, so the second opening has to live on these.
  suite.network = false;
  const dashboard = await open();
  await expect.poll(() => textOf('Orders')).toMatch(/what you last saw.*SO-/s);
  expect(textOf('Orders')).toContain('West');
  // Nobody has asked for South before, so there is no copy under that filter. `findCopy` takes the
  // unfiltered copy and chooses the rows for South itself.
  filterBy(dashboard, 'region', 'South');
  await expect.poll(() => textOf('Orders')).not.toContain('West');
  await expect.poll(() => textOf('Orders')).toMatch(/what you last saw.*SO-.*South/s);
  // The server may know orders that the device does not have.
  filterBy(dashboard, 'region', 'Abroad');
  await expect.poll(() => textOf('Orders')).toContain('Try again');
  expect(textOf('Orders')).not.toContain('No Data');

  suite.network = true;
  // With the old copies gone and each write failing, the rows can come only from the server. An
  // answer that cannot be stored must still be shown, and not be called a copy.
  localStorage.removeItem('componentCopies');
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  await open();
  await expect.poll(() => textOf('Orders')).toContain('SO-');
  expect(textOf('Orders')).not.toContain('last saw');
});

test('a dashboard that was opened without a network shows as soon as there is one', async () => {
  suite.network = false;
  await open();
  await expect.element(page.getByRole('alert')).toBeInTheDocument();
  suite.network = true;
  // `suite.network` changes only how the test server behaves. The browser never was offline and
  // sends no event of its own, so the test does.
  window.dispatchEvent(new Event('online'));
  await expect.poll(() => textOf('Orders')).toContain('SO-');
});

test('a link in a row hands the record to the app', async () => {
  await open();
  await expect.poll(() => textOf('Orders')).toContain('SO-');
  const order = page.getByRole('button', { name: /^SO-/ }).first();
  const number = order.element().textContent!.trim();
  await order.click();
  // The key is the order's number with a colon after it: a button that reads SO-1001 gives
  // "SO-1001:". The whole record goes along as pairs of column and value, joined by commas.
  expect(invokeDashboardLink).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ pkFieldValue: `${number}:`, objName: 'sales_order', isAnyRowSelected: true }),
  );
  expect(invokeDashboardLink.mock.calls[0]![0].feedData).toMatch(/^ORDER_NO:SO-\d+,ORDER_DATE:[\d/]+,CUST_CODE:C1/);
});

test('what a menu of links has opened gives the focus back to its button', async () => {
  await open();
  const links = page.getByRole('button', { name: 'Links' }).first();
  await links.click();
  await page.getByRole('menuitem', { name: 'Visits' }).click();
  await page.getByRole('button', { name: 'Close' }).click();
  // The menu item that opened the overlay is gone with its menu, so the focus has to return to the
  // button that stayed.
  await expect.element(links).toHaveFocus();
});

const appOf = async () => (await startBundle()).componentPluginHost.pluginMI as import('@angular/core').ApplicationRef;
const overlays = () => document.querySelectorAll('.qv-overlay').length;

test('a dashboard over itself closes alone, and its filters still count', async () => {
  const dashboard = await open();
  await expect.poll(() => textOf('Orders')).toContain('SO-');
  const { injector } = await appOf();
  const link = { LinkType: 'A', LinkForm: 'DASHBOARD', LinkTitle: 'Again', TargetObject: 'sales_pulse' };
  const openAgain = () => injector.get(DashboardLinks).invokeComponentLink(link, null, null);
  const close = () => page.getByRole('button', { name: 'Close' }).last().click();
  // The overlay may close while the dashboard's code is loading.
  const later = (time: number) => new Promise((resolve) => setTimeout(resolve, time));
  const { dashboard: load } = plugins;
  // Only the next load is slowed, by 500 ms. The overlay is closed in that time, and the wait of
  // 600 ms lets the load finish after the closing.
  vi.spyOn(plugins, 'dashboard').mockImplementationOnce(() => later(500).then(load!));
  openAgain();
  await close();
  await later(600);
  expect(service.open('sales_pulse')).toBe(dashboard);
  // The dashboard on the page has one table and each overlay adds another: 1 + 1 = 2, then 3.
  // Closing them leads back to 2 and 1.
  for (const count of [2, 3]) {
    openAgain();
    await expect.poll(() => document.querySelectorAll('qv-table').length).toBe(count);
  }
  for (const count of [2, 1]) {
    await close();
    await expect.poll(() => document.querySelectorAll('qv-table').length).toBe(count);
  }
  expect(overlays()).toBe(0);
  expect(textOf('Orders')).toContain('SO-');
  // `service.open` would create a new object if the entry were gone. Getting the same one shows
  // that closing the overlays did not remove the dashboard beneath.
  expect(service.open('sales_pulse')).toBe(dashboard);
});

test('a component that shows the data of a tile waits for them', async () => {
  suite.try('status500', { match: accountActivitySource });
  await open('sales_team');
  await expect.poll(() => textOf('Opened objects')).toContain('Try again');
  await page.getByRole('button', { name: 'Links' }).click();
  await page.getByRole('menuitem', { name: 'Account Activity' }).click();
  const overlay = page.getByRole('dialog');
  // The button is sought in the dialog, because the tile below shows one with the same name after
  // the same failure.
  await overlay.getByRole('button', { name: 'Try again' }).click();
  await expect.element(overlay.getByRole('button', { name: /^Sessions of/ }).first()).toBeVisible();
  await page.getByRole('button', { name: 'Close' }).click();
});

test('a dashboard that is opened for a row shows what belongs to it, and keeps its filters to itself', async () => {
  const dashboard = await open('field_visits');
  await expect.poll(() => textOf('Visits')).toContain('Albion Stores');
  const { injector } = await appOf();
  const link = { LinkType: 'A', LinkForm: 'DASHBOARD', LinkTitle: 'Visits', TargetObject: 'field_visits' };
  injector.get(DashboardLinks).invokeComponentLink(link, { CUST_CODE: 'C1001', REGION: 'North' }, null);
  // A set, because a customer may have several visits: ten rows of one customer still give one
  // name. Another customer's row would add a second name and fail the check.
  const customers = () =>
    new Set(
      [...document.querySelectorAll('.qv-overlay td.mat-column-CUST_NAME')].map((cell) => cell.textContent!.trim()),
    );
  await expect.poll(customers).toEqual(new Set(['Albion Stores']));
  // The dashboard below has the same name. None of its filters may have taken a value from the row
  // that the overlay was opened for.
  expect(dashboard.filters().some(({ changedValue }) => changedValue)).toBe(false);
  await page.getByRole('button', { name: 'Close' }).click();
});

/** Every tile that the test kind has drawn, with its host. */
const drawnTiles: { tile: TileData; host: TileHost }[] = [];
// Adds a kind of tile for the tests of this file. `inputs` notes each call, so the length of
// `drawnTiles` also tells how often inputs were computed. The text lists the rows, such as
// "SO-1001 East,SO-1002 North".
tileKinds['test-tile'] = {
  load: async () => TestTileComponent,
  inputs: (tile, host) => {
    drawnTiles.push({ tile, host });
    return {
      text: rowsOf(tile.data)
        .map((row) => `${String(row.ORDER_NO)} ${String(row.REGION)}`)
        .join(),
    };
  },
};
/**
 * The host of the tile whose inputs were computed last, which after a drill-down is the opened
 * tile. The list is not emptied between tests, so a tile of the current test must have been drawn
 * before this is called.
 */
const lastHost = () => drawnTiles.at(-1)!.host;

/**
 * Opens the dashboard with its metadata rewritten on the way from the server: one view with the
 * tile Top, and two tiles to open from it. Other answers pass unchanged, so the rows are those of
 * the test server. It returns once Top has rows, and `lastHost` then belongs to Top.
 */
async function openWithDrillDowns(): Promise<OpenDashboard> {
  const { askSuite } = pageFunctions;
  vi.spyOn(window as unknown as typeof pageFunctions, 'askSuite').mockImplementation(async (question) => {
    const text = await askSuite(question);
    if (!question.servlet.endsWith('sales_pulse')) return text;
    const metadata = JSON.parse(text) as ComponentDashboard;
    const tile = (title: string) => ({ id: title, kind: 'test-tile', title, data_source: 'SalesOrdersServlet' });
    metadata.drill_downs = { orders: tile('Deeper'), _composite1: { ...tile('Composite'), filters: { filter: [] } } };
    return JSON.stringify({ ...metadata, views: [{ name: 'A', tiles: [tile('Top')] }] });
  });
  const dashboard = await open();
  await expect.poll(() => textOf('Top')).toContain('SO-');
  return dashboard;
}

test('a tile that was opened from a row follows the filters, until they exclude the row', async () => {
  const dashboard = await openWithDrillDowns();
  // Tiles beneath an opened one stay in the document but are hidden, so this reads the one on top.
  const shown = () => document.querySelector('qv-tile-body:not([hidden])')!.textContent!.replace(/\s+/g, ' ');
  const drillDown = (REGION: string) =>
    lastHost().openDrillDown({ column: 'REGION', value: REGION, linkMetadata: 'orders', rowData: { REGION } });
  filterBy(dashboard, 'region', 'East,North');
  await expect.poll(shown).toMatch(/Top.*East/);
  drillDown('East');
  await expect.poll(shown).toMatch(/^ ?Deeper.*SO-\d+ East/);
  expect(shown()).not.toContain('North');
  const before = shown();
  // The dashboard opens with the last month.
  filterBy(dashboard, 'month', formatDate(subMonths(new Date(), 2), 'MM/yyyy'));
  // The poll gets false until the text differs from the earlier one, and false matches no pattern.
  // Old rows can't pass for the new month's.
  await expect.poll(() => shown() !== before && shown()).toMatch(/Deeper.*SO-/);
  // The tile was opened for a row of East. A filter for North alone excludes that row, so the tile
  // closes and Top is back.
  filterBy(dashboard, 'region', 'North');
  await expect.poll(shown).toMatch(/^ ?Top.*North/);

  // Back leads through the tiles, the latest first.
  drillDown('North');
  await expect.poll(shown).toMatch(/Deeper.*SO-/);
  // The region filter is still North, yet rows of West are expected: this tile has a filter list
  // of its own, which is empty, and takes the region from the row.
  lastHost().openCompositeDrillDown({
    isDrillDownFromComposite: true,
    filtercolumn: 'REGION',
    compositeId: '_composite1',
    rowData: { REGION: 'West' },
  });
  await expect.poll(shown).toMatch(/Composite.*SO-\d+ West/);
  expect(shown()).not.toMatch(/North|East/);
  // Two tiles lie over Top, so two calls close one each and return true. The third finds nothing
  // to close and returns false.
  expect([dashboard.goBack(), dashboard.goBack(), dashboard.goBack()]).toEqual([true, true, false]);
  await expect.poll(shown).toContain('Top');
});

test('two quick taps open one tile, and Back leads to where the page was', async () => {
  const dashboard = await openWithDrillDowns();
  const page = document.querySelector<HTMLElement>('.viewContainer-panel')!;
  // A box of 300 px around more than 2000 px of content can scroll as far as 1500. Without the
  // extra height the browser would cut the position to a smaller one.
  page.style.cssText = 'height: 300px; overflow: auto';
  document.querySelector<HTMLElement>('qv-tile-body')!.style.paddingTop = '2000px';
  page.scrollTop = 1500;
  // The second call comes before the first has been drawn, as with a double tap.
  for (const REGION of ['East', 'East'])
    lastHost().openDrillDown({
      ...{ column: 'REGION', value: REGION, linkMetadata: 'orders' },
      ...{ link_columns: 'CITY,AMOUNT', rowData: { REGION, city: 'Norwick', AMOUNT: 7 } },
    });
  await expect.poll(() => document.querySelectorAll('.qv-tile-opened').length).toBe(1);
  // The name takes the clicked value and then the text from `link_columns`. `CITY` finds `city` in
  // spite of its case, and the amount of 7 is left out.
  expect(document.querySelector('.qv-tile-opened .qv-tile-name')!.textContent).toMatch(/East, Norwick\s*$/);
  expect(page.scrollTop).toBeLessThan(1000);
  dashboard.goBack();
  await expect.poll(() => page.scrollTop).toBe(1500);
  expect(document.querySelector('.qv-tile-opened')).toBeNull();
});

test('a dashboard closes completely while a tile lies over another one', async () => {
  const dashboard = await openWithDrillDowns();
  lastHost().openDrillDown({ column: 'REGION', value: 'East', linkMetadata: 'orders' });
  await expect.poll(() => document.querySelectorAll('.qv-tile-opened').length).toBe(1);
  (await startBundle()).componentDashboardHost.destroyDashboard('dashboard', 'sales_pulse');
  expect(document.querySelector('dashboard-component')).toBeNull();
  // Its parts end after the next paint.
  await expect.poll(() => dashboard.backActions.size).toBe(0);
});

test('progress of jobs is asked for once at a time, and the tile does not fade meanwhile', async ({
  onTestFinished,
}) => {
  // Only intervals are faked. The server's delay and `expect.poll` need timeouts that really pass.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  await open('upload_jobs');
  await expect.poll(() => textOf('Uploads')).toContain('Uploading');
  const count = () => suite.requests.filter(({ url }) => url.includes('UploadJobsServlet')).length;
  const before = count();
  suite.try('delay', { match: 'UploadJobsServlet', times: 2, milliseconds: 300 });
  vi.advanceTimersByTime(5000);
  await expect.poll(count).toBe(before + 1);
  // The first question is still unanswered when its next turn comes. That turn must be skipped, so
  // the count stays at `before + 1`, and no tile is marked as waiting.
  vi.advanceTimersByTime(5000);
  expect([count(), document.querySelector('.qv-tile-waits')]).toEqual([before + 1, null]);
  // Each attempt moves the clock on, because a turn that falls in the wait for the answer is lost.
  // The first turn after the answer sends the second question.
  await expect.poll(() => (vi.advanceTimersByTime(5000), count())).toBe(before + 2);
});

test('a reload that fails leaves the tile as it was, and inputs are computed once for each change', async () => {
  await openWithDrillDowns();
  const count = drawnTiles.length;
  const element = document.querySelector('test-tile');
  lastHost().setTotal('12 orders');
  await expect.poll(() => textOf('Top')).toContain('12 orders');
  suite.try('status500', { match: 'SalesOrdersServlet' });
  lastHost().reload();
  await expect.poll(() => textOf('Top')).toContain('status 500');
  // The same element and the same count show that neither the new total nor the failed reload drew
  // the tile again or computed its inputs.
  expect([document.querySelector('test-tile'), drawnTiles.length]).toEqual([element, count]);
  expect(textOf('Top')).toContain('SO-');
  lastHost().reload();
  await expect.poll(() => textOf('Top')).not.toContain('status 500');
  // The reload that succeeds computes the inputs exactly once more, and hands them to the element
  // that was already there.
  expect([document.querySelector('test-tile'), drawnTiles.length]).toEqual([element, count + 1]);
});
