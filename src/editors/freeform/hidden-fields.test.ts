/*
 * Checks fields that one row hides although the layout has them: on a page, where such a field
 * must not block the user, and in a transaction that is written and read back.
 */
import { expect, test } from 'vitest';
import { rewriteAnswers } from '../../../test/answers.ts';
import { startSession } from '../../../test/session.ts';
import { MenuEntry, readTransaction, writeTransaction } from '../../contract/index.ts';
import { OpenTransaction } from '../transaction/index.ts';
import { FreeFormPage } from './index.ts';

test('a required field that a row hides is neither shown nor asked for, until an item change shows it', async () => {
  const suite = startSession();
  // Each answer except that of an item change hides `terms`.
  rewriteAnswers(suite, (text, request) =>
    request.includes('ITEM_CHANGE') ? null : text.replace('<terms>', '<terms visible="0">'),
  );
  const transaction = new OpenTransaction({
    entry: MenuEntry.of({ objName: 'sales_order', objType: 'T' }),
    mode: 'A',
  });
  expect(await transaction.open()).toBe(true);
  const { fields } = transaction.details.getLayout(1)!;
  // Set before the page is drawn, because its inputs take `required` from the layout.
  fields.find(({ name }) => name === 'terms')!.required = true;
  const formPage = new FreeFormPage(transaction, 1, 1);
  document.body.append(formPage.element);
  const isShown = () => document.getElementById('Detail1.1.terms')!.checkVisibility();
  transaction.fields.fill({ 'Detail1.1.cust_code': 'C1001', 'Detail1.1.terms': '' });
  expect([isShown(), formPage.check()]).toEqual([false, true]);

  await transaction.fields.itemChange('Detail1.1.cust_code');
  // Emptied again in case the item change has filled it; otherwise nothing would be missing.
  transaction.fields.fill({ 'Detail1.1.terms': '' });
  expect([isShown(), formPage.check()]).toEqual([true, false]);
  formPage.dispose();
  transaction.end();
});

test('a waiting transaction keeps which fields a row hides', () => {
  const rows = [{ formNo: 2, domId: 1, dbId: '', values: { a: '1', b: '' }, hidden: ['b'] }];
  expect(readTransaction(writeTransaction({ rows })).rows).toEqual(rows);
});
