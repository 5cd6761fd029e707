/*
 * Runs a saved sales order through its steps against a suite that adds warnings to its answers,
 * and checks what the user is told, what is asked, and what is sent again. A warning that comes
 * with proof that the step was done is only shown. One that comes instead of the result becomes a
 * question, and a yes repeats the request with FORCESAVE. Each test changes the suite's answers or
 * the object's check before the step that should meet the warning, then reads the `ask` and `tell`
 * mocks, the requests and the company's records.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { findObject, recordsOf } from '../../../server/company/index.ts';
import type { TestSuite } from '../../../server/for-tests.ts';
import { rewriteAnswers } from '../../../test/answers.ts';
import { startSession } from '../../../test/session.ts';
import { VeltoGlobal } from '../../base/index.ts';
import { errorAnswer, MenuEntry, writeErrors } from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { listWaiting, performOfflineDelete, sync } from '../../offline/index.ts';
import { OpenTransaction } from './open-transaction.ts';

const warning = { id: '', type: 'W', message: 'Stock is low.' };
/**
 * What `confirmWarnings` builds from this warning: its words, a line break, and the fixed
 * question.
 */
const question = 'Stock is low.\nDo you want to go on?';
let suite: TestSuite;
let tell: ReturnType<typeof vi.fn<(message: string) => Promise<void>>>;
let ask: ReturnType<typeof vi.fn<(message: string) => Promise<boolean>>>;

// The mocks are made anew for each test, so their calls count from zero. The user agrees unless a
// test says otherwise.
beforeEach(() => {
  suite = startSession();
  ask = vi.fn(async () => true);
  vi.spyOn(VeltoAlertBox.getInstance(), 'showConfirm').mockImplementation(ask);
  tell = vi.fn(async () => {});
  vi.spyOn(VeltoAlertBox.getInstance(), 'showAlert').mockImplementation(tell);
});

async function openOrder(isOfflineEnabled = false): Promise<OpenTransaction> {
  const entry = MenuEntry.of({ objName: 'sales_order', objType: 'T', isOfflineEnabled: String(isOfflineEnabled) });
  const transaction = new OpenTransaction({ entry, mode: 'E', key: 'SO-1140' });
  expect(await transaction.open()).toBe(true);
  return transaction;
}

/** Lets the suite warn beside the rows of its answers. */
const warnBesideRows = () =>
  rewriteAnswers(suite, (text) => text.replace(/<Errors>.*?<\/Errors>/, writeErrors([warning])));
/** Lets the suite warn in place of the rows, until the request says that the user has read it. */
const warnBefore = (action: string) =>
  rewriteAnswers(suite, (_, request) =>
    request.includes(`ACTION=${action}`) && !request.includes('FORCESAVE=true') ? errorAnswer(warning) : null,
  );
/**
 * Only a yes to the question adds FORCESAVE to a request, so 0 means that nothing was pushed past
 * a warning.
 */
const sentByForce = () => suite.requests.filter(({ body }) => body.includes('FORCESAVE')).length;

test('a warning beside the rows is read, and the rows are taken', async () => {
  warnBesideRows();
  const transaction = await openOrder();
  expect(await transaction.mainForms.next()).toBe(true);
  // The warning was shown twice by the time the order had opened and gone on to its next form, and
  // neither step failed.
  expect(tell.mock.calls.map(([text]) => text)).toEqual(['Stock is low.', 'Stock is low.']);
  await transaction.rows.open(1);
  transaction.fields.set('Detail2.1.qty', '1');
  // Read after the quantity is set, so that a different amount can only come from the item change.
  const before = transaction.fields.get('Detail2.1.amount');
  await transaction.fields.itemChange('Detail2.1.qty');
  expect(transaction.fields.get('Detail2.1.amount')).not.toBe(before);
  // A message in front of the page would catch what the user types on.
  expect([transaction.faults.get('Detail2.1.qty'), tell.mock.calls.length]).toEqual(['Stock is low.', 2]);
  // The rows in the answers prove that the steps were done, so there is nothing to decide or to
  // repeat.
  expect([sentByForce(), ask.mock.calls]).toEqual([0, []]);
  transaction.end();
});

