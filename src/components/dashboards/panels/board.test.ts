/*
 * Runs dashboard panels in a browser and checks what they draw, which links they emit and what
 * they send. A suite is started before each test and stopped after it, and the bundle is loaded
 * only once the user is signed in. Most checks go through `open`, which shows one panel with its
 * rows in a signal and collects its events; one test instead loads a whole dashboard to follow
 * opened tiles and Back. Plain alerts land in a shared array, so that messages to the user can be
 * compared like other results.
 */
import '@angular/compiler';
import { signal, type ApplicationRef } from '@angular/core';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page as browser } from 'vitest/browser';
import { startSuite, type TestSuite } from '../../../../server/for-tests.ts';
import { exportToWindow, replacePlainAlert } from '../../../base/index.ts';
import { pageGlue } from '../../../bridges/bundle/index.ts';
import { loadComponentDashboard, startBundle } from '../../../bridges/bundle/loader.ts';
import type { DashboardRow, PanelDefinition, SourceAnswer } from '../../../contract/index.ts';
import { pageFunctions } from '../../../reports/component-dashboard/page-glue/index.ts';
import { show } from '../../core/for-tests.ts';
import { page } from '../../core/page.ts';
import { DashboardService } from '../engine/dashboard-service.ts';
import { DashboardCompositeComponent } from './composite.ts';
import { ExcelExportService } from './tables/excel-export.ts';

const openList = vi.fn(async () => true);
const exportToFile = vi.fn<typeof page.exportToFile>(async () => true);
// The two mocks come after the spread, so they replace the functions of the same names while the
// other page functions stay real. This must be set before `beforeEach` calls `load`.
pageGlue.load = async () => exportToWindow({ ...pageFunctions, openList, exportToFile });

let suite: TestSuite;
const alerts: string[] = [];
beforeEach(async () => {
  suite = startSuite();
  suite.signIn('MAYA');
  localStorage.clear();
  localStorage.setItem('userName', 'MAYA');
  // Emptied in place, because the alert callback and the tests share this one array.
  alerts.length = 0;
  replacePlainAlert((message) => alerts.push(message));
  vi.spyOn(console, 'log').mockImplementation(() => {});
  await startBundle();
  await pageGlue.load();
});
afterEach(() => suite.stop());

/**
 * Ann meets her condition (5 > 4) and Ben does not (3 > 4). Cyd's condition is false, but her link
 * names a composite. Dov has no condition and two links in one comma-separated text.
 */
const rows = [
  { NAME: 'Ann', AMT: 5, link_metadata: 'orders', drillFrom: 'NAME', link_condition: 'rowData.AMT > 4' },
  { NAME: 'Ben', AMT: 3, LINK_METADATA: 'orders', drillFrom: 'NAME', link_condition: 'rowData.AMT > 4' },
  { NAME: 'Cyd', AMT: 1, link_metadata: '_composite2', filter_column: 'NAME', link_condition: 'false' },
  { NAME: 'Dov', AMT: 9, link_metadata: 'orders,_composite2', filter_column: 'NAME', drillFrom: 'AMT' },
];
const cardsOf = (rest: Partial<PanelDefinition> = {}): PanelDefinition => ({
  id: 'c',
  component_type: 'CARD',
  isSelection: true,
  row: { title_column: 'NAME' },
  ...rest,
});
async function open(config: PanelDefinition, data: unknown = rows) {
  const [onDrillDown, onPerformAction] = [vi.fn(), vi.fn()];
  // A signal, so that a test can hand the panel new rows after it is shown.
  const reportData = signal<{ id: string; data: SourceAnswer }>({ id: 't', data: { data } });
  const element = await show(DashboardCompositeComponent, {
    reportData,
    compositeConfig: config,
    onDrillDown,
    onPerformAction,
  });
  // Reduces both kinds of event to a pair: a plain link gives its target and the tapped value, a
  // composite link its id and the column to filter by. Dov gives ['orders', 9] and ['_composite2',
  // 'NAME'].
  const links = () =>
    onDrillDown.mock.calls.map(([event]) => [
      event.linkMetadata ?? event.compositeId,
      event.value ?? event.filtercolumn,
    ]);
  return { element, reportData, links, onPerformAction };
}
/**
 * The match is exact, so "Ann" does not also find "Add task: Ann". When several buttons share a
 * name, the last one on the page is clicked.
 */
const press = (name: string | RegExp) => browser.getByRole('button', { name, exact: true }).last().click();

test('each link of a row is decided once, by the condition of the row', async () => {
  const { links } = await open(cardsOf());
  for (const name of ['Ann', 'Ben', 'Cyd', 'Dov']) await press(name);
  // Four taps give four events: one for Ann, none for Ben, one for Cyd and two for Dov. Cyd's
  // shows that a false condition does not hold back a composite link.
  expect(links()).toEqual([
    ['orders', 'Ann'],
    ['_composite2', 'NAME'],
    ['orders', 9],
    ['_composite2', 'NAME'],
  ]);
  // On a banner card the same link calls the page's `openList` with the target and emits no
  // drill-down event.
  const banner = await open(cardsOf({ component_type: 'BANNER_CARD', template: 'banner' }));
  await press('Ann');
  expect([banner.links(), openList.mock.lastCall]).toEqual([[], ['orders']]);
});

