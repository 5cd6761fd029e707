import { expect, test } from 'vitest';
import { documentsOf } from '../server/company/documents.ts';
import documents from '../scripts/looks/documents.mjs';
import openEntry from '../scripts/open-entry.mjs';
import signIn from '../scripts/sign-in.mjs';
import { openInPublishedShell } from './published-shell.ts';
import { phone, useApp } from './served-app.ts';

const app = useApp();

type Callback = ((value: unknown) => void) | null;

/** Installs a shell that has the bridge call and one service. For all others the call fails. */
function installShell(): void {
  const device = { platform: 'Android', version: '14', uuid: 'phone-1', model: 'Phone' };
  // Answers from a timer, so a callback runs only after `exec` has returned. 'Device' gets the
  // device object, while a call to 'Camera', for example, ends in its error callback with 'Class
  // not found'. Either callback may be null.
  const exec = (success: Callback, error: Callback, service: string) =>
    void setTimeout(() => (service === 'Device' ? success?.(device) : error?.('Class not found')));
  Object.assign(window, { cordova: { exec } });
  // Waits for the parsed document, because this function runs before the page's own scripts.
  document.addEventListener('DOMContentLoaded', () => document.dispatchEvent(new Event('deviceready')));
}

// Asset loaders of shells may not know the type of a file that ends in .mjs.
test('in a native shell the app needs the bridge call alone, and no .mjs file', async () => {
  const page = await (await app.browser.newContext(phone)).newPage();
  await page.route('**/*.mjs', (route) => route.abort());
  // Playwright passes the function to the page as source text, so its body can use no values of
  // this module. It has to be registered before `goto`.
  await page.addInitScript(installShell);
  await page.goto(app.address);
  await documents(page, async () => {});
  const hostUrl = await page.evaluate(() => (window as unknown as { _getHostURL(): string })._getHostURL());
  expect(hostUrl).toBe(app.address);
});

test('in a shell of the published scripts, a photo is attached to an order', async () => {
  const page = await (await app.browser.newContext(phone)).newPage();
  await openInPublishedShell(page, app.address);
  const press = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
  await signIn(page);
  await openEntry(page, 'Sales', 'Sales Orders');
  // Holds the press for 700 ms, which makes it a long press instead of a tap.
  await page.getByRole('option', { name: 'SO-1140' }).click({ delay: 700 });
  await press('Attachments');
  await page.getByText('price-list.pdf').waitFor();
  await press('Add new attachment.');
  await page.getByText(/^2 attached/).waitFor();
  await page.getByText('Delivery note', { exact: true }).last().click();
  await press('Camera');
  await page.getByText('my photo.png').first().waitFor();
  await press('Done');
  const names = () => documentsOf(app.suite.company).documents.map(({ entry }) => entry.name);
  await expect.poll(() => names().slice(-3).join()).toContain('my photo.png');
});
