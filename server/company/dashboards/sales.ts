/*
 * Supplies the rows for orders, order lines and best customers, and describes the Sales Pulse
 * dashboard that shows them. orderRows is the base: it joins each order with its customer, and the
 * other two sources start from its result, so a column added or renamed there reaches them too.
 * All rows are computed anew from the company's records at each call, and nothing is cached
 * between calls.
 */
import type { DashboardRow, TileDefinition } from '../../../src/contract/index.ts';
import {
  choiceFilter,
  lookupFilter,
  monthFilter,
  monthOf,
  number,
  dashboardLink,
  recordLink,
  regions,
  text,
  withUpperCaseNames,
  wordOf,
  type DashboardArea,
} from '../dashboard-parts.ts';
import { rowsOf } from '../definitions.ts';
import { findMaster, headOf, recordsOf, type Records } from '../records.ts';

/**
 * One row for each sales order, with the fields of its head in upper case plus columns that are
 * looked up or converted.
 */
function orderRows(company: Records): DashboardRow[] {
  return recordsOf(company, 'sales_order').map((record) => {
    const head = headOf(record);
    // Two fallbacks: {} when no customer is found, and an empty text when the customer lacks a
    // region or city. So an order with an unknown customer still gives a row and still counts in
    // totals.
    const { region = '', city = '' } = findMaster(company, 'customer', head.cust_code) ?? {};
    // The spread comes first so that TOTAL as a number and ORDER_STATUS as a word replace the raw
    // values of the same name. Region and city are taken from the customer's record as it is now.
    return {
      ...withUpperCaseNames(head),
      TOTAL: Number(head.total),
      MONTH: monthOf(head.order_date),
      REGION: wordOf(company, 'customer', 'region', region),
      CITY: city,
      ORDER_STATUS: wordOf(company, 'sales_order', 'order_status', head.order_status),
    };
  });
}

/**
 * The keys are the names that tiles and data_sources use, also those in pivots.ts.
 */
const sources: DashboardArea['sources'] = {
  SalesOrdersServlet: orderRows,
  /** Order lines, each with the columns of its order, but without its total, which would count once a line. */
  SalesLinesServlet(company) {
    // Orders by number, so that each line finds its order's columns without another search for the
    // customer.
    const orders = new Map<unknown, DashboardRow>();
    // Taking TOTAL out under the name _ leaves the other columns in order. With it, an order of
    // 300 with three lines would count as 900.
    for (const { TOTAL: _, ...order } of orderRows(company)) orders.set(order.ORDER_NO, order);
    return recordsOf(company, 'sales_order').flatMap((record) =>
      rowsOf(record, 2).map(({ values }) => {
        // A line whose item is not found keeps an empty group code and stays in the result.
        const { item_group = '' } = findMaster(company, 'item', values.item_code) ?? {};
        const group = wordOf(company, 'item', 'item_group', item_group);
        const figures = { QTY: Number(values.qty), AMOUNT: Number(values.amount) };
        // Later parts win: the line's values over the order's columns of the same name, then the
        // numbers over the texts for QTY and AMOUNT, and last the word over any group code.
        return { ...orders.get(headOf(record).order_no), ...withUpperCaseNames(values), ...figures, ITEM_GROUP: group };
      }),
    );
  },
  /** The ten best customers of each month. */
  CustomerSalesServlet(company) {
    // Holds one running sum for each pair of customer and month.
    const sales = new Map<unknown, DashboardRow>();
    for (const { CUST_CODE, CUST_NAME, REGION, MONTH, TOTAL } of orderRows(company)) {
      const key = `${String(CUST_CODE)} ${String(MONTH)}`;
      // A pair that is not in the map yet starts from 0: orders of 1200 and 300 give 1200, then
      // 1500.
      const sum = Number(sales.get(key)?.AMOUNT ?? 0) + Number(TOTAL);
      sales.set(key, { CUST_CODE, CUST_NAME, REGION, MONTH, AMOUNT: Math.round(sum) });
    }
    // Sorts a new array with the highest sales first; customers with equal sales keep the order in
    // which they were first met.
    const ranked = [...sales.values()].sort((one, other) => Number(other.AMOUNT) - Number(one.AMOUNT));
    // A Set keeps the order of insertion, so months follow the rank of their best customer and not
    // the calendar.
    const months = new Set(ranked.map(({ MONTH }) => MONTH));
    // Filtering keeps the ranking, so the slice takes the ten highest; a month with fewer
    // customers gives all it has. The ten are picked over all regions, so a region filter on these
    // rows can leave fewer than ten.
    return [...months].flatMap((month) => ranked.filter(({ MONTH }) => MONTH === month).slice(0, 10));
  },
};

