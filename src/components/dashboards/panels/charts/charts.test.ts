/*
 * Pins down how panel charts turn metadata into drawings: hooks and gradients of the chart
 * service, data and options built from older metadata, heights, and the short texts that panels
 * show. Most tests call a function with plain objects and compare the whole result. The gradient
 * test needs a real canvas context, and the ring test draws a chart in the page and reads the
 * geometry back. One service instance serves the tests of hooks, labels and gradients.
 */
import '@angular/compiler';
import type { ArcElement, Chart, Plugin } from 'chart.js';
import { expect, test, vi } from 'vitest';
import type { PanelChart, PanelChartOptions } from '../../../../contract/index.ts';
import { ChartView, type ChartSeries } from '../../../../media/index.ts';
import { formatCurrency } from '../cards/currency-format.ts';
import { initialsOf } from '../model/titles.ts';
import { buildChart } from './chart-data.ts';
import { translateOptions } from './chart-options.ts';
import { canvasHeightOf } from './chart-panel.ts';
import { QVCustomChartService } from './custom-chart-service.ts';
import { shareRing } from './share-ring.ts';

const service = new QVCustomChartService();
/**
 * Reduces each plugin to the names of its hooks. The id is taken out first, since a plugin has it
 * whatever the options are. Names come in the order in which the service assigns them, so the
 * expected lists depend on that order.
 */
const hooksOf = (type: string, options: PanelChartOptions) =>
  service
    .getPlugins(type, options, { options: () => options, series: () => [] })
    .map(({ id: _id, ...hooks }: Plugin) => Object.keys(hooks));

// The type decides which options count: a horizontal bar ignores the centre text, and a doughnut
// ignores the values on bars. A line chart gets an empty list, not a plugin without hooks.
test.each([
  ['bar', { displayTopBar: true, displayMultiLineLbl: true }, [['afterDatasetsDraw', 'beforeInit']]],
  ['horizontalBar', { displayMultiLineLbl: true, chartCenterText: true }, [['beforeInit']]],
  ['doughnut', { chartCenterText: 'x', displayTopBar: true }, [['afterDraw']]],
  ['line', { chartCenterText: 'x', displayTopBar: true, displayMultiLineLbl: true }, []],
])('drawing hooks of a %s chart', (type, options, hooks) => {
  expect(hooksOf(type, options)).toEqual(hooks);
});

test('long labels stand in several lines', () => {
  const [plugin] = service.getPlugins('bar', { displayMultiLineLbl: true }, { options: () => ({}), series: () => [] });
  // The hook reads nothing but the labels, so a bare object can stand in for a chart. With 12
  // letters to a line, "Visit the" (9) ends its line because "Visit the customers" would have 19.
  const chart = { data: { labels: ['Visit the customers without an order', 'North', 'Donaudampfschifffahrt', ''] } };
  plugin!.beforeInit!(chart as Chart, {}, {});
  // A label that fits in one line stays a string and does not become a list of one. The long word
  // has no space to break at and stays whole, and the empty label stays empty.
  const lines = [['Visit the', 'customers', 'without an', 'order'], 'North', 'Donaudampfschifffahrt', ''];
  expect(chart.data.labels).toEqual(lines);
});

test('a gradient by its name', () => {
  const context = document.createElement('canvas').getContext('2d')!;
  // The spy still calls the real method, so the check for a CanvasGradient sees a genuine one.
  const create = vi.spyOn(context, 'createLinearGradient');
  expect(service.getGradient(context, 'blue')).toBeInstanceOf(CanvasGradient);
  expect(create).toHaveBeenCalledExactlyOnceWith(200, 0, 0, -200);
  // "constructor" is a name that plain objects inherit. It must count as unknown, which is why the
  // service looks at own properties only.
  expect(['purple', '', 'constructor'].map((name) => service.getGradient(context, name))).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
});

/**
 * East has an empty count and no A, so the charts below leave it out with its label. South has a
 * count of 0, which is a value and must stay. The column names are in capitals, while a
 * configuration may write them in small letters.
 */
