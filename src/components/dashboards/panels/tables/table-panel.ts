/*
 * Shows rows in a table and exports those same rows as a spreadsheet. One computed column list
 * feeds both, so a change to the panel definition or the rows reaches the screen and the download
 * together. The export builds its own rows, keyed by column title, and hands them to the export
 * service with a file name taken from the panel's title. Actions in cells are passed on to the
 * parent.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input, output } from '@angular/core';
import type { DashboardRow, PanelDefinition, TableColumn } from '../../../../contract/index.ts';
import { Attempt } from '../../../core/attempt.ts';
import { MessageComponent } from '../../../core/message.ts';
import { readFigure, valueIn } from '../../engine/rows.ts';
import { QVTableComponent, type CellAction } from '../../tiles/table/table.ts';
import { ExcelExportService } from './excel-export.ts';

/** Characters that file systems don't take. */
const forbidden = /[\\/:*?"<>|]/g;

/** A table of rows that can be downloaded as a spreadsheet. */
@Component({
  selector: 'qv-custom-table-panel',
  imports: [MessageComponent, QVTableComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
    }
    .qv-download {
      min-height: 44px;
      padding: 0;
      border: 0;
      color: var(--action);
      background: none;
      text-decoration: underline;
      cursor: pointer;
    }
  `,
  template: `
    <qv-table
      [ELEMENT_DATA]="ELEMENT_DATA()"
      [displayedColumns]="columns()"
      [groupByRowCol]="tableConfigData().table?.group_by ?? ''"
      [_sumofKeys]="tableConfigData().table?.sum ?? []"
      [freezColumns]="tableConfigData().table?.freeze ?? 0"
      [displayPaginator]="tableConfigData().table?.paginator ?? false"
      (onCellAction)="performCustomCellAction($event)"
    />
    <button type="button" class="qv-download" [disabled]="exporting.isRunning()" (click)="exportAsXLSX()">
      Download Excel
    </button>
    @if (exporting.failure()) {
      <qv-message [failure]="exporting.failure()" />
    }
  `,
})
export class QVCustomTablePanelComponent {
  readonly ELEMENT_DATA = input.required<DashboardRow[]>();
  /** The row that the board is about. The table itself does not use it. */
  readonly configData = input<DashboardRow>({});
  /**
   * Its `table` part may be missing: the template then groups and sums nothing, freezes 0 columns
   * and shows no paginator.
   */
  readonly tableConfigData = input.required<PanelDefinition>();
  readonly onCustomCellAction = output<CellAction>();

  /**
   * Holds the state of the download: the button is disabled while it runs, and a failure shows
   * below the button.
   */
  protected readonly exporting = new Attempt();
  private readonly service = inject(ExcelExportService);

  /** Without a definition, all columns of the rows show. */
  protected readonly columns = computed((): TableColumn[] => {
    const defined = this.tableConfigData().table?.columns;
    // Only the first row is read, so a key that first appears in a later row gets no column. An
    // empty defined list stays empty, since `??` replaces only null and undefined.
    return defined ?? Object.keys(this.ELEMENT_DATA()[0] ?? {}).map((name) => ({ name, display: name }));
  });

  /** Exports the visible columns under their titles. Figures become numbers in the spreadsheet. */
  protected async exportAsXLSX(): Promise<void> {
    // A column without `visible` counts as visible; only 'N' hides it.
    const columns = this.columns().filter(({ visible, cell }) => visible !== 'N' && cell !== 'action');
    // A second column with the same title would replace the first one.
    const titles = columns.map(({ display, name }, at) =>
      columns.findIndex((column) => column.display === display) === at ? display : `${display} (${name})`,
    );
    const rows = this.ELEMENT_DATA().map((row) =>
      Object.fromEntries(columns.map((column, at) => [titles[at], this.cellOf(row, column)])),
    );
    // 'Sales 1/2' becomes 'Sales 1 2'; a title of nothing but forbidden characters ends up empty
    // and gives 'Table'.
    const name = (this.tableConfigData().title ?? '').replace(forbidden, ' ').trim() || 'Table';
    await this.exporting.run(() => this.service.exportAsExcelFile(rows, name));
  }
  private cellOf(row: DashboardRow, { name, inputType }: TableColumn): unknown {
    const value = valueIn(row, name);
    // NaN here means "keep the value as it is", which also covers columns that are not numeric.
    const figure = inputType === 'number' ? readFigure(value) : NaN;
    return Number.isNaN(figure) ? value : figure;
  }

  protected performCustomCellAction(action: CellAction): void {
    this.onCustomCellAction.emit(action);
  }
}
