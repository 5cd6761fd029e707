/*
 * Measures whether syncing one order takes longer when more orders are waiting and a screen is
 * open. `growth` signs in and lets `timeOfOrder` save a number of orders, open the screen, sync
 * and divide the time by that number. It then returns the ratio of the best times, so 1 means that
 * the queue's length makes no difference. The runs follow one another in the same store, so each
 * relies on the sync before it having emptied the queue.
 */
import { getRandomNumber, VeltoConstants, VeltoGlobal } from '../src/base/index.ts';
import { MenuEntry, passwordDigest } from '../src/contract/index.ts';
import { openFeed } from '../src/home/feed/index.ts';
import { openSyncScreen } from '../src/home/sync/index.ts';
import { showBusyStack } from '../src/kit/index.ts';
import { askWithoutSession } from '../src/net/signin/index.ts';
import { MVeltoOffline, sync, writeOfflineDataToFile } from '../src/offline/index.ts';
import { contribute } from '../src/search/contribution.ts';
import { chooseTheme } from '../src/styles/index.ts';
import type { WallToWallPanel } from '../src/widgets/index.ts';
import type { BenchRow } from './row.ts';

const objName = 'sales_order';
const [few, many] = [100, 1000];

async function signIn(): Promise<void> {
  localStorage.setItem('GEO_POS_OPTION', '0');
  Object.assign(VeltoConstants, { userId: 'MAYA', conApplNm: 'SFA', GEO_POS_OPTION: '0', hostUrl: location.origin });
  const login = { action: 'MVLOGIN', isSHA256Appld: 'true', conApplNm: 'SFA' };
  const user = { USER: 'MAYA', PASSWORD: passwordDigest('welcome'), ...login };
  await askWithoutSession('AuthenticateServlet', user, 'POST');
  VeltoGlobal.getInstance().setSignedIn(true);
  await chooseTheme('Mobile');
  contribute();
  showBusyStack();
}

async function save(): Promise<void> {
  const order = new MVeltoOffline(objName, `MAYA${getRandomNumber()}`);
  const values = { order_date: '01/02/2026', terms: 'CASH', cust_code: 'C1001' };
  const line = { item_code: 'I2001', qty: '3' };
  // Form 1 holds the head of the order and form 2 its line. Both rows have `domId` 1 because rows
  // are numbered within their form.
  order.setRows(1, [{ formNo: 1, domId: 1, dbId: '', values }]);
  order.setRows(2, [{ formNo: 2, domId: 1, dbId: '', values: line }]);
  await writeOfflineDataToFile(order);
}

/** Time that a waiting order takes to leave while a screen shows it, in milliseconds. */
async function timeOfOrder(waiting: number, open: () => WallToWallPanel): Promise<number> {
  // Saving happens before the clock starts, so it is not part of the result.
  for (let index = 0; index < waiting; index++) await save();
  const screen = open();
  screen.enter();
  // The screen shows its first rows before the sync begins.
  await new Promise((resolve) => setTimeout(resolve, 1000));
  const start = performance.now();
  await sync();
  const time = performance.now() - start;
  screen.close();
  // Divided by the number of orders, runs of different size can be compared: 1,000 orders in 5,000
  // ms give 5 ms each.
  return time / waiting;
}

/**
 * The fastest run is the one that other work on the machine disturbed least.
 */
const best = (times: number[]) => Math.min(...times);

/** How many times longer an order takes with many waiting than with few. */
async function growth(open: () => WallToWallPanel): Promise<number> {
  await signIn();
  // The first run only warms up.
  await timeOfOrder(few, open);
  const times: Record<number, number[]> = { [few]: [], [many]: [] };
  // Few and many take turns, so a slow spell of the machine is less likely to hit just one of
  // them.
  for (let run = 0; run < 2; run++)
    for (const waiting of [few, many]) times[waiting]!.push(await timeOfOrder(waiting, open));
  // With 5.5 ms per order for many and 5 ms for few the result is 1.1, which is within the limit
  // of 1.3.
  return best(times[many]!) / best(times[few]!);
}

const openOrders = () => openFeed(MenuEntry.of({ objName, objType: 'T', title: 'Orders' })) as WallToWallPanel;

export const rows: BenchRow[] = [
  {
    name: `Sync of an order with the sync screen open: ${many} waiting against ${few}`,
    limit: 1.3,
    unit: 'times',
    // A function is passed instead of a screen, because `timeOfOrder` closes its screen at the end
    // and needs a new one for the next run.
    figure: () => growth(() => openSyncScreen() as WallToWallPanel),
  },
  {
    name: `Sync of an order with the list of orders open: ${many} waiting against ${few}`,
    limit: 1.3,
    unit: 'times',
    figure: () => growth(openOrders),
  },
];
