/*
 * Plays a user's steps in visits against a test session and checks that samples (form 3) stay with
 * the product row (form 2) they were entered under. Several tests rewrite the server's answers
 * first, so that the client has to cope with missing keys, partial lists or absent locks. The
 * helpers depend on the page at hand: a product must be added before a sample, and closing the
 * sample list leads back to that product. Results are read from the open transaction and, after
 * finishing, from the company's records.
 */
import { describe, expect, test, vi } from 'vitest';
import { findObject, recordsOf } from '../../../server/company/index.ts';
import { rewriteAnswers } from '../../../test/answers.ts';
import { startSession } from '../../../test/session.ts';
import { VeltoGlobal } from '../../base/index.ts';
import { MenuEntry, type TransactionRow } from '../../contract/index.ts';
import { listWaiting, MVeltoOffline, readWaitingForms, sync } from '../../offline/index.ts';
import { OpenTransaction, type EditorStart } from './open-transaction.ts';

/**
 * The given start is spread last, so a test can replace the mode or add a key or a waiting
 * transaction. Without one, a new visit opens that may be saved on the device.
 */
async function openVisit(start: Partial<EditorStart> = {}): Promise<OpenTransaction> {
  const entry = MenuEntry.of({ objName: 'visit', objType: 'W', isOfflineEnabled: 'true' });
  const transaction = new OpenTransaction({ entry, mode: 'A', ...start });
  expect(await transaction.open()).toBe(true);
  return transaction;
}

/**
 * Leaves the new product's page open and its row unsaved, so that the caller can add samples or
 * change the item first. The item change is awaited because its answer can lock sub-forms.
 */
async function addProduct(transaction: OpenTransaction, item: string): Promise<void> {
  expect(await transaction.rows.add()).toBe(true);
  const field = `Detail2.${transaction.pages.current.domId}.item_code`;
  transaction.fields.set(field, item);
  await transaction.fields.itemChange(field);
}

/**
 * Needs a product with its key at hand, because a sub-form without a parent key is locked. The
 * list must hold just this batch: samples of another product here would mean that rows were
 * matched to the wrong key.
 */
async function addSample(transaction: OpenTransaction, batch: string): Promise<void> {
  expect(await transaction.subForms.open(3)).toBe(true);
  expect(await transaction.rows.add()).toBe(true);
  const row = `Detail3.${transaction.pages.current.domId}.`;
  transaction.fields.fill({ [`${row}batch`]: batch, [`${row}qty`]: '1' });
  expect(await transaction.rows.save()).toBe(true);
  expect(transaction.rows.list().map(({ values }) => values.batch)).toEqual([batch]);
  transaction.pages.close();
}

