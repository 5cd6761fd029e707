/*
 * Registers the day report with its records and the form for a customer statement, and builds the
 * menu entries for dashboards and reports. The statement's form only collects arguments:
 * `initialValues` proposes a period, and `recompute` adds the customer's name.
 */
import type { RowValues } from '../../../src/contract/index.ts';
import { day, list, text, type Area, type SuiteObject } from '../definitions.ts';
import { findMaster } from '../records.ts';
import { reports } from '../reports.ts';
import { dayFromToday } from '../samples.ts';
import { dayReport, workDays } from '../work-days.ts';

/** A report that the server writes as a PDF. Its form has the arguments. */
const statement: SuiteObject = {
  name: 'customer_statement',
  title: 'Customer Statement',
  type: 'P',
  application: 'SFA',
  rights: { others: '*' },
  forms: [
    {
      title: 'Statement',
      scrFlag: 'F',
      key: ['cust_code'],
      columns: [
        text('cust_code', 'Customer', { lookup: 'customer', required: true, recomputes: true }),
        text('cust_name', 'Name', { fixed: true }),
        day('from_date', 'From', { required: true }),
        day('to_date', 'To', { required: true }),
        list('order_status', 'Status', { O: 'Open', C: 'Confirmed' }),
      ],
    },
  ],
  // The period proposed is the last 90 days up to today, counted on each call.
  initialValues: (): RowValues => ({ from_date: dayFromToday(-90), to_date: dayFromToday(0) }),
  // The form has a single row, so the first one is enough. Without a row nothing happens.
  recompute({ company, rows: [row] }) {
    if (row) row.values.cust_name = findMaster(company, 'customer', row.values.cust_code)?.cust_name ?? '';
  },
};

/**
 * Dashboard titles are cut out of each report's metadata: `<page_title>Sales</page_title>` gives
 * "Sales". The four names must be keys of `reports`, or reading `metaData` throws while the menu
 * is built. The names also lead to the image files.
 */
export const createArea = (): Area => ({
  objects: [
    [dayReport, workDays()],
    [statement, []],
  ],
  menu: {
    SFA: {
      Sales: [dayReport.name],
      Dashboards: ['sales_overview', 'customer_sales', 'key_accounts', 'my_day'].map((objName) => ({
        objName,
        objType: 'G',
        title: /<page_title>(.*?)</.exec(reports[objName]!.metaData)?.[1],
        imageFileName: `${objName}.png`,
      })),
      Reports: [{ objName: statement.name, objType: 'R', title: statement.title, imageFileName: 'statement.png' }],
    },
  },
});