test('a condition that cannot be read leads nowhere, and a panel that cannot be read says so', async () => {
  const { links } = await open(cardsOf(), [{ NAME: 'Ann', link_metadata: 'orders', link_condition: 'rowData.AMT >' }]);
  await press('Ann');
  expect([links(), alerts.length]).toEqual([[], 1]);
  const dataFormats = [{ formatCondition: 'data.AMT >', formatExpressions: [] }];
  // "constructor" is a name that plain objects inherit, so looking up the type in one would find
  // something that is no panel. Such a type must end in the alert element too.
  for (const config of [cardsOf({ dataFormats }), cardsOf({ component_type: 'constructor' as 'CARD' })])
    expect((await open(config)).element.querySelector('[role=alert]')?.textContent).toBeTruthy();
});

test('charts and cards follow new rows, which may come as JSON text', async () => {
  const chart = { chartType: 'bar', label_column: 'NAME', datasets: [{ column: 'AMT' }] };
  const { element, reportData } = await open(cardsOf({ component_type: 'CHART', title: 'Sales', chartConfig: chart }));
  const drawn = () => element.querySelector('canvas')?.ariaLabel;
  await expect.poll(drawn).toBe('Sales: Ann 5, Ben 3, Cyd 1, Dov 9');
  // The text "-2" is drawn as the number -2, and Flo, who has no AMT, is left out of the chart.
  reportData.set({ id: 't', data: { data: '[{"NAME": "Eve", "AMT": "-2"}, {"NAME": "Flo"}]' } });
  await expect.poll(drawn).toBe('Sales: Eve -2');
  reportData.set({ id: 't', data: { data: [] } });
  await expect.poll(() => element.textContent).toContain('No Data');
});

test('a card with a task asks for its form, and is chosen by a tap elsewhere on it', async () => {
  const { links, onPerformAction } = await open(cardsOf({ row: { title_column: 'NAME', user_action: 'ADD_TASK' } }));
  await press('Add task: Ann');
  // Pressing the task button must not count as a tap on the card, which would follow its link.
  expect(links()).toEqual([]);
  expect(onPerformAction.mock.lastCall![0]).toMatchObject({
    ...{ LinkType: 'A', LinkForm: 'LINK', TargetObject: 'user-task', FormNo: '1' },
    feedData: { NAME: 'Ann' },
  });
});

test('a card that chooses itself leads on once, so that Back returns, and later at each tap', async () => {
  const { askSuite } = pageFunctions;
  // Calls the function taken from `pageFunctions`, since `page.askSuite` is now this mock and
  // would call itself. Only the answer for team_board gets other views; the rest pass unchanged.
  vi.spyOn(page, 'askSuite').mockImplementation(async (question) => {
    const text = await askSuite(question);
    if (!question.servlet.endsWith('team_board')) return text;
    const row = { title_column: 'REGION', selected: 1, link_metadata: 'region_team', drillFrom: 'REGION' };
    const board = { id: 'b', kind: 'dashboard-composite', data_source: 'TeamSalesServlet' };
    const composite = [cardsOf({ group_by: 'REGION', row })];
    return JSON.stringify({ ...JSON.parse(text), views: [{ name: 'A', tiles: [{ ...board, composite }] }] });
  });
  // The overlay containers are put back, because the Angular CDK keeps using the container element
  // it once created, and overlays in a detached one would not show.
  const places = document.querySelectorAll('.cdk-overlay-container');
  document.body.replaceChildren(Object.assign(document.createElement('div'), { id: 'team_board' }), ...places);
  await loadComponentDashboard('team_board');
  // The service comes from the running application's own injector, so that `open` gives the
  // dashboard that is on the page and not a separate one.
  const service = ((await startBundle()).componentPluginHost.pluginMI as ApplicationRef).injector.get(DashboardService);
  const dashboard = service.open('team_board');
  const openTiles = () => document.querySelectorAll('.qv-tile-opened').length;
  const cards = () => document.querySelectorAll('qv-custom-card').length;
  await expect.poll(openTiles).toBe(1);
  // The first Back closes the tile that opened without a tap; the second finds nothing left to
  // close.
  expect([dashboard.goBack(), dashboard.goBack()]).toEqual([true, false]);
  await expect.poll(openTiles).toBe(0);
  dashboard.filters.update((all) => all.map((filter) => ({ ...filter, changedValue: 'East' })));
  await expect.poll(cards).toBe(1);
  // Checked only after the single card for East is drawn, so the cards have already followed the
  // filter and still opened nothing by themselves.
  expect(openTiles()).toBe(0);
  await press('East');
  await expect.poll(openTiles).toBe(1);
});

