import type { RowValues } from '../../../src/contract/index.ts';
import { component, day, list, money, text, type Area, type SuiteObject } from '../definitions.ts';
import { customers } from '../sales.ts';
import { dayFromToday, pick } from '../samples.ts';

const regions = { N: 'North', E: 'East', S: 'South', W: 'West' };

/** Deliveries. Users can search them by looked-up customers, and by saved filters that ask for a value ("?"). */
const delivery: SuiteObject = {
  name: 'delivery',
  title: 'Deliveries',
  type: 'T',
  application: 'SFA',
  rights: { MAYA: 'V', OMAR: '*' },
  summary: 'html',
  searchArguments: [
    { name: 'cust_code', label: 'Customer', lookup: 'Y', multiOpt: '1' },
    { name: 'due_date', label: 'Due on', type: 'date' },
    { name: 'carrier', label: 'Carrier' },
  ],
  savedFilters: [
    { name: 'Not delivered', expression: " H.DELIVERED = 'N' ", isDefault: false },
    { name: 'Amount over?', expression: " H.AMOUNT > '?' ", isDefault: false },
    { name: 'Due between?', expression: " H.DUE_DATE BETWEEN '?' AND '?' ", isDefault: false },
  ],
  forms: [
    {
      title: 'Delivery',
      scrFlag: 'F',
      key: ['delivery_no'],
      dispMetadata: '<html><b>{cust_name}</b><br>{delivery_no} · {due_date} · {amount}</html>',
      columns: [
        text('delivery_no', 'Delivery', { fixed: true }),
        text('cust_code', 'Customer', { lookup: 'customer', fixed: true }),
        text('cust_name', 'Name', { fixed: true }),
        list('region', 'Region', regions, { fixed: true }),
        day('due_date', 'Due', { fixed: true }),
        money('amount', 'Amount', { fixed: true }),
        list('delivered', 'Delivered', { Y: 'Yes', N: 'No' }, { fixed: true }),
        text('carrier', 'Carrier', { fixed: true }),
      ],
    },
  ],
};

function deliveries(): RowValues[][][] {
  const receivers = customers();
  return Array.from({ length: 80 }, (_, index) => {
    const { cust_code = '', cust_name = '', region = '' } = pick(receivers, index * 5);
    const values = {
      delivery_no: `DL-${3001 + index}`,
      cust_code,
      cust_name,
      region,
      due_date: dayFromToday(index - 60),
      amount: (60 + ((577 * index) % 1900)).toFixed(2),
      delivered: index < 50 && index % 6 ? 'Y' : 'N',
      carrier: pick(["O'Hara's Vans", 'Norden Freight', 'Own van'], index),
    };
    return [[values]];
  });
}

export const createArea = (): Area => ({
  objects: [[delivery, deliveries()]],
  menu: { SFA: { Sales: ['delivery', component('search-menu', 'Search Menu')] } },
});
