/*
 * Checks the tiles about a salesperson's day and about a customer by rendering them in a browser,
 * and the counting pipe and the storage service by calling them directly. The helpers `tile`,
 * `day` and `customer` build small data that the tests then vary. A test may show a component
 * several times, and each step then looks at the latest state of the page.
 */
import { show, startPage } from '../../../core/for-tests.ts';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { CustomerCard, SalesDay } from '../../../../contract/index.ts';
import { CustomerHistoryComponent } from './customer-history.ts';
import { StoragePathService } from './storage-path.ts';
import { SummaryCountPipe } from './summary-count.ts';
import { SummaryTimelineComponent } from './summary-timeline.ts';
import { UserInfoComponent } from './user-info.ts';
import { VisitSummaryComponent } from './visit-summary.ts';

// With `void` the hook returns nothing, so Vitest has no promise to await and no function to run
// as a clean-up.
beforeEach(() => void startPage());
afterEach(() => {
  // Puts back `window.alert`, which one of the tests replaces.
  vi.restoreAllMocks();
  // The storage test writes this record; left behind, it would be read by whatever runs next in
  // the same browser page.
  localStorage.removeItem('CUSTOMER_INFO');
});

/**
 * Three calls, two missed ones, a number and a null. The pipe compares keys as text, so the number
 * 1 must be found by the key "1", and its label shows that the text comes from the other field.
 */
const records = ['CALL', 'CALL', 'MISSED', 'CALL', 'MISSED', 1, null].map((KEY) => ({
  KEY,
  LABEL: KEY === 1 ? 'TRIP' : KEY,
}));
// Three calls get a plural S, while MISSED takes none even for two records. Keys without records
// leave no stray comma, the empty key after "CALL," matches nothing, and an empty list of keys
// gives an empty text.
test.each([
  ['CALL,MISSED', '3 CALLS, 2 MISSED'],
  ['NONE,1,OTHER', '1 TRIP'],
  ['CALL,', '3 CALLS'],
  ['', ''],
])('records counted by "%s"', (keys, text) =>
  expect(new SummaryCountPipe().transform(records, keys, 'KEY', 'LABEL')).toBe(text),
);

const visits = (count: number) =>
  Array.from({ length: count }, () => ({ OPTION_NAME: 'Shops', OPTION_VALUE: 1, OPTION_TYPE: 'G' }));
// One and three blocks share the full width, but five get a quarter each and not a fifth. A pixel
// is taken off in each case.
test.each([
  [1, 'calc(100% - 1px)'],
  [3, 'calc(33.33% - 1px)'],
  [5, 'calc(25% - 1px)'],
])('each of %i blocks is %s wide', async (count, width) => {
  const element = await show(VisitSummaryComponent, { todaysCallInfo: { VISIT_SUMMARY: visits(count) } });
  // Only the first block is measured.
  expect(element.querySelector<HTMLElement>('.qv-visit-block')!.style.width).toBe(width);
});

/**
 * The nesting matters: the tiles read their content from `data.data`. The column group supplies
 * the link, with `id` as the column whose value is passed on and `link_metadata` as the target.
 */
const tile = (data: object) => ({
  id: 't',
  kind: 't',
  column_group: [{ id: 'CUST_CODE', link_metadata: 'card' }],
  data: { data },
});
/**
 * With 0 unlisted visits and no missed event the day counts as planned. `rest` is spread last, so
 * a given EVENTS replaces the list here instead of adding to it.
 */
const day = (unlisted: number, rest: Partial<SalesDay> = {}): SalesDay => ({
  VISIT_SUMMARY: [{ OPTION_NAME: 'Unlisted', OPTION_VALUE: unlisted, OPTION_TYPE: 'U' }],
  EVENTS: [{ EVENT_TIME: '09:05 PM', CUST_TYPE: 'G', CUST_TYPE_DESCR: 'GROCER', CUST_CODE: 'C1', CUST_NAME: 'Quay' }],
  COUNTED_TYPES: 'G',
  ...rest,
});

test('a day says whether it went by its plan, and leads to its customers', async () => {
  const onDrillDown = vi.fn();
  // 600 is above the 480 pixels from which the wide layout applies, and only that layout has the
  // classes `meetTime` and `amPm` queried below.
  const element = await show(SummaryTimelineComponent, { dashboardData: tile(day(0)), elWidth: 600, onDrillDown });
  expect(element.querySelector('#asperplan')).toHaveTextContent('As per plan');
  // The time is cut after five characters, so the blank stays with the second part.
  expect(['.meetTime', '.amPm'].map((name) => element.querySelector(name)!.textContent)).toEqual(['09:05', ' PM']);
  // The name lies in the summary of the entry and the button in its body, hence the click on the
  // name first.
  await page.getByText('Quay', { exact: true }).click();
  await page.getByRole('button', { name: 'More about Quay' }).click();
  expect(onDrillDown).toHaveBeenCalledWith(expect.objectContaining({ linkMetadata: 'card', value: 'C1' }));
  // Two unlisted visits are enough to break the plan, although no call was missed.
  await show(SummaryTimelineComponent, { dashboardData: tile(day(2, { CALL_RESULT_DESCR: 'Two more' })) });
  expect(document.querySelector('#notasperplan')).toHaveTextContent('Two more');
  // A missed call counts against the plan, and one without a time hides no other.
  const missed = { CUST_TYPE: 'MISSED', CUST_TYPE_DESCR: 'MISSED', CUST_CODE: 'C2', CUST_NAME: 'Dock' };
  // The unlisted count stays 0 here, so only the missed event can change the outcome. It has no
  // EVENT_TIME, which the tile must show as an empty text.
  const withMissed = day(0, { CALL_RESULT_DESCR: 'One missed', EVENTS: [missed, ...day(0).EVENTS] });
  await show(SummaryTimelineComponent, { dashboardData: tile(withMissed) });
  expect(document.querySelector('#notasperplan')).toHaveTextContent('One missed');
  expect([...document.querySelectorAll('li b')].map(({ textContent }) => textContent)).toEqual(['Dock', 'Quay']);
});

