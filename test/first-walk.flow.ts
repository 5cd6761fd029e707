/*
 * Walks through the app as a user does on a first visit: sign in, open the menu, add orders and
 * see them in the list. `openPage` starts each of the first two walks in a fresh browser context
 * and collects uncaught page errors in `faults`, which these tests expect to be empty at the end.
 * The last test opens its own page, because the browser must be changed before the app loads.
 */
import type { BrowserContextOptions, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import signIn from '../scripts/sign-in.mjs';
import { computer, phone, useApp } from './served-app.ts';

const app = useApp();
/**
 * Shared by the tests and emptied by `openPage`, so tests here must not run at the same time.
 */
let faults: string[];

async function openPage(path: string, device: BrowserContextOptions): Promise<Page> {
  const page = await (await app.browser.newContext(device)).newPage();
  faults = [];
  page.on('pageerror', (error) => faults.push(error.message));
  await page.goto(app.address + path);
  return page;
}

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const lookup = (page: Page, name: string) => page.getByRole('combobox', { name });

/** Adds an order with one line, as far as its summary. */
async function addOrder(page: Page, quantity: string): Promise<void> {
  await button(page, 'Add').click();
  await lookup(page, 'Customer').fill('Albion');
  await page.getByRole('option', { name: 'Albion Stores' }).click();
  await button(page, 'Next').click();
  await button(page, 'Add').click();
  await lookup(page, 'Item').fill('Black tea');
  await page.getByRole('option', { name: 'Black tea' }).click();
  await page.getByLabel('Quantity').fill(quantity);
  // Moving on to another field ends the input of the quantity, as a user's next step would.
  await page.getByLabel('Discount').focus();
}

async function finish(page: Page): Promise<void> {
  await button(page, 'Done').click();
  await button(page, 'Finish').click();
}

test('an order goes from the menu to the list, with a network and without one', async () => {
  const page = await openPage('/', phone);
  await signIn(page);
  await page.getByText('Explorer', { exact: true }).click();
  await page.getByText('Sales', { exact: true }).click();
  await page.getByText('Sales Orders', { exact: true }).click();
  // In an app that has started twice, each feature adds its buttons twice.
  await button(page, 'Scope').waitFor();

  await addOrder(page, '12');
  // The amount is polled because it is worked out after the input: 12 pieces at 18.00 make 216.00.
  await expect.poll(() => page.getByLabel('Amount').inputValue()).toBe('216.00');
  await finish(page);
  await page.getByText(/Transaction Completed\s+#ID SO-/).waitFor();
  await button(page, 'Close').click();
  await page
    .getByText(/SO-\d+ · .* · 216.00/)
    .first()
    .waitFor();

  // Cuts off the whole browser context, so the second order can only be kept on the device.
  await page.context().setOffline(true);
  await addOrder(page, '7');
  await finish(page);
  await page.getByText('Saved on this device, not completed yet.').waitFor();
  await button(page, 'Close').click();
  await page.getByText('Waiting', { exact: true }).waitFor();

  // Nothing is pressed from here on: the waiting order must go out by itself and get its number.
  // Its 7 pieces make 126.00, which tells it from the first.
  await page.context().setOffline(false);
  await page.getByText(/SO-\d+ · .* · 126.00/).waitFor();
  expect(await page.getByText('Waiting', { exact: true }).count()).toBe(0);
  expect(faults).toEqual([]);
});

test('the page that the server hosts leads to the same menu', async () => {
  const page = await openPage('/browser.html', computer);
  await signIn(page);
  await page.getByText('Explorer', { exact: true }).click();
  await page.getByText('Sales', { exact: true }).waitFor();
  expect(faults).toEqual([]);
});

test('a browser that is too old is told so, and the app does not start in it', async () => {
  const page = await app.browser.newPage();
  // Takes away one feature before the page's scripts run, so that the browser looks like an old
  // one.
  await page.addInitScript(() => delete (HTMLElement.prototype as { inert?: boolean }).inert);
  await page.goto(app.address);
  await page.getByRole('alert').getByText('This browser is too old').waitFor();
  // `count` does not wait, so a late start of the app would be missed without this pause.
  await page.waitForLoadState('networkidle');
  expect(await page.getByLabel('User Id').count()).toBe(0);
});
