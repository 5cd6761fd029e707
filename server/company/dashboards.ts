import type {
  ComponentDashboard,
  DashboardLink,
  DashboardRow,
  FilterDefinition,
  RowValues,
  TableColumn,
  TileDefinition,
} from '../../src/contract/index.ts';
import { rowsOf } from './definitions.ts';
import { findMaster, findObject, headOf, recordsOf, type Records } from './records.ts';

/** What a code of a list means. */
const wordOf = (company: Records, objName: string, column: string, code = ''): string =>
  findObject(company, objName)?.forms[0]?.columns.find(({ name }) => name === column)?.options?.[code] ?? code;

const upper = (values: RowValues): DashboardRow =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [name.toUpperCase(), value]));

/** "01/2027" */
const monthOf = (date = '') => date.slice(3);

function orderRows(company: Records): DashboardRow[] {
  return recordsOf(company, 'sales_order').map((record) => {
    const head = headOf(record);
    const { region = '', city = '' } = findMaster(company, 'customer', head.cust_code) ?? {};
    return {
      ...upper(head),
      TOTAL: Number(head.total),
      MONTH: monthOf(head.order_date),
      REGION: wordOf(company, 'customer', 'region', region),
      CITY: city,
      ORDER_STATUS: wordOf(company, 'sales_order', 'order_status', head.order_status),
    };
  });
}

/** Data sources by the name under which they answer: their rows, not yet filtered. */
export const sources: Record<string, (company: Records) => DashboardRow[]> = {
  SalesOrdersServlet: orderRows,
  /** A row for each line sold: many ways to add them up. */
  SalesLinesServlet(company) {
    const orders = new Map(orderRows(company).map((order) => [order.ORDER_NO, order]));
    return recordsOf(company, 'sales_order').flatMap((record) =>
      rowsOf(record, 2).map(({ values }) => {
        const { item_group = '' } = findMaster(company, 'item', values.item_code) ?? {};
        const group = wordOf(company, 'item', 'item_group', item_group);
        const figures = { QTY: Number(values.qty), AMOUNT: Number(values.amount) };
        return { ...orders.get(headOf(record).order_no), ...upper(values), ...figures, ITEM_GROUP: group };
      }),
    );
  },
  /** The ten best customers of each month. */
  CustomerSalesServlet(company) {
    const sales = new Map<unknown, DashboardRow>();
    for (const { CUST_CODE, CUST_NAME, REGION, MONTH, TOTAL } of orderRows(company)) {
      const key = `${String(CUST_CODE)} ${String(MONTH)}`;
      const sum = Number(sales.get(key)?.AMOUNT ?? 0) + Number(TOTAL);
      sales.set(key, { CUST_CODE, CUST_NAME, REGION, MONTH, AMOUNT: Math.round(sum) });
    }
    const ranked = [...sales.values()].sort((one, other) => Number(other.AMOUNT) - Number(one.AMOUNT));
    const months = new Set(ranked.map(({ MONTH }) => MONTH));
    return [...months].flatMap((month) => ranked.filter(({ MONTH }) => MONTH === month).slice(0, 10));
  },
  VisitsServlet: (company) =>
    recordsOf(company, 'visit').map((record) => {
      const head = headOf(record);
      const { region = '' } = findMaster(company, 'customer', head.cust_code) ?? {};
      const { satisfied, next_date } = rowsOf(record, 5)[0]?.values ?? {};
      return {
        ...upper(head),
        MONTH: monthOf(head.event_date),
        PURPOSE: wordOf(company, 'visit', 'purpose', head.purpose),
        REGION: region,
        SATISFIED: satisfied === 'true' ? 'Satisfied' : 'Not satisfied',
        NEXT_DATE: next_date,
      };
    }),
  StockMovesServlet: (company) =>
    recordsOf(company, 'stock_move').map((record) => {
      const head = headOf(record);
      return { ...upper(head), QTY: Number(head.qty), KIND: wordOf(company, 'stock_move', 'kind', head.kind) };
    }),
};

