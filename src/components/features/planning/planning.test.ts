/*
 * Drives the planning forms, the list of unsaved sheets and the performance tile in a browser, and
 * checks the date and total functions directly. The form tests start a session, open a form, then
 * press buttons and fill cells by their accessible names. Network loss, delays and lost answers
 * are set on the session, while some tests replace the `askSuite` function on the window to alter
 * answers. Results appear asynchronously, so most checks wait or poll. Steps within a test build
 * on each other: stored figures and sent plans carry over to the next form that it opens.
 */
import { show } from '../../core/for-tests.ts';
import { signal } from '@angular/core';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { signIn, startSession } from '../../../../test/session.ts';
import { busyStack, exportToWindow } from '../../../base/index.ts';
import type { DashboardRow } from '../../../contract/index.ts';
import { pageFunctions } from '../../../reports/component-dashboard/page-glue/index.ts';
import { ConfigMap } from '../../core/plugin-config.ts';
import { SalesPlanningComponent } from './sales-planning.ts';
import { getGrandTotal, monthIn, SellPerformanceComponent, updateActualMonthTotal } from './sell-performance.ts';
import { stockDates, writtenDay } from './stock-dates.ts';
import { StockSellComponent } from './stock-sell.ts';
import { UnsavedSheetsComponent } from './unsaved-sheets.ts';

function start(userId = 'MAYA') {
  const suite = startSession(userId);
  // Tests that replace `askSuite` have to do so after this call, because it puts the original
  // functions on the window.
  exportToWindow({ ...pageFunctions, getQVHostURL: () => '' });
  return suite;
}
/** Opens a form, also as a user finds it after the page has ended. */
const open = (form: typeof SalesPlanningComponent | typeof StockSellComponent) =>
  show(form, { pluginMetadata: new ConfigMap() });

/**
 * `exact` holds for strings only: "Save" has to be the whole name. A regular expression can match
 * the start of a longer one, such as a territory followed by further details.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
/** Presses a button by script, because the style sheet of dialogs belongs to the page and is missing here. */
async function press(name: string | RegExp): Promise<void> {
  // A scripted click on a disabled button does nothing and raises no error, so the wait has to
  // come first.
  await expect.element(button(name).last()).toBeEnabled();
  (button(name).last().element() as HTMLElement).click();
}
/**
 * A string matches any part of the name here, unlike in `button`.
 */
const cell = (name: string | RegExp) => page.getByRole('textbox', { name });
const says = (text: string | RegExp) => expect.element(page.getByText(text).last()).toBeInTheDocument();

test('a plan survives a lost connection and the end of the page, and is submitted once', async () => {
  const suite = start();
  const element = await open(SalesPlanningComponent);
  await press('Next');
  const rice = cell('Sell-out: Ivy Lane Grocers: Rice');
  await rice.fill('50');
  const totals = () => [...element.querySelectorAll('tfoot tr')].map((row) => row.children[1]!.textContent!.trim());
  await expect.poll(totals).toEqual(['0', '50', '0', '90']);
  await rice.fill('');
  await expect.poll(totals).toEqual(['0', '0', '0', '0']);
  // An emptied cell counts as 0 in the totals, but no 0 is written into it.
  await expect.element(rice).toHaveValue('');
  await rice.fill('500');
  await press('More');
  await page.getByRole('menuitem', { name: 'Sell-out performance' }).click();
  // The performance tile shows 500 before any save, so it works with the typed figures.
  await expect.poll(() => element.querySelector('sell-performance tbody td')?.textContent).toBe('500');

  suite.network = false;
  await press('Save');
  await says(/stay on this device/);
  suite.network = true;
  // The stored figures are there before the form has its first values.
  suite.try('delay', { match: 'ITEM_DEFAULT', milliseconds: 1500 });
  // The list of unsaved sheets shows while the first values still load. The press below comes in
  // that gap, and `openGrid` has to wait for those values, or they would replace the criteria of
  // the opened grid.
  const secondPage = await open(SalesPlanningComponent);
  await press(/^Port Ellery, East, /);
  await expect.element(cell('Sell-out: Ivy Lane Grocers: Rice')).toHaveValue('500');

  // The server has taken it, and its answer was lost.
  suite.try('half', { match: 'SAVE_PLAN' });
  const saves = () => suite.requests.filter(({ url, body }) => (url + body).includes('SAVE_PLAN')).length;
  const before = saves();
  await press('Submit');
  await press('CANCEL');
  // Cancelling the question must send nothing. The count is compared with `before`, as earlier
  // saves may be in the list.
  expect(saves()).toBe(before);
  await press('Submit');
  await press('YES');
  await says('The plan is submitted.');
  // One more request and not two: the lost answer must not make the form submit the plan again.
  expect(saves()).toBe(before + 1);
  // The value of an input is not part of `textContent`, so 500 has to stand in the grid as plain
  // text.
  await expect.poll(() => secondPage.querySelector('tbody')!.textContent).toContain('500');
  await press('Submit');
  await says('Can not Submit the plan.');
  await press('OK');

  // The second user signs in to the same session, where the plan submitted above is waiting for
  // approval.
  signIn(suite, 'NORA');
  await open(SalesPlanningComponent);
  await press(/^Port Ellery, East/);
  await press('Approve');
  await press('YES');
  await says('The plan is approved.');
});

