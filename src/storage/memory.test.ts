import { expect, test, vi } from 'vitest';
import { NotSaved, rawStore, VeltoStorage } from './index.ts';

test('where the browser keeps nothing, caches live with the page, and work that would be lost is refused', async () => {
  localStorage.clear();
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  for (const key of ['userName', 'siteCode', 'X']) await VeltoStorage.setItem(key, 'v');
  expect([await VeltoStorage.getItem('X'), VeltoStorage.getItemSync('X_v_v')]).toEqual(['v', 'v']);
  expect(() => rawStore.set('orders1', '<Root/>')).toThrow(NotSaved);
});