const figure = (keyName: string, keyValue: number, color: string, image?: string): DashboardRow => ({
  detail: { keyName, keyValue, color, image },
});

/** Sources that answer figures of another one's rows, by their names; the filters choose among the rows. */
export const summaries: Record<string, [source: string, sum: (rows: DashboardRow[]) => DashboardRow[]]> = {
  VisitFiguresServlet: [
    'VisitsServlet',
    (rows) => {
      const picture = '/tarvex/images/menuImages/mob/visit.png';
      const satisfied = rows.filter(({ SATISFIED }) => SATISFIED === 'Satisfied').length;
      return [
        figure('Visits', rows.length, '#12355b', picture),
        figure('Customers', new Set(rows.map(({ CUST_CODE }) => CUST_CODE)).size, '#1b7f5c'),
        figure('Satisfied', satisfied, '#ffd166'),
      ];
    },
  ],
};

/**
 * Whether a row belongs to what a filter asks for; several values are separated by commas, the ends of a range by "~".
 */
export function isWanted(row: DashboardRow, column: string, wanted: string): boolean {
  const value = String(row[column.toUpperCase()] ?? '');
  if (!wanted || !(column.toUpperCase() in row)) return true;
  if (wanted.includes('~')) {
    const [from = '', to = ''] = wanted.split('~');
    return from <= value && value <= to;
  }
  return wanted.split(',').includes(value);
}

const text = (name: string, display: string, rest: Partial<TableColumn> = {}): TableColumn => ({
  name,
  display,
  inputType: 'text',
  ...rest,
});
const number = (name: string, display: string): TableColumn => ({ name, display, inputType: 'number', width: '7em' });

const choice = (col_name: string, col_descr: string, values: string[], rest: Partial<FilterDefinition> = {}) => ({
  col_name,
  col_descr,
  type: '1',
  values: { item: values.map((data) => ({ data, display: data })) },
  ...rest,
});
const regions = ['North', 'East', 'South', 'West'];
const month: FilterDefinition = {
  col_name: 'month',
  col_descr: 'Month',
  type: '5',
  default_value: "LAST(1, 'MONTH')",
  show_ontitle: '1',
};
const lookup = (col_name: string, col_descr: string, obj_name: string): FilterDefinition => ({
  col_name,
  col_descr,
  type: '1',
  multi_opt: '1',
  pophelp: { obj_name, field_name: col_name },
});

/** Opens a record of an object: "1" to look at, "2" to change, "4" a new one. */
const record = (LinkTitle: string, TargetObject: string, key: string, LinkType = '1'): DashboardLink => ({
  LinkType,
  LinkTitle,
  TargetObject,
  LinkArg: key && `${key}.1`,
  FormNo: '1',
  Image: `${TargetObject}.png`,
});
const overPage = (LinkTitle: string, TargetObject: string): DashboardLink => ({
  LinkType: 'A',
  LinkForm: 'DASHBOARD',
  LinkTitle,
  TargetObject,
});

