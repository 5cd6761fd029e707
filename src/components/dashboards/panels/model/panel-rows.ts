import type { Aggregation, CardRow, DashboardRow, RowShape, SourceAnswer } from '../../../../contract/index.ts';
import { readAnswer, rowsOf } from '../../engine/rows.ts';
import { APPLY_AGGREGATION, DEEP_CLONE, formatData, RANK, SORT_BY, updateStorageValue } from './composite-utils.ts';

/** Rows of a tile, with the groups that its panels have made of them, since many panels need the same groups. */
export interface SharedRows {
  rows: DashboardRow[];
  groups: Map<string, DashboardRow[]>;
}
const rowsByAnswer = new WeakMap<SourceAnswer, SharedRows>();

/** Reads the data of a tile: a list, or the JSON text of one. */
export function readRows(answer: SourceAnswer): SharedRows {
  let sharedRows = rowsByAnswer.get(answer);
  if (!sharedRows) rowsByAnswer.set(answer, (sharedRows = { rows: rowsOf(readAnswer(answer)), groups: new Map() }));
  return sharedRows;
}

/** Groups of the tile's rows, one row each. They are made once for all panels that need them. */
function groupRows({ rows, groups }: SharedRows, groupBy: string, aggregation: Aggregation): DashboardRow[] {
  const key = JSON.stringify([groupBy, aggregation]);
  let groupedRows = groups.get(key);
  if (!groupedRows) groups.set(key, (groupedRows = APPLY_AGGREGATION(rows, groupBy, aggregation)));
  return groupedRows;
}

/** Rows of a panel, shaped by its definition. The rows of the tile stay unchanged. */
export function shapeRows(tileRows: SharedRows, shape: RowShape): CardRow[] {
  const { group_by, aggregation = {}, row: defaults = {}, sort_by, rank } = shape;
  const panelRows = group_by ? groupRows(tileRows, group_by, aggregation) : tileRows.rows;
  // Rules may change the insides of a value, so they get deep copies. All other steps only set columns.
  let shaped: CardRow[] = (shape.dataFormats ? DEEP_CLONE(panelRows) : panelRows).map((row) => ({
    ...defaults,
    ...row,
  }));
  if (sort_by) shaped = SORT_BY(shaped, sort_by.column, sort_by.type, sort_by.order);
  if (rank) shaped = RANK(shaped, rank.score_column, rank.user_column, rank.window, rank.sequential);
  for (const row of shaped) {
    // Empty rows keep the places of a leaderboard.
    if (!Object.keys(row).length) continue;
    formatData(row, shape);
    if (row._STORAGE_KEY) updateStorageValue(row);
  }
  return shaped;
}
