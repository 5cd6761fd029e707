/*
 * Tests the tiles in a browser page, and the functions that build their reports by direct calls.
 * The tests of grids show a tile, press buttons by name and wait until the row headings or the
 * requests are as expected. They share `suite`, made anew before each test, which records
 * requests, makes chosen ones fail and cuts the network. A second tile shown under the same report
 * name plays a later visit, so a test can see what the first one stored.
 */
import { show, startPage } from '../../../core/for-tests.ts';
import { Chart } from 'chart.js';
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { TestSuite } from '../../../../../server/for-tests.ts';
import { exportToWindow } from '../../../../base/index.ts';
import { pageFunctions } from '../../../../reports/component-dashboard/page-glue/index.ts';
import type { TileData } from '../../engine/tile-kind.ts';
import { BarLineChartComponent } from './bar-line-chart.ts';
import { FmChartComponent } from './fm-chart.ts';
import { FmComponent } from './fm-component.ts';
import { initChartReport, initGridReport, getReportFilters } from './reports.ts';
import { SimpleGridComponent } from './simple-grid.ts';

/**
 * The sums are 12 for North (5 + 7) and 2 for South. Tests rely on these figures, on the order of
 * the rows and on North having two customers.
 */
const rows = [
  { REGION: 'North', CUST_NAME: 'Albion Stores', AMOUNT: 5 },
  { REGION: 'North', CUST_NAME: 'Ivy Lane', AMOUNT: 7 },
  { REGION: 'South', CUST_NAME: 'Blue Anchor', AMOUNT: 2 },
];
/**
 * `rest` comes last, so a test can replace the rows too. Without a `type` the tile becomes a flat
 * grid or a bar chart.
 */
const tileOf = (rest: object): TileData => ({ id: 't', kind: 'k', title: 'Sales', data: { data: rows }, ...rest });
const grouped = tileOf({
  type: 'compact',
  slice: { rows: [{ uniqueName: 'REGION' }], measures: [{ uniqueName: 'AMOUNT', caption: 'Sales' }] },
});
/**
 * Has no `link_columns`, so it gives a single filter: REGION must be South.
 */
const east = { column: 'REGION', value: 'South', linkMetadata: 'x' };

let suite: TestSuite;
/** Name of the report. It differs in each test, because layouts outlive a test. */
let reportName = '';
let count = 0;
beforeEach(() => {
  suite = startPage();
  reportName = `sales ${++count}`;
});

/**
 * Reads the row headings from top to bottom, so that order, grouping and filters can be checked
 * with one list.
 */
const names = () => [...document.querySelectorAll('[role=rowheader]')].map((cell) => cell.textContent!.trim());
/**
 * While a dialog is open, the toolbar and the dialog may both have a button "Save"; the last one
 * in the document is the dialog's. The exact match keeps "Expand" apart from "Expand All", and
 * "Turned" from "Delete Turned".
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
const open = (reportData = grouped) => show(FmComponent, { reportData, reportName });

/**
 * Works for a name that is still free. With a taken one the dialog stays open after the first
 * press, and the wait for its end fails. The dialog closes before the layout has reached the
 * server, so a test that needs it there must wait for the request.
 */
async function save(name: string): Promise<void> {
  await press('Save');
  await page.getByLabelText('Name').fill(name);
  await press('Save');
  await expect.poll(() => document.querySelector('dialog')).toBeNull();
}

