import { format } from 'date-fns';
import { formatDate } from '../../../base/index.ts';
import {
  writeDataModelScope,
  type ComponentDashboard,
  type DashboardRow,
  type FilterDefinition,
} from '../../../contract/index.ts';
import { getDefaultDate, isDateExpression } from './default-dates.ts';
import { columnIn, textIn } from './rows.ts';

/** The value of a filter. Types 4, 5 and 6 are a date, a month and a year; metadata write them as texts or numbers. */
export const kindOf = ({ type }: FilterDefinition): 'date' | 'month' | 'year' | 'value' =>
  (({ 4: 'date', 5: 'month', 6: 'year' }) as const)[String(type)] ?? 'value';

/** The month, as MM/yyyy, that a filter begins with: the value itself, or the month of the date that it describes. */
export const getDefaultMonth = (value: string): string =>
  /^\d\d\/\d{4}$/.test(value) ? value : format(getDefaultDate(value), 'MM/yyyy');
export const getDefaultYear = (value: string): string =>
  /^\d{4}$/.test(value) ? value : format(getDefaultDate(value), 'yyyy');

/** The value that a filter begins with, in the form in which it is sent. */
export function defaultValueOf(filter: FilterDefinition, dateFormat: string): string {
  const value = filter.default_value ?? '';
  if (!value) return '';
  const kind = kindOf(filter);
  if (kind === 'date') return formatDate(getDefaultDate(value), dateFormat);
  if (kind === 'month') return getDefaultMonth(value);
  return kind === 'year' ? getDefaultYear(value) : value;
}

/** The value of a filter: the user's, or else its default. */
export function currentValueOf(filter: FilterDefinition, dateFormat: string): string {
  const { changedValue } = filter;
  return changedValue === undefined ? defaultValueOf(filter, dateFormat) : [changedValue].flat().join(',');
}

/** The values of a filter as a list. A value that the user has ticked may hold a comma itself. */
export const valuesOf = (filter: FilterDefinition, dateFormat: string): string[] =>
  Array.isArray(filter.changedValue)
    ? filter.changedValue
    : currentValueOf(filter, dateFormat).split(',').filter(Boolean);

/** Filters as the text of a request: "REGION=North&MONTH=01%2F2027&". Each pair ends with "&". */
export const filterStringOf = (filters: FilterDefinition[], dateFormat: string): string =>
  filters.map((filter) => `${filter.col_name}=${encodeURIComponent(currentValueOf(filter, dateFormat))}&`).join('');

/** Filters that narrow a data model, as its scope. */
export const scopeOf = (filters: FilterDefinition[], dateFormat: string): string =>
  writeDataModelScope(filters.map((filter) => [filter.col_name, currentValueOf(filter, dateFormat)]));

/** Whether a row has a value that the filter lets pass. */
function passes(row: DashboardRow, filter: FilterDefinition, dateFormat: string): boolean {
  const filterValue = currentValueOf(filter, dateFormat);
  const value = textIn(row, filter.col_name);
  const kind = kindOf(filter);
  // Type 8 chooses sites, also as a range: "S001~S005".
  if (String(filter.type) === '8' && filterValue.includes('~')) {
    const [first = '', last = ''] = filterValue.split('~');
    return first <= value && value <= last;
  }
  // A date in the application's format ends in its month and year.
  return kind === 'month' || kind === 'year'
    ? value.endsWith(filterValue)
    : valuesOf(filter, dateFormat).includes(value);
}

/**
 * The rows that pass all filters, for data that the server has not filtered. A filter without a value lets all pass,
 * and so does one for a column that only other tiles have.
 */
export function filteredRows(rows: DashboardRow[], filters: FilterDefinition[], dateFormat: string): DashboardRow[] {
  const activeFilters = filters.filter(
    (filter) => currentValueOf(filter, dateFormat) && rows.some((row) => columnIn(row, filter.col_name) in row),
  );
  return rows.filter((row) => activeFilters.every((filter) => passes(row, filter, dateFormat)));
}

