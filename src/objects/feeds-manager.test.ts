/*
 * Checks how `FeedsManager` searches, filters and sorts small lists. Results are joined into a
 * string, mostly of first letters, so one comparison covers both which rows show and their order.
 * Filters and sorts change the manager's state, so each test starts with a new one.
 */
import { beforeEach, expect, test } from 'vitest';
import { FeedsManager, type FeedMatchType, type FeedSelectionMode } from './index.ts';

/**
 * Bread has no `selected` and counts as unselected, like "N".
 */
const rows = [
  { values: { a: 'Red lentils', b: 'O' }, selected: 'Y' as const },
  { values: { a: 'Bread', b: 'C' } },
  { values: { a: 'Infrared lamp', b: '' }, selected: 'N' as const },
];
const options = new Map([
  ['O', 'Open'],
  ['C', 'Closed'],
]);
let manager: FeedsManager<(typeof rows)[number]>;
beforeEach(() => {
  manager = new FeedsManager(rows, (column) => (column === 'b' ? options : null));
});
const visible = () => manager.visible.map(({ values }) => values.a[0]).join('');

// Options exist only for column b, so "open" finds nothing in column a. An empty value is dropped
// before the view counts, hence RBI even for "S".
test.each<[string, string[], FeedMatchType, FeedSelectionMode, string]>([
  ['', ['red'], 0, 'A', 'RI'],
  ['b, a', ['red'], 2, 'A', 'R'],
  ['a', ['bread'], 1, 'A', ''],
  ['a', ['Bread'], 1, 'A', 'B'],
  ['a', ['open'], 0, 'A', ''],
  ['', ['lentils', 'open'], 0, 'A', 'R'],
  ['', ['red'], 0, 'S', 'R'],
  ['', ['red'], 0, 'U', 'I'],
  ['', [''], 0, 'S', 'RBI'],
])('in "%s" %j is found by match %i and view %s: "%s"', (columns, values, matchType, view, found) => {
  Object.assign(manager, { matchType, view });
  manager.search(columns, ...values);
  expect(visible()).toBe(found);
});

test('a filter without a match says so and keeps what the last one has found', () => {
  manager.filterMapped('a', 're', 'NOTMAPPED');
  expect(visible()).toBe('BI');
  expect(() => manager.filterMapped('a', 'lamp', 'MAPPED')).toThrow('No match found.');
  expect(visible()).toBe('R');
  manager.search('', '');
  expect(visible()).toBe('BI');
  manager.filterMapped('a', 're', '');
  expect(visible()).toBe('BIR');
});

// One text that is no number puts the whole column in text order: "10" before "9".
test.each([
  ['numbers', ['10', '9', '', '9.5'], ['', '9', '9.5', '10']],
  ['days', ['02/01/2026', '', '10/12/2025'], ['', '10/12/2025', '02/01/2026']],
  ['times', ['02/01/2026 09:00:00', '02/01/2026 08:59:00'], ['02/01/2026 08:59:00', '02/01/2026 09:00:00']],
  ['texts among numbers', ['9', 'abc', '10'], ['10', '9', 'abc']],
])('a column of %s has one order', (_, numbers, sorted) => {
  const table = new FeedsManager(numbers.map((n) => ({ values: { n } })));
  const order = () => table.visible.map(({ values }) => values.n);
  table.sortFeedsOnColumn('n');
  expect(order()).toEqual(sorted);
  table.ascending = false;
  table.sortFeedsOnColumn('n');
  expect(order()).toEqual(sorted.toReversed());
});

test('rows with equal values keep their order in both directions', () => {
  const table = new FeedsManager(['b1', 'a1', 'a2', 'b2'].map((name) => ({ values: { name, n: name[0]! } })));
  for (const [ascending, order] of [
    [true, 'a1a2b1b2'],
    [false, 'b1b2a1a2'],
  ] as const) {
    // The second pass starts from a1a2b1b2; a mere reversal would give b2b1a2a1.
    table.ascending = ascending;
    table.sortFeedsOnColumn('n');
    expect(table.visible.map(({ values }) => values.name).join('')).toBe(order);
  }
});
