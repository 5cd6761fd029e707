import { splitKey, type TransactionRow } from '../../contract/index.ts';
import type { TransactionState } from './state.ts';

/**
 * Gives sub-form rows the key of the row above them, by which they are found. Some servers leave these columns out, or
 * leave them empty. `above` is the row that a request for rows of the form `formNo` has named.
 */
export function completeParentKeys(
  { data, details, pages }: TransactionState,
  rows: readonly TransactionRow[],
  formNo = 0,
  above?: TransactionRow,
): void {
  /** Returns the rows that may hold the key, the most reliable one first. */
  const findSources = (row: TransactionRow): (TransactionRow | undefined)[] => {
    const page = pages.current;
    const parentForm = details.getParentFormNo(row.formNo);
    const answered = rows.filter((other) => other.formNo === parentForm);
    const parents = answered.length ? answered : data.getRows(parentForm);
    return [
      row.formNo === formNo ? above : undefined,
      data.getRow(row.formNo, row.domId),
      row.formNo === page.formNo ? page.above?.row : undefined,
      parents.length === 1 ? parents[0] : undefined,
    ];
  };
  for (const row of rows) {
    const columns = splitKey(details.getForm(row.formNo)?.parentKeyCol ?? '');
    if (columns.every((column) => row.values[column])) continue;
    const source = findSources(row)?.find((other) => columns.some((column) => other?.values[column]));
    for (const column of columns) if (source && column in source.values) row.values[column] ||= source.values[column]!;
  }
}