const rows = [
  { DESCR: 'North', CNT: '1,200', A: 1.5 },
  { DESCR: 'East', CNT: '' },
  { DESCR: 'South', CNT: 0, A: -2 },
];
// The first case names no columns and still finds DESCR and CNT, with "1,200" read as 1200. The
// polar area gets no such defaults and ends up with an empty series. A radar with one label turns
// into a bar chart.
test.each<[string, PanelChart, string, string[], unknown[]]>([
  ['pairs labels and values', { chartType: 'CUSTOM_DOUGHNUT_CHART' }, 'doughnut', ['North', 'South'], [1200, 0]],
  ['has no values without its columns', { chartType: 'POLAR_AREA' }, 'polarArea', [], []],
  ['draws a column', { chartType: 'line', label_column: 'descr', datasets: [{ column: 'a' }] }, 'line', ['North', 'South'], [1.5, -2]],
  ['draws its own values', { chartType: 'radar', labels: ['X', 'Y', 'Z'], datasets: [{ data: [7, 8, 9] }] }, 'radar', ['X', 'Y', 'Z'], [7, 8, 9]],
  ['is no radar with a single corner', { chartType: 'radar', labels: ['X'], datasets: [{ data: [7] }] }, 'bar', ['X'], [7]],
])('a chart %s', (_, config, type, labels, values) => {
  const chart = buildChart(config, rows);
  expect([chart.chartType, chart.labels, chart.datasets[0]!.data]).toEqual([type, labels, values]);
}); // prettier-ignore

test('options of older metadata', () => {
  // Called without a chart type. The centre text does not appear in the result, because a drawing
  // hook handles it.
  const translated = translateOptions({
    chartCenterText: 'x',
    cutoutPercentage: 60,
    circumference: Math.PI,
    rotation: -Math.PI / 2,
    tooltips: { enabled: false },
    scales: { yAxes: [{ ticks: { beginAtZero: true, max: 9, fontColor: 'red' }, gridLines: { display: false } }] },
  });
  // Angles change from radians to degrees, and their zero moves by a quarter turn: -π/2 is -90
  // degrees, plus 90 gives 0. The list of y axes becomes one axis named y, with the font colour
  // below its ticks.
  expect(translated).toEqual({
    maintainAspectRatio: false,
    cutout: '60%',
    circumference: 180,
    rotation: 0,
    scales: { y: { beginAtZero: true, max: 9, grid: { display: false }, ticks: { color: 'red' } } },
    plugins: { legend: { display: false }, tooltip: { enabled: false } },
  });
});

test('measures and texts of panels', () => {
  const height = (count: number, chartType = 'horizontalBar', options = {}) =>
    canvasHeightOf({ chartType, options: { displayTopBar: true, ...options } }, Array<string>(count).fill('x'));
  // Four horizontal bars get 400 and twelve get 460, so the height grows with the labels. A height
  // in the options wins over both.
  expect([height(4), height(12), height(4, 'horizontalBar', { height: 90 }), height(12, 'bar')]).toEqual([
    400, 460, 90, 191,
  ]);
  expect(['North Zone Sales', 'Pune', ''].map(initialsOf)).toEqual(['NS', 'P', 'NA']);
  // The unit is chosen before rounding: 99,999 stays in K and reads 100.00 K. Negative amounts are
  // not shortened. The number 0 gives an empty text, but the text "0" is shown.
  const amounts = [12_345_678, '250000', 832_500, 1000, 99_999, 999, -5000, '1,500', '', 0, '0', undefined];
  expect(amounts.map(formatCurrency)).toEqual([
    ...['₹ 1.23 Cr', '₹ 2.50 Lac', '₹ 8.33 Lac', '₹ 1.00 K', '₹ 100.00 K', '₹ 999', '₹ -5000', '₹ 1.50 K'],
    ...['', '', '₹ 0', ''],
  ]);
});

// The last case lies above the range: 101 is held at 100, which gives 360 degrees and a share of
// 1.
test.each([
  [1, 0.01],
  [56, 0.56],
  [101, 1],
])('the ring of %s % has its length, and stays in the middle', async (percentage, share) => {
  // The chart takes its size from this element, so it must be in the page and have a fixed size.
  // Its middle is then at 50, 50.
  const place = document.body.appendChild(document.createElement('div'));
  place.style.cssText = 'width: 100px; height: 100px';
  const view = new ChartView(place);
  // Without animation the arc has its final shape as soon as the drawing is done. A legend would
  // take up space and move the middle.
  const options = { animation: false, plugins: { legend: { display: false } } } as const;
  await view.draw({ kind: 'doughnut', title: '', series: shareRing(percentage) as ChartSeries[], options });
  const { x, y, circumference } = view.chart!.getDatasetMeta(0).data[0] as ArcElement;
  expect([x, y]).toEqual([50, 50]);
  // The arc is measured in radians: 56 percent is 201.6 degrees, or about 3.52.
  expect(circumference).toBeCloseTo(share * 2 * Math.PI);
  view.dispose();
});
