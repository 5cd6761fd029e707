/*
 * Shows a tile as a combined bar and line chart: the tile's data become a report of the type
 * "bar_line", which the pivot component in the template draws.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import type { TileData } from '../../engine/tile-kind.ts';
import type { PivotReport } from '../model/report.ts';
import { PivotComponent } from '../view/pivot.ts';
import { ReportTile } from './report-tile.ts';
import { axisOf, initChartReport } from './reports.ts';

/** Bars for the first column of the y axis, and a line for each other one. */
@Component({
  selector: 'bar-line-chart',
  imports: [PivotComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <div [style.width.px]="elWidth() || null">
      <qv-pivot id="fm-pivot-view" [label]="reportData().title ?? ''" (pivotReady)="onPivotReady()">
        fmChart will appear here
      </qv-pivot>
    </div>
  `,
})
export class BarLineChartComponent extends ReportTile {
  readonly reportData = input.required<TileData>();
  protected createReport(tile: TileData): PivotReport {
    // The type stands after the spread so that it replaces the tile's own, and the copy leaves the
    // input object unchanged.
    return initChartReport({ ...tile, type: 'bar_line' }, axisOf(tile, 'y-axis'));
  }
}
