/*
 * Checks what dashboard tiles compute and draw: chart figures, the totals of planning grids, the
 * sorting and layout of tables, and member colours. Charts, totals and colours are tested by
 * calling their code directly, while tables are drawn in a browser and read back from the page,
 * with polls because drawing takes time. The grid tests share one set of columns but take new rows
 * from `createGrid`, since the totals write into the rows they are given.
 */
import '@angular/compiler';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { ColumnGroup, DashboardRow, TableColumn } from '../../../contract/index.ts';
import { show } from '../../core/for-tests.ts';
import { memberColours } from '../engine/colours.ts';
import { processData } from './chart/figures.ts';
import { QVTableComponent } from './table/table.ts';
import { DefinedCellTotals, QVRowTotalPipe } from './table/totals.ts';

/**
 * Customer A stands twice in region N, so a count of different values (A, B, C give 3) differs
 * from a count of rows (N has 3, S has 1). AMOUNT comes as a number, a text and null, which the
 * last chart case draws as 5, 7, 2 and 0.
 */
const rows = [
  { CUST: 'A', REGION: 'N', AMOUNT: 5 },
  { CUST: 'A', REGION: 'N', AMOUNT: 7 },
  { CUST: 'B', REGION: 'N', AMOUNT: '2' },
  { CUST: 'C', REGION: 'S', AMOUNT: null },
];
const group = (value: string, rest: object): ColumnGroup => ({ id: value, columns: { id: value, value, ...rest } });

// The names of the groups are partly in small letters, as 'cust', although the rows have CUST, so
// columns must be found regardless of case. Counting customers by region gives 2 for N, not 3,
// because A counts once there.
test.each<[string, ColumnGroup[], object]>([
  ['counted values', [group('cust', { aggFunction: 'COUNT' })], { labels: ['A', 'B', 'C'], values: [2, 1, 1], displayText: '3' }],
  ['rows by a column', [group('REGION', { aggFunction: 'GROUP_BY' })], { labels: ['N', 'S'], values: [3, 1], displayText: '' }],
  ['counted values by another column', [group('CUST', { aggFunction: 'COUNT' }), { id: 'none' }, group('REGION', { aggFunction: 'GROUP_BY' })], { labels: ['N', 'S'], values: [2, 1], displayText: '3' }],
  ['figures of the rows', [group('CUST', { key: 'true' }), group('AMOUNT', {})], { labels: ['A', 'A', 'B', 'C'], values: [5, 7, 2, 0], displayText: '' }],
])('a chart draws %s', (_, groups, figures) => {
  expect(processData(rows, groups)).toMatchObject(figures);
}); // prettier-ignore

/** Two products; each has what was entered, its rate, its value and its quantity. */
const product = (name: string, group_id: string): TableColumn[] => [
  { name, display: name, inputType: 'number', cell: 'edit' },
  { name: `${name}_RATE`, display: 'Rate' },
  { name: `${name}_TOTAL_VAL`, display: 'Value', visible: 'N', group_id, format: 'F' },
  { name: `${name}_QTY`, display: 'Quantity' },
];
/**
 * The order matters, as the totals find the columns of a product by their distance from its value
 * column. Here P is entered in column 1, and its rate, value and quantity are 2, 3 and 4; Q takes
 * 5 to 8. Both products belong to group G1, so reported totals add them up.
 */
const columns = [
  { name: 'LABEL', display: '' },
  ...product('P', 'G1'),
  ...product('Q', 'G1'),
  { name: 'SUM', display: 'Sum' },
];

/**
 * Makes one opening row, two sold rows and the four total rows, which must come last. The
 * constructor fills in values, quantities and totals at once, so the grid that is returned is
 * already calculated.
 */
