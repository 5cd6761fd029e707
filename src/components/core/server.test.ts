import { beforeEach, expect, test } from 'vitest';
import type { TestSuite } from '../../../server/for-tests.ts';
import { recordStatusPath } from '../../contract/index.ts';
import { startPage } from './for-tests.ts';
import { askForChange } from './server.ts';

let suite: TestSuite;
beforeEach(() => {
  suite = startPage();
});

test.each([
  ['is sent again where that changes nothing more', {}, 2, 'saved'],
  ['is unclear where only the server knows whether it counts twice', { reference: '7' }, 1, 'unclear'],
])('a change whose answer gets lost %s', async (_, more, count, expected) => {
  suite.try('lost', { match: 'C1001' });
  const json = { key: 'C1001', status: 'Y' };
  const question = {
    servlet: `${recordStatusPath}customer`,
    method: 'POST',
    json,
    isRepeatable: true,
    ...more,
  } as const;
  const outcome = await askForChange(question).then(
    () => 'saved',
    (error: { reason: string }) => error.reason,
  );
  expect([outcome, suite.requests.filter(({ body }) => body.includes('C1001')).length]).toEqual([expected, count]);
});
