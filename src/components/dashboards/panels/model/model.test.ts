/*
 * Runs the row-shaping functions on small lists and compares the columns that come out. The
 * grouping cases share one list, so they either check that it stays unchanged or work on a clone
 * of it. Browser storage, from which cards and the leaderboard take values, is set up anew before
 * each test.
 */
import '@angular/compiler';
import { beforeEach, expect, test, vi } from 'vitest';
import type { Aggregation, CardRow, DashboardRow } from '../../../../contract/index.ts';
import { page } from '../../../core/page.ts';
import {
  APPLY_AGGREGATION,
  AVERAGE,
  formatData,
  GROUP_BY_KEYS,
  MINMAX,
  RANK,
  SORT_BY,
  SUM,
  updateImage,
  updateStorageValue,
} from './composite-utils.ts';
import { readRows, shapeRows } from './panel-rows.ts';

beforeEach(() => {
  localStorage.clear();
  localStorage.setItem('userName', 'MAYA');
  vi.spyOn(console, 'log').mockImplementation(() => {});
});

const rows = [
  { REGION: 'N', AMT: '1,200', QTY: 4 },
  { REGION: 'S', AMT: -30, QTY: 1 },
  { REGION: 'N', AMT: 800, QTY: null },
  { REGION: 'S', AMT: '-10', QTY: 2 },
];

// Each expected pair is AMT and QTY of one group, N before S; a column without an aggregation
// keeps the value of the group's first row. AVG runs after SUM and so wins the shared column, but
// on fresh copies: (1200 + 800) / 2 = 1000, where reading SUM's result would give (2000 + 800) / 2
// = 1400. COUNT includes the row whose QTY is null.
test.each<[string, Aggregation, unknown[][]]>([
  ['totals', { SUM: 'AMT, QTY,' }, [[2000, 4], [-40, 3]]],
  ['a total and a mean of one column, both of the original values', { SUM: 'AMT', AVG: 'AMT' }, [[1000, 4], [-20, 1]]],
  ['the greatest of negative numbers, as it stands', { MAX: 'AMT' }, [['1,200', 4], ['-10', 1]]],
  ['the least, and a count', { MIN: 'AMT', COUNT: 'qty' }, [[800, 2], [-30, 2]]],
])('groups have %s', (_, request, expected) => {
  const before = structuredClone(rows);
  expect(APPLY_AGGREGATION(rows, 'region', request).map(({ AMT, QTY }) => [AMT, QTY])).toEqual(expected);
  expect(rows).toEqual(before);
}); // prettier-ignore

test('aggregates of plain rows and of groups', () => {
  // Plain rows give one number, for the first column only: 1200 - 30 + 800 - 10 = 1960. The
  // repeated call shows that nothing was written into the rows. The null QTY counts in the mean,
  // so 7 / 4 = 1.75 becomes 2.
  expect([SUM(rows, 'AMT,QTY'), SUM(rows, 'AMT,QTY'), SUM(rows, ''), AVERAGE(rows, 'QTY'), AVERAGE([], 'QTY')]).toEqual(
    [1960, 1960, 0, 2, 0],
  );
  // Totals of groups are written into their first rows, hence the clone.
  const groups = GROUP_BY_KEYS(structuredClone(rows), 'REGION');
  expect(SUM(groups, 'QTY').map(({ QTY }) => QTY)).toEqual([4, 3]);
  expect(MINMAX([[{ A: 'none' }]], 'A', 'MAX')).toEqual([[{ A: 0 }]]);
  expect(APPLY_AGGREGATION([], 'REGION', { SUM: 'AMT' })).toEqual([]);
});

// Values without a number keep their order at the end in either direction. Only the exact text
// "ASC" turns numbers upwards, and dates ignore the order.
test.each([
  ['number', 'ASC', ['x', '9', '100', '1,200', ''], ['9', '100', '1,200', 'x', '']],
  ['number', 'asc', ['9', '', '1,200', '100'], ['1,200', '100', '9', '']],
  ['date', 'DESC', ['20270102', '20261231'], ['20261231', '20270102']],
  ['', '', ['Item 10', 'Item 2', 'item 1'], ['item 1', 'Item 2', 'Item 10']],
])('sorts by a %s, order "%s"', (type, order, values, expected) => {
  const sorted = SORT_BY(values.map((V) => ({ V })), 'V', type, order);
  expect(sorted.map(({ V }) => V)).toEqual(expected);
}); // prettier-ignore