function createGrid() {
  const entered = (LABEL: string, P: unknown): DashboardRow => ({ LABEL, P, P_RATE: 100, Q: 1, Q_RATE: 10 });
  const grid = [
    entered('Opening', 2),
    entered('Sold', 3),
    entered('Sold', '4'),
    ...Array.from({ length: 4 }, () => ({ LABEL: 'Total' }) as DashboardRow),
  ];
  const report = vi.fn();
  return { grid, report, totals: new DefinedCellTotals(grid, columns, ['Opening', 'Sold'], report) };
}

test('a planning grid keeps its totals in step', () => {
  const { grid, report, totals } = createGrid();
  const last = () => grid.slice(-4).map(({ P, P_TOTAL_VAL, P_QTY }) => [P, P_TOTAL_VAL, P_QTY]);
  // Opening has 2 pieces at a rate of 100, and the sold rows have 3 + '4' = 7. The first two total
  // rows hold quantities and leave the value undefined; the next two hold 200 and 700. Only the
  // last row has a quantity beside its value, because group totals are read from there.
  expect(last()).toEqual([
    [2, undefined, 2],
    [7, undefined, 7],
    [200, 200, undefined],
    [700, 700, 7],
  ]);
  // Row 0 belongs to the first group, so its total value becomes 5 × 100 = 500, but nothing is
  // reported: only changes in the second group are.
  totals.setChangeValue('5', 0, 1);
  expect([last()[2], report.mock.calls.length]).toEqual([[500, 500, undefined], 0]);
  // A minus sign is not accepted, so the cell holds '0' and the sold quantity drops from 7 to 4.
  // The report also counts product Q, with 1 piece in both sold rows at a rate of 10: 400 + 20 =
  // 420, and 4 + 2 = 6 pieces.
  totals.setChangeValue('-4', 1, 1);
  expect([grid[1]!.P, last()[3]]).toEqual(['0', [400, 400, 4]]);
  expect(report).toHaveBeenCalledExactlyOnceWith({ GROUP_CODE: 'G1', TOTAL: 420, MKTR: 'F', TOTAL_QTY: 6 });
  // An emptied cell becomes '0' again, which leaves the totals at 420 and 6. Totals equal to those
  // reported last are not reported a second time.
  totals.setChangeValue('', 1, 1);
  expect(report).toHaveBeenCalledOnce();
});

test('the total of a row', () => {
  const { grid, totals } = createGrid();
  const names = columns.map(({ name }) => name);
  const values = totals.defineCellsTotalIndxArr;
  const totalOf = (index: number) =>
    new QVRowTotalPipe().transform(
      '',
      index,
      grid,
      values,
      names,
      1,
      true,
      values.map((column) => column + 1),
    );
  // The first row has 2 × 100 + 1 × 10 = 210, shown in thousands as 0.21. The rows with total
  // quantities give numbers, 2 + 1 = 3 and 7 + 2 = 9, while those with total values give texts
  // that are not scaled, 210.00 and 720.00.
  expect(grid.map((_, index) => totalOf(index))).toEqual(['0.21', '0.31', '0.41', 3, 9, '210.00', '720.00']);
  Object.assign(grid.at(-4)!, { P_QTY: 3312.1, Q_QTY: 0.2 });
  expect(totalOf(grid.length - 4)).toBe(3312.3);
  // Without value columns the pipe adds up ordinary figures. Column a is frozen, c is empty and d
  // is the last one, so 1500 alone counts and is scaled to 1.50.
  const plain = new QVRowTotalPipe().transform(
    '',
    0,
    [{ a: 'x', b: 1500, c: '', d: 9 }],
    [],
    ['a', 'b', 'c', 'd'],
    1,
    true,
    [],
  );
  expect(plain).toBe('1.50');
});

const cellsOf = (element: Element) => [...element.querySelectorAll('tbody td')].map((cell) => cell.textContent!.trim());

