/*
 * Defines the customers, items, sales orders and price revisions of the suite, with the rules that
 * compute and check them, and makes sample records for the first three. Record values are text,
 * even amounts and check boxes, so the rules convert them or compare them with 'true'. An order's
 * `recompute` looks up names and prices in the customer and item records by their codes, and a
 * price revision changes the item prices that later calls read. The rules write into the rows they
 * are given instead of returning new ones. The sample orders refer to the other samples by counted
 * codes, so the three lists have to fit together.
 */
import type { DocumentField, RowValues, TransactionRow } from '../../src/contract/index.ts';
import {
  day,
  editAction,
  list,
  money,
  number,
  rowsOf,
  serverAction,
  text,
  type SuiteObject,
  type Transaction,
} from './definitions.ts';
import { findMaster, headOf, recordsOf } from './records.ts';
import { dayFromToday, pick } from './samples.ts';

/**
 * Records hold the codes and the words are for display. `customers` takes its regions from the
 * keys of this list.
 */
const regions = { N: 'North', E: 'East', S: 'South', W: 'West' };
const units = { PC: 'Piece', BX: 'Box', KG: 'Kilogram' };
/**
 * The codes also stand in `goods`, and a price revision finds its items by them, so a changed code
 * has to change in the records as well.
 */
const itemGroups = { DRY: 'Dry goods', DAI: 'Dairy', DRK: 'Drinks', CLN: 'Cleaning' };

/**
 * `on_hold` has an effect outside this form: with the text 'true', an order for the customer is
 * refused in `check`, and `changeStatus` refuses to change the customer's status.
 */
export const customer: SuiteObject = {
  name: 'customer',
  title: 'Customers',
  type: 'T',
  application: 'SFA',
  rights: { MAYA: 'VE', OMAR: '*' },
  summary: 'html',
  documents: { refSeries: 'CUST', types: [] },
  forms: [
    {
      title: 'Customer',
      scrFlag: 'F',
      thumbImageCol: 'cust_name',
      thumbObj: 'customer',
      key: ['cust_code'],
      dispMetadata: '<cust_name> - <city>',
      keyInfo: 'cust_code,Name{cust_name}',
      groups: { contact: 'Contact', terms: 'Terms' },
      columns: [
        text('cust_code', 'Code', { required: true, textCase: 'upper', limit: 8 }),
        text('cust_name', 'Name', { required: true, limit: 60 }),
        text('city', 'City'),
        text('head_office', 'Belongs to', { lookup: 'customer' }),
        list('region', 'Region', regions, { required: true }),
        text('phone', 'Phone', { format: '[phone]', group: 'contact' }),
        text('email', 'E-mail', { format: '[email]', textCase: 'lower', group: 'contact' }),
        text('website', 'Website', { format: '[weburl]', group: 'contact' }),
        money('credit_limit', 'Credit limit', { group: 'terms' }),
        text('on_hold', 'On hold', { edit: 'checkbox', group: 'terms' }),
      ],
    },
  ],
  links: [
    {
      title: 'New order',
      targetObj: 'sales_order',
      formNo: '1',
      lilnkType: '4',
      linkID: 'CUST_ORDER',
      autoInvoke: 'Y',
    },
  ],
};

/**
 * `rate` is the price before any discount. An order line gets its own `rate` worked out from it,
 * while a price revision overwrites this one.
 */
export const item: SuiteObject = {
  name: 'item',
  title: 'Items',
  type: 'T',
  application: 'SFA',
  rights: { MAYA: 'V', OMAR: '*' },
  summary: 'html',
  forms: [
    {
      title: 'Item',
      scrFlag: 'F',
      key: ['item_code'],
      dispMetadata: '<item_descr> - <rate>',
      thumbImageCol: 'item_descr',
      thumbAltCol: 'item_group',
      thumbObj: 'item',
      columns: [
        text('item_code', 'Code', { required: true, textCase: 'upper', limit: 8 }),
        text('item_descr', 'Description', { required: true }),
        list('item_group', 'Group', itemGroups, { required: true }),
        list('unit', 'Unit', units, { required: true }),
        money('rate', 'Price', { required: true }),
        day('available_from', 'Available from'),
      ],
    },
  ],
};

