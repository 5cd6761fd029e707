import { checkNull, debugLog, equalsIgnoreCase, messageOf } from '../base/index.ts';
import { splitKey, type RowValues } from '../contract/index.ts';

/** Key of a parent row: the value of the first column, then those that the row has. */
export function getPrimaryKeyValue(columns: string, values: RowValues | null | undefined): string {
  if (!values) return '';
  const [first = '', ...further] = splitKey(columns);
  const told = further.filter((column) => column in values).map((column) => values[column]);
  return [values[first] ?? '', ...told].join(':');
}

/** Values of a row's key, joined by "~"; the columns are joined by "~" or ":". */
export const getPKValue = (values: RowValues, columns: string): string =>
  columns
    .split(columns.includes('~') ? '~' : ':')
    .map((column) => values[column] ?? '')
    .join('~');

/** Rows of a data model's JSON; undefined when it has none. */
function readDetails(json: string): Record<string, unknown>[] | undefined {
  try {
    const { DETAILS } = JSON.parse(json) as { DETAILS?: Record<string, unknown>[] };
    return Array.isArray(DETAILS) ? DETAILS : undefined;
  } catch (error) {
    debugLog(`Exception in getParseJsonDetailsData[${messageOf(error)}]`);
  }
}

/** The `DETAILS` of a data model as a text of their own. */
export const getParseJsonDetailsData = (json: string): string => JSON.stringify(readDetails(json)) ?? '';

/** Whether a data model has a row with that value. What follows "__" is no part of the column's name. */
export function parseJsonData(json: string, column: string, value: string): boolean {
  const [name = ''] = column.split('__');
  return (readDetails(json) ?? []).some((row) => name in row && equalsIgnoreCase(checkNull(row[name]), value.trim()));
}
