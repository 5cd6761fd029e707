import type {
  ComponentDashboard,
  DashboardLink,
  DashboardRow,
  FilterDefinition,
  RowValues,
  TableColumn,
} from '../../src/contract/index.ts';
import { findObject, type Records } from './records.ts';

/** The export of a file in `dashboards/`: sample dashboards, and the sources of their data. */
export interface DashboardArea {
  /** Each gets an entry in the menu. */
  dashboards?: ComponentDashboard[];
  /** Rows by the name of their source, all of them: the filters of a request choose among them. */
  sources?: Record<string, (company: Records) => DashboardRow[]>;
  /** Sources that answer figures of another one's rows, which the filters have chosen. */
  summaries?: Record<string, [source: string, sum: (rows: DashboardRow[]) => DashboardRow[]]>;
}

/** Text of a code, from the options of its column. */
export const wordOf = (company: Records, objName: string, column: string, code = ''): string =>
  findObject(company, objName)?.forms[0]?.columns.find(({ name }) => name === column)?.options?.[code] ?? code;

export const upper = (values: RowValues): DashboardRow =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [name.toUpperCase(), value]));

/** "01/2027" */
export const monthOf = (date = '') => date.slice(3);

export const figure = (keyName: string, keyValue: number, color: string, image?: string): DashboardRow => ({
  detail: { keyName, keyValue, color, image },
});

export const text = (name: string, display: string, rest: Partial<TableColumn> = {}): TableColumn => ({
  name,
  display,
  inputType: 'text',
  ...rest,
});
export const number = (name: string, display: string): TableColumn => ({
  name,
  display,
  inputType: 'number',
  width: '7em',
});

export const choice = (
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
export const month: FilterDefinition = {
  col_name: 'month',
  col_descr: 'Month',
  type: '5',
  default_value: "LAST(1, 'MONTH')",
  show_ontitle: '1',
};
export const lookup = (col_name: string, col_descr: string, obj_name: string): FilterDefinition => ({
  col_name,
  col_descr,
  type: '1',
  multi_opt: '1',
  pophelp: { obj_name, field_name: col_name },
});

/** Opens a record of an object: "1" to look at, "2" to change, "4" a new one. */
export const record = (LinkTitle: string, TargetObject: string, key: string, LinkType = '1'): DashboardLink => ({
  LinkType,
  LinkTitle,
  TargetObject,
  LinkArg: key && `${key}.1`,
  FormNo: '1',
  Image: `${TargetObject}.png`,
});
export const overPage = (LinkTitle: string, TargetObject: string): DashboardLink => ({
  LinkType: 'A',
  LinkForm: 'DASHBOARD',
  LinkTitle,
  TargetObject,
});
