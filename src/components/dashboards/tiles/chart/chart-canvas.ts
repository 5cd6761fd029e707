import { DestroyRef, Directive, effect, ElementRef, inject, input, output } from '@angular/core';
import { messageOf } from '../../../../base/index.ts';
import { ChartView, type ChartKind, type ChartSeries } from '../../../../media/index.ts';
import { formatPieColors, type Colour } from './colour-sets.ts';

/**
 * Draws data, or finished datasets, into its element:
 * `<div qvChartCanvas chartType="doughnut" [data]="[3, 4]" [labels]="['North', 'South']"></div>`
 */
@Directive({ selector: '[qvChartCanvas]' })
export class ChartCanvasDirective {
  readonly chartType = input.required<string>();
  readonly chartTitle = input('');
  /** Numbers, or a list of them for each series. */
  readonly data = input<number[] | number[][]>([]);
  readonly labels = input<string[]>([]);
  readonly datasets = input<ChartSeries[]>([]);
  /** Red, green and blue for each slice or series; the theme's colours where none are given. */
  readonly colors = input<Colour[]>([]);
  /** Opacity of slices and bars. Without it each kind of chart has its own. */
  readonly opacity = input<number | undefined, unknown>(undefined, { transform: Number });
  /** Writes each value beside its bar. */
  readonly displayTextValue = input(false);
  readonly centreText = input('');
  readonly chartLoaded = output<ChartView>();
  readonly chartFailed = output<string>();

  private readonly view = new ChartView(inject<ElementRef<HTMLElement>>(ElementRef).nativeElement);

  constructor() {
    inject(DestroyRef).onDestroy(() => this.view.dispose());
    effect(() => void this.refresh());
  }

  getDatasets(): ChartSeries[] {
    const [data, datasets] = [this.data(), this.datasets()];
    if (datasets.length) return datasets;
    const lists = Array.isArray(data[0]) ? (data as number[][]) : data.length ? [data as number[]] : [];
    if (!lists.length) throw new Error(`A ${this.chartType()} chart needs data or datasets.`);
    const isList = Array.isArray(data[0]);
    const colours = this.colors().length ? formatPieColors(this.colors(), this.opacity() ?? 1, 1) : {};
    return lists.map((list, index) => ({
      label: isList ? (this.labels()[index] ?? `Label ${index}`) : '',
      data: list,
      ...colours,
    }));
  }

  async refresh(): Promise<void> {
    const drawing = {
      kind: this.chartType() as ChartKind,
      title: this.chartTitle(),
      labels: this.labels(),
      opacity: this.opacity(),
      values: this.displayTextValue(),
      centreText: this.centreText() || undefined,
      // The legend stands beside the chart, where it can be read and copied.
      options: { plugins: { legend: { display: false } } },
    };
    try {
      await this.view.draw({ ...drawing, series: this.getDatasets() });
      if (this.view.chart) this.chartLoaded.emit(this.view);
    } catch (error) {
      this.chartFailed.emit(messageOf(error));
    }
  }
}
