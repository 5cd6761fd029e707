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

async function openBoxes(): Promise<TestSuite> {
  const suite = startSession();
  new WallToWallPanel('Home').enter();
  const entry = MenuEntry.of({ objName: 'goods_receipt', objType: 'T', title: 'Receipts' });
  await openScreen('editor', entry, { mode: 'A' });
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
