import type { RowValues } from '../../../src/contract/index.ts';
import {
  component,
  day,
  editAction,
  list,
  money,
  number,
  rowsOf,
  serverAction,
  text,
  type Area,
  type Column,
  type SuiteObject,
} from '../definitions.ts';
import { findMaster } from '../records.ts';
import { dayFromToday } from '../samples.ts';

const amountOf = (value: string | undefined) => Number(value) || 0;
const fixed = { fixed: true };
const regions: Record<string, string> = { N: 'North', E: 'East', S: 'South', W: 'West' };
const schemeNumbers = Array.from({ length: 12 }, (_, index) => index + 1);

/** Columns of an order's discount schemes: the name of each scheme, and the share of the order that it holds for. */
const schemes: Column[] = schemeNumbers.flatMap((no) => [
  text(`sch_${no}`, `Scheme ${no}`, { group: 'schemes' }),
  number(`sch_ratio_${no}`, `Ratio ${no}`, { group: 'schemes' }),
]);

/** Orders that come as documents: a component of the bundle shows them beside their document. */
const documentOrder: SuiteObject = {
  name: 'document_order',
  title: 'Orders from Documents',
  type: 'T',
  application: 'SFA',
  rights: { MAYA: 'AEVD', OMAR: '*' },
  component: 'extract-template',
  prefix: 'DO-',
  summary: 'html',
  documents: {
    refSeries: 'D-ORD',
    types: [
      {
        docType: 'Orders',
        minAttachmentRequired: 0,
        maxAttachmentAllowed: 0,
        contentType: ['IMAGE', 'PDF', 'VIDEO', 'ZIP'],
      },
    ],
  },
  forms: [
    {
      title: 'Order',
      scrFlag: 'F',
      key: ['tran_id'],
      dispMetadata: '<html><b>{cust_name}</b><br>{tran_id} · {order_date} · {tot_value}</html>',
      groups: { customer: 'Customer', delivery: 'Delivery', schemes: 'Schemes', values: 'Values' },
      columns: [
        text('tran_id', 'Order', fixed),
        day('order_date', 'Date', { required: true }),
        list('order_type', 'Type', { N: 'Normal', S: 'Sample', R: 'Replacement' }, { required: true }),
        list('item_ser', 'Item series', { FD: 'Food', HH: 'Household' }),
        text('remarks', 'Remarks', { edit: 'textarea', limit: 250 }),
        text('cust_code', 'Customer', { lookup: 'customer', required: true, recomputes: true, group: 'customer' }),
        text('cust_name', 'Name', { ...fixed, group: 'customer' }),
        text('cust_code__bil', 'Bill to', { lookup: 'customer', group: 'customer' }),
        text('cust_pord', "Customer's order", { required: true, limit: 20, group: 'customer' }),
        day('pord_date', "Customer's date", { group: 'customer' }),
        text('customer_addr1', 'Address', { ...fixed, group: 'customer' }),
        text('customer_addr2', 'Address, line 2', { ...fixed, group: 'customer' }),
        text('customer_addr3', 'Address, line 3', { ...fixed, group: 'customer' }),
        text('customer_city', 'City', { ...fixed, group: 'customer' }),
        text('state_descr', 'Region', { ...fixed, group: 'customer' }),
        text('country_descr', 'Country', { ...fixed, group: 'customer' }),
        text('site_code', 'Site', { ...fixed, group: 'delivery' }),
        text('site_code__ship', 'Ships from', { ...fixed, group: 'delivery' }),
        text('site_descr', 'Depot', { ...fixed, group: 'delivery' }),
        list('trans_mode', 'Transport', { R: 'Road', T: 'Train', P: 'Post' }, { group: 'delivery' }),
        text('proj_code', 'Project', { group: 'delivery' }),
        text('sales_pers', 'Sold by', { group: 'delivery' }),
        text('sales_pers__1', 'With', { group: 'delivery' }),
        text('user_remarks', 'Notes', { edit: 'textarea', limit: 250, group: 'delivery' }),
        ...schemes,
        money('tot_value', 'Total', { ...fixed, group: 'values' }),
        money('max_ord_value', 'Largest order', { group: 'values' }),
        money('st_cr_limit', 'Credit limit', { ...fixed, group: 'values' }),
        money('st_cust_outs', 'Outstanding', { ...fixed, group: 'values' }),
        list('status', 'Status', { P: 'Pending', C: 'Confirmed' }, { ...fixed, group: 'values' }),
        day('chg_date', 'Changed on', { ...fixed, group: 'values' }),
        text('documents', 'Documents', { edit: 'attach', hidden: true }),
      ],
    },
    {
      title: 'Lines',
      scrFlag: 'T',
      key: ['line_no'],
      dispMetadata: '<descr> - <totqty> - <ord_value>',
      columns: [
        text('line_no', 'Line', fixed),
        text('item_code', 'Item', { lookup: 'item', required: true, recomputes: true }),
        text('descr', 'Description', fixed),
        number('totqty', 'Quantity', { required: true, recomputes: true }),
        text('unit', 'Unit', fixed),
        money('ord_value', 'Value', fixed),
        list('nature', 'Nature', { C: 'Charged', F: 'Free' }, { recomputes: true }),
        text('item_ser', 'Series', fixed),
        text('st_scheme', 'Scheme', fixed),
        text('st_shipper', 'Per box', fixed),
        number('curr_stk', 'In stock', fixed),
        text('site_code__ship', 'Ships from', fixed),
        text('loc_type', 'Place', fixed),
        text('item_ser__prom', 'Promotion', fixed),
        text('cust_item__ref', "Customer's item"),
        text('tax_type', 'Tax', fixed),
      ],
    },
  ],
  actions: [
    editAction,
    // The following actions stand on the summary.
    { id: 'N', title: 'New', actionType: 'S', objContext: '3' },
    { ...editAction, objContext: '3' },
    serverAction('D', 'Delete', 'delete', { objContext: '3' }),
  ],
  initialValues: (formNo, { user }): RowValues =>
    formNo === 1
      ? {
          order_date: dayFromToday(0),
          order_type: 'N',
          item_ser: 'FD',
          status: 'P',
          sales_pers: user.code,
          site_code: 'S1',
          tot_value: '0.00',
        }
      : { nature: 'C' },
  recompute({ company, rows }) {
    let total = 0;
    const lines = rowsOf(rows, 2).filter(({ state }) => state?.updateFlag !== 'D');
    lines.forEach(({ values, domId }, index) => {
      const soldItem = findMaster(company, 'item', values.item_code);
      const value = values.nature === 'F' ? 0 : amountOf(soldItem?.rate) * amountOf(values.totqty);
      total += value;
      Object.assign(values, {
        line_no: String(index + 1),
        descr: soldItem?.item_descr ?? '',
        unit: soldItem?.unit ?? '',
        item_ser: soldItem ? 'FD' : '',
        st_shipper: soldItem ? '12' : '',
        curr_stk: soldItem ? String(40 + ((domId * 37) % 200)) : '',
        loc_type: soldItem ? 'Shelf' : '',
        site_code__ship: soldItem ? 'S1' : '',
        tax_type: soldItem ? 'VAT' : '',
        ord_value: value.toFixed(2),
      });
    });
    for (const { values } of rowsOf(rows, 1)) {
      const buyer = findMaster(company, 'customer', values.cust_code);
      Object.assign(values, {
        cust_name: buyer?.cust_name ?? '',
        customer_city: buyer?.city ?? '',
        state_descr: regions[buyer?.region ?? ''] ?? '',
        st_cr_limit: buyer?.credit_limit ?? '',
        site_code__ship: buyer ? 'S1' : '',
        site_descr: buyer ? 'Depot North' : '',
        tot_value: total.toFixed(2),
        chg_date: dayFromToday(0),
      });
      if (buyer) values.cust_code__bil ||= buyer.head_office || values.cust_code!;
    }
  },
  check({ company, rows }) {
    const refused = (id: string, message: string, description: string, rest: object = {}) => [
      { id, message, description, ...rest },
    ];
    const lines = rowsOf(rows, 2).filter(({ state }) => state?.updateFlag !== 'D');
    if (!lines.length) return refused('EMPTY', 'The order has no lines.', 'Add at least one item.');
    const order = rowsOf(rows, 1)[0]?.values ?? {};
    if (findMaster(company, 'customer', order.cust_code)?.on_hold === 'true')
      return refused('HOLD', 'This customer is on hold.', 'Ask your manager.', { column: 'cust_code' });
    const [limit, total] = [amountOf(order.st_cr_limit), amountOf(order.tot_value)];
    if (limit && total > limit)
      return refused('CREDIT', `The order is above the customer's credit limit of ${limit.toFixed(2)}.`, 'Save it?', {
        type: 'W',
      });
    return [];
  },
};

export const createArea = (): Area => ({
  objects: [
    [
      documentOrder,
      [
        [
          [
            {
              tran_id: 'DO-1001',
              order_date: dayFromToday(-2),
              order_type: 'N',
              item_ser: 'FD',
              cust_code: 'C1001',
              cust_pord: 'PO-7702',
              pord_date: dayFromToday(-3),
              status: 'P',
              sales_pers: 'MAYA',
              site_code: 'S1',
            },
          ],
          [
            { item_code: 'I2003', totqty: '12', nature: 'C' },
            { item_code: 'I2016', totqty: '5', nature: 'C' },
          ],
        ],
      ],
    ],
  ],
  menu: {
    SFA: {
      Sales: [documentOrder.name],
      Library: [
        component('invoice-transaction', 'Supplier Invoices'),
        component('upload-progress-list', 'File Uploads'),
        component('tagged-entries', 'Tagged Entries'),
      ],
    },
  },
});
