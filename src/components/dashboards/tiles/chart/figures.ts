import { columnGroups, type ColumnGroup, type DashboardRow } from '../../../../contract/index.ts';
import { numberIn, textIn } from '../../engine/rows.ts';

export interface Figures {
  /** The column that the labels are members of. */
  column: string;
  labels: string[];
  values: number[];
  /** Number of different values in the counted column; empty when no column is counted. */
  displayText: string;
}

/** One row for each value of a column: the first one that has it. */
function distinct(rows: DashboardRow[], column: string): DashboardRow[] {
  const values = new Set<string>();
  return rows.filter((row) => !values.has(textIn(row, column)) && values.add(textIn(row, column)));
}

/** Each value of a column with the number of rows that have it. */
function countBy(rows: DashboardRow[], column: string): Omit<Figures, 'displayText'> {
  const counts = new Map<string, number>();
  for (const row of rows) counts.set(textIn(row, column), (counts.get(textIn(row, column)) ?? 0) + 1);
  return { column, labels: [...counts.keys()], values: [...counts.values()] };
}

/**
 * Figures that a chart draws, by the aggregations of its columns. "COUNT" keeps one row for each value of a column;
 * "GROUP_BY" then counts these rows by the values of another column. Without either, the rows hold the figures, and a
 * key column their labels.
 */
export function processData(rows: DashboardRow[], groups: ColumnGroup[]): Figures {
  let countedRows: DashboardRow[] | null = null;
  let figures: Omit<Figures, 'displayText'> | null = null;
  let displayText = '';
  let [labelColumn, valueColumn] = ['', ''];
  for (const { aggregation, value, isKey } of columnGroups({ column_group: groups }).flatMap(({ columns }) => columns))
    if (!value) continue;
    else if (aggregation === 'COUNT') {
      countedRows = distinct(rows, value);
      displayText = String(countedRows.length);
      figures = countBy(rows, value);
    } else if (aggregation === 'GROUP_BY') figures = countBy(countedRows ?? rows, value);
    else if (isKey) labelColumn = value;
    else valueColumn = value;
  figures ??= {
    column: labelColumn,
    labels: rows.map((row) => textIn(row, labelColumn)),
    values: rows.map((row) => numberIn(row, valueColumn)),
  };
  return { ...figures, displayText };
}
