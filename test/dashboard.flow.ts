/*
 * Plays a finger on a chart with raw touch events and reads from the chart's place on the screen
 * whether the page moved along.
 */
import { expect, test } from 'vitest';
import signIn from '../scripts/sign-in.mjs';
import { phone, useApp } from './served-app.ts';

const app = useApp();

test('a finger that moves up on a chart scrolls the dashboard', async () => {
  const page = await (await app.browser.newContext(phone)).newPage();
  await page.goto(app.address);
  await signIn(page);
  await page.getByText('Dashboard', { exact: true }).first().click();
  await page.getByText(/^Refreshed/).waitFor();
  const chart = page.getByRole('region', { name: 'Sales by region' }).locator('canvas');
  const { x, y, width, height } = (await chart.boundingBox())!;
  const shell = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', up = 0) => {
    // A touchEnd carries no points, as no finger is left; otherwise one finger stands `up` pixels
    // above the chart's middle.
    const touchPoints = type === 'touchEnd' ? [] : [{ x: x + width / 2, y: y + height / 2 - up }];
    return shell.send('Input.dispatchTouchEvent', { type, touchPoints });
  };
  await touch('touchStart');
  for (let up = 10; up <= 100; up += 10) await touch('touchMove', up);
  await touch('touchEnd');
  // The finger moves 100 pixels, but a browser may use up the first ones before it scrolls, so 50
  // are enough.
  await expect.poll(async () => (await chart.boundingBox())!.y).toBeLessThan(y - 50);
});
