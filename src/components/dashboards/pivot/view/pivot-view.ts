import type { DashboardRow } from '../../../../contract/index.ts';
import type { CellData } from '../model/grid.ts';
import type { PivotReport, ReportOptions } from '../model/report.ts';
import type { ExportOptions, ExportResult } from './spreadsheet.ts';

/** Functions of the component that shows a tile's report. */
export interface PivotView {
  /** The report on screen, with the user's changes. */
  getReport(): PivotReport | null;
  setReport(report: PivotReport): void;
  getOptions(): ReportOptions | null;
  /** Shows only rows with these members. It stays when another report is set, and is no part of the report. */
  setFilter(hierarchy: string, members: string[]): void;
  /** Stops `reportComplete` for later reports. */
  off(event: 'reportcomplete'): void;

  getSelectedCell(): CellData | null;
  /** The data that a cell belongs to: its row, or in a grouped grid the members of its groups. Null for totals. */
  getData(cell: CellData): DashboardRow | null;
  expandData(hierarchy: string): void;
  collapseData(hierarchy: string): void;
  expandAllData(): void;
  collapseAllData(): void;

  /** Shows or hides a tab of the toolbar, by its id. */
  showTab(id: string, isShown: boolean): void;
  /** Figure of all rows for the first measure, as the grid writes it; empty without one. */
  getTotal(): string;
  exportTo(type: 'excel', options: ExportOptions, done: (result: ExportResult) => void): Promise<void>;
}
