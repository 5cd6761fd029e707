/*
 * Draws eleven charts below each other, each in a new element of its own. An entry of drawings
 * names the kind and the parts in which it differs; title, labels, series and the handler for
 * selected marks are shared defaults.
 */
import { ChartView, type ChartKind, type Drawing } from '../../src/media/index.ts';
import '../../src/styles/sheets/common.css';

// Each kind of chart as the app and the component bundle draw it.
const labels = ['North', 'South', 'East', 'West'];
const series = [
  { label: 'This year', data: [12400, 8200, 6100, 9800] },
  { label: 'Last year', data: [9100, 8900, 4000, 7600] },
];
/**
 * Computed and not random, so that each load draws the same: x = 3 gives y = 21 % 11 = 10 and r =
 * 4 + 3 * 2 = 10.
 */
const points = Array.from({ length: 20 }, (_, x) => ({ x, y: (x * 7) % 11, r: 4 + (x % 5) * 2 }));
const cells = labels.flatMap((y, row) =>
  ['Mon', 'Tue', 'Wed', 'Thu', 'Fri'].map((x, column) => ({ x, y, v: (row * 5 + column * 3) % 13 })),
);

const drawings: [ChartKind, Partial<Drawing>][] = [
  ['bar', { values: true }],
  ['bar', { stacked: true, zoom: true }],
  ['horizontalBar', { values: true, series: series.slice(0, 1) }],
  ['line', {}],
  ['pie', { series: series.slice(0, 1), values: true }],
  ['doughnut', { series: series.slice(0, 1), centreText: '36,500\nTotal' }],
  ['polarArea', { series: series.slice(0, 1) }],
  ['radar', {}],
  ['scatter', { series: [{ label: 'Visits', data: points }] }],
  ['bubble', { series: [{ label: 'Visits', data: points }] }],
  ['matrix', { series: [{ label: 'Visits', data: cells }] }],
];
for (const [kind, part] of drawings) {
  const place = document.createElement('div');
  place.className = 'place';
  document.body.append(place);
  const onSelect: Drawing['onSelect'] = (mark) => console.log(JSON.stringify(mark));
  // The part comes last, so its own series replaces the shared one.
  void new ChartView(place).draw({ kind, title: 'Sales', labels, series, onSelect, ...part });
}
