/*
 * Turns the rows of a tile into figures and draws them as a doughnut with a legend or as
 * horizontal bars. The path is a chain of computed signals: rows, then labels and values, then
 * colours and datasets, which the canvas directive draws. A failed drawing comes back from the
 * directive as a text and replaces the chart by a message until the user retries or new data
 * arrive.
 */
import { ChangeDetectionStrategy, Component, computed, input, linkedSignal } from '@angular/core';
import type { SourceAnswer, TileDefinition } from '../../../../contract/index.ts';
import { MessageComponent } from '../../../core/message.ts';
import { textScale } from '../../../core/text-size.ts';
import { memberColours } from '../../engine/colours.ts';
import { rowsOf, valueIn } from '../../engine/rows.ts';
import { ChartCanvasDirective } from './chart-canvas.ts';
import { processData } from './figures.ts';
import { ChartLegendComponent } from './legend.ts';

/** Height for each bar in pixels. A long list makes the chart higher, so that it can be read. */
const barHeight = 34;

/** A doughnut with a legend, or horizontal bars with their figures. */
@Component({
  selector: 'chart-component',
  imports: [ChartCanvasDirective, ChartLegendComponent, MessageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    .qv-chart {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      gap: var(--space-3);
    }
    .qv-chart-place {
      flex: 1 1 200px;
      min-width: 0;
    }
    .qv-chart-legend {
      flex: 1 1 140px;
    }
  `,
  template: `
    @if (isNullData() || failure()) {
      <qv-message [failure]="failure()" empty="No Data" (retry)="failure.set('')" />
    } @else {
      <div class="qv-chart">
        <div
          class="qv-chart-place"
          qvChartCanvas
          [chartType]="isBars() ? 'horizontalBar' : 'doughnut'"
          [chartTitle]="reportData().title ?? ''"
          [data]="isBars() ? figures().values : []"
          [datasets]="slices()"
          [labels]="figures().labels"
          [displayTextValue]="isBars()"
          [centreText]="isBars() ? '' : figures().displayText"
          [style.height.px]="chartContHeight()"
          (chartFailed)="failure.set($event)"
        ></div>
        @if (!isBars()) {
          <qv-chart-legend
            class="qv-chart-legend"
            [labels]="figures().labels"
            [colours]="colours()"
            [values]="figures().values"
          />
        }
      </div>
    }
  `,
})
export class ChartComponent {
  readonly reportData = input.required<Partial<TileDefinition> & { data: SourceAnswer }>();
  /** "H_BAR" for bars. */
  readonly type = input<string>('');
  /** Name of the list that is drawn, when the data hold several. */
  readonly dataArrayInput = input('');

  /**
   * Returns to empty whenever reportData changes, so an old failure can't hide a new chart. Retry
   * empties it as well, and the template then creates the canvas afresh, which draws again.
   */
  protected readonly failure = linkedSignal({ source: this.reportData, computation: () => '' });
  protected readonly isBars = computed(() => this.type() === 'H_BAR');
  /**
   * With dataArrayInput set, the rows are taken from the list of that name inside the data;
   * otherwise from the answer as a whole.
   */
  private readonly result = computed(() => {
    const { data } = this.reportData();
    const list = this.dataArrayInput() ? valueIn(data.data as Record<string, unknown>, this.dataArrayInput()) : data;
    return rowsOf(list);
  });
  protected readonly figures = computed(() => processData(this.result(), this.reportData().column_group ?? []));
  /**
   * The legend gets this same list, so that a label and its slice match in colour.
   */
  protected readonly colours = computed(() => memberColours(this.figures().column, this.figures().labels));
  /**
   * A doughnut is handed over as a finished dataset, because its colours are chosen here. Bars
   * pass an empty list, which makes the directive build the dataset from the plain values.
   */
  protected readonly slices = computed(() =>
    this.isBars() ? [] : [{ data: this.figures().values, backgroundColor: this.colours() }],
  );
  /**
   * True for an empty list, since every holds when there is nothing to test, and for zeros alone.
   * The values 0 and 0 show "No Data", while 0 and 3 are drawn.
   */
  protected readonly isNullData = computed(() => this.figures().values.every((value) => !value));
  /**
   * Five bars at a text scale of 1 give 5 * 34 + 40 = 210 pixels. The scale makes bars grow with
   * the text, while a doughnut stays at 220.
   */
  readonly chartContHeight = computed(() =>
    this.isBars() ? (this.figures().values.length * barHeight + 40) * textScale() : 220,
  );
}
