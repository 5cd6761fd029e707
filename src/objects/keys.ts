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
