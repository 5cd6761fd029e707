import { afterEach, beforeEach, expect, test } from 'vitest';
import { VeltoGlobal } from '../base/index.ts';
import { NotSaved, rawStore, userCopy, VeltoStorage, VeltoStorageIndexedDB } from './index.ts';

const answer = `<Root>${'x'.repeat(700_000)}</Root>`;
const transaction = `<Root>${'t'.repeat(900_000)}</Root>`;

beforeEach(() => {
  localStorage.clear();
  localStorage.setItem('userName', 'u1');
  localStorage.setItem('siteCode', 'S1');
});
afterEach(async () => {
  VeltoGlobal.getInstance().setHostedMode(false);
  localStorage.clear();
  await VeltoStorageIndexedDB.clearIDBData();
});

test.each([false, true])('a full storage makes room for what waits to be sent (hosted %s)', async (hosted) => {
  VeltoGlobal.getInstance().setHostedMode(hosted);
  // Its key looks like one of the user's.
  rawStore.set('orders_u1_S1', transaction);
  await VeltoStorage.setItem('pageSize', '50');
  for (let at = 0; at < 9; at++) await userCopy(`list${at}`).keep(answer);
  for (const key of ['orders1', 'orders2', 'orders3']) rawStore.set(key, transaction);

  expect(() => rawStore.set('orders4', transaction.repeat(6))).toThrow(NotSaved);
  expect(() => rawStore.updateList('orders', () => [transaction.repeat(6)])).toThrow(NotSaved);
  expect(localStorage.getItem('orders4')).toBeNull();
  for (const key of ['orders_u1_S1', 'orders1', 'orders2', 'orders3']) expect(rawStore.get(key)).toBe(transaction);
  expect(await VeltoStorage.getItem('pageSize')).toBe('50');
  // Only the copy went: the store behind it has the answer still.
  expect(await VeltoStorage.getItem('list0')).toBe(hosted ? answer : '');
});

test('an answer that fits nowhere is reported, and takes no waiting work with it', async () => {
  rawStore.set('orders1', transaction);
  expect(await userCopy('list').keep(answer.repeat(9))).toBe(false);
  expect(rawStore.get('orders1')).toBe(transaction);
});
