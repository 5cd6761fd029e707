import { FlatGrid } from './flat-grid.ts';
import { GroupedGrid } from './grouped-grid.ts';
import type { PivotGrid } from './grid.ts';
import type { ReportView } from './report.ts';
import { DataTable, selectRows } from './table.ts';

export interface MemberFilter {
  /** Column of the data, in any letter case. */
  uniqueName: string;
  /** Values of the column that pass; an empty list lets all pass. */
  members: string[];
}

/** The filters that restrict a report. Those of a drill-down replace the report's own for the same columns. */
export function filtersOf(view: ReportView, drillDown: readonly MemberFilter[] = []): MemberFilter[] {
  const drillDownColumns = new Set(drillDown.map(({ uniqueName }) => uniqueName.toUpperCase()));
  const ownFields = [...view.filters, ...view.rows, ...view.columns].filter(
    ({ uniqueName }) => !drillDownColumns.has(uniqueName.toUpperCase()),
  );
  const filters = ownFields.map(({ uniqueName, filter }) => ({ uniqueName, members: filter?.members ?? [] }));
  return [...drillDown, ...filters].filter(({ members }) => members.length);
}

/** Gives a report without fields the first text column of the data as rows, and the first number column as measure. */
function withFields(table: DataTable, view: ReportView): ReportView {
  if (view.rows.length + view.columns.length + view.measures.length) return view;
  const fieldOf = (isNumber: boolean) =>
    table.names
      .filter((name) => table.isNumeric(name) === isNumber)
      .slice(0, 1)
      .map((uniqueName) => ({ uniqueName }));
  return { ...view, rows: fieldOf(false), measures: fieldOf(true) };
}

/** Groups the rows for any report, also for one that shows as a plain table, since its chart is drawn of groups. */
export const createGroups = (table: DataTable, view: ReportView, rows: readonly number[]): GroupedGrid =>
  new GroupedGrid(table, rows, withFields(table, view));

export const createGrid = (table: DataTable, view: ReportView, rows: readonly number[]): PivotGrid =>
  view.gridType === 'flat' ? new FlatGrid(table, rows, view) : createGroups(table, view, rows);

export { DataTable, selectRows, type PivotGrid };
