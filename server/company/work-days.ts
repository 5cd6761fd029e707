import type { ReportRow, RowValues, WorkSummary } from '../../src/contract/index.ts';
import { day, money, number, rowsOf, text, type Form, type SuiteObject } from './definitions.ts';
import { findMaster, headOf, type SavedRecord } from './records.ts';
import type { User } from './people.ts';
import { dayFromToday } from './samples.ts';

/** Numbers of the day report's forms. */
const formNos = { calls: 4, orders: 5, samples: 6, displays: 7 };

const outlet = text('strg_code', 'Outlet', { hidden: true });
const goods: Form['columns'] = [
  text('item_code', 'Item', { lookup: 'item', required: true, recomputes: true }),
  text('item_descr', 'Description', { fixed: true }),
];
/** A sub-form of a call, with rows for each visited outlet. */
const callSubForm = (title: string, key: string, columns: Form['columns']): Form => ({
  title,
  scrFlag: 'T',
  formType: 'SP',
  parentKeyCol: 'strg_code',
  key: ['strg_code', key],
  columns: [outlet, ...columns],
});

/** A salesman's report of his day. The device includes it in today's work summaries before it has been sent. */
export const dayReport: SuiteObject = {
  name: 'strg_meet_dcr_realtime_wiz',
  title: 'Day Report',
  type: 'W',
  application: 'SFA',
  rights: { others: 'AEV' },
  prefix: 'D-',
  offline: true,
  summary: 'html',
  forms: [
    {
      title: 'Day',
      scrFlag: 'F',
      key: ['dcr_id'],
      dispMetadata: '<event_date> - <town>',
      columns: [
        text('dcr_id', 'Report', { fixed: true, hidden: true }),
        text('sales_pers', 'Salesman', { fixed: true, hidden: true }),
        day('event_date', 'Date', { required: true }),
        text('town', 'Town'),
      ],
    },
    {
      title: 'Expenses',
      scrFlag: 'T',
      key: ['expense'],
      dispMetadata: '<expense> - <cost>',
      columns: [text('expense', 'For', { required: true }), money('cost', 'Cost', { required: true })],
    },
    {
      title: 'Worked with',
      scrFlag: 'T',
      key: ['person'],
      dispMetadata: '<person>',
      columns: [text('person', 'Name', { required: true })],
    },
    {
      title: 'Calls',
      scrFlag: 'T',
      formType: '3:MP:8',
      key: ['strg_code'],
      dispMetadata: '<cust_name>',
      columns: [
        text('strg_code', 'Outlet', { lookup: 'customer', required: true, recomputes: true }),
        text('cust_name', 'Name', { fixed: true }),
      ],
    },
    {
      ...callSubForm('Orders', 'item_code', [
        ...goods,
        number('quantity', 'Quantity', { required: true }),
        money('value', 'Value', { required: true }),
      ]),
      dispMetadata: '<item_descr> - <quantity> - <value>',
    },
    { ...callSubForm('Samples', 'item_code', [...goods, number('samples', 'Samples')]), dispMetadata: '<item_descr>' },
    {
      ...callSubForm('Displays', 'display', [text('display', 'Display', { required: true })]),
      dispMetadata: '<display>',
    },
    {
      title: 'Remarks',
      scrFlag: 'F',
      key: [],
      columns: [text('remarks', 'Remarks', { edit: 'textarea', limit: 500 })],
    },
  ],
  isVisibleTo: ({ sales_pers }, { code }) => sales_pers === code,
  initialValues: (formNo, { user }): RowValues =>
    formNo === 1 ? { event_date: dayFromToday(0), sales_pers: user.code } : {},
  recompute({ company, rows }) {
    for (const { values } of rowsOf(rows, formNos.calls))
      values.cust_name = findMaster(company, 'customer', values.strg_code)?.cust_name ?? '';
    for (const { values } of [...rowsOf(rows, formNos.orders), ...rowsOf(rows, formNos.samples)])
      values.item_descr = findMaster(company, 'item', values.item_code)?.item_descr ?? '';
  },
};

const goodsOf = (line: number) => `I${2001 + (line % 24)}`;
/** Maya's reports of this month. */
export const workDays = (): RowValues[][][] =>
  Array.from({ length: new Date().getDate() }, (_, index) => {
    const outlets = Array.from({ length: 4 + (index % 3) }, (__, call) => `C${1001 + ((index * 4 + call) % 24)}`);
    const ordered = outlets.filter((___, call) => call % 3 !== 2);
    return [
      [
        {
          dcr_id: `D-${1001 + index}`,
          sales_pers: 'MAYA',
          event_date: dayFromToday(index + 1 - new Date().getDate()),
          town: 'Port Ellery',
        },
      ],
      [],
      [],
      outlets.map((strg_code) => ({ strg_code })),
      ordered.flatMap((strg_code, call) => [
        { strg_code, item_code: goodsOf(index + call), quantity: '12', value: `${80 + 15 * call}.00` },
        { strg_code, item_code: goodsOf(index + call + 7), quantity: '5', value: `${40 + 5 * index}.00` },
      ]),
      [],
      ordered.slice(0, 1).map((strg_code) => ({ strg_code, display: 'Counter stand' })),
      [{ remarks: '' }],
    ];
  });

