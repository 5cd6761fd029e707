/*
 * Computes the rows of the dashboard reports and describes how they are laid out. A function in
 * `dataSources` usually takes raw rows from dashboards.ts, drops those that fail the request's
 * filters, groups them with `sums`, and then sorts or reshapes the result. The descriptions in
 * `reports` are tied to these functions by text alone: a component's `source` names the function,
 * and its labels and values name keys of the returned rows, so a renamed column has to change in
 * both places. `pagesOf` leads from an application to the reports it opens with. No rows are kept
 * between calls.
 */
import { messageOf, parseDate } from '../../src/base/index.ts';
import type {
  DashBoardPage,
  DashboardRow,
  ReportComponent,
  ReportMetadata,
  ReportRow,
  ScopeParameter,
  ValueColumn,
} from '../../src/contract/index.ts';
import { sources as companyRows } from './dashboards.ts';
import type { Company, User } from './index.ts';
import { findObject, headOf, recordsOf } from './records.ts';
import { datePattern, pick } from './samples.ts';

/** Returns a parameter of the request; the empty text if it is missing. */
export type ReadParameter = (name: string) => string;

/**
 * The name has to be a key of `sources` in dashboards.ts. The `!` checks nothing at run time, so
 * an unknown name ends in a TypeError.
 */
const rowsOf = (company: Company, source: string): DashboardRow[] => companyRows[source]!(company);

/** Turns "01/2027" into "202701", which sorts by time. */
const periodCode = (month: unknown): string => String(month).split('/').reverse().join('');

/** Rows that pass the filters in the request. */
function applyFilters(rows: DashboardRow[], get: ReadParameter): DashboardRow[] {
  // Both limits are read once, before the rows. A missing parameter becomes null, which switches
  // off its side of the range, so a request can give just one of them.
  const [from, to] = ['from_date', 'to_date'].map((name) => {
    try {
      return get(name) ? parseDate(get(name), datePattern) : null;
    } catch (error) {
      // Both dates take this path, so the parameter's name goes in front of the message to tell
      // which one could not be read. The first error stays available as `cause`.
      throw new Error(`${name}: ${messageOf(error)}`, { cause: error });
    }
  });
  // Splitting the empty text gives one empty part. `filter(Boolean)` removes it, so a missing
  // `cust_code` means all customers and not none.
  const customers = get('cust_code').split(',').filter(Boolean);
  // A test whose parameter is missing lets every row through; both dates are inclusive. `month`
  // has to come with the year first: "202701" finds rows whose MONTH is "01/2027", while "01/2027"
  // would find none.
  return rows.filter((row) => {
    // Runs for every row, even without a date filter, so each ORDER_DATE has to fit `datePattern`.
    // An error here gets no parameter name.
    const day = parseDate(String(row.ORDER_DATE), datePattern);
    return (
      (!from || day >= from) &&
      (!to || day <= to) &&
      (!get('region') || row.REGION === get('region')) &&
      (!get('month') || periodCode(row.MONTH) === get('month')) &&
      (!customers.length || customers.includes(String(row.CUST_CODE)))
    );
  });
}

/** Groups rows by the columns `by`. Each result has the group's values, and the sums of what `columns` return. */
function sums(rows: DashboardRow[], by: string[], columns: Record<string, (row: DashboardRow) => number>): ReportRow[] {
  // A Map keeps the order in which keys are added, so groups come out in the order of their first
  // rows. Callers that need another order sort the result.
  const groups = new Map<string, ReportRow>();
  for (const row of rows) {
    // The line break keeps neighbouring values apart: without it, "AB" with "C" and "A" with "BC"
    // would fall into one group.
    const key = by.map((column) => String(row[column])).join('\n');
    // A new group starts with its `by` values as text. A name in `columns` must differ from these,
    // or the first addition would start from the group's text instead of 0.
    const sum = groups.get(key) ?? Object.fromEntries(by.map((column) => [column, String(row[column])]));
    // Rounding to two decimals after each addition keeps binary fractions from piling up: 0.1 +
    // 0.2 is stored as 0.3, not as 0.30000000000000004.
    for (const [name, valueOf] of Object.entries(columns))
      sum[name] = Math.round((Number(sum[name] ?? 0) + valueOf(row)) * 100) / 100;
    groups.set(key, sum);
  }
  return [...groups.values()];
}

