import {
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  input,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import type { Subscription } from 'rxjs';
import { messageOf, plainAlert } from '../../../../base/index.ts';
import { openOverlay } from '../../../core/open-overlay.ts';
import { userName } from '../../../core/page.ts';
import { whileSaving } from '../../../core/server.ts';
import { ExploreReportStore, type LayoutsAnswer, type ReportLayout } from '../../engine/explore-reports.ts';
import type { TileData } from '../../engine/tile-kind.ts';
import { layoutOf, readReport, type PivotReport } from '../model/report.ts';
import type { PivotView } from '../view/pivot-view.ts';
import { PivotComponent } from '../view/pivot.ts';
import type { PivotToolbar } from '../view/toolbar.ts';
import { layoutIdOf, PivotLayoutDialogComponent, type LayoutDialogData } from './layout-dialog.ts';
import { initChartReport, getCurrentDataSource, initGridReport, getReportFilters } from './reports.ts';
import { selectedLayout, type SelectedLayout } from './selected-layout.ts';

/** Tabs of the toolbar that open and close groups. They show only where the report has groups. */
const tabIds = {
  expandAll: 'fm-tab-expand-all',
  collapseAll: 'fm-tab-collapse-all',
  expand: 'fm-tab-expand',
  collapse: 'fm-tab-collapse',
};

const isEmpty = (answer: object | '' | null) => !answer || !Object.keys(answer).length;

const selectedOf = (layout: ReportLayout, report: object): SelectedLayout => ({
  layoutID: layoutIdOf(layout),
  layoutName: layout.prefName,
  layoutConfig: report as PivotReport,
});

/** A report of a tile's rows that its user can change, keep under a name and open again. */
@Component({
  selector: 'fm-component',
  imports: [PivotComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <qv-pivot
      id="fm-comp-view"
      [style.width.px]="elWidth() || null"
      [label]="reportData().title ?? ''"
      [height]="reportData().height"
      [hasToolbar]="true"
      (beforeToolbarCreated)="customizeToolbar($event)"
      (pivotReady)="myLayouts(reportName())"
      (reportComplete)="onReportComplete()"
      (reportChange)="keepReport(); onReportChange()"
    >
      Datagrid will appear here
    </qv-pivot>
  `,
})
export class FmComponent {
  readonly reportData = input.required<TileData>();
  /** Width of the tile in pixels. */
  readonly elWidth = input(0);
  /** The layouts that the dashboard's tiles show, with the user's changes, by the ids of the tiles. */
  readonly tileStates = input(new Map<string, unknown>());
  /** Name under which the layouts of the report are stored. */
  readonly reportName = input.required<string>();

  private readonly store = inject(ExploreReportStore);
  private readonly destroyed = inject(DestroyRef);
  private readonly component = viewChild.required(PivotComponent);
  private get pivot(): PivotView {
    return this.component();
  }

  /** The report of a layout, once one was applied. */
  private reportConfig: PivotReport | null = null;
  /** True once the list of the report's layouts was answered. No report is set before that. */
  private reportLoaded = false;
  /** True once the user has changed or chosen the report on screen. Layouts that load later don't replace it. */
  private hasUserChosen = false;
  private readonly layoutReportData = signal<LayoutsAnswer | null>(null);
  /** Id and name of the layout on screen. */
  private readonly selectedLayout = signal('');
  private prefName = '';
  /** True while the toolbar offers to close groups, and not to open them: those of a field, and all. */
  private expanded = false;
  private expandedAll = false;
  private myLayoutSubscription: Subscription | undefined;
  private reportSubscription: Subscription | undefined;

  constructor() {
    this.destroyed.onDestroy(() => {
      this.myLayoutSubscription?.unsubscribe();
      this.reportSubscription?.unsubscribe();
    });
    // New data are put into the report on screen.
    effect(() => {
      const dataSource = getCurrentDataSource(this.reportData());
      untracked(() => this.reportLoaded && this.setReport({ ...this.pivot.getReport(), dataSource }));
    });
  }

  /** Adds the tabs of this tile. Their indexes are their places in the toolbar, which has some tabs of its own. */
  protected customizeToolbar(toolbar: PivotToolbar): void {
    const { icons, getTabs } = toolbar;
    const tab = (id: string, title: string, icon: string, handler: () => unknown) => ({ id, title, icon, handler });
    toolbar.getTabs = () => {
      const all = getTabs();
      all[1] = tab('fm-tab-open', 'Open', icons.open, () => this.tabOpenHandler());
      all[2] = tab('fm-tab-save', 'Save', icons.save, () => this.tabHandler());
      all[13] = tab(tabIds.expandAll, 'Expand All', icons.expandAll, () => this.expandAll());
      all[14] = tab(tabIds.collapseAll, 'Collapse All', icons.collapseAll, () => this.collapseAllData());
      all[15] = tab(tabIds.expand, 'Expand', icons.expand, () => this.expand());
      all[16] = tab(tabIds.collapse, 'Collapse', icons.collapse, () => this.collapseData());
      return all;
    };
    this.hideToolbar();
    setTimeout(() => this.onReportChange(), 200);
  }

  /** Shows the layout that was applied, or else the report of the tile. */
  protected onReportComplete(): void {
    const tile = this.reportData();
    const report = this.reportConfig
      ? { ...this.reportConfig, dataSource: getCurrentDataSource(tile) }
      : tile.viewType === 'charts'
        ? initChartReport(tile)
        : initGridReport(tile);
    if (this.reportLoaded && this.pivot.getReport()) {
      // The report that is set here will be complete, too, and would lead here again.
      this.pivot.off('reportcomplete');
      this.setReport(report);
    }
    this.onReportChange();
  }
  /** The filters of a drill-down stay, whichever report is set. */
  private setReport(report: PivotReport): void {
    this.pivot.setReport(report);
    for (const { uniqueName, filter } of getReportFilters(this.reportData().filterInfo))
      this.pivot.setFilter(uniqueName, filter.members);
  }

  /** Keeps the report with the user's changes while the dashboard is open. */
  protected keepReport(): void {
    this.hasUserChosen = true;
    const [layoutID, layoutName, layoutConfig] = [this.selectedLayout(), this.prefName, this.pivot.getReport()];
    if (layoutConfig) this.tileStates().set(this.reportData().id, { layoutID, layoutName, layoutConfig });
  }

  private select({ layoutID, layoutName, layoutConfig }: SelectedLayout): void {
    this.selectedLayout.set(layoutID);
    this.prefName = layoutName;
    this.reportConfig = layoutConfig;
    this.expanded = this.expandedAll = readReport(layoutConfig).expands.fields.length > 0;
    this.hasUserChosen = true;
  }
  private applyReport(layout: SelectedLayout): void {
    this.select(layout);
    this.onReportComplete();
    this.keepReport();
  }

  /**
   * Begins with the layout that the user opened last, or else with his first one. The list of layouts may come from the
   * device and later again from the server. Once a layout shows, it only changes what the dialogs offer.
   */
  protected async myLayouts(reportName: string): Promise<void> {
    const lastLayout =
      (this.tileStates().get(this.reportData().id) as SelectedLayout | undefined) ??
      (await selectedLayout.find(reportName));
    if (this.destroyed.destroyed) return;
    if (lastLayout) this.select(lastLayout);
    this.myLayoutSubscription = this.store.getAllLayoutByObject(reportName, false).subscribe((answer) => {
      const isFirst = !this.reportLoaded;
      this.reportLoaded = true;
      if (!isEmpty(answer)) {
        this.layoutReportData.set(answer as LayoutsAnswer);
        void this.forgetDeleted(this.layoutReportData()?.allLayoutPref?.MY_LAYOUT);
      }
      const layout = this.myLayout()[0];
      if (layout && !isEmpty(layout.prefValue) && !this.hasUserChosen)
        this.applyReport(selectedOf(layout, layout.prefValue));
      else if (isFirst) this.onReportComplete();
    });
    // Another device may have saved layouts since.
    if (this.layoutReportData()) this.store.getAllLayoutByObject(reportName, true);
  }
  private myLayout = (): ReportLayout[] => this.layoutReportData()?.allLayoutPref?.MY_LAYOUT ?? [];

  private openDialog<Result>(title: string, data: () => LayoutDialogData): Promise<Result | undefined> {
    const inputs = { data: computed(data) };
    // Only the dialog's own buttons close it.
    const settings = { title, inputs, width: '360px', hasBar: false, mayClose: () => false };
    return openOverlay<Result>(PivotLayoutDialogComponent, settings).closed;
  }

  /** Lets the user choose one of his layouts, and shows it. */
  protected async tabOpenHandler(): Promise<void> {
    const layout = await this.openDialog<ReportLayout>('Open', () => ({
      template: 'OPEN_DIALOG',
      objName: this.reportName(),
      layoutReport: this.layoutReportData(),
      selectedLayout: this.selectedLayout(),
    }));
    if (layout) this.fetchReport(layout);
  }

  /**
   * Forgets the last layout when it was deleted, here or on another device, so that the tile does not open it again.
   */
  private async forgetDeleted(layouts: ReportLayout[] | undefined): Promise<void> {
    const lastLayout = layouts && (await selectedLayout.find(this.reportName()));
    if (lastLayout && !layouts.some((layout) => layoutIdOf(layout) === lastLayout.layoutID))
      await selectedLayout.forget(this.reportName());
  }

  /** Loads and shows a layout. The store emits an empty object first when it has to ask the server. */
  private fetchReport(layout: ReportLayout): void {
    const { userId, prefName } = layout;
    this.reportSubscription?.unsubscribe();
    this.reportSubscription = this.store.getExploreReport(userId, this.reportName(), prefName).subscribe((answer) => {
      if (answer === '') return plainAlert(`The layout "${prefName}" cannot be opened now.`);
      if (isEmpty(answer)) return;
      const openedLayout = selectedOf(layout, answer);
      this.applyReport(openedLayout);
      void selectedLayout.keep(this.reportName(), openedLayout);
    });
  }

  /** Asks for a name, and saves the report on screen under it. */
  protected async tabHandler(): Promise<void> {
    const name = await this.openDialog<string>('Save', () => ({
      template: 'SAVE_DIALOG',
      objName: this.reportName(),
      reportName: this.prefName,
      layoutReport: this.layoutReportData(),
    }));
    const report = this.pivot.getReport();
    if (name && report) await this.saveReportInCache(this.reportName(), name, layoutOf(report));
  }

  /** Saves the report as a layout, which stays on screen. The next time the tile begins with its first layout. */
  private async saveReportInCache(reportName: string, layoutName: string, report: PivotReport): Promise<void> {
    this.hasUserChosen = true;
    this.reportSubscription?.unsubscribe();
    try {
      const words = await whileSaving((signal) => this.store.saveExploreReport(reportName, layoutName, report, signal));
      if (words) plainAlert(words);
    } catch (error) {
      return plainAlert(`The layout is not saved yet. ${messageOf(error)}`);
    }
    await selectedLayout.forget(reportName);
    this.prefName = layoutName;
    this.selectedLayout.set(reportName + layoutName + userName());
  }

  private expandAll(): void {
    this.expanded = this.expandedAll = true;
    this.pivot.expandAllData();
  }
  private collapseAllData(): void {
    this.expanded = this.expandedAll = false;
    this.pivot.collapseAllData();
  }
  private expand(): void {
    const field = this.pivot.getSelectedCell()?.hierarchy;
    if (!field) return;
    this.expanded = true;
    this.pivot.expandData(field.uniqueName);
  }
  private collapseData(): void {
    const field = this.pivot.getSelectedCell()?.hierarchy;
    if (!field) return;
    this.expanded = false;
    this.pivot.collapseData(field.uniqueName);
  }

  /** Shows the tabs for groups that fit the report, once it is drawn. */
  protected onReportChange(): void {
    setTimeout(() => {
      if (this.destroyed.destroyed) return;
      const options = this.pivot.getOptions();
      if (!options || options.viewType === 'charts' || (options.grid?.type ?? 'flat') === 'flat')
        return this.hideToolbar();
      this.showExapandCollapseAllToolbar();
      this.showExpandCollapseToolBar();
    }, 700);
  }
  private showExapandCollapseAllToolbar(): void {
    this.pivot.showTab(tabIds.expandAll, !this.expandedAll);
    this.pivot.showTab(tabIds.collapseAll, this.expandedAll);
  }
  private showExpandCollapseToolBar(): void {
    this.pivot.showTab(tabIds.expand, !this.expanded);
    this.pivot.showTab(tabIds.collapse, this.expanded);
  }
  private hideToolbar(): void {
    for (const id of Object.values(tabIds)) this.pivot.showTab(id, false);
  }
}
