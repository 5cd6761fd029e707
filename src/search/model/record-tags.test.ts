/*
 * Checks how record tags are loaded, changed and parsed, against a simulated suite session. Two
 * tests drive loadTags and changeTag, then read the session's store through tagsOf; the table
 * between them checks only how tag ids are read from XML.
 */
import { expect, test, vi } from 'vitest';
import { rewriteAnswers } from '../../../test/answers.ts';
import { signIn, startSession } from '../../../test/session.ts';
import { readFeedSettings } from '../../contract/index.ts';
import { findCached } from '../../objects/index.ts';
import { changeTag, loadTags, tagsOf } from './record-tags.ts';

test('without a network, a list that was not opened before has the tags of all its records', async () => {
  const suite = startSession('MAYA');
  await changeTag('INV', ['1', '2'], '3', true);
  await loadTags('SO');
  // loadTags does not await the copy of all tags, so the network may be cut only once that copy is
  // in the cache.
  await vi.waitFor(async () => expect(await findCached('GET_ALL_TAG_DTL_MAYA')).toContain('INV'));
  signIn(suite, 'MAYA');
  suite.network = false;
  await loadTags('INV');
  expect(['1', '2', '4'].map((key) => tagsOf('INV', key))).toEqual([['3'], ['3'], []]);
});

test.each([
  ['id', '<TAG_ID id="3"/>'],
  ['value', '<TAG_ID value="3"/>'],
  ['tag_id, beside another one', '<TAG_ID state="7" tag_id="3"/>'],
])('a tag is known by its attribute %s', (_, tag) => {
  expect(readFeedSettings(`<Root>${tag}</Root>`).tags.map(({ id }) => id)).toEqual(['3']);
});

test('a tag stays when the suite writes its word for a success with a capital letter, and goes when it refuses', async () => {
  const suite = startSession('MAYA');
  // The second word contains "success", so a mere substring match would accept it and tag 4 would
  // stay.
  const answers = ['Success', 'Unsuccessful'];
  rewriteAnswers(suite, () => answers.shift()!);
  await changeTag('SO', ['1'], '3', true);
  await expect(changeTag('SO', ['1'], '4', true)).rejects.toThrow();
  expect(tagsOf('SO', '1')).toEqual(['3']);
});
