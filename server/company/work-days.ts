import type { ReportRow, RowValues, WorkSummary } from '../../src/contract/index.ts';
import { day, money, number, rowsOf, text, type Form, type SuiteObject } from './definitions.ts';
import { findMaster, headOf, type SavedRecord } from './records.ts';
import type { User } from './people.ts';
import { dayFromToday } from './samples.ts';

const outlet = text('strg_code', 'Outlet', { hidden: true });
const goods: Form['columns'] = [
  text('item_code', 'Item', { lookup: 'item', required: true, recomputes: true }),
  text('item_descr', 'Description', { fixed: true }),
];
const ofCall = (title: string, key: string, columns: Form['columns']): Form => ({
  title,
  scrFlag: 'T',
  formType: 'SP',
  parentKeyCol: 'strg_code',
  key: ['strg_code', key],
  columns: [outlet, ...columns],
});

/** A salesman's day, entered on the way: today's work summaries count it before it has been sent. */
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
      ...ofCall('Orders', 'item_code', [
        ...goods,
        number('quantity', 'Quantity', { required: true }),
        money('value', 'Value', { required: true }),
      ]),
      dispMetadata: '<item_descr> - <quantity> - <value>',
    },
    { ...ofCall('Samples', 'item_code', [...goods, number('samples', 'Samples')]), dispMetadata: '<item_descr>' },
    { ...ofCall('Displays', 'display', [text('display', 'Display', { required: true })]), dispMetadata: '<display>' },
    {
      title: 'Remarks',
      scrFlag: 'F',
      key: [],
      columns: [text('remarks', 'Remarks', { edit: 'textarea', limit: 500 })],
    },
  ],
  shows: ({ sales_pers }, { code }) => sales_pers === code,
  begin: (formNo, { user }): RowValues => (formNo === 1 ? { event_date: dayFromToday(0), sales_pers: user.code } : {}),
  recompute({ company, rows }) {
    for (const { values } of rowsOf(rows, 4))
      values.cust_name = findMaster(company, 'customer', values.strg_code)?.cust_name ?? '';
    for (const { values } of [...rowsOf(rows, 5), ...rowsOf(rows, 6)])
      values.item_descr = findMaster(company, 'item', values.item_code)?.item_descr ?? '';
  },
};

const goodsOf = (line: number) => `I${2001 + (line % 24)}`;
/** Maya's days of this month. */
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
const planned = 10;
const sum = (values: number[]) => Math.round(values.reduce((total, value) => total + value, 0) * 100) / 100;

/** Totals of a day's report. */
function figuresOf(record: SavedRecord) {
  const lines = rowsOf(record, 5).map(({ values }) => values);
  const codes = (kept: RowValues[]) => [...new Set(kept.map(({ strg_code = '' }) => strg_code))];
  return {
    tc: rowsOf(record, 4).length,
    pc: codes(lines.filter(({ value }) => Number(value) >= 1)).length,
    ordval: sum(lines.map(({ value }) => Number(value))),
    display: rowsOf(record, 7).length,
    tlsd: lines.length,
    Strg_Code: codes(lines).join(),
  };
}

/** The work summaries of a user, from the days that have come to the server. */
export function summariesOf(records: SavedRecord[], { code }: User): Record<WorkSummary, ReportRow[]> {
  const today = dayFromToday(0);
  const mine = records.filter((record) => headOf(record).sales_pers === code);
  const thisMonth = mine.filter((record) => headOf(record).event_date?.slice(3) === today.slice(3));
  // The last report of a day counts, as on the device.
  const days = new Map(thisMonth.map((record) => [headOf(record).event_date, record]));
  let day_tlsd = 0;
  const month = [...days.values()].map((record, index): ReportRow => {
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
  const now = days.get(today) ?? [];
  const { Strg_Code: _, ...figures } = figuresOf(now);
  const lines = rowsOf(now, 5).map(({ values }) => values);
  const booked = [...new Set(lines.map(({ item_descr = '' }) => item_descr))].map((sku_name): ReportRow => {
    const own = lines.filter(({ item_descr }) => item_descr === sku_name);
    const qty_booked = sum(own.map(({ quantity }) => Number(quantity)));
    return { date: today, sku_name, outlet_booked: own.length, qty_booked };
  });
  const open = planned - figures.tc;
  const day: ReportRow[] = [{ To_Calls: planned, ...figures, callbal: open > 0 ? open - 1 : open }];
  const of = (column: string) => sum(month.map((row) => Number(row[column])));
  const outlets = new Set(month.flatMap(({ Strg_Code }) => String(Strg_Code).split(',')).filter(Boolean));
  const totals: ReportRow[] = [
    {
      tc: of('tc'),
      pc: of('pc'),
      ordval: of('ordval'),
      display: of('display'),
      tlsd: month.at(-1)?.tlsd ?? 0,
      eco: outlets.size,
    },
  ];
  const count = (column: string) => sum(booked.map((row) => Number(row[column])));
  return {
    CurrentDayWorkSKUDtlServlet: booked,
    CurrentDaySummaryDetailServlet: day,
    CurrentDayWorkDtlServlet: [{ outlet_booked: count('outlet_booked'), qty_booked: count('qty_booked') }],
    CurrentDaySummaryServlet: day,
    MTDWorkDetailServlet: month,
    MTDWorkSummaryServlet: totals,
    MTDWorkDtlParentServlet: totals,
    MTDWorkParentServlet: totals,
  };
}
