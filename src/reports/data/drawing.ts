import type { ReportComponent, ReportRow, ValueColumn } from '../../contract/index.ts';
import type { ChartKind, Drawing } from '../../media/index.ts';
import { formatWithSuffix, numberOf, subTitleValTotal, textOf } from './cells.ts';

/** The name of a row: the texts of its label columns. */
export const labelOf = ({ labels = [] }: ReportComponent, row: ReportRow): string =>
  labels.map((column) => textOf(row[column])).join(' ');

const numbersIn = (rows: readonly ReportRow[], { column }: ValueColumn) => rows.map((row) => numberOf(row[column]));

/** A category needs this many pixels to be told from its neighbours, at the usual size of letters. */
const minCategoryWidth = 44;
/** Number of categories that show at first if there is no room for all. */
const initialCategoryCount = 3;

type DrawRows = (component: ReportComponent, rows: readonly ReportRow[], width: number) => Omit<Drawing, 'title'>;

function serial(component: ReportComponent, rows: readonly ReportRow[], width: number): Omit<Drawing, 'title'> {
  const { kind, shape = 'bar', values = [] } = component;
  const isHorizontal = shape === 'lying';
  const isCrowded = !isHorizontal && rows.length > initialCategoryCount && rows.length * minCategoryWidth > width;
  const kinds: Record<typeof shape, ChartKind> = { bar: 'bar', lying: 'horizontalBar', line: 'line' };
  return {
    kind: kinds[shape],
    labels: rows.map((row) => labelOf(component, row)),
    series: values.map((value) => ({ label: value.title, data: numbersIn(rows, value) })),
    stacked: kind === 'stack',
    zoom: isCrowded,
    ...(isCrowded && { options: { scales: { x: { min: 0, max: initialCategoryCount - 1 } } } }),
  };
}

function pie(component: ReportComponent, rows: readonly ReportRow[]): Omit<Drawing, 'title'> {
  const { innerRadius = 0, values: [value] = [], summaryName = '' } = component;
  const amounts = value ? numbersIn(rows, value).map((number) => number ?? 0) : [];
  const total = amounts.reduce((sum, number) => sum + number, 0);
  // A negative amount has no slice, but it counts in the total.
  const data = amounts.map((amount) => Math.max(0, amount));
  const hasSlices = data.some(Boolean);
  // A full ring stands for rows without any positive amount.
  if (!hasSlices && data.length) data[data.length - 1] = 1;
  return {
    kind: innerRadius > 0 ? 'doughnut' : 'pie',
    labels: rows.map((row) => labelOf(component, row)),
    series: [{ label: value?.title, data }],
    ...(innerRadius > 0 && { centreText: `${formatWithSuffix(total)}\n${summaryName}` }),
    ...(!hasSlices && { format: () => '0' }),
  };
}

/** Radius of the largest bubble in pixels. */
const maxRadius = 26;
/** A legend with more entries is hidden, because it would take the chart's place. */
const maxLegendEntries = 10;

function bubble(component: ReportComponent, rows: readonly ReportRow[]): Omit<Drawing, 'title'> {
  const { values: [x, y, radius] = [] } = component;
  const sizes = radius ? numbersIn(rows, radius).map((size) => Math.max(0, size ?? 0)) : [];
  const maxSize = Math.max(...sizes, maxRadius);
  const axis = (value?: ValueColumn) => ({
    beginAtZero: false,
    grace: '10%',
    title: { display: true, text: value?.title ?? '' },
  });
  return {
    kind: 'bubble',
    series: rows.map((row, index) => {
      const size = sizes[index] ?? 0;
      // `v` is the value, `r` the radius in pixels.
      const point = { x: numberOf(row[x?.column ?? '']), y: numberOf(row[y?.column ?? '']), v: size };
      return { label: labelOf(component, row), data: [{ ...point, r: Math.max(3, (size / maxSize) * maxRadius) }] };
    }),
    options: {
      scales: { x: axis(x), y: axis(y) },
      plugins: { legend: { position: 'top', display: rows.length <= maxLegendEntries } },
    },
  };
}

const heatmap: DrawRows = ({ labels: [across = '', down = ''] = [], values: [value] = [] }, rows) => ({
  kind: 'matrix',
  series: [
    {
      label: value?.title,
      data: rows.map((row) => ({
        x: textOf(row[across]),
        y: textOf(row[down]),
        v: numberOf(row[value?.column ?? '']) ?? 0,
      })),
    },
  ],
});

const drawRowsByKind: Partial<Record<ReportComponent['kind'], DrawRows>> = {
  serial,
  stack: serial,
  pie,
  bubble,
  heatmap,
};

/** Height in rem that a chart with horizontal bars needs, so that they can be told apart; 0 for other charts. */
export const heightOf = ({ kind, shape, values = [] }: ReportComponent, rows: readonly ReportRow[]): number =>
  shape === 'lying' ? 4 + rows.length * (kind === 'stack' ? 1.5 : Math.max(1.5, values.length)) : 0;

/** A component's chart for a width in pixels; null for a component that is no chart. */
export function drawingOf(component: ReportComponent, rows: readonly ReportRow[], width: number): Drawing | null {
  const drawRows = drawRowsByKind[component.kind];
  return drawRows ? { title: component.title, ...drawRows(component, rows, width) } : null;
}

/** The row that a mark of the chart stands for. */
export const rowOfMark = (
  { kind }: ReportComponent,
  rows: readonly ReportRow[],
  { series, index }: { series: number; index: number },
): ReportRow | undefined => rows[kind === 'bubble' ? series : index];

/** The sum beside a component's title. */
export function summaryOf({ summary, summaryName = '' }: ReportComponent, rows: readonly ReportRow[]): string {
  return summary ? `${formatWithSuffix(subTitleValTotal(rows, summary))} ${summaryName}`.trim() : '';
}
