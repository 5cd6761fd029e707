// Samples of ways to enter rows: in cells, with pictures, by scans.

import type { RowValues, TransactionRow } from '../../../src/contract/index.ts';
import {
  day,
  editAction,
  list,
  money,
  number,
  rowsOf,
  text,
  type Area,
  type Form,
  type SuiteObject,
  type Transaction,
} from '../definitions.ts';
import { findMaster, recordsOf } from '../records.ts';
import { dayFromToday } from '../samples.ts';

/** Fills in names and amounts of the lines, the customer's name and the total. */
function recomputeGoods({ company, rows }: Transaction): void {
  let total = 0;
  for (const { values, state } of rowsOf(rows, 2)) {
    const soldItem = findMaster(company, 'item', values.item_code);
    values.item_descr = soldItem?.item_descr ?? '';
    values.amount = ((Number(soldItem?.rate) || 0) * (Number(values.qty) || 0)).toFixed(2);
    if (state?.updateFlag !== 'D') total += Number(values.amount);
  }
  for (const { values } of rowsOf(rows, 1)) {
    values.cust_name = findMaster(company, 'customer', values.cust_code)?.cust_name ?? '';
    values.total = total.toFixed(2);
  }
}

/** First form of a transaction with a customer. `key` is the name of its key column. */
const customerForm = (title: string, key: string, more: Form['columns'] = []): Form => ({
  title,
  scrFlag: 'F',
  key: [key],
  dispMetadata: `<cust_name> - <entered_on> - <total>`,
  keyInfo: 'cust_name',
  columns: [
    text(key, 'Number', { fixed: true, hidden: true }),
    day('entered_on', 'Date', { required: true }),
    text('cust_code', 'Customer', { lookup: 'customer', required: true, recomputes: true }),
    text('cust_name', 'Name', { fixed: true }),
    ...more,
    money('total', 'Total', { fixed: true }),
  ],
});

/** An order taken on the telephone. Its lines are typed into the cells of a table. */
const phoneOrder: SuiteObject = {
  name: 'phone_order',
  title: 'Phone Orders',
  type: 'T',
  application: 'SFA',
  rights: { others: 'AEVR' },
  prefix: 'PH-',
  offline: true,
  summary: 'html',
  actions: [
    editAction,
    {
      id: 'R',
      title: 'Earlier references',
      actionType: 'U',
      objContext: '1',
      serviceHandler: '4',
      metName: 'earlier_references',
    },
  ],
  offeredRows: {
    earlier_references({ company, rows }) {
      const customerOf = (row?: TransactionRow) => row?.values.cust_code;
      return recordsOf(company, 'phone_order').flatMap(([head]) =>
        head?.values.reference && customerOf(head) === customerOf(rows[0])
          ? [{ ...head, dbId: '', values: { reference: head.values.reference } }]
          : [],
      );
    },
  },
  forms: [
    customerForm('Order', 'order_no', [
      text('reference', 'Reference', { limit: 20 }),
      text('copy_to', 'Copy to', { lookup: 'customer', edit: 'multi' }),
    ]),
    {
      title: 'Lines',
      scrFlag: 'T',
      formViewOpts: 'rows=cells',
      key: ['item_code'],
      dispMetadata: '<item_descr> - <qty> - <amount>',
      columns: [
        text('item_code', 'Item', { lookup: 'item', required: true, recomputes: true }),
        text('item_descr', 'Description', { fixed: true }),
        number('qty', 'Quantity', { required: true, recomputes: true }),
        day('needed_on', 'Needed on'),
        list('packing', 'Packing', { B: 'Box', P: 'Pallet' }),
        money('amount', 'Amount', { fixed: true }),
      ],
    },
  ],
  initialValues: (formNo): RowValues => (formNo === 1 ? { entered_on: dayFromToday(0), total: '0.00' } : { qty: '1' }),
  recompute: recomputeGoods,
};

