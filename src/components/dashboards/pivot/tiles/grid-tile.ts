import { computed, Directive, output, signal } from '@angular/core';
import { columnGroups, type DashboardRow, type TileColumnGroup } from '../../../../contract/index.ts';
import { page } from '../../../core/page.ts';
import type { DrillDownEvent } from '../../engine/tile-kind.ts';
import type { CellData } from '../model/grid.ts';
import type { CellBuilder } from '../view/grid-view.ts';
import { fileNameOf, showExportFailure } from '../view/spreadsheet.ts';
import { ReportTile } from './report-tile.ts';
import { initGridReport } from './reports.ts';

/** Milliseconds in which the pressed row shows as chosen before another tile takes its place. */
const drillDownDelay = 200;
/** Milliseconds in which the button says "Exporting…" before the export begins. */
const exportDelay = 2000;

/** A tile that shows its rows as a grid. Cells of linked columns open other tiles. */
@Directive()
export abstract class GridTile extends ReportTile {
  /** Class of the export button. */
  protected abstract readonly buttonClass: string;
  readonly onDrillDown = output<DrillDownEvent>();
  /** The row that was pressed; null for totals. */
  readonly onRowSelect = output<DashboardRow | null>();

  protected readonly createReport = initGridReport;
  protected readonly selectedRowIndex = signal<number | null>(null);
  protected readonly isExporting = signal(false);
  protected readonly showExport = signal(false);

  private readonly links = computed(() => columnGroups(this.reportData()).filter((group) => group.link_metadata));

  /**
   * The link of a cell's column, which is its `hierarchy`. In a grouped grid that is the field by which the row is
   * grouped, and `measure` the column of the figure itself: either may have the link.
   */
  private linkOf({ type, hierarchy, measure }: CellData): TileColumnGroup | undefined {
    if (type !== 'value' || !hierarchy) return undefined;
    const names = [hierarchy, measure].map((column) => column?.uniqueName.toUpperCase());
    return this.links().find(({ id }) => names.includes(id.toUpperCase()));
  }

  protected readonly customizeCellFunc = (cell: CellBuilder, data: CellData): void => {
    cell.isLink = Boolean(this.linkOf(data));
    if (data.rowIndex === this.selectedRowIndex()) cell.classes.add('highlight-cell');
    else if (data.type === 'value') cell.classes.add(data.rowIndex % 2 ? 'alter2' : 'alter1');
  };

  protected onCellClick(cell: CellData): void {
    const row = this.pivot.getData(cell);
    this.selectedRowIndex.set(cell.rowIndex);
    this.onRowSelect.emit(row);
    const link = this.linkOf(cell);
    if (!link || !row) return;
    const event = {
      column: cell.hierarchy!.uniqueName,
      value: cell.member,
      linkMetadata: link.link_metadata,
      link_columns: link.link_columns.join(','),
      rowData: Object.fromEntries(Object.entries(row).map(([name, value]) => [name.trim().toLowerCase(), value])),
    };
    this.schedule('drill-down', drillDownDelay, () => this.onDrillDown.emit(event));
  }

  protected exportToExcel(): void {
    const options = {
      filename: fileNameOf(this.reportData().title ?? ''),
      destinationType: 'file',
      excelSheetName: 'Report',
      showFilters: true,
    } as const;
    this.isExporting.set(true);
    this.schedule('export', exportDelay, () => {
      this.pivot
        .exportTo('excel', options, (result) => void page.exportToFile(result))
        .catch(showExportFailure)
        .finally(() => this.isExporting.set(false));
    });
  }
}
