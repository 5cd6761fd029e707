import { messageOf, plainAlert, writeLog } from '../../../../base/index.ts';
import { writeSpreadsheet, type SpreadsheetTable } from '../../../../media/index.ts';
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

/** The title of a report without the characters that names of files or sheets must not have. */
export const fileNameOf = (title: string): string => title.replace(/[&/\\|#,+()$~%.'":*?<>{}]/g, '');

export function showExportFailure(error: unknown): void {
  writeLog(`Exception in exportToExcel: ${messageOf(error)}`);
  plainAlert(`The report is not exported. ${messageOf(error)}`);
}

/** Titles of the columns: "North / 01/2027 / Sales". */
function titlesOf({ headers, columnCount }: PivotGrid): string[] {
  const titles = Array.from({ length: columnCount }, (): string[] => []);
  for (const { column, columnSpan, text } of headers.toSorted((one, other) => one.line - other.line))
    for (let index = column; index < column + columnSpan; index++) titles[index]!.push(text);
  return titles.map((parts) => parts.join(' / '));
}

/** The grid as it shows. Each level of nested groups gets its own column, so that the rows can be filtered. */
export function sheetOfGrid(grid: PivotGrid, name: string): SpreadsheetTable {
  const rows = Array.from({ length: grid.rowCount }, (_, row) => row);
  const rowMembers = rows.map((row) => grid.rowMembersAt(row));
  const depth = Math.max(1, ...new Set(rowMembers.map(({ length }) => length)));
  const columns = Array.from({ length: grid.columnCount }, (_, column) => column);
  return {
    name,
    columns: [...Array.from({ length: depth }, (_, level) => grid.rowFieldTitles[level] ?? ''), ...titlesOf(grid)],
    rows: rows.map((row) => [
      ...Array.from({ length: depth }, (_, level) => rowMembers[row]![level] ?? null),
      ...columns.map((column) => grid.valueAt(row, column)),
    ]),
  };
}

export async function exportGrid(
  grid: PivotGrid,
  filters: readonly MemberFilter[],
  { filename, excelSheetName = 'Report', showFilters }: ExportOptions,
): Promise<ExportResult> {
  const sheets = [sheetOfGrid(grid, excelSheetName)];
  const activeFilters = filters.filter(({ members }) => members.length);
  if (showFilters && activeFilters.length)
    sheets.push({
      name: 'Filters',
      columns: ['Field', 'Members'],
      rows: activeFilters.map(({ uniqueName, members }) => [uniqueName, members.join(', ')]),
    });
  const file = await writeSpreadsheet(sheets);
  return { data: await file.arrayBuffer(), filename: `${filename?.trim() || 'export'}.xlsx` };
}
