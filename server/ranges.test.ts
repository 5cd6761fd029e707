/*
 * Checks the status, bytes and `content-range` that `cutRange` gives for a six-byte file.
 */
import { expect, test } from 'vitest';
import { cutRange } from './ranges.ts';

/**
 * Each byte equals its index, so the content shows where the cut fell.
 */
const body = Uint8Array.from([0, 1, 2, 3, 4, 5]);

test.each([
  ['bytes=2-3', 206, [2, 3], 'bytes 2-3/6'],
  ['bytes=4-', 206, [4, 5], 'bytes 4-5/6'],
  ['bytes=-1', 206, [5], 'bytes 5-5/6'],
  ['bytes=3-99', 206, [3, 4, 5], 'bytes 3-5/6'],
  ['bytes=6-', 416, [], 'bytes */6'],
  ['bytes=0-1,4-5', 200, [...body], undefined],
  [undefined, 200, [...body], undefined],
])('%s', (range, status, content, contentRange) => {
  const answer = cutRange({ status: 200, type: 'video/mp4', body }, range);
  // The body of the 416 answer is the empty text, which spreads to `[]` as well.
  expect([answer.status, [...(answer.body as Uint8Array)], answer.headers!['content-range']]).toEqual([
    ...[status, content, contentRange],
  ]);
});