/**
 * ORDERS adds 1 for each row, so it counts orders only where a row is a whole order. It belongs
 * with `orders`; with `lines` it would count order lines.
 */
const sales = { SALES: (row: DashboardRow) => Number(row.TOTAL), ORDERS: () => 1 };
/**
 * Sorts the given array itself. The source keeps its order because `sums` returns a new array each
 * time. The column has to be readable as a number: "1,200" would become NaN.
 */
const sortDescending = (rows: ReportRow[], column: string) =>
  rows.sort((one, other) => Number(other[column]) - Number(one[column]));
/**
 * The entry `orders` in `dataSources` does not hide this function, because a property name creates
 * no variable. Calls to `orders` inside that object come here.
 */
const orders = (company: Company, get: ReadParameter) => applyFilters(rowsOf(company, 'SalesOrdersServlet'), get);
/**
 * These rows pass the same filters, so they need ORDER_DATE, REGION, MONTH and CUST_CODE besides
 * the columns that are added up.
 */
const lines = (company: Company, get: ReadParameter) => applyFilters(rowsOf(company, 'SalesLinesServlet'), get);
/**
 * `months` compares these names with REGION letter by letter, and a region that is not listed
 * would be left out of its result. In capitals, such as NORTH, they are also the column names of
 * the monthly chart.
 */
const regions = ['North', 'East', 'South', 'West'];

/** States of India where the company buys goods. */
const states = [
  'Kerala',
  'Assam',
  'Punjab',
  'Tamil Nadu',
  'West Bengal',
  'Karnataka',
  'Gujarat',
  'Rajasthan',
  'Orissa',
  'Maharashtra',
];

