import type { Chart, ChartDataset, ChartOptions, Plugin } from 'chart.js';
import { perTask } from '../../base/index.ts';
import type { ChartPlatform } from './platform.ts';

export { writeCentreText, writeValues } from './texts.ts';

export type ChartKind =
  'bar' | 'horizontalBar' | 'line' | 'pie' | 'doughnut' | 'polarArea' | 'radar' | 'scatter' | 'bubble' | 'matrix';

/**
 * A series of values, with options of the chart library's data sets. Its colours are the theme's unless it has some.
 */
export type ChartSeries = Partial<ChartDataset> & { label?: string; data: unknown[] };

/** A mark of the chart: a bar, a slice, a point. */
export interface ChartMark {
  /** Index of the series, and of the mark in it. */
  series: number;
  index: number;
  name: string;
  label: string;
  value: unknown;
}

export interface Drawing {
  kind: ChartKind;
  /** Title of the chart. Screen readers hear it before the values. */
  title: string;
  labels?: string[];
  series: ChartSeries[];
  /** Stacks the values of each label on each other. */
  stacked?: boolean;
  /** Opacity of slices and bars that have the theme's colours. */
  opacity?: number;
  /** Writes each value beside its mark. */
  values?: boolean;
  /** A text in the middle of a doughnut. */
  centreText?: string;
  /** Lets the user enlarge the chart with two fingers or with the wheel and Ctrl, and move it with one finger. */
  zoom?: boolean;
  /** How a value is written. */
  format?: (value: number) => string;
  /** Makes the marks buttons, for a finger and for the keyboard. */
  onSelect?: (mark: ChartMark) => void;
  /** Further options of the chart library. They override the settings above. */
  options?: ChartOptions;
  plugins?: Plugin[];
}

let library: typeof import('./library.ts') | undefined;

let lastTurn = Promise.resolve();
/**
 * Waits until the chart before has been drawn, and then for another task. On a slow phone, all charts of a board in one
 * task would keep the page from answering a finger for seconds.
 */
function waitForTurn(): Promise<void> {
  const turn = lastTurn;
  lastTurn = turn.then(() => new Promise((done) => setTimeout(done)));
  return turn;
}

/**
 * A chart that fills an element. The library loads with the first drawing.
 *
 *   const chart = new ChartView(place);
 *   await chart.draw({ kind: 'bar', title: 'Sales', labels: ['North', 'South'], series: [{ data: [3, 4] }] });
 *   chart.dispose();
 */
export class ChartView {
  /** The library's own object, from the first drawing on. */
  chart: Chart | null = null;
  private drawing: Drawing | null = null;

  constructor(readonly container: HTMLElement) {}

  /** Draws, or draws anew. Rejects when the library cannot be loaded. */
  async draw(drawing: Drawing): Promise<void> {
    this.drawing = drawing;
    // Once the library has loaded, the first chart is drawn before the browser shows the page.
    library ??= await import('./library.ts');
    const { createChart, loadParts } = library;
    await loadParts(drawing);
    await waitForTurn();
    // Meanwhile another drawing may have begun, or the chart may have been disposed.
    if (this.drawing !== drawing) return;
    this.chart?.destroy();
    this.chart = createChart(this.container, drawing);
  }

  /** The chart on white ground, as it shows now; null before the first drawing. */
  toPng(): Promise<Blob | null> {
    // Ends the animation, so that the picture shows the whole chart.
    this.chart?.update('none');
    const canvas = this.chart?.canvas;
    if (!canvas?.width || !canvas.height) return Promise.resolve(null);
    const platform = this.chart!.platform as ChartPlatform;
    platform.showWhole(this.chart!, true);
    const copy = Object.assign(document.createElement('canvas'), { width: canvas.width, height: canvas.height });
    const context = copy.getContext('2d')!;
    context.fillStyle = '#fff';
    context.fillRect(0, 0, copy.width, copy.height);
    context.drawImage(canvas, 0, 0);
    platform.showWhole(this.chart!, false);
    return new Promise((done) => copy.toBlob(done, 'image/png'));
  }

  dispose(): void {
    this.drawing = null;
    this.chart?.destroy();
    this.chart = null;
    this.container.replaceChildren();
  }
}

/**
 * Colours that differ from their neighbours on white, also for people with red-green blindness. They follow the two
 * colours of the theme.
 */
const palette = ['#1b9e8f', '#b0427a', '#7a6fd0', '#d1a400', '#4c9bd6', '#8a5a3c', '#5f9e3a', '#66727f'];

/** The contents' own colour, and its opposite: orange beside blue or black, blue beside orange. */
const readThemeColours = perTask(() => {
  // In the red set only the page is red, and its contents are not: a red bar would look like a fault.
  const theme = getComputedStyle(document.body);
  const own = (theme.getPropertyValue('--primary') || theme.getPropertyValue('--theme')).trim() || '#1a63d6';
  const [red = 0, , blue = 0] = (own.match(/[\da-f]{2}/gi) ?? []).map((part) => parseInt(part, 16));
  return [own, blue < red ? '#1a63d6' : '#e07a1f'];
});

/** The colour of the series or slice at an index. The palette repeats after its last colour. */
export function chartColour(index: number): string {
  const place = index % (palette.length + 2);
  return readThemeColours()[place] ?? palette[place - 2]!;
}