// The first case proves that dates are read with the day first, as 2 January comes before 1
// February. Empty cells lead among dates but follow the figures, together with texts that are no
// number. The column is named 'day' and the rows have DAY, so the case of the name must not
// matter.
test.each([
  ['dates by time', 'text', ['02/01/2027', '01/02/2027', '', '31/12/2026'], ['', '31/12/2026', '02/01/2027', '01/02/2027']],
  ['texts as people do', 'text', ['item 10', 'Éclair', 'item 2', 'Zip', 'eel'], ['Éclair', 'eel', 'item 2', 'item 10', 'Zip']],
  ['figures that come as texts', 'number', ['1,200', '', '90', 'n/a', '-3'], ['-3', '90', '1,200', '', 'n/a']],
] as const)('a table sorts %s', async (_, inputType, values, sorted) => {
  const element = await show(QVTableComponent, {
    ELEMENT_DATA: values.map((DAY) => ({ DAY })),
    displayedColumns: [{ name: 'day', display: 'Day', inputType }],
  });
  await expect.poll(() => cellsOf(element)).toEqual(values);
  await page.getByRole('button', { name: 'Day' }).click();
  await expect.poll(() => cellsOf(element)).toEqual(sorted);
}); // prettier-ignore

test('totals count figures with separators', async () => {
  // The sum is 1,200 + 300 + 12,34,567 = 12,36,067; 'n/a' adds nothing. Separators may stand in
  // thousands or in lakhs, and the result is written in lakhs.
  const element = await show(QVTableComponent, {
    ELEMENT_DATA: ['1,200', 300, '12,34,567', 'n/a'].map((QTY) => ({ QTY })),
    displayedColumns: [{ name: 'QTY', display: 'Quantity', inputType: 'number' }],
    _sumofKeys: ['QTY'],
  });
  await expect.poll(() => element.querySelector('tfoot')?.textContent!.trim()).toBe('12,36,067');
});

test('rows with markup are as high as that, and all can be seen', async () => {
  // Six lines of 40 pixels make 240, so with its header the table must be higher than that. Equal
  // scroll and client heights mean that no row is cut off.
  const line = '<p style="height: 40px; margin: 0">Line</p>';
  const element = await show(QVTableComponent, {
    ELEMENT_DATA: [3, 1, 2].map((lines) => ({ NOTE: '', NOTE_html: line.repeat(lines) })),
    displayedColumns: [{ name: 'NOTE', display: 'Note', cell: 'html' }],
  });
  const view = element.querySelector('.qv-table-scroll')!;
  await expect.poll(() => view.clientHeight).toBeGreaterThan(240);
  expect(view.scrollHeight).toBe(view.clientHeight);
});

// A single comma is a decimal sign in '2,5' but a separator before three digits in '1,234'. Digits
// of other scripts are taken, whereas the letter in '1e5' makes the whole text count as 0.
test.each([
  ['2,5', '2.5'],
  ['1,234', '1234'],
  ['1.234,5', '1234.5'],
  ['१२', '12'],
  ['1e5', '0'],
])('%s in a planning cell is %s', (typed, expected) => {
  const { grid, totals } = createGrid();
  totals.setChangeValue(typed, 0, 1);
  expect(grid[0]!.P).toBe(expected);
});

test('a planning cell keeps what is typed, and says when it is left that this is no figure', async () => {
  const { grid } = createGrid();
  const element = await show(QVTableComponent, {
    ELEMENT_DATA: grid,
    displayedColumns: columns,
    definedCellTotalUpdates: true,
    groupSumOfKeys: ['Opening', 'Sold'],
  });
  await expect.poll(() => element.querySelectorAll('input').length).toBeGreaterThan(0);
  const field = element.querySelector('input')!;
  // The row gets '0' at once, so the totals stay numbers while the field still shows what is being
  // typed. Leaving the field brings the two together.
  await page.elementLocator(field).fill('abc');
  expect([field.value, grid[0]!.P]).toEqual(['abc', '0']);
  field.blur();
  await expect.poll(() => field.value).toBe('0');
});

