import { formatDate, parseDate, VeltoConstants } from '../../base/index.ts';
import type { Cell, ReportRow, TransactionRow, WorkSummary } from '../../contract/index.ts';

/** A day's work as it was entered on the device. */
export interface DayWork {
  /** The day in capital letters, as the server writes it. */
  date: string;
  savedAt: number;
  rows: TransactionRow[];
}

/** Numbers of the forms in which a day's work is entered: calls, order lines and displays. */
const callForm = 4;
const lineForm = 5;
const displayForm = 7;

const numberOf = (cell: Cell | undefined): number => Number(String(cell ?? '').replaceAll(',', '')) || 0;
const twoDecimals = (value: number): number => Math.round((value + Number.EPSILON) * 100) / 100;

/** The rows of a form, without deleted ones, which stay in the transaction with a mark. */
const rowsOf = ({ rows }: DayWork, form: number): TransactionRow['values'][] =>
  rows
    .filter(({ formNo, selected, state }) => formNo === form && selected !== 'N' && state?.updateFlag !== 'D')
    .map(({ values }) => values);

/**
 * The figures of a day: `tc` calls, `pc` outlets with an order that has a value, `ordval` the value of all orders,
 * `display` displays, `lines` order lines, and `codes` the codes of all outlets with order lines. In the server's
 * summaries, `tlsd` is the number of order lines: of a day, or on average for each day of a month.
 */
export function figuresOf(work: DayWork) {
  const lines = rowsOf(work, lineForm);
  const outlets = (ofLines: typeof lines) => [
    ...new Set(ofLines.map(({ strg_code = '' }) => strg_code).filter(Boolean)),
  ];
  return {
    tc: rowsOf(work, callForm).length,
    pc: outlets(lines.filter(({ value }) => Math.trunc(numberOf(value)) > 0)).length,
    ordval: twoDecimals(lines.reduce((sum, { value }) => sum + numberOf(value), 0)),
    display: rowsOf(work, displayForm).length,
    lines: lines.length,
    codes: outlets(lines).join(),
  };
}

/** One row for each ordered item of the day. It keeps the other columns of the item's row in the server's summary. */
export function itemRows(work: DayWork, summaryRows: readonly ReportRow[] = []): ReportRow[] {
  const items = new Map<string, ReportRow>();
  const lines = rowsOf(work, lineForm);
  // A line that was entered without a network may lack the item's name. Another line of the same item may have it.
  const names = new Map(lines.filter((line) => line.item_descr).map((line) => [line.item_code, line.item_descr]));
  for (const { item_descr, item_code = '', quantity } of lines) {
    const sku_name = (item_descr || names.get(item_code) || item_code).replaceAll('*', '').trim();
    const summaryRow = summaryRows.find((row) => row.sku_name === sku_name);
    const row = items.get(sku_name) ?? { ...summaryRow, date: work.date, sku_name, outlet_booked: 0, qty_booked: 0 };
    row.outlet_booked = numberOf(row.outlet_booked) + 1;
    row.qty_booked = numberOf(row.qty_booked) + numberOf(quantity);
    items.set(sku_name, row);
  }
  return [...items.values()];
}

function daySummary(work: DayWork, [row, ...others]: readonly ReportRow[]): ReportRow[] {
  const { lines: tlsd, codes: _, ...figures } = figuresOf(work);
  const callsLeft = numberOf(row?.To_Calls) - figures.tc;
  // The suite counts the current call as made.
  const balance: ReportRow = row?.To_Calls === undefined ? {} : { callbal: callsLeft > 0 ? callsLeft - 1 : callsLeft };
  return [{ ...row, ...figures, tlsd, ...balance }, ...others];
}

function dayTotals(work: DayWork, [row, ...others]: readonly ReportRow[]): ReportRow[] {
  const items = itemRows(work);
  const sum = (column: string) => items.reduce((total, item) => total + numberOf(item[column]), 0);
  return [{ ...row, outlet_booked: sum('outlet_booked'), qty_booked: sum('qty_booked') }, ...others];
}

/** Parses a day in any of the patterns that occur in summaries and transactions; null for other texts. */
function dayOf(text: string): Date | null {
  for (const pattern of [VeltoConstants.displayDateFormat, VeltoConstants.applDateFormat, 'dd-MMM-yyyy'])
    try {
      return parseDate(text, pattern);
    } catch {
      // The next pattern may fit.
    }
  return null;
}

const isSameDay = (one: string, other: string): boolean =>
  one.toUpperCase() === other.toUpperCase() || (dayOf(one) ?? NaN).valueOf() === dayOf(other)?.valueOf();

/** A day of a month's summary. */
interface MonthDay {
  row: ReportRow;
  /** Number of the day's own order lines. The row's `day_tlsd` is the sum of the month up to this day. */
  lines: number;
}