/**
 * Has neither calls nor courses, so the history of either kind is empty. The phone detail has an
 * empty text, and the test below looks for "NA" in the tile.
 */
const customer = (CUST_CODE: string): CustomerCard => ({
  ...{ CUST_CODE, CUST_NAME: 'Quay', CURR_STATUS: 'Y' },
  SECTIONS: [
    { kind: 'icon', icon: 'phone', detail: [{ type: 'text', displayVal: '' }] },
    { kind: 'deactivate', detail: [{ type: 'text', value: 'Deactivate' }] },
    {
      kind: 'choice',
      choices: [
        { id: 'CALL_HISTORY', value: 'Calls' },
        { id: 'COURSE_HISTORY', value: 'Courses' },
      ],
    },
  ],
});

test('a customer is deactivated at once, unless the server refuses; the chosen part stays chosen', async () => {
  // A real alert would block the page until somebody closes it; the spy also keeps the message for
  // the check below.
  const alert = vi.spyOn(window, 'alert').mockReturnValue();
  const onRowSelect = vi.fn();
  const element = await show(UserInfoComponent, { dashboardData: tile(customer('C1013')), onRowSelect });
  expect(onRowSelect).toHaveBeenCalledWith(expect.objectContaining({ CUST_CODE: 'C1013' }));
  expect(element).toHaveTextContent('NA');
  await page.getByRole('button', { name: 'Deactivate' }).click();
  // The refusal arrives some time after the click, so the collected alert texts are polled.
  await expect.poll(() => alert.mock.calls.flat().join()).toContain('is on hold');
  await expect.element(page.getByRole('button', { name: 'Deactivate' })).toHaveAttribute('aria-pressed', 'false');
  // Chosen while the first customer shows. The second one is then expected to open with the
  // courses, without another choice.
  await page.getByLabelText('Show').selectOptions('Courses');
  await show(UserInfoComponent, { dashboardData: tile(customer('C1001')) });
  await expect.element(page.getByText('No courses yet')).toBeVisible();
  await page.getByRole('button', { name: 'Deactivate' }).click();
  await expect.element(page.getByRole('button', { name: /Use again/ })).toBeEnabled();
});

test('of more than two courses the others show when the user wants them', async () => {
  const courseHistory = ['One', 'Two', 'Three'].map((COURSE_NAME) => ({ COURSE_NAME, COURSE_DATE: '' }));
  const [template, callHistory] = ['COURSE_HISTORY', [{ CALL_DATE: 'today' }]];
  // Two courses are exactly the limit, so no button may appear. The calls are passed as well and
  // must not show under this template.
  await show(CustomerHistoryComponent, { template, callHistory, courseHistory: courseHistory.slice(1) });
  expect(page.getByRole('button').query()).toBeNull();
  await show(CustomerHistoryComponent, { template, callHistory, courseHistory });
  // `query` looks once and does not wait, which suits a check that something is absent.
  expect(page.getByText('Three').query()).toBeNull();
  await page.getByRole('button', { name: 'Show More' }).click();
  await expect.element(page.getByText('Three')).toBeVisible();
  await expect.element(page.getByRole('button', { name: 'Show Less' })).toBeVisible();
});

test('fields of a stored record are kept beside each other', () => {
  const storage = new StoragePathService();
  // A blank text counts as no record, so reading a field gives an empty text and the next write
  // starts a new record.
  localStorage.setItem('CUSTOMER_INFO', '  ');
  expect(storage.getItem('CUSTOMER_INFO~A')).toBe('');
  storage.setItem('CUSTOMER_INFO~A', 1);
  storage.setItem('CUSTOMER_INFO~B', 'two');
  // The second write has to read the record and merge into it; otherwise only B would be left.
  expect(localStorage.getItem('CUSTOMER_INFO')).toBe('{"A":1,"B":"two"}');
  // The number comes back as a number because the record is JSON. A field that an existing record
  // lacks is undefined, not an empty text.
  expect([storage.getItem('CUSTOMER_INFO~A'), storage.getItem('CUSTOMER_INFO~C')]).toEqual([1, undefined]);
});
