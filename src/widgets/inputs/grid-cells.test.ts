/*
 * Drives editable table cells by clicks and key presses, then checks the focus, the models and the
 * item change calls. Before each test a table of two rows is built anew, and its body cells enter
 * one map in reading order. Tests therefore name a cell by an index from 0 to 5. The last two
 * tests cover a grid's row events and a cell that only shows its value.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { startSuite } from '../../../server/for-tests.ts';
import { VeltoConstants } from '../../base/index.ts';
import { h } from '../../kit/index.ts';
import { AbstractDataGrid, VeltoCustomCell, VeltoCustomTextCell, type CellModel } from './index.ts';

const error = h('p', { id: 'veltoDataTable-errorMsg-order-2' });
const itemChange = vi.fn<(model: CellModel) => Promise<void>>(async () => {});
let table: HTMLTableElement;
let models: Map<Element, CellModel>;

/** Rows of an item, a quantity and an amount that nobody may change. */
beforeEach(() => {
  // Calls from the test before would otherwise count in `toHaveBeenCalledOnce`.
  itemChange.mockReset();
  models = new Map();
  const cell = (data: string, more: Partial<CellModel>) => {
    const element = h('td', {}, data);
    models.set(element, { colName: '', originalText: data, data, ...more });
    return element;
  };
  const row = (item: string, qty: string) =>
    h(
      'tr',
      {},
      cell(item, { isMandatory: true }),
      cell(qty, { isNumber: true, isItemChanged: true, precision: 2 }),
      cell('0', { isProtect: true }),
    );
  table = h(
    'table',
    {},
    h('thead', {}, h('tr', {}, h('th', {}, 'Item'))),
    h('tbody', {}, row('A', '1'), row('B', '2')),
  );
  document.body.append(error, table);
  new VeltoCustomCell(table, {
    objName: 'order',
    formNo: 2,
    modelOf: (element) => models.get(element),
    missingMessage: () => 'An item is missing',
    itemChange,
  });
});
afterEach(() => document.body.replaceChildren());

const edit = (row: number, column: number) => userEvent.click(table.tBodies[0]!.rows[row]!.cells[column]!);
const texts = () => [...models.values()].map(({ data }) => data).join(' ');
/**
 * Index of the cell whose input has the focus. `querySelector` looks only at descendants, so a
 * cell that has the focus itself gives -1.
 */
const edited = () => [...models.keys()].findIndex((cell) => cell.querySelector(':focus'));
const reached = () => [...models.keys()].indexOf(document.activeElement!);

// Each entry holds the start cell as row and column, the keys and the index expected in the end.
// Tab leads from 1 to 3 because 2 is protected; Down leads from 1 to 4, in the same column.
test.each([
  ['Tab to the next cell that can be changed', 0, 1, '{Tab}', 3],
  ['Shift and Tab back', 1, 0, '{Shift>}{Tab}{/Shift}', 1],
  ['Down in the column', 0, 1, '{ArrowDown}', 4],
  ['Up in the column', 1, 0, '{ArrowUp}', 0],
  ['Enter out of the cells', 0, 0, '{Enter}', -1],
])('keys lead from cell to cell: %s', async (_, row, column, keys, expected) => {
  await edit(row, column);
  await userEvent.keyboard(keys);
  await vi.waitFor(() => expect(edited()).toBe(expected));
});

test('the cells are reached without a mouse, and Enter and Escape stay in their place', async () => {
  // Tab focuses the table, which passes the focus to cell 0; the arrows then lead over 1 to 4.
  await userEvent.keyboard('{Tab}{ArrowRight}{ArrowDown}');
  expect(reached()).toBe(4);
  await userEvent.keyboard('{Enter}7{Enter}');
  // Enter focuses the cell only after an asynchronous commit, so this has to wait. Escape below
  // reverts at once.
  await vi.waitFor(() => expect([texts(), reached()]).toEqual(['A 1 0 B 7 0', 4]));
  await userEvent.keyboard('{Enter}8{Escape}{ArrowUp}');
  expect([texts(), reached()]).toEqual(['A 1 0 B 7 0', 1]);
  await userEvent.keyboard('{Tab}');
  expect(table.contains(document.activeElement)).toBe(false);
});

test('a cell that is edited keeps its size, so that nothing moves away under a finger', async () => {
  const size = () => JSON.stringify(table.getBoundingClientRect());
  const before = size();
  await edit(0, 1);
  // Without an open input the sizes would match trivially.
  expect(edited()).toBe(1);
  expect(size()).toBe(before);
});

test('a new quantity runs its item change once, whichever key leaves it', async () => {
  await edit(0, 1);
  await userEvent.keyboard('5{ArrowDown}');
  await vi.waitFor(() => expect(edited()).toBe(4));
  expect(itemChange.mock.calls.map(([{ data }]) => data)).toEqual(['5']);
  // Cell 4 closes with its value unchanged, so the count stays at one.
  await userEvent.keyboard('{Enter}');
  expect(itemChange).toHaveBeenCalledOnce();
});

test('a wrong value keeps the cell open and says why; Escape brings the old one back', async () => {
  await edit(0, 0);
  await userEvent.keyboard('{Delete}{Tab}');
  await vi.waitFor(() => expect(error.textContent).toBe('*An item is missing'));
  expect(edited()).toBe(0);
  await userEvent.keyboard('{Escape}');
  expect([texts(), error.textContent, edited()]).toEqual(['A 1 0 B 2 0', '', -1]);
  await edit(0, 1);
  // The quantity is not mandatory, so clearing it gives the numeric message instead.
  await userEvent.keyboard('{Delete}{Enter}');
  await vi.waitFor(() => expect(error.textContent).toBe('*Please Enter Numeric Value!'));
});

test('a grid tells of clicks on rows of its body only', async () => {
  const report = vi.fn();
  // The base class looks these handlers up when an event arrives, so it does not matter that the
  // fields are set after its constructor.
  class Grid extends AbstractDataGrid {
    protected onRowClick = (index: number) => report('click', index);
    protected onRowDoubleClick = () => report('double click');
    protected onRowContextMenu = (index: number) => report('menu', index);
  }
  new Grid(table);
  const press = (element: Element, name: string) => element.dispatchEvent(new MouseEvent(name, { bubbles: true }));
  press(table.querySelector('th')!, 'contextmenu');
  // The index counts within the body: row B reports 1, although the header row stands above it.
  press(table.tBodies[0]!.rows[1]!.cells[2]!, 'contextmenu');
  press(table.tBodies[0]!.rows[1]!.cells[2]!, 'click');
  expect(report.mock.calls).toEqual([
    ['menu', 1],
    ['click', 1],
  ]);
});

test('a view cell shows what the list calls its value, and the first of several', async () => {
  const suite = startSuite();
  suite.signIn('MAYA');
  VeltoConstants.userId = 'MAYA';
  const cells = [h('td'), h('td')];
  await VeltoCustomTextCell.viewValue('terms', cells[0]!, 'D14');
  await VeltoCustomTextCell.viewValue('terms', cells[1]!, 'D30,CASH');
  suite.stop();
  expect(cells.map((cell) => cell.textContent)).toEqual(['14 days', '30 days...']);
  // The second call reuses the list that the first one loaded.
  expect(suite.requests).toHaveLength(1);
});
