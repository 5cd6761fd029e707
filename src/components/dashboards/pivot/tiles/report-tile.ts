import { DestroyRef, Directive, effect, inject, input, untracked, viewChild, type Signal } from '@angular/core';
import type { TileData } from '../../engine/tile-kind.ts';
import type { PivotReport } from '../model/report.ts';
import type { PivotView } from '../view/pivot-view.ts';
import { PivotComponent } from '../view/pivot.ts';
import { getReportFilters } from './reports.ts';

/** A tile that shows a report of its rows. When it was opened from a value in another tile, only rows with it show. */
@Directive()
export abstract class ReportTile {
  abstract readonly reportData: Signal<TileData>;
  protected abstract createReport(tile: TileData): PivotReport;
  /** Width of the tile in pixels. */
  readonly elWidth = input(0);
  /** The dashboard's reports with the user's changes, by the ids of their tiles. */
  readonly tileStates = input(new Map<string, unknown>());

  private readonly component = viewChild.required(PivotComponent);
  protected get pivot(): PivotView {
    return this.component();
  }
  private isReady = false;
  private readonly timers = new Map<string, ReturnType<typeof setTimeout>>();

  constructor() {
    inject(DestroyRef).onDestroy(() => this.timers.forEach((timer) => clearTimeout(timer)));
    // New data are put into the report that the user may have changed.
    effect(() => {
      const { dataSource } = this.createReport(this.reportData());
      untracked(() => this.isReady && this.setReport({ ...this.pivot.getReport(), dataSource }));
    });
  }

  protected onPivotReady(): void {
    this.isReady = true;
    const [tile, { dataSource, ...report }] = [this.reportData(), this.createReport(this.reportData())];
    this.setReport({ ...report, ...(this.tileStates().get(tile.id) as PivotReport | undefined), dataSource });
  }
  protected keepReport(): void {
    const { dataSource: _, ...report } = this.pivot.getReport() ?? {};
    this.tileStates().set(this.reportData().id, report);
  }
  private setReport(report: PivotReport): void {
    for (const { uniqueName, filter } of getReportFilters(this.reportData().filterInfo))
      this.pivot.setFilter(uniqueName, filter.members);
    this.pivot.setReport(report);
  }

  /**
   * Runs a task after a delay in milliseconds, unless the tile has gone or a task of the same name was scheduled since.
   */
  protected schedule(name: string, delay: number, task: () => void): void {
    clearTimeout(this.timers.get(name));
    this.timers.set(name, setTimeout(task, delay));
  }
}
