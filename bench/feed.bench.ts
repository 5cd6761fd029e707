/*
 * Compares drawing 1,000 feed rows with setting their finished markup, and measures the longest
 * frame while a long feed scrolls and the memory that a closed feed leaves behind. `prepare` signs
 * in and fills the shared `page`, `records`, `purify` and `markup`, which `drawFeed` and
 * `setMarkup` then read. The other two figures don't need it: they call `signIn` with a page size
 * of their own and get their screens from `open`.
 */
import { startSuite, type TestSuite } from '../server/for-tests.ts';
import { VeltoConstants, VeltoGlobal } from '../src/base/index.ts';
import { MenuEntry } from '../src/contract/index.ts';
import { FeedList } from '../src/home/feed/feed-list.ts';
import { compileRow } from '../src/home/feed/feed-row.ts';
import { VeltoHomePage } from '../src/home/feed/home-page.ts';
import type { FeedRow } from '../src/objects/index.ts';
import { openFeed } from '../src/home/feed/index.ts';
import { h, loadPurifier, type Purify } from '../src/kit/index.ts';
import { contribute } from '../src/search/contribution.ts';
import { chooseTheme } from '../src/styles/index.ts';
import type { WallToWallPanel } from '../src/widgets/index.ts';
import { leftOver } from './left-over.ts';
import type { BenchRow } from './row.ts';

/** Signs in at a stand-in in the page, which answers without delay. Feeds load `pageSize` rows at once. */
async function signIn(pageSize: number): Promise<TestSuite> {
  const suite = startSuite();
  suite.signIn('MAYA');
  localStorage.setItem('GEO_POS_OPTION', '0');
  // These constants are global, so the page size holds for feeds opened after this call, until the
  // next sign-in replaces it.
  Object.assign(VeltoConstants, { userId: 'MAYA', conApplNm: 'SFA', hostUrl: location.origin, pageSize });
  VeltoGlobal.getInstance().setSignedIn(true);
  await chooseTheme('Mobile');
  return suite;
}

// As the app does at start: search, filters and tags are part of every feed.
contribute();

const nextFrame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve));
const until = async (isSo: () => unknown) => {
  // Checks once per frame and has no time limit: a condition that stays false keeps the benchmark
  // waiting.
  while (!isSo()) await nextFrame();
};

async function open(objName: string): Promise<WallToWallPanel> {
  const screen = openFeed(MenuEntry.of({ objName, objType: 'T', title: objName })) as WallToWallPanel;
  screen.enter();
  // Without this wait, scrolling would begin on a feed that has no rows yet.
  await until(() => screen.element.querySelector('.feed-row'));
  return screen;
}

let page: VeltoHomePage;
let records: FeedRow[];
let purify: Purify;
let markup: string;
const place = h('div', { style: 'height: 700px; overflow: auto; position: relative' });

async function prepare(): Promise<void> {
  await signIn(1000);
  page = new VeltoHomePage('sales_order');
  [purify] = await Promise.all([loadPurifier(), page.open()]);
  records = Array.from({ length: 1000 }, (_, index) => {
    // Repeats the loaded rows until there are 1,000: with 40 loaded, index 41 takes row 1 again.
    // At least one row has to be loaded, because an index modulo 0 finds none. The new `order_no`
    // keeps the copies distinct.
    const row = page.rows[index % page.rows.length]!;
    return { ...row, values: { ...row.values, order_no: `SO-${index}` } };
  });
  // The markup comes from the same `compileRow` that `drawFeed` uses, so both sides show the same
  // rows.
  markup = records.map((row) => compileRow(page, purify)(row).outerHTML).join('');
  document.body.append(place);
}

function drawFeed(): number {
  const list = new FeedList('Orders', place, compileRow(page, purify));
  place.append(list.element);
  list.show(records);
  // Reading `scrollHeight` forces the layout, so its cost is part of the time here as well as in
  // `setMarkup`.
  return place.scrollHeight;
}

function setMarkup(): number {
  place.innerHTML = markup;
  return place.scrollHeight;
}

/**
 * From the first to the last row: evenly, faster than a finger can, and in leaps. A busy machine delays frames
 * anywhere, so each place counts by its best of several runs, each in a feed that was opened anew.
 */
async function longestFrame(): Promise<number> {
  await signIn(5000);
  const frames: number[] = [];
  for (let run = 0; run < 4; run++) {
    const screen = await open('stock_move');
    const { element } = screen.content;
    let last = await nextFrame();
    for (let place = 0; place < 150; place++) {
      // Places 0, 10, 20 and so on leap by 12,000 pixels and the others move by 250, so ten places
      // cover 12,000 + 9 × 250 = 14,250 pixels.
      element.scrollTop += place % 10 ? 250 : 12_000;
      const now = await nextFrame();
      // A place that took 40, 16, 17 and 16 ms in the four runs counts as 16, so a delay has to
      // recur in every run to show in the result.
      frames[place] = Math.min(frames[place] ?? Infinity, now - last);
      last = now;
    }
    screen.close();
  }
  return Math.max(...frames);
}

async function memoryKept(): Promise<number> {
  const { requests } = await signIn(20);
  return leftOver(async () => {
    (await open('sales_order')).close();
    requests.length = 0;
  });
}

export const rows: BenchRow[] = [
  {
    name: 'A feed of 1,000 rows, beside the same finished markup set at once',
    limit: 0.15,
    prepare,
    ours: drawFeed,
    baseline: setMarkup,
    tidy: () => place.replaceChildren(),
  },
  { name: 'Longest frame while scrolling 5,000 rows', limit: 34, unit: 'ms', slowdown: 4, figure: longestFrame },
  { name: 'Memory that a feed keeps when it is closed', limit: 6, unit: 'KB', figure: memoryKept },
];
