/*
 * Fills web storage beyond its limit and checks what gives way: copies may go, device values must
 * stay. Both tests start with the same user and site in storage. The first runs with hosted mode
 * off and on, because its last step depends on whether a larger store still has the copy.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { VeltoGlobal } from '../base/index.ts';
import { deviceValue, NotSaved, userCopy, VeltoStorage, VeltoStorageIndexedDB } from './index.ts';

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

test.each([false, true])('a full storage makes room for what must stay (hosted %s)', async (hosted) => {
  VeltoGlobal.getInstance().setHostedMode(hosted);
  // The first name looks like the key of a user's value.
  const orders = ['orders_u1_S1', 'orders1', 'orders2', 'orders3'].map(deviceValue);
  const [first, ...others] = orders;
  await first!.save(transaction);
  await VeltoStorage.setItem('pageSize', '50');
  // Nine answers of 700,013 characters come to about 6.3 million, more than the five million or so
  // that web storage usually holds, so older copies have to go for newer ones.
  for (let at = 0; at < 9; at++) await userCopy(`list${at}`).keep(answer);
  for (const one of others) await one.save(transaction);

  await expect(deviceValue('orders4').save(transaction.repeat(6))).rejects.toThrow(NotSaved);
  expect(() => deviceValue('orders').changeList(() => [transaction.repeat(6)])).toThrow(NotSaved);
  expect(localStorage.getItem('orders4')).toBeNull();
  for (const { text } of orders) expect(text).toBe(transaction);
  expect(await VeltoStorage.getItem('pageSize')).toBe('50');
  // Only the copy in web storage was removed: the larger store behind it still has the answer.
  expect(await userCopy('list0').read()).toBe(hosted ? answer : '');
});

test('an answer that fits nowhere is reported, and takes nothing with it that must stay', async () => {
  await deviceValue('orders1').save(transaction);
  // The mark is written before the value, so makeRoom finds a copy but frees 0 characters, and the
  // save gives up instead of trying for ever.
  expect(await userCopy('list').keep(answer.repeat(9))).toBe(false);
  expect(deviceValue('orders1').text).toBe(transaction);
});
