/*
 * Checks the pivot model mostly by comparing text. A report becomes a view, its filters select row
 * numbers from a shared table, and the grid laid out from these is written as lines. Actions such
 * as sorting, opening a group or drilling down yield a new view or filter list, which is laid out
 * again rather than changing a grid in place. Further tests look at single cells, chart data, the
 * storing of reports and the reading of CSV text.
 */
import { expect, test } from 'vitest';
import { expandAll, expandField } from './changes.ts';
import { parseCsv } from './csv.ts';
import {
  createGrid,
  createGroups,
  DataTable,
  filtersOf,
  selectRows,
  type MemberFilter,
  type PivotGrid,
} from './index.ts';
import { layoutOf, readReport, writeReport, type PivotReport, type ReportView } from './report.ts';

/**
 * The positions matter, as `recordsAt` returns them. The data hold the awkward cases: a figure
 * written as text with a comma, a blank region whose amount is null, and "Tea 10" beside "Tea 2",
 * which plain text order would put the wrong way round.
 */
const rows = [
  { REGION: 'South', MONTH: '01/2027', ITEM: 'Tea 10', AMOUNT: 100 },
  { REGION: 'North', MONTH: '12/2026', ITEM: 'Tea 2', AMOUNT: -4 },
  { REGION: 'North', MONTH: '12/2026', ITEM: 'Tea 10', AMOUNT: -8 },
  { REGION: 'North', MONTH: '01/2027', ITEM: 'Tea 2', AMOUNT: '1,200' },
  { REGION: '', MONTH: '01/2027', ITEM: 'Tea 2', AMOUNT: null },
];
/**
 * The months do not have this pattern, yet must stand by time: as text, 01/2027 would come before
 * 12/2026.
 */
const table = new DataTable(rows, 'dd/MM/yyyy');
const field = (uniqueName: string, rest: object = {}) => ({ uniqueName, ...rest });

/**
 * A report's own `options` replace the default as a whole. So `options: {}` loses the compact type
 * and gives a plain table, and a report that sets another option must repeat the grid type.
 */
const viewOf = (report: PivotReport) => readReport({ options: { grid: { type: 'compact' } }, ...report });
/**
 * The selected row numbers are positions in `data`, so the selection and the grid must get the
 * same table.
 */
const layOut = (view: ReportView, drillDown: MemberFilter[] = [], data = table) =>
  createGrid(data, view, selectRows(data, filtersOf(view, drillDown)));
const gridOf = (report: PivotReport, change = (view: ReportView) => view): PivotGrid => layOut(change(viewOf(report)));

/** The grid as text: its headers by line, then its rows. */
function textOf(grid: PivotGrid): string[] {
  const columns = Array.from({ length: grid.columnCount }, (_, column) => column);
  // A header that spans several lines is written in its first line alone. Sorting by column is
  // needed because a grouped grid lists the headers of open groups before the lowest ones.
  const lines = Array.from({ length: grid.lineCount }, (_, line) =>
    grid.headers
      .filter((header) => header.line === line)
      .toSorted((one, other) => one.column - other.column)
      .map(({ text, columnSpan: span }) => text + (span > 1 ? ` (${span})` : ''))
      .join(' | '),
  );
  const body = Array.from({ length: grid.rowCount }, (_, row) => {
    const { text, indent } = grid.rowHeadAt(row);
    return [`${'>'.repeat(indent)}${text}`, ...columns.map((column) => grid.textAt(row, column))].join(' | ');
  });
  return [...lines, ...body];
}

/**
 * `region` is in small letters on purpose: the data's column is REGION, and the lookup must find
 * it all the same.
 */
const byRegion: PivotReport = { rows: [field('region')], columns: [field('MONTH')], measures: [field('AMOUNT')] };
const measured = (aggregation: string): PivotReport => ({
  ...byRegion,
  columns: [],
  measures: [field('AMOUNT', { aggregation })],
});

const sales = field('AMOUNT', { caption: 'Sales' });
const lines = field('ITEM', { aggregation: 'count', caption: 'Lines' });
const onlyNorth = field('REGION', { filter: { members: ['North'] } });
const byMonthAndItem = { ...measured('max'), rows: [field('MONTH'), field('ITEM')] };
/**
 * Without row fields there is a single row, "Total". When North is open, its header spans 6
 * columns: two months and its own total, with two measures each.
 */
const northByMonth = { rows: [], columns: [onlyNorth, field('MONTH')], measures: [sales, lines] };
/**
 * A listed member gets a rank near -1e9, so it precedes the others in either direction. With the
 * members blank, North, South at 0, 1, 2, descending order ranks them 0, -1 and -1e9, which gives
 * South, North, blank.
 */
const southFirst = { ...measured('sum'), rows: [field('REGION', { sortOrder: ['South'], sort: 'desc' })] };
const withoutTotals: PivotReport = { ...byRegion, options: { grid: { type: 'compact' }, showGrandTotals: 'of' } };
const plainTable = { ...byRegion, options: {}, columns: [field('MONTH', { caption: 'Month' })] };

