/*
 * Covers how a SuiteAnswer settles on a value and a failure text when the server replies, gives no
 * answer or refuses. The source is built from plain functions, so each case picks the reply and
 * the copy is always "old". The table drives reload, which never rejects, and the last test drives
 * get, which can.
 */
import { expect, test } from 'vitest';
import { startSession } from '../../test/session.ts';
import { SuiteFailure } from '../net/index.ts';
import { SuiteAnswer } from './suite-answer.ts';

const noAnswer = () => new SuiteFailure('answer', { words: 'No answer' });

// Only a SuiteFailure for "answer" or "network" makes load turn to the copy, so the plain Error
// leaves the value undefined.
test.each([
  ['an answer', 'new', undefined, { value: 'new', failure: null }],
  ['no answer, but a copy', noAnswer(), undefined, { value: 'old', failure: 'No answer' }],
  ['a refusal, over which no copy shows', new Error('Not allowed'), undefined, { failure: 'Not allowed' }],
  ['a failure after an answer, which stays', noAnswer(), 'last', { value: 'last', failure: 'No answer' }],
])('%s', async (_, reply, before, expected) => {
  startSession();
  const answer = new SuiteAnswer<string>({
    ask: async () => (reply instanceof Error ? Promise.reject(reply) : reply),
    findCopy: async () => 'old',
  });
  // A value already there makes loadCopy return early, so "last" is not replaced by "old".
  answer.value = before;
  await answer.reload();
  expect({ value: answer.value, failure: answer.failure }).toEqual({ value: undefined, ...expected });
});

// The request stays open until tell is called, so get can resolve only through the copy and
// isLoading is still true. The poll calls tell repeatedly because get may return before ask has
// run, while tell still does nothing.
test('a copy that shows first is there before the answer; without one the value fails as the request did', async () => {
  startSession();
  let tell: (value: string) => void = () => {};
  const ask = () => new Promise<string>((resolve) => (tell = resolve));
  const menu = new SuiteAnswer<string>({ ask, findCopy: async () => 'old', showsCopyFirst: true });
  expect([await menu.get(), menu.isLoading]).toEqual(['old', true]);
  const newValue = new Promise((resolve) => menu.events.on('change', ({ value }) => value === 'new' && resolve(value)));
  await expect.poll(() => (tell('new'), menu.value)).toBe('new');
  expect([await newValue, await menu.get()]).toEqual(['new', 'new']);
  await expect(new SuiteAnswer({ ask: () => Promise.reject(noAnswer()) }).get()).rejects.toThrow('No answer');
});