/** Number of outlets that a salesman is to visit in a day. */
const plannedCalls = 10;
const sum = (values: number[]) => Math.round(values.reduce((total, value) => total + value, 0) * 100) / 100;

/**
 * Totals of a day's report: `tc` visited outlets, `pc` those that ordered, `ordval` the value of the orders, `tlsd` the
 * number of order lines, `Strg_Code` the outlets that ordered.
 */
function figuresOf(record: SavedRecord) {
  const lines = rowsOf(record, formNos.orders).map(({ values }) => values);
  const codes = (rowList: RowValues[]) => [...new Set(rowList.map(({ strg_code = '' }) => strg_code))];
  return {
    tc: rowsOf(record, formNos.calls).length,
    pc: codes(lines.filter(({ value }) => Number(value) >= 1)).length,
    ordval: sum(lines.map(({ value }) => Number(value))),
    display: rowsOf(record, formNos.displays).length,
    tlsd: lines.length,
    Strg_Code: codes(lines).join(),
  };
}

/** The user's reports of this month, by day. The last report of a day counts, as on the device. */
function reportsOfMonth(records: SavedRecord[], { code }: User): Map<string | undefined, SavedRecord> {
  const month = dayFromToday(0).slice(3);
  const reports = records.filter((record) => {
    const { event_date, sales_pers } = headOf(record);
    return sales_pers === code && event_date?.slice(3) === month;
  });
  return new Map(reports.map((record) => [headOf(record).event_date, record]));
}

/** A row for each report. `day_tlsd` adds up the order lines so far, `tlsd` is their average for a day. */
function dayRows(reports: Iterable<SavedRecord>): ReportRow[] {
  let day_tlsd = 0;
  return [...reports].map((record, index) => {
    const { tlsd, ...figures } = figuresOf(record);
    day_tlsd += tlsd;
    const day_count = index + 1;
    return {
      event_date: headOf(record).event_date!,
      ...figures,
      day_tlsd,
      day_count,
      tlsd: sum([day_tlsd / day_count]),
    };
  });
}

/** Totals of the rows of a month. `eco` is the number of outlets that have ordered. */
function totalOfMonth(days: ReportRow[]): ReportRow {
  const total = (column: string) => sum(days.map((row) => Number(row[column])));
  const outlets = new Set(days.flatMap(({ Strg_Code }) => String(Strg_Code).split(',')).filter(Boolean));
  return {
    tc: total('tc'),
    pc: total('pc'),
    ordval: total('ordval'),
    display: total('display'),
    tlsd: days.at(-1)?.tlsd ?? 0,
    eco: outlets.size,
  };
}

/** Today's visits, beside those that were planned. `callbal` is the number that is left after the present visit. */
function visitsOfToday(report: SavedRecord): ReportRow {
  const { Strg_Code: _, ...figures } = figuresOf(report);
  const missingCalls = plannedCalls - figures.tc;
  return { To_Calls: plannedCalls, ...figures, callbal: missingCalls > 0 ? missingCalls - 1 : missingCalls };
}

/** A row for each item that was ordered today. */
function itemsOfToday(report: SavedRecord): ReportRow[] {
  const lines = rowsOf(report, formNos.orders).map(({ values }) => values);
  return [...new Set(lines.map(({ item_descr = '' }) => item_descr))].map((sku_name) => {
    const ownLines = lines.filter(({ item_descr }) => item_descr === sku_name);
    const qty_booked = sum(ownLines.map(({ quantity }) => Number(quantity)));
    return { date: dayFromToday(0), sku_name, outlet_booked: ownLines.length, qty_booked };
  });
}

/** Work summaries of a user, from the reports that the server has. */
export function summariesOf(records: SavedRecord[], user: User): Record<WorkSummary, ReportRow[]> {
  const reports = reportsOfMonth(records, user);
  const todaysReport = reports.get(dayFromToday(0)) ?? [];
  const items = itemsOfToday(todaysReport);
  const totalOfItems = (column: string) => sum(items.map((row) => Number(row[column])));
  const visits = [visitsOfToday(todaysReport)];
  const days = dayRows(reports.values());
  const month = [totalOfMonth(days)];
  return {
    CurrentDayWorkSKUDtlServlet: items,
    CurrentDaySummaryDetailServlet: visits,
    CurrentDayWorkDtlServlet: [
      { outlet_booked: totalOfItems('outlet_booked'), qty_booked: totalOfItems('qty_booked') },
    ],
    CurrentDaySummaryServlet: visits,
    MTDWorkDetailServlet: days,
    MTDWorkSummaryServlet: month,
    MTDWorkDtlParentServlet: month,
    MTDWorkParentServlet: month,
  };
}