test('a territory without a submitted plan is refused, and the form stays as it was', async () => {
  const suite = start('OMAR');
  await open(SalesPlanningComponent);
  await press(/^Highbridge/);
  await says('Plan not Submitted.');
  await press('OK');
  await expect.element(button('Territory: Ellery Region')).toBeInTheDocument();
  suite.try('status500', { match: 'GET_PLAN' });
  await press(/^Norwick/);
  await expect.element(page.getByRole('alert')).toBeInTheDocument();
  await expect.element(button('Territory: Ellery Region')).toBeInTheDocument();
  // The same press works after the failure, which also shows that `openGrid` has released its lock
  // against opening twice.
  await press(/^Norwick/);
  await says(/Jonas Weber · Submitted/);
  expect(document.querySelector('.qv-editable-text')).toBeNull();
  await press('Cancel');
  await expect.element(button('Territory: Ellery Region')).toBeInTheDocument();
  // Cancel leads back to the criteria that the user had chosen, not to those of the grid opened
  // from the list.
  await expect.element(button(/^Ellery Region/)).toHaveAttribute('aria-pressed', 'true');
});

test('the stock of a party is entered and found again; Next names what is missing', async () => {
  const suite = start();
  await open(StockSellComponent);
  await press('Next');
  await says('Please choose a customer.');
  await press('Customer: Choose');
  await press(/^Juniper Café/);
  await press('Done');
  const lookupRequest = suite.requests.find(({ url }) => url.includes('AUTO_SEARCH_POPHELP'))!;
  // The pattern fixes the order of the elements. A filled value stands in CDATA, whereas the
  // customer's two elements are empty, since the look-up was opened before a customer was chosen.
  // The host is only a base that lets `URL` parse a relative address.
  expect(new URL(lookupRequest.url, 'http://suite').searchParams.get('PARAMXML')).toMatch(
    /^<Detail1><pos_code><!\[CDATA\[T101]]><\/pos_code><stan_code>.*<prd_code>.*<pos_code_descr>.*<from_date>.*<to_date>.*<sp_name><\/sp_name><sc_code><\/sc_code><\/Detail1>$/,
  );
  await press('Next');
  const sold = cell('Rice, long grain, single: Sell-out');
  await sold.fill('1,200');
  await press('Save');
  await says('The figures are saved.');
  await press('Cancel');
  // Cancel keeps the criteria, so Next opens the same grid without another look-up. The figure
  // typed as "1,200" comes back without its separator.
  await press('Next');
  await expect.element(sold).toHaveValue('1200');
});

test('a negative figure counts as 0, and the form says so until the cell gets another one, also after saving', async () => {
  start();
  await open(SalesPlanningComponent);
  await press('Next');
  const rice = cell('Sell-out: Ivy Lane Grocers: Rice');
  await rice.fill('-5');
  const alert = page.getByRole('alert');
  await expect.element(alert).toHaveTextContent('Sell-out: Ivy Lane Grocers: Rice is 0, because "-5" is not taken.');
  const secondCell = cell('Sell-out: Juniper Café: Rice');
  await secondCell.fill('-9');
  await expect.element(alert).toHaveTextContent('"-9" is not taken');
  // Only the last refused entry shows. Taking 7 removes the entry of the second cell, so the older
  // one of the first cell appears again.
  await secondCell.fill('7');
  await expect.element(rice).toHaveValue('0');
  await expect.element(alert).toHaveTextContent('"-5" is not taken');
  await press('Save');
  await says('The plan is saved.');
  // A plain save leaves refused entries in place; a new figure in the cell or a submission clears
  // them.
  await expect.element(alert).toHaveTextContent('"-5" is not taken');
  await rice.fill('5');
  await expect.element(alert).not.toBeInTheDocument();
});

test('a cell that gets the focus stands above the buttons', async () => {
  const [width, height] = [innerWidth, innerHeight];
  await page.viewport(320, 568);
  // Registered before the form opens, so that the window gets its size back even if a later step
  // fails.
  onTestFinished(() => page.viewport(width, height));
  start();
  const element = await open(SalesPlanningComponent);
  await press('Next');
  const lastCell = cell('Sell-out: Lantern Foods: Rice');
  await expect.element(lastCell).toBeInTheDocument();
  lastCell.element().focus();
  const topOfButtons = () => element.querySelector('qv-common-footer')!.getBoundingClientRect().top;
  // The footer moves the cell in an animation frame after `focusin`, so the position is not final
  // right after `focus()`.
  await expect.poll(() => lastCell.element().getBoundingClientRect().bottom <= topOfButtons()).toBe(true);
});

