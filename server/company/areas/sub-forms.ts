/*
 * Defines an order pad, a van sale and a store check, with their first records. Products, columns
 * and the functions `fillCustomer` and `checkGoods` are shared, which works because form 1 is the
 * head with the customer in these objects, and form 2 has the goods in both sales. Their
 * `recompute` runs from the lines to the head: it works out each line's amount, adds up the lines
 * that aren't deleted, and then writes the total. The van sale also rebuilds the tax lines of each
 * line on the way.
 */
import { xmlElement } from '../../../src/base/index.ts';
import { readTaxLines, taxLineForm, writeTaxLines, type RowValues } from '../../../src/contract/index.ts';
import {
  day,
  list,
  money,
  newRow,
  number,
  rowsOf,
  text,
  type Area,
  type Form,
  type SuiteObject,
} from '../definitions.ts';
import { findMaster } from '../records.ts';
import { dayFromToday, pick } from '../samples.ts';

// Three objects whose sub-forms list their rows in different ways. `contract/form-view.ts` explains the options.

const categories = { TEA: 'Tea', COF: 'Coffee', JUI: 'Juice', WAT: 'Water', BIS: 'Biscuits', NUT: 'Nuts' };
/**
 * The order counts: the position of a size, from 1 to 3, multiplies the price in `products`. The
 * key is also the last letter of the product code.
 */
const sizes = { S: 'Small', M: 'Medium', L: 'Large' };
/**
 * Codes and prices in `products` come from positions in these lists. 'Earl Grey' is second in the
 * first category, so its medium size has the code TEA2M and the price (2 + 0 + 1) * 2 * 0.65 =
 * 3.90. Inserting a name before others changes their codes and prices, so add new ones at the end
 * of a list.
 */
const productNames: Record<string, string[]> = {
  TEA: ['Assam', 'Earl Grey', 'Green tea', 'Peppermint'],
  COF: ['Espresso', 'Filter coffee', 'Decaffeinated', 'Instant coffee'],
  JUI: ['Apple juice', 'Orange juice', 'Mango nectar', 'Tomato juice'],
  WAT: ['Still water', 'Sparkling water', 'Lemon water', 'Spring water'],
  BIS: ['Oat biscuits', 'Shortbread', 'Ginger snaps', 'Wafers'],
  NUT: ['Cashews', 'Salted peanuts', 'Almonds & raisins', 'Pistachios'],
};

/** Products that are sold from the company's vans: each name in each size. */
const products: RowValues[] = Object.entries(productNames).flatMap(([category, names], categoryIndex) =>
  names.flatMap((name, nameIndex) =>
    Object.entries(sizes).map(([size, sizeName], sizeIndex) => ({
      product: `${category}${nameIndex + 1}${size}`,
      descr: `${name}, ${sizeName.toLowerCase()}`,
      category,
      size,
      price: ((2 + categoryIndex + nameIndex) * (sizeIndex + 1) * 0.65).toFixed(2),
    })),
  ),
);
/** The products with some of their columns. */
const productsWith = (...columns: string[]) =>
  products.map((product) => Object.fromEntries(columns.map((name) => [name, product[name] ?? ''])) as RowValues);

/**
 * Category and size are hidden but needed: the form "Shelves" groups its rows by one and sets them
 * out across the other. Rows to choose from must therefore include both.
 */
const productColumns: Form['columns'] = [
  text('product', 'Code', { fixed: true, hidden: true }),
  text('descr', 'Product', { fixed: true }),
  list('category', 'Category', categories, { fixed: true, hidden: true }),
  list('size', 'Size', sizes, { fixed: true, hidden: true }),
];

/**
 * Part of the first form of all three objects. `fillCustomer` relies on the names `cust_code` and
 * `cust_name`.
 */
const customerColumns: Form['columns'] = [
  day('visited_on', 'Date', { required: true }),
  text('cust_code', 'Customer', { lookup: 'customer', required: true, recomputes: true }),
  text('cust_name', 'Name', { fixed: true }),
];