/**
 * Columns refer to links by title: "Order" in the first column is the first entry of links. The
 * sum of total is right here because each order is a single row.
 */
const orderTable: TileDefinition = {
  id: 'orders',
  kind: 'qv-table',
  title: 'Orders',
  data_source: 'SalesOrdersServlet',
  width: 'full',
  obj_name: 'sales_order',
  links: [
    recordLink('Order', 'sales_order', 'order_no'),
    recordLink('Customer', 'customer', 'cust_code'),
    dashboardLink('Visits', 'field_visits'),
  ],
  // The new order is for the customer of the selected row, if a row is selected.
  add_link: recordLink('New order', 'sales_order', 'cust_code', '4'),
  table: {
    columns: [
      text('order_no', 'Order', { link: 'Order', width: '7em' }),
      text('order_date', 'Date', { width: '7em' }),
      text('cust_name', 'Customer'),
      text('region', 'Region', { width: '6em' }),
      number('total', 'Total'),
      text('order_status', 'Status', { width: '7em' }),
    ],
    sum: ['total'],
    freeze: 1,
  },
};

/**
 * The best customers chart gets one row per customer and month, so a customer can occur several
 * times unless the rows are limited to one month.
 */
export const area: DashboardArea = {
  sources,
  dashboards: [
    {
      result: 'success',
      name: 'sales_pulse',
      title: 'Sales Pulse',
      filters: {
        filter: [
          monthFilter,
          choiceFilter('region', 'Region', regions, { show_ontitle: '1' }),
          lookupFilter('cust_code', 'Customer', 'sales_order'),
        ],
      },
      data_sources: ['SalesOrdersServlet', 'SalesLinesServlet', 'CustomerSalesServlet'].map((value) => ({
        type: 'servlet',
        value,
      })),
      links: [dashboardLink('Visits', 'field_visits'), recordLink('New order', 'sales_order', '', '4')],
      views: [
        {
          name: 'Overview',
          selected: true,
          tiles: [
            {
              id: 'customers',
              kind: 'chart-component',
              title: 'Customers that ordered, by region',
              data_source: 'SalesOrdersServlet',
              column_group: [
                { id: 'customers', columns: { id: 'c', value: 'CUST_CODE', aggFunction: 'COUNT' } },
                { id: 'regions', columns: { id: 'r', value: 'REGION', aggFunction: 'GROUP_BY' } },
              ],
            },
            {
              id: 'best',
              kind: 'chart-component',
              title: 'Best customers',
              data_source: 'CustomerSalesServlet',
              chart_type: 'H_BAR',
              column_group: [
                {
                  id: 'sales',
                  columns: [
                    { id: 'n', value: 'CUST_NAME', key: true },
                    { id: 'a', value: 'AMOUNT' },
                  ],
                },
              ],
            },
            orderTable,
          ],
        },
        {
          name: 'Goods',
          tiles: [
            {
              id: 'groups',
              kind: 'chart-component',
              title: 'Lines by group',
              data_source: 'SalesLinesServlet',
              column_group: [{ id: 'g', columns: { id: 'g', value: 'ITEM_GROUP', aggFunction: 'GROUP_BY' } }],
            },
            {
              id: 'lines',
              kind: 'qv-table',
              title: 'Lines',
              data_source: 'SalesLinesServlet',
              width: 'full',
              table: {
                columns: [
                  text('item_group', 'Group', { width: '8em' }),
                  text('item_descr', 'Item'),
                  number('qty', 'Quantity'),
                  number('amount', 'Amount'),
                ],
                group_by: 'item_group',
                sum: ['qty', 'amount'],
              },
            },
          ],
        },
      ],
    },
  ],
};
