/*
 * Turns a report into a grid or a chart and lets tiles and the toolbar change it. `setReport`
 * stores the report and `load` fetches its rows; from these two signals and the drill-down
 * filters, computed signals derive the table, the selected rows, and then the grid or the groups.
 * Changes to the view go through `applyChange`, which writes them back into the report without
 * loading the rows again. Methods that use `view()!` need a report to be set first.
 */
import {
  afterNextRender,
  ChangeDetectionStrategy,
  Component,
  computed,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { whileBusy } from '../../../../base/index.ts';
import type { DashboardRow } from '../../../../contract/index.ts';
import { Attempt } from '../../../core/attempt.ts';
import { MessageComponent } from '../../../core/message.ts';
import { openOverlay } from '../../../core/open-overlay.ts';
import { page } from '../../../core/page.ts';
import { DashboardService } from '../../engine/dashboard-service.ts';
import { expandAll, expandField } from '../model/changes.ts';
import { calculationOf } from '../model/figures.ts';
import type { CellData } from '../model/grid.ts';
import { createGrid, createGroups, DataTable, filtersOf, selectRows, type MemberFilter } from '../model/index.ts';
import {
  captionOf,
  readReport,
  writeReport,
  type PivotReport,
  type ReportOptions,
  type ReportView,
} from '../model/report.ts';
import { PivotChartComponent, type ChartBar } from './chart-view.ts';
import { PivotFieldsComponent } from './fields-dialog.ts';
import { GridViewComponent, type CellHook } from './grid-view.ts';
import type { PivotView } from './pivot-view.ts';
import { readFile } from './source.ts';
import { RecordsComponent } from './records.ts';
import { exportGrid, fileNameOf, showExportFailure, type ExportOptions, type ExportResult } from './spreadsheet.ts';
import { PivotToolbarComponent, toolbarIcons, type PivotToolbar, type ToolbarTab } from './toolbar.ts';

/** Shows a report as a grid or a chart. Until a report is set, it shows what stands in its element. */
@Component({
  selector: 'qv-pivot',
  imports: [GridViewComponent, MessageComponent, PivotChartComponent, PivotToolbarComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
      min-width: 0;
    }
    .qv-pivot-note {
      margin: 0 0 var(--space-2);
      color: var(--warning);
      font-size: var(--text-s);
    }
  `,
  template: `
    @if (!report()) {
      <ng-content />
    } @else {
      @if (hasToolbar()) {
        <qv-pivot-toolbar [tabs]="tabs()" [hidden]="hiddenTabs()" />
      }
      @if (unknownCalculation(); as name) {
        <p class="qv-pivot-note" role="status">
          This version of the app has no calculation "{{ name }}". Please choose another one.
        </p>
      }
      @if (hasToolbar() && filteredFields(); as names) {
        <p class="qv-pivot-note">Filtered by {{ names }}</p>
      }
      <qv-message [loading]="isLoading()" [failure]="loading.failure()" [empty]="emptyText()" (retry)="load()" />
      @if (!isLoading() && !loading.failure() && !emptyText()) {
        @if (view()!.viewType === 'charts') {
          <qv-pivot-chart
            [groups]="groups()"
            [type]="view()!.chartType"
            [label]="label()"
            [isLinked]="hasLinkedBars()"
            (barClick)="barClick.emit($event)"
          />
        } @else {
          <qv-pivot-grid-view
            [grid]="grid()"
            [label]="label()"
            [height]="height() ? height() + 'px' : ''"
            [customizeCell]="customizeCell()"
            (viewChange)="applyChange($event)"
            (cellClick)="cellClick.emit($event)"
            (openRecords)="showRecords($event)"
          />
        }
      }
    }
  `,
})
export class PivotComponent implements PivotView {
  /** Name of the report for screen readers and files. */
  readonly label = input('');
  /** Largest height of a grid in pixels. Without it the grid may reach down to the lower edge of the window. */
  readonly height = input<number>();
  /**
   * Also decides whether the note about filtered fields appears. The constructor's callback reads
   * it once, so `beforeToolbarCreated` is not emitted if it turns true later.
   */
  readonly hasToolbar = input(false);
  readonly hasLinkedBars = input(false);
  /** Called for each cell while the grid is drawn. */
  readonly customizeCell = input<CellHook>();

  /**
   * Emitted once after the first render, when the tabs are already set.
   */
  readonly pivotReady = output<void>();
  /** Emitted once after `pivotReady`, and each time when a report has its data or has failed to load them. */
  readonly reportComplete = output<void>();
  /** Emitted after the user has changed the report. */
  readonly reportChange = output<void>();
  /**
   * Listeners may replace `getTabs` on the object they receive. This has to happen synchronously,
   * because the tabs are read right after the event.
   */
  readonly beforeToolbarCreated = output<PivotToolbar>();
  readonly cellClick = output<CellData>();
  readonly barClick = output<ChartBar>();

  private readonly service = inject(DashboardService);
  private readonly gridView = viewChild(GridViewComponent);
  /**
   * Null until `setReport` is called. The template reads `view()!` only in the branch where this
   * is set.
   */
  protected readonly report = signal<PivotReport | null>(null);
  /**
   * The report in the form that the model works with. It is derived and never set itself: a
   * changed view is written back into `report`, and this follows.
   */
  protected readonly view = computed(() => {
    const report = this.report();
    return report && readReport(report);
  });
  protected readonly loading = new Attempt();
  /** True while a file loads. Rows that stand in the report are there at once, and the grid keeps its place. */
  protected readonly isLoading = computed(
    () => this.loading.isRunning() && Boolean(this.report()?.dataSource?.filename),
  );
  /**
   * Kept apart from the report, so that a change of the view does not build the table anew.
   */
  private readonly rows = signal<readonly DashboardRow[]>([]);
  private readonly table = computed(() => new DataTable(this.rows(), this.service.dateFormat));
  /**
   * Filters set by tiles, at most one for each column. They live outside the report, so they
   * outlast `setReport` and are missing from `getReport`.
   */
  private readonly drillDownFilters = signal<MemberFilter[]>([]);
  private readonly activeFilters = computed(() => filtersOf(this.view()!, this.drillDownFilters()));
  /** Names of the fields that the user has filtered. Without them the totals would pass for those of all rows. */
  protected readonly filteredFields = computed(() => {
    const view = this.view()!;
    // The set compares objects by identity, not by column. A user's filter on a column that a tile
    // filters too is therefore still named, as long as `filtersOf` hands on the tile's own
    // objects.
    const drillDownFilters = new Set(this.drillDownFilters());
    const ownFilters = this.activeFilters().filter((filter) => !drillDownFilters.has(filter));
    const names = new Set(ownFilters.map(({ uniqueName }) => uniqueName));
    // Fields that the table lacks are left out. With no names left the result is an empty string,
    // which hides the note.
    return [...view.rows, ...view.columns, ...view.filters]
      .filter(({ uniqueName }) => names.has(uniqueName) && this.table().find(uniqueName) !== undefined)
      .map((field) => captionOf(view, field))
      .join(', ');
  });
  private readonly selectedRows = computed(() => selectRows(this.table(), this.activeFilters()));
  /**
   * Computed signals are lazy: while a chart is on screen, the grid is built only if a method such
   * as `getData` or `exportTo` asks for it. The same holds for `groups` under a grid, which
   * `getTotal` may ask for.
   */
  protected readonly grid = computed(() => createGrid(this.table(), this.view()!, this.selectedRows()));
  protected readonly groups = computed(() => createGroups(this.table(), this.view()!, this.selectedRows()));
  /**
   * The table is checked first, since without columns there are no rows to select either and the
   * hint about filters would mislead.
   */
  protected readonly emptyText = computed(() => {
    if (!this.table().names.length) return 'No Data';
    return this.selectedRows().length ? '' : 'Nothing matches the filters.';
  });
  /**
   * Aggregation of the first measure without a known calculation; undefined if there is none,
   * which hides the note.
   */
  protected readonly unknownCalculation = computed(
    () => this.view()?.measures.find((measure) => !calculationOf(measure))?.aggregation,
  );

  protected readonly tabs = signal<(ToolbarTab | undefined)[]>([]);
  protected readonly hiddenTabs = signal<ReadonlySet<string>>(new Set());
  private emitsReportComplete = true;

  constructor() {
    // Waits for the first render, because inputs have no values from the parent yet in the
    // constructor. The order matters: listeners adapt the toolbar, then its tabs are read, then
    // tiles learn that they may call this component. A tile that calls `off` while handling
    // `pivotReady` also silences the `reportComplete` that follows.
    afterNextRender(() => {
      const toolbar: PivotToolbar = { getTabs: () => this.standardTabs(), icons: toolbarIcons };
      if (this.hasToolbar()) this.beforeToolbarCreated.emit(toolbar);
      this.tabs.set(toolbar.getTabs());
      this.pivotReady.emit();
      this.emitReportComplete();
    });
  }

  /** The toolbar's own tabs. Tiles may put theirs at the free indexes 0, 1, 2 and 4. */
  private standardTabs(): (ToolbarTab | undefined)[] {
    // The view is read on click, not when the tabs are built, so an entry changes only its own
    // properties of the current view. "Table", for example, leaves `chartType` as it was.
    const show = (title: string, change: Partial<ReportView>) => ({
      title,
      handler: () => this.applyChange({ ...this.view()!, ...change }),
    });
    // The array keeps holes at the free indexes, so whoever reads it must expect undefined
    // entries.
    const tabs: (ToolbarTab | undefined)[] = [];
    tabs[3] = {
      id: 'fm-tab-export',
      title: 'Export',
      icon: toolbarIcons.export,
      handler: () => this.exportToDevice(),
    };
    tabs[5] = {
      id: 'fm-tab-charts',
      title: 'Chart',
      icon: toolbarIcons.charts,
      menu: [
        show('Table', { viewType: 'grid' }),
        show('Bars', { viewType: 'charts', chartType: 'bar' }),
        show('Horizontal bars', { viewType: 'charts', chartType: 'bar_h' }),
        show('Lines', { viewType: 'charts', chartType: 'line' }),
        show('Pie', { viewType: 'charts', chartType: 'pie' }),
      ],
    };
    tabs[6] = {
      id: 'fm-tab-fields',
      title: 'Fields',
      icon: toolbarIcons.fields,
      handler: () => void this.changeFields(),
    };
    return tabs;
  }

  private emitReportComplete(): void {
    if (this.emitsReportComplete) this.reportComplete.emit();
  }
  /** Ends the event `reportComplete`, the only one that tiles turn off. */
  off(): void {
    this.emitsReportComplete = false;
  }

  getReport(): PivotReport {
    return this.report() ?? {};
  }
  getOptions(): ReportOptions | null {
    return this.report()?.options ?? null;
  }
  /**
   * Copies a report with a file name instead of changing the caller's object. The signal must be
   * set before `load`, which reads the data source from it.
   */
  setReport(report: PivotReport): void {
    const { dataSource } = report;
    this.report.set(
      dataSource?.filename ? { ...report, dataSource: { ...dataSource, dataSourceType: 'csv' } } : report,
    );
    void this.load();
  }
  getTotal(): string {
    return this.view() && this.rows().length ? this.groups().total : '';
  }

  /** Loads the rows: those in the report, or those of a file on the server. */
  protected async load(): Promise<void> {
    // A file name takes precedence over rows in the report. With neither, the rows become an empty
    // list.
    const { filename, data = [] } = this.report()?.dataSource ?? {};
    const ask = async () => (filename ? readFile(filename) : data);
    const isLoaded = await this.loading.load(ask, (rows) => {
      // `typeof null` is 'object', hence the separate check for empty entries. A single bad row
      // rejects them all, before `rows` is touched.
      if (rows.some((row) => !row || typeof row !== 'object'))
        throw new Error('The server has sent something that cannot be shown here.');
      this.rows.set(rows);
    });
    // If the attempt ends with neither rows nor a failure, nothing is emitted.
    if (isLoaded || this.loading.failure()) this.emitReportComplete();
  }

  /** Filters the rows by a column, which is called `hierarchy` here and below. */
  setFilter(hierarchy: string, members: string[]): void {
    // A new filter replaces the earlier one of the same column, and those of other columns stay.
    const others = this.drillDownFilters().filter(({ uniqueName }) => uniqueName !== hierarchy);
    this.drillDownFilters.set([...others, { uniqueName: hierarchy, members }]);
  }

  /** Puts the user's change into the report. */
  protected applyChange(view: ReportView): void {
    // Needs a report. Calls from tiles, such as `expandAllData`, come through here too and so also
    // emit `reportChange`.
    this.report.update((report) => writeReport(report!, view));
    this.reportChange.emit();
  }

  /**
   * Null as well while a chart is shown, as there is no grid view then.
   */
  getSelectedCell(): CellData | null {
    return this.gridView()?.selectedCell() ?? null;
  }
  getData({ rowIndex, columnIndex }: CellData): DashboardRow | null {
    return this.grid().dataAt(rowIndex, columnIndex);
  }
  expandAllData(): void {
    this.applyChange(expandAll(this.view()!, true));
  }
  collapseAllData(): void {
    this.applyChange(expandAll(this.view()!, false));
  }
  expandData(hierarchy: string): void {
    this.applyChange(expandField(this.view()!, hierarchy, true));
  }
  /** Closes all groups of a field. Groups of an axis's last field cannot be closed: those above them close instead. */
  collapseData(hierarchy: string): void {
    const { rows, columns } = this.view()!;
    const fields = [rows, columns].find((axis) => axis.some(({ uniqueName }) => uniqueName === hierarchy)) ?? [];
    const index = fields.findIndex(({ uniqueName }) => uniqueName === hierarchy);
    // With fields A, B and C, closing C gives min(2, 1) = 1 and so closes B, while A gives 0 and
    // closes itself. A single field gives index -1 and an unknown one -2; both find no field, and
    // nothing changes.
    const field = fields[Math.min(index, fields.length - 2)];
    if (field) this.applyChange(expandField(this.view()!, field.uniqueName, false));
  }

  showTab(id: string, isShown: boolean): void {
    // A copy is needed, since a signal does not notify its readers when the same set is put back.
    const hidden = new Set(this.hiddenTabs());
    if (isShown) hidden.delete(id);
    else hidden.add(id);
    this.hiddenTabs.set(hidden);
  }

  /**
   * Exports the grid even while a chart is on screen. If the export fails, `done` is not called
   * and the promise rejects, which the caller has to handle.
   */
  async exportTo(_: 'excel', options: ExportOptions, done: (result: ExportResult) => void): Promise<void> {
    done(await exportGrid(this.grid(), this.activeFilters(), options));
  }
  private exportToDevice(): void {
    const options = { filename: fileNameOf(this.label()), showFilters: true };
    whileBusy(() => this.exportTo('excel', options, (result) => void page.exportToFile(result))).catch(
      showExportFailure,
    );
  }

  private async changeFields(): Promise<void> {
    const inputs = { view: this.view(), table: this.table() };
    // A dialog that closes without a result leaves the report unchanged.
    const view = await openOverlay<ReportView>(PivotFieldsComponent, { title: 'Fields', inputs }).closed;
    if (view) this.applyChange(view);
  }

  protected showRecords({ row, column }: { row: number; column: number }): void {
    // The numbers refer to rows of the current table, so both are handed to the dialog together. A
    // cell without records opens nothing.
    const rowNumbers = this.grid().recordsAt(row, column);
    if (!rowNumbers?.length) return;
    const data = this.grid().dataAt(row, column);
    // The title joins the cell's values, such as "North, 2020"; totals have no data and get the
    // general title.
    openOverlay(RecordsComponent, {
      title: data ? Object.values(data).join(', ') : 'All records',
      size: 'page',
      inputs: { table: this.table(), rowNumbers, report: this.view() },
    });
  }
}