/** Goods that a customer returns, with pictures of the damage on each line. */
const goodsReturn: SuiteObject = {
  name: 'goods_return',
  title: 'Returns',
  type: 'T',
  application: 'SFA',
  rights: { others: 'AEV' },
  prefix: 'RT-',
  offline: true,
  summary: 'html',
  documents: {
    refSeries: 'S-RET',
    types: [{ docType: 'Pictures', minAttachmentRequired: 0, maxAttachmentAllowed: 0, contentType: ['IMAGE', 'PDF'] }],
  },
  actions: [editAction],
  forms: [
    customerForm('Return', 'return_no', [text('documents', 'Documents', { edit: 'attach' })]),
    {
      title: 'Goods',
      scrFlag: 'T',
      formViewOpts: 'rows=cells',
      key: ['item_code'],
      dispMetadata: '<item_descr> - <qty> - <amount>',
      columns: [
        text('item_code', 'Item', { lookup: 'item', required: true, recomputes: true }),
        text('item_descr', 'Description', { fixed: true }),
        number('qty', 'Quantity', { required: true, recomputes: true }),
        text('pictures', 'Pictures of the damage', { edit: 'attach' }),
        money('amount', 'Credit', { fixed: true }),
      ],
    },
  ],
  initialValues: (formNo): RowValues => (formNo === 1 ? { entered_on: dayFromToday(0), total: '0.00' } : { qty: '1' }),
  recompute: recomputeGoods,
};

/** A receipt of boxes. A scan adds a box, or checks one that is being unpacked. */
const goodsReceipt: SuiteObject = {
  name: 'goods_receipt',
  title: 'Goods Receipts',
  type: 'T',
  application: 'SFA',
  rights: { others: 'AEV' },
  prefix: 'GR-',
  offline: true,
  summary: 'html',
  actions: [editAction],
  forms: [
    {
      title: 'Receipt',
      scrFlag: 'F',
      key: ['receipt_no'],
      dispMetadata: '<receipt_no> - <arrived_on> - <gate>',
      columns: [
        text('receipt_no', 'Receipt', { fixed: true, hidden: true }),
        day('arrived_on', 'Date', { required: true }),
        list('gate', 'Gate', { 1: 'Gate 1', 2: 'Gate 2' }, { required: true }),
      ],
    },
    {
      title: 'Boxes',
      scrFlag: 'T',
      key: ['box_no'],
      dispMetadata: '<box_no> - <complete>',
      scanMetadata:
        '<SCAN><INPUT field="box_no" label="Box"/><INPUT field="box_no" label="Box to check" mode="check"/>' +
        '<INPUT field="complete" label="Is it complete? Y or N" kind="yesNo" mode="check"/></SCAN>',
      columns: [
        text('box_no', 'Box', { required: true, limit: 6 }),
        list('complete', 'Complete', { Y: 'Yes', N: 'No' }),
      ],
    },
  ],
  initialValues: (formNo): RowValues => (formNo === 1 ? { arrived_on: dayFromToday(0), gate: '1' } : {}),
};

/** A pass for a pallet that leaves the yard. One scan fills it in and saves it. */
const gatePass: SuiteObject = {
  name: 'gate_pass',
  title: 'Gate Passes',
  type: 'T',
  application: 'SFA',
  rights: { others: 'AEV' },
  prefix: 'GP-',
  summary: 'html',
  forms: [
    {
      title: 'Pallet',
      scrFlag: 'T',
      key: ['pallet_no'],
      dispMetadata: '<pallet_no>',
      scanMetadata: '<SCAN kind="E" actions="S"><INPUT field="pallet_no" label="Pallet"/></SCAN>',
      columns: [text('pallet_no', 'Pallet', { required: true })],
    },
  ],
};

export const createArea = (): Area => ({
  objects: [
    [phoneOrder],
    [
      goodsReturn,
      [
        [
          [{ return_no: 'RT-1001', entered_on: dayFromToday(-2), cust_code: 'C1004' }],
          [
            { item_code: 'I2007', qty: '2' },
            { item_code: 'I2012', qty: '1' },
          ],
        ],
      ],
    ],
    [goodsReceipt],
    [gatePass],
  ],
  menu: { SFA: { Sales: ['phone_order', 'goods_return'], Goods: ['goods_receipt', 'gate_pass'] } },
});
