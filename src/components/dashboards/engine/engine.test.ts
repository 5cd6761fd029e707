/*
 * Checks how dashboard filters get their values and what those values then do. Expressions and
 * metadata become a date, month, year or plain text; that value goes into subtitles, request
 * strings and scopes, passes from a tapped row to the next tile, and decides which rows stay. Rows
 * come from server answers of several shapes. The functions under test read the clock themselves,
 * so the expected dates hold only under the frozen time that is set before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { formatDate } from '../../../base/index.ts';
import { readComponentDashboard, type DashboardRow, type FilterDefinition } from '../../../contract/index.ts';
import { getDefaultDate } from './default-dates.ts';
import { currentValueOf, filterStringOf, filtersFrom, getDashboardSubtitle, scopeOf, filteredRows } from './filters.ts';
import { readAnswer, rowsOf, textIn } from './rows.ts';

// Months count from 0, so this is 31 May 2026. The last day of a long month shows clamping: one
// month back gives 30/04/2026, as April has no 31st.
beforeEach(() => vi.useFakeTimers({ now: new Date(2026, 4, 31, 10, 30) }));
afterEach(() => vi.useRealTimers());

/**
 * Month and year filters compare the end of a row's date, so the format has to end in MM/yyyy.
 */
const format = 'dd/MM/yyyy';
/**
 * Without `rest` the filter has neither a chosen value nor a default, so its current value is an
 * empty text.
 */
const filter = (rest: Partial<FilterDefinition>): FilterDefinition => ({
  col_name: 'A',
  col_descr: 'Area',
  type: '1',
  ...rest,
});

// Texts that are no complete call fall back to today: a bare QUARTER has no brackets, and
// `alert('x')` is neither a number nor a quoted text. WEEKS loses its S before the look-up, so two
// of them add 14 days.
test.each([
  ['CURRENT_DATE', '31/05/2026'],
  [undefined, '31/05/2026'],
  ['01/02/2020', '31/05/2026'],
  ["QUARTER('START')", '01/04/2026'],
  ['QUARTER("END")', '30/06/2026'],
  ["QUARTER('MTD')", '31/05/2026'],
  ['QUARTER', '31/05/2026'],
  ['LAST(30)', '01/05/2026'],
  ["LAST(1, 'MONTH')", '30/04/2026'],
  ["NEXT(2, 'WEEKS')", '14/06/2026'],
  ["LAST(alert('x'))", '31/05/2026'],
  ["LAST(1, 'MONTH').constructor", '31/05/2026'],
])('the default date %s is %s', (expression, expected) => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  expect(formatDate(getDefaultDate(expression), format)).toBe(expected);
});

// "May 2026" ends in two spaces: one follows the year item, the other follows the whole subtitle.
test.each<[string, string, FilterDefinition[], string]>([
  ['month and year', 'CURRENT_MONTH,CURRENT_YEAR', [], 'May 2026  '],
  ['a word', 'Sales', [], 'Sales '],
  ['filters on the title', '', [
    filter({ type: 4, default_value: 'CURRENT_DATE', show_ontitle: 1 }),
    filter({ default_value: 'x', show_ontitle: '0' }),
    filter({ col_descr: 'Month', type: '5', default_value: 'CURRENT_DATE', show_ontitle: '1' }),
    filter({ col_descr: 'Site', changedValue: ['S1', 'S2'], show_ontitle: '1' }),
  ], 'Area 31/05/2026, Month 05/2026, Site S1,S2'],
])('the subtitle shows %s', (_, sub_title, filters, expected) => {
  expect(getDashboardSubtitle({ sub_title, filters: { filter: filters } }, format)).toBe(expected);
}); // prettier-ignore

test('values of filters cannot add filters', () => {
  const filters = [filter({ changedValue: 'x&B=1' }), filter({ col_name: 'B', default_value: '2' })];
  expect(filterStringOf(filters, format)).toBe('A=x%26B%3D1&B=2&');
  // Names of files hold dates as they are, and leave out filters without a value.
  const day = filter({ col_name: 'DAY', type: '4', changedValue: '01/02/2027' });
  expect(scopeOf([...filters, day, filter({ col_name: 'C' })], format)).toBe('A=x%26B%3D1&B=2&DAY=01/02/2027');
});