test('a layout is saved and opened, comes back with the tile, and is forgotten when it is deleted', async () => {
  await open();
  await expect.poll(names).toEqual(['North', 'South', 'Grand Total']);
  await save('By region');
  // A press on the heading turns the order of the regions round; the total stays last.
  await page.getByRole('columnheader', { name: 'Region' }).click();
  await save('Turned');
  // The saved layout stays on screen; a new tile begins with the first layout.
  expect(names()).toEqual(['South', 'North', 'Grand Total']);
  // Saving "Turned" has not made it the layout to begin with; opening it, further down, does.
  await open();
  await expect.poll(names).toEqual(['North', 'South', 'Grand Total']);

  await press('Open');
  await press('Turned');
  await expect.poll(names).toEqual(['South', 'North', 'Grand Total']);
  await open();
  await expect.poll(names).toEqual(['South', 'North', 'Grand Total']);

  await press('Open');
  await press('Delete Turned');
  await press('YES');
  // The question quotes the name as well, so this waits until both the question and the entry in
  // the list have gone. The entry goes when the server has deleted the layout.
  await expect.poll(() => page.getByText('Turned').query()).toBeNull();
  await press('Cancel');
  // The deleted layout was the one opened last. The new tile must fall back to the first layout,
  // "By region".
  await open();
  await expect.poll(names).toEqual(['North', 'South', 'Grand Total']);
});

test('a layout that another device has changed opens as it is there', async () => {
  await open();
  await save('Regions');
  const isSaved = () => suite.requests.some(({ method, url }) => method === 'POST' && url.includes('/Regions'));
  // The tile's own save has to be sent first. Otherwise it could come after the change below and
  // overwrite it.
  await expect.poll(isSaved).toBe(true);
  const servlet = `rest/exploreReport/${encodeURIComponent(reportName)}/Regions`;
  // Rows by customer instead of region, so that "Blue Anchor" among the headings proves that the
  // changed layout was opened.
  const json = { options: { grid: { type: 'compact' } }, rows: [{ uniqueName: 'CUST_NAME' }] };
  await pageFunctions.askSuite({ servlet, method: 'POST', json });
  await open();
  // The first tile's load and the one made by Save come to two, so this waits for a further
  // request before the list is opened.
  await expect.poll(() => suite.requests.filter(({ url }) => url.includes('/layouts')).length).toBeGreaterThan(2);
  await press('Open');
  await press('Regions');
  await expect.poll(names).toContain('Blue Anchor');
});

test('a list of layouts that did not come can be asked for again', async () => {
  // Two failures are needed: one for the load by the tile, one for the load that the dialog starts
  // itself while it has no layouts. "Try again" then succeeds.
  suite.try('status500', { match: 'layouts', times: 2 });
  await open();
  await press('Open');
  await press('Try again');
  await expect.element(page.getByText('No layouts available')).toBeVisible();
  await press('Cancel');
});

test('no layout is replaced before the user was told, also where another device has saved it', async () => {
  await open();
  // Makes sure that the tile has loaded an empty list before "Theirs" is stored, so the tile
  // cannot know of that name yet.
  await press('Open');
  await expect.element(page.getByText('No layouts available')).toBeVisible();
  await press('Cancel');
  const servlet = `rest/exploreReport/${encodeURIComponent(reportName)}/Theirs`;
  await pageFunctions.askSuite({ servlet, method: 'POST', json: {} });
  const saves = () => suite.requests.filter(({ method }) => method === 'POST').length;
  // The request made by the test itself counts as the first POST.
  expect(saves()).toBe(1);
  suite.try('status500', { match: 'layouts' });
  await press('Save');
  await page.getByLabelText('Name').fill('Theirs');
  // The first press meets the failed load and shows the reason. The second loads the list, finds
  // "Theirs" in it and shows the warning. Neither may close the dialog, so the count of POST
  // requests stays at 1 until the third press.
  for (const answer of [/is not saved, because/, 'Replaces the layout of this name.']) {
    await press('Save');
    await expect.element(page.getByText(answer)).toBeVisible();
  }
  expect(saves()).toBe(1);
  await press('Save');
  await expect.poll(saves).toBe(2);
});