test('without a network a plan opens as it was last saved, and takes figures', async () => {
  const suite = start();
  await open(SalesPlanningComponent);
  await press('Next');
  const rice = cell('Sell-out: Ivy Lane Grocers: Rice');
  await rice.fill('70');
  await press('Save');
  await says('The plan is saved.');
  // The form asks for the plan again after saving. Cutting the network before that request could
  // leave the older figures as the last ones seen.
  await expect.poll(() => suite.requests.at(-1)!.url).toContain('GET_PLAN');
  suite.network = false;
  await open(SalesPlanningComponent);
  await press('Next');
  await says(/as you last saw them/);
  await expect.element(rice.last()).toHaveValue('70');
  await rice.last().fill('80');
  await press('Save');
  await says(/stay on this device/);
});

test('a plan opens when the suite writes its period as a number', async () => {
  start();
  const askSuite: typeof pageFunctions.askSuite = async (question) =>
    (await pageFunctions.askSuite(question)).replace(/"prd_code":"(\d+)"/g, '"prd_code":$1');
  exportToWindow({ askSuite });
  await open(SalesPlanningComponent);
  await press('Next');
  await expect.element(cell('Sell-out: Ivy Lane Grocers: Rice')).toBeInTheDocument();
});

test('figures that are not saved are discarded when the user confirms it', async () => {
  const drop = vi.fn();
  const sheet = { title: 'Port Ellery', criteria: {} };
  await show(UnsavedSheetsComponent, { sheets: { plan: sheet }, drop });
  await press('Discard Port Ellery');
  await press('CANCEL');
  expect(drop).not.toHaveBeenCalled();
  await press('Discard Port Ellery');
  await press('YES');
  // The event carries the key of the sheet, not its title, and comes once, although the button was
  // pressed twice.
  await expect.poll(() => drop.mock.calls).toEqual([['plan']]);
});

test('a plan that the suite refuses in a record stays unsaved, and one that it accepts without a word is submitted', async () => {
  start();
  // The replacement below reads this variable at each call, so a later assignment changes the
  // answer for a form that is already open.
  let answer = '{"status":"failure","message":"The month is closed."}';
  const askSuite: typeof pageFunctions.askSuite = (question) =>
    question.query?.ACTION === 'SAVE_PLAN' ? Promise.resolve(answer) : pageFunctions.askSuite(question);
  exportToWindow({ askSuite });
  await open(SalesPlanningComponent);
  await press('Next');
  await cell('Sell-out: Ivy Lane Grocers: Rice').fill('50');
  await press('Save');
  await expect.element(page.getByRole('alert')).toHaveTextContent('The month is closed.');
  await open(SalesPlanningComponent);
  await press(/^Port Ellery, East, /);
  await expect.element(cell('Sell-out: Ivy Lane Grocers: Rice')).toHaveValue('50');
  answer = '';
  // Leaves a refused entry behind, so that the last check for an alert proves that submitting
  // clears it.
  await cell('Sell-out: Juniper Café: Rice').fill('-5');
  await press('Submit');
  await press('YES');
  await says('The plan is submitted.');
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument();
  // This second attempt is refused although no SAVE_PLAN has reached the session: the replacement
  // answered them all.
  await press('Submit');
  await says('Can not Submit the plan.');
});

