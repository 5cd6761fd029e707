/*
 * Answers requests about background jobs with two status pictures, the result of a job as JSON and
 * its batch as CSV. Both job paths serve as prefixes: what follows them in the requested path is
 * the key to look up.
 */
import { jobFilePath, jobPath } from '../../src/contract/index.ts';
import { findJobResult, writeBatch } from '../company/background-jobs.ts';
import type { Conversation } from '../suite.ts';

/** Answers a picture: a coloured circle with a white symbol, whose lines are given as an SVG path. */
const mark = (name: string, colour: string, symbol: string): Conversation => ({
  path: `webqxt/images/${name}.svg`,
  answer: () => ({
    type: 'image/svg+xml',
    body: `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 20 20" fill="none" stroke="#fff" stroke-width="2"><circle cx="10" cy="10" r="10" fill="${colour}" stroke="none"/><path d="${symbol}"/></svg>`,
  }),
});

export const conversations: Conversation[] = [
  mark('Done', '#1b7f4b', 'M5 10l4 4 6-8'),
  mark('Error', '#c62828', 'M6 6l8 8M14 6l-8 8'),
  {
    path: jobPath,
    answer: ({ path }) => ({
      type: 'application/json; charset=utf-8',
      body: JSON.stringify(findJobResult(path.slice(jobPath.length))),
    }),
  },
  {
    path: jobFilePath,
    // The comparison with undefined matters: a batch that exists but is empty is answered with
    // 200, and only a missing one with 404.
    answer: ({ path }) => ({
      type: 'text/csv; charset=utf-8',
      status: writeBatch(path.slice(jobFilePath.length)) === undefined ? 404 : 200,
      body: writeBatch(path.slice(jobFilePath.length)) ?? '',
    }),
  },
];