// An empty replacement removes the column altogether, while the second one keeps it without a
// value. In both cases the client has to supply the key from the product row itself.
describe.each([
  ['leaves out', ''],
  ['leaves empty', '<item_code></item_code>'],
])('a server that %s the key of the row above in a sub-form', (_, column) => {
  // Strips the key from rows of forms 3 and 4 only. Product rows keep their item_code, from which
  // the parent key is worked out.
  const start = () => {
    const suite = startSession();
    rewriteAnswers(suite, (text) =>
      text.replace(/<Detail[34] [^]*?<\/Detail[34]>/g, (row) => row.replace(/<item_code>.*?<\/item_code>/, column)),
    );
    return suite;
  };
  // Pairs the item with the batch, as in "I2001 B1", so a sample saved under the wrong product
  // shows up. Without a number the last visit in the records is taken.
  const savedSamples = (suite: ReturnType<typeof startSession>, visitNo?: string) => {
    const visits = recordsOf(suite.company, 'visit');
    const saved = visitNo ? visits.find(([head]) => head!.dbId === visitNo)! : visits.at(-1)!;
    return saved.filter(({ formNo }) => formNo === 3).map(({ values }) => `${values.item_code} ${values.batch}`);
  };
  const fillVisit = async (transaction: OpenTransaction) => {
    transaction.fields.fill({ 'Detail1.1.cust_code': 'C1001', 'Detail1.1.purpose': 'NEW' });
    expect(await transaction.mainForms.next()).toBe(true);
    // Two products are needed, since with a single one a mixed-up key could go unnoticed.
    for (const [item, batch] of [
      ['I2001', 'B1'],
      ['I2002', 'B2'],
    ] as const) {
      await addProduct(transaction, item);
      await addSample(transaction, batch);
      // Counted while the product is still unsaved. The empty object stands for a second sub-form
      // whose content does not matter here, though it has to exist.
      expect(transaction.subForms.of()).toMatchObject([{ count: 1 }, {}]);
      expect(await transaction.rows.save()).toBe(true);
    }
  };

  test('gets the rows that the user has entered, each under its own', async () => {
    const suite = start();
    const transaction = await openVisit();
    await fillVisit(transaction);
    await transaction.mainForms.next();
    expect(await transaction.finish()).not.toBeNull();
    expect(savedSamples(suite)).toEqual(['I2001 B1', 'I2002 B2']);
    transaction.end();
  });

  test('gets them from an order that waits on the device, too', async () => {
    const suite = start();
    const state = VeltoGlobal.getInstance();
    const transaction = await openVisit();
    await fillVisit(transaction);
    // Switched only after the rows were entered, so they have already passed through the altered
    // answers when the device stores them.
    state.offline = true;
    await transaction.mainForms.next();
    expect(await transaction.finish()).toMatchObject({ isWaiting: true });
    transaction.end();
    const [waiting] = await listWaiting();
    // The stored forms are read separately and handed over with the waiting entry; the new
    // transaction restores its rows from them when it is constructed.
    const again = await openVisit({
      waiting: new MVeltoOffline('visit', 'MAYA1', { ...waiting!, forms: await readWaitingForms(waiting!) }),
    });
    await again.mainForms.next();
    await again.rows.open(2);
    await again.subForms.open(3);
    // Only B2 may be listed under the second product, which shows that the restored samples still
    // carry their product's key.
    expect(again.rows.list()).toMatchObject([{ values: { batch: 'B2' } }]);
    again.pages.close();
    await again.rows.save();
    await again.mainForms.next();
    expect(await again.finish()).toMatchObject({ isWaiting: true });
    again.end();
    state.offline = false;
    // Sending is repeated until nothing waits, because a failed expectation makes waitFor call the
    // function again.
    await vi.waitFor(async () => {
      await sync();
      expect(await listWaiting()).toEqual([]);
    });
    expect(savedSamples(suite)).toEqual(['I2001 B1', 'I2002 B2']);
  });
});