/** Fields of a document type, as the JSON text that `metaDataDef` takes. */
const documentFields = (Details: DocumentField[]) => JSON.stringify({ Details });

/**
 * Missing, empty and unreadable text all count as 0, so a line that is only half filled in gives
 * "0.00" and not "NaN".
 */
const amountOf = (value: string | undefined) => Number(value) || 0;
/** From this quantity on, an order line gets a further discount of 5 percent. */
const discountQuantity = 100;

/**
 * The fixed fields for names, rates and amounts are filled by `recompute`. The names `confirm` and
 * `last_order` appear both in the actions and as keys below, and the code 'C' for a confirmed
 * order appears in the status list, in `states`, in `confirm` and in `check`; each has to be
 * changed everywhere at once.
 */
export const salesOrder: SuiteObject = {
  name: 'sales_order',
  title: 'Sales Orders',
  type: 'T',
  application: 'SFA',
  rights: { MAYA: 'AEVNL', OMAR: '*' },
  prefix: 'SO-',
  offline: true,
  summary: 'xsl',
  documents: {
    refSeries: 'S-ORD',
    types: [
      {
        docType: 'Delivery note',
        minAttachmentRequired: 1,
        maxAttachmentAllowed: 3,
        contentType: ['IMAGE', 'PDF'],
        metaDataDef: documentFields([
          { name: 'carrier', label: 'Carrier', type: 'text' },
          { name: 'arrived_on', label: 'Arrived on', type: 'date' },
        ]),
      },
      { docType: 'Signature', minAttachmentRequired: 0, maxAttachmentAllowed: 1, contentType: ['WRITE'] },
      {
        docType: 'Other documents',
        minAttachmentRequired: 0,
        maxAttachmentAllowed: 0,
        contentType: ['IMAGE', 'PDF', 'VIDEO', 'TXT', 'OO_WORD', 'OO_SPREADSHEET', 'ZIP'],
      },
    ],
  },
  forms: [
    {
      title: 'Order',
      scrFlag: 'F',
      key: ['order_no'],
      dispMetadata: '<html><b>{cust_name}</b><br>{order_no} · {order_date} · {total}</html>',
      keyInfo: 'Order{order_no},cust_name',
      groups: { delivery: 'Delivery', total: 'Total' },
      columns: [
        text('order_no', 'Order', { fixed: true }),
        day('order_date', 'Date', { required: true }),
        text('cust_code', 'Customer', { lookup: 'customer', required: true, recomputes: true }),
        text('cust_name', 'Name', { fixed: true }),
        text('reference', 'Reference', { limit: 20 }),
        day('delivery_date', 'Delivery', { group: 'delivery' }),
        list('terms', 'Terms', { CASH: 'Cash', D14: '14 days', D30: '30 days' }, { required: true, group: 'delivery' }),
        text('partial', 'Partial delivery', { edit: 'checkbox', group: 'delivery' }),
        text('remarks', 'Remarks', { edit: 'textarea', limit: 250, group: 'delivery' }),
        text('documents', 'Documents', { edit: 'attach' }),
        money('total', 'Total', { fixed: true, group: 'total' }),
        list('order_status', 'Status', { O: 'Open', C: 'Confirmed' }, { fixed: true, group: 'total' }),
      ],
    },
    {
      title: 'Lines',
      scrFlag: 'T',
      selectionMode: 'S',
      key: ['item_code'],
      dispMetadata: '<item_descr> - <qty> × <rate>',
      scanMetadata:
        '<AUTO_SEARCH_INFO><FIELD>item_code,item_descr</FIELD><MATCH_TYPE>0</MATCH_TYPE></AUTO_SEARCH_INFO>',
      columns: [
        text('item_code', 'Item', { lookup: 'item', required: true, recomputes: true }),
        text('item_descr', 'Description', { fixed: true }),
        number('qty', 'Quantity', { required: true, recomputes: true }),
        money('disc_perc', 'Discount %', { recomputes: true }),
        money('rate', 'Rate', { fixed: true }),
        money('amount', 'Amount', { fixed: true }),
      ],
    },
  ],
  actions: [
    editAction,
    serverAction('C', 'Confirm', 'confirm', { swipePosition: '-1', showConfirm: 'N' }),
    { id: 'L', title: 'Last order', actionType: 'U', objContext: '2', serviceHandler: '4', metName: 'last_order' },
    // The following actions are buttons of the summary.
    { id: 'N', title: 'New', actionType: 'S', objContext: '3' },
    { ...editAction, objContext: '3' },
    serverAction('C', 'Confirm', 'confirm', { objContext: '3', showConfirm: 'N' }),
    serverAction('D', 'Delete', 'delete', { objContext: '3' }),
  ],
  links: [
    {
      title: 'Customer',
      targetObj: 'customer',
      formNo: '1',
      lilnkType: '1',
      linkArg: 'cust_code',
      linkID: 'ORDER_CUST',
    },
  ],
  states: { confirmCol: 'order_status', confirmVal: 'C' },
  messages: { NOEDITC: 'A confirmed order stays as it is.' },
  services: {
    // Writes the status into the values it is given. From then on, `check` refuses an order with
    // these values.
    confirm(head) {
      head.order_status = 'C';
      return { column: 'CONFIRM_COL', value: 'Y' };
    },
  },
  offeredRows: {
    // Offers the lines of the newest order that has the same customer as the open one.
    last_order({ company, rows }) {
      const customerOf = (record: TransactionRow[]) => rowsOf(record, 1)[0]?.values.cust_code;
      // Records are kept oldest first, so searching from the end finds the newest order.
      const last = recordsOf(company, 'sales_order').findLast((record) => customerOf(record) === customerOf(rows));
      // A customer without an earlier order gets an empty list.
      return rowsOf(last ?? [], 2);
    },
  },
  // Values have the form in which records hold them: 'false' for an empty check box, a code for a
  // list and two decimals for the total. Any form but the first gets the start of an order line, a
  // quantity of 1.
  initialValues: (formNo): RowValues =>
    formNo === 1
      ? { order_date: dayFromToday(0), terms: 'D30', partial: 'false', order_status: 'O', total: '0.00' }
      : { qty: '1' },
  // Works out all lines first and then the head, which needs their total. A price of 32.00 with a
  // quantity of 100 and a discount of 2.50 gives 7.5 percent off, so a rate of 29.60 and an amount
  // of 2960.00.
  recompute({ company, rows }) {
    let total = 0;
    // Deleted lines are still among the rows. They are computed like the others but left out of
    // the total below.
    for (const { values, state } of rowsOf(rows, 2)) {
      const soldItem = findMaster(company, 'item', values.item_code);
      // The quantity discount is added to the one typed in, and each line is judged by its own
      // quantity: 100 gets it, 99 does not. The sample orders stay below it, as their quantities
      // end at 61.
      const discount = amountOf(values.disc_perc) + (amountOf(values.qty) >= discountQuantity ? 5 : 0);
      // An unknown or empty item code finds no item, which leaves the price at 0 and the
      // description empty.
      const rate = amountOf(soldItem?.rate) * (1 - discount / 100);
      values.item_descr = soldItem?.item_descr ?? '';
      values.rate = rate.toFixed(2);
      // Uses the rounded rate, so that the amount agrees with the rate on the line: 0.95 less 2.5
      // percent is shown as 0.93, and 10 pieces cost 9.30, not 9.26.
      values.amount = (Number(values.rate) * amountOf(values.qty)).toFixed(2);
      if (state?.updateFlag !== 'D') total += Number(values.amount);
    }
    for (const { values } of rowsOf(rows, 1)) {
      // The name is looked up afresh each time, so it follows a changed customer code and becomes
      // empty if the code is unknown.
      values.cust_name = findMaster(company, 'customer', values.cust_code)?.cust_name ?? '';
      values.total = total.toFixed(2);
    }
  },
  // Tests in a fixed order and reports only the first reason. A confirmed order is told so even if
  // its customer is on hold. An empty list means that nothing was found.
  check({ company, rows }: Transaction) {
    // `order` is undefined if the first form has no row. The next two tests then pass, and the
    // decision falls with the lines.
    const [order] = rowsOf(rows, 1);
    const refused = (column: string, message: string, description: string) => [
      { id: 'ORDER', column, message, description },
    ];
    if (order?.values.order_status === 'C')
      return refused('order_status', 'The order is confirmed.', 'It stays as it is.');
    // An unknown customer passes this test, since only a record that was found can be on hold.
    if (findMaster(company, 'customer', order?.values.cust_code)?.on_hold === 'true')
      return refused('cust_code', 'This customer is on hold.', 'Ask your manager before you sell.');
    // Lines marked as deleted do not count, so an order whose lines have all been deleted is
    // refused like one that never had any.
    if (!rowsOf(rows, 2).some(({ state }) => state?.updateFlag !== 'D'))
      return refused('item_code', 'The order has no lines.', 'Add at least one item.');
    return [];
  },
};