test('a drill-down narrows the tile’s own report and a layout alike', async () => {
  await open();
  await save('All');
  // The layout "All" was saved from a tile without a drill-down, so the restriction to South has
  // to come from `filterInfo`.
  const opened = { ...grouped, filterInfo: east };
  await open(opened);
  await expect.poll(names).toEqual(['South', 'Grand Total']);
  await press('Open');
  await press('All');
  await expect.poll(names).toEqual(['South', 'Grand Total']);
});

test('a report does not wait for layouts, and one that the server refuses is not called saved', async () => {
  // Without `times` the fault meets one request. The tile's load gets no answer, but later loads
  // do, which the dialog needs before it can close with the name.
  suite.try('never', { match: 'layouts' });
  await open();
  await expect.poll(names).toContain('North');
  suite.try('status500', { match: '/Mine' });
  await press('Save');
  await page.getByLabelText('Name').fill('Mine');
  await press('Save');
  await expect.poll(() => vi.mocked(window.alert).mock.calls).toEqual([[expect.stringMatching(/is not saved.*500/)]]);
  // The rows come in through the input, so the tile can draw them without a network.
  suite.network = false;
  await open();
  await expect.poll(names).toContain('North');
});

/**
 * Tabs are hidden by an inline `display: none` and stay in the document, so finding the element is
 * not enough.
 */
const shownTabs = () =>
  [...document.querySelectorAll<HTMLElement>('[id^=fm-tab-]')]
    .filter(({ id, style }) => /expand|collapse/.test(id) && style.display !== 'none')
    .map(({ textContent }) => textContent!.trim());

test('groups open and close by the toolbar, which has no such tabs for plain tables and charts', async () => {
  // Two row fields are needed: with REGION alone there would be nothing to open below a region.
  await open({
    ...grouped,
    slice: { ...grouped.slice, rows: [{ uniqueName: 'REGION' }, { uniqueName: 'CUST_NAME' }] },
  });
  await expect.poll(shownTabs).toEqual(['Expand All', 'Expand']);
  await press('Expand');
  // No cell is selected yet, so "Expand" changes nothing: North, South and the total remain.
  expect(names()).toHaveLength(3);
  await page.getByRole('gridcell').first().click();
  await press('Expand');
  // One selected cell is enough to open the whole field, South as well as North.
  await expect.poll(names).toEqual(['North', 'Albion Stores', 'Ivy Lane', 'South', 'Blue Anchor', 'Grand Total']);
  await expect.poll(shownTabs).toEqual(['Expand All', 'Collapse']);
  await press('Chart');
  await page.getByRole('menuitem', { name: 'Pie' }).click();
  await expect.poll(shownTabs).toEqual([]);
  await press('Chart');
  await page.getByRole('menuitem', { name: 'Table' }).click();
  // The groups are still open after the detour through the chart, hence "Collapse" and not
  // "Expand".
  await expect.poll(shownTabs).toEqual(['Expand All', 'Collapse']);
  await open(tileOf({}));
  // A flat table shows each row by itself, so North comes twice, and there is no total because the
  // tile has no slice.
  await expect.poll(names).toEqual(['North', 'North', 'South']);
  // An empty list of tabs would satisfy a poll at once. The pause gives tabs that appear late the
  // time to show up.
  await new Promise((resolve) => setTimeout(resolve, 1000));
  expect(shownTabs()).toEqual([]);
});

