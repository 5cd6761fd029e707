// How many answers the user waits for in a row, whatever the line and the machine: all answers are held back and let go
// in rounds. The number of rounds until a screen is there is its depth.
import signIn, { waitForStart } from './sign-in.mjs';

/** Milliseconds without a new request, after which the page counts as waiting. */
const rest = 400;

/** Waits until a page has asked for nothing for a while, also in the background. */
async function becomeQuiet(page) {
  let lastEvent = performance.now();
  const open = new Set();
  const begin = (request) => open.add(request) && (lastEvent = performance.now());
  const end = (request) => open.delete(request) && (lastEvent = performance.now());
  page.on('request', begin).on('requestfinished', end).on('requestfailed', end);
  while (open.size || performance.now() < lastEvent + 2 * rest) await page.waitForTimeout(50);
  page.off('request', begin).off('requestfinished', end).off('requestfailed', end);
}

/** Does something on a page, and counts the rounds until `isThere` is true. */
async function depthOf(page, act, isThere) {
  const held = new Set();
  let lastRequest = performance.now();
  const hold = (route) => {
    held.add(route);
    lastRequest = performance.now();
  };
  await page.route('**/tarvex/**', hold);
  await act();
  let rounds = 0;
  for (const limit = performance.now() + 60_000; ;) {
    lastRequest = performance.now();
    while (performance.now() < lastRequest + rest && !(await isThere())) await page.waitForTimeout(20);
    if (await isThere()) break;
    if (performance.now() > limit) throw new Error('The screen does not come.');
    if (!held.size) continue;
    rounds++;
    const round = [...held];
    held.clear();
    await Promise.all(round.map((route) => route.continue().catch(() => {})));
  }
  await page.unroute('**/tarvex/**', hold);
  await Promise.all([...held].map((route) => route.continue().catch(() => {})));
  await becomeQuiet(page);
  return rounds;
}

/**
 * The depth of each step of a working day, as rows of the bench: the first time, later on that day, and the next day.
 */
export async function depthRows(browser, address) {
  const phone = { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true };
  const page = await (await browser.newContext(phone)).newPage();
  const shown = (locator) => locator.filter({ visible: true }).first();
  const text = (words) => shown(page.getByText(words, { exact: true }));
  const button = (name) => shown(page.getByRole('button', { name, exact: true }));
  const goBack = async (place) => {
    while (!(await shown(place).isVisible())) {
      await button('Back').or(button('Abort')).first().click();
      await page.waitForTimeout(500);
    }
  };
  const rows = [];
  const measure = async (name, limit, act, place) => {
    const ours = await depthOf(page, act, () => shown(place).isVisible());
    rows.push({ name: `Answers in a row until ${name}`, ours, limit, unit: '' });
  };

  const explorer = page.getByText('Explorer', { exact: true });
  const listRow = page.getByRole('option');
  const formField = page.locator('.freeform-panel input, .freeform input, [id^="Detail1."]');
  const measureDay = async (day, { list, record, dashboard }) => {
    await text('Explorer').click();
    await text('Sales').click();
    await measure(`a list shows, ${day}`, list, () => text('Sales Orders').click(), listRow);
    await becomeQuiet(page);
    await measure(`a record opens, ${day}`, record, () => shown(listRow).click(), formField);
    await goBack(listRow);
    await measure(`a new record opens, ${day}`, record, () => button('Add').click(), formField);
    await goBack(explorer);
    await text('Explorer').click();
    await text('Dashboards').click();
    await measure(
      `a component dashboard shows, ${day}`,
      dashboard,
      () => text('Sales Pulse').click(),
      page.locator('canvas'),
    );
    await goBack(explorer);
  };

  await page.goto(address);
  await signIn(page);
  await becomeQuiet(page);
  await measureDay('the first time', { list: 2, record: 1, dashboard: 2 });
  await measureDay('later', { list: 0, record: 1, dashboard: 1 });
  await page.goto(address);
  await shown(page.getByLabel('Enter the password for MAYA')).fill('welcome');
  // The user types for a while.
  await becomeQuiet(page);
  await measure('the start panel shows', 4, () => button('Login').click(), explorer);
  await waitForStart(page);
  await becomeQuiet(page);
  await measureDay('the next day', { list: 0, record: 1, dashboard: 1 });
  await page.context().close();
  return rows;
}
