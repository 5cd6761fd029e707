/*
 * Runs the storage of a hosted page without a usable IndexedDB: values must still be written and
 * read, and `getData` must reject instead of waiting.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { VeltoGlobal } from '../base/index.ts';
import { VeltoStorage, VeltoStorageIndexedDB } from './index.ts';

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'log').mockImplementation(() => {});
  VeltoGlobal.getInstance().setHostedMode(true);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test.each([
  ['never opens', { open: () => new EventTarget() }, 1],
  ['is missing', undefined, 0],
])('a database that %s leaves web storage, and answers every caller', async (_, factory, alerts) => {
  vi.stubGlobal('indexedDB', factory);
  const written = VeltoStorage.setItem('X', 'v');
  // A bare `EventTarget` never fires an event, so whatever waits for the opening can only be
  // released by a timer.
  await vi.advanceTimersByTimeAsync(10_000);
  await written;
  expect(await VeltoStorage.getItem('X')).toBe('v');
  await expect(VeltoStorageIndexedDB.getData('#1')).rejects.toThrow('Unable to get data');
  expect(window.alert).toHaveBeenCalledTimes(alerts);
  await vi.advanceTimersByTimeAsync(10_000);
});
