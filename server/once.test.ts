/*
 * Checks `answerOnce` with a `save` that adds a text to a list or replaces an earlier one.
 */
import { expect, test } from 'vitest';
import { answerOnce } from './once.ts';
import { Suite, type Call, type Session } from './suite.ts';

test('a save that is sent again counts once, and one that has changed since changes the first', () => {
  const suite = new Suite([]);
  const session = suite.startSession(suite.company.users[0]!);
  const records: string[] = [];
  const send = (randomStr: string, text: string, dummyInt = '1') => {
    const parameters = new URLSearchParams({ randomStr, text, dummyInt });
    const get = (name: string) => parameters.get(name) ?? '';
    const call = { suite, session, path: 'Save', parameters, get, body: '', files: [] } as unknown as Call & {
      session: Session;
    };
    return answerOnce(call, (before) => {
      // `before` is the first reply, here the place of the record, so a changed repeat overwrites
      // that record.
      const place = before === undefined ? records.length : Number(before);
      records[place] = text;
      return String(place);
    });
  };
  // The second call differs only in `dummyInt`, which is not content, so `save` does not run
  // again.
  expect([send('a', 'one'), send('a', 'one', '2'), send('b', 'one'), send('a', 'two')]).toEqual(['0', '0', '1', '0']);
  expect(records).toEqual(['two', 'one']);
});
