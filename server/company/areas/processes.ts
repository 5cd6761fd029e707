/*
 * Defines two processes that the user starts from a form: closing a month and posting the stock of
 * a site. In both, `recompute` counts records of another object and shows the number in a fixed
 * column before the start. The month-end also asks for confirmation with `startWarning`, and its
 * `check` looks through the earlier closings to refuse a month that is closed already. Neither
 * process has first records.
 */
import type { RowValues } from '../../../src/contract/index.ts';
import { list, number, rowsOf, text, type Area, type SuiteObject } from '../definitions.ts';
import { headOf, recordsOf } from '../records.ts';

/**
 * Keys have two digits, as in '01' for January and '12' for December. The same text is saved in a
 * closing and compared in `check`.
 */
const months = Object.fromEntries(
  [
    'January',
    'February',
    'March',
    'April',
    'May',
    'June',
    'July',
    'August',
    'September',
    'October',
    'November',
    'December',
  ].map((name, index) => [String(index + 1).padStart(2, '0'), name]),
);
/**
 * The codes are compared with the `site` of stock movements, so they have to be the same there.
 */
const sites = { S001: 'Harbour Depot', S002: 'North Market, Hall 2' };

const monthEnd: SuiteObject = {
  name: 'month_end',
  title: 'Month-end',
  type: 'P',
  application: 'SFA',
  rights: { OMAR: '*' },
  prefix: 'ME-',
  summary: 'html',
  duration: 4000,
  forms: [
    {
      title: 'Month',
      scrFlag: 'F',
      key: ['closing_no'],
      keyInfo: 'month,year',
      columns: [
        text('closing_no', 'Closing', { fixed: true, hidden: true }),
        list('month', 'Month', months, { required: true, recomputes: true }),
        number('year', 'Year', { required: true }),
        text('open_orders', 'Open orders', { fixed: true }),
      ],
    },
  ],
  initialValues: (): RowValues => ({ year: String(new Date().getFullYear()) }),
  // The count is taken once, before the loop, as it doesn't depend on the row.
  recompute({ company, rows }) {
    // All open orders count, whatever the month.
    const open = recordsOf(company, 'sales_order')
      .map(headOf)
      .filter(({ order_status }) => order_status === 'O');
    for (const { values } of rowsOf(rows, 1)) values.open_orders = String(open.length);
  },
  // Needs a row in form 1 with a month: '02' puts "February" into the question.
  startWarning: ({ rows }) => `Nobody can post in ${months[rowsOf(rows, 1)[0]!.values.month ?? '']} afterwards. Go on?`,
  // An empty list means that there is no objection.
  check({ company, rows }) {
    const { month, year } = rowsOf(rows, 1)[0]!.values;
    // Month and year must both match, as text: a closing of '03' in one year doesn't block '03' in
    // the next.
    const isClosed = recordsOf(company, 'month_end')
      .map(headOf)
      .some((closing) => closing.month === month && closing.year === year);
    return isClosed ? [{ id: 'CLOSED', message: 'This month is closed.', description: 'Choose another one.' }] : [];
  },
};

const stockPosting: SuiteObject = {
  name: 'stock_posting',
  title: 'Stock Posting',
  type: 'P',
  application: 'SFA',
  rights: { others: '*' },
  prefix: 'SP-',
  summary: 'html',
  duration: 2500,
  forms: [
    {
      title: 'Posting',
      scrFlag: 'F',
      key: ['posting_no'],
      keyInfo: 'site',
      columns: [
        text('posting_no', 'Posting', { fixed: true, hidden: true }),
        list('site', 'Site', sites, { required: true, recomputes: true }),
        text('moves', 'Movements', { fixed: true }),
      ],
    },
  ],
  // Unlike the open orders of the month-end, the movements depend on a value in the row, so they
  // are counted inside the loop. `recomputes` on the site keeps the number in step with the
  // choice.
  recompute({ company, rows }) {
    for (const { values } of rowsOf(rows, 1)) {
      const moves = recordsOf(company, 'stock_move')
        .map(headOf)
        .filter(({ site }) => site === values.site);
      values.moves = String(moves.length);
    }
  },
};

export const createArea = (): Area => ({
  objects: [[monthEnd], [stockPosting]],
  menu: { SFA: { Goods: ['stock_posting', 'month_end'] } },
});
