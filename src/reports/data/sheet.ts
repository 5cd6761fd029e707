import { getDefaultDisplayName } from '../../base/index.ts';
import type { Cell, ReportComponent, ReportRow } from '../../contract/index.ts';
import type { Spreadsheet } from '../../media/index.ts';
import { numberOf } from './cells.ts';

/** "1,250.00" or "1,25,000", but not "0012" or "1,2,3", nor what has more digits than a number can keep. */
const number = /^-?(0|[1-9]\d{0,14}|[1-9]\d{0,2}(,\d{2,3}){0,3},\d{3})(\.\d+)?$/;
/** The server may tell a number as a text. */
const figureOf = (cell: Cell): Cell => (typeof cell === 'string' && number.test(cell.trim()) ? numberOf(cell) : cell);

/** What a component shows, as a sheet of a spreadsheet. */
export function sheetOf(component: ReportComponent, rows: readonly ReportRow[]): Spreadsheet {
  const { labels = [], values = [], summary = [], kind, template, title } = component;
  const titles = new Map(values.map((value) => [value.column, value.title]));
  const named = [...new Set([...labels, ...titles.keys()])];
  // A card's columns stand in its template.
  const columns = named.length || !template ? named : Object.keys(rows[0] ?? {});
  // What else stands in a grid may be a code that looks like a number.
  const isFigure = (column: string) => summary.includes(column) || (kind !== 'grid' && !labels.includes(column));
  const cellOf = (column: string, cell: Cell = null) => (isFigure(column) ? figureOf(cell) : cell);
  return {
    name: title,
    columns: columns.map((column) => titles.get(column) || getDefaultDisplayName(column)),
    rows: rows.map((row) => columns.map((column) => cellOf(column, row[column]))),
  };
}