/** Lines of a table without the blanks that align its columns. */
const withoutBlanks = (table: string[]) => table.map((line) => line.replace(/ +/g, ' ').trim());

// The grids are built while the cases are collected, before a test runs. The averages show that a
// total is worked out from the values, not from the averages of its groups: North has 1,188 / 3 =
// 396, South 100, and the total is 1,288 / 4 = 322, not 248. The null amount is not counted.
test.each([
  {
    name: 'months stand in their order, and blank members first',
    grid: gridOf(byRegion),
    expected: `
      12/2026 | 01/2027 | Grand Total
                  |     |       |
      North       | -12 | 1,200 | 1,188
      South       |     | 100   | 100
      Grand Total | -12 | 1,300 | 1,288`,
  },
  {
    name: 'an average is one of values',
    grid: gridOf(measured('average')),
    expected: `
      Average of Amount
                  |
      North       | 396.00
      South       | 100.00
      Grand Total | 322.00`,
  },
  {
    name: 'the largest of negative figures is negative',
    grid: gridOf(byMonthAndItem, (view) => expandAll(view, true)),
    expected: `
      Largest of Amount
      12/2026     | -4
      >Tea 2      | -4
      >Tea 10     | -8
      01/2027     | 1,200
      >Tea 2      | 1,200
      >Tea 10     | 100
      Grand Total | 1,200`,
  },
  {
    name: 'only values are counted',
    grid: gridOf(measured('COUNT')),
    expected: `
      Count of Amount
                  |
      North       | 3
      South       | 1
      Grand Total | 4`,
  },
  {
    name: 'open columns have a total of their own',
    grid: gridOf(northByMonth, (view) => expandField(view, 'REGION', true)),
    expected: `
      North (6) | Grand Total (2)
      12/2026 (2) | 01/2027 (2) | North Total (2)
      Sales | Lines | Sales | Lines | Sales | Lines | Sales | Lines
      Total | -12 | 2 | 1,200 | 1 | 1,188 | 3 | 1,188 | 3`,
  },
  {
    name: 'totals that are switched off do not show',
    grid: gridOf(withoutTotals),
    expected: `
      12/2026 | 01/2027
            |     |
      North | -12 | 1,200
      South |     | 100`,
  },
  {
    name: 'members in an order of their own',
    grid: gridOf(southFirst),
    expected: `
      Sum of Amount
      South       | 100
      North       | 1,188
                  |
      Grand Total | 1,288`,
  },
  {
    name: 'a plain table',
    grid: gridOf(plainTable),
    expected: `
      Month | Amount
      South | 01/2027 | 100
      North | 12/2026 | -4
      North | 12/2026 | -8
      North | 01/2027 | 1,200
            | 01/2027 |
      Total |         | 1,288`,
  },
])('$name', ({ grid, expected }) => {
  // `slice(1)` drops the empty line after the opening backtick.
  expect(withoutBlanks(textOf(grid))).toEqual(withoutBlanks(expected.split('\n').slice(1)));
});

// Column 1 is AMOUNT, since the first column has the number -1 and MONTH is 0.
test('the total of a plain table is a figure for spreadsheets', () => {
  const grid = gridOf({ ...byRegion, options: {} });
  expect(grid.valueAt(grid.rowCount - 1, 1)).toBe(1288);
});

test('a header sorts by its figures, then turns the order, then ends it', () => {
  // Skips the one header line and takes the three regions without the total.
  const regions = (view: ReportView) =>
    textOf(layOut(view))
      .slice(1, 4)
      .map((line) => line.split(' | ')[0]);
  // Pressing returns a new view and leaves the grid as it was, so each press needs a fresh layout
  // to find the header with its new action.
  const press = (view: ReportView) =>
    layOut(view)
      .headers.find(({ text }) => text === '01/2027')!
      .press();
  const largestFirst = press(viewOf(byRegion));
  // The blank region has no figure and stays last in both orders. The third press ends the
  // sorting, and it returns to the front as the first member.
  expect(regions(largestFirst)).toEqual(['North', 'South', '']);
  expect(regions(press(largestFirst))).toEqual(['South', 'North', '']);
  expect(regions(press(press(largestFirst)))).toEqual(['', 'North', 'South']);
});

test('a group that was opened alone stays open when the data changes', () => {
  const report: PivotReport = { ...byRegion, rows: [field('REGION'), field('ITEM')], columns: [] };
  // Row 1 is North here, after the blank region. In the later data East takes that place, so the
  // view has to remember the group by its field and member, not by its row number.
  const view = layOut(viewOf(report)).toggle(1)!;
  const later = new DataTable([{ REGION: 'East', ITEM: 'Milk', AMOUNT: 1 }, ...rows], 'dd/MM/yyyy');
  expect(textOf(layOut(view, [], later))).toEqual([
    'Sum of Amount',
    ' | ',
    'East | 1',
    'North | 1,188',
    '>Tea 2 | 1,196',
    '>Tea 10 | -8',
    'South | 100',
    'Grand Total | 1,289',
  ]);
});

