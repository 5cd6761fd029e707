import type { DashboardRow, PanelChart, PanelSeries } from '../../../../contract/index.ts';
import { chartColour } from '../../../../media/index.ts';
import { memberColours } from '../../engine/colours.ts';
import { readFigure, textIn, valueIn } from '../../engine/rows.ts';
import type { Colour } from '../../tiles/chart/colour-sets.ts';
import { getIntValue } from '../model/composite-utils.ts';

/** A chart with its values. */
export interface ChartData {
  chartType: string;
  labels: string[];
  datasets: PanelSeries[];
  /** The row behind each label; none for a chart whose values stand in the metadata. */
  rows: DashboardRow[];
}

const isFigure = (row: DashboardRow, column: string): boolean => !Number.isNaN(readFigure(valueIn(row, column)));

/** Types of charts that read columns with fixed names. They draw whole numbers, all others also decimals. */
const panelCharts: Record<string, { chartType: string; label: string; value: string }> = {
  POLAR_AREA: { chartType: 'polarArea', label: 'LABEL', value: 'DATA' },
  CUSTOM_DOUGHNUT_CHART: { chartType: 'doughnut', label: 'DESCR', value: 'CNT' },
  SERIES_CHART_PANEL: { chartType: 'doughnut', label: 'DESCR', value: 'CNT' },
};

/** Labels and values of the rows that have a value. */
function readSeries(rows: DashboardRow[], label: string, value: string) {
  const rowsWithValue = rows.filter((row) => isFigure(row, value));
  return {
    rows: rowsWithValue,
    labels: rowsWithValue.map((row) => textIn(row, label)),
    values: rowsWithValue.map((row) => getIntValue(valueIn(row, value))),
  };
}

/** Fills the series that name a column from the rows; all others keep their own values. */
export function processDataSets({ datasets = [], labels, label_column = '' }: PanelChart, allRows: DashboardRow[]) {
  const columns = datasets.flatMap(({ column }) => column ?? []);
  if (!columns.length) return { datasets, labels: labels ?? [], rows: [] };
  const rows = allRows.filter((row) => columns.some((column) => isFigure(row, column)));
  const valueOf = (row: DashboardRow, column: string) =>
    isFigure(row, column) ? readFigure(valueIn(row, column)) : null;
  return {
    datasets: datasets.map((series) =>
      series.column ? { ...series, data: rows.map((row) => valueOf(row, series.column!)) } : series,
    ),
    labels: labels ?? rows.map((row) => textIn(row, label_column)),
    rows,
  };
}

/** The chart that metadata describe over some rows. */
export function buildChart(config: PanelChart, rows: DashboardRow[]): ChartData {
  const { chartType = 'bar', polar_area_json } = config;
  const kind = Object.hasOwn(panelCharts, chartType) ? panelCharts[chartType] : undefined;
  if (!kind) {
    const data = processDataSets(config, rows);
    // With less than three corners there is no area to be seen.
    return { chartType: chartType === 'radar' && data.labels.length < 3 ? 'bar' : chartType, ...data };
  }
  const { values, ...rest } = readSeries(rows, kind.label, kind.value);
  // The first series gets the values of the rows, and keeps its other settings.
  const [first, ...others] = polar_area_json?.datasets ?? [];
  return { chartType: kind.chartType, datasets: [{ ...first, data: values }, ...others], ...rest };
}

const isRound = ({ chartType }: ChartData) => ['pie', 'doughnut', 'polarArea'].includes(chartType);

/** Labels of a chart's colours. Only charts of slices have a value for each. */
export interface ChartLegend {
  labels: string[];
  colours: string[];
  values: number[];
}

/** The legend of a chart. Without `colors`, each slice has the colour that its label has as a member of `column`. */
export function legendOf(chart: ChartData, column: string, colors: readonly Colour[] = []): ChartLegend {
  const { datasets, labels } = chart;
  const names = isRound(chart) ? labels : datasets.map(({ label = '' }) => label);
  const configuredColours = colors.map((colour) => (typeof colour === 'string' ? colour : `rgb(${colour.join()})`));
  const defaultColours = () =>
    isRound(chart) ? memberColours(column, names) : names.map((_, index) => chartColour(index));
  return {
    labels: names,
    colours: configuredColours.length
      ? names.map((_, index) => configuredColours[index % configuredColours.length]!)
      : defaultColours(),
    values: isRound(chart) ? ((datasets[0]?.data ?? []) as number[]) : [],
  };
}
