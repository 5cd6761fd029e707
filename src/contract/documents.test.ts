/*
 * Checks how answers about viewings become numbers and lists, with one text for both readers,
 * since `readViewings` goes through `readUsage` unless `DATA` is already a list.
 */
import { expect, test } from 'vitest';
import { readUsage, readViewings } from './documents.ts';

const visit = { START_TIME: '1735689600000', END_TIME: 1735689630000, ACTIVITIES: null };

test('times of viewings are read as numbers, also when the suite writes them as texts', () => {
  const users = { MAYA: { NAME: 'Maya', USAGE_DATA: [visit] }, OMAR: { NAME: 'Omar', USAGE_DATA: null } };
  const usage = JSON.stringify({ DOC_NAME: 'a.pdf', DATA: users });
  expect(readUsage(usage).DATA).toMatchObject({
    MAYA: { USAGE_DATA: [{ START_TIME: 1735689600000 }] },
    OMAR: { USAGE_DATA: [] },
  });
  expect(readViewings(usage)).toMatchObject([{ USER_ID: 'MAYA', FILE_TYPE: 'pdf', TOTAL_TIME: 30_000 }]);
  // A list in `DATA` bypasses `readUsage`, so `parseRecords` alone has to convert the time.
  expect(readViewings(JSON.stringify({ DATA: [visit] }))).toMatchObject([{ START_TIME: 1735689600000 }]);
});

test('a document that nobody has viewed has no viewings, and half an answer is none', () => {
  expect(readViewings('{"DOC_NAME":"a.pdf","DATA":null}')).toEqual([]);
  // A missing `DATA` throws, whereas null, as above, means no viewings.
  expect(() => readViewings('{"DOC_NAME":"a.pdf"}')).toThrow();
});
