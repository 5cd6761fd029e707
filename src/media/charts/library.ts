import {
  ArcElement,
  BarController,
  BarElement,
  BubbleController,
  CategoryScale,
  Chart,
  DoughnutController,
  Filler,
  Legend,
  LinearScale,
  LineController,
  LineElement,
  PieController,
  PointElement,
  PolarAreaController,
  RadarController,
  RadialLinearScale,
  ScatterController,
  Tooltip,
  type ActiveElement,
  type ChartConfiguration,
  type ChartOptions,
  type LegendItem,
  type Plugin,
  type Scale,
  type Tick,
} from 'chart.js';
import { color, merge } from 'chart.js/helpers';
import { figureLanguage, perTask } from '../../base/index.ts';
import { chartColour, type ChartKind, type ChartMark, type Drawing } from './index.ts';
import { ChartPlatform, createPartPlugin } from './platform.ts';
import { writeCentreText, writeValues } from './texts.ts';

Chart.register(
  ...[BarController, BubbleController, DoughnutController, LineController, PieController],
  ...[PolarAreaController, RadarController, ScatterController],
  ...[ArcElement, BarElement, LineElement, PointElement],
  ...[CategoryScale, LinearScale, RadialLinearScale, Filler, Legend, Tooltip],
);

const { getPixelForDecimal } = CategoryScale.prototype;
/** The library puts all bars beyond this place, in pixels, on each other. A chart of a thousand bars is higher. */
const maxPlace = 32_767;
CategoryScale.prototype.getPixelForDecimal = function (this: Scale, decimal: number): number {
  const place = getPixelForDecimal.call(this, decimal);
  return place < maxPlace ? place : this.top + (this.options.reverse ? 1 - decimal : decimal) * this.height;
};

/** Loads the parts of the library that only some charts need. */
export async function loadParts({ kind, zoom }: Drawing): Promise<void> {
  if (kind === 'matrix') {
    const { MatrixController, MatrixElement } = await import('chartjs-chart-matrix');
    Chart.register(MatrixController, MatrixElement);
  }
  if (zoom) Chart.register((await import('chartjs-plugin-zoom')).default);
}

const isRound = ({ kind }: Drawing) => ['pie', 'doughnut', 'polarArea'].includes(kind);
const shade = (colour: string, alpha: number) => color(colour).alpha(alpha).rgbString();

const cellsOf = ({ series }: Drawing) => series.flatMap(({ data }) => data) as { x: string; y: string; v: number }[];

/**
 * Returns the look of a heat map: cells without gaps, whose colour is stronger for higher values. Its points are `{ x,
 * y, v }`, with the names of their column and row.
 */
function heatMapStyle(drawing: Drawing): Record<string, unknown> {
  const cells = cellsOf(drawing);
  const values = cells.map(({ v }) => v);
  const [least, most] = [Math.min(...values), Math.max(...values)];
  const colour = chartColour(0);
  const size = (side: 'width' | 'height', count: number) => (context: { chart: Chart }) =>
    (context.chart.chartArea?.[side] ?? 0) / count - 1;
  return {
    backgroundColor: ({ raw }: { raw?: { v: number } }) =>
      shade(colour, 0.1 + (0.9 * ((raw?.v ?? least) - least)) / (most - least || 1)),
    width: size('width', new Set(cells.map(({ x }) => x)).size),
    height: size('height', new Set(cells.map(({ y }) => y)).size),
  };
}

/** With more slices, no white lines separate them: the lines would hide most of the slices. */
const maxSeparatedSlices = 100;

/** Whether a figure has no slice: nobody can see a part of a whole that is below zero. */
const lacksSlice = ({ kind }: Drawing, value: unknown): boolean =>
  (kind === 'pie' || kind === 'doughnut') && Number(value) < 0;

/** The colours of a series. Each slice has its own, bars and lines that of their series. */
function coloursOf(drawing: Drawing, seriesIndex: number, count: number): Record<string, unknown> {
  if (isRound(drawing)) {
    const colours = Array.from({ length: count }, (_, index) => chartColour(index));
    const opacity = drawing.opacity ?? (drawing.kind === 'polarArea' ? 0.7 : 1);
    const backgroundColor = colours.map((colour) => shade(colour, opacity));
    return { backgroundColor, borderColor: '#fff', borderWidth: count > maxSeparatedSlices ? 0 : 1 };
  }
  if (drawing.kind === 'matrix') return heatMapStyle(drawing);
  const colour = chartColour(seriesIndex);
  const isFilled = drawing.kind === 'bar' || drawing.kind === 'horizontalBar';
  const paleOpacity = drawing.kind === 'line' ? 0.15 : 0.4;
  return {
    backgroundColor: shade(colour, isFilled ? (drawing.opacity ?? 1) : paleOpacity),
    borderColor: colour,
    // Bubbles keep the pale colour, so that a large one lets those behind it show through.
    ...(drawing.kind !== 'bubble' && { pointBackgroundColor: colour }),
    borderWidth: isFilled ? 0 : 2,
  };
}

