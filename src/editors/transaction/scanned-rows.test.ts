/*
 * Runs scanned rows through an open transaction against a test suite server, and checks which of
 * them reach the list and in what order. Each test starts with a new session and a transaction
 * moved on to its next main form, because a scan joins the form of the page at hand. The tests
 * then make the server slow, refusing or failing, and wait for the queue before they compare the
 * rows.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { TestSuite } from '../../../server/for-tests.ts';
import { startSession } from '../../../test/session.ts';
import { busyStack } from '../../base/index.ts';
import { MenuEntry } from '../../contract/index.ts';
import { OpenTransaction } from './index.ts';

let suite: TestSuite;
let transaction: OpenTransaction;
let refused: string[];

beforeEach(async () => {
  suite = startSession();
  const entry = MenuEntry.of({ objName: 'goods_receipt', objType: 'T' });
  transaction = new OpenTransaction({ entry, mode: 'A' });
  refused = [];
  // The event also reports plain changes of the queue, so only news with a refusal is kept.
  transaction.events.on('scans', (news) => news.refused && refused.push(`${news.refused.text} ${news.refused.reason}`));
  await transaction.open();
  await transaction.mainForms.next();
});
const scan = (text: string) => transaction.scans.add(Promise.resolve([['box_no', text]]));
const boxes = () => transaction.rows.list().map(({ values }) => values.box_no);

test('scans that come faster than the server answers join the list in order, and steps wait for them', async () => {
  suite.try('delay', { milliseconds: 20, times: 99 });
  const texts = Array.from({ length: 30 }, (_, index) => `B${index}`);
  for (const text of texts) scan(text);
  // Sending starts only after this loop has ended, so all 30 still wait; they then go as batches
  // of 20 and 10.
  expect(transaction.scans.count).toBe(30);
  await transaction.finish();
  expect(boxes()).toEqual(texts);
});

test('a refused one is told, stays out, and holds up none of the others', async () => {
  for (const text of ['B1', 'B2', 'B222222', 'B3']) scan(text);
  // Finish was pressed before the refusal came, so it does not send the list without the box.
  expect(await transaction.finish()).toBeFalsy();
  expect(refused).toEqual([expect.stringMatching(/^B222222 .*takes at most 6 characters/)]);
  scan('B4');
  // This wait counts only refusals that come after its start, so the earlier one does not reject
  // it.
  await transaction.scans.waitUntilIdle();
  expect(boxes()).toEqual(['B1', 'B2', 'B3', 'B4']);
});

test('while the server cannot be reached they wait, and then come once', async () => {
  suite.try('half', { match: 'VALIDATE' });
  scan('B1');
  await expect(transaction.scans.waitUntilIdle()).rejects.toThrow('1 scans are not entered yet');
  // A new scan restarts the stopped queue. The row of the failed attempt is deselected first, so
  // B1 does not come twice.
  scan('B2');
  await vi.waitFor(() => expect(transaction.scans.count).toBe(0));
  expect(boxes()).toEqual(['B1', 'B2']);
});

test.each([1, 3])('the device goes on in the place of a server that fails %i times', async (times) => {
  const entry = MenuEntry.of({ objName: 'goods_receipt', objType: 'T', isOfflineEnabled: 'true' });
  transaction = new OpenTransaction({ entry, mode: 'A' });
  await transaction.open();
  await transaction.mainForms.next();
  suite.try('status500', { match: 'VALIDATE', times });
  // The busy indicator would keep the scanner's Enter from the page.
  const busy = vi.fn();
  const stop = busyStack.events.on('change', busy);
  for (const text of ['B1', 'B2', 'B3']) {
    scan(text);
    // The pause gives each scan time to go by itself, whereas B4 and B5 queue up together.
    await new Promise((resolve) => setTimeout(resolve, 30));
  }
  scan('B4');
  scan('B5');
  await transaction.scans.waitUntilIdle();
  stop();
  expect([boxes(), busy.mock.calls]).toEqual([['B1', 'B2', 'B3', 'B4', 'B5'], []]);
});
