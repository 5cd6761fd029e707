/*
 * Types lines and scans faster than the server may answer, and checks that the saved summary holds
 * the same values in the same order. `begin` opens the transaction's form and `finish` completes
 * it and returns the summary as text, which each test takes apart with a pattern.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import signIn from '../scripts/sign-in.mjs';
import { computer, useApp } from './served-app.ts';

const app = useApp();

/** Opens a new transaction of the menu, for a user whose server takes so long for each answer. */
async function begin(folder: string, title: string, delay = 0): Promise<Page> {
  const page = await (await app.browser.newContext(computer)).newPage();
  await page.goto(app.address);
  await signIn(page);
  for (const name of ['Explorer', folder, title]) await page.getByText(name, { exact: true }).click();
  await page.getByRole('button', { name: 'Add', exact: true }).click();
  await page.locator('.main-flowpanel-container').waitFor();
  // The delay is set only now, so that signing in and opening the form are not slowed down.
  if (delay)
    await page.route('**/tarvex/**', async (route) => {
      await new Promise((resolve) => setTimeout(resolve, delay));
      await route.continue();
    });
  return page;
}

async function finish(page: Page): Promise<string> {
  await page.getByRole('button', { name: 'Finish', exact: true }).click();
  await page.getByText(/Transaction Completed/).waitFor();
  return page.locator('#summaryDataPreviewPanel').innerText();
}

test.concurrent.each([
  [40, 0],
  [40, 300],
  [8, 1500],
])(
  '%i lines that are typed without a pause arrive as typed, when each answer takes %i ms',
  async (count, delay) => {
    const page = await begin('Sales', 'Sales Orders', delay);
    const { keyboard } = page;
    await page.getByRole('combobox', { name: 'Customer' }).focus();
    await keyboard.type('c1004');
    await keyboard.press('Alt+PageDown');
    // Index 0 gives I2001 with 3, index 4 gives I2005 with 7 (28 % 24 is 4). Codes come again
    // after 24 lines, but each quantity is used once, so a mixed-up line shows.
    const lines = Array.from({ length: count }, (_, index) => [`I${2001 + ((index * 7) % 24)}`, String(index + 3)]);
    for (const [code, quantity] of lines as [string, string][]) {
      await keyboard.press('Alt+Insert');
      await keyboard.type(code);
      await keyboard.press('Enter');
      await keyboard.type(quantity);
      await keyboard.press('Control+Enter');
    }
    await page.getByText(`${count} lines`, { exact: true }).waitFor({ timeout: 150_000 });
    const summary = await finish(page);
    // The lazy `.*?` crosses line breaks and so pairs each item with the next quantity below it.
    const saved = [...summary.matchAll(/^Item\n(I\d+)$.*?^Quantity\n(\d+)$/gms)].map(([, code, quantity]) => [
      code,
      quantity,
    ]);
    expect(saved).toEqual(lines);
  },
  200_000,
);

test.concurrent('200 scans at ten a second arrive in order, though every twentieth is refused', async () => {
  const page = await begin('Goods', 'Goods Receipts');
  await page.getByRole('button', { name: 'Next', exact: true }).click();
  await page.locator('.scanboxinput:focus').waitFor();
  const start = Date.now();
  const boxes: string[] = [];
  for (let scan = 1; scan <= 200; scan++) {
    // Scans 20, 40 and so on to 200 are refused, which leaves 190 boxes.
    const isRefused = scan % 20 === 0;
    const box = isRefused ? `B${scan}-TOO-LONG` : `B${scan}`;
    if (!isRefused) boxes.push(box);
    await page.keyboard.type(box);
    await page.keyboard.press('Enter');
    // The wait counts from the common start, so that delays do not add up: scan 5 ends 500 ms
    // after the start, and a late scan does not wait.
    await page.waitForTimeout(Math.max(0, start + scan * 100 - Date.now()));
  }
  // A refusal that comes after Finish was pressed stops it.
  await page.locator('.scanState:empty').waitFor({ state: 'attached' });
  const summary = await finish(page);
  // A refused box in the summary would match in full, such as B20-TOO-LONG, and break the
  // comparison.
  expect(summary.match(/\bB\d\S*/g)).toEqual(boxes);
});
