import { getDefaultDisplayName } from '../../base/index.ts';
import type { Cell, ReportComponent, ReportRow } from '../../contract/index.ts';
import type { SpreadsheetTable } from '../../media/index.ts';
import { numberOf } from './cells.ts';

/** Matches "1,250.00" and "1,25,000", but not "0012", "1,2,3", or more digits than a number can store. */
const numberPattern = /^-?(0|[1-9]\d{0,14}|[1-9]\d{0,2}(,\d{2,3}){0,3},\d{3})(\.\d+)?$/;
/** Converts a text to the number that it shows. Other cells stay as they are. */
const figureOf = (cell: Cell): Cell =>
  typeof cell === 'string' && numberPattern.test(cell.trim()) ? numberOf(cell) : cell;

/** The rows of a component as a sheet of a spreadsheet. */
export function sheetOf(component: ReportComponent, rows: readonly ReportRow[]): SpreadsheetTable {
  const { labels = [], values = [], summary = [], kind, template, title } = component;
  const titles = new Map(values.map((value) => [value.column, value.title]));
  const namedColumns = [...new Set([...labels, ...titles.keys()])];
  // A card names its columns only in its template, so all columns of the rows are exported.
  const columns = namedColumns.length || !template ? namedColumns : Object.keys(rows[0] ?? {});
  // Other columns of a grid may contain codes that look like numbers.
  const isFigure = (column: string) => summary.includes(column) || (kind !== 'grid' && !labels.includes(column));
  const cellOf = (column: string, cell: Cell = null) => (isFigure(column) ? figureOf(cell) : cell);
  return {
    name: title,
    columns: columns.map((column) => titles.get(column) || getDefaultDisplayName(column)),
    rows: rows.map((row) => columns.map((column) => cellOf(column, row[column]))),
  };
}
