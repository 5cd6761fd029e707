import { expect, test } from 'vitest';
import documents from '../scripts/looks/documents.mjs';
import { phone, useApp } from './served-app.ts';

const app = useApp();

type Callback = ((value: unknown) => void) | null;

/** Installs a shell that has the bridge call and one service. For all others the call fails. */
function installShell(): void {
  const device = { platform: 'Android', version: '14', uuid: 'phone-1', model: 'Phone' };
  const exec = (success: Callback, error: Callback, service: string) =>
    void setTimeout(() => (service === 'Device' ? success?.(device) : error?.('Class not found')));
  Object.assign(window, { cordova: { exec } });
  document.addEventListener('DOMContentLoaded', () => document.dispatchEvent(new Event('deviceready')));
}

// Asset loaders of shells may not know the type of a file that ends in .mjs.
test('in a native shell the app needs the bridge call alone, and no .mjs file', async () => {
  const page = await (await app.browser.newContext(phone)).newPage();
  await page.route('**/*.mjs', (route) => route.abort());
  await page.addInitScript(installShell);
  await page.goto(app.address);
  await documents(page, async () => {});
  const hostUrl = await page.evaluate(() => (window as unknown as { _getHostURL(): string })._getHostURL());
  expect(hostUrl).toBe(app.address);
});
