/*
 * Measures the list from which products are chosen for an order: how fast a thousand rows draw,
 * and how long a frame takes while quantities are typed. Both rows begin with open, which sets the
 * shared transaction and puts the scrolling place into the page; draw needs both. drawAll then
 * scrolls until no row is empty. prepare keeps that result as markup for the baseline, while
 * longestFrame types into the live list.
 */
import { findObject } from '../server/company/index.ts';
import { startSuite } from '../server/for-tests.ts';
import { VeltoConstants, VeltoGlobal } from '../src/base/index.ts';
import { MenuEntry } from '../src/contract/index.ts';
import { SelectionList } from '../src/editors/selection/index.ts';
import { OpenTransaction } from '../src/editors/transaction/index.ts';
import { h } from '../src/kit/index.ts';
import { chooseTheme } from '../src/styles/index.ts';
import type { BenchRow } from './row.ts';

const nextFrame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve));
const place = h('div', { class: 'contents', style: 'height: 700px; overflow: auto; position: relative' });
let transaction: OpenTransaction;
let markup = '';

/** An order for which there are a thousand products to choose from. */
async function open(): Promise<void> {
  const suite = startSuite();
  suite.signIn('MAYA');
  localStorage.setItem('GEO_POS_OPTION', '0');
  Object.assign(VeltoConstants, { userId: 'MAYA', conApplNm: 'SFA', hostUrl: location.origin });
  VeltoGlobal.getInstance().setSignedIn(true);
  await chooseTheme('Mobile');
  const form = findObject(suite.company, 'order_pad')!.forms[1]!;
  const some = form.rowsToChooseFrom!(suite.company);
  // The suite's own rows repeat under new product codes: with three rows to start from, P4 copies
  // the one at index 1.
  const products = Array.from({ length: 1000 }, (_, index) => ({
    ...some[index % some.length],
    product: `P${index}`,
  }));
  form.rowsToChooseFrom = () => products;
  transaction = new OpenTransaction({ entry: MenuEntry.of({ objName: 'order_pad', objType: 'T' }), mode: 'A' });
  await transaction.open();
  transaction.fields.fill({ 'Detail1.1.cust_code': 'C1001' });
  await transaction.mainForms.next();
  document.body.append(h('div', { class: 'screen-frame' }, place));
}

function draw(): SelectionList {
  const list = new SelectionList(transaction);
  place.append(list.element);
  return list;
}

/** All rows with their fields, as they are when the user has seen the whole list. */
async function drawAll(): Promise<SelectionList> {
  const list = draw();
  // Rows out of sight stay empty until they come near, so the first empty one is scrolled to and
  // gets a frame to fill. The query runs again each time, because one step can fill several rows.
  while (list.element.querySelector('.choice:empty')) {
    list.element.querySelector('.choice:empty')!.scrollIntoView();
    await nextFrame();
  }
  place.scrollTop = 0;
  await nextFrame();
  return list;
}

async function prepare(): Promise<void> {
  await open();
  const list = await drawAll();
  markup = list.element.outerHTML;
  list.dispose();
}

/** Quantities for fifty rows, two digits each, with the server's answers in between. */
async function longestFrame(): Promise<number> {
  await open();
  const list = await drawAll();
  const fields = [...list.element.querySelectorAll<HTMLInputElement>('input[id$=".qty"]')].slice(0, 50);
  const frames: number[] = [];
  // A busy machine delays frames anywhere, so each key counts by its best of several runs.
  for (let run = 1; run <= 6; run++) {
    let last = await nextFrame();
    let key = 0;
    for (const field of fields)
      for (const value of [`${run}`, `${run}2`, '']) {
        // The empty third value types nothing but ends the entry: run 3 sends input with 3, input
        // with 32, then change.
        if (value) {
          field.focus();
          field.value = value;
          field.dispatchEvent(new Event('input', { bubbles: true }));
        } else field.dispatchEvent(new Event('change', { bubbles: true }));
        const now = await nextFrame();
        // A key's time runs from one frame to the next and keeps its minimum: 40, 18 and 21 ms
        // over three runs count as 18. Fifty fields give 150 keys, and the slowest of them is the
        // result.
        frames[key] = Math.min(frames[key] ?? Infinity, now - last);
        last = now;
        key++;
      }
    await transaction.fields.waitUntilIdle();
  }
  return Math.max(...frames);
}

export const rows: BenchRow[] = [
  {
    name: 'A list of 1,000 rows to fill in, with three fields each, beside the same finished markup set at once',
    limit: 0.4,
    prepare,
    // Reading the height forces the layout, so that it counts as part of the drawing. With the
    // limit 0.4, 40 ms pass against a baseline of 100 ms.
    ours: () => draw().element.offsetHeight,
    baseline: () => (place.innerHTML = markup) && place.scrollHeight,
    tidy: () => place.replaceChildren(),
  },
  { name: 'Longest frame while typing into its rows', limit: 34, unit: 'ms', slowdown: 4, figure: longestFrame },
];
