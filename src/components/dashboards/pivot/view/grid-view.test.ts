/*
 * Tests the grid view in a browser, with a real table and report built from generated rows. Each
 * test draws its grid through showGrid and then reads the page by ARIA roles, mostly by polling,
 * since drawing follows scrolling and keys with a delay. Window size and root font size belong to
 * the whole page, so tests that change them put them back when they finish.
 */
import { show } from '../../../core/for-tests.ts';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { createGrid, DataTable, selectRows } from '../model/index.ts';
import { readReport } from '../model/report.ts';
import { GridViewComponent } from './grid-view.ts';

/**
 * As 3000 is a multiple of 12, the ten rows of an item share one month: Item 1 has the indexes 1,
 * 3001 and so on, all in 02/2026.
 */
const rows = Array.from({ length: 30_000 }, (_, index) => ({
  ITEM: `Item ${index % 3000}`,
  MONTH: `${String((index % 12) + 1).padStart(2, '0')}/2026`,
  AMOUNT: index,
}));

/**
 * Settings are passed on by name as inputs or output handlers. Other rows must still give more
 * than five row names, or the wait below fails.
 */
async function showGrid(settings: object = {}, shownRows = rows): Promise<HTMLElement> {
  const table = new DataTable(shownRows, 'dd/MM/yyyy');
  const report = {
    options: { grid: { type: 'compact' } },
    rows: [{ uniqueName: 'ITEM' }, { uniqueName: 'MONTH' }],
    columns: [{ uniqueName: 'MONTH' }],
    measures: [{ uniqueName: 'AMOUNT' }],
  };
  const grid = createGrid(table, readReport(report), selectRows(table, []));
  const element = await show(GridViewComponent, { grid, label: 'Sales', ...settings });
  await expect.poll(() => names().length).toBeGreaterThan(5);
  return element.querySelector<HTMLElement>('[role=grid]')!;
}
const cells = (role: string) => [...document.querySelectorAll<HTMLElement>(`[role=${role}]`)];
const names = () => cells('rowheader').map((cell) => cell.textContent!.trim());
/**
 * Throws when the name is not drawn at the moment, so wait for a row that must first be scrolled
 * to.
 */
const boxOf = (name: string) =>
  cells('rowheader')
    .find((cell) => cell.textContent!.trim() === name)!
    .getBoundingClientRect();

test('only cells in sight are drawn; the last row stands above the totals, and the names stay in view', async () => {
  const grid = await showGrid();
  // 3000 items by 12 months would make 36,000 figures if all were drawn.
  expect(cells('gridcell').length).toBeLessThan(300);
  // Both distances lie far beyond the grid's end, where the browser stops, so the test need not
  // know any sizes.
  grid.scrollTo(1e6, 1e7);
  await expect.poll(names).toContain('Item 2999');
  expect(boxOf('Item 2999').bottom).toBeLessThanOrEqual(boxOf('Grand Total').top + 1);
  expect(boxOf('Item 2999').left).toBeLessThan(10);
  expect(cells('columnheader').at(-1)!.textContent!.trim()).toBe('Grand Total');
  expect(cells('gridcell').length).toBeLessThan(300);
});

test('keys move a mark that screen readers follow, and Enter opens a group', async () => {
  const viewChange = vi.fn();
  const grid = await showGrid({ viewChange });
  const marked = () => document.getElementById(grid.getAttribute('aria-activedescendant')!)?.textContent?.trim();
  grid.focus();
  // The first arrow key only shows the mark, on Item 0; the second moves it to Item 1.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}');
  await expect.poll(marked).toBe('Item 1');
  await userEvent.keyboard('{Enter}');
  expect(viewChange.mock.calls[0]![0].expands.except).toEqual([['ITEM', 'Item 1']]);
  // The emitted view is not fed back, so the groups stay closed. Ctrl+End marks the last total,
  // and ArrowUp the figure above it, in the row of Item 2999.
  await userEvent.keyboard('{Control>}{End}{/Control}{ArrowUp}');
  await expect.poll(marked).toMatch(/^[\d,]+$/);
  expect(names()).toContain('Item 2999');
  // From the first name, ArrowUp reaches the corner of the header, and ArrowRight the first month.
  await userEvent.keyboard('{Control>}{Home}{/Control}{ArrowUp}{ArrowRight}');
  await expect.poll(marked).toBe('01/2026');
});

test('the second tap on a figure asks for its records', async () => {
  const openRecords = vi.fn();
  await showGrid({ openRecords });
  const figure = page.getByRole('gridcell').nth(1);
  await figure.click();
  // The first press only marks the cell; a press on the marked cell asks for the records.
  expect(openRecords).not.toHaveBeenCalled();
  await figure.click();
  expect(openRecords).toHaveBeenCalledExactlyOnceWith({ row: 0, column: 1 });
});

test('a month at the edge of a phone shows whole or not at all, as the figures below it do', async () => {
  const [width, height] = [innerWidth, innerHeight];
  await page.viewport(390, 844);
  onTestFinished(() => page.viewport(width, height));
  const grid = await showGrid();
  const visibleMonths = () =>
    cells('columnheader').filter(
      (cell) => /\d/.test(cell.textContent!) && getComputedStyle(cell.querySelector('.qv-pivot-text')!).opacity === '1',
    );
  const edge = grid.getBoundingClientRect().right;
  await expect.poll(() => visibleMonths().every((cell) => cell.getBoundingClientRect().right <= edge)).toBe(true);
  // The check above also passes for an empty list, so at least one month must show.
  expect(visibleMonths().length).toBeGreaterThan(0);
  // The edge of the names cuts only the space before the figures.
  const shortFigures = await showGrid({}, rows.slice(0, 10));
  shortFigures.scrollLeft = 15;
  // A fixed wait, because the opacity may be 1 before the scroll is handled, and a poll would then
  // pass too early.
  await new Promise((done) => setTimeout(done, 100));
  const [cell] = cells('gridcell');
  expect(cell!.getBoundingClientRect().left).toBeLessThan(boxOf('Item 1').right - 10);
  expect(getComputedStyle(cell!.querySelector('.qv-pivot-text')!).opacity).toBe('1');
});

test('with large text on a phone, a large amount stands whole beside the names', async () => {
  const root = document.documentElement;
  root.style.fontSize = '200%';
  const [width, height] = [innerWidth, innerHeight];
  await page.viewport(390, 844);
  onTestFinished(async () => {
    root.style.fontSize = '';
    await page.viewport(width, height);
  });
  const grid = await showGrid({}, rows.map((row) => ({ ...row, AMOUNT: 1_234_567_890.5 })).slice(0, 10));
  const figure = () => cells('gridcell')[0]!.querySelector('.qv-pivot-text')!;
  await expect.poll(() => getComputedStyle(figure()).opacity).toBe('1');
  // Text wider than its box would have a larger scroll width, so this shows that nothing is
  // clipped.
  expect(figure().scrollWidth).toBeLessThanOrEqual(figure().clientWidth);
  expect(figure().getBoundingClientRect().right).toBeLessThanOrEqual(grid.getBoundingClientRect().right - 8);
  // A swipe does not end between two columns.
  grid.scrollLeft = 60;
  // After 60 pixels the only wide figures in reach are cut, and the first column is the nearest
  // one to return to.
  await expect.poll(() => grid.scrollLeft).toBe(0);
});
