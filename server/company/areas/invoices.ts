import type { RowValues } from '../../../src/contract/index.ts';
import { day, list, money, text, type Area, type SuiteObject } from '../definitions.ts';
import { dayFromToday, pick } from '../samples.ts';
import { customers } from '../sales.ts';

/** Many of them: the feed shows those of a period. */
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
      dispMetadata: '<html><b>{cust_name}</b><br>{invoice_no} · {invoice_date} · {amount}</html>',
      columns: [
        text('invoice_no', 'Invoice', { fixed: true }),
        day('invoice_date', 'Date', { fixed: true }),
        text('cust_code', 'Customer', { lookup: 'customer', fixed: true }),
        text('cust_name', 'Name', { fixed: true }),
        text('city', 'City', { fixed: true }),
        money('amount', 'Amount', { fixed: true }),
        list('state', 'State', { O: 'Open', P: 'Paid', L: 'Late' }, { fixed: true }),
      ],
    },
  ],
};

function invoices(): RowValues[][][] {
  const payers = customers();
  return Array.from({ length: 300 }, (_, index) => {
    const { cust_code = '', cust_name = '', city = '' } = pick(payers, index * 7);
    const age = 299 - index;
    const values = {
      invoice_no: `INV-${2001 + index}`,
      invoice_date: dayFromToday(-3 * age),
      cust_code,
      cust_name,
      city,
      amount: `${(137 * (index % 17)) % 1900}.50`,
      state: age > 20 ? 'P' : pick(['O', 'L', 'O'], index),
    };
    return [[values]];
  });
}

export const createArea = (): Area => ({
  objects: [[invoice, invoices()]],
  menu: { SFA: { Sales: ['invoice'] } },
});
