/*
 * Checks that loosely typed JSON takes the types and the shape of a blank value, first through
 * `completeRecord` itself and then through two readers of answers.
 */
import { expect, test } from 'vitest';
import { completeRecord, readCourseContent, readDocumentConfiguration } from './index.ts';

/**
 * The single entry in `rows` and `codes` is a pattern for entries, not a default: null gives empty
 * lists.
 */
const blank = { id: '', count: 0, isOpen: false, rows: [{ name: '', size: 0 }], place: { city: '' }, codes: [''] };

test.each([
  [null, blank, { ...blank, rows: [], codes: [] }],
  [
    { id: 7, count: '3', isOpen: 'Y', rows: { name: 'a' }, place: null, codes: 'x', more: 1 },
    blank,
    { id: '7', count: 3, isOpen: true, rows: [{ name: 'a', size: 0 }], place: { city: '' }, codes: ['x'], more: 1 },
  ],
  // A missing member gets the value of the blank.
  [{ isOpen: null }, { state: 'Active', isOpen: 'N' }, { state: 'Active', isOpen: 'N' }],
  [[{ name: null, size: '1.5' }], [{ name: '', size: 0 }], [{ name: '', size: 1.5 }]],
])('an answer %j is completed', (value, empty, expected) =>
  expect(completeRecord<object>(empty, value)).toEqual(expected),
);

test('counts that come as texts add up, and a type that is a number is a name', () => {
  const { rating } = readCourseContent({ rating: { overallRatings: ['0', '8', '12'] } } as never);
  // The sum shows that the counts are numbers: as texts, they would be joined to "00812" instead
  // of giving 20.
  expect(rating.overallRatings.reduce((sum, count) => sum + count, 0)).toBe(20);
  const [type] = readDocumentConfiguration('{"docTypes": {"docType": 1099, "contentType": null}}').docTypes;
  expect([type!.docType, type!.contentType]).toEqual(['1099', []]);
});
