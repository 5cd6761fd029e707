/*
 * Loses the answer to a change on purpose and checks what `askForChange` makes of each `afterLoss`
 * setting. Each case compares the words the caller ends up with and the number of requests about
 * the record that the suite has received.
 */
import { beforeEach, expect, test } from 'vitest';
import type { TestSuite } from '../../../server/for-tests.ts';
import { recordStatusPath, type AfterLoss } from '../../contract/index.ts';
import { startPage } from './for-tests.ts';
import { askForChange } from './server.ts';

let suite: TestSuite;
beforeEach(() => {
  suite = startPage();
});

test.each<[string, AfterLoss, number, string]>([
  ['is sent again where that leads to the same', 'repeat', 2, 'saved'],
  ['counts as saved if the server has made it', async () => true, 1, 'saved'],
  ['can be tried again if the server has not made it', async () => false, 1, 'has not made this change'],
  ['may have arrived if the server still cannot be asked', () => Promise.reject(new Error()), 1, 'may have arrived'],
  ['may have arrived where nobody can know', 'unknown', 1, 'may have arrived'],
])('a change whose answer gets lost %s', async (_, afterLoss, count, expected) => {
  suite.try('lost', { match: 'C1001' });
  const json = { key: 'C1001', status: 'Y' };
  const question = { servlet: `${recordStatusPath}customer`, method: 'POST', json } as const;
  // Success and failure both become a text, so that one check fits all cases: a resolved promise
  // gives `saved`, a rejected one its message.
  const outcome = await askForChange(question, afterLoss).then(
    () => 'saved',
    (error: Error) => error.message,
  );
  expect(outcome).toContain(expected);
  expect(suite.requests.filter(({ body }) => body.includes('C1001'))).toHaveLength(count);
});
