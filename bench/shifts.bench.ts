/*
 * Measures how far the parts of a screen move while its answers come in late. Each row calls
 * shiftOf, which starts the suite, slows fetch down, registers the contributions and then opens
 * one screen under a PerformanceObserver. It waits for a selector that marks the last part, then a
 * little longer, and returns the sum as a figure without a unit. Since fetch stays replaced
 * afterwards, a row needs a page of its own.
 */
import { startSuite } from '../server/for-tests.ts';
import { openScreen, VeltoConstants, VeltoGlobal } from '../src/base/index.ts';
import { MenuEntry } from '../src/contract/index.ts';
import { contribute as contributeFieldwork } from '../src/fieldwork/contribution.ts';
import { contribute as contributeHome } from '../src/home/contribution.ts';
import { contribute as contributeReports } from '../src/reports/contribution.ts';
import { contribute as contributeSocial } from '../src/social/contribution.ts';
import { chooseTheme } from '../src/styles/index.ts';
import type { BenchRow } from './row.ts';

/** Milliseconds after which the suite answers, so that each part of a screen shows before the next one comes. */
const answerTime = 300;

const wait = (time: number) => new Promise((resolve) => setTimeout(resolve, time));
const whenThere = async (selector: string) => {
  // Looks again every 50 ms. The selector must come to match, because nothing else ends the loop.
  while (!document.querySelector(selector)) await wait(50);
};

/** Opens a screen and adds up how far its parts move after they have shown, as the browser measures it. */
async function shiftOf(userId: string, open: () => unknown, lastPart: string): Promise<number> {
  const suite = startSuite();
  suite.signIn(userId);
  // Kept under a local name before the global is replaced; otherwise the new function would call
  // itself.
  const { fetch } = globalThis;
  globalThis.fetch = (...request) => wait(answerTime).then(() => fetch(...request));
  Object.assign(VeltoConstants, { userId, conApplNm: 'SFA', hostUrl: location.origin });
  VeltoGlobal.getInstance().setSignedIn(true);
  for (const contribute of [contributeHome, contributeReports, contributeFieldwork, contributeSocial]) contribute();
  await chooseTheme('Mobile');
  let shift = 0;
  const watch = new PerformanceObserver((list) => {
    for (const entry of list.getEntries() as (PerformanceEntry & { value: number; hadRecentInput: boolean })[])
      if (!entry.hadRecentInput) shift += entry.value;
  });
  // Starts after the theme is in place and without asking for buffered entries, so earlier
  // movements do not count.
  watch.observe({ type: 'layout-shift' });
  await open();
  await whenThere(lastPart);
  // Leaves 900 ms more, enough for two further answers in a row, each 300 ms late, and the
  // movements they cause.
  await wait(3 * answerTime);
  watch.disconnect();
  return shift;
}

const limit = { limit: 0.05, unit: '' };

export const rows: BenchRow[] = [
  {
    name: 'Parts of an approval that move after they have shown',
    ...limit,
    figure: () => shiftOf('OMAR', () => openScreen('inbox', 'Workflow', 'L-1014'), '.tagger-controls'),
  },
  {
    name: 'Parts of a dashboard that move after they have shown',
    ...limit,
    figure: () =>
      shiftOf(
        'MAYA',
        () => openScreen('dashboardReport', MenuEntry.of({ objName: 'sales_overview', objType: 'G', title: 'Sales' })),
        '.report-tile canvas',
      ),
  },
  {
    name: 'Parts of a dashboard with cards that move after they have shown',
    ...limit,
    figure: () =>
      shiftOf(
        'MAYA',
        () => openScreen('dashboardReport', MenuEntry.of({ objName: 'key_accounts', objType: 'G', title: 'Accounts' })),
        '.report-tile canvas',
      ),
  },
  {
    name: 'Tiles of a component dashboard that move after they have shown',
    ...limit,
    // The first table cell in the page ends the wait.
    figure: () =>
      shiftOf('MAYA', () => openScreen('componentDashboard', { name: 'sales_pulse', title: 'Sales Pulse' }), 'td'),
  },
  {
    name: 'Parts of the visit planner that move after they have shown',
    ...limit,
    figure: () =>
      shiftOf(
        'MAYA',
        () => openScreen('calendar', MenuEntry.of({ objName: 'visit_calendar', objType: 'C', title: 'Visits' })),
        '.moreDataContainer',
      ),
  },
];