test('a report is arranged anew: fields move, members are filtered, sums become averages', async () => {
  await open();
  await press('Fields');
  await page.getByLabelText('Place of Region').selectOptions('Columns');
  await page.getByLabelText('Place of Cust name').selectOptions('Rows');
  await page.getByLabelText('Calculation of Sales').selectOptions('Average');
  await press('Sort and filter Cust name');
  await page.getByRole('searchbox').fill('ivy');
  // The members start out ticked, so this click takes Ivy Lane out.
  await page.getByRole('checkbox', { name: 'Ivy Lane' }).click();
  await press('Done');
  await press('Done');
  await expect.poll(names).toEqual(['Albion Stores', 'Blue Anchor', 'Grand Total']);
  await expect.element(page.getByText('Filtered by Cust name')).toBeInTheDocument();
  const heads = [...document.querySelectorAll('[role=columnheader]')].map((cell) => cell.textContent!.trim());
  expect(heads).toEqual([expect.stringContaining('Average of Sales'), 'North', 'South', 'Grand Total']);
  // The filter is opened and left unchanged.
  await press('Fields');
  await press('Sort and filter Cust name, filtered');
  await press('Done');
  await press('Done');
  expect(names()).toEqual(['Albion Stores', 'Blue Anchor', 'Grand Total']);
  // A field that is taken out keeps its name.
  await press('Fields');
  await page.getByLabelText('Place of Average of Sales').selectOptions('Not shown');
  await press('Done');
  await press('Fields');
  // The caption "Sales" must survive without the prefix "Average of". A label made from the column
  // name would read "Amount" instead. "Not shown" has the value "filters".
  await expect.element(page.getByLabelText('Place of Sales')).toHaveValue('filters');
  await press('Close');
});

/**
 * CUST_NAME is linked and REGION is not, so one grid offers both kinds of cell. The title holds
 * characters that the name of an exported file has to lose.
 */
const linked = tileOf({
  title: 'Sales (A/B), 2026',
  slice: { rows: [{ uniqueName: 'CUST_NAME' }], measures: [{ uniqueName: 'AMOUNT' }] },
  columnsList: [{ uniqueName: 'REGION' }],
  column_group: [{ id: 'CUST_NAME', link_metadata: 'bought', link_columns: 'REGION' }],
});

test('a link opens its tile once for two taps, and any cell marks its row', async () => {
  const [onDrillDown, onRowSelect] = [vi.fn(), vi.fn()];
  await show(SimpleGridComponent, { dashboardData: linked, onDrillDown, onRowSelect });
  const marked = () => [...document.querySelectorAll('.highlight-cell')].map((cell) => cell.textContent!.trim());
  await page.getByRole('gridcell', { name: 'South' }).click();
  expect(marked()).toEqual(['Blue Anchor', 'South', '2']);
  // The listener gets the row with its column names as they came, while `rowData` of a drill-down
  // has them in small letters.
  expect(onRowSelect).toHaveBeenLastCalledWith(rows[2]);
  await page.getByText('Ivy Lane').dblClick();
  await expect.poll(() => onDrillDown.mock.calls.length).toBe(1);
  // The poll ends with the first call. The pause lets a second one, caused by the second tap,
  // arrive and fail the test.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(onDrillDown).toHaveBeenCalledExactlyOnceWith({
    column: 'CUST_NAME',
    value: 'Ivy Lane',
    linkMetadata: 'bought',
    link_columns: 'REGION',
    rowData: { region: 'North', cust_name: 'Ivy Lane', amount: 7 },
  });
  expect(document.querySelector('dialog')).toBeNull();
});

test('a spreadsheet is named by its report, without characters that file names cannot have', async () => {
  const exportToFile = vi.fn();
  exportToWindow({ exportToFile });
  await show(SimpleGridComponent, { dashboardData: linked });
  await press('Export To excel');
  await expect.poll(() => exportToFile.mock.calls.length).toBe(1);
  // The brackets, the slash and the comma are dropped; the spaces stay.
  expect(exportToFile.mock.calls[0]![0]).toMatchObject({ filename: 'Sales AB 2026.xlsx' });
});