const orderTable: TileDefinition = {
  id: 'orders',
  kind: 'qv-table',
  title: 'Orders',
  data_source: 'SalesOrdersServlet',
  width: 'full',
  obj_name: 'sales_order',
  links: [
    record('Order', 'sales_order', 'order_no'),
    record('Customer', 'customer', 'cust_code'),
    overPage('Visits', 'field_visits'),
  ],
  // For the customer of the chosen row, if there is one.
  add_link: record('New order', 'sales_order', 'cust_code', '4'),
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

export const dashboards: ComponentDashboard[] = [
  {
    result: 'success',
    name: 'sales_pulse',
    title: 'Sales Pulse',
    filters: {
      filter: [
        month,
        choice('region', 'Region', regions, { show_ontitle: '1' }),
        lookup('cust_code', 'Customer', 'sales_order'),
      ],
    },
    data_sources: ['SalesOrdersServlet', 'SalesLinesServlet', 'CustomerSalesServlet'].map((value) => ({
      type: 'servlet',
      value,
    })),
    links: [overPage('Visits', 'field_visits'), record('New order', 'sales_order', '', '4')],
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
  {
    result: 'success',
    name: 'field_visits',
    title: 'Field Visits',
    sub_title: 'CURRENT_MONTH,CURRENT_YEAR',
    filters: {
      filter: [
        {
          ...choice('purpose', 'Purpose', ['New products', 'Order', 'Complaint', 'Payment']),
          type: '2',
          multi_opt: '1',
        },
        // By its code, as customers have it.
        {
          ...choice('region', 'Region', []),
          values: { item: regions.map((display) => ({ data: display[0]!, display })) },
        },
      ],
    },
    data_sources: [
      { type: 'servlet', value: 'VisitsServlet' },
      { type: 'servlet', value: 'VisitFiguresServlet' },
      { type: 'datamodel', value: 'customer', callbackJSFunction: 'updateCacheDatamodel' },
    ],
    views: [
      {
        name: 'Visits',
        tiles: [
          {
            id: 'figures',
            kind: 'kpi-component',
            title: 'In figures',
            data_source: 'VisitFiguresServlet',
            width: 'full',
          },
          {
            id: 'mood',
            kind: 'chart-component',
            title: 'How it went',
            data_source: 'VisitsServlet',
            column_group: [{ id: 's', columns: { id: 's', value: 'SATISFIED', aggFunction: 'GROUP_BY' } }],
          },
          {
            id: 'purposes',
            kind: 'chart-component',
            title: 'Purposes',
            data_source: 'VisitsServlet',
            chart_type: 'H_BAR',
            column_group: [{ id: 'p', columns: { id: 'p', value: 'PURPOSE', aggFunction: 'GROUP_BY' } }],
          },
          {
            id: 'visits',
            kind: 'qv-table',
            title: 'Visits',
            data_source: 'VisitsServlet',
            width: 'full',
            obj_name: 'visit',
            links: [record('Visit', 'visit', 'visit_no'), record('Customer', 'customer', 'cust_code')],
            table: {
              columns: [
                text('event_date', 'Date', { width: '7em', link: 'Visit' }),
                text('cust_name', 'Customer', { link: 'Customer' }),
                text('purpose', 'Purpose', { width: '8em' }),
                text('satisfied', 'Outcome', { width: '8em' }),
                text('next_date', 'Next visit', { width: '7em' }),
              ],
            },
          },
        ],
      },
      {
        name: 'Customers',
        tiles: [
          {
            id: 'all',
            kind: 'qv-table',
            title: 'Customers',
            data_source: 'customer',
            width: 'full',
            table: {
              columns: [text('cust_name', 'Name'), text('city', 'City'), text('phone', 'Phone')],
              paginator: true,
            },
          },
        ],
      },
    ],
  },
  {
    result: 'success',
    name: 'stock_ledger',
    title: 'Stock Ledger',
    filters: {
      filter: [
        choice('kind', 'Kind', ['Received', 'Delivered', 'Counted'], { show_ontitle: '1' }),
        lookup('item_code', 'Item', 'stock_move'),
        { col_name: 'move_date', col_descr: 'Date', type: '4' },
        { col_name: 'site', col_descr: 'Site', type: '8' },
      ],
    },
    data_sources: [{ type: 'servlet', value: 'StockMovesServlet' }],
    views: [
      {
        name: 'Movements',
        tiles: [
          {
            id: 'moves',
            kind: 'qv-table',
            title: 'Movements',
            data_source: 'StockMovesServlet',
            width: 'full',
            table: {
              columns: [
                text('move_no', 'Movement', { width: '8em' }),
                text('move_date', 'Date', { width: '7em' }),
                text('item_descr', 'Item'),
                text('kind', 'Kind', { width: '7em' }),
                number('qty', 'Quantity'),
                text('site', 'Site', { width: '5em' }),
              ],
              sum: ['qty'],
              freeze: 1,
            },
          },
        ],
      },
    ],
  },
];