test.each([
  ['status500', /status 500/],
  ['no', /has not done this/],
  ['half', /only a part/],
] as const)('a task that the server has not accepted is not called created (%s)', async (kind, words) => {
  const table = {
    columns: [
      { name: 'EMP_NAME', display: 'Name' },
      { name: 'TASK', display: 'Add task', cell: 'action' as const },
    ],
  };
  const row = { EMP_NAME: 'Ann', EMP_CODE: 'E1', ACTION: 'Call', TRAN_ID: 'T1', LINE_NO: 3 };
  await open(cardsOf({ component_type: 'TABLE', table }), [row]);
  suite.try(kind, { match: 'userTask' });
  // The header of the column has a button with the same name.
  const addTask = browser.getByRole('cell').getByRole('button', { name: 'Add task' });
  await addTask.click();
  // Compares the whole array, so a second message would fail the test as well.
  await expect.poll(() => alerts).toEqual([expect.stringMatching(words)]);
  expect(alerts[0]).not.toContain('created');
  await addTask.click();
  await expect.poll(() => alerts[1]).toBe('Task created/changed for Ann');
  const sent = suite.requests.filter(({ url }) => url.includes('userTask'));
  // The reference joins TRAN_ID and LINE_NO with a tilde: T1 and 3 give T1~3.
  expect(sent.at(-1)!.body).toContain('"REF_ID":"T1~3"');
  // The failed attempt and its repeat must carry the same randomStr, so the set of values has one
  // member.
  expect(new Set(sent.map(({ url }) => /randomStr=(\d+)/.exec(url)?.[1])).size).toBe(1);
});

test('a table as a spreadsheet: what shows, with figures as figures and formulas as texts', async () => {
  // AMT and PLAN share the heading "Amount". Headings become the keys of the exported rows, so the
  // second turns into "Amount (PLAN)" and does not overwrite the first. KEY is not visible and is
  // left out.
  const columns = [
    { name: 'NAME', display: 'Name' },
    { name: 'AMT', display: 'Amount', inputType: 'number' as const },
    { name: 'PLAN', display: 'Amount' },
    { name: 'KEY', display: 'Key', visible: 'N' },
  ];
  const data: DashboardRow[] = [{ NAME: '=1+1', AMT: '1,200', PLAN: 'A', KEY: 'k' }, { NAME: 'Ben' }];
  // Only watches the method: without an implementation of its own the spy calls the real one, so a
  // real file is still written.
  const write = vi.spyOn(ExcelExportService.prototype, 'exportAsExcelFile');
  await open(cardsOf({ component_type: 'TABLE', title: 'Sales: 2027', table: { columns } }), data);
  await press('Download Excel');
  await expect.poll(() => exportToFile.mock.calls.length).toBe(1);
  expect(write.mock.lastCall![0]).toEqual([{ Name: '=1+1', Amount: 1200, 'Amount (PLAN)': 'A' }, { Name: 'Ben' }]);
  const { filename, data: file, type } = exportToFile.mock.lastCall![0];
  // The colon in the title becomes a space, which leaves two spaces before 2027.
  expect([filename, type]).toEqual(['Sales  2027.xlsx', expect.stringMatching(/sheet;charset=UTF-8$/)]);
  expect((file as Blob).size).toBeGreaterThan(1000);
});

test('a tab for each region, with its totals; markup in them is cleaned', async () => {
  const summary = {
    sum: 'AMT,PLAN',
    chartdata: 'AMT * 100 / PLAN',
    summary_info_text: '<b onclick="alert(1)">{{amount(AMT)}}</b> {{NAME}}<script>alert(1)</script>',
  };
  const model = {
    title: '',
    chartConfig: { chartType: 'bar', label_column: 'NAME' },
    datasets: [{ column: 'AMT' }],
    summary,
  };
  const data = [
    { REGION: 'North', NAME: '<i>Ann</i>', AMT: 1000, PLAN: 4000 },
    { REGION: 'North', NAME: 'Ben', AMT: 2000, PLAN: 2000 },
    { REGION: 'South', NAME: 'Cyd', PLAN: 2000 },
  ];
  const { element } = await open(cardsOf({ component_type: 'TAB', tab_column: 'REGION', tabs: [model] }), data);
  const charts = () => [...element.querySelectorAll('canvas')].map(({ ariaLabel }) => ariaLabel);
  // North sums AMT to 1000 + 2000 = 3000 and PLAN to 4000 + 2000 = 6000, so the second chart shows
  // 3000 * 100 / 6000 = 50.
  await expect.poll(charts).toEqual(['North: <i>Ann</i> 1,000, Ben 2,000', 'North: % 50']);
  // The template keeps its own bold tag but loses the click handler and the script. NAME is not
  // summed and comes from the first row, with its markup escaped to plain text.
  await expect
    .poll(() => element.querySelector('dynamic-template')?.innerHTML)
    .toBe('<b>₹ 3.00 K</b> &lt;i&gt;Ann&lt;/i&gt;');
  await browser.getByRole('tab', { name: 'South' }).click();
  await expect.poll(() => element.textContent).toContain('No Data');
  // Cyd has no AMT, so the sum counts as 0 and 0 * 100 / 2000 gives 0, while the bar chart has
  // nothing to draw.
  await expect.poll(charts).toContain('South: % 0');
});