/** A tap on a record that opens another tile or dashboard. */
export interface DrillDown {
  /** The record that was tapped. */
  rowData: DashboardRow;
  /** Filters of the tile that the record was tapped in. */
  _appliedFilters?: FilterDefinition[];
}

/** The name of a record, which rows have beside its key: CUST_NAME beside CUST_CODE, ITEM_DESCR beside ITEM_CODE. */
const nameIn = (row: DashboardRow, column: string): string | undefined =>
  ['_NAME', '_DESCR'].map((end) => textIn(row, column.replace(/_CODE$/i, end))).find((name) => name) || undefined;

/**
 * Filters of a tile that opens from a row of another one. Each has the value that was applied there, else the row's
 * value, else its default. `isChanged` is true when an applied value differs from the one that the filter had before.
 */
export function filtersFrom(
  filters: FilterDefinition[],
  { rowData, _appliedFilters }: DrillDown,
  dateFormat: string,
): { filters: FilterDefinition[]; isChanged: boolean } {
  let isChanged = false;
  const filledFilters = filters.map((filter) => {
    const appliedFilter =
      Array.isArray(_appliedFilters) && _appliedFilters.find(({ col_name }) => col_name === filter.col_name);
    const appliedValue = appliedFilter ? [appliedFilter.changedValue ?? ''].flat().join(',') : '';
    if (appliedValue && appliedValue !== [filter.changedValue].flat().join(',')) isChanged = true;
    const rowValue = textIn(rowData, filter.col_name);
    // True when several values were chosen in the other tile, and the row has one of them.
    const isNarrower =
      appliedFilter &&
      rowValue !== appliedValue &&
      kindOf(filter) === 'value' &&
      passes(rowData, appliedFilter, dateFormat);
    const text = appliedValue && !(rowValue && isNarrower) ? appliedValue : rowValue;
    const isFromFilter = appliedFilter && text === appliedValue;
    // A value of the row that holds a comma is still one value.
    const valueOfRow = text.includes(',') ? [text] : text;
    const value = isFromFilter ? appliedFilter.changedValue : valueOfRow;
    // A date in the row stays as it is. An expression for a date, "LAST(2, 'MONTH')", is calculated like a default.
    const changedValue =
      text && !isDateExpression(text)
        ? value
        : defaultValueOf({ ...filter, default_value: text || filter.default_value }, dateFormat);
    // A filter with a look-up shows the record's name in place of its key.
    const name = filter.pophelp && text && text === rowValue ? nameIn(rowData, filter.col_name) : undefined;
    return {
      ...filter,
      changedValue,
      changedText: isFromFilter ? appliedFilter.changedText : name,
    };
  });
  return { filters: filledFilters, isChanged };
}

/** Items of a subtitle in their order; a fixed text replaces all items before it. */
export function getDefaultSubtitle(items: string[]): string {
  const now = new Date();
  let text = '';
  for (const item of items)
    if (item === 'CURRENT_MONTH') text += `${now.toLocaleString('en-us', { month: 'long' })} `;
    else if (item === 'CURRENT_YEAR') text += `${now.getFullYear()} `;
    else text = item;
  return text;
}

/** The subtitle of a dashboard, with its time and its filters. */
export function getDashboardSubtitle(
  { sub_title, filters }: Pick<ComponentDashboard, 'sub_title' | 'filters'>,
  dateFormat: string,
): string {
  let text = sub_title ? `${getDefaultSubtitle(sub_title.split(','))} ` : '';
  for (const filter of filters?.filter ?? []) {
    const value = currentValueOf(filter, dateFormat);
    if (!value || String(filter.show_ontitle) !== '1') continue;
    text += `${text ? ', ' : ''}${filter.col_descr} ${filter.changedText || value}`;
  }
  return text;
}