test('columns are as wide as their longest figure: a typed one, a total, and one far below', async () => {
  // Gives the texts of fields and figures that are wider than their box; an empty list means that
  // nothing is cut off.
  const clipped = (element: Element) =>
    [...element.querySelectorAll<HTMLElement>('input, .qv-number > span')]
      .filter(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth)
      .map((part) => (part as HTMLInputElement).value ?? part.textContent);
  const grid = await show(QVTableComponent, {
    ELEMENT_DATA: createGrid().grid,
    displayedColumns: columns.map((column) => ({
      ...column,
      width: '4em',
      ...(column.name === 'SUM' && ({ inputType: 'number', cell: 'total' } as const)),
    })),
    definedCellTotalUpdates: true,
    groupSumOfKeys: ['Opening', 'Sold'],
    freezColumns: 1,
  });
  const field = page.elementLocator(grid).getByRole('textbox').first();
  await field.fill('123456789012');
  // The last but one row shows the total value of the opening group: 123456789012 × 100 for P,
  // plus 10 for Q.
  const total = () => [...grid.querySelectorAll('.qv-row-total')].at(-2)?.textContent;
  await expect.poll(total).toBe('1,23,45,67,89,01,210.00');
  expect(clipped(grid)).toEqual([]);

  // The long figure stands in the last of 300 rows, so the width has to suit it before that row is
  // scrolled into view.
  const list = await show(QVTableComponent, {
    ELEMENT_DATA: Array.from({ length: 300 }, (_, index) => ({ QTY: index === 299 ? -98765432109.5 : 1 })),
    displayedColumns: [
      { name: 'QTY', display: 'Quantity', inputType: 'number', width: '4em' },
      { name: 'NOTE', display: 'Note', width: '90em' },
    ],
  });
  list.querySelector('.qv-table-scroll')!.scrollTop = 1e6;
  await expect
    .poll(() => list.querySelector('tbody tr:last-child .qv-number')?.textContent)
    .toBe('-98,76,54,32,109.50');
  expect(clipped(list)).toEqual([]);
});

test('a member keeps its colour when a filter leaves others out', () => {
  // The second call names the column in small letters and its members in another order, without
  // East. Colours must follow the member, not its position in the list.
  const [north, , west] = memberColours('REGION', ['North', 'East', 'West']);
  expect(memberColours('region', ['West', 'North'])).toEqual([west, north]);
  // Behind the palette's end colours come again, but not beside each other.
  const many = Array.from({ length: 11 }, (_, index) => `C${index}`);
  memberColours('CUST', many);
  expect(new Set(memberColours('CUST', ['C0', 'C10'])).size).toBe(2);
});

test('the header and the totals hide no row', async () => {
  const element = await show(QVTableComponent, {
    ELEMENT_DATA: Array.from({ length: 500 }, (_, QTY) => ({ QTY })),
    displayedColumns: [{ name: 'QTY', display: 'Quantity', inputType: 'number' }],
    _sumofKeys: ['QTY'],
    isSelectable: true,
  });
  const rows = () => [...element.querySelectorAll<HTMLElement>('tbody tr')];
  const place = (selector: string) => element.querySelector(selector)!.getBoundingClientRect();
  // Goes far beyond the end, so the browser stops at the last row, which must lie above the
  // totals. The limits below allow one pixel for rounding.
  element.querySelector('.qv-table-scroll')!.scrollTop = 1e6;
  await expect.poll(() => rows().at(-1)?.textContent?.trim()).toBe('499');
  expect(rows().at(-1)!.getBoundingClientRect().bottom).toBeLessThanOrEqual(place('tfoot td').top + 1);
  // Picks a drawn row that lies behind the header. Giving it the focus must scroll it out from
  // under there.
  const above = rows().findLast((row) => row.getBoundingClientRect().bottom < place('th').bottom)!;
  above.focus();
  expect(above.getBoundingClientRect().top).toBeGreaterThanOrEqual(place('th').bottom - 1);
});