const monthDaysOf = (rows: readonly ReportRow[]): MonthDay[] =>
  rows.map((row, index) => ({ row, lines: numberOf(row.day_tlsd) - numberOf(rows[index - 1]?.day_tlsd) }));

/** Returns the rows of a month's days, with new sums from the day at `firstChanged` on. */
function rowsWithSums(days: readonly MonthDay[], firstChanged: number): ReportRow[] {
  const rows = days.slice(0, firstChanged).map(({ row }) => row);
  for (const { row, lines } of days.slice(firstChanged)) {
    const previousRow = rows.at(-1);
    const day_tlsd = numberOf(previousRow?.day_tlsd) + lines;
    const day_count = numberOf(previousRow?.day_count) + 1;
    rows.push({ ...row, day_tlsd, day_count, tlsd: twoDecimals(day_tlsd / day_count) });
  }
  return rows;
}

/** Adds a day's work to the rows of a month, one for each day. It replaces the day's row if there is one. */
function addDay(rows: readonly ReportRow[], work: DayWork): ReportRow[] {
  const { lines, codes, ...figures } = figuresOf(work);
  const days = monthDaysOf(rows);
  const existingIndex = rows.findIndex(({ event_date }) => isSameDay(String(event_date), work.date));
  const row = { ...rows[existingIndex], ...figures, event_date: work.date, Strg_Code: codes };
  if (existingIndex >= 0) {
    days[existingIndex] = { row, lines };
    return rowsWithSums(days, existingIndex);
  }
  const isLater = ({ event_date }: ReportRow) => (dayOf(String(event_date)) ?? 0) > (dayOf(work.date) ?? Infinity);
  const laterIndex = rows.findIndex(isLater);
  const newIndex = laterIndex >= 0 ? laterIndex : rows.length;
  return rowsWithSums(days.toSpliced(newIndex, 0, { row, lines }), newIndex);
}

function monthTotals(days: readonly ReportRow[], [row, ...others]: readonly ReportRow[]): ReportRow[] {
  const sum = (column: string) => twoDecimals(days.reduce((total, day) => total + numberOf(day[column]), 0));
  const codes = days.flatMap(({ Strg_Code }) => String(Strg_Code ?? '').split(',')).map((code) => code.trim());
  const totals = { tc: sum('tc'), pc: sum('pc'), ordval: sum('ordval'), display: sum('display') };
  // Number of outlets with order lines in the month.
  const eco = new Set(codes.filter(Boolean)).size;
  return [{ ...row, ...totals, tlsd: days.at(-1)?.tlsd ?? 0, eco }, ...others];
}

/** Adds work that the server did not know to the rows of a summary. `month` has the rows of all days with this work. */
type Patch = (rows: readonly ReportRow[], works: readonly DayWork[], month: readonly ReportRow[]) => ReportRow[];

/** Adds only today's work. Yesterday's report that is entered late does not count for today. */
const ofToday =
  (patch: (work: DayWork, rows: readonly ReportRow[]) => ReportRow[]): Patch =>
  (rows, works) => {
    const today = works.find(({ date }) => dayOf(date)?.toDateString() === new Date().toDateString());
    return today ? patch(today, rows) : [...rows];
  };
const ofMonth: Patch = (rows, works, month) => (works.length && month.length ? monthTotals(month, rows) : [...rows]);

/** By summary, named as the server's data source. "SKU" means items, "MTD" the month to date. */
const patches: Record<WorkSummary, Patch> = {
  CurrentDayWorkSKUDtlServlet: ofToday(itemRows),
  CurrentDaySummaryDetailServlet: ofToday(daySummary),
  CurrentDayWorkDtlServlet: ofToday(dayTotals),
  CurrentDaySummaryServlet: ofToday(daySummary),
  MTDWorkDetailServlet: (rows, works) => {
    const currentMonth = formatDate(new Date(), 'yyyyMM');
    const isOfCurrentMonth = ({ date }: DayWork) => formatDate(dayOf(date) ?? new Date(), 'yyyyMM') === currentMonth;
    return works.filter(isOfCurrentMonth).reduce(addDay, [...rows]);
  },
  MTDWorkSummaryServlet: ofMonth,
  MTDWorkDtlParentServlet: ofMonth,
  MTDWorkParentServlet: ofMonth,
};

/**
 * Returns the rows of a summary with the work that the server did not know when it answered. The stored answer does not
 * change, so that a day which is saved again replaces its earlier version.
 */
export const updateJsonFromXmlValues = (
  summary: WorkSummary,
  rows: readonly ReportRow[],
  works: readonly DayWork[],
  month: readonly ReportRow[] = [],
): ReportRow[] => patches[summary](rows, works, month);
