import { exportToWindow } from '../src/base/index.ts';
import { pageGlue } from '../src/bridges/bundle/index.ts';
import { loadComponent, pageFunctions } from '../src/bridges/bundle/loader.ts';
import { stockObject, type PageQuestion, type StockSheet, type TableColumn } from '../src/contract/index.ts';
import type { BenchRow } from './row.ts';

const measures = ['STOCK', 'SELL_IN', 'SELL_OUT'];
const groups: [string, string] = ['Food', 'Household'];
const criteria = { pos_code: 'T1', prd_code: '202701', sc_code: 'C1', sp_name: 'A shop' };
const days = { from_date: 'Fri Jan 01 2027', to_date: 'Sun Jan 03 2027' };

const columnsOf = (name: string): TableColumn[] => [
  { name, display: name, inputType: 'number', cell: 'edit' },
  { name: `${name}_RATE`, display: '', visible: 'N' },
  { name: `${name}_TOTAL_VAL`, display: '', visible: 'N', group_id: name },
  { name: `${name}_QTY`, display: '', visible: 'N' },
];
/** 200 products, each with the four columns of three measures. */
const sheet: StockSheet = {
  groups,
  divisions: [],
  columns: [{ name: 'NAME', display: 'Product' }, ...measures.flatMap(columnsOf)],
  rows: [
    ...Array.from({ length: 200 }, (_, index) => ({
      ROW_ID: `I${index}`,
      LABEL: groups[index % 2],
      NAME: `Product ${index}`,
      ...Object.fromEntries(
        measures.flatMap((name) => [
          [name, '0'],
          [`${name}_RATE`, 2.5],
        ]),
      ),
    })),
    ...Array.from({ length: 4 }, (_, index) => ({ ROW_ID: `T${index}`, NAME: 'Total' })),
  ],
};
/** Figures that were typed and not saved. The form lists them, and opens their grid with one press. */
let unsavedFigures: unknown = {
  C1: { title: 'A shop', criteria: { ...criteria, ...days }, figures: { I0: { STOCK: '1' } } },
};

// The bundle calls these functions of the page. Here they answer at once, without a server.
pageGlue.load = async () =>
  exportToWindow({
    askSuite: async ({ parameters }: PageQuestion) =>
      JSON.stringify(parameters?.ACTION === 'GET_STOCK' ? sheet : criteria),
    findWork: async () => structuredClone(unsavedFigures),
    keepWork: async (_: string, work: unknown) => (unsavedFigures = structuredClone(work)),
  });

const nextFrame = () => new Promise<number>((done) => requestAnimationFrame(() => done(performance.now())));

async function find<Found extends Element>(selector: string): Promise<Found> {
  for (;;) {
    const found = document.querySelector<Found>(selector);
    if (found) return found;
    await nextFrame();
  }
}

/**
 * Types into cells all over the grid. A busy machine delays frames anywhere, so each key counts by its best of several
 * runs, each in a form that was opened anew.
 */
async function typing(): Promise<number> {
  const frames: number[] = [];
  for (let run = 0; run < 4; run++) {
    document.body.replaceChildren(Object.assign(document.createElement('div'), { id: 'stock' }));
    await loadComponent(JSON.stringify({ componentName: stockObject, targetId: 'stock' }));
    (await find<HTMLButtonElement>('.qv-unsaved-open')).click();
    await find('.qv-editable-text');
    const cells = [...document.querySelectorAll<HTMLInputElement>('.qv-editable-text')];
    await nextFrame();
    let key = 0;
    for (const cell of cells.filter((_, index) => index % 29 === 0)) {
      cell.focus();
      for (const text of ['1', '12', '125', '']) {
        const start = await nextFrame();
        cell.value = text;
        cell.dispatchEvent(new Event('input', { bubbles: true }));
        frames[key] = Math.min(frames[key] ?? Infinity, (await nextFrame()) - start);
        key++;
      }
    }
    pageFunctions.destroyComponent(stockObject, 'stock');
  }
  return Math.max(...frames);
}

export const rows: BenchRow[] = [
  {
    name: 'Longest frame while figures are typed into a grid of 200 products and 12 columns',
    limit: 34,
    unit: 'ms',
    slowdown: 4,
    figure: typing,
  },
];
