/*
 * Draws one chart from its inputs and draws it again when they change. The computed series join
 * the given values with colours, and an effect hands them to a ChartView together with translated
 * options and drawing hooks. The component passes itself to the service as the element of those
 * hooks, so they read its current options and series whenever they run. The view is made at the
 * first drawing, reused for later ones, and disposed of with the component.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  input,
  output,
  viewChild,
} from '@angular/core';
import type { ScriptableContext } from 'chart.js';
import type { DashboardRow, PanelChartOptions, PanelSeries } from '../../../../contract/index.ts';
import { ChartView, type ChartKind, type ChartMark, type ChartSeries } from '../../../../media/index.ts';
import { Attempt } from '../../../core/attempt.ts';
import { MessageComponent } from '../../../core/message.ts';
import type { Colour } from '../../tiles/chart/colour-sets.ts';
import { translateOptions } from './chart-options.ts';
import { QVCustomChartService, type ChartElement } from './custom-chart-service.ts';

/**
 * Types in which each value has a colour of its own, instead of each series.
 */
const isRound = (type: string) => ['pie', 'doughnut', 'polarArea'].includes(type);

/** A chart that the suite's metadata describe, as high as its element. */
@Component({
  selector: 'qv-custom-chart',
  imports: [MessageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host,
    .qv-chart-drawing {
      display: block;
      height: 100%;
    }
    /* A drawing moves nothing else on the board, so the browser need not lay out the board again. */
    .qv-chart-drawing {
      contain: strict;
    }
  `,
  template: `
    @if (drawing.failure()) {
      <qv-message [failure]="drawing.failure()" (retry)="draw()" />
    }
    <div #container class="qv-chart-drawing" [hidden]="drawing.failure()"></div>
  `,
})
export class QVCustomChartComponent implements ChartElement {
  readonly chartType = input.required<string>();
  /** Values of a single series; `datasets` has several. */
  readonly data = input<number[]>([]);
  /**
   * Wins over `data` as soon as it has one entry.
   */
  readonly datasets = input<PanelSeries[]>([]);
  readonly labels = input<string[]>([]);
  /**
   * A parent may bind undefined. It becomes an empty object here, so no reader has to check for
   * it.
   */
  readonly options = input<PanelChartOptions, PanelChartOptions | undefined>({}, { transform: (value) => value ?? {} });
  /** Colours of the slices, or of the series. */
  readonly colors = input<readonly Colour[]>([]);
  /** The row that the chart belongs to. Screen readers read out its title. */
  readonly parentData = input<DashboardRow>({});
  readonly chartTitle = input('');
  /** True when a press on a bar, point or slice does something. */
  readonly isSelectable = input(false);
  readonly onSelect = output<ChartMark>();

  protected readonly drawing = new Attempt();
  private readonly service = inject(QVCustomChartService);
  private readonly container = viewChild.required<ElementRef<HTMLElement>>('container');
  /**
   * Missing until the first drawing, so the clean-up must allow for a component that never drew.
   */
  private view: ChartView | undefined;

  readonly series = computed((): ChartSeries[] => {
    const type = this.chartType();
    const datasets = this.datasets().length ? this.datasets() : [{ data: this.data() }];
    return datasets.map(({ gradient, ...series }, index) => {
      const data = series.data ?? [];
      // The order matters: a series' own settings replace the generated colours, and `data` comes
      // last so that a series without values gets an empty list.
      const set = { ...this.coloursOf(type, index, data.length), ...series, data };
      // A gradient replaces any background colour, even one that the series sets itself. Its name
      // is taken out above and does not reach the chart library.
      const colour = gradient && this.gradientOf(gradient);
      return (colour ? { ...set, backgroundColor: colour } : set) as ChartSeries;
    });
  });

  constructor() {
    inject(DestroyRef).onDestroy(() => this.view?.dispose());
    // The effect tracks the signals that are read before the first await in `draw`. An input read
    // after it would no longer cause a new drawing.
    effect(() => void this.draw());
  }

  private coloursOf(type: string, index: number, count: number) {
    const colours = this.colors();
    if (!colours.length) return this.service.getColors(type, index, count);
    if (isRound(type)) return this.service.formatPieColors(colours, 1, 1);
    // Colours start again when there are more series than colours: with three, the series at index
    // 3 takes the first.
    const colour = colours[index % colours.length]!;
    return type === 'line' || type === 'radar'
      ? this.service.formatLineColor(colour, 0.2)
      : this.service.formatBarColor(colour, 1);
  }

  private gradientOf(name: string) {
    // A function, because the canvas context is known only when the chart library asks for the
    // colour.
    return ({ chart }: ScriptableContext<'bar'>) => this.service.getGradient(chart.ctx, name);
  }

  /**
   * Also runs when the user presses retry. All inputs are read first, so one drawing uses a
   * consistent set of them. Without `isSelectable` the view gets no handler for presses.
   */
  protected async draw(): Promise<void> {
    const [type, options] = [this.chartType(), this.options()];
    const drawing = {
      kind: type as ChartKind,
      title: this.chartTitle() || String(this.parentData().title ?? ''),
      labels: this.labels(),
      series: this.series(),
      options: translateOptions(options, type),
      plugins: this.service.getPlugins(type, options, this),
      onSelect: this.isSelectable() ? (mark: ChartMark) => this.onSelect.emit(mark) : undefined,
    };
    const view = (this.view ??= new ChartView(this.container().nativeElement));
    // The second callback has nothing to do, since the view itself keeps the chart.
    await this.drawing.load(
      () => view.draw(drawing),
      () => {},
    );
  }
}