/** Rows of the reports, by the name of the data source. */
export const dataSources: Record<string, (company: Company, get: ReadParameter, user: User) => ReportRow[]> = {
  // A region without orders after filtering has no row here, rather than a row with 0.
  regions: (company, get) => sortDescending(sums(orders(company, get), ['REGION'], sales), 'SALES'),
  // Turns totals by month and region into one row per month with a column for each region, which
  // is the shape that the stacked chart's `values` ask for.
  months(company, get) {
    const totals = sums(orders(company, get), ['MONTH', 'REGION'], sales);
    // Sorting needs the year first: as text, "01/2027" comes before "12/2026", but "202612" comes
    // before "202701". The Set leaves one entry per month, however many regions it has.
    const months = [...new Set(totals.map(({ MONTH }) => periodCode(MONTH)))].sort();
    return months.map((month) => {
      // A region that sold nothing in the month gets 0, so each row has the same columns.
      const ofMonth = (region: string) =>
        totals.find((row) => periodCode(row.MONTH) === month && row.REGION === region)?.SALES ?? 0;
      // Restores the usual form: "202701" gives "01" from position 4 on and "2027" from the first
      // four characters, together "01/2027".
      return {
        MONTH: `${month.slice(4)}/${month.slice(0, 4)}`,
        ...Object.fromEntries(regions.map((region) => [region.toUpperCase(), ofMonth(region)])),
      };
    });
  },
  // CUST_CODE is no column of the grid but has to stay: `toCustomer` passes it on, and it keeps
  // customers of the same name apart. REGION is the column by which the regions chart drills down
  // to these rows.
  region_customers: (company, get) =>
    sortDescending(sums(orders(company, get), ['REGION', 'CUST_NAME', 'CUST_CODE'], sales), 'SALES'),
  // Adds up line amounts instead of order totals, because one order can hold goods of several
  // groups.
  groups: (company, get) =>
    sortDescending(sums(lines(company, get), ['ITEM_GROUP'], { SALES: (row) => Number(row.AMOUNT) }), 'SALES'),
  status: (company, get) => sums(orders(company, get), ['ORDER_STATUS'], { ORDERS: () => 1 }),
  // Pairs of group and region without any lines are absent from the result, not 0.
  goods_by_region: (company, get) =>
    sums(lines(company, get), ['ITEM_GROUP', 'REGION'], { SALES: (row) => Number(row.AMOUNT) }),
  // Feeds the customer grid, the bubble chart and the cards of the key accounts, so a changed
  // column affects all three.
  customers: (company, get) => {
    // The first two users count as the sellers, so the order of `company.users` matters. If one is
    // missing, the name is the empty text.
    const [maya = '', omar = ''] = company.users.map(({ name }) => name);
    // A group exists only if it has an order, so ORDERS is at least 1 and can be divided by. Sales
    // of 1000.50 in 3 orders give 333.5, which AVERAGE shows as 334.
    return sortDescending(sums(orders(company, get), ['CUST_CODE', 'CUST_NAME', 'CITY', 'REGION'], sales), 'SALES').map(
      (row) => ({
        ...row,
        AVERAGE: Math.round(Number(row.SALES) / Number(row.ORDERS)),
        SELLER: row.REGION === 'North' || row.REGION === 'East' ? maya : omar,
      }),
    );
  },
  // Sorting has to come first, because SALES then turns into text for the card: 12345.6 becomes
  // "12,346", which Number cannot read. SHARE is picked by the position after sorting, not worked
  // out from the amount.
  targets: (company, get) =>
    sortDescending(sums(orders(company, get), ['REGION'], sales), 'SALES').map((row, index) => ({
      ...row,
      SALES: Math.round(Number(row.SALES)).toLocaleString('en'),
      SHARE: pick([92, 78, 64, 51], index),
    })),
  // Takes neither the company nor the filters into account. As 7 and 10 have no common factor, the
  // ten remainders all differ, and so do the amounts: Kerala gets 42000, Assam 42000 - 3700 * 7 =
  // 16100, and Rajasthan the least, 8700.
  purchases: () => states.map((STATE, index) => ({ STATE, BOUGHT: 42000 - 3700 * ((index * 7) % 10) })),
  // `reverse` works in place, but on the new array that `map` has made, so the source's order
  // stays as it is.
  orders: (company, get) =>
    orders(company, get)
      .map(
        ({ ORDER_NO, ORDER_DATE, TOTAL, ORDER_STATUS }) => ({ ORDER_NO, ORDER_DATE, TOTAL, ORDER_STATUS }) as ReportRow,
      )
      .reverse(),
  leaves(company, _, user) {
    // Relies on the company having the object `leave_request` with at least one form; without it
    // the report ends in a TypeError.
    const options = findObject(company, 'leave_request')!.forms[0]!.columns;
    // Finds the word that the form's list has for a stored code. A code without a word is shown as
    // it is, and a missing one as the empty text.
    const wordOf = (column: string, code = '') => options.find(({ name }) => name === column)?.options?.[code] ?? code;
    // Each user gets only the records that carry their own employee code. The request's filters
    // play no part.
    return recordsOf(company, 'leave_request')
      .map(headOf)
      .filter(({ emp_code }) => emp_code === user.employeeCode)
      .map(({ leave_type, from_date = '', days, approval }) => {
        return {
          KIND: wordOf('leave_type', leave_type),
          FROM: from_date,
          DAYS: Number(days),
          STATE: wordOf('approval', approval),
        };
      });
  },
  // Groups by description, so two items described alike would share a row. The order follows the
  // value, not the quantity.
  items: (company, get) =>
    sortDescending(
      sums(lines(company, get), ['ITEM_DESCR'], { QTY: (row) => Number(row.QTY), SALES: (row) => Number(row.AMOUNT) }),
      'SALES',
    ),
};

