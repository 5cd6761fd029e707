/*
 * Opens a dashboard with a chart of 12 rows and a table of 5,000, and compares it with an Angular
 * page that shows the same two. Both sides parse the same JSON answers, start in a fresh element
 * and end at the same isDrawn. Two further figures reuse open and close, one for the memory left
 * over and one for the frames while the table scrolls.
 */
import { createComponent, inputBinding, type ApplicationRef, type ComponentRef } from '@angular/core';
import { exportToWindow } from '../src/base/index.ts';
import { pageGlue } from '../src/bridges/bundle/index.ts';
import { loadComponentDashboard, pageFunctions, startBundle } from '../src/bridges/bundle/loader.ts';
import type { ComponentDashboard, PageQuestion } from '../src/contract/index.ts';
import { leftOver } from './left-over.ts';
import { longestFrame } from './longest-frame.ts';
import type { BenchRow } from './row.ts';

const rowsOf = (count: number) =>
  Array.from({ length: count }, (_, index) => ({
    NO: `SO-${index}`,
    NAME: `Customer ${index % 300}`,
    CITY: `City ${index % 40}`,
    AMOUNT: (index * 37) % 900,
  }));
const sources = { FewServlet: rowsOf(12), ManyServlet: rowsOf(5000) };
const answers = {
  FewServlet: JSON.stringify({ data: sources.FewServlet }),
  ManyServlet: JSON.stringify({ data: sources.ManyServlet }),
};
const columns = ['NO', 'NAME', 'CITY', 'AMOUNT'];

const dashboard: ComponentDashboard = {
  result: 'success',
  name: 'bench',
  title: 'Bench',
  data_sources: Object.keys(sources).map((value) => ({ type: 'servlet', value })),
  views: [
    {
      name: 'All',
      tiles: [
        {
          id: 'chart',
          kind: 'chart-component',
          data_source: 'FewServlet',
          chart_type: 'H_BAR',
          column_group: [
            { id: 'n', columns: { id: 'n', value: 'NAME', key: true } },
            { id: 'a', columns: { id: 'a', value: 'AMOUNT' } },
          ],
        },
        {
          id: 'table',
          kind: 'qv-table',
          data_source: 'ManyServlet',
          width: 'full',
          table: { columns: columns.map((name) => ({ name, display: name })) },
        },
      ],
    },
  ],
};

// The bundle calls these functions of the page. Here they answer at once, without a server.
pageGlue.load = async () =>
  exportToWindow({
    // The two row servlets answer with their rows, and any other question gets the definition of
    // the dashboard.
    askSuite: async ({ servlet }: PageQuestion) =>
      answers[servlet as keyof typeof answers] ?? JSON.stringify(dashboard),
  });

const frame = () => new Promise((done) => requestAnimationFrame(done));
/**
 * Waits for the chart as well as the table. Five table rows are enough, because the table scrolls
 * virtually and does not put all 5,000 into the document.
 */
async function isDrawn(): Promise<void> {
  while (!document.querySelector('canvas')?.width || document.querySelectorAll('tbody tr').length < 5) await frame();
}
function createPlace(): HTMLElement {
  const place = Object.assign(document.createElement('div'), { id: 'bench' });
  // Without this, the canvas and rows of an earlier run could satisfy isDrawn before anything new
  // is drawn.
  document.body.replaceChildren(place);
  return place;
}
async function open(): Promise<void> {
  createPlace();
  await loadComponentDashboard('bench');
  await isDrawn();
}
const close = () => pageFunctions.detroyDashboard('bench');

let direct: ComponentRef<unknown> | undefined;
async function openDirectly(): Promise<void> {
  const { DirectPageComponent } = await import('../src/components/dashboards/for-bench.ts');
  // The compared page lives in the application that the bundle starts, and takes its injector from
  // there.
  const application = (await startBundle()).componentPluginHost.pluginMI as ApplicationRef;
  const ask = async (source: string) =>
    (JSON.parse(answers[source as keyof typeof answers]) as { data: typeof sources.ManyServlet }).data;
  // Each binding is a function that returns the value of the input. So "ask" receives the function
  // itself, not the rows that it would fetch.
  direct = createComponent(DirectPageComponent, {
    hostElement: createPlace(),
    environmentInjector: application.injector,
    bindings: [inputBinding('ask', () => ask), inputBinding('columns', () => columns)],
  });
  // A component made by createComponent takes no part in the application's change detection until
  // its view is attached. Without this line isDrawn could wait forever.
  application.attachView(direct.hostView);
  await isDrawn();
}

/** Memory that is left over after a dashboard was opened and closed. */
const growth = () =>
  leftOver(async () => {
    // Waiting for the drawing first means that a complete dashboard is closed, not one that is
    // still loading.
    await open();
    close();
  });

const scrolling = () =>
  longestFrame(async () => {
    // The viewport can only be looked up after the drawing, as querySelector would give null
    // before.
    await open();
    return { element: document.querySelector('cdk-virtual-scroll-viewport')!, close };
  });

export const rows: BenchRow[] = [
  {
    name: 'A dashboard from the tap to its drawing, beside an Angular page with the same table and chart',
    limit: 1.5,
    ours: open,
    baseline: openDirectly,
    runs: 25,
    tidy() {
      // Covers both sides: the dashboard by its name, and the Angular page if there is one.
      // Clearing the variable keeps a later call from destroying the same page twice.
      close();
      direct?.destroy();
      direct = undefined;
    },
  },
  { name: 'Memory that a dashboard keeps when it is closed', limit: 10, unit: 'KB', figure: growth },
  {
    name: 'Longest frame while a table of 5,000 rows scrolls',
    limit: 34,
    unit: 'ms',
    figure: scrolling,
  },
];