test('an answer with the rows under one product leaves those under the others', async () => {
  const suite = startSession();
  // Saving a sample is answered with the samples of its product only.
  rewriteAnswers(suite, (text, request) => {
    // Takes the item from the sent rows, whether or not it is wrapped in CDATA. A request without
    // DETAIL_XML or without such a code leaves it undefined.
    const [, item] =
      /<item_code>(?:<!\[CDATA\[)?(I\d+)/.exec(new URLSearchParams(request).get('DETAIL_XML') ?? '') ?? [];
    const isOther = (row: string) => !row.includes(item!);
    return item ? text.replace(/<Detail3 [^]*?<\/Detail3>/g, (row) => (isOther(row) ? '' : row)) : null;
  });
  const transaction = await openVisit({ mode: 'E', key: 'V-1002' });
  await transaction.mainForms.next();
  const before = transaction.data.getRows(3);
  expect(before).toHaveLength(1);
  await addProduct(transaction, 'I2001');
  await addSample(transaction, 'B1');
  // The answer to saving B1 lacked the older sample, so that one survives only if loading replaces
  // the rows of a single parent key.
  expect(transaction.data.getRows(3).map(({ values }) => values.batch)).toEqual([before[0]!.values.batch, 'B1']);
  // Removing the product takes its sample along: the two rows of form 3 become one.
  await transaction.rows.remove(transaction.pages.current.domId);
  expect(transaction.data.getRows(3)).toHaveLength(1);
  transaction.end();
});

test('a sub-form that an item change has locked opens again when the next answer does not lock it', async () => {
  const suite = startSession();
  // Drops just the empty elements, so an answer that lifts a lock no longer says so. Elements that
  // name a locked form stay.
  rewriteAnswers(suite, (text) => text.replace(/<protect_subform>(<!\[CDATA\[\]\]>)?<\/protect_subform>/g, ''));
  const transaction = await openVisit({ mode: 'E', key: 'V-1002' });
  await transaction.mainForms.next();
  const isLocked = () => transaction.subForms.of().map((subForm) => subForm.isLocked);
  // Cleaning goods have no samples.
  for (const item of ['I2019', 'I2020']) {
    await addProduct(transaction, item);
    expect(isLocked()).toEqual([true, false]);
    // The second product stays unsaved and at hand, because the changes below are made on its
    // page.
    if (item === 'I2019') await transaction.rows.save();
  }
  const { domId } = transaction.pages.current;
  const change = async (item: string) => {
    transaction.fields.set(`Detail2.${domId}.item_code`, item);
    await transaction.fields.itemChange(`Detail2.${domId}.item_code`);
  };
  await change('I2001');
  expect(isLocked()).toEqual([false, false]);
  // The other row is still locked, and so is a row without its key.
  expect(transaction.subForms.of(transaction.data.getRow(2, domId - 1)).map((subForm) => subForm.isLocked)).toEqual([
    true,
    false,
  ]);
  await change('');
  expect(isLocked()).toEqual([true, true]);
  transaction.end();
});

test('a sub-form counts neither rows that are only offered, nor deleted ones', async () => {
  const suite = startSession();
  const object = findObject(suite.company, 'visit')!;
  // Index 2 is form 3, counted from zero. This has to happen before the visit opens, since an open
  // transaction keeps its own form details.
  object.forms = object.forms.with(2, { ...object.forms[2]!, formViewOpts: 'required=Y' });
  const transaction = await openVisit({ mode: 'E', key: 'V-1002' });
  await transaction.mainForms.next();
  await transaction.rows.open(1);
  const [sample] = transaction.data.getRows(3) as [TransactionRow];
  // Both copies keep the sample's key and would be found under the same product. They differ from
  // it in their number and in the one mark that must exclude them.
  const offered = { ...sample, domId: 2, selected: 'N' as const };
  const deleted = { ...sample, domId: 3, state: { ...sample.state!, updateFlag: 'D' } };
  transaction.data.setRows(3, [sample, offered, deleted]);
  expect(transaction.subForms.of()[0]!.count).toBe(1);
  transaction.data.setRows(3, [offered, deleted]);
  // The sub-form is required, and nothing is chosen there.
  expect([transaction.subForms.of()[0]!.count, await transaction.rows.save()]).toEqual([0, false]);
  transaction.end();
});

test('a product whose samples the server does not delete stays whole, and can be deleted again', async () => {
  const suite = startSession();
  const transaction = await openVisit();
  transaction.fields.fill({ 'Detail1.1.cust_code': 'C1001', 'Detail1.1.purpose': 'NEW' });
  await transaction.mainForms.next();
  for (const item of ['I2001', 'I2002']) {
    await addProduct(transaction, item);
    await addSample(transaction, `B-${item}`);
    await transaction.rows.save();
  }
  const rows = () => [2, 3].map((formNo) => transaction.data.getRows(formNo).map(({ values }) => values.item_code));
  // Makes the server refuse to deselect a sample. The same removal succeeds further down without a
  // reset, so the refusal is used up by then.
  suite.try('errors', { match: 'FORM_NO=3&ACTION=DESELECT' });
  // Array elements are evaluated from left to right, so the rows are read after the removal has
  // ended.
  expect([await transaction.rows.remove(1), rows()]).toEqual([
    false,
    [
      ['I2001', 'I2002'],
      ['I2001', 'I2002'],
    ],
  ]);
  expect([await transaction.rows.remove(1), rows()]).toEqual([true, [['I2002'], ['I2002']]]);
  await transaction.mainForms.next();
  expect(await transaction.finish()).not.toBeNull();
  const saved = recordsOf(suite.company, 'visit').at(-1)!;
  expect(saved.filter(({ formNo }) => formNo === 2 || formNo === 3).map(({ values }) => values.item_code)).toEqual([
    'I2002',
    'I2002',
  ]);
  transaction.end();
});
