import { FlatGrid } from './flat-grid.ts';
import { GroupedGrid } from './grouped-grid.ts';
import type { PivotGrid } from './grid.ts';
import type { ReportView } from './report.ts';
import { DataTable, selectRows } from './table.ts';

export interface MemberFilter {
  /** Column of the data, in any letter case. */
  uniqueName: string;
  members: string[];
}

/** Filters of a report. Those of a drill-down replace the report's own for the same columns. */
export function filtersOf(view: ReportView, drillDown: readonly MemberFilter[] = []): MemberFilter[] {
  const taken = new Set(drillDown.map(({ uniqueName }) => uniqueName.toUpperCase()));
  const own = [...view.filters, ...view.rows, ...view.columns].filter(
    ({ uniqueName }) => !taken.has(uniqueName.toUpperCase()),
  );
  const filters = own.map(({ uniqueName, filter }) => ({ uniqueName, members: filter?.members ?? [] }));
  return [...drillDown, ...filters].filter(({ members }) => members.length);
}

/** A grouped report that names no fields begins with the first text and the first figure of its data. */
function withFields(table: DataTable, view: ReportView): ReportView {
  if (view.rows.length + view.columns.length + view.measures.length) return view;
  const fieldOf = (isNumber: boolean) =>
    table.names
      .filter((name) => table.isNumeric(name) === isNumber)
      .slice(0, 1)
      .map((uniqueName) => ({ uniqueName }));
  return { ...view, rows: fieldOf(false), measures: fieldOf(true) };
}

/** The groups of some rows, also for a report that shows as a plain table: charts are drawn of them. */
export const createGroups = (table: DataTable, view: ReportView, rows: Int32Array): GroupedGrid =>
  new GroupedGrid(table, rows, withFields(table, view));

export const createGrid = (table: DataTable, view: ReportView, rows: Int32Array): PivotGrid =>
  view.gridType === 'flat' ? new FlatGrid(table, rows, view) : createGroups(table, view, rows);

export { DataTable, selectRows, type PivotGrid };
