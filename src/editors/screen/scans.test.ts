import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { TestSuite } from '../../../server/for-tests.ts';
import { startSession } from '../../../test/session.ts';
import { openScreen, VeltoGlobal } from '../../base/index.ts';
import { MenuEntry } from '../../contract/index.ts';
import { contribute as answerAlerts } from '../../kit/contribution.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { contribute } from '../contribution.ts';
import type { VeltoEditorContainer } from './index.ts';

contribute();
answerAlerts();

const isInBox = () => expect(document.activeElement?.className).toBe('scanboxinput');

async function openBoxes(objName = 'goods_receipt', presets = {}): Promise<TestSuite> {
  const suite = startSession();
  new WallToWallPanel('Home').enter();
  const entry = MenuEntry.of({ objName, objType: 'T', title: 'Receipts' });
  await openScreen('editor', entry, { mode: 'A', presets });
  await page.getByRole('button', { name: 'Next', exact: true }).click();
  await vi.waitFor(isInBox);
  return suite;
}

test('a row that is scanned by half stops Finish once', async () => {
  await openBoxes();
  await userEvent.keyboard('B1{Enter}');
  await page.getByRole('radio', { name: 'Check' }).click();
  await userEvent.keyboard('B1{Enter}');
  const finish = page.getByRole('button', { name: 'Finish', exact: true });
  await finish.click();
  await expect.element(page.getByText(/^The row with B1 is not complete/)).toBeVisible();
  await page.getByRole('button', { name: 'Ok' }).click();
  await finish.click();
  await expect.element(page.getByText(/Transaction Completed/)).toBeVisible();
});

test('a refusal that comes after Finish stops it, and scans go on in their box, not on the button', async () => {
  const suite = await openBoxes();
  suite.try('delay', { milliseconds: 600, times: 9 });
  await userEvent.keyboard('B1{Enter}B-TOO-LONG{Enter}');
  document.querySelector<HTMLElement>('[aria-label=Finish]')!.click();
  await expect.element(page.getByText(/^Not sent/)).toBeVisible();
  await vi.waitFor(isInBox);
  await userEvent.keyboard('B2{Enter}');
  const { transaction } = VeltoGlobal.getInstance().currentScreen as VeltoEditorContainer;
  await vi.waitFor(
    () => expect(transaction.rows.list().map(({ values }) => values.box_no)).toEqual(['B1', 'B2']),
    9000,
  );
});

test('Next waits for a scale, whose weight can be typed meanwhile, and stops where there is none', async () => {
  await openBoxes('wo_observ_entry', { batch_no: 'B7', employee_code: 'E00101' });
  const { transaction } = VeltoGlobal.getInstance().currentScreen as VeltoEditorContainer;
  const weights = () => transaction.data.getOwnRows(2).map(({ values }) => `${values.lot_no} ${values.net}`);
  const next = page.getByRole('button', { name: 'Next', exact: true });
  // M3 is a scale that never shows a steady weight.
  await userEvent.keyboard('I2001{Enter}L1{Enter}M3{Enter}I2002{Enter}L2{Enter}M1{Enter}');
  await next.click();
  await expect.element(page.getByText(/^2 waiting/)).toBeVisible();
  await userEvent.type(page.getByLabelText('Net weight'), '2.5{Enter}');
  await vi.waitFor(() => expect(transaction.pages.current.formNo).toBe(3));
  expect(weights()).toEqual(['L1 2.5', 'L2 12.350']);
  await page.getByRole('button', { name: 'Previous', exact: true }).click();
  await vi.waitFor(isInBox);
  await userEvent.keyboard('I2001{Enter}L3{Enter}M3{Enter}');
  await next.click();
  await page.getByRole('button', { name: 'Stop' }).click();
  await expect.element(page.getByText('M3 has shown no weight.')).toBeVisible();
  expect([transaction.pages.current.formNo, weights().length]).toEqual([2, 2]);
});