/** Returns the text of a value. For a point it is its coordinates and its figure: "3, 4, 12". */
function textOf(value: unknown, format: Drawing['format']): string {
  if (value === null || value === undefined) return '';
  if (typeof value === 'object') {
    const { x, y, v, r } = value as Record<string, unknown>;
    // Columns and rows of a heat map have names, which stay as they are: "2027", "03".
    const write = (part: unknown) => (typeof part === 'number' ? textOf(part, format) : part);
    return [x, y, v ?? r]
      .filter((part) => part !== undefined)
      .map(write)
      .join(', ');
  }
  const number = Number(value);
  if (Number.isNaN(number)) return String(value);
  return format ? format(number) : number.toLocaleString(figureLanguage);
}

function markAt({ series, labels = [] }: Drawing, seriesIndex: number, index: number): ChartMark {
  const { label: name = '', data = [] } = series[seriesIndex] ?? {};
  return { series: seriesIndex, index, name, label: labels[index] ?? '', value: data[index] };
}

const describeMark = ({ name, label, value }: ChartMark, { series, format }: Drawing): string =>
  [series.length > 1 ? name : '', label, textOf(value, format)].filter(Boolean).join(' ');

/** Number of values that screen readers read aloud. A longer list would not help their users. */
const maxDescribedMarks = 40;
function describeChart(drawing: Drawing): string {
  const marks = drawing.series.flatMap(({ data }, seriesIndex) =>
    data.slice(0, maxDescribedMarks).map((_, index) => describeMark(markAt(drawing, seriesIndex, index), drawing)),
  );
  const count = drawing.series.reduce((sum, { data }) => sum + data.length, 0);
  const rest = count > maxDescribedMarks ? `, and ${count - maxDescribedMarks} more` : '';
  return `${drawing.title}: ${count ? marks.slice(0, maxDescribedMarks).join(', ') + rest : 'no data'}`;
}

/** Number of figures without a slice that are named below a pie. */
const maxNamedFigures = 5;
/** Names the figures of a pie that have no slice, the largest first. Empty if all have one. */
function describeMissingSlices(drawing: Drawing): string {
  const marks = drawing.series
    .flatMap(({ data }, seriesIndex) => data.map((_, index) => markAt(drawing, seriesIndex, index)))
    .filter(({ value }) => lacksSlice(drawing, value))
    .sort((one, other) => Number(one.value) - Number(other.value));
  if (!marks.length) return '';
  const names = marks.slice(0, maxNamedFigures).map((mark) => describeMark(mark, drawing));
  const rest = marks.length > maxNamedFigures ? `, and ${marks.length - maxNamedFigures} more` : '';
  return `Below zero, so without a slice: ${names.join(', ')}${rest}`;
}

/** Plugin that writes the values beside their marks, and the text in the middle of a doughnut. */
const textPlugin = (drawing: Drawing): Plugin => ({
  id: 'texts',
  afterDatasetsDraw(chart) {
    if (drawing.centreText) writeCentreText(chart, drawing.centreText);
    const textAt = (seriesIndex: number, index: number) => {
      const value = drawing.series[seriesIndex]?.data[index];
      return lacksSlice(drawing, value) ? '' : textOf(value, drawing.format);
    };
    if (drawing.values) writeValues(chart, textAt);
  },
});

/** Lets the user select marks with the finger, or with the arrow keys and Enter. */
function makeSelectable(chart: Chart, drawing: Drawing): void {
  const { canvas } = chart;
  const { onSelect, series } = drawing;
  if (!onSelect) return;
  const marks = series.flatMap(({ data }, datasetIndex) => data.map((_, index) => ({ datasetIndex, index })));
  // A button inside a canvas is invisible, but takes the focus and is read by screen readers.
  const button = document.createElement('button');
  button.type = 'button';
  button.textContent = drawing.title || 'Chart';
  button.ariaLive = 'polite';
  let current = 0;
  const highlight = (active: ActiveElement[]) => {
    // The button also loses the focus when the chart is removed.
    if (!chart.canvas) return;
    chart.setActiveElements(active);
    chart.tooltip?.setActiveElements(active, active[0]?.element.tooltipPosition(true) as { x: number; y: number });
    chart.update('none');
  };
  const selectMark = (position: number) => {
    const mark = marks[(current = (position + marks.length) % marks.length)];
    if (!mark) return;
    button.textContent = describeMark(markAt(drawing, mark.datasetIndex, mark.index), drawing);
    const element = chart.getDatasetMeta(mark.datasetIndex).data[mark.index];
    if (element) highlight([{ ...mark, element }]);
  };
  button.addEventListener('focus', () => selectMark(current));
  button.addEventListener('blur', () => highlight([]));
  button.addEventListener('keydown', (event) => {
    const step = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }[event.key];
    if (!step) return;
    event.preventDefault();
    selectMark(current + step);
  });
  button.addEventListener('click', () => {
    const mark = marks[current];
    if (mark) onSelect(markAt(drawing, mark.datasetIndex, mark.index));
  });
  canvas.append(button);
}

