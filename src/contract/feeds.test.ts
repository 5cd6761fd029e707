/*
 * Checks that search arguments written as request parameters are read back with the same values.
 */
import { expect, test } from 'vitest';
import { readFeedArguments, writeFeedArguments } from './feeds.ts';

test('search arguments arrive as they were entered; only separators in them are encoded', () => {
  const values = ['01/02/2027', 'A & B', '9:30', '5%', ''];
  const written = writeFeedArguments(values.map((value, at) => ({ name: `a${at}`, type: 'char', value })));
  // The ":" at the end stands before the fifth value, which is empty.
  expect(written.ARG_VALUES).toBe('01/02/2027:A & B:9%3A30:5%25:');
  expect(readFeedArguments((name) => written[name]!).map(({ value }) => value)).toEqual(values);
});
