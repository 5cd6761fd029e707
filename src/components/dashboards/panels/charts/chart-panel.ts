/*
 * Draws a chart from rows and metadata, with titles above it and either a list of the rows or a
 * legend below. The built chart is the one source for the drawing, the legend and the list, which
 * keeps their positions in step. Colours are worked out once in the legend and handed to the
 * chart, the legend and the bullets. A tap on a mark or on a linked line of the list emits the row
 * behind it.
 */
import { NgTemplateOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import type { DashboardRow, PanelChart, PanelDefinition } from '../../../../contract/index.ts';
import type { ChartMark } from '../../../../media/index.ts';
import { PictureComponent } from '../../../core/picture.ts';
import { getSVGImage, pictureOf } from '../../engine/pictures.ts';
import { readFigure, textIn } from '../../engine/rows.ts';
import { ChartLegendComponent } from '../../tiles/chart/legend.ts';
import { formatCurrency } from '../cards/currency-format.ts';
import { initialsOf, textOf } from '../model/titles.ts';
import { buildChart, legendOf } from './chart-data.ts';
import { hasLegend } from './chart-options.ts';
import { QVCustomChartComponent } from './custom-chart.ts';

/** Height in pixels of a chart whose options have none. */
const defaultHeight = 191;

/**
 * A height that grows with the user's text size. The browser calculates it, since measuring would delay the drawing.
 */
export const growingHeight = (pixels: number): string => `max(${pixels}px, ${pixels / 16}rem)`;

/** Height of a chart in pixels. Horizontal bars with values need room for each label. */
export function canvasHeightOf({ chartType, options = {} }: PanelChart, labels: readonly string[]): number {
  // Only horizontal bars with values at their ends, and with at least one label, go on to the next
  // line. All others take the configured height or the default.
  if (chartType !== 'horizontalBar' || !labels.length || !options.displayTopBar) return options.height ?? defaultHeight;
  // From five labels on, the number of labels alone decides and a configured height is ignored: 5
  // labels give 250 pixels, 12 give 460. Below five, the configured height or 400 holds.
  return labels.length < 5 ? (options.height ?? 400) : labels.length * 30 + 100;
}

/** A chart over rows, with a header, and with a legend or a list of the rows below it. */
@Component({
  selector: 'qv-custom-chart-panel',
  imports: [ChartLegendComponent, NgTemplateOutlet, PictureComponent, QVCustomChartComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './chart-panel.css',
  template: `
    @if (headerTitle() || contentTitle() || image()) {
      <div class="qv-panel-head">
        @if (image() || contentTitle()) {
          <qv-picture class="qv-panel-icon" [src]="image()">{{ contentInitials() }}</qv-picture>
        }
        <div>
          <div class="qv-panel-title">{{ headerTitle() }}</div>
          <div class="qv-panel-content-title">{{ contentTitle() }}</div>
        </div>
      </div>
    }
    <div class="chart-container" [style.height]="canvasHeight()">
      <qv-custom-chart
        [chartType]="chart().chartType"
        [chartTitle]="contentTitle() || headerTitle() || chartTitle()"
        [datasets]="chart().datasets"
        [labels]="chart().labels"
        [options]="chartConfig().options"
        [colors]="legend().colours"
        [parentData]="chartParentData()"
        [isSelectable]="isLinked()"
        (onSelect)="select($event)"
      />
    </div>
    @if (summary(); as columns) {
      <ul class="qv-details">
        @for (row of chart().rows; track $index) {
          <li>
            @if (isLinked()) {
              <button type="button" class="qv-detail" (click)="onDrillDown.emit(row)">
                <ng-container *ngTemplateOutlet="detail; context: { row, colour: bulletOf($index) }" />
              </button>
            } @else {
              <div class="qv-detail">
                <ng-container *ngTemplateOutlet="detail; context: { row, colour: bulletOf($index) }" />
              </div>
            }
          </li>
        }
      </ul>
      <ng-template #detail let-row="row" let-colour="colour">
        @if (colour) {
          <span class="bullet_2" [style.background]="colour"></span>
        }
        <span class="qv-detail-title">
          {{ valueOf(row, columns.info_column) }} {{ valueOf(row, columns.subinfo_column) }}
          @if (valueOf(row, columns.sh_descr); as short) {
            ({{ short }})
          }
        </span>
        <span class="qv-growth">
          {{ growthOf(row) }}
          @if (valueOf(row, columns.sales_growth_icon); as icon) {
            <qv-picture class="qv-growth-icon" [src]="getSVGImage(icon)" />
          }
        </span>
      </ng-template>
    } @else if (hasLegend()) {
      <qv-chart-legend
        class="qv-panel-legend"
        [labels]="legend().labels"
        [colours]="legend().colours"
        [values]="legend().values"
      />
    }
  `,
})
export class QVCustomChartPanelComponent {
  readonly chartDataSource = input.required<DashboardRow[]>();
  readonly chartConfig = input.required<PanelChart>();
  /** The panel's definition, with its title and the columns of the list below the chart. */
  readonly chartDetailModel = input<Partial<PanelDefinition>>({});
  /** The row whose columns give the titles. */
  readonly chartParentData = input<DashboardRow>({});
  /** The row of the mark that was tapped. */
  readonly onDrillDown = output<DashboardRow>();

  protected readonly getSVGImage = getSVGImage;
  protected readonly chartTitle = computed(() => this.chartDetailModel().title ?? '');
  protected readonly summary = computed(() => this.chartDetailModel().summary);
  /**
   * Its `rows` may be fewer than those of the data source, since rows without a figure are left
   * out. Positions in labels, values and colours refer to these rows.
   */
  protected readonly chart = computed(() => buildChart(this.chartConfig(), this.chartDataSource()));
  protected readonly legend = computed(() => {
    // Only the first of several grouping columns counts: "ZONE, AREA" gives "ZONE". `||` also
    // catches a name that is blank after trimming. The column matters only for charts of slices
    // without configured colours, whose labels get their colours as members of it.
    const column = this.chartDetailModel().group_by?.split(',')[0]?.trim() || 'DESCR';
    return legendOf(this.chart(), column, this.chartConfig().colors);
  });
  /** Whether the chart has a legend. A single series needs none, because the title names it. */
  protected readonly hasLegend = computed(() => {
    const { values, labels } = this.legend();
    // `values` is filled only for charts of slices, so these get a legend even with one slice,
    // whereas bars or lines need two series. The call at the end is the imported function, not
    // this member; it lets the metadata refuse a legend. In the template, a list of rows takes
    // precedence over the legend.
    return (values.length > 0 || labels.length > 1) && hasLegend(this.chartConfig().options ?? {});
  });
  protected readonly image = computed(() => pictureOf(this.chartConfig().image ?? ''));
  protected readonly headerTitle = computed(() => textOf(this.chartParentData(), this.chartConfig().table_header));
  protected readonly contentTitle = computed(() => textOf(this.chartParentData(), this.chartConfig().title_column));
  protected readonly contentInitials = computed(() => initialsOf(this.contentTitle()));
  protected readonly canvasHeight = computed(() =>
    growingHeight(canvasHeightOf(this.chartConfig(), this.chart().labels)),
  );
  /**
   * One row with a link is enough to make the whole chart selectable and every line of the list a
   * button. Rows without a link are then emitted too.
   */
  protected readonly isLinked = computed(() => this.chart().rows.some((row) => textIn(row, 'link_metadata')));

  protected select({ index }: ChartMark): void {
    // The index counts the drawn labels, so it must be looked up here and not in
    // `chartDataSource`. If the second of three rows has no figure, index 1 is the third row.
    const row = this.chart().rows[index];
    // A chart whose values stand in the metadata has no rows, so a tap on it emits nothing.
    if (row) this.onDrillDown.emit(row);
  }
  /**
   * The columns of the list are optional. A missing one gives an empty text, on which the template
   * leaves out the brackets or the icon.
   */
  protected valueOf = (row: DashboardRow, column?: string): string => (column ? textIn(row, column) : '');
  protected growthOf(row: DashboardRow): string {
    const value = this.valueOf(row, this.summary()?.sales_growth_val);
    // The switch may be a boolean or the text "true"; `String` makes both alike.
    const isFormatted = String(this.chartDetailModel().formatValue ?? false) === 'true';
    // A value that is no number, such as "n/a", is shown as it stands.
    return isFormatted && !Number.isNaN(readFigure(value)) ? formatCurrency(value) : value;
  }
  /** Colour of the bullet before a row. Only charts of slices have a colour for each row. */
  protected bulletOf = (index: number): string =>
    this.legend().values.length ? (this.legend().colours[index] ?? '') : '';
}
