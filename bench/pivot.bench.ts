/*
 * Compares grouping 100,000 sales by three fields with nested maps, and measures the longest
 * frames while the pivot grid scrolls and while its groups open and close. The sales are made
 * once, when the module loads, and serve all three measurements. `open` starts the Angular bundle,
 * puts a new grid into an emptied page and resolves when cells are there. Its callers close each
 * grid before they open the next, so that runs don't share one.
 */
import { createComponent, type ApplicationRef } from '@angular/core';
import { exportToWindow } from '../src/base/index.ts';
import { pageGlue } from '../src/bridges/bundle/index.ts';
import { startBundle } from '../src/bridges/bundle/loader.ts';
import { Axis } from '../src/components/dashboards/pivot/model/axis.ts';
import { Figures } from '../src/components/dashboards/pivot/model/figures.ts';
import { DataTable, selectRows } from '../src/components/dashboards/pivot/model/table.ts';
import { longestFrame } from './longest-frame.ts';
import type { BenchRow } from './row.ts';

interface Sale {
  REGION: string;
  MONTH: string;
  ITEM: string;
  AMOUNT: number;
}
const fields = ['REGION', 'MONTH', 'ITEM'] as const;

/** Sales as they come from a server: each row has texts of its own. Every run gets the same numbers. */
function createSales(): Sale[] {
  let last = 1;
  // Each number follows from the one before, and the start value 1 is fixed, which makes the sales
  // repeatable. The first step gives 48,271, and 48,271 % 4 = 3 picks 'West'. The products stay
  // far below 2^53, so they are exact. A start value of 0 would yield nothing but zeros.
  const next = (count: number) => (last = (last * 48_271) % 2_147_483_647) % count;
  const rows = Array.from({ length: 100_000 }, () => ({
    REGION: ['North', 'East', 'South', 'West'][next(4)],
    MONTH: `${String(next(12) + 1).padStart(2, '0')}/2026`,
    ITEM: `Item ${next(200)}`,
    AMOUNT: next(900),
  }));
  return JSON.parse(JSON.stringify(rows)) as Sale[];
}
const sales = createSales();

/** Totals of all groups of three fields, in the order of their members. */
function group(): number {
  const table = new DataTable(sales as unknown as Record<string, unknown>[], 'dd/MM/yyyy');
  const rows = selectRows(table, []);
  const axis = new Axis(
    rows,
    fields.map((name) => table.membersOf(name)),
  );
  // No fields go across and there is a single measure, so both indexes are 0.
  return new Figures(table, axis, new Axis(rows, []), [{ uniqueName: 'AMOUNT' }]).ofColumn(0, 0).length;
}

interface Group {
  total: number;
  count: number;
  /**
   * Keyed by the members of the next field. With 4 regions, 12 months and 200 items there are at
   * most 4 + 48 + 9,600 = 9,652 groups below the top one.
   */
  groups: Map<string, Group>;
}
const createGroup = (): Group => ({ total: 0, count: 0, groups: new Map() });
function groupPlainly(): Group {
  const all = createGroup();
  for (const sale of sales) {
    // Each sale is added at four levels: an amount of 300 for North, 01/2026 and Item 5 raises the
    // grand total, the region, its month and the item in that month by 300 each.
    let one = all;
    one.total += sale.AMOUNT;
    one.count++;
    for (const member of [sale.REGION, sale.MONTH, sale.ITEM]) {
      let next = one.groups.get(member);
      // The assignment inside the call stores the new group and also leaves it in `next` for the
      // lines below.
      if (!next) one.groups.set(member, (next = createGroup()));
      next.total += sale.AMOUNT;
      next.count++;
      one = next;
    }
  }
  return all;
}

const frame = () => new Promise<number>((done) => requestAnimationFrame(() => done(performance.now())));

/** The sales by region, month and item, with the months across as well. */
async function open(openFields: readonly string[]): Promise<{ element: Element; close(): void }> {
  // The grid needs no functions of the page around the bundle.
  pageGlue.load = async () => exportToWindow({});
  // Imported here and not at the top, so that the module loads after `pageGlue.load` has been
  // replaced, and not at all for the grouping row.
  const { PivotComponent } = await import('../src/components/dashboards/pivot/view/pivot.ts');
  const application = (await startBundle()).componentPluginHost.pluginMI as ApplicationRef;
  const hostElement = document.createElement('div');
  // Clears away whatever an earlier run left, so that the searches for cells and for the grid
  // below find the new one.
  document.body.replaceChildren(hostElement);
  const component = createComponent(PivotComponent, { hostElement, environmentInjector: application.injector });
  // Without this the application's change detection would not reach the component, and the report
  // would not be drawn.
  application.attachView(component.hostView);
  component.instance.setReport({
    dataSource: { data: sales as unknown as Record<string, unknown>[] },
    options: { grid: { type: 'compact' } },
    rows: [{ uniqueName: 'REGION' }, { uniqueName: 'ITEM' }],
    columns: [{ uniqueName: 'MONTH' }],
    measures: [{ uniqueName: 'AMOUNT' }],
    expands: { fields: [...openFields], except: [] },
  });
  // `setReport` returns before the grid is drawn, so the cells are awaited frame by frame.
  while (document.querySelectorAll('[role=gridcell]').length < 5) await frame();
  return { element: document.querySelector('[role=grid]')!, close: () => component.destroy() };
}

/** A busy machine delays frames anywhere: each press counts by its best of several runs. */
async function openRows(): Promise<number> {
  const frames: number[] = [];
  for (let run = 0; run < 5; run++) {
    const { element, close } = await open([]);
    // Opens and closes each region in turn.
    for (let press = 0; press < 8; press++) {
      // Taken before the click, so that the first difference includes the work of the click
      // itself.
      let last = await frame();
      let longest = 0;
      // Presses 0 and 1 go to header 0, presses 2 and 3 to header 1, and so on up to header 3. The
      // headers are looked up anew each time, and since a region is closed again before the next
      // one opens, the four regions are back at places 0 to 3.
      element.querySelectorAll<HTMLElement>('[role=rowheader]')[press >> 1]!.click();
      // Watches four frames, because the work that a press causes may fall into a later frame than
      // the first.
      for (let count = 0; count < 4; count++) {
        const now = await frame();
        longest = Math.max(longest, now - last);
        last = now;
      }
      frames[press] = Math.min(frames[press] ?? Infinity, longest);
    }
    close();
  }
  return Math.max(...frames);
}

export const rows: BenchRow[] = [
  {
    name: 'Grouping 100,000 rows by three fields, with totals, beside nested maps',
    limit: 1.5,
    ours: group,
    baseline: groupPlainly,
    runs: 25,
  },
  {
    name: 'Longest frame while a grouped grid of 100,000 rows scrolls',
    limit: 34,
    unit: 'ms',
    // With the regions expanded their items are rows too, which gives the grid enough height to
    // scroll.
    figure: () => longestFrame(() => open(['REGION'])),
  },
  { name: 'Longest frame while one of its groups opens or closes', limit: 34, unit: 'ms', figure: openRows },
];