/**
 * Serves as the whole `recompute` of the store check, and as the first step in the other two. It
 * expects the customer in form 1, and empties the name if the code isn't found.
 */
const fillCustomer: NonNullable<SuiteObject['recompute']> = ({ company, rows }) => {
  for (const { values } of rowsOf(rows, 1))
    values.cust_name = findMaster(company, 'customer', values.cust_code)?.cust_name ?? '';
};

/** Error for an order without products. */
const checkGoods: NonNullable<SuiteObject['check']> = ({ rows }) =>
  rowsOf(rows, 2).some(({ state }) => state?.updateFlag !== 'D')
    ? []
    : [{ id: 'GOODS', message: 'Nothing is ordered.', description: 'Choose at least one product.' }];

/** An order taken beside the van: all products are there to be ticked and filled in. */
const orderPad: SuiteObject = {
  name: 'order_pad',
  title: 'Order Pad',
  type: 'T',
  application: 'SFA',
  rights: { others: 'AEV' },
  prefix: 'OP-',
  offline: true,
  summary: 'html',
  forms: [
    {
      title: 'Order',
      scrFlag: 'F',
      key: ['order_no'],
      dispMetadata: '<cust_name> - <visited_on> - <total>',
      keyInfo: 'cust_name',
      columns: [
        text('order_no', 'Order', { fixed: true, hidden: true }),
        ...customerColumns,
        money('total', 'Total', { fixed: true }),
      ],
    },
    {
      title: 'Products',
      scrFlag: 'T',
      selectionMode: 'S',
      storageKeyMetadata: 'FORM_NO',
      key: ['product'],
      dispMetadata: '<descr> - <price>',
      // The price has to be in the row, though hidden, because `script` reads it there when the
      // device has no network.
      rowsToChooseFrom: () => productsWith('product', 'descr', 'category', 'size', 'price'),
      columns: [
        ...productColumns,
        money('price', 'Price', { fixed: true, hidden: true }),
        number('qty', 'Quantity', { required: true, recomputes: true }),
        number('free_qty', 'Free'),
        text('note', 'Note', { limit: 40 }),
        money('amount', 'Amount', { fixed: true }),
      ],
    },
  ],
  // Without a network, the device works out the amount of a line by this function.
  script: `function localItemChange(formNo, action, objName, xml, fieldName, domId) {
    if (formNo !== '2') return '';
    var row = new DOMParser().parseFromString(xml, 'text/xml').documentElement.firstElementChild;
    var valueOf = function (name) { return Number(row.querySelector(name).textContent) || 0; };
    var amount = (valueOf('price') * valueOf('qty')).toFixed(2);
    return '<Root><Detail2 domID="' + domId + '"><amount>' + amount + '</amount></Detail2></Root>';
  }`,
  // The total starts as '0.00', so the head shows an amount before there are lines.
  initialValues: (formNo): RowValues => (formNo === 1 ? { visited_on: dayFromToday(0), total: '0.00' } : {}),
  // Does on the server what `script` does on the device for one line, and adds the customer's name
  // and the total. A change to how an amount is worked out has to be made in both.
  recompute(transaction) {
    fillCustomer(transaction);
    let total = 0;
    for (const { values, state } of rowsOf(transaction.rows, 2)) {
      // The price comes from the product list and not from the row, so a price sent by the client
      // has no effect. An unknown product costs 0.
      const price = products.find(({ product }) => product === values.product)?.price ?? '0';
      // An empty or unreadable quantity counts as 0. Six pieces of TEA1S at 1.30 give '7.80'. The
      // column `free_qty` isn't charged.
      values.amount = (Number(price) * (Number(values.qty) || 0)).toFixed(2);
      // Deleted rows are still in the list, so they have to be left out here. The rounded amounts
      // are added, so the total agrees with the amounts shown.
      if (state?.updateFlag !== 'D') total += Number(values.amount);
    }
    // Comes after the loop because the head precedes the lines but needs their sum.
    for (const { values } of rowsOf(transaction.rows, 1)) values.total = total.toFixed(2);
  },
  check: checkGoods,
};

