import type {
  ComponentDashboard,
  DashboardLink,
  DashboardRow,
  FilterDefinition,
  RowValues,
  TableColumn,
} from '../../src/contract/index.ts';
import { findObject, type Records } from './records.ts';

// Short forms for sample dashboards. `contract/component-dashboards.ts` explains the properties that they fill in.

/** The export of a file in `dashboards/`: sample dashboards, and the sources of their data. */
export interface DashboardArea {
  /** Dashboards. Each gets an entry in the menu. */
  dashboards?: ComponentDashboard[];
  /** Sources by name. They return all rows; the server then applies the filters of the request. */
  sources?: Record<string, (company: Records) => DashboardRow[]>;
  /** Sources that return figures: they are computed from the filtered rows of another source. */
  summaries?: Record<string, [source: string, sum: (rows: DashboardRow[]) => DashboardRow[]]>;
}

/** Text of a code, from the options of its column. */
export const wordOf = (company: Records, objName: string, column: string, code = ''): string =>
  findObject(company, objName)?.forms[0]?.columns.find(({ name }) => name === column)?.options?.[code] ?? code;

/**
 * A record's values as a row for dashboards, whose columns have names in capital letters. Tiles may name the columns in
 * small letters.
 */
export const withUpperCaseNames = (values: RowValues): DashboardRow =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [name.toUpperCase(), value]));

/** Month of a date: "31/01/2027" gives "01/2027". */
export const monthOf = (date = '') => date.slice(3);

/** A figure as the tile `kpi-component` shows it. */
export const figure = (keyName: string, keyValue: number, color: string, image?: string): DashboardRow => ({
  detail: { keyName, keyValue, color, image },
});

/** A column of a table with texts. */
export const text = (name: string, display: string, rest: Partial<TableColumn> = {}): TableColumn => ({
  name,
  display,
  inputType: 'text',
  ...rest,
});
/** A column of a table with numbers. */
export const number = (name: string, display: string): TableColumn => ({
  name,
  display,
  inputType: 'number',
  width: '7em',
});

/** A filter with a list of values. */
export const choiceFilter = (
  col_name: string,
  col_descr: string,
  values: string[],
  rest: Partial<FilterDefinition> = {},
) => ({
  col_name,
  col_descr,
  type: '1',
  values: { item: values.map((data) => ({ data, display: data })) },
  ...rest,
});
export const regions = ['North', 'East', 'South', 'West'];
/** A filter by month. At first it shows last month. */
export const monthFilter: FilterDefinition = {
  col_name: 'month',
  col_descr: 'Month',
  type: '5',
  default_value: "LAST(1, 'MONTH')",
  show_ontitle: '1',
};
/** A filter whose values are looked up, as those of the same column in the object's forms. */
export const lookupFilter = (col_name: string, col_descr: string, obj_name: string): FilterDefinition => ({
  col_name,
  col_descr,
  type: '1',
  multi_opt: '1',
  show_ontitle: '1',
  pophelp: { obj_name, field_name: col_name },
});

/**
 * A link to a record of an object: `LinkType` "1" views it, "2" edits it, "4" adds a new one. `key` is the column of
 * the row whose value is passed on: the record's key, or the customer of a new order. It may be empty for a new record.
 */
export const recordLink = (LinkTitle: string, TargetObject: string, key: string, LinkType = '1'): DashboardLink => ({
  LinkType,
  LinkTitle,
  TargetObject,
  LinkArg: key && `${key}.1`,
  FormNo: '1',
  Image: `${TargetObject}.png`,
});
/** A link that opens another dashboard over the page. */
export const dashboardLink = (LinkTitle: string, TargetObject: string): DashboardLink => ({
  LinkType: 'A',
  LinkForm: 'DASHBOARD',
  LinkTitle,
  TargetObject,
});
