import type { ColumnGroup, DashboardRow, GroupColumn } from '../../../../contract/index.ts';
import { textIn, valueIn } from '../../engine/rows.ts';

export interface Figures {
  labels: string[];
  values: number[];
  /** How many different values the counted column has; empty where none is counted. */
  displayText: string;
}

/** One row for each value of a column: the first one that has it. */
function distinct(rows: DashboardRow[], column: string): DashboardRow[] {
  const seen = new Set<string>();
  return rows.filter((row) => !seen.has(textIn(row, column)) && seen.add(textIn(row, column)));
}

/** Each value of a column with the number of rows that have it. */
function countBy(rows: DashboardRow[], column: string): Omit<Figures, 'displayText'> {
  const counts = new Map<string, number>();
  for (const row of rows) counts.set(textIn(row, column), (counts.get(textIn(row, column)) ?? 0) + 1);
  return { labels: [...counts.keys()], values: [...counts.values()] };
}

/**
 * What a chart draws of its rows, by its columns: "COUNT" takes each value of a column once, "GROUP_BY" tells how many
 * of them belong to each value of another one. Without either, the rows hold the figures: a key column names them.
 */
export function processData(rows: DashboardRow[], groups: ColumnGroup[]): Figures {
  const columns = groups.flatMap(({ columns = [] }): GroupColumn[] => [columns].flat());
  let finalResult: DashboardRow[] | null = null;
  let figures: Omit<Figures, 'displayText'> | null = null;
  let displayText = '';
  let [dataKey, valueKey] = ['', ''];
  for (const { aggFunction, value, key } of columns)
    if (aggFunction === 'COUNT') {
      finalResult = distinct(rows, value);
      displayText = String(finalResult.length);
      figures = countBy(rows, value);
    } else if (aggFunction === 'GROUP_BY') figures = countBy(finalResult ?? rows, value);
    else if (key) dataKey = value;
    else if (value) valueKey = value;
  figures ??= {
    labels: rows.map((row) => textIn(row, dataKey)),
    values: rows.map((row) => Number(valueIn(row, valueKey)) || 0),
  };
  return { ...figures, displayText };
}