/**
 * The text is the key of a row in the form "Tasks", so a changed wording makes a different task.
 * `storeChecks` takes the second one by its position.
 */
const tasks = [
  'Clean the fridge',
  'Check the dates',
  'Turn labels to the front',
  'Renew price tags',
  'Ask for feedback',
];
/**
 * These names are the keys of the rows, and also the column from which the form takes its
 * thumbnails.
 */
const displays = ['Counter stand', 'End of aisle', 'Window poster', 'Shelf wobbler', 'Fridge door', 'Floor sticker'];

/** A check of a customer's shelves. Each form lists its rows in another way. */
const storeCheck: SuiteObject = {
  name: 'store_check',
  title: 'Store Checks',
  type: 'T',
  application: 'SFA',
  rights: { others: 'AEV' },
  prefix: 'SC-',
  offline: true,
  summary: 'html',
  // Puts "+Add" on each card of the form "Displays".
  actions: [{ id: 'A', title: 'Add', actionType: 'U', objContext: '4', serviceHandler: 'a' }],
  forms: [
    {
      title: 'Store',
      scrFlag: 'F',
      key: ['check_no'],
      dispMetadata: '<cust_name> - <visited_on>',
      keyInfo: 'cust_name',
      columns: [text('check_no', 'Check', { fixed: true, hidden: true }), ...customerColumns],
    },
    {
      title: 'Shelves',
      scrFlag: 'T',
      selectionMode: 'S',
      formViewOpts: 'group=category;across=size',
      storageKeyMetadata: 'FORM_NO',
      key: ['product'],
      dispMetadata: '<descr>',
      // No price here, as this form has no such column.
      rowsToChooseFrom: () => productsWith('product', 'descr', 'category', 'size'),
      columns: [...productColumns, number('facings', 'Facings', { required: true }), number('stock', 'Stock')],
    },
    {
      title: 'Tasks',
      scrFlag: 'T',
      selectionMode: 'S',
      formViewOpts: 'rows=open',
      storageKeyMetadata: 'FORM_NO',
      key: ['task'],
      dispMetadata: '<task>',
      rowsToChooseFrom: () => tasks.map((task) => ({ task })),
      columns: [
        text('task', 'Task', { fixed: true }),
        list('result', 'Result', { D: 'Done', L: 'Later', N: 'Not wanted' }, { required: true }),
        day('due_on', 'Due'),
        text('remarks', 'Remarks', { edit: 'textarea', limit: 250 }),
      ],
    },
    {
      title: 'Displays',
      scrFlag: 'C',
      selectionMode: 'S',
      formViewOpts: 'columns=3~2',
      storageKeyMetadata: 'FORM_NO',
      key: ['display'],
      dispMetadata: '<display>',
      thumbImageCol: 'display',
      thumbObj: 'store_check',
      // Quantities alternate by position: 'Counter stand' has '1', 'End of aisle' has '5', 'Window
      // poster' has '1' again.
      rowsToChooseFrom: () =>
        displays.map((display, index) => ({
          display,
          item_integral_qty: index % 2 ? '5' : '1',
          // The first one has instructions: the document that `library-files.ts` files under "store_check/GUIDE".
          guide: index ? '' : 'GUIDE',
        })),
      columns: [
        text('display', 'Display', { fixed: true }),
        text('item_integral_qty', 'In a pack', { fixed: true, hidden: true }),
        number('qty_1', 'Pieces'),
        text('guide', 'How to set it up', { edit: 'attach', fixed: true }),
        text('photos', 'Photos', { edit: 'attach' }),
      ],
    },
  ],
  // Only the head has a value to begin with. There is no total, as nothing is sold.
  initialValues: (formNo): RowValues => (formNo === 1 ? { visited_on: dayFromToday(0) } : {}),
  recompute: fillCustomer,
};