test.each<[string, string, boolean, unknown[]]>([
  ['MAYA', '2:2', false, [undefined, undefined, 1, 2, 2]],
  [' MAYA ', '2:2', true, [undefined, undefined, 1, 2, 3]],
  ['maya', '1:2', false, [undefined, undefined, 1, 2]],
  ['MAYA', '', false, [1, 2, 2, 4, undefined]],
])('a leaderboard around "%s", window "%s"', (user, window, isSequential, ranks) => {
  // Sorted, the scores are 90, 80, 80, 70, with ranks 1, 2, 2, 4. The user stands first, so "2:2"
  // begins with two empty rows. The name "maya" does not match, which puts the start at -1 - 1 =
  // -2.
  const scores: DashboardRow[] = [[70, 'D'], ['80', 'B'], [90, user], [80, 'C']].map(([S, U]) => ({ S, U }));
  const board = RANK(scores, 'S', 'U', window, isSequential);
  expect(board.map(({ rank }) => rank)).toEqual(ranks);
  const own = board.filter(({ image }) => image === 'USER:MAYA').map(({ U }) => U);
  expect(own).toEqual(user.trim() === 'MAYA' ? [user] : []);
}); // prettier-ignore

test.each<[CardRow, string | undefined]>([
  [{ image: 'https://h/a.png', alt_image_column: 'ICON', ICON: 'up.svg' }, 'https://h/a.png'],
  [{ image_column: 'USER:EMP', EMP: 'OMAR' }, 'user OMAR'],
  [{ image_column: 'CODE', thumb_obj: 'item', CODE: 'I1' }, 'item I1'],
  [{ image_column: 'CODE', CODE: 'a.png' }, 'a.png'],
  [{ image: 'USER_STATIC' }, 'angplugin/assets/images/svg/avatar.svg'],
  [{ image: 'USER:MAYA' }, 'user MAYA'],
  [{}, undefined],
])('the picture of %o', (row, image) => {
  page.getUserImage = (user) => `user ${user}`;
  page.getResourceImage = (object, value) => `${object} ${value}`;
  expect(updateImage(row).image).toBe(image);
  if (row.ICON) expect(row.alt_image).toBe('angplugin/assets/images/svg/up.svg');
});

test('rows follow the rules of their panel, and the rows of the tile stay as they are', () => {
  const dataFormats = [
    { formatCondition: 'data.AMT > component_config.least', formatExpressions: ["data.THEME = 'green'"] },
  ];
  const shape = { group_by: 'REGION', aggregation: { SUM: 'AMT' }, row: { THEME: 'gray' }, dataFormats, least: 0 };
  expect(shapeRows(readRows({ data: rows }), shape).map(({ AMT, THEME }) => [AMT, THEME])).toEqual([
    [2000, 'green'],
    [-40, 'gray'],
  ]);
  expect(rows[0]).toEqual({ REGION: 'N', AMT: '1,200', QTY: 4 });
  // The assignment does run, as it replaces the 1, but a rule gets undefined for the stored user
  // name.
  const reach = [{ formatCondition: 'true', formatExpressions: ['data.A = localStorage.userName'] }];
  expect(formatData<DashboardRow>({ A: 1 }, { dataFormats: reach }).A).toBeUndefined();
});

test('a card gets its value of web storage, or its own', () => {
  const card = (more: CardRow = {}): CardRow => ({ _STORAGE_KEY: 'CALLS', _OBJECT_KEY: 'SHOWN', ...more });
  const shown = (one: CardRow) => (updateStorageValue(one), one.SHOWN);
  // Without a stored or own value, the shown column is not set at all.
  expect([shown(card({ CALLS: 'own' })), shown(card())]).toEqual(['own       ', undefined]);
  localStorage.setItem('CALLS', '12');
  expect(shown(card({ CALLS: 'own' }))).toBe('12        ');
});
