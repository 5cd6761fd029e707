/*
 * Defines the customer visit, a transaction of five forms, and makes forty sample visits for it.
 * Forms are addressed by their position, and rows for samples and feedback belong to a product
 * through `item_code`. Names and descriptions are looked up from the entered codes by `recompute`,
 * which `workOut` runs before a save is checked. The samples list their rows in the order of the
 * forms, so moving a form also means changing `recompute` and `visits`.
 */
import type { RowValues } from '../../src/contract/index.ts';
import { day, list, number, rowsOf, text, type SuiteObject } from './definitions.ts';
import { findMaster } from './records.ts';
import { dayFromToday, pick } from './samples.ts';

/**
 * A visit stores the key, and a save refuses a purpose that is not among these keys. The sample
 * visits draw from the same keys.
 */
const purposes = { NEW: 'New products', ORD: 'Order', SRV: 'Complaint', PAY: 'Payment' };

export const visit: SuiteObject = {
  name: 'visit',
  title: 'Customer Visits',
  type: 'W',
  application: 'SFA',
  rights: { MAYA: 'AEV', OMAR: '*' },
  prefix: 'V-',
  offline: true,
  summary: 'xsl',
  forms: [
    {
      title: 'Visit',
      scrFlag: 'F',
      key: ['visit_no'],
      dispMetadata: '<event_date> - <cust_name> - <purpose>',
      columns: [
        text('visit_no', 'Visit', { fixed: true, hidden: true }),
        day('event_date', 'Date', { required: true }),
        text('cust_code', 'Customer', { lookup: 'customer', required: true, recomputes: true }),
        text('cust_name', 'Name', { fixed: true }),
        list('purpose', 'Purpose', purposes, { required: true }),
        text('place', 'Place', { edit: 'location' }),
      ],
    },
    {
      title: 'Products',
      scrFlag: 'T',
      formType: '1:MP:5',
      key: ['item_code'],
      dispMetadata: '<item_descr> - <interest>',
      formIcon: 'products.png',
      columns: [
        text('item_code', 'Item', { lookup: 'item', required: true, recomputes: true }),
        text('item_descr', 'Description', { fixed: true }),
        number('interest', 'Interest', { edit: 'rating' }),
        text('protect_subform', '', { fixed: true, hidden: true }),
      ],
    },
    {
      title: 'Samples',
      scrFlag: 'T',
      formType: 'SP',
      parentKeyCol: 'item_code',
      key: ['item_code', 'batch'],
      dispMetadata: '<batch> - <qty>',
      columns: [
        text('item_code', 'Item', { hidden: true }),
        text('batch', 'Batch', { required: true, textCase: 'upper' }),
        number('qty', 'Quantity', { required: true }),
      ],
    },
    {
      title: 'Feedback',
      scrFlag: 'F',
      formType: 'SP',
      parentKeyCol: 'item_code',
      key: ['item_code'],
      dispMetadata: '<feedback>',
      columns: [
        text('item_code', 'Item', { hidden: true }),
        text('topics', 'Topics', { edit: 'multi' }),
        text('feedback', 'Feedback', { edit: 'textarea', limit: 500 }),
      ],
    },
    {
      title: 'Follow-up',
      scrFlag: 'F',
      key: [],
      columns: [
        day('next_date', 'Next visit'),
        text('satisfied', 'Satisfied', { edit: 'checkbox' }),
        text('remarks', 'Remarks', { edit: 'textarea', limit: 500 }),
      ],
    },
  ],
  // `createRow` lays these values over blank ones, so the empty object leaves the fields of the
  // other forms blank.
  initialValues: (formNo): RowValues => (formNo === 1 ? { event_date: dayFromToday(0) } : {}),
  // Must write only to the rows it is given, because `workOut` also runs it on copies with trial
  // values.
  recompute({ company, rows }) {
    // An unknown code empties the name, so that an earlier customer's name does not stay beside
    // it.
    for (const { values } of rowsOf(rows, 1))
      values.cust_name = findMaster(company, 'customer', values.cust_code)?.cust_name ?? '';
    for (const { values } of rowsOf(rows, 2)) {
      // The '3' set below is the position of the samples form in `forms`.
      const presentedItem = findMaster(company, 'item', values.item_code);
      values.item_descr = presentedItem?.item_descr ?? '';
      // Cleaning goods have no samples, so the form for samples is protected.
      values.protect_subform = presentedItem?.item_group === 'CLN' ? '3' : '';
    }
  },
};

/**
 * Nested as visits, forms, rows. Visit dates run from 41 days ago to 2 days ago, and each next
 * visit is 30 days after its visit. Customers advance in steps of five through 24 codes: index 5
 * gives 25 % 24 = 1, so C1002.
 */
export const visits = (): RowValues[][][] =>
  Array.from({ length: 40 }, (_, index) => {
    // One of the first 18 items. The others are cleaning goods, which have no samples.
    const item_code = `I${2001 + ((index * 5) % 18)}`;
    return [
      [
        {
          visit_no: `V-${1001 + index}`,
          event_date: dayFromToday(index - 41),
          cust_code: `C${1001 + ((index * 5) % 24)}`,
          purpose: pick(Object.keys(purposes), index),
          place: '',
        },
      ],
      [{ item_code, interest: String(1 + (index % 5)) }],
      index % 2 ? [{ item_code, batch: `B${300 + index}`, qty: '2' }] : [],
      [{ item_code, topics: 'Price,Shelf life', feedback: 'Wants to compare it with what they buy now.' }],
      [{ next_date: dayFromToday(index - 11), satisfied: String(index % 3 > 0), remarks: '' }],
    ];
  });
