import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { recordsOf } from '../../../server/company/index.ts';
import type { TestSuite } from '../../../server/for-tests.ts';
import { startSession } from '../../../test/session.ts';
import { openScreen, VeltoGlobal } from '../../base/index.ts';
import { MenuEntry } from '../../contract/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { contribute } from '../contribution.ts';
import type { VeltoEditorContainer } from './index.ts';

contribute();
let suite: TestSuite;

const transaction = () => (VeltoGlobal.getInstance().currentScreen as VeltoEditorContainer).transaction;
const lines = () =>
  transaction()
    .data.getRows(2)
    .map(({ values }) => `${values.item_code}: ${values.qty}`);
const countOrders = () => recordsOf(suite.company, 'sales_order').length;
const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));
const alt = (key: string) => `{Alt>}{${key}}{/Alt}`;
const done = '{Control>}{Enter}{/Control}';
const line = (code: string, quantity: string) => `${alt('Insert')}${code}{Enter}${quantity}${done}`;

beforeEach(async () => {
  suite = startSession();
  new WallToWallPanel('Home').enter();
  const entry = MenuEntry.of({ objName: 'sales_order', objType: 'T', title: 'Orders', isOfflineEnabled: 'true' });
  await openScreen('editor', entry, { mode: 'A', presets: { cust_code: 'C1004' } });
  await vi.waitFor(() => expect(document.activeElement?.id).toBe('Detail1.1.order_date'));
  await userEvent.keyboard(alt('PageDown'));
  await vi.waitFor(() => expect(transaction().pages.current.formNo).toBe(2));
});

test('lines can be typed faster than the server answers', async () => {
  suite.try('delay', { milliseconds: 60, times: 100 });
  await userEvent.keyboard(line('i2001', '12') + line('I2015', '7') + line('I2024', '3'));
  await vi.waitFor(
    () => expect([transaction().pages.current.domId, lines()]).toEqual([0, ['I2001: 12', 'I2015: 7', 'I2024: 3']]),
    9000,
  );
});

test.each([
  ['pressed twice', done + done],
  ['held down', '{Control>}{Enter>9}{/Enter}{/Control}'],
])('Done that is %s does not send the order', async (_, keys) => {
  const before = countOrders();
  await userEvent.keyboard(line('I2001', '12').replace(done, keys));
  await vi.waitFor(() => expect(lines()).toEqual(['I2001: 12']));
  await pause(500);
  expect(countOrders()).toBe(before);
  await userEvent.keyboard(done);
  await vi.waitFor(() => expect(document.querySelector('#summary_msgLabel')).not.toBeNull());
});

test('what was typed behind a line that cannot be saved goes nowhere, and the user is told', async () => {
  await userEvent.keyboard(line('market', '12') + line('I2001', '7'));
  await vi.waitFor(() => expect(document.querySelector('.editor-notice')?.textContent).toContain('was not taken'));
  expect(lines()).toEqual(['market: 12']);
  expect(document.activeElement?.id).toMatch(/item_code$/);
  expect(document.body.textContent).toContain('No record matches "market"');
});

test('if a line cannot be added, the message stays, and what was typed for the line does not save the order', async () => {
  await userEvent.keyboard(line('I2001', '1'));
  await vi.waitFor(() => expect(transaction().pages.current.domId).toBe(0));
  const before = countOrders();
  suite.try('errors', { match: 'BLANK_DOM' });
  for (const keys of [alt('Insert'), ...'I2002', '{Enter}', '7', done]) {
    await userEvent.keyboard(keys);
    await pause(100);
  }
  await pause(300);
  const message = () => document.querySelector('dialog:modal')?.textContent;
  expect([lines(), countOrders(), message()]).toEqual([['I2001: 1'], before, expect.stringContaining('refused')]);
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(message()).toBeUndefined());
  expect(document.querySelector('.editor-notice')?.textContent).toContain('was not taken');
});
