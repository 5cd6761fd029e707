import { format } from 'date-fns';
import { formatDate } from '../../../base/index.ts';
import type { ComponentDashboard, DashboardRow, FilterDefinition } from '../../../contract/index.ts';
import { getDefaultDate, isDateExpression } from './default-dates.ts';
import { columnIn, textIn } from './rows.ts';

/** Types 4, 5 and 6 are a date, a month and a year; they may come as numbers. */
export const kindOf = ({ type }: FilterDefinition): 'date' | 'month' | 'year' | 'value' =>
  (({ 4: 'date', 5: 'month', 6: 'year' }) as const)[String(type)] ?? 'value';

/** The default of a month is a month (MM/yyyy), the current one, or the month of a date that is worked out. */
export const getDefaultMonth = (value: string): string =>
  /^\d\d\/\d{4}$/.test(value) ? value : format(getDefaultDate(value), 'MM/yyyy');
export const getDefaultYear = (value: string): string =>
  /^\d{4}$/.test(value) ? value : format(getDefaultDate(value), 'yyyy');

/** The first value of a filter, in the form in which it is sent. */
export function defaultOf(filter: FilterDefinition, dateFormat: string): string {
  const value = filter.default_value ?? '';
  if (!value) return '';
  const kind = kindOf(filter);
  if (kind === 'date') return formatDate(getDefaultDate(value), dateFormat);
  if (kind === 'month') return getDefaultMonth(value);
  return kind === 'year' ? getDefaultYear(value) : value;
}

/** The value of a filter: the user's, or else its default. */
export function currentOf(filter: FilterDefinition, dateFormat: string): string {
  const { changedValue } = filter;
  return changedValue === undefined ? defaultOf(filter, dateFormat) : [changedValue].flat().join(',');
}

/** The values of a filter as a list. A value that the user has ticked may hold a comma itself. */
export const valuesOf = (filter: FilterDefinition, dateFormat: string): string[] =>
  Array.isArray(filter.changedValue) ? filter.changedValue : currentOf(filter, dateFormat).split(',').filter(Boolean);

/** Filters as a request holds them: "REGION=North&MONTH=01%2F2027&". Each pair ends with "&". */
export const filterStringOf = (filters: FilterDefinition[], dateFormat: string): string =>
  filters.map((filter) => `${filter.col_name}=${encodeURIComponent(currentOf(filter, dateFormat))}&`).join('');

/**
 * Filters that narrow a data model: "SITE=S1&DAY=01/02/2027". A "/" stays, since the file's name has another sign for
 * it. Only characters that would end a value are encoded.
 */
export const scopeOf = (filters: FilterDefinition[], dateFormat: string): string =>
  filters
    .flatMap((filter) => {
      const value = currentOf(filter, dateFormat).replace(/[%&=]/g, encodeURIComponent);
      return value ? `${filter.col_name}=${value}` : [];
    })
    .join('&');

function passes(row: DashboardRow, filter: FilterDefinition, dateFormat: string): boolean {
  const wanted = currentOf(filter, dateFormat);
  const value = textIn(row, filter.col_name);
  const kind = kindOf(filter);
  if (String(filter.type) === '8' && wanted.includes('~')) {
    const [first = '', last = ''] = wanted.split('~');
    return first <= value && value <= last;
  }
  // A date in the application's format ends in its month and year.
  return kind === 'month' || kind === 'year' ? value.endsWith(wanted) : valuesOf(filter, dateFormat).includes(value);
}

/**
 * Rows that suit the filters, where the data source has not chosen them. A filter without a value lets all pass, and so
 * does one for a column that only other tiles have.
 */
export function suitingRows(rows: DashboardRow[], filters: FilterDefinition[], dateFormat: string): DashboardRow[] {
  const counting = filters.filter(
    (filter) => currentOf(filter, dateFormat) && rows.some((row) => columnIn(row, filter.col_name) in row),
  );
  return rows.filter((row) => counting.every((filter) => passes(row, filter, dateFormat)));
}

export interface DrillDown {
  /** The record that was tapped. */
  rowData: DashboardRow;
  /** Filters of the tile that the record was tapped in. */
  _appliedFilters?: FilterDefinition[];
}

/** Rows have the name of a record beside its key: CUST_NAME beside CUST_CODE, ITEM_DESCR beside ITEM_CODE. */
const nameIn = (row: DashboardRow, column: string): string | undefined =>
  ['_NAME', '_DESCR'].map((end) => textIn(row, column.replace(/_CODE$/i, end))).find((name) => name) || undefined;

/**
 * Filters of a tile that opens from a row of another one: the value that was applied there, else the row's value, else
 * the default. `isChanged` says whether something applied differs from what the tile had before.
 */
export function filtersFrom(
  filters: FilterDefinition[],
  { rowData, _appliedFilters }: DrillDown,
  dateFormat: string,
): { filters: FilterDefinition[]; isChanged: boolean } {
  let isChanged = false;
  const filled = filters.map((filter) => {
    const above =
      Array.isArray(_appliedFilters) && _appliedFilters.find(({ col_name }) => col_name === filter.col_name);
    const applied = above ? [above.changedValue ?? ''].flat().join(',') : '';
    if (applied && applied !== [filter.changedValue].flat().join(',')) isChanged = true;
    const tapped = textIn(rowData, filter.col_name);
    // True when several values were chosen in the other tile, and the row has one of them.
    const isNarrower = above && tapped !== applied && kindOf(filter) === 'value' && passes(rowData, above, dateFormat);
    const text = applied && !(tapped && isNarrower) ? applied : tapped;
    // A value that holds a comma is still one value.
    const value = above && text === applied ? above.changedValue : text.includes(',') ? [text] : text;
    // A tapped date is taken as it is. An expression for a date is worked out like a default.
    const changedValue =
      text && !isDateExpression(text)
        ? value
        : defaultOf({ ...filter, default_value: text || filter.default_value }, dateFormat);
    const name = filter.pophelp && text && text === tapped ? nameIn(rowData, filter.col_name) : undefined;
    return { ...filter, changedValue, changedText: above && text === applied ? above.changedText : name };
  });
  return { filters: filled, isChanged };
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
    const value = currentOf(filter, dateFormat);
    if (!value || String(filter.show_ontitle) !== '1') continue;
    text += `${text ? ', ' : ''}${filter.col_descr} ${filter.changedText || value}`;
  }
  return text;
}