/** A process that changes the prices of all items in a group. */
export const priceRevision: SuiteObject = {
  name: 'price_revision',
  title: 'Price Revision',
  type: 'P',
  application: 'SFA',
  rights: { OMAR: '*' },
  prefix: 'PR-',
  successMessage: 'The new prices hold from now on.',
  forms: [
    {
      title: 'Revision',
      scrFlag: 'F',
      key: ['revision_no'],
      keyInfo: 'item_group,percent',
      columns: [
        text('revision_no', 'Revision', { fixed: true, hidden: true }),
        list('item_group', 'Group', itemGroups, { required: true, recomputes: true }),
        money('percent', 'Rise in %', { required: true, recomputes: true }),
        text('effects', 'Effects', { fixed: true }),
      ],
    },
  ],
  // Only previews what saving will touch and changes no price. With the items of `goods`, the
  // group DAI gives "5 items, Whole milk first"; a group without items gives the empty text.
  recompute({ company, rows }) {
    const { values } = rowsOf(rows, 1)[0]!;
    const raised = recordsOf(company, 'item')
      .map(headOf)
      .filter(({ item_group }) => item_group === values.item_group);
    values.effects = raised.length ? `${raised.length} items, ${raised[0]!.item_descr} first` : '';
  },
  // Raises the prices in the item records themselves, which relies on `headOf` handing out the
  // record's own values; a copy would lose the change.
  afterSave({ company, rows }) {
    const { item_group, percent } = rowsOf(rows, 1)[0]!.values;
    // Each revision builds on the last: 10 percent turns 41.00 into 45.10, and another 10 percent
    // into 49.61. A negative percentage lowers the price, and an empty one counts as 0.
    for (const head of recordsOf(company, 'item').map(headOf))
      if (head.item_group === item_group) head.rate = (amountOf(head.rate) * (1 + amountOf(percent) / 100)).toFixed(2);
  },
};

