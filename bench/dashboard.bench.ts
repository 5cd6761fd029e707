/*
 * Compares a report of twelve components with its charts drawn by Chart.js alone, and measures the
 * memory that a closed report leaves behind. A replaced fetch answers the requests for the
 * metadata and the rows inside the page, so no server takes part. The report gets its data through
 * these requests, while the bare charts take the records directly. Both sides append to the same
 * place element and keep what they made in variables that tidy clears.
 */
import { Chart } from 'chart.js';
import { VeltoConstants, VeltoGlobal } from '../src/base/index.ts';
import { writeReportRows, type ReportComponent, type ReportMetadata, type ReportRow } from '../src/contract/index.ts';
import { ReportStack } from '../src/reports/dashboard/report-stack.ts';
import { drawingOf } from '../src/reports/data/drawing.ts';
import { chooseTheme } from '../src/styles/index.ts';
import { leftOver } from './left-over.ts';
import type { BenchRow } from './row.ts';

const records: ReportRow[] = Array.from({ length: 1000 }, (_, index) => ({
  NAME: `Customer ${index}`,
  CITY: `City ${index % 40}`,
  AMOUNT: (index * 37) % 900,
  ORDERS: 1 + (index % 50),
}));
const values = [
  { column: 'AMOUNT', title: 'Sales' },
  { column: 'ORDERS', title: 'Orders' },
];
/**
 * Eight of the entries are serial, stack or pie, and the other four are grids, a table and a card.
 * Each entry only names what differs from the defaults that are filled in below.
 */
const kinds: Partial<ReportComponent>[] = [
  { kind: 'serial' },
  { kind: 'serial', shape: 'line' },
  { kind: 'serial', shape: 'lying' },
  { kind: 'stack' },
  { kind: 'pie' },
  { kind: 'pie', innerRadius: 50 },
  { kind: 'serial' },
  { kind: 'stack', shape: 'lying' },
  { kind: 'grid', values: [{ column: 'NAME', title: 'Name' }, { column: 'CITY', title: 'City' }, ...values] },
  { kind: 'grid', values },
  { kind: 'table', values: values.slice(0, 1) },
  { kind: 'card', template: '<b>{NAME}</b> {AMOUNT}', layout: 'list' },
];
const components = kinds.map((rest, index) => {
  // Each component has a source name of its own, s0 to s11, though all of them lead to the same
  // servlet. The spread of the rest comes last, so values given above replace the two default
  // columns, as for the table with its single column.
  const source = `s${index}`;
  return { id: `c${index}`, title: `Chart ${index}`, source, labels: ['NAME'], values, ...rest } as ReportComponent;
});
const metadata: ReportMetadata = {
  metaData: '<Root><page_title>Bench</page_title></Root>',
  scope: [],
  sources: components.map(({ source }) => ({ name: source, path: 'BenchServlet', type: 'servlet' })),
  components,
};

const place = document.createElement('div');

/** Signs a user in. The page itself answers his requests for the dashboard and its rows, at once. */
async function prepare(): Promise<void> {
  // The former fetch is kept for all requests that match neither answer. As prepare can run more
  // than once, a later call wraps the earlier replacement, which does no harm to the result.
  const { fetch } = globalThis;
  const answers: [string, string][] = [
    ['ParentMetaDataServlet', JSON.stringify(metadata)],
    ['BenchServlet', writeReportRows(records)],
  ];
  globalThis.fetch = async (input, init) => {
    // fetch takes a string, a URL or a Request, and only the last has to be asked for its address.
    const url = String(input instanceof Request ? input.url : input);
    const sample = answers.find(([path]) => url.includes(path));
    return sample ? new Response(sample[1]) : fetch(input, init);
  };
  Object.assign(VeltoConstants, { userId: 'MAYA', conApplNm: 'SFA', hostUrl: location.origin });
  VeltoGlobal.getInstance().setSignedIn(true);
  await chooseTheme('Mobile');
  document.body.append(place);
}

const nextFrame = () => new Promise((done) => requestAnimationFrame(done));

let report: ReportStack | undefined;
async function open(): Promise<void> {
  report = new ReportStack('bench', undefined, { onReportChange() {} });
  place.append(report.element);
  // The report is ready when its line of the refresh time begins with "Refreshed". While the
  // element is missing or empty, the optional chain gives undefined and the loop goes on.
  while (!report.element.querySelector('.refreshDateTime')?.textContent?.startsWith('Refreshed')) await nextFrame();
}

let charts: { destroy(): void }[] = [];
/** Draws the same charts, without a dashboard around them. */
async function drawCharts(): Promise<void> {
  for (const component of components) {
    const drawing = drawingOf(component, records, 380);
    // A component without a drawing is passed over, so this side only stands for the charts.
    if (!drawing) continue;
    // Chart.js takes the size from the parent of the canvas. With the aspect ratio switched off,
    // the chart fills this box, which therefore needs a position and a fixed height.
    const box = Object.assign(document.createElement('div'), {
      style: 'position: relative; height: 300px; width: 380px',
    });
    const canvas = document.createElement('canvas');
    box.append(canvas);
    place.append(box);
    const { kind, labels, series, stacked, options } = drawing;
    // Long charts begin with their first categories.
    const across = { stacked, ...options?.scales?.x };
    charts.push(
      new Chart(canvas, {
        type: kind === 'horizontalBar' ? 'bar' : kind,
        data: { labels, datasets: series },
        options: {
          maintainAspectRatio: false,
          indexAxis: kind === 'horizontalBar' ? 'y' : 'x',
          scales: kind === 'pie' || kind === 'doughnut' ? {} : { x: across, y: { stacked } },
        },
      } as ConstructorParameters<typeof Chart>[1]),
    );
    // Gives the browser a frame after each chart, so the charts are not all made in one long task.
    await nextFrame();
  }
}

function tidy(): void {
  // Either side may have run, so the report is optional and the list may be empty.
  report?.dispose();
  report = undefined;
  for (const chart of charts) chart.destroy();
  charts = [];
  place.replaceChildren();
}

async function growth(): Promise<number> {
  // The row of this figure has no prepare of its own, so the replaced fetch and the sign-in are
  // set up here, outside the measured work.
  await prepare();
  return leftOver(async () => {
    await open();
    tidy();
  });
}

export const rows: BenchRow[] = [
  {
    name: 'A dashboard of 12 components with 1,000 rows each, beside its charts alone',
    limit: 1.1,
    prepare,
    ours: open,
    baseline: drawCharts,
    tidy,
  },
  { name: 'Memory that a report keeps when it is closed', limit: 10, unit: 'KB', figure: growth },
];
