/*
 * Makes every `setItem` of web storage throw a quota error; a kept copy must stay readable, also
 * by its full name `X_v_v`, while saving `iPin_v` rejects with `NotSaved`.
 */
import { expect, test, vi } from 'vitest';
import { deviceValue, NotSaved, setOwner, userCopy } from './index.ts';

test('where the browser keeps nothing, caches live with the page, and work that would be lost is refused', async () => {
  localStorage.clear();
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  await setOwner('v', 'v');
  await userCopy('X').keep('v');
  expect([await userCopy('X').read(), deviceValue('X_v_v').text]).toEqual(['v', 'v']);
  await expect(deviceValue('iPin_v').save('v')).rejects.toThrow(NotSaved);
});