/** A chart with more marks is not animated, because that would be too slow. */
const maxAnimatedMarks = 200;
/** Only the largest slices are in the legend, because a longer one would take the chart's room. */
const maxLegendEntries = 10;

/** Shortens a name to about the length that fits into this many pixels. */
function shorten(name: string, room: number): string {
  const maxLength = Math.max(8, Math.floor(room / (Number(Chart.defaults.font.size) * 0.55)));
  return name.length > maxLength ? `${name.slice(0, maxLength - 1)}…` : name;
}

/** Up to this number, each name has a line of the legend to itself. More names stand two in a line. */
const maxFullLines = 4;

/** Returns a function that makes the legend entries of the largest slices, in the order of the slices. */
const createSliceLegend =
  (ink: string) =>
  (chart: Chart): LegendItem[] => {
    const { labels = [], datasets } = chart.data;
    const values = (datasets[0]?.data ?? []) as number[];
    const slices = values.flatMap((value, index) => (Number.isNaN(value) ? [] : index));
    const largest = slices.sort((one, other) => values[other]! - values[one]!);
    const { controller } = chart.getDatasetMeta(0);
    const room = chart.width / (values.length > maxFullLines ? 2 : 1) - 40;
    return largest
      .slice(0, maxLegendEntries)
      .sort((one, other) => one - other)
      .map((index) => ({
        text: shorten(String(labels[index] ?? ''), room),
        fillStyle: controller.getStyle(index, false).backgroundColor as string,
        lineWidth: 0,
        fontColor: ink,
        hidden: !chart.getDataVisibility(index),
        index,
      }));
  };

function optionsOf(drawing: Drawing, ink: string, line: string): ChartOptions {
  const { kind, series, stacked, values, zoom, format, onSelect } = drawing;
  const count = series.reduce((sum, { data }) => sum + data.length, 0);
  const isStill = count > maxAnimatedMarks || matchMedia('(prefers-reduced-motion: reduce)').matches;
  const isHorizontal = kind === 'horizontalBar';
  const tickOf = (value: string | number, _: number, ticks: Tick[]) => {
    if (format || ticks.every((tick) => Math.abs(tick.value) < 1e6)) return textOf(value, format);
    // Large numbers in full length would take the chart's room. All figures of an axis have one form.
    return Number(value).toLocaleString(figureLanguage, { notation: 'compact', maximumSignificantDigits: 4 });
  };
  const ticks = { color: ink, callback: tickOf };
  /** Room for the value beside the longest bar. */
  const roomForValues = isHorizontal ? { right: 48 } : { top: 20 };
  const valueAxis = { stacked, beginAtZero: true, grid: { color: line }, ticks };
  // Names beside horizontal bars get a third of the width. Names under others get their own place, or slanting a third
  // of the height. The tool tip has them whole.
  const nameOf = function (this: Scale, value: string | number) {
    const { width, height } = this.chart;
    const room = isHorizontal ? width / 3 : Math.max(height / 3, width / (this.max - this.min + 2));
    return shorten(this.getLabelForValue(Number(value)), room);
  };
  // Names are left out only where there is no room for a line each. Long names slant.
  const autoSkip = ({ scale }: { scale: Scale }) => {
    const { width, height } = scale.chart;
    const room = (isHorizontal ? height : 0.8 * width) / (scale.max - scale.min + 1);
    return room < 1.3 * Number(Chart.defaults.font.size);
  };
  const nameAxis = { stacked, grid: { display: false }, ticks: { color: ink, callback: nameOf, autoSkip } };
  const radialScales = { r: { ...valueAxis, ticks: { ...ticks, maxTicksLimit: 5 }, pointLabels: { color: ink } } };
  const [horizontalScales, verticalScales] = [
    { x: valueAxis, y: nameAxis },
    { x: nameAxis, y: valueAxis },
  ];
  // Series may have a scale of their own, whose figures have the same form.
  const ownIds = series.map((one) => ('yAxisID' in one && one.yAxisID) || 'y').filter((id) => id !== 'y');
  const ownScales = Object.fromEntries(ownIds.map((id) => [id, { ticks }]));
  const cellAxis = (side: 'x' | 'y') => {
    const labels = new Set(cellsOf(drawing).map((cell) => cell[side]));
    return { ...nameAxis, type: 'category', offset: true, labels: [...labels] };
  };
  const scales: Partial<Record<ChartKind, () => object>> = {
    pie: () => ({}),
    doughnut: () => ({}),
    polarArea: () => radialScales,
    radar: () => radialScales,
    horizontalBar: () => horizontalScales,
    scatter: () => ({ x: valueAxis, y: { ...valueAxis } }),
    bubble: () => ({ x: valueAxis, y: { ...valueAxis } }),
    matrix: () => ({ x: cellAxis('x'), y: cellAxis('y') }),
  };
  return {
    color: ink,
    indexAxis: isHorizontal ? 'y' : 'x',
    maintainAspectRatio: false,
    animation: isStill ? false : { duration: 250 },
    layout: { padding: values && !isRound(drawing) ? roomForValues : 0 },
    scales: { ...(scales[kind]?.() ?? verticalScales), ...ownScales },
    onHover: (event, active) => {
      const target = event.native?.target as HTMLElement | null;
      if (onSelect && target) target.style.cursor = active.length ? 'pointer' : '';
    },
    onClick: (_, active) => active[0] && onSelect?.(markAt(drawing, active[0].datasetIndex, active[0].index)),
    plugins: {
      legend: {
        display: isRound(drawing) || series.length > 1,
        position: 'bottom',
        labels: { color: ink, boxWidth: 12, ...(isRound(drawing) && { generateLabels: createSliceLegend(ink) }) },
      },
      tooltip: {
        callbacks: {
          label: ({ datasetIndex, dataIndex }) => ` ${describeMark(markAt(drawing, datasetIndex, dataIndex), drawing)}`,
        },
      },
      ...(zoom && {
        zoom: {
          pan: { enabled: true, mode: isHorizontal ? 'y' : 'x' },
          zoom: {
            pinch: { enabled: true },
            wheel: { enabled: true, modifierKey: 'ctrl' },
            mode: isHorizontal ? 'y' : 'x',
          },
        },
      }),
    },
  } as ChartOptions;
}

