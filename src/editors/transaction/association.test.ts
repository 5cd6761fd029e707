/*
 * Runs two sales orders through a test session to check what becomes of the document they began
 * from. The first saves while the component's function is on the window and expects the new id
 * there; the second is kept, found again and finished without that function, and expects an alert
 * instead.
 */
import { expect, test, vi } from 'vitest';
import { startSession } from '../../../test/session.ts';
import { markWorkClosed, replacePlainAlert } from '../../base/index.ts';
import { MenuEntry } from '../../contract/index.ts';
import { OpenTransaction } from './open-transaction.ts';
import { findUnfinished } from './unfinished.ts';

test('a transaction that was begun from a document takes its fields, and tells when it is saved', async () => {
  startSession();
  const addNewTranfeed = vi.fn();
  // Puts the function on the window anew at each call, because ending a transaction with the
  // document mark deletes it.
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
  // The ids name form 2, row 1 and the column, so the row has to be added first.
  transaction.fields.fill({ 'Detail2.1.item_code': 'I2007', 'Detail2.1.qty': '2' });
  await transaction.rows.save();
  const finished = await transaction.finish();
  expect(addNewTranfeed).toHaveBeenCalledExactlyOnceWith(finished!.tranId);
  transaction.end();

  // An abandoned transaction reports nothing, and removes the component's function.
  (await open()).end();
  // Both openings share one mock, so the count stays at the first order's single report.
  expect(addNewTranfeed).toHaveBeenCalledOnce();
  expect(window).not.toHaveProperty('tarvexAng');
});

test('an order that goes on after the app has ended is saved, and its document is named for the user', async () => {
  startSession();
  const showAlert = vi.fn();
  replacePlainAlert(showAlert);
  const entry = MenuEntry.of({ objName: 'sales_order', objType: 'T' });
  // The alert depends on `docName`: without a document name, `reportSavedTransaction` shows
  // nothing.
  const presets = { '@fromAng': 'true', docId: 'CL102', docName: 'order-albion.pdf', cust_code: 'C1001' };
  const begun = new OpenTransaction({ entry, mode: 'A', presets });
  await begun.open();
  begun.fields.fill({ 'Detail1.1.reference': 'PO-7731' });
  begun.keep();
  // The work of a page that has ended is free.
  markWorkClosed(begun.editorId);
  const transaction = new OpenTransaction((await findUnfinished()).starts[0]!);
  await transaction.open();
  await transaction.mainForms.next();
  await transaction.rows.add();
  transaction.fields.fill({ 'Detail2.1.item_code': 'I2007', 'Detail2.1.qty': '2' });
  await transaction.rows.save();
  expect(await transaction.finish()).not.toBeNull();
  // Flattening joins the arguments of all calls, so one element also proves that the alert came
  // only once.
  expect(showAlert.mock.calls.flat()).toEqual([expect.stringContaining('"order-albion.pdf"')]);
  transaction.end();
});
