import type { ChartOptions } from 'chart.js';
import type { PanelChartOptions } from '../../../../contract/index.ts';

type Options = Record<string, unknown>;

const isRecord = (value: unknown): value is Options =>
  value !== null && typeof value === 'object' && !Array.isArray(value);
const optionsIn = (options: Options, name: string): Options => (isRecord(options[name]) ? options[name] : {});

/** Leaves out options that are not set, so that the chart's own values hold. */
const setOnly = (options: Options): Options =>
  Object.fromEntries(Object.entries(options).filter(([, value]) => value !== undefined));

/** Translates the text options of older versions, such as `fontColor` and `fontSize`. */
function translateText({ fontColor, fontSize, fontStyle, ...rest }: Options): Options {
  const font = setOnly({ size: fontSize, weight: fontStyle });
  return setOnly({ ...rest, color: fontColor ?? rest.color, ...(Object.keys(font).length && { font }) });
}

/** Translates an axis of older versions. Its limits stood with the labels, and its title was a "scaleLabel". */
function translateAxis({ gridLines, scaleLabel, ticks, ...rest }: Options): Options {
  const { beginAtZero, min, max, suggestedMin, suggestedMax, ...labels } = isRecord(ticks) ? ticks : {};
  const { labelString, ...title } = isRecord(scaleLabel) ? scaleLabel : {};
  return setOnly({
    ...rest,
    ...setOnly({ beginAtZero, min, max, suggestedMin, suggestedMax }),
    grid: gridLines ?? rest.grid,
    title: scaleLabel ? translateText({ ...title, text: labelString }) : rest.title,
    ticks: ticks && translateText(labels),
  });
}

function translateScales(scales: Options, scale: unknown): Options {
  const { xAxes, yAxes, ...rest } = scales;
  const [x, y] = [xAxes, yAxes].map((axes) => (Array.isArray(axes) ? (axes[0] as unknown) : undefined));
  const all = Object.entries({ ...rest, ...setOnly({ x, y, r: scale }) });
  return Object.fromEntries(all.flatMap(([name, axis]) => (isRecord(axis) ? [[name, translateAxis(axis)]] : [])));
}

/**
 * Translates an angle of older versions, which was in radians. A larger number is in degrees already. `start` is the
 * angle at which older versions began to count: 90, at the right, for a rotation.
 */
function degrees(angle: unknown, start = 0): number | undefined {
  if (typeof angle !== 'number') return undefined;
  return Math.abs(angle) > 2 * Math.PI ? angle : (angle * 180) / Math.PI + start;
}

/** Keeps labels of several lines upright below their bars, and leaves none out. */
const uprightLabels = { x: { ticks: { maxRotation: 0, autoSkip: false } } };

/** Options of a chart's metadata in the words of the chart library that draws it. */
export function translateOptions(options: PanelChartOptions, chartType = ''): ChartOptions {
  const { chartCenterText: _, displayTopBar, displayMultiLineLbl, height: __, ...others } = options;
  const { legend, tooltips, title, scales, scale, cutoutPercentage, rotation, circumference, ...rest } = others;
  const plugins = optionsIn(rest, 'plugins');
  const isRadial = chartType === 'radar' || chartType === 'polarArea';
  const legendOptions = { ...optionsIn(plugins, 'legend'), ...(isRecord(legend) ? legend : {}) };
  return setOnly({
    // Room for the values at the ends of the longest bars.
    ...(displayTopBar && { layout: { padding: chartType === 'horizontalBar' ? { right: 48 } : { top: 20 } } }),
    ...rest,
    // The element around the chart sets its width and height.
    maintainAspectRatio: false,
    scales: {
      ...(displayMultiLineLbl && uprightLabels),
      ...translateScales(isRecord(scales) ? scales : {}, isRadial && scale),
    },
    cutout: cutoutPercentage === undefined ? rest.cutout : `${String(cutoutPercentage)}%`,
    rotation: degrees(rotation, 90),
    circumference: degrees(circumference),
    plugins: {
      ...plugins,
      // The legend stands beside the chart, where it can be read and copied.
      legend: { ...legendOptions, display: false },
      ...(isRecord(tooltips) && { tooltip: translateText(tooltips) }),
      ...(isRecord(title) && { title: translateText(title) }),
    },
  }) as ChartOptions;
}

/** Whether the metadata allow a legend. */
export function hasLegend({ legend, plugins }: PanelChartOptions): boolean {
  const configuredLegend = isRecord(legend) ? legend : isRecord(plugins) ? optionsIn(plugins, 'legend') : {};
  return configuredLegend.display !== false && legend !== false;
}