test('a save that the user cancels says that the server has not answered', async () => {
  const suite = start();
  await open(SalesPlanningComponent);
  await press('Next');
  await cell('Sell-out: Ivy Lane Grocers: Rice').fill('30');
  suite.try('never', { match: 'SAVE_PLAN' });
  // Has to come before Save, so that the timers of the save are the fake ones. `shouldAdvanceTime`
  // keeps them running with real time, so other waits still end.
  vi.useFakeTimers({ toFake: ['setTimeout'], shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  await press('Save');
  await expect.poll(() => busyStack.size).toBe(1);
  vi.advanceTimersByTime(8000);
  busyStack.leave('Cancel');
  await says(/The server has not answered yet/);
  await expect.element(cell('Sell-out: Ivy Lane Grocers: Rice')).toHaveValue('30');
});

/**
 * Values are a tenth of the quantities, and the year's target is ten times the month's. The
 * achievements are fixed at 10 and 25, whatever the figures are, so a recalculated one stands out.
 */
const group = (GROUP_CODE: string, MAIN_GRP: string, month: number, year: number, target = 1000): DashboardRow => ({
  ...{ GROUP_CODE, MAIN_GRP, GROUP_DESCR: GROUP_CODE, MONTH_TRGT: target, YTD_TRGT: 10 * target },
  ...{ SELL_OUT_MONTH_QTY: month, SELL_OUT_MONTH_VALUE: month / 10 },
  ...{ SELL_OUT_YTD_QTY: year, SELL_OUT_YTD_VALUE: year / 10, MTH_ACHIEVEMENT: 10, YTD_ACHIEVEMENT: 25 },
});
const groups = [
  group('TEA', 'DRINKS', 1, 30),
  group('JAM', 'FOOD', 2, 20),
  group('DRINKS_TOTAL', 'DRINKS', 0, 0),
  group('MILK', 'DRINKS', 7, 70),
  group('SOAP', ' LN ', 4, 40),
];

test('a plan changes the figures of its group, of the main group and of all', () => {
  // Tea's month goes from 1 to 10, so its year becomes 30 - 1 + 10 = 39. The total of 995 enters
  // the value as 0.995: 3 - 0.1 + 0.995 = 3.895. Against the target of 1000 it gives 99.5 percent.
  const planned = { TEA: { GROUP_CODE: 'TEA', TOTAL: 995, TOTAL_QTY: 10, MKTR: 'V' } };
  const rows = updateActualMonthTotal(groups, planned);
  const figures = ({ SELL_OUT_MONTH_QTY, SELL_OUT_YTD_QTY, SELL_OUT_YTD_VALUE, MTH_ACHIEVEMENT }: DashboardRow) => [
    SELL_OUT_MONTH_QTY,
    SELL_OUT_YTD_QTY,
    Number(SELL_OUT_YTD_VALUE).toFixed(3),
    MTH_ACHIEVEMENT,
  ];
  // Milk stands after the total row, and does not count in it.
  expect([rows[0]!, rows[2]!].map(figures)).toEqual([
    [10, 39, '3.895', 99.5],
    [10, 39, '3.895', 99.5],
  ]);
  // The drinks total of 10 and soap's 4 make 14; tea, jam and milk add nothing of their own. The
  // achievement is the mean of 99.5 and 10, which is 54.75, rounded to 55.
  expect(getGrandTotal(rows, 'SELL_OUT_MONTH_QTY')).toBe(14);
  expect(getGrandTotal(rows, 'MTH_ACHIEVEMENT')).toBe(55);
  expect(getGrandTotal(groups.slice(0, 2), 'MTH_ACHIEVEMENT')).toBe(0);
  // The given rows must stay unchanged: tea still has its month of 1.
  expect(groups[0]!.SELL_OUT_MONTH_QTY).toBe(1);
});

test('after another filter the tile shows the new rows under their month', async () => {
  const dashboardData = signal({ data: groups });
  const filterParameter = signal('REGION=North&PRD_CODE=202703&');
  const element = await show(SellPerformanceComponent, { dashboardData, filterParameter });
  const shown = () => [
    element.querySelector('thead th[colspan]')?.textContent?.trim(),
    element.querySelectorAll('tbody tr').length,
  ];
  expect(shown()).toEqual(['March', 5]);
  // Two rows go in and one shows, because `TO_DISPLAY: 'N'` hides the first.
  dashboardData.set({ data: [{ ...groups[0], TO_DISPLAY: 'N' }, groups[1]!] });
  filterParameter.set('REGION=North&PRD_CODE=202604&');
  await expect.poll(shown).toEqual(['April', 1]);
  // There is no month 13, and the second filter has no period; both give an empty name.
  expect([monthIn('PRD_CODE=202713'), monthIn('X=1')]).toEqual(['', '']);
});

// Months count from 0 in `Date`, so the first case is 10 January 2027. The expected days are the
// first of the month, the Monday of the week and its Sunday. For 30 March that Sunday is 4 April,
// so 31 stands instead.
test.each([
  ['on a Sunday the week began six days before', new Date(2027, 0, 10), [1, 4, 10]],
  ['on a Monday it begins', new Date(2027, 0, 11), [1, 11, 17]],
  ['a week that ends in the next month counts to the end of this one', new Date(2027, 2, 30), [1, 29, 31]],
])('%s', (_, today, expected) => {
  const { date1, date3, toDate } = stockDates(today);
  expect([date1, date3, toDate].map((date) => date.getDate())).toEqual(expected);
});

// Midnight at GMT+1400 is still 31 December in UTC. Converting the moment could thus shift the
// day, so the written date has to count.
test.each(['GMT+1400', 'GMT-1100'])('kept days stay the same for a device that comes from %s', (zone) =>
  expect(writtenDay(`Fri Jan 01 2027 00:00:00 ${zone}`)).toEqual(new Date(2027, 0, 1)),
);