test('hundreds of customers with their orders stand in order', () => {
  // The customers come in falling order, two orders each: orders 598 and 599 belong to Customer 0,
  // whose sum is 1,197.
  const orders = Array.from({ length: 600 }, (_, index) => ({
    CUSTOMER: `Customer ${Math.floor((599 - index) / 2)}`,
    ORDER: `Order ${index}`,
    AMOUNT: index,
  }));
  const view = viewOf({ rows: [field('CUSTOMER'), field('ORDER')], measures: [field('AMOUNT')] });
  const lines = textOf(layOut(expandAll(view, true), [], new DataTable(orders, 'dd/MM/yyyy')));
  expect(lines.slice(1, 5)).toEqual([
    'Customer 0 | 1,197',
    '>Order 598 | 598',
    '>Order 599 | 599',
    'Customer 1 | 1,193',
  ]);
  // The sum of 0 to 599 is 179,700; the expected text groups the digits above the thousands in
  // pairs.
  expect(lines.slice(-3)).toEqual(['>Order 0 | 0', '>Order 1 | 1', 'Grand Total | 1,79,700']);
  // One header line, 300 customers, 600 orders and the total.
  expect(lines).toHaveLength(902);
});

test('a figure knows its members and its records', () => {
  const grid = gridOf(byRegion);
  // The key is spelled as in the report, not as in the data.
  expect(grid.dataAt(1, 0)).toEqual({ region: 'North', MONTH: '12/2026' });
  expect([...grid.recordsAt(1, 0)!]).toEqual([1, 2]);
  // The total includes row 4, although its amount is null and adds nothing to the figure.
  expect([...grid.recordsAt(3, 2)!]).toEqual([0, 1, 2, 3, 4]);
});

test('a round chart shows the figures of all columns', () => {
  // `createGroups` is used because `chartData` is not part of `PivotGrid`. The total row is not
  // drawn, and the blank region keeps its place with NaN, so that labels and values stay aligned.
  const { labels, total: whole } = createGroups(table, viewOf(byRegion), selectRows(table, [])).chartData();
  expect([labels, whole]).toEqual([['(blank)', 'North', 'South'], { name: 'Sum of Amount', values: [NaN, 1188, 100] }]);
});

test('a filter of a drill-down takes the place of the report’s own', () => {
  const view = viewOf({ ...byRegion, rows: [field('REGION', { filter: { members: ['South'] } })] });
  const total = (filters: MemberFilter[]) => textOf(layOut(view, filters)).at(-1);
  expect(total([])).toBe('Grand Total | 100 | 100');
  // The names are compared without regard to case, so `region` replaces the filter on REGION. A
  // filter on CITY, which the data lack, changes nothing.
  expect(total([{ uniqueName: 'region', members: ['North'] }])).toBe('Grand Total | -12 | 1,200 | 1,188');
  expect(total([{ uniqueName: 'CITY', members: ['Leeds'] }])).toBe('Grand Total | 100 | 100');
});

test('a stored report keeps what this version does not know, but not its rows', () => {
  const report = {
    dataSource: { dataSourceType: 'json', data: rows, mapping: 1 },
    options: { grid: { type: 'classic', showFilter: false }, drillThrough: true },
    slice: {
      rows: [field('REGION', { own: 1 })],
      columns: [field('[Measures]')],
      measures: [field('AMOUNT')],
      more: 2,
    },
    conditions: [3],
  } as PivotReport;
  const view = readReport(report);
  // The view's columns are replaced, yet the `[Measures]` entry has to come back behind the new
  // ones.
  const changed = writeReport(report, { ...view, columns: [field('MONTH')], viewType: 'charts' });
  expect(layoutOf(changed)).toMatchObject({
    dataSource: { dataSourceType: 'json', mapping: 1 },
    options: { viewType: 'charts', grid: { type: 'classic', showFilter: false }, drillThrough: true },
    slice: { rows: [field('REGION', { own: 1 })], columns: [field('MONTH'), field('[Measures]')], more: 2 },
    conditions: [3],
  });
  // Needs a check of its own, as `toMatchObject` ignores additional properties.
  expect(layoutOf(changed).dataSource).not.toHaveProperty('data');
  expect(readReport(JSON.parse(JSON.stringify(layoutOf(changed))) as PivotReport)).toEqual(readReport(changed));
  expect(layoutOf({ dataSource: { dataSourceType: 'csv', filename: 'a.csv' } }).dataSource!.filename).toBe('');
});

// A line break within quotes belongs to the value, and an empty line gives no row. In the second
// file the comma of "1,5" is data because semicolons separate the fields, and the leading byte
// order mark must not become part of the first name.
test.each([
  {
    name: 'quotes, separators and line ends',
    text: 'A,B\r\n"x, ""y""\nz",2\r\n\r\n,3',
    expected: [
      { A: 'x, "y"\nz', B: '2' },
      { A: '', B: '3' },
    ],
  },
  { name: 'semicolons', text: '\uFEFFA;B\n1,5;', expected: [{ A: '1,5', B: '' }] },
])('a file with $name', ({ text, expected }) => {
  expect(parseCsv(text)).toEqual(expected);
});
