import { messageOf, plainAlert, writeLog } from '../../../../base/index.ts';
import { writeSpreadsheet, type Spreadsheet } from '../../../../media/index.ts';
import type { MemberFilter } from '../model/index.ts';
import type { PivotGrid } from '../model/grid.ts';

export interface ExportOptions {
  /** Name of the file without its ending. */
  filename?: string;
  destinationType?: 'file';
  excelSheetName?: string;
  /** Adds a sheet with the filters of the report. */
  showFilters?: boolean;
}
export interface ExportResult {
  data: ArrayBuffer;
  filename: string;
}

/** The title of a report without the characters that files or spreadsheets don't take. */
export const fileNameOf = (title: string): string => title.replace(/[&/\\|#,+()$~%.'":*?<>{}]/g, '');

export function tellExportFailure(error: unknown): void {
  writeLog(`Exception in exportToExcel: ${messageOf(error)}`);
  plainAlert(`The report is not exported. ${messageOf(error)}`);
}

/** Titles of the columns: "North / 01/2027 / Sales". */
function titlesOf({ headers, columnCount }: PivotGrid): string[] {
  const titles = Array.from({ length: columnCount }, (): string[] => []);
  for (const { column, columns, text } of headers.toSorted((one, other) => one.line - other.line))
    for (let at = column; at < column + columns; at++) titles[at]!.push(text);
  return titles.map((parts) => parts.join(' / '));
}

/** The grid as it shows. Groups in groups have columns of their own, so that the rows can be filtered. */
export function sheetOf(grid: PivotGrid, name: string): Spreadsheet {
  const rows = Array.from({ length: grid.rowCount }, (_, row) => row);
  const names = rows.map((row) => grid.namesAt(row));
  const depth = Math.max(1, ...new Set(names.map(({ length }) => length)));
  const columns = Array.from({ length: grid.columnCount }, (_, column) => column);
  return {
    name,
    columns: [...Array.from({ length: depth }, (_, place) => grid.nameTitles[place] ?? ''), ...titlesOf(grid)],
    rows: rows.map((row) => [
      ...Array.from({ length: depth }, (_, place) => names[row]![place] ?? null),
      ...columns.map((column) => grid.valueAt(row, column)),
    ]),
  };
}

export async function exportGrid(
  grid: PivotGrid,
  filters: readonly MemberFilter[],
  { filename, excelSheetName = 'Report', showFilters }: ExportOptions,
): Promise<ExportResult> {
  const sheets = [sheetOf(grid, excelSheetName)];
  const active = filters.filter(({ members }) => members.length);
  if (showFilters && active.length)
    sheets.push({
      name: 'Filters',
      columns: ['Field', 'Members'],
      rows: active.map(({ uniqueName, members }) => [uniqueName, members.join(', ')]),
    });
  const file = await writeSpreadsheet(sheets);
  return { data: await file.arrayBuffer(), filename: `${filename?.trim() || 'export'}.xlsx` };
}
