/*
 * Describes pivot tables, charts and grids over sales. It defines no sources: the order lines and
 * orders come from those in sales.ts, which reach all dashboards through the merged table of
 * sources. Small column objects are the building blocks; tables take them directly in slice and
 * columnsList, while charts need them reshaped by xAxis and yAxis. Two drill-downs, "customers"
 * and "bought", open from the link_metadata of charts and grids.
 */
import type { ColumnGroup, TileDefinition } from '../../../src/contract/index.ts';
import { choiceFilter, recordLink, regions, type DashboardArea } from '../dashboard-parts.ts';

/**
 * The uniqueName has to equal a column of the source's rows, in upper case; the caption is only
 * what the user reads.
 */
const column = (uniqueName: string, caption: string) => ({ uniqueName, caption });
/**
 * The aggregation makes this a measure. yAxis takes its parameter type from this constant and
 * renames the fields, so sales becomes { id: 'AMOUNT', value: 'Sales', aggrFunction: 'sum' }.
 */
const sales = { ...column('AMOUNT', 'Sales'), aggregation: 'sum' };
/**
 * Numbers only because SalesLinesServlet converts QTY and AMOUNT; as text they could not be relied
 * on to add up.
 */
const quantity = { ...column('QTY', 'Quantity'), aggregation: 'sum' };
/**
 * Present in both sources, order lines and orders, so it works in every tile here. xAxis takes its
 * parameter type from it.
 */
const region = column('REGION', 'Region');
const customer = column('CUST_NAME', 'Customer');
/**
 * Order lines carry the month of their order, as SalesLinesServlet copies the order's columns to
 * each line.
 */
const monthColumn = column('MONTH', 'Month');
/**
 * Holds the word for the item's group and not its code. Only the order lines have it, so it cannot
 * be used in the "Orders" grid.
 */
const group = column('ITEM_GROUP', 'Group');
const item = column('ITEM_DESCR', 'Item');

/** Columns of a chart's x axis. */
const xAxis = ({ uniqueName: id, caption: value }: typeof region, link?: Partial<ColumnGroup>): ColumnGroup => ({
  id: 'x-axis',
  columns: { id, value },
  ...link,
});
/** Columns of a chart's y axis. */
const yAxis = (...columns: (typeof sales)[]): ColumnGroup => ({
  id: 'y-axis',
  columns: columns.map(({ uniqueName: id, caption: value, aggregation: aggrFunction }) => ({
    id,
    value,
    aggrFunction,
  })),
});

/** Common parts of the tiles that show order lines. */
const lines: Pick<TileDefinition, 'data_source' | 'width'> = { data_source: 'SalesLinesServlet', width: 'full' };

/**
 * Used as a tile and as the base of the "bought" drill-down. That one spreads slice separately,
 * since a spread copies only the top level: a new slice with just rows would lose the measure and
 * the totals. Months stay as columns in both.
 */
const salesReport: TileDefinition = {
  ...lines,
  id: 'report',
  kind: 'fm-component',
  title: 'Sales',
  reportName: 'sales_by_region',
  type: 'compact',
  slice: { rows: [region, customer, item], measures: [sales], showGrandTotals: 'on', showTotals: 'on' },
  columnsList: [monthColumn],
};

/**
 * The "Orders" grid uses SalesOrdersServlet because TOTAL is missing from the order lines on
 * purpose, while AMOUNT is summed from the lines. The link_metadata values must be keys of
 * drill_downs. The "customers" table has no columnsList, so its sales and quantity are not split
 * by region or month. The "Targets" grid names a file instead of a data source.
 */
export const area: DashboardArea = {
  dashboards: [
    {
      result: 'success',
      name: 'sales_by_region',
      title: 'Sales by region and month',
      filters: { filter: [choiceFilter('region', 'Region', regions, { show_ontitle: '1' })] },
      data_sources: [
        { type: 'servlet', value: 'SalesLinesServlet' },
        { type: 'servlet', value: 'SalesOrdersServlet' },
      ],
      views: [
        { name: 'Report', selected: true, tiles: [salesReport] },
        {
          name: 'Charts',
          tiles: [
            {
              id: 'regions',
              kind: 'fm-chart',
              title: 'Sales by region',
              data_source: 'SalesLinesServlet',
              column_group: [xAxis(region, { link_metadata: 'customers' }), yAxis(sales)],
            },
            {
              id: 'groups',
              kind: 'fm-chart',
              title: 'Sales by group',
              data_source: 'SalesLinesServlet',
              type: 'pie',
              column_group: [xAxis(group), yAxis(sales)],
            },
            {
              ...lines,
              id: 'months',
              kind: 'bar-line-chart',
              title: 'Sales and quantity by month',
              column_group: [xAxis(monthColumn), yAxis(sales, quantity)],
            },
          ],
        },
        {
          name: 'Tables',
          tiles: [
            {
              ...lines,
              id: 'goods',
              kind: 'pivot-grid',
              title: 'Goods by region',
              type: 'compact',
              slice: { rows: [group, item], measures: [sales], showGrandTotals: 'on', showTotals: 'on' },
              columnsList: [region],
              // A figure leads to the customers behind it.
              column_group: [{ id: 'AMOUNT', link_metadata: 'customers', link_columns: 'REGION' }],
            },
            {
              id: 'orders',
              kind: 'simple-grid',
              title: 'Orders',
              data_source: 'SalesOrdersServlet',
              width: 'full',
              obj_name: 'sales_order',
              links: [recordLink('Order', 'sales_order', 'order_no')],
              slice: { rows: [customer], measures: [column('TOTAL', 'Total')], showGrandTotals: 'on' },
              columnsList: [column('ORDER_NO', 'Order'), column('ORDER_DATE', 'Date'), region],
              column_group: [{ id: 'CUST_NAME', link_metadata: 'bought', link_columns: 'REGION' }],
            },
            {
              id: 'targets',
              kind: 'wbr-simple-grid',
              title: 'Targets',
              width: 'full',
              filename: 'resource/Reports/targets.csv',
            },
          ],
        },
      ],
      drill_downs: {
        customers: {
          ...lines,
          id: 'customers',
          kind: 'pivot-grid',
          title: 'Customers',
          type: 'compact',
          slice: { rows: [customer, item], measures: [sales, quantity], showGrandTotals: 'on', showTotals: 'on' },
        },
        bought: {
          ...salesReport,
          id: 'bought',
          title: 'What they buy',
          reportName: 'customer_goods',
          slice: { ...salesReport.slice, rows: [group, item] },
        },
      },
    },
  ],
};