/**
 * The position of a name decides its code, and the length of the list decides which customers the
 * sample orders go to. New names belong at the end: one put in front would shift C1001 and C1002,
 * which the report `key_accounts` lists by name.
 */
const customerNames = [
  'Albion Stores', 'Blue Anchor Deli', 'Cedar & Sons', 'Dockside Kitchen', 'Eastgate Market', 'Fernhill Farm Shop',
  'Golden Crust Bakery', 'Harbour Hotel', 'Ivy Lane Grocers', 'Juniper Café', 'Kingfisher Catering', 'Lantern Foods',
  'Meadow Pantry', 'Northside Cash & Carry', 'Old Mill Restaurant', 'Pearl Street Market', 'Quayside Bistro',
  'Riverside School Kitchens', 'Sunrise Hostels', 'Thistle Wholesale', 'Union Canteen', 'Valley Fresh', 'Willow Tea Room',
  'York Road Minimart',
]; // prettier-ignore
const cities = ['Port Ellery', 'Norwick', 'Highbridge', 'Eastmoor', 'Salt Quay'];

export const customers = (): RowValues[] =>
  customerNames.map((cust_name, index) => {
    // Each run of characters other than a to z becomes one hyphen, so "Cedar & Sons" gives
    // "cedar-sons".
    const host = `${cust_name.toLowerCase().replace(/[^a-z]+/g, '-')}.example.com`;
    // Everything follows from the index, so each call gives the same customers. Index 12, Meadow
    // Pantry, becomes C1013 with a limit of 5000 + 500 * 5 = 7500.00 and is the only one on hold.
    return {
      cust_code: `C${String(1001 + index)}`,
      cust_name,
      city: pick(cities, index),
      region: pick(Object.keys(regions), index),
      phone: `55502${String(100 + index)}`,
      email: `orders@${host}`,
      website: `https://${host}`,
      credit_limit: `${5000 + 500 * (index % 7)}.00`,
      on_hold: String(index === 12),
    };
  });

