import { splitKey, type RowValues } from '../contract/index.ts';

/**
 * Key of the row that sub-form rows belong to, its values joined by ":". A first column without a value counts as
 * empty, further ones are left out.
 */
export function getPrimaryKeyValue(columns: string, values: RowValues | null | undefined): string {
  if (!values) return '';
  const [first = '', ...further] = splitKey(columns);
  const furtherValues = further.filter((column) => column in values).map((column) => values[column]);
  return [values[first] ?? '', ...furtherValues].join(':');
}

/** Values of a row's key, joined by "~"; the columns are joined by "~" or ":". */
export const getPKValue = (values: RowValues, columns: string): string =>
  columns
    .split(columns.includes('~') ? '~' : ':')
    .map((column) => values[column] ?? '')
    .join('~');
