/*
 * Shows a tile's report in a pivot view, inside a box as wide as elWidth, or with no width set
 * while that is 0 or missing. A missing title becomes an empty text and a missing height becomes
 * 300. The handlers for readiness and for changes of the report are inherited from ReportTile.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import type { TileData } from '../../engine/tile-kind.ts';
import { PivotComponent } from '../view/pivot.ts';
import { ReportTile } from './report-tile.ts';
import { initGridReport } from './reports.ts';

/** A grid of a tile's rows whose cells do not open other tiles. */
@Component({
  selector: 'wbr-simple-grid',
  imports: [PivotComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <div [style.width.px]="elWidth() || null">
      <qv-pivot
        id="fm-pivot-view"
        [label]="reportData().title ?? ''"
        [height]="reportData().height ?? 300"
        (pivotReady)="onPivotReady()"
        (reportChange)="keepReport()"
      >
        Datagrid will appear here
      </qv-pivot>
    </div>
  `,
})
export class WbrSimpleGridComponent extends ReportTile {
  readonly reportData = input.required<TileData>();
  protected readonly createReport = initGridReport;
}