// The fourth row would become 31/05/2026 if a plain date were sent through `getDefaultDate`, which
// answers today for texts it does not know.
test.each<[string, Partial<FilterDefinition>, DashboardRow, Partial<FilterDefinition> | null, string, boolean]>([
  ['the row', {}, { a: 7 }, null, '7', false],
  ['what was applied above', {}, { A: 'row' }, { changedValue: 'above' }, 'above', true],
  ['the default where the row has nothing', { default_value: 'd' }, { A: '' }, null, 'd', false],
  ['a date that was tapped', { type: 4 }, { A: '05/03/2021' }, null, '05/03/2021', false],
  ['a date to be worked out', { type: '4' }, { A: '' }, { changedValue: "QUARTER('START')" }, '01/04/2026', true],
])('a tile that opens from a row is filtered by %s', (_, rest, rowData, above, value, isChanged) => {
  const applied = above ? [filter(above)] : undefined;
  const result = filtersFrom([filter(rest)], { rowData, _appliedFilters: applied }, format);
  expect([result.filters[0]!.changedValue, result.isChanged]).toEqual([value, isChanged]);
});

test('a tapped value that holds a comma is one value, also further down', () => {
  const rows = [{ A: 'Iyer, Maya' }, { A: 'Iyer' }];
  const { filters } = filtersFrom([filter({})], { rowData: rows[0]! }, format);
  // The applied value has to stay a list here. As a plain text it would be split into "Iyer" and "
  // Maya", and the second row would pass instead of the first.
  const { filters: below } = filtersFrom([filter({})], { rowData: {}, _appliedFilters: filters }, format);
  expect([filters, below].map((those) => filteredRows(rows, those, format))).toEqual([[rows[0]], [rows[0]]]);
});

test('rows are found and filtered whatever their columns are called', () => {
  const rows = rowsOf({
    result: {},
    data: {
      data: [
        { REGION: 'N', DAY: '02/05/2026' },
        { REGION: 'S', DAY: '02/04/2026' },
      ],
    },
  });
  const [region, month] = [
    filter({ col_name: 'region', changedValue: 'N,E' }),
    filter({ col_name: 'day', type: 5, changedValue: '05/2026' }),
  ];
  const suiting = (filters: FilterDefinition[]) =>
    filteredRows(rows, filters, format).map((row) => textIn(row, 'Region'));
  // The ends are compared as texts: "N" lies between "A" and "P", "S" comes after "P".
  const range = filter({ col_name: 'region', type: '8', changedValue: 'A~P' });
  expect([region, range, month].map((one) => suiting([one]))).toEqual([['N'], ['N'], ['N']]);
  // No row has this column, so the filter is dropped; if it were applied, no row would pass.
  const ofAnotherTile = filter({ col_name: 'PURPOSE', changedValue: 'Order' });
  expect(suiting([filter({ col_name: 'region' }), ofAnotherTile])).toEqual(['N', 'S']);
  expect([rowsOf(null), rowsOf({ data: 'x' }), rowsOf({ DETAILS: [{ a: 1 }] })]).toEqual([[], [], [{ a: 1 }]]);
});

test.each([
  ['a list in the answer', { data: [{ A: 1 }] }],
  ['a list alone', [{ A: 1 }]],
  ['a text in the answer', { data: '[{"A":1}]' }],
  ['a text alone', '{"data":{"data":[{"A":1}]}}'],
])('rows may come as %s', (_, answer) => {
  expect(rowsOf(readAnswer(answer))).toEqual([{ A: 1 }]);
});

test.each([
  [
    'its default where metadata have an empty value',
    { type: 5, changedValue: '', default_value: 'CURRENT_DATE' },
    '05/2026',
  ],
  ['a default that is a number', { type: 6, changedValue: null, default_value: 2025 }, '2025'],
  ['the value that metadata give', { changedValue: 7, default_value: 8 }, '7'],
])('a filter begins with %s', (_, rest, value) => {
  const answer = { views: [], filters: { filter: [{ col_name: 'A', col_descr: 'Area', type: '1', ...rest }] } };
  const [read] = readComponentDashboard(answer)!.filters!.filter;
  expect(currentValueOf(read!, format)).toBe(value);
  // An empty value set after reading means that the user cleared the filter, so the default must
  // not return. Only an undefined `changedValue` leads to the default, which is why reading must
  // not keep empty values from metadata.
  expect(currentValueOf({ ...read!, changedValue: '' }, format)).toBe('');
});

test('a name that the suite does not know has no dashboard', () => {
  expect([{ result: 'unknown' }, { result: 'error', views: [] }, null].map(readComponentDashboard)).toEqual([
    null,
    null,
    null,
  ]);
});
