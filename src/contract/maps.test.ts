/*
 * Checks that position texts are read into numbers or refused as null, and that routes keep each
 * point's text.
 */
import { expect, test } from 'vitest';
import { readPosition, readRoute, writePosition, writeRoutePoint } from './index.ts';

test.each([
  ['(19.079528, 72.89626900000007)', [19.079528, 72.89626900000007]],
  ['19.08,72.9', [19.08, 72.9]],
  ['(-33.9, 18.4,12.5)', [-33.9, 18.4]],
  ['(91, 0)', null],
  ['Harbour Street 4, Norwick', null],
  ['12, Mill Road', null],
  ['', null],
])('the position in "%s"', (text, expected) => {
  const position = readPosition(text);
  expect(position && [position.latitude, position.longitude]).toEqual(expected);
  // Only the first row ends this way; the others are not in the form that `writePosition` gives.
  if (position && text.endsWith('7)')) expect(writePosition(position)).toBe(text);
});

test('a route keeps the texts of its points, and leaves out what is none', () => {
  // The trailing zeros would be lost if the point were read and written anew.
  const first = '(19.0795280, 72.8962690,10)';
  const second = writeRoutePoint({ latitude: 19.1, longitude: 72.9 }, 7);
  expect(readRoute(`${first}~~${second}~nowhere`)).toEqual([first, '(19.1, 72.9,7)']);
});
