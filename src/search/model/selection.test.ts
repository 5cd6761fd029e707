/*
 * Checks the smart filter: how a selection is built from quick filters, pruned when those vanish,
 * counted, and compiled into a row test, and which values a column offers. The rows are shared,
 * and the table of selections names the expected ones by their position.
 */
import { expect, test } from 'vitest';
import { ColumnInfo, type QuickFilter } from '../../contract/index.ts';
import type { FeedRow } from '../../objects/index.ts';
import {
  compileSelection,
  countOf,
  defaultsOf,
  keepOffered,
  emptySelection,
  valuesOf,
  type Selection,
} from './selection.ts';

const rows = [
  { state: 'O', city: 'Norwick', total: '900' },
  { state: 'P', city: 'Norwick', total: '20' },
  { state: 'L', city: '', total: '1200' },
].map((values, at) => ({ dbId: String(at), values }) as unknown as FeedRow);
const filter = (more: Partial<QuickFilter>): QuickFilter => ({
  name: '',
  type: 'C',
  column: '',
  choice: 'many',
  formNo: 1,
  isDefault: false,
  values: [],
  ...more,
});
const filters = [
  filter({ name: 'State', column: 'state', values: ['O', 'L'] }),
  filter({ name: 'Large', type: 'E', isDefault: true, values: [" H.TOTAL > '100' "] }),
];
const states = new Map([
  ['O', 'Open'],
  ['P', 'Paid'],
  ['L', 'Late'],
]);
const optionsOf = (column: string) => (column === 'state' ? states : null);
/**
 * Only expressions look up columnInfo. The decimal type matters: compared as text, "20" would
 * exceed "100" and row 1 would pass "Large".
 */
const context = {
  filters,
  columnInfo: [ColumnInfo.of({ logicalName: 'total', physicalName: 'H.TOTAL', type: 'decimal' })],
  optionsOf,
  tagsOf: ({ dbId }: FeedRow) => (dbId === '1' ? ['3'] : []),
};

// Values within one column are alternatives, while columns and words must all hold. The word
// "open" matches row 0 through the option text of its code O.
test.each<[string, Partial<Selection>, number[]]>([
  ['nothing keeps all', {}, [0, 1, 2]],
  ['two values of a column', { values: { state: ['O', 'P'] } }, [0, 1]],
  ['a row without a value', { values: { city: [''] } }, [2]],
  ['columns together', { values: { state: ['P', 'L'], city: ['Norwick'] } }, [1]],
  ['a column without a value', { values: { state: [] } }, [0, 1, 2]],
  ['an expression', { expressionNames: ['Large'] }, [0, 2]],
  ['a tag', { tags: ['1', '3'] }, [1]],
  ['words as they show', { text: 'norwick open' }, [0]],
])('%s', (_, part, expected) => {
  const keeps = compileSelection({ ...emptySelection, ...part }, context);
  expect(rows.flatMap((row, at) => (keeps(row) ? [at] : []))).toEqual(expected);
});

test('a feed opens with what is saved and enabled, and counts it', () => {
  const selection = defaultsOf(filters);
  expect(selection).toMatchObject({ values: { state: ['O', 'L'] }, expressionNames: ['Large'] });
  // Two states and one expression: each chosen value counts by itself.
  expect(countOf(selection)).toBe(3);
});

test('a removed filter hides no rows any more', () => {
  // No quick filter of type C has the column city, and none of type E is called "Gone". The text
  // depends on no filter and stays.
  const chosen = {
    ...emptySelection,
    values: { state: ['O'], city: ['Norwick'] },
    expressionNames: ['Large', 'Gone'],
    text: 'a',
  };
  const left = { ...emptySelection, values: { state: ['O'] }, expressionNames: ['Large'], text: 'a' };
  expect(keepOffered(chosen, filters)).toEqual(left);
});

test('a column offers the values of the rows, and those that are chosen', () => {
  // The slice leaves out the row with L, which is offered with count 0 only because it is chosen.
  const offered = valuesOf('state', rows.slice(0, 2), ['L'], optionsOf);
  expect(offered.map(({ text, count }) => `${text} ${count}`)).toEqual(['Late 0', 'Open 1', 'Paid 1']);
  expect(valuesOf('city', rows, [], optionsOf)[0]).toEqual({ value: '', text: '(none)', count: 1 });
});
