import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { chartColour, ChartView, type ChartKind, type ChartSeries, type Drawing } from '../../../../media/index.ts';
import { Attempt } from '../../../core/attempt.ts';
import { MessageComponent } from '../../../core/message.ts';
import { memberColours } from '../../engine/colours.ts';
import type { GroupedGrid } from '../model/grouped-grid.ts';

/** A bar, point or slice of a chart, which stands for a group of rows. */
export interface ChartBar {
  /** The group's member of the first row field. */
  member: string;
  label: string;
  value: unknown;
}

/** Kinds of charts by the types that reports name; all other types are drawn as bars. */
const chartKinds: Record<string, ChartKind> = {
  bar_h: 'horizontalBar',
  line: 'line',
  pie: 'pie',
  doughnut: 'doughnut',
};

/**
 * Limits for the scale of each list of figures, so that their zeros stand at one height. Without negative figures there
 * are none.
 */
function alignZeros(lists: unknown[][]): object[] {
  const figures = lists.map((list) => list.map((value) => Number(value ?? 0)));
  const sizes = figures.map((list) => Math.max(0, ...list.map(Math.abs)) || 1);
  const shares = figures.flatMap((list, index) => list.map((figure) => figure / sizes[index]!));
  const [lowest, highest] = [Math.min(0, ...shares), Math.max(0, ...shares)];
  if (!lowest) return [];
  // A little room remains beyond the longest bar.
  return sizes.map((size) => ({
    min: lowest * size * 1.05,
    max: highest * size * 1.05,
    ticks: { includeBounds: false },
  }));
}

/** Turns all series but the first into lines, with a scale of their own on the right. */
function addLines(drawing: Drawing): Drawing {
  if (drawing.series.length < 2) return drawing;
  const line = (index: number) => {
    const colour = chartColour(index);
    return { type: 'line', yAxisID: 'y1', order: -1, backgroundColor: colour, borderColor: colour, borderWidth: 2 };
  };
  const scale = { position: 'right', beginAtZero: true, grid: { drawOnChartArea: false } } as const;
  const [bars, ...lines] = drawing.series.map(({ data }) => data);
  const [barLimits, lineLimits] = alignZeros([bars!, lines.flat()]);
  return {
    ...drawing,
    series: drawing.series.map((one, index) => (index ? ({ ...one, ...line(index) } as ChartSeries) : one)),
    // Lines are drawn over the bars, but their names follow those of the bars in the legend.
    options: {
      scales: { y: { ...barLimits }, y1: { ...scale, ...lineLimits } },
      plugins: { legend: { reverse: true } },
    },
  };
}

/** Draws the visible groups of a report as a chart; for an open group those in it. */
@Component({
  selector: 'qv-pivot-chart',
  imports: [MessageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
      height: max(300px, 20rem);
    }
    .qv-pivot-chart {
      height: 100%;
    }
  `,
  template: `
    <qv-message [failure]="drawing.failure()" (retry)="retries.set(retries() + 1)" />
    <div #container class="qv-pivot-chart" [hidden]="drawing.failure()"></div>
  `,
})
export class PivotChartComponent {
  readonly groups = input.required<GroupedGrid>();
  readonly type = input('bar');
  readonly label = input('');
  /** True when a press on a bar does something. */
  readonly isLinked = input(false);
  readonly barClick = output<ChartBar>();

  protected readonly drawing = new Attempt();
  protected readonly retries = signal(0);
  private readonly container = viewChild.required<ElementRef<HTMLElement>>('container');
  private view: ChartView | undefined;

  constructor() {
    inject(DestroyRef).onDestroy(() => this.view?.dispose());
    effect(() => {
      this.retries();
      void this.draw(this.drawingOf(this.groups(), this.type()));
    });
  }

  private drawingOf(groups: GroupedGrid, type: string): Drawing {
    const { rowField, seriesField, labels, members, series, total } = groups.chartData();
    const kind = chartKinds[type] ?? 'bar';
    const isRound = kind === 'pie' || kind === 'doughnut';
    const drawing: Drawing = {
      kind,
      title: this.label(),
      labels,
      // A missing figure leaves a gap.
      series: (isRound ? [total] : series).map(({ name, values }) => ({
        label: name,
        data: values.map((value) => (Number.isNaN(value) ? null : value)),
      })),
      stacked: type === 'bar_stack',
    };
    if (this.isLinked())
      drawing.onSelect = ({ index, label, value }) => this.barClick.emit({ member: members[index]!, label, value });
    // A member has the same colour in all tiles.
    if (isRound) drawing.series = [{ ...drawing.series[0]!, backgroundColor: memberColours(rowField, labels) }];
    else if (seriesField) {
      const colours = memberColours(
        seriesField,
        series.map(({ name }) => name),
      );
      drawing.series = drawing.series.map((one, index) => ({
        ...one,
        backgroundColor: colours[index],
        borderColor: colours[index],
      }));
    }
    return type === 'bar_line' ? addLines(drawing) : drawing;
  }

  private async draw(drawing: Drawing): Promise<void> {
    const view = (this.view ??= new ChartView(this.container().nativeElement));
    await this.drawing.load(
      () => view.draw(drawing),
      () => {},
    );
  }
}
