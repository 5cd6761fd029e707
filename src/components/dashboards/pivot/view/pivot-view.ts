import type { DashboardRow } from '../../../../contract/index.ts';
import type { CellData } from '../model/grid.ts';
import type { PivotReport, ReportOptions } from '../model/report.ts';
import type { ExportOptions, ExportResult } from './spreadsheet.ts';

/** Functions that tiles may call on the component that shows their report. */
export interface PivotView {
  /** The report on screen, with the user's changes. */
  getReport(): PivotReport | null;
  setReport(report: PivotReport): void;
  getOptions(): ReportOptions | null;
  /**
   * Shows only rows with these members of a column, which is called `hierarchy` here and below. The filter stays when
   * another report is set, and is no part of the report.
   */
  setFilter(hierarchy: string, members: string[]): void;
  /** The component no longer emits its output `reportComplete`. */
  off(event: 'reportcomplete'): void;

  getSelectedCell(): CellData | null;
  /** The data that a cell belongs to: its row, or in a grouped grid the members of its groups. Null for totals. */
  getData(cell: CellData): DashboardRow | null;
  /** Opens all groups of a column. */
  expandData(hierarchy: string): void;
  collapseData(hierarchy: string): void;
  expandAllData(): void;
  collapseAllData(): void;

  /** Shows or hides a tab of the toolbar, by its id. */
  showTab(id: string, isShown: boolean): void;
  /** Total of the first measure over all rows, as the grid writes it; empty without a measure. */
  getTotal(): string;
  exportTo(type: 'excel', options: ExportOptions, done: (result: ExportResult) => void): Promise<void>;
}
