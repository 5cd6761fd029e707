/*
 * Checks when the code of a customer is locked. Each case opens a transaction, draws a page for it
 * and compares the `readOnly` state of the code with that of the name, which can be edited in
 * every case.
 */
import { expect, test } from 'vitest';
import { startSession } from '../../../test/session.ts';
import { MenuEntry } from '../../contract/index.ts';
import { MVeltoOffline } from '../../offline/index.ts';
import { OpenTransaction, type EditorStart } from '../transaction/index.ts';
import { FreeFormPage } from './index.ts';

/**
 * The row carries a code either way; only `dbId` tells whether the server has it, and it is empty
 * for a new customer.
 */
const waitingOnDevice = (dbId: string) => {
  const waiting = new MVeltoOffline('customer', 'MAYA1');
  waiting.setRows(1, [{ formNo: 1, domId: 1, dbId, values: { cust_code: 'C1001', cust_name: 'Blue' } }]);
  return waiting;
};

// The starts are functions, so that their waiting rows are made inside the test, after the session
// has started.
test.each<[string, () => Partial<EditorStart>, boolean]>([
  ['a new customer', () => ({ mode: 'A' }), false],
  ['a new customer that waits on the device', () => ({ mode: 'A', waiting: waitingOnDevice('') }), false],
  ['a customer of the server', () => ({ mode: 'E', key: 'C1001' }), true],
  ['his changes that wait on the device', () => ({ mode: 'E', waiting: waitingOnDevice('C1001') }), true],
])('the code of %s can be changed only before the server has it', async (_, start, isFixed) => {
  startSession('OMAR');
  const entry = MenuEntry.of({ objName: 'customer', objType: 'T', isOfflineEnabled: 'true' });
  // The case's own start is spread last, so its mode replaces the 'A' given here.
  const transaction = new OpenTransaction({ entry, mode: 'A', ...start() });
  expect(await transaction.open()).toBe(true);
  const formPage = new FreeFormPage(transaction, 1, 1);
  // The fields are looked up by id, which finds only elements that are in the document.
  document.body.append(formPage.element);
  const isReadOnly = (name: string) => (document.getElementById(`Detail1.1.${name}`) as HTMLInputElement).readOnly;
  expect([isReadOnly('cust_code'), isReadOnly('cust_name')]).toEqual([isFixed, false]);
  formPage.dispose();
  transaction.end();
});