/** Colours and font that the style sheets give to an element. */
const readLook = perTask((element: HTMLElement) => {
  const style = getComputedStyle(element);
  const tokenOf = (name: string, otherwise: string) => style.getPropertyValue(name).trim() || otherwise;
  const font = { family: style.fontFamily, size: parseFloat(style.fontSize) || 13 };
  return { ink: tokenOf('--ink-soft', '#52606d'), line: tokenOf('--line', '#dde2e8'), font };
});

/** Puts a line of text below a chart, which gives it room. */
function withNote(chart: HTMLElement, text: string): HTMLElement {
  const [column, note] = [document.createElement('div'), document.createElement('p')];
  column.style.cssText = 'display: flex; flex-direction: column; height: 100%';
  Object.assign(chart.style, { flex: '1 1 auto', minHeight: '0' });
  note.style.cssText = 'flex: none; margin: 4px 0 0; font-size: var(--text-s, 13px); text-align: center';
  note.textContent = text;
  column.append(chart, note);
  return column;
}

export function createChart(container: HTMLElement, drawing: Drawing): Chart {
  const canvas = document.createElement('canvas');
  canvas.ariaLabel = describeChart(drawing);
  canvas.role = drawing.onSelect ? 'group' : 'img';
  // The library takes the chart's size from the element around the canvas, which must be positioned.
  const box = document.createElement('div');
  box.style.cssText = 'position: relative; width: 100%; height: 100%; font-size: var(--text-s, 13px)';
  box.append(canvas);
  const missingSlices = describeMissingSlices(drawing);
  container.replaceChildren(missingSlices ? withNote(box, missingSlices) : box);

  const { ink, line, font } = readLook(box);
  Object.assign(Chart.defaults.font, font);

  const chart = new Chart(canvas, {
    type: drawing.kind === 'horizontalBar' ? 'bar' : drawing.kind,
    data: {
      labels: drawing.labels,
      datasets: drawing.series.map((series, index) => ({
        ...coloursOf(drawing, index, series.data.length),
        ...series,
        // The place of such a figure stays, since a press finds its row by the index.
        data: series.data.map((value) => (lacksSlice(drawing, value) ? NaN : value)),
      })),
    },
    options: merge(optionsOf(drawing, ink, line), drawing.options ?? {}),
    plugins: [
      createPartPlugin(),
      ...(drawing.values || drawing.centreText ? [textPlugin(drawing)] : []),
      ...(drawing.plugins ?? []),
    ],
    platform: ChartPlatform,
  } as ChartConfiguration);
  makeSelectable(chart, drawing);
  return chart;
}