/**
 * Each line of a van sale gets one tax line for each entry, numbered in this order. `tax_perc` is
 * only the default, which the user can replace.
 */
const taxRates = [
  { tax_code: 'VAT', tax_descr: 'Value added tax', tax_perc: '7.00', tax_env: 'FOOD' },
  { tax_code: 'SUG', tax_descr: 'Sugar levy', tax_perc: '1.50', tax_env: 'HOME' },
];

/** Tax lines of an order line, with new amounts. Percentages that the user has entered stay. */
function recomputeTaxes(taxes: string | undefined, taxable_amt: string): string {
  // The old lines are read only for their percentages, by tax code. Everything else in them is
  // made anew below.
  const entered = new Map(readTaxLines(taxes).map(({ values }) => [values.tax_code, values.tax_perc]));
  // Goes through the rates and not through the old lines, so a line without taxes gets its full
  // set, and a tax code that isn't in `taxRates` drops out.
  const lines = taxRates.map((taxRate, index) => {
    // With `??`, an entered '0' stays 0. Only a tax that had no line before gets the default.
    const tax_perc = entered.get(taxRate.tax_code) ?? taxRate.tax_perc;
    // For a net amount of 50.00, 7.00 percent gives '3.50' and 1.50 percent gives '0.75'. Each tax
    // is rounded by itself.
    const tax_amt = ((Number(taxable_amt) * Number(tax_perc)) / 100).toFixed(2);
    // `tax_perc` has to follow the spread of `taxRate`, or the default would overwrite what the
    // user entered.
    const values = { ...taxRate, line_no__tax: String(index + 1), taxable_amt, tax_perc, rate_type: '%', tax_amt };
    // The last argument names the key column, whose value is the same number as that of the row.
    return newRow(Number(taxLineForm.no), index + 1, values, ['line_no__tax']);
  });
  // Back to text, the form in which a row keeps its taxes and in which they come in again next
  // time.
  return writeTaxLines(lines);
}

/** A sale from the van, paid at once, with the taxes of each line. */
const vanSale: SuiteObject = {
  name: 'van_sale',
  title: 'Van Sales',
  type: 'T',
  application: 'SFA',
  rights: { others: 'AEV' },
  prefix: 'VS-',
  offline: true,
  summary: 'html',
  forms: [
    {
      title: 'Sale',
      scrFlag: 'F',
      key: ['sale_no'],
      dispMetadata: '<cust_name> - <visited_on> - <total>',
      keyInfo: 'cust_name',
      columns: [
        text('sale_no', 'Sale', { fixed: true, hidden: true }),
        ...customerColumns,
        money('total', 'Total', { fixed: true }),
      ],
    },
    {
      title: 'Lines',
      scrFlag: 'T',
      selectionMode: 'S',
      key: ['item_code'],
      dispMetadata: '<item_descr> - <qty> - <amount>',
      columns: [
        text('item_code', 'Item', { lookup: 'item', required: true, recomputes: true }),
        text('item_descr', 'Description', { fixed: true }),
        number('qty', 'Quantity', { required: true, recomputes: true }),
        text('additional_info', '', { fixed: true, hidden: true }),
        money('amount', 'With taxes', { fixed: true }),
      ],
    },
  ],
  // A new line starts with one piece, so choosing an item is enough to get an amount.
  initialValues: (formNo): RowValues => (formNo === 1 ? { visited_on: dayFromToday(0), total: '0.00' } : { qty: '1' }),
  // Works out each line in a fixed order: net amount, tax lines from it, sum of the taxes, amount
  // with taxes. An item with a rate of 10 and a quantity of 5 has 50.00 net, 3.50 and 0.75 in
  // taxes, and so '54.25'.
  recompute(transaction) {
    fillCustomer(transaction);
    let total = 0;
    for (const row of rowsOf(transaction.rows, 2)) {
      const { values, state } = row;
      const soldItem = findMaster(transaction.company, 'item', values.item_code);
      // Without an item, or with a quantity that isn't a number, the net amount is '0.00'. It is
      // rounded before the taxes are taken from it.
      const net = (Number(soldItem?.rate ?? 0) * (Number(values.qty) || 0)).toFixed(2);
      // Replaces the row's taxes, but passes the old ones in, since they hold the percentages the
      // user entered.
      row.taxes = recomputeTaxes(row.taxes, net);
      // Reads the lines just written, so this must come after the assignment above. The old ones
      // would still have the amounts for the former quantity.
      const taxes = readTaxLines(row.taxes).reduce((sum, line) => sum + Number(line.values.tax_amt), 0);
      // Description and information are emptied if the item isn't found, so nothing of an earlier
      // item is left.
      values.item_descr = soldItem?.item_descr ?? '';
      values.additional_info = soldItem
        ? `<info>${xmlElement('unit', {}, soldItem.unit)}${xmlElement('since', {}, soldItem.available_from)}</info>`
        : '';
      values.amount = (Number(net) + taxes).toFixed(2);
      // The row's own amount is set even if it is deleted, but only rows that stay count towards
      // the total.
      if (state?.updateFlag !== 'D') total += Number(values.amount);
    }
    for (const { values } of rowsOf(transaction.rows, 1)) values.total = total.toFixed(2);
  },
  check: checkGoods,
};

