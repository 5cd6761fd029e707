/*
 * Draws real charts through `ChartView` in a browser and checks what comes out: pixels of the
 * canvas, its spoken label, and the geometry the chart library keeps in `view.chart`. Before each
 * test the body gets a fresh element of 300 by 200 pixels and a new view, and the view is disposed
 * afterwards. The tests mostly spread one small drawing and override single fields. `draw` must be
 * awaited before `view.chart` is read, and several tests that measure marks or pixels turn the
 * animation off, so that they meet the final state.
 */
import type { ArcElement } from 'chart.js';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ChartView, type ChartMark, type Drawing } from './index.ts';

let place: HTMLElement;
let view: ChartView;
beforeEach(() => {
  place = document.createElement('div');
  place.style.cssText = 'width: 300px; height: 200px';
  document.body.replaceChildren(place);
  view = new ChartView(place);
});
afterEach(() => view.dispose());

const sales: Drawing = {
  kind: 'bar',
  title: 'Sales',
  labels: ['North', 'South'],
  series: [{ label: 'This year', data: [1200, 30] }],
};

/** Red, green and blue where the chart has a mark, so many pixels to the right of its middle. */
function colourAt(right: number): number[] {
  // The library places marks in CSS pixels, while image data is read in the canvas's own pixels,
  // so both coordinates are multiplied by `scale`. On a screen with two pixels to one, 20 to the
  // right becomes 40.
  const { canvas, ctx } = view.chart!;
  const { x, y } = view.chart!.getDatasetMeta(0).data[0]!;
  const scale = canvas.width / canvas.offsetWidth;
  return [...ctx.getImageData((x + right) * scale, y * scale, 1, 1).data].slice(0, 3);
}

// Each case replaces fields of `sales` as a whole. A single series is described without its name,
// and labels without a value are not mentioned: two series of one value each name only North.
test.each<[string, Partial<Drawing>, string]>([
  ['one series', { series: [{ data: [350000, 30] }] }, 'Sales: North 3,50,000, South 30'],
  ['a format of its own', { kind: 'pie', format: (value) => `₹ ${value}` }, 'Sales: North ₹ 1200, South ₹ 30'],
  ['no values', { series: [{ data: [] }] }, 'Sales: no data'],
  ['two series', { series: [{ label: 'A', data: [1] }, { label: 'B', data: [2] }] }, 'Sales: A North 1, B North 2'], // prettier-ignore
  ['a heat map', { kind: 'matrix', labels: [], series: [{ data: [{ x: '2027', y: 'S1', v: 4000 }] }] }, 'Sales: 2027, S1, 4,000'], // prettier-ignore
])('a chart with %s fills its place and says what it shows', async (_, part, words) => {
  await view.draw({ ...sales, ...part });
  const canvas = place.querySelector('canvas')!;
  expect([canvas.offsetWidth, canvas.offsetHeight, canvas.ariaLabel]).toEqual([300, 200, words]);
});

test.each(['bar', 'horizontalBar'] as const)('long names leave room for the marks of a %s chart', async (kind) => {
  const labels = Array.from({ length: 12 }, (_, index) => `${index} The shop with the longest name on the market`);
  await view.draw({ ...sales, kind, labels, series: [{ data: labels.map((_, index) => index) }] });
  const { width, height } = view.chart!.chartArea;
  // Before shortening, a name may take 300 / 3 = 100 pixels beside horizontal bars, and max(200 /
  // 3, 300 / 13), about 67, under upright ones. That is what leaves the marks these sizes.
  expect([width > 150, height > 80]).toEqual([true, true]);
});

test('a pie of very many slices stays one, and names the largest', async () => {
  // 7 and 1000 share no factor, so each value from 0 to 999 occurs once, in scattered order. The
  // ten largest are therefore 990 to 999, and the legend, which keeps the order of the slices, has
  // to be sorted before comparing.
  const data = Array.from({ length: 1000 }, (_, index) => (index * 7) % 1000);
  await view.draw({ ...sales, kind: 'pie', labels: data.map((value) => `C${value}`), series: [{ data }] });
  const { legend, chartArea } = view.chart!;
  const largest = Array.from({ length: 10 }, (_, index) => `C${990 + index}`);
  expect(legend!.legendItems!.map(({ text }) => text).toSorted()).toEqual(largest);
  expect(chartArea.height).toBeGreaterThan(100);
  // The white lines between the slices do not hide them.
  expect(Math.min(...colourAt(20))).toBeLessThan(230);
});

