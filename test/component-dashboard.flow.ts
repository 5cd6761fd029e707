/*
 * Walks through one dashboard in a phone-sized browser: it opens, scrolls, is filtered, is left
 * through an order and a linked list, and opens again offline. The steps build on each other,
 * since the filter and the data seen earlier are expected later on.
 */
import { expect, test } from 'vitest';
import signIn from '../scripts/sign-in.mjs';
import { phone, useApp } from './served-app.ts';

const app = useApp();

test('a component dashboard is filtered, left by its links and there again without a network', async () => {
  const page = await (await app.browser.newContext(phone)).newPage();
  const faults: string[] = [];
  page.on('pageerror', (error) => faults.push(error.message));
  const scripts: string[] = [];
  // Listens before the first page load, so that no request is missed.
  page.on('request', (request) => scripts.push(request.url()));
  await page.goto(app.address);
  await signIn(page);
  const press = (name: string) => page.getByRole('button', { name, exact: true }).last().click();

  await page.getByText('Explorer', { exact: true }).click();
  await page.getByText('Dashboards', { exact: true }).click();
  // The code for components must not load before a dashboard is opened.
  expect(scripts.filter((url) => url.includes('/components-'))).toEqual([]);
  await page.getByText('Sales Pulse', { exact: true }).click();
  await page.getByRole('img', { name: /by region: .*South/ }).waitFor();

  const list = page.locator('.qv-table-scroll');
  for (const top of [150, 300, 450]) {
    await list.evaluate((element, place) => void (element.scrollTop = place), top);
    // Leaves time for a late redraw that could move the list back.
    await page.waitForTimeout(150);
    expect(await list.evaluate(({ scrollTop }) => scrollTop)).toBe(top);
  }

  await press('Filter');
  await page.getByRole('combobox', { name: 'Region' }).selectOption('North');
  await press('Apply');
  // The pattern ends after North's number, so it does not match while another region follows.
  await page.getByRole('img', { name: /by region: North \d+$/ }).waitFor();

  const order = page.getByRole('button', { name: /^SO-/ }).first();
  const number = await order.textContent();
  await order.click();
  await page.getByText(`Order: ${number?.trim()}`).waitFor();
  await press('Back');
  // The filter must outlast the visit to the order.
  await page.getByText(/, Region North$/).waitFor();

  await page.getByRole('button', { name: 'Links' }).first().click();
  await page.getByRole('menuitem', { name: 'Visits' }).click();
  await page.getByText('How it went').waitFor();
  await press('Close');
  await press('Back');

  await page.context().setOffline(true);
  await page.getByText('Sales Pulse', { exact: true }).click();
  await page.getByText('what you last saw').first().waitFor();
  await page.context().setOffline(false);
  // Back online, fresh data must replace the notice without a click.
  await expect.poll(() => page.getByText('what you last saw').count()).toBe(0);
  expect(faults).toEqual([]);
});