// Values of the first records: by record, form and row.

const vanSales = (): RowValues[][][] =>
  Array.from({ length: 5 }, (_, index) => [
    [{ sale_no: `VS-${1001 + index}`, visited_on: dayFromToday(index - 6), cust_code: `C${1002 + index * 4}` }],
    [3, 8].map((step) => ({ item_code: `I${2001 + ((index * 5 + step) % 24)}`, qty: String(4 + index * step) })),
  ]);

/**
 * Order 1 has two lines and order 6 has seven. Steps of 7 give different products within an order,
 * and the highest index, 5 * 5 + 6 * 7 = 67, is still within the 72 products. Quantities rise by 6
 * from line to line. Customer names, amounts and totals aren't given here: they are the fields
 * that `recompute` fills.
 */
const padOrders = (): RowValues[][][] =>
  Array.from({ length: 6 }, (_, index) => [
    [{ order_no: `OP-${1001 + index}`, visited_on: dayFromToday(index - 9), cust_code: `C${1001 + index * 3}` }],
    Array.from({ length: 2 + index }, (__, line) => ({
      ...pick(productsWith('product', 'descr', 'category', 'size', 'price'), index * 5 + line * 7),
      qty: String(6 * (line + 1)),
    })),
  ]);

/**
 * The four arrays of a record follow the order of the forms: store, shelves, tasks, displays. The
 * last is empty, so no display has been chosen yet. Products 4 to 7, counted from 0, are TEA2M,
 * TEA2L, TEA3S and TEA3M.
 */
const storeChecks = (): RowValues[][][] =>
  ['C1004', 'C1015', 'C1009', 'C1020'].map((cust_code, index) => [
    [{ check_no: `SC-${1001 + index}`, visited_on: dayFromToday(index - 4), cust_code }],
    [{ ...productsWith('product', 'descr', 'category', 'size')[4 + index], facings: '3', stock: '12' }],
    [{ task: tasks[1]!, result: 'D' }],
    [],
  ]);

/**
 * Records are made on each call, so their dates are counted from the day on which the area is
 * created. The menu names must be the same as the `name` of the three objects.
 */
export const createArea = (): Area => ({
  objects: [
    [orderPad, padOrders()],
    [vanSale, vanSales()],
    [storeCheck, storeChecks()],
  ],
  menu: { SFA: { Sales: ['order_pad', 'van_sale', 'store_check'] } },
});