test('a figure below zero has no slice, and stands below the pie', async () => {
  const [labels, data] = [
    ['Sales', 'Returns', 'Gifts'],
    [1500, -900, 500],
  ];
  await view.draw({ ...sales, kind: 'pie', labels, series: [{ data }], options: { animation: false } });
  const meta = view.chart!.getDatasetMeta(0);
  const shares = meta.data.map((slice) => (slice as unknown as ArcElement).circumference / (2 * Math.PI));
  // The negative figure counts neither as a slice nor in the whole: 1500 / 2000 is 75 percent and
  // 500 / 2000 is 25. It keeps its place in the data, hence the 0 between them.
  expect(shares.map((share) => Math.round(share * 100))).toEqual([75, 0, 25]);
  expect(view.chart!.legend!.legendItems!.map(({ text }) => text)).toEqual(['Sales', 'Gifts']);
  expect(place.textContent).toMatch(/: Returns -900$/);
  const { bottom } = place.querySelector('p')!.getBoundingClientRect();
  expect(bottom).toBeLessThanOrEqual(place.getBoundingClientRect().bottom);
});

test('all figures of an axis have one form', async () => {
  await view.draw({ ...sales, series: [{ data: [1600000, 30] }] });
  const labels = view.chart!.scales.y!.ticks.map(({ label }) => String(label));
  // One tick of a million or more switches the whole axis to the compact form, so not even the
  // small ticks may contain a comma. The count of labels keeps an empty axis from passing.
  expect([labels.length > 2, labels.filter((label) => label.includes(','))]).toEqual([true, []]);
});

test('the long names of a pie all have room under it', async () => {
  place.style.height = '300px';
  const labels = Array.from({ length: 12 }, (_, index) => `${index} The shop with the longest name on the market`);
  await view.draw({ ...sales, kind: 'pie', labels, series: [{ data: labels.map((_, index) => index) }] });
  const { legendHitBoxes } = view.chart!.legend as unknown as { legendHitBoxes: { top: number; height: number }[] };
  // Twelve names are given, but the legend stops at the ten largest slices. They stand two in a
  // line, each with 300 / 2 - 40 = 110 pixels for its text.
  expect(legendHitBoxes).toHaveLength(10);
  expect(Math.max(...legendHitBoxes.map(({ top, height }) => top + height))).toBeLessThanOrEqual(300);
});

test('words in the middle of a ring do not lie over it', async () => {
  const series = [{ data: [1], backgroundColor: '#ff0000' }];
  await view.draw({ ...sales, kind: 'doughnut', series, centreText: 'M'.repeat(30), options: { animation: false } });
  const { innerRadius, outerRadius } = view.chart!.getDatasetMeta(0).data[0] as unknown as Record<string, number>;
  // Samples each pixel across the ring, leaving out at least 3 at either edge, where colours
  // blend. With radii of 50 and 100 these are the 44 places from 53 to 96. The text is drawn after
  // the ring, so a letter reaching over it would add a second colour to the set.
  const places = Array.from({ length: Math.floor(outerRadius! - innerRadius!) - 6 }, (_, at) => innerRadius! + 3 + at);
  expect(new Set(places.map((right) => colourAt(right).join()))).toEqual(new Set(['255,0,0']));
});

test('a bubble shows behind a larger one', async () => {
  const series = [90, 30].map((r) => ({ data: [{ x: 1, y: 1, r }] }));
  await view.draw({ ...sales, kind: 'bubble', series, options: { animation: false } });
  // Both bubbles share one centre. At 10 pixels they overlap, at 50 there is only the one of
  // radius 90, so equal colours would mean that the smaller one is hidden.
  expect(colourAt(10)).not.toEqual(colourAt(50));
});

test('its picture has a white ground', async () => {
  await view.draw(sales);
  const picture = await createImageBitmap((await view.toPng())!);
  const sheet = new OffscreenCanvas(picture.width, picture.height).getContext('2d')!;
  sheet.drawImage(picture, 0, 0);
  // The corner holds no mark, so without the ground that `toPng` paints first it would be
  // transparent.
  expect([...sheet.getImageData(0, 0, 1, 1).data]).toEqual([255, 255, 255, 255]);
});

