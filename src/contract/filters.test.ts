/*
 * Checks the filter language in both directions, and then what filters do to rows. Single
 * conditions are written and read back, and texts outside the language must throw. The last table
 * sends its expressions through the query form first, so writing, reading and matching are tested
 * together.
 */
import { expect, test } from 'vitest';
import {
  passesFilter,
  readExpression,
  readQuery,
  valueReaderOf,
  writeExpression,
  writeQuery,
  type FilterCondition,
} from './filters.ts';

/**
 * The empty `joint` marks the last condition: reading stops there.
 */
const one = (operator: FilterCondition['operator'], ...values: string[]): FilterCondition => ({
  column: 'T.X',
  operator,
  values,
  joint: '',
});

test.each([
  [one('CONTAINS', 'ab'), " T.X LIKE '%ab%' "],
  [one('LIKE ENDS WITH', '50%'), " T.X LIKE '%50%' "],
  [one('LIKE', "O'Hara"), " T.X LIKE 'O''Hara' "],
  [one('IN', 'Port Ellery', 'a, b'), " T.X IN ('Port Ellery','a, b') "],
  [one('BETWEEN', '1 May', '5 May'), " T.X BETWEEN '1 May' AND '5 May' "],
  [one('!=', "' OR '1'='1"), " T.X != ''' OR ''1''=''1' "],
  [one('BETWEEN', '?', '?'), " T.X BETWEEN '?' AND '?' "],
])('%j is written, and read again', (condition, text) => {
  expect(writeExpression([condition])).toBe(text);
  // In the written text, a value that ends with a "%" cannot be told from one that holds it elsewhere.
  if (condition.values[0] !== '50%') expect(readExpression(text)).toEqual([condition]);
});

test('filters of the suite’s own are read, and both ends of a BETWEEN are asked for', () => {
  // A column follows the first "and", not a quoted text, so it joins two conditions instead of
  // leading to the upper end of the BETWEEN.
  const text = "H.A between '?' and H.B in ( '1', '2' ) OR c <> 'x'";
  expect(readExpression(text).map(({ operator, values, joint }) => [operator, values.join('|'), joint])).toEqual([
    ['BETWEEN', '?|?', 'AND'],
    ['IN', '1|2', 'OR'],
    ['!=', 'x', ''],
  ]);
});

test.each(["T.X = 'a'; DROP", 'T.X = a', "T.X = 'a' AND", "(T.X = 'a'", "T.X = 'a' OR 1=1"])(
  '%s is no filter',
  (text) => {
    expect(() => readExpression(text)).toThrow('cannot be read');
    // Only "(T.X = 'a'" has the opening bracket that a query needs, and it fails because the
    // closing one is missing.
    expect(() => readQuery(text)).toThrow('cannot be read');
  },
);
test('a column’s name cannot carry anything else', () => {
  expect(() => writeExpression([{ ...one('=', 'a'), column: "1=1 OR 'a'" }])).toThrow('is no column');
});

/**
 * The third row is blank: `!=` finds it, but comparisons by size never do, so "day < '01/01/2026'"
 * gives row 1 alone.
 */
const rows = [
  { city: 'Norwick', total: '90.00', day: '02/01/2026' },
  { city: 'Port Ellery', total: '1,100.00', day: '15/12/2025' },
  { city: '', total: '', day: '' },
];
/**
 * Columns not named here are read as "char". As a decimal, "1,100.00" becomes 1100 and exceeds 95;
 * as text it would sort before "95".
 */
const types: Record<string, string> = { total: 'decimal', day: 'date' };

test.each([
  ["city = 'norwick'", [0]],
  ["city != 'Norwick'", [1, 2]],
  ["total > '95'", [1]],
  ["day BETWEEN '01/12/2025' AND '01/01/2026'", [1]],
  ["day < '01/01/2026'", [1]],
  ["city LIKE '%ell%'", [1]],
  ["city IN ('Norwick','Port Ellery') AND total < '100'", [0]],
  // AND binds more closely.
  ["city = 'Norwick' OR city = 'Port Ellery' AND total < '100'", [0]],
])('%s finds rows %j', (text, expected) => {
  const query = readQuery(writeQuery([readExpression(text)]));
  const found = rows.flatMap((row, at) => {
    const valueOf = (column: string) => ({
      text: row[column as keyof typeof row],
      read: valueReaderOf(types[column] ?? 'char', 'dd/MM/yyyy'),
    });
    return query.every((filter) => passesFilter(filter, valueOf)) ? [at] : [];
  });
  expect(found).toEqual(expected);
});
