/*
 * Turns a tile into a chart report and passes events of the pivot component on to the parent. A
 * completed report emits its total, and a clicked bar emits a drill-down if the first column of
 * the x axis has a link. The link is derived from the tile, so it follows new data.
 */
import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import { columnGroups } from '../../../../contract/index.ts';
import type { DrillDownEvent, TileData } from '../../engine/tile-kind.ts';
import type { ChartBar } from '../view/chart-view.ts';
import { PivotComponent } from '../view/pivot.ts';
import { ReportTile } from './report-tile.ts';
import { axisOf, initChartReport } from './reports.ts';

/** A chart of a tile's rows. Where its x axis is linked, a bar opens another tile. */
@Component({
  selector: 'fm-chart',
  imports: [PivotComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <div [style.width.px]="elWidth() || null">
      <qv-pivot
        [id]="elemId()"
        [class.fm-piechart]="chartType() === 'pie'"
        [label]="reportData().title ?? ''"
        [hasLinkedBars]="!!link()"
        (pivotReady)="onPivotReady()"
        (reportComplete)="onGetData.emit(pivot.getTotal())"
        (barClick)="onBarClick($event)"
      >
        fmChart will appear here
      </qv-pivot>
    </div>
  `,
})
export class FmChartComponent extends ReportTile {
  readonly dashboardData = input.required<TileData>();
  readonly onDrillDown = output<DrillDownEvent>();
  /** The total of the chart, as text. */
  readonly onGetData = output<string>();

  /**
   * The same signal under a second name, not a copy: parents bind `dashboardData`, while the code
   * here reads `reportData`.
   */
  readonly reportData = this.dashboardData;
  protected readonly createReport = initChartReport;
  protected readonly elemId = computed(() => `fm-chart-${this.reportData().id}`);
  protected readonly chartType = computed(() => this.reportData().type || 'bar');
  private readonly xAxisCol = computed(() => axisOf(this.reportData(), 'x-axis'));
  /**
   * Only the first column of a group is compared: with an x axis that begins with column 7, a
   * group of 7 and 9 matches, one of 9 and 7 doesn't.
   */
  protected readonly link = computed(() => {
    const [column] = this.xAxisCol();
    return columnGroups(this.reportData()).find(
      ({ columns, link_metadata }) => column && columns[0]?.id === column.id && link_metadata,
    );
  });

  protected onBarClick({ member }: ChartBar): void {
    const [link, column] = [this.link(), this.xAxisCol()[0]];
    if (!link || !column) return;
    const { link_metadata: linkMetadata, link_columns } = link;
    // The linked columns travel as one text: `['A', 'B']` becomes "A,B".
    this.onDrillDown.emit({ column: column.id, value: member, linkMetadata, link_columns: link_columns.join(',') });
  }
}
