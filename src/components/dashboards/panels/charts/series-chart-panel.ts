/*
 * Shows one row of data as a group of small charts. Each chart configuration names some columns of
 * that row, and their values become the parts of a single series. Computed signals derive title,
 * picture and charts from the two required inputs, so a new row updates them all. The charts share
 * one list of colours and one legend, which takes its names from the first chart; the columns of
 * the other charts should therefore come in the same order.
 */
import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import type { CardRow, DashboardRow, PanelChart, PanelDefinition, PanelSeries } from '../../../../contract/index.ts';
import { PictureComponent } from '../../../core/picture.ts';
import { numberIn, textIn } from '../../engine/rows.ts';
import { ChartLegendComponent } from '../../tiles/chart/legend.ts';
import { updateImage } from '../model/composite-utils.ts';
import { initialsOf } from '../model/titles.ts';
import { canvasHeightOf, growingHeight } from './chart-panel.ts';
import { QVCustomChartComponent } from './custom-chart.ts';

/** One of the small charts of a row. `info` is the text below it. */
interface RowChart extends Pick<PanelChart, 'options'> {
  chartType: string;
  /**
   * One for each column that is drawn, in the order of the values.
   */
  labels: string[];
  /**
   * Holds a single series with all the values of the chart.
   */
  datasets: PanelSeries[];
  /**
   * A CSS height for the element around the chart, which itself fills that element.
   */
  height: string;
  /**
   * When empty, the template leaves the text out.
   */
  info: string;
}

/** Several small charts for one row: each draws some of its columns. */
@Component({
  selector: 'qv-custom-series-chart-panel',
  imports: [ChartLegendComponent, PictureComponent, QVCustomChartComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './chart-panel.css',
  styles: `
    .qv-row-charts {
      display: flex;
      flex-wrap: wrap;
      gap: var(--space-3);
    }
    .qv-row-chart {
      flex: 1 1 9em;
      min-width: 0;
    }
    .qv-visit-call {
      min-height: 20px;
      text-align: center;
    }
    .qv-chart-info {
      color: var(--ink-soft);
      font-size: var(--text-s);
      text-align: center;
    }
    .qv-series-open {
      border: 0;
      padding: 0;
      color: inherit;
      background: none;
      font: inherit;
      font-weight: 600;
      text-align: start;
      text-decoration: underline;
      cursor: pointer;
    }
  `,
  template: `
    <div class="qv-panel-head">
      <qv-picture
        class="qv-panel-icon"
        [class]="customCss() ? 'multiple-chart-header-icon-custom' : 'multiple-chart-header-icon'"
        [src]="row().image"
        >{{ contentInitials() }}</qv-picture
      >
      <div>
        @if (isLinked()) {
          <button type="button" class="qv-series-open" (click)="onDrillDown.emit(chartDataSource())">
            {{ title() }}
          </button>
        } @else {
          <div class="qv-panel-content-title">{{ title() }}</div>
        }
        <div class="qv-panel-title">{{ valueOf(row().subtitle_column) }}</div>
      </div>
    </div>
    @if (valueOf(chartDetailModel().visit_call_column); as figure) {
      <div class="qv-visit-call" [class]="customCss() ? 'textColor' : 'qv-panel-title'">{{ figure }}</div>
    }
    <div class="qv-row-charts">
      @for (chart of charts(); track $index) {
        <div class="qv-row-chart">
          <div [style.height]="chart.height">
            <qv-custom-chart
              [chartType]="chart.chartType"
              [chartTitle]="title()"
              [datasets]="chart.datasets"
              [labels]="chart.labels"
              [options]="chart.options"
              [parentData]="chartDataSource()"
            />
          </div>
          @if (chart.info) {
            <div class="qv-chart-info">{{ chart.info }}</div>
          }
        </div>
      }
    </div>
    <qv-chart-legend [labels]="names()" [colours]="bgColorArr()" />
  `,
})
export class QVCustomSeriesChartPanelComponent {
  readonly chartDataSource = input.required<CardRow>();
  readonly chartDetailModel = input.required<PanelDefinition>();
  /** Colours of the columns that are drawn, in their order. */
  readonly bgColorArr = input<string[]>([]);
  /**
   * Emits the row as it came in, not the copy that has the changed image.
   */
  readonly onDrillDown = output<DashboardRow>();

  /** True for a coloured icon and figure. */
  protected readonly customCss = computed(() => this.chartDetailModel().customCss ?? false);
  /**
   * Works on a shallow copy, so that a new image is not written into the row that the parent owns.
   */
  protected readonly row = computed(() => updateImage({ ...this.chartDataSource() }));
  /**
   * The row names the column that has the title, so two lookups are needed: a `title_column` of
   * NAME leads to the text in NAME.
   */
  protected readonly title = computed(() => this.valueOf(this.row().title_column));
  /**
   * Stands inside the picture element. A title such as "North Zone Sales" gives NS.
   */
  protected readonly contentInitials = computed(() => initialsOf(this.title()));
  /**
   * Decides whether the title is a button or plain text. A row with an empty link gets plain text.
   */
  protected readonly isLinked = computed(() => Boolean(textIn(this.chartDataSource(), 'link_metadata')));
  protected readonly charts = computed(() => this.configureCharts(this.chartDetailModel(), this.chartDataSource()));
  /**
   * Empty when no chart is left after the filter.
   */
  protected readonly names = computed(() => this.charts()[0]?.labels ?? []);

  /** Charts of a row. Only doughnuts and horizontal bars are drawn, other types are left out. */
  configureCharts({ chartConfig = [] }: PanelDefinition, row: DashboardRow): RowChart[] {
    // The configuration may be a single object or a list, and flattening accepts both. An entry
    // without a type counts as an empty name and is dropped.
    const charts = [chartConfig]
      .flat()
      .filter(({ chartType = '' }) => ['doughnut', 'horizontalBar'].includes(chartType));
    // Each entry of `datasets` gives one value here, not a series. With columns A and B holding 3
    // and 5, the chart gets one series of [3, 5].
    return charts.map((config) => {
      // The height of 120 is only a default: the options are spread after it, so a height of their
      // own wins.
      const { chartType = '', chart_info_column, datasets = [], options } = config;
      // The column name stands in only for a missing label. A label that is an empty text stays
      // empty.
      const labels = datasets.map(({ label, column = '' }) => label ?? column);
      return {
        chartType,
        labels,
        options,
        datasets: [
          { data: datasets.map(({ column = '' }) => numberIn(row, column)), backgroundColor: this.bgColorArr() },
        ],
        height: growingHeight(canvasHeightOf({ chartType, options: { height: 120, ...options } }, labels)),
        info: this.valueOf(chart_info_column),
      };
    });
  }

  /**
   * An arrow function in a field, declared below the signals that use it. That works because
   * computed signals run only when they are first read, after all the fields are set. It reads the
   * input row, so whatever calls it follows changes of that row. Without a column name it gives an
   * empty text.
   */
  protected valueOf = (column?: string): string => (column ? textIn(this.chartDataSource(), column) : '');
}