/**
 * The position decides the item code, from I2001 for the rice to I2024 for the gloves, and the day
 * from which the item is available, 400 to 239 days ago. `orders` picks its goods by the remainder
 * of this list's length, so an added item also changes what the sample orders contain.
 */
const goods: [item_descr: string, item_group: string, unit: string, rate: number][] = [
  ['Rice, long grain', 'DRY', 'KG', 1.8], ['Red lentils', 'DRY', 'KG', 2.4], ['Wheat flour', 'DRY', 'KG', 0.95],
  ['Brown sugar', 'DRY', 'KG', 1.6], ['Sea salt', 'DRY', 'PC', 0.8], ['Penne', 'DRY', 'BX', 14.5],
  ['Olive oil 5 l', 'DRY', 'PC', 32], ['Chopped tomatoes', 'DRY', 'BX', 11.2], ['Whole milk', 'DAI', 'BX', 9.6],
  ['Salted butter', 'DAI', 'BX', 41], ['Plain yoghurt', 'DAI', 'BX', 12.3], ['Cheddar, mature', 'DAI', 'KG', 8.9],
  ['Cream', 'DAI', 'PC', 2.1], ['Orange juice', 'DRK', 'BX', 13.4], ['Mineral water', 'DRK', 'BX', 5.2],
  ['Ground coffee', 'DRK', 'KG', 12.8], ['Black tea', 'DRK', 'BX', 18], ['Lemonade', 'DRK', 'BX', 8.7],
  ['Dish soap', 'CLN', 'PC', 3.3], ['Paper towels', 'CLN', 'BX', 16.9], ['Bin liners', 'CLN', 'BX', 7.4],
  ['Surface cleaner', 'CLN', 'PC', 4.1], ['Hand soap', 'CLN', 'PC', 2.7], ['Gloves', 'CLN', 'BX', 6.5],
]; // prettier-ignore

export const items = (): RowValues[] =>
  goods.map(([item_descr, item_group, unit, rate], index) => ({
    item_code: `I${String(2001 + index)}`,
    item_descr,
    item_group,
    unit,
    rate: rate.toFixed(2),
    available_from: dayFromToday(-400 + index * 7),
  }));

/** Orders of the last half year, the newest last: values by record, form and row. */
export const orders = (): RowValues[][][] =>
  Array.from({ length: 140 }, (_, index) => [
    [
      {
        order_no: `SO-${1001 + index}`,
        order_date: dayFromToday(Math.round((index - 140) * 1.3)),
        cust_code: `C${1001 + ((index * 7) % customerNames.length)}`,
        reference: index % 3 ? '' : `PO ${4400 + index}`,
        delivery_date: dayFromToday(Math.round((index - 140) * 1.3) + 4),
        terms: pick(['CASH', 'D14', 'D30'], index),
        partial: String(index % 4 === 0),
        remarks: index % 5 ? '' : 'Deliver to the back door before 9.',
        order_status: index < 120 ? 'C' : 'O',
      },
    ],
    Array.from({ length: 1 + (index % 5) }, (__, line) => ({
      item_code: `I${2001 + ((index * 5 + line * 3) % goods.length)}`,
      qty: String(2 + ((index * 11 + line * 17) % 60)),
      disc_perc: index % 6 ? '' : '2.50',
    })),
  ]);