test('a bar opens its tile only where the axis is linked', async () => {
  const onDrillDown = vi.fn();
  // Here `columns` is a single object, while the next test passes an array; both forms have to
  // work.
  const axes = (link_metadata?: string) => [
    { id: 'x-axis', columns: { id: 'REGION', value: 'Region' }, link_metadata, link_columns: 'CUST_NAME' },
    { id: 'y-axis', columns: { id: 'AMOUNT', value: 'Sales', aggrFunction: 'sum' } },
  ];
  const drawn = async (rest: object) => {
    const element = await show(FmChartComponent, { dashboardData: tileOf(rest), onDrillDown });
    await expect.poll(() => element.querySelector('canvas')?.ariaLabel).toBe('Sales: North 12, South 2');
    return element;
  };
  const plain = await drawn({ column_group: axes(), type: 'pie' });
  expect([plain.querySelector('.fm-piechart') !== null, plain.querySelector('canvas button')]).toEqual([true, null]);
  const element = await drawn({ column_group: axes('customers') });
  expect(element.querySelector('.fm-piechart')).toBeNull();
  // Content inside a canvas is not drawn, so a pointer cannot reach the button and its `click` is
  // called directly.
  element.querySelector<HTMLElement>('canvas button')!.click();
  // North stands for two rows, and the event carries no `rowData`. For such an event
  // getReportFilters leaves `link_columns` aside and filters by the region alone.
  const event = { column: 'REGION', value: 'North', linkMetadata: 'customers', link_columns: 'CUST_NAME' };
  expect(onDrillDown).toHaveBeenCalledExactlyOnceWith(event);
});

test('bars and lines have their zeros at one height, also with negative figures', async () => {
  // On scales of their own the zeros would differ: for 900 and -300 it lies a quarter of the way
  // up, for -3 and -1 at the top.
  const data = [
    { REGION: 'North', AMOUNT: 900, RETURNS: -3 },
    { REGION: 'South', AMOUNT: -300, RETURNS: -1 },
  ];
  const columns = ['AMOUNT', 'RETURNS'].map((id) => ({ id, value: id, aggrFunction: 'sum' }));
  const column_group = [
    { id: 'x-axis', columns: { id: 'REGION', value: 'Region' } },
    { id: 'y-axis', columns },
  ];
  const element = await show(BarLineChartComponent, { reportData: tileOf({ data: { data }, column_group }) });
  await expect.poll(() => element.querySelector('canvas')).not.toBeNull();
  const { y, y1 } = Chart.getChart(element.querySelector('canvas')!)!.scales;
  expect(y1!.getPixelForValue(0)).toBeCloseTo(y!.getPixelForValue(0), 0);
  // The zeros may not be lined up by cutting off figures, so the scales must still reach the
  // extremes.
  expect([y!.max >= 900, y!.min <= -300, y1!.min <= -3]).toEqual([true, true, true]);
});

test('filters of a drill-down: the tapped column, and each link column in both letter cases', () => {
  // The row has "cust" where the link says "CUST", and the value is found all the same. One tapped
  // column and two names in two spellings make five filters.
  const event = { ...east, link_columns: 'CITY,CUST', rowData: { CITY: 'Leeds', cust: 'C1' } };
  expect(getReportFilters(event).map(({ uniqueName, filter }) => [uniqueName, ...filter.members])).toEqual([
    ['REGION', 'South'],
    ['CITY', 'Leeds'],
    ['city', 'Leeds'],
    ['CUST', 'C1'],
    ['cust', 'C1'],
  ]);
});

test('reports as tiles ask for them', () => {
  const file = initGridReport(tileOf({ filename: 'a.csv' }));
  // The tile also has rows, but a file name takes precedence over them.
  expect(file.dataSource).toEqual({ filename: 'a.csv' });
  expect(file.options).toMatchObject({ grid: { type: 'flat' }, showGrandTotals: 'of', showTotals: 'of' });
  const axis = (sortOrder?: string) =>
    initChartReport(tileOf({ column_group: [{ id: 'x-axis', columns: { id: 'A', value: 'a', sortOrder } }] })).slice!
      .rows![0]!.sortOrder;
  // A column without an order gives an empty string, not an empty list.
  expect([axis(), axis('b,c')]).toEqual(['', ['b', 'c']]);
});
