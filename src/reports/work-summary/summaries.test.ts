/*
 * Checks how work entered on the device is merged into the rows of the server's summaries. Small
 * builders make transaction rows and days, and the shared `work` and `month` serve several tests,
 * which works because merging returns new rows. The clock stands on 12 March 2024, so `work`
 * counts as today's.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ReportRow, TransactionRow } from '../../contract/index.ts';
import { updateJsonFromXmlValues, type DayWork } from './summaries.ts';

const row = (formNo: number, values: Record<string, string> = {}, updateFlag = 'A'): TransactionRow => ({
  formNo,
  domId: 1,
  dbId: '',
  state: { selected: 'Y', updateFlag, status: 'N', pkNames: [] },
  values,
});
/**
 * An omitted flag arrives as undefined, so the default "A" of `row` applies.
 */
const line = (item_descr: string, quantity: string, strg_code: string, value: string, updateFlag?: string) =>
  row(5, { item_descr, quantity, strg_code, value }, updateFlag);

const day = (date: string, ...rows: TransactionRow[]): DayWork => ({ date, savedAt: 0, rows });
/**
 * Gives 4 calls, 4 order lines, 1 display and a value of 40 + 0.5 + 0.9 + 0 = 41.4. Only C1 counts
 * as an outlet with a valued order, since 0.9 is cut to 0. The line marked "D" is left out
 * everywhere.
 */
const work = day(
  '12-MAR-2024',
  ...Array.from({ length: 4 }, () => row(4)),
  line('Tea*', '2', 'C1', '40'),
  line('Tea*', '3', 'C1', '0.5'),
  line('Tea', '5', 'C2', '0.9'),
  line('Rice', '1', 'C2', '0'),
  line('Rice', '7', 'C9', '900', 'D'),
  row(7),
);

beforeEach(() => {
  // Only the date is faked, so timers keep running. Months count from 0, so 2 is March.
  vi.useFakeTimers({ now: new Date(2024, 2, 12, 15), toFake: ['Date'] });
  return () => void vi.useRealTimers();
});

test('items of the day stand in one row each, and what was taken out again does not count', () => {
  const summaryRows: ReportRow[] = [{ sku_name: 'Tea', unit: 'Box', qty_booked: 99 }, { sku_name: 'Old' }];
  // "Tea*" and "Tea" are one item once the star is removed: three lines, 2 + 3 + 5 = 10. The unit
  // survives from the server's row, but its quantity of 99 is replaced, and "Old" has no line
  // today.
  expect(updateJsonFromXmlValues('CurrentDayWorkSKUDtlServlet', summaryRows, [work])).toEqual([
    { date: '12-MAR-2024', sku_name: 'Tea', unit: 'Box', outlet_booked: 3, qty_booked: 10 },
    { date: '12-MAR-2024', sku_name: 'Rice', outlet_booked: 1, qty_booked: 1 },
  ]);
});

test('an item whose name only some lines know stands in one row, one without a name under its code', () => {
  const lines = ['P1', 'P2', 'P1'].map((item_code) => row(5, { item_code, quantity: '1' }));
  // The name is known only to the last line, yet the first line with code P1 must find it too.
  lines[2]!.values.item_descr = 'Tea';
  const items = updateJsonFromXmlValues('CurrentDayWorkSKUDtlServlet', [], [day('12-MAR-2024', ...lines)]);
  expect(items.map(({ sku_name, qty_booked }) => [sku_name, qty_booked])).toEqual([
    ['Tea', 2],
    ['P2', 1],
  ]);
});

// One more call is taken off while some are left: 10 - 4 = 6 gives 5. Zero and negative results
// stay as they are.
test.each([
  [10, 5],
  [4, 0],
  [3, -1],
])('of %d planned calls four are made: %d are left', (To_Calls, callbal) => {
  const [summary] = updateJsonFromXmlValues('CurrentDaySummaryServlet', [{ To_Calls, town: 'X' }], [work]);
  expect(summary).toEqual({ To_Calls, town: 'X', tc: 4, pc: 1, ordval: 41.4, display: 1, tlsd: 4, callbal });
});

test("a late report of yesterday leaves today's summary as the server told it", () => {
  const late = { ...work, date: '11-MAR-2024' };
  expect(updateJsonFromXmlValues('CurrentDaySummaryServlet', [{ tc: 7 }], [late])).toEqual([{ tc: 7 }]);
  expect(updateJsonFromXmlValues('MTDWorkDetailServlet', [], [day('12-FEB-2024')])).toEqual([]);
});

/**
 * `day_tlsd` is a running sum, so the second day has 20 - 9 = 11 lines of its own, and `tlsd` is
 * 20 / 2 = 10.
 */
const month: ReportRow[] = [
  { event_date: '10-MAR-2024', tc: 5, pc: 2, ordval: 100, tlsd: 9, day_tlsd: 9, day_count: 1, Strg_Code: 'C1,C5' },
  { event_date: '11-MAR-2024', tc: 5, pc: 2, ordval: 50, tlsd: 10, day_tlsd: 20, day_count: 2, Strg_Code: 'C5' },
];
const addTo = (rows: ReportRow[], ...works: DayWork[]) => updateJsonFromXmlValues('MTDWorkDetailServlet', rows, works);

test('a new day joins the month; saved again it takes its own place', () => {
  const once = addTo(month, work);
  expect(once).toHaveLength(3);
  // The sum grows to 20 + 4 = 24, over three days an average of 8.
  expect(once[2]).toMatchObject({
    event_date: '12-MAR-2024',
    tc: 4,
    day_tlsd: 24,
    day_count: 3,
    tlsd: 8,
    Strg_Code: 'C1,C2',
  });
  expect(addTo(once, work)).toEqual(once);
});

test('a day before the last one moves the sums behind it, not their own lines', () => {
  const changed = addTo(month, { ...work, date: '10-MAR-2024' });
  // The first day now has 4 lines. The second keeps its own 11, so its sum is 15 and its average
  // 7.5.
  expect(changed.map(({ day_tlsd, day_count, tlsd }) => [day_tlsd, day_count, tlsd])).toEqual([
    [4, 1, 4],
    [15, 2, 7.5],
  ]);
});

test('a day that was missing takes its place between the others', () => {
  const [first, last] = month;
  const rows = addTo([first!, { ...last, event_date: '12-MAR-2024' }], { ...work, date: '11-MAR-2024' });
  // The new day adds 4 lines to 9. The day behind it still adds 11, which gives 24 over three
  // days.
  expect(rows.map(({ event_date, day_tlsd, day_count, tlsd }) => [event_date, day_tlsd, day_count, tlsd])).toEqual([
    ['10-MAR-2024', 9, 1, 9],
    ['11-MAR-2024', 13, 2, 6.5],
    ['12-MAR-2024', 24, 3, 8],
  ]);
});

test("a month's totals count each outlet once", () => {
  const days = addTo(month, work);
  const [totals] = updateJsonFromXmlValues('MTDWorkSummaryServlet', [{ tc: 10, site: 'S1' }], [work], days);
  // Sums run over the three days, such as 5 + 5 + 4 = 14 calls, and replace the server's 10. C1,
  // C5 and C2 make three outlets, and `tlsd` is the last day's average.
  expect(totals).toEqual({ site: 'S1', tc: 14, pc: 5, ordval: 191.4, display: 1, tlsd: 8, eco: 3 });
});