const column = (name: string, title: string, rest: Partial<ValueColumn> = {}): ValueColumn => ({
  column: name,
  title,
  ...rest,
});
/**
 * One name serves as parameter, link name and column. It has an effect on the rows only if
 * `applyFilters` reads it, as it does `month`; `rest` comes last and can override the defaults.
 */
const scope = (
  name: string,
  description: string,
  type: ScopeParameter['type'],
  rest: Partial<ScopeParameter> = {},
): ScopeParameter => ({
  name,
  linkName: name,
  description,
  column: name,
  type,
  ...rest,
});
/**
 * Value and label of an option are the same word, because `applyFilters` compares the value with
 * REGION as it stands in the rows.
 */
const region = scope('region', 'Region', '2', { options: regions.map((name) => [name, name]), showOnTitle: '1' });
/**
 * All names given in one call share the path, so only `name` tells their rows apart.
 */
const servlet = (path: string, ...names: string[]) => names.map((name) => ({ name, path, type: 'servlet' as const }));
/** Sources that `dataSources` answers. */
const dashboardData = (...names: string[]) => servlet('DashboardDataServlet', ...names);
/** Sources that are servlets of their own: the work summaries. */
const ownServlets = (...paths: string[]) => paths.flatMap((path) => servlet(path, path));

/** Link from a row to the report about its customer. */
const toCustomer: ReportComponent['link'] = {
  report: 'customer_sales',
  title: 'What this customer buys',
  values: { cust_code: 'CUST_CODE' },
  names: { cust_code: 'CUST_NAME' },
};

/** A card with a ring that is filled up to the percentage `SHARE`. The client has the styles of the ring's classes. */
const ringTemplate = `<div style="display: flex; gap: 12px; align-items: center">
  <div class="c100 p{SHARE}"><span>{SHARE}%</span><div class="slice"><div class="bar"></div><div class="fill"></div></div></div>
  <div><b>{REGION}</b><br>{SALES} sold<br>{ORDERS} orders</div></div>`;

