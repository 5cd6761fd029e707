/*
 * Times how long a board takes to open through the bundle loader, against drawing its ten charts
 * alone with ChartView. Both sides start from the same JSON text of 1,000 rows, which the board
 * gets through the page function askSuite and the bare charts parse themselves. Each side first
 * empties the body, and ends when isDrawn has found the canvases, so that both times cover the way
 * to a drawn page. The bare charts stay in a shared array until tidy disposes of them.
 */
import { exportToWindow } from '../src/base/index.ts';
import { pageGlue } from '../src/bridges/bundle/index.ts';
import { loadComponentDashboard, pageFunctions } from '../src/bridges/bundle/loader.ts';
import type { ComponentDashboard, PageQuestion, PanelDefinition } from '../src/contract/index.ts';
import { ChartView, type ChartKind } from '../src/media/index.ts';
import type { BenchRow } from './row.ts';

/**
 * The remainders fix the size of the groups: 20 names with 50 rows each, and 8 regions with 125
 * rows each. Row 25, for example, belongs to Person 5 and Region 1, with an amount of 925 % 900 =
 * 25.
 */
const people = Array.from({ length: 1000 }, (_, index) => ({
  NAME: `Person ${index % 20}`,
  REGION: `Region ${index % 8}`,
  AMOUNT: (index * 37) % 900,
  VISITS: (index * 11) % 30,
}));
const kinds: ChartKind[] = [
  'bar',
  'horizontalBar',
  'line',
  'doughnut',
  'pie',
  'polarArea',
  'radar',
  'bar',
  'line',
  'doughnut',
];

/** Bars and lines draw every row, all others the totals of the regions. */
const drawsRows = (kind: ChartKind) => ['bar', 'horizontalBar', 'line'].includes(kind);
/**
 * One card panel, ten charts and a table make 12 panels. The card panel groups by NAME, so the
 * 1,000 rows become the 20 cards that open waits for.
 */
const composite: PanelDefinition[] = [
  {
    id: 'people',
    component_type: 'CARD',
    isSelection: true,
    group_by: 'NAME',
    aggregation: { SUM: 'AMOUNT,VISITS' },
    row: { title_column: 'NAME', badge_column: 'VISITS', sales_info_column: 'AMOUNT', theme_column: 'THEME' },
    dataFormats: [{ formatCondition: 'data.AMOUNT > 20000', formatExpressions: ["data.THEME = 'green'"] }],
  },
  ...kinds.map((chartType, index): PanelDefinition => ({
    id: `chart-${index}`,
    component_type: 'CHART',
    title: `Chart ${index}`,
    ...(drawsRows(chartType) ? {} : { group_by: 'REGION', aggregation: { SUM: 'AMOUNT' } }),
    chartConfig: {
      chartType,
      label_column: drawsRows(chartType) ? 'NAME' : 'REGION',
      datasets: [{ label: 'Sales', column: 'AMOUNT' }],
    },
  })),
  {
    id: 'table',
    component_type: 'TABLE',
    table: { columns: ['NAME', 'REGION', 'AMOUNT'].map((name) => ({ name, display: name })) },
  },
];
const board: ComponentDashboard = {
  result: 'success',
  name: 'board',
  title: 'Board',
  data_sources: [{ type: 'servlet', value: 'RowsServlet' }],
  views: [
    {
      name: 'All',
      tiles: [{ id: 'b', kind: 'dashboard-composite', data_source: 'RowsServlet', width: 'full', composite }],
    },
  ],
};
const answer = JSON.stringify({ data: people });

// The bundle calls these functions of the page. Here they answer at once, without a server.
pageGlue.load = async () =>
  exportToWindow({
    // Every question that is not for the rows gets the definition of the board.
    askSuite: async ({ servlet }: PageQuestion) => (servlet === 'RowsServlet' ? answer : JSON.stringify(board)),
  });

const frame = () => new Promise((done) => requestAnimationFrame(done));
/** Waits until all charts have their size, and the cards of the board are there. */
async function isDrawn(cards: number): Promise<void> {
  const count = () => [...document.querySelectorAll('canvas')].filter(({ width }) => width).length;
  while (count() < kinds.length || document.querySelectorAll('qv-custom-card').length < cards) await frame();
}
function createPlace(): HTMLElement {
  const place = Object.assign(document.createElement('div'), { id: 'board' });
  // Replacing all children also removes the canvases of an earlier run, which isDrawn would
  // otherwise count.
  document.body.replaceChildren(place);
  return place;
}

async function open(): Promise<void> {
  createPlace();
  await loadComponentDashboard('board');
  await isDrawn(20);
}

let charts: ChartView[] = [];
/** Draws the same charts without a board, side by side in elements of the same size. */
async function drawCharts(): Promise<void> {
  const place = createPlace();
  place.style.cssText = 'display: flex; flex-wrap: wrap';
  const { data } = JSON.parse(answer) as { data: typeof people };
  // A Map keeps the order in which the regions first occur, so its keys and values line up as
  // labels and data. Region 0 starts with rows 0, 8 and 16: 0 + 296 + 592 = 888.
  const totals = new Map<string, number>();
  for (const { REGION, AMOUNT } of data) totals.set(REGION, (totals.get(REGION) ?? 0) + AMOUNT);
  charts = kinds.map((kind, index) => {
    const element = document.createElement('div');
    element.style.cssText = 'width: 320px; height: 191px';
    place.append(element);
    const chart = new ChartView(element);
    // The promise is not awaited here, so all charts start together, and isDrawn waits for them
    // below.
    void chart.draw({
      kind,
      title: `Chart ${index}`,
      labels: drawsRows(kind) ? data.map(({ NAME }) => NAME) : [...totals.keys()],
      series: [{ label: 'Sales', data: drawsRows(kind) ? data.map(({ AMOUNT }) => AMOUNT) : [...totals.values()] }],
      options: { plugins: { legend: { display: false } } },
    });
    return chart;
  });
  await isDrawn(0);
}

export const rows: BenchRow[] = [
  {
    name: 'A board of 12 panels over 1,000 rows, with 20 cards, beside its charts alone',
    limit: 1.5,
    ours: open,
    baseline: drawCharts,
    runs: 15,
    // Serves both sides: splice(0) empties the array while it hands out the charts, so no chart is
    // disposed of twice.
    tidy() {
      pageFunctions.detroyDashboard('board');
      for (const chart of charts.splice(0)) chart.dispose();
    },
  },
];
