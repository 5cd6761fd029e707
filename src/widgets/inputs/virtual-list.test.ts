/*
 * Scrolls a real list in the page until a wrapping row is drawn, and checks that the shared row
 * height follows it while the top row keeps its place.
 */
import { expect, test, vi } from 'vitest';
import { h } from '../../kit/index.ts';
import { VirtualList } from './virtual-list.ts';

/**
 * One line is 20px high, so a row's height tells its number of lines: 60 means three.
 */
const drawText = (text: string) => h('div', { style: 'font: 16px/20px monospace' }, text);
const rowsOf = (list: VirtualList<string>) => [...list.element.firstElementChild!.children] as HTMLElement[];
/** The first row that is visible in a list that scrolls by itself. */
const topRow = (list: VirtualList<string>) =>
  rowsOf(list).find((row) => row.getBoundingClientRect().bottom > list.element.getBoundingClientRect().top + 1);

// Row 50 is not among the ten rows measured first, so the height starts at 20. Scrolled to 840,
// the list draws rows 40 to 53, and row 50 makes all grow.
test('all rows grow for one that needs more lines, and fit again in a wider list', async ({ onTestFinished }) => {
  const list = new VirtualList<string>(drawText);
  list.element.style.cssText = 'width: 200px; height: 200px; overflow: auto';
  document.body.append(list.element);
  onTestFinished(() => list.dispose());
  list.items = Array.from({ length: 100 }, (_, index) => (index === 50 ? 'many words '.repeat(4) : `row ${index}`));
  expect(list.rowHeight).toBe(20);

  list.element.scrollTop = 42 * 20;
  await vi.waitFor(() => expect(list.rowHeight).toBe(60));
  expect(topRow(list)?.textContent).toBe('row 42');
  const edges = rowsOf(list).map((row) => row.getBoundingClientRect());
  expect(edges.slice(1).map(({ top }) => top)).toEqual(edges.slice(0, -1).map(({ bottom }) => bottom));

  list.element.style.width = '600px';
  await vi.waitFor(() => expect(list.rowHeight).toBe(20));
  expect(topRow(list)?.textContent).toBe('row 42');
});
