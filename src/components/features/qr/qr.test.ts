/*
 * Runs the two QR components in a browser page against a test suite that is started anew for each
 * test. The first test drives the countdown with a faked clock. The others make a request for new
 * codes fail on screen, then check what a retry, a cancel or another choice of lines does to the
 * pictures.
 */
import '@angular/compiler';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { TestSuite } from '../../../../server/for-tests.ts';
import { application, show, startPage } from '../../core/for-tests.ts';
import { ConfigMap } from '../../core/plugin-config.ts';
import { AsnQrComponent } from './asn-qr.ts';
import { EmployeeQrComponent } from './employee-qr.ts';

let suite: TestSuite;
beforeEach(() => {
  suite = startPage();
});
afterEach(() => {
  // Runs after a failed test too, so a faked clock never reaches the next one.
  vi.useRealTimers();
});

test("an employee's code is renewed every ten minutes, and at once after a phone has slept", async () => {
  const getEncodedQr = vi.fn(() => `code ${getEncodedQr.mock.calls.length}`);
  Object.assign(window, { getEncodedQr });
  // This must come before the component is shown, as its constructor starts the interval. Other
  // timers stay real.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
  const element = await show(EmployeeQrComponent, { pluginMetadata: new ConfigMap() });
  const app = await application();
  const after = (seconds: number) => {
    vi.advanceTimersByTime(seconds * 1000);
    app.tick();
    return [element.querySelector('b')!.textContent, getEncodedQr.mock.calls.length];
  };
  // The steps add up to 0, 59, 60, 599 and 600 seconds. At 59 the rest is 599 - 59 = 540, shown as
  // 9:0 without padding; at 600 a second code is made.
  expect([after(0), after(59), after(1), after(539), after(1)]).toEqual([
    ['9:59', 1],
    ['9:0', 1],
    ['8:59', 1],
    ['0:0', 1],
    ['9:59', 2],
  ]);
  // Moves the clock by an hour without firing the interval, as in sleep, so only the event can
  // cause the renewal.
  vi.setSystemTime(Date.now() + 3_600_000);
  document.dispatchEvent(new Event('visibilitychange'));
  expect(after(0)).toEqual(['9:59', 3]);
  await show(AsnQrComponent, { pluginMetadata: new ConfigMap() });
  // An hour of ticks adds no call, which shows that the employee component cleared its interval
  // when it was replaced.
  vi.advanceTimersByTime(3_600_000);
  expect(getEncodedQr).toHaveBeenCalledTimes(3);
});

test('a shipping notice gets new codes once, whatever its number holds', async () => {
  // The slash and the ampersand would split the path or the query if the service did not encode
  // them.
  const feedData = { ASN_NO: 'ASN/27&4' };
  await show(AsnQrComponent, { pluginMetadata: new ConfigMap([['compData', { feedData }]]) });
  await expect.element(page.getByRole('img', { name: 'QR code of line 2' })).toBeVisible();
  const pictures = () => [...document.querySelectorAll('img')].map(({ src }) => src);
  const [first, second] = pictures();
  await page.getByRole('button', { name: 'Regenerate' }).click();
  await page.getByLabelText('New codes for').selectOptions('2');
  suite.try('half', { match: 'regenrateQrData' });
  await page.getByRole('button', { name: 'Make new codes' }).click();
  await expect.element(page.getByRole('alert')).toHaveTextContent(/cannot be read/);
  expect(pictures()).toEqual([first, second]);
  await page.getByRole('button', { name: 'Make new codes' }).click();
  await expect.poll(() => pictures().filter((one) => one !== first && one !== second).length).toBe(1);
  expect(pictures()[0]).toBe(first);
});

test('codes that may no longer be valid are not printed', async () => {
  await show(AsnQrComponent, { pluginMetadata: new ConfigMap([['compData', { feedData: { ASN_NO: 'ASN-2041' } }]]) });
  const picture = () => document.querySelector('img')?.src;
  await expect.poll(picture).toBeTruthy();
  const first = picture();
  await page.getByRole('button', { name: 'Regenerate' }).click();
  suite.try('half', { match: 'regenrateQrData' });
  await page.getByRole('button', { name: 'Make new codes' }).click();
  await expect.element(page.getByRole('alert')).toBeVisible();
  await expect.element(page.getByRole('button', { name: 'Print' })).toBeDisabled();
  await page.getByRole('button', { name: 'Cancel' }).click();
  // Cancel loads the codes again, and their arrival lifts the block on printing.
  await expect.element(page.getByRole('button', { name: 'Print' })).toBeEnabled();
  expect(picture()).not.toBe(first);
});

test('after a lost answer for one line, all lines get new codes', async () => {
  await show(AsnQrComponent, { pluginMetadata: new ConfigMap([['compData', { feedData: { ASN_NO: 'ASN-2041' } }]]) });
  await expect.element(page.getByRole('img', { name: 'QR code of line 2' })).toBeVisible();
  const pictures = () => [...document.querySelectorAll('img')].map(({ src }) => src);
  const first = pictures();
  await page.getByRole('button', { name: 'Regenerate' }).click();
  await page.getByLabelText('New codes for').selectOptions('1');
  suite.try('half', { match: 'regenrateQrData' });
  await page.getByRole('button', { name: 'Make new codes' }).click();
  await expect.element(page.getByRole('alert')).toBeVisible();
  await page.getByLabelText('New codes for').selectOptions('ALL');
  await page.getByRole('button', { name: 'Make new codes' }).click();
  await expect.poll(() => pictures().filter((one) => first.includes(one))).toEqual([]);
});