test('a mark is chosen by finger and by keyboard', async () => {
  const onSelect = vi.fn<(mark: ChartMark) => void>();
  await view.draw({ ...sales, onSelect, options: { animation: false } });
  const bar = view.chart!.getDatasetMeta(0).data[0]!.tooltipPosition(true);
  // The tooltip position is the top end of the bar; 5 pixels lower lies inside it.
  await userEvent.click(place.querySelector('canvas')!, { position: { x: bar.x!, y: bar.y! + 5 } });
  expect(onSelect).toHaveBeenLastCalledWith({ series: 0, index: 0, name: 'This year', label: 'North', value: 1200 });
  // Focus selects the first mark, the arrow moves on to the second, and Enter presses the button
  // that `makeSelectable` puts inside the canvas.
  await userEvent.keyboard('{Tab}{ArrowRight}{Enter}');
  expect(onSelect).toHaveBeenLastCalledWith(expect.objectContaining({ label: 'South' }));
});

test('the last drawing counts, and none after the end', async () => {
  // `draw` notes its drawing before it first waits, so the second call already outdates the first,
  // which then returns without creating a chart. `dispose` stops the late one in the same way.
  const [first, second] = [view.draw(sales), view.draw({ ...sales, title: 'Visits' })];
  await Promise.all([first, second]);
  expect(place.querySelectorAll('canvas')).toHaveLength(1);
  expect(place.querySelector('canvas')!.ariaLabel).toContain('Visits');
  const late = view.draw(sales);
  view.dispose();
  await late;
  expect(place.childElementCount).toBe(0);
});

test('charts that are drawn together leave the page time to answer between them', async () => {
  const other = new ChartView(document.createElement('div'));
  const drawings = [view, other].map((chart) => chart.draw(sales));
  await drawings[0];
  // The second chart's turn comes only in a later task, so it cannot exist yet when the first
  // promise resolves.
  expect([view.chart, other.chart]).toEqual([expect.anything(), null]);
  await drawings[1];
  expect(other.chart).not.toBeNull();
  other.dispose();
});

test('a chart keeps its drawing while its screen is out of the page', async () => {
  await view.draw({ ...sales, options: { animation: false } });
  const drawing = view.chart!.canvas.toDataURL();
  place.remove();
  await new Promise(requestAnimationFrame);
  // A canvas loses its content when its size is set, so resizing the chart to an element without a
  // size would show here.
  expect(view.chart!.canvas.toDataURL()).toBe(drawing);
});

test('a chart of a thousand bars is drawn where it is scrolled to, and whole in its picture', async () => {
  const scroller = document.createElement('div');
  scroller.style.cssText = 'height: 300px; overflow: auto';
  // Gives each bar about 34 pixels and puts the last ones beyond `maxPlace`, 32,767, where the
  // library alone would lay them on each other. Bars 980 and 999 test that.
  place.style.height = '34000px';
  place.replaceWith(scroller);
  scroller.append(place);
  const data = Array.from({ length: 1000 }, (_, index) => 500 + index);
  const onSelect = vi.fn<(mark: ChartMark) => void>();
  const series = [{ data, backgroundColor: '#ff0000' }];
  await view.draw({ ...sales, kind: 'horizontalBar', labels: data.map(String), series, onSelect });
  const canvas = place.querySelector('canvas')!;
  for (const index of [700, 3, 980, 999]) {
    const bar = view.chart!.getDatasetMeta(0).data[index]!;
    scroller.scrollTop = bar.y - 150;
    await new Promise((done) => setTimeout(done, 100));
    const { top, left } = canvas.getBoundingClientRect();
    // The canvas covers only a part of the tall place, so the bar's position in the chart has to
    // be converted to one measured from the canvas's top.
    const y = place.getBoundingClientRect().top + bar.y - top;
    const scale = canvas.width / canvas.offsetWidth;
    const colour = canvas.getContext('2d')!.getImageData((bar.x - 20) * scale, y * scale, 1, 1).data;
    expect([...colour]).toEqual([255, 0, 0, 255]);
    canvas.dispatchEvent(new MouseEvent('click', { clientX: left + bar.x - 20, clientY: top + y, bubbles: true }));
    await vi.waitFor(() => expect(onSelect).toHaveBeenLastCalledWith(expect.objectContaining({ index })));
  }
  expect(canvas.height).toBeLessThan(5000);
  const picture = await createImageBitmap((await view.toPng())!);
  expect(picture.height / picture.width).toBeCloseTo(34000 / 300, 0);
  // `toPng` enlarges the canvas to the whole chart for the copy; afterwards it must be back to its
  // partial size.
  expect(canvas.height).toBeLessThan(5000);
});