/** Descriptions of the reports, by their names. */
export const reports: Record<string, ReportMetadata> = {
  sales_overview: {
    metaData:
      "<Root><page_title>Sales</page_title><sub_title>What was ordered</sub_title><filters display='N'/><smart_filters/>" +
      "<view id='1' name='Overview'/><view id='2' name='Customers'/><view id='3' name='Goods'/></Root>",
    scope: [
      scope('from_date', 'From', '4', { value: '-180', required: true, showOnTitle: '1' }),
      scope('to_date', 'To', '4', { value: '0', required: true, showOnTitle: '1' }),
      region,
    ],
    sources: dashboardData(
      'regions',
      'months',
      'region_customers',
      'targets',
      'customers',
      'groups',
      'status',
      'goods_by_region',
      'purchases',
    ),
    components: [
      {
        id: 'regions',
        title: 'Sales by region',
        kind: 'serial',
        source: 'regions',
        views: ['Overview'],
        labels: ['REGION'],
        values: [column('SALES', 'Sales')],
        summary: ['SALES'],
        drill: { component: 'region_customers', column: 'REGION' },
      },
      {
        id: 'region_customers',
        title: 'Customers',
        kind: 'grid',
        source: 'region_customers',
        isDrilled: true,
        values: [column('CUST_NAME', 'Customer'), column('ORDERS', 'Orders'), column('SALES', 'Sales')],
        link: toCustomer,
      },
      {
        id: 'months',
        title: 'Sales by month',
        kind: 'stack',
        source: 'months',
        views: ['Overview'],
        labels: ['MONTH'],
        values: regions.map((name) => column(name.toUpperCase(), name)),
        summary: regions.map((name) => name.toUpperCase()),
      },
      {
        id: 'targets',
        title: 'Against the target',
        kind: 'card',
        source: 'targets',
        views: ['Overview'],
        isWide: true,
        layout: 'vertical',
        template: ringTemplate,
      },
      {
        id: 'status',
        title: 'Orders by status',
        kind: 'pie',
        source: 'status',
        views: ['Overview'],
        labels: ['ORDER_STATUS'],
        values: [column('ORDERS', 'Orders')],
      },
      {
        id: 'groups',
        title: 'Goods',
        kind: 'pie',
        innerRadius: 60,
        source: 'groups',
        views: ['Overview', 'Goods'],
        labels: ['ITEM_GROUP'],
        values: [column('SALES', 'Sales')],
        summaryName: 'sold',
      },
      {
        id: 'customers',
        title: 'Customers',
        kind: 'grid',
        source: 'customers',
        views: ['Customers'],
        isWide: true,
        height: 420,
        values: [
          column('CUST_NAME', 'Customer'),
          column('CITY', 'City'),
          column('REGION', 'Region'),
          column('ORDERS', 'Orders'),
          column('SALES', 'Sales'),
          column('SELLER', 'Looked after by'),
        ],
        summary: ['SALES'],
        group: 'REGION',
        link: toCustomer,
        person: 'SELLER',
      },
      {
        id: 'sizes',
        title: 'Who orders often, who orders much',
        kind: 'bubble',
        source: 'customers',
        views: ['Customers'],
        isWide: true,
        labels: ['CUST_NAME'],
        values: [column('ORDERS', 'Orders'), column('AVERAGE', 'Average order'), column('SALES', 'Sales')],
        link: toCustomer,
      },
      {
        id: 'goods_by_region',
        title: 'What sells where',
        kind: 'heatmap',
        source: 'goods_by_region',
        views: ['Goods'],
        labels: ['REGION', 'ITEM_GROUP'],
        values: [column('SALES', 'Sales')],
      },
      {
        id: 'purchases',
        title: 'Bought in India',
        kind: 'india',
        source: 'purchases',
        views: ['Goods'],
        height: 380,
        labels: ['STATE'],
        values: [column('BOUGHT', 'Bought')],
        summary: ['BOUGHT'],
      },
    ],
    export: { title: 'Sales', remark: 'Sales are what was ordered, whether it has been delivered or not.' },
  },
  customer_sales: {
    metaData: "<Root><page_title>Customer</page_title><filters display='Y'/></Root>",
    scope: [
      scope('cust_code', 'Customer', '5', {
        required: true,
        showOnTitle: '1',
        popHelp: { objName: 'sales_order', fieldName: 'cust_code' },
      }),
      scope('month', 'Month', '6', { showOnTitle: '1' }),
      scope('from_date', 'From', '4', { showOnTitle: '1' }),
      scope('to_date', 'To', '4', { showOnTitle: '1' }),
    ],
    sources: dashboardData('items', 'orders'),
    components: [
      {
        id: 'items',
        title: 'What they buy',
        kind: 'serial',
        shape: 'lying',
        source: 'items',
        height: 420,
        labels: ['ITEM_DESCR'],
        values: [column('SALES', 'Sales')],
        summary: ['SALES'],
      },
      {
        id: 'orders',
        title: 'Orders',
        kind: 'grid',
        source: 'orders',
        height: 420,
        values: [
          column('ORDER_NO', 'Order'),
          column('ORDER_DATE', 'Date'),
          column('TOTAL', 'Total'),
          column('ORDER_STATUS', 'Status'),
        ],
        summary: ['TOTAL'],
      },
    ],
  },
  key_accounts: {
    metaData: '<Root><page_title>Key Accounts</page_title></Root>',
    scope: [
      scope('cust_code', 'Customers', '3', {
        value: 'C1001,C1002',
        options: [
          ['C1001', 'Albion Stores'],
          ['C1002', 'Blue Anchor Deli'],
        ],
        showOnTitle: '1',
        popHelp: { objName: 'sales_order', fieldName: 'cust_code' },
      }),
    ],
    sources: dashboardData('customers', 'items'),
    components: [
      {
        id: 'accounts',
        title: 'Accounts',
        kind: 'card',
        source: 'customers',
        isWide: true,
        layout: 'vertical',
        // The link opens the suite's page about this customer's visits, 300 pixels high.
        template:
          '<b>{CUST_NAME}</b><br>{CITY}<br>{ORDERS} orders, {AVERAGE} each on average<br>' +
          `<a href="javascript:linkFunction('visits','{SALES}','&amp;name={CUST_NAME}','','PARAMETERLIST','','','300')">Visits</a>`,
        record: { objName: 'customer', column: 'CUST_CODE' },
      },
      {
        id: 'items',
        title: 'What they buy',
        kind: 'serial',
        shape: 'lying',
        source: 'items',
        isWide: true,
        height: 420,
        labels: ['ITEM_DESCR'],
        values: [column('QTY', 'Quantity'), column('SALES', 'Sales')],
      },
    ],
  },
  my_day: {
    metaData:
      '<Root><page_title>My Day</page_title><sub_title>Includes what is still on this device</sub_title></Root>',
    scope: [],
    sources: ownServlets(
      'CurrentDaySummaryServlet',
      'CurrentDayWorkSKUDtlServlet',
      'MTDWorkDetailServlet',
      'MTDWorkSummaryServlet',
    ),
    components: [
      {
        id: 'day',
        title: 'Today',
        kind: 'table',
        source: 'CurrentDaySummaryServlet',
        values: [
          column('To_Calls', 'Planned', { group: 'Calls' }),
          column('tc', 'Made', { group: 'Calls' }),
          column('callbal', 'After this one', { group: 'Calls' }),
          column('pc', 'Outlets', { group: 'Orders' }),
          column('tlsd', 'Lines', { group: 'Orders' }),
          column('ordval', 'Value', { group: 'Orders' }),
        ],
      },
      {
        id: 'month',
        title: 'This month',
        kind: 'table',
        source: 'MTDWorkSummaryServlet',
        values: [
          column('tc', 'Calls'),
          column('pc', 'With an order'),
          column('eco', 'Outlets'),
          column('tlsd', 'Lines a day'),
          column('ordval', 'Value'),
        ],
      },
      {
        id: 'items',
        title: 'Ordered today',
        kind: 'grid',
        source: 'CurrentDayWorkSKUDtlServlet',
        values: [column('sku_name', 'Item'), column('outlet_booked', 'Lines'), column('qty_booked', 'Quantity')],
      },
      {
        id: 'days',
        title: 'Order value by day',
        kind: 'serial',
        shape: 'line',
        source: 'MTDWorkDetailServlet',
        labels: ['event_date'],
        values: [column('ordval', 'Value')],
      },
    ],
  },
  my_leave: {
    metaData: '<Root><page_title>My Leave</page_title></Root>',
    scope: [],
    sources: dashboardData('leaves'),
    components: [
      {
        id: 'leaves',
        title: 'Asked for',
        kind: 'grid',
        source: 'leaves',
        isWide: true,
        values: [column('KIND', 'Kind'), column('FROM', 'From'), column('DAYS', 'Days'), column('STATE', 'Approval')],
        summary: ['DAYS'],
        summaryName: 'days',
      },
    ],
  },
};

/** Pages by application. The type "GWT" is a report of this file, "QV" a dashboard of the component bundle. */
const pages: Record<string, [title: string, type: string, uri: string][]> = {
  SFA: [
    ['Sales', 'GWT', 'sales_overview'],
    ['My Day', 'GWT', 'my_day'],
    ['Sales Pulse', 'QV', 'sales_pulse'],
  ],
  ESS: [['My Leave', 'GWT', 'my_leave']],
};

/** Pages of the dashboard with which an application opens. */
export const pagesOf = (application: string): DashBoardPage[] =>
  (pages[application] ?? []).map(([title, type, uri], index) => {
    // Ids count from 1 within an application: "1" is Sales in SFA and My Leave in ESS. For the
    // type "GWT", `uri` has to be a key of `reports`. An application that is not listed gets no
    // pages.
    return { id: String(index + 1), title, type, components: [{ id: uri, type, uri, groups: '' }] };
  });
