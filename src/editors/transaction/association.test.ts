import { expect, test, vi } from 'vitest';
import { startSession } from '../../../test/session.ts';
import { MenuEntry } from '../../contract/index.ts';
import { OpenTransaction } from './open-transaction.ts';

test('a transaction that was begun from a document takes its fields, and tells when it is saved', async () => {
  startSession();
  const addNewTranfeed = vi.fn();
  const open = async () => {
    Object.assign(window, { tarvexAng: { addNewTranfeed } });
    const presets = { '@fromAng': 'true', docId: 'CL102', cust_code: 'C1001', reference: 'PO-7731, call 2' };
    const entry = MenuEntry.of({ objName: 'sales_order', objType: 'T' });
    const transaction = new OpenTransaction({ entry, mode: 'A', presets });
    expect(await transaction.open()).toBe(true);
    return transaction;
  };
  const transaction = await open();
  expect(transaction.data.getRows(1)[0]!.values).toMatchObject({ cust_code: 'C1001', reference: 'PO-7731, call 2' });
  expect(transaction.data.getRows(1)[0]!.values).not.toHaveProperty('docId');
  await transaction.mainForms.next();
  await transaction.rows.add();
  transaction.fields.fill({ 'Detail2.1.item_code': 'I2007', 'Detail2.1.qty': '2' });
  await transaction.rows.save();
  const finished = await transaction.finish();
  expect(addNewTranfeed).toHaveBeenCalledExactlyOnceWith(finished!.tranId);
  transaction.end();

  // An abandoned transaction reports nothing, and removes the component's function.
  (await open()).end();
  expect(addNewTranfeed).toHaveBeenCalledOnce();
  expect(window).not.toHaveProperty('tarvexAng');
});
