/*
 * Builds the invoice object and 300 generated records for it, and puts it in the Sales menu.
 * `createArea` pairs the object with the result of `invoices`, which is worked out anew on each
 * call from the customers and today's date. The records use the column names of the object's one
 * form as keys, so a renamed column has to change in both places.
 */
import type { RowValues } from '../../../src/contract/index.ts';
import { day, list, money, text, type Area, type SuiteObject } from '../definitions.ts';
import { dayFromToday, pick } from '../samples.ts';
import { customers } from '../sales.ts';

/** An invoice. There are so many that the feed shows one period at a time. */
const invoice: SuiteObject = {
  name: 'invoice',
  title: 'Invoices',
  type: 'T',
  application: 'SFA',
  rights: { MAYA: 'V', OMAR: '*' },
  summary: 'html',
  period: { column: 'invoice_date', kind: 'M' },
  forms: [
    {
      title: 'Invoice',
      scrFlag: 'F',
      key: ['invoice_no'],
      groups: { taxes: 'Tax details' },
      dispMetadata: '<html><b>{cust_name}</b><br>{invoice_no} · {invoice_date} · {amount}</html>',
      columns: [
        text('invoice_no', 'Invoice', { fixed: true }),
        day('invoice_date', 'Date', { fixed: true }),
        text('cust_code', 'Customer', { lookup: 'customer', fixed: true }),
        text('cust_name', 'Name', { fixed: true }),
        text('city', 'City', { fixed: true }),
        money('amount', 'Amount', { fixed: true }),
        list('state', 'State', { O: 'Open', P: 'Paid', L: 'Late' }, { fixed: true }),
        text('tax_chap', 'Tax chapter', { fixed: true, group: 'taxes' }),
        text('tax_env', 'Tax environment', { fixed: true, group: 'taxes' }),
      ],
    },
  ],
};

/** Invoices of more than two years. Most are recent, so that a month that has just begun has some too. */
function invoices(): RowValues[][][] {
  const payers = customers();
  return Array.from({ length: 300 }, (_, index) => {
    const { cust_code = '', cust_name = '', city = '' } = pick(payers, index * 7);
    // Index 0 is the oldest invoice with age 299, and index 299 the newest with age 0. Both the
    // date and the state follow from this number.
    const age = 299 - index;
    // The square spreads out the older dates: age 299 gives 89401 / 100, so 894 days ago, age 30
    // gives 9 days, and ages 0 to 9 fall on today. Amounts lie between 80.00 and 1942.75.
    const values = {
      invoice_no: `INV-${2001 + index}`,
      invoice_date: dayFromToday(-Math.floor(age ** 2 / 100)),
      cust_code,
      cust_name,
      city,
      amount: (80 + ((791 * index) % 1863) + (index % 4) / 4).toFixed(2),
      tax_chap: pick(['FOOD', 'DRINKS'], index),
      tax_env: 'HOME',
      state: age < 30 ? 'O' : pick(['P', 'P', 'L', 'P', 'O'], index),
    };
    // One form with one row: the outer array holds the forms of the record, the inner one the rows
    // of that form.
    return [[values]];
  });
}

export const createArea = (): Area => ({
  objects: [[invoice, invoices()]],
  menu: { SFA: { Sales: ['invoice'] } },
});