describe.each([
  ['next', 'Next', (transaction: OpenTransaction) => transaction.mainForms.next()],
  [
    'VALIDATE',
    'Done',
    async (transaction: OpenTransaction) => {
      // `warnBefore` matches only the action under test, so this step on the way to VALIDATE meets
      // no warning.
      await transaction.mainForms.next();
      await transaction.rows.open(1);
      return transaction.rows.save();
    },
  ],
] as const)('a warning in place of the rows at %s', (action, _, step) => {
  test.each([true, false])('lets the user decide: %s', async (isAgreed) => {
    warnBefore(action);
    ask.mockResolvedValue(isAgreed);
    const transaction = await openOrder();
    // After a yes the repeated request carries FORCESAVE=true, which `warnBefore` lets through.
    // After a no, `passWarnings` throws and the step reports false.
    expect(await step(transaction)).toBe(isAgreed);
    expect([ask.mock.calls, sentByForce()]).toEqual([[[question, 'Warning']], isAgreed ? 1 : 0]);
    transaction.end();
  });
});

describe('a finish that the server warns of', () => {
  // Looks into the company's records, so it does not depend on what the answer claims.
  const isSaved = () => recordsOf(suite.company, 'sales_order').some(([head]) => head!.values.reference === 'warned');
  const finish = async (isOfflineEnabled = false) => {
    const transaction = await openOrder(isOfflineEnabled);
    transaction.fields.set('Detail1.1.reference', 'warned');
    await transaction.mainForms.next();
    const finished = await transaction.finish();
    transaction.end();
    return { finished, outcome: transaction.outcome };
  };

  test.each([
    [true, false],
    [false, false],
    [true, true],
    [false, true],
  ])('is saved only if the user agrees: %s, from the device: %s', async (isAgreed, isOfflineEnabled) => {
    const object = findObject(suite.company, 'sales_order')!;
    object.check = () => [warning];
    ask.mockResolvedValue(isAgreed);
    // The rows that come along do not say that they are saved.
    rewriteAnswers(suite, (text, request) =>
      request.includes('ACTION=finish') && !text.includes('prv_tran_id')
        ? text.replace('</Root>', '<Detail1 domID="1"><order_no>SO-1140</order_no></Detail1></Root>')
        : null,
    );
    const { finished, outcome } = await finish(isOfflineEnabled);
    expect([finished?.tranId, isSaved(), sentByForce()]).toEqual(
      isAgreed ? ['SO-1140', true, 1] : [undefined, false, 0],
    );
    expect([ask.mock.calls, outcome]).toEqual([[[question, 'Warning']], 'Not sent']);
  });

  test('and that has saved the record is not sent again', async () => {
    // Only the errors are exchanged. The key of the saved order stays in the answer, and by it the
    // step counts as done.
    rewriteAnswers(suite, (text, request) =>
      request.includes('ACTION=finish') ? text.replace(/<Errors>.*?<\/Errors>/, writeErrors([warning])) : null,
    );
    const { finished } = await finish();
    expect([finished?.tranId, sentByForce(), ask.mock.calls.length]).toEqual(['SO-1140', 0, 0]);
    expect(tell).toHaveBeenCalledExactlyOnceWith('Stock is low.', 'Warning');
  });

  test('and that waits on the device stays there, until the user finishes it again', async () => {
    findObject(suite.company, 'sales_order')!.check = () => [warning];
    const state = VeltoGlobal.getInstance();
    const transaction = await openOrder(true);
    transaction.fields.set('Detail1.1.reference', 'warned');
    await transaction.mainForms.next();
    // The network goes only now, because the steps before still need the server's answers.
    state.offline = true;
    expect(await transaction.finish()).toMatchObject({ isWaiting: true });
    transaction.end();
    state.offline = false;
    // Nobody is asked during a sync, so the warning counts as a refusal and its text is kept with
    // the waiting transaction.
    await expect(sync()).rejects.toMatchObject({ reason: 'refused' });
    expect([(await listWaiting())[0]?.failure, isSaved(), sentByForce()]).toEqual(['Stock is low.', false, 0]);
    // Takes the transaction off the device, so that it does not wait there during later tests.
    await performOfflineDelete((await listWaiting())[0]!);
  });

  test('with a real error beside the warning stays refused', async () => {
    // The second fault has no type W, so the answer is more than a warning. The user would agree
    // by default here, so a question asked by mistake would show as a forced request.
    findObject(suite.company, 'sales_order')!.check = () => [warning, { message: 'No stock.' }];
    expect([(await finish()).finished, isSaved(), sentByForce()]).toEqual([null, false, 0]);
  });
});
