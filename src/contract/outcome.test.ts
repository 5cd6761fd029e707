/*
 * Runs sample server answers through the three readers of `outcome.ts` and pins whether each one
 * returns or throws. `ending` turns both results into one comparable value, so accepted and
 * refused answers can share a table.
 */
import { expect, test } from 'vitest';
import { expectContent, expectNoRefusal, expectWord } from './outcome.ts';

/**
 * A returned value passes through unchanged, while a thrown error becomes text with the prefix
 * "refused: ".
 */
const ending = (read: () => unknown): unknown => {
  try {
    return read();
  } catch (error) {
    return `refused: ${(error as Error).message}`;
  }
};
const notDone = 'refused: The server has not done this. Please try again.';

// "SO-1042" ends empty because a single word with a digit counts as a saved record's code. "Succ"
// is a beginning of "success", so it counts as a cut-off answer.
test.each([
  ['', ''],
  ['Success', ''],
  ['SO-1042', ''],
  ['{"result":"success","status":"N"}', ''],
  ['The order is confirmed already.', 'The order is confirmed already.'],
  [' "False" ', notDone],
  ['Unsuccessful', notDone],
  ['{"Result":"failure","error":"No stock"}', 'refused: No stock'],
  ['<Root><status>Error</status></Root>', notDone],
  ['<Root> <message>false</message></Root>', notDone],
  ['{"Errors":{"error":{"message":"Closed"}}}', 'refused: Closed'],
  ['{"EXCEPTION":"The cells are locked."}', 'refused: The cells are locked.'],
  ['{"result":{"status":"failure","message":"Full"}}', 'refused: Full'],
  ['{"status":500}', 'refused: The server has refused this.'],
  ['{"error":"An old one","result":"success"}', ''],
  ['{"result":"Queued"}', expect.stringMatching('^refused: Queued\nThe change may have arrived')],
  ['<Root><error>No stock</error></Root>', 'refused: No stock'],
  ['<Root><id>7</id><error></error></Root>', ''],
  ['<Root><row><name>Al', expect.stringMatching('^refused: .*only a part')],
  ['Succ', expect.stringMatching('^refused: .*only a part')],
  ['<!DOCTYPE html><html></html>', expect.stringMatching('^refused: A web page')],
])('a change that is answered by %j ends with %j', (answer, expected) => {
  // `toEqual` also accepts the `stringMatching` rows, which `toBe` would compare by identity.
  expect(ending(() => expectNoRefusal(answer))).toEqual(expected);
});

test.each([
  ['Success', true],
  ['success~SEP~3 rows', true],
  ['Unsuccessful', false],
  ['', false],
])('the word "Success" in %j confirms: %s', (answer, isConfirmed) => {
  // `expectWord` returns nothing on success, so `undefined` means confirmed.
  expect(ending(() => expectWord(answer, 'Success')) === undefined).toBe(isConfirmed);
});

test.each(['', ' ', 'false'])('%j holds no data', (answer) => {
  expect(() => expectContent(answer)).toThrow();
});
