import { expect, test, vi } from 'vitest';
import { signIn, startSession } from '../../../test/session.ts';
import { findCached } from '../../objects/index.ts';
import { changeTag, loadTags, tagsOf } from './record-tags.ts';

test('without a network, a list that was not opened before has the tags of all its records', async () => {
  const suite = startSession('MAYA');
  await changeTag('INV', ['1', '2'], '3', true);
  await loadTags('SO');
  await vi.waitFor(async () => expect(await findCached('GET_ALL_TAG_DTL_MAYA')).toContain('INV'));
  signIn(suite, 'MAYA');
  suite.network = false;
  await loadTags('INV');
  expect(['1', '2', '4'].map((key) => tagsOf('INV', key))).toEqual([['3'], ['3'], []]);
});
