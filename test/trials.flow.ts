/*
 * Opens each trial page on a development server of its own and fails on script errors, console
 * errors and failed answers. The server is a child process whose printed address the tests need,
 * so the first hook waits for that address before it launches the browser. The list of pages is
 * read from the folder, so a new HTML file there is tested without a change here.
 */
import { spawn, type ChildProcess } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { chromium, type Browser } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { phone } from './served-app.ts';

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));
let server: ChildProcess;
let browser: Browser;
let address: string;

// The built app has no trial pages, so the development server runs here as `npm start` runs it.
beforeAll(async () => {
  // The child would otherwise inherit the variables that Vitest sets for its own process.
  const { VITEST: _, NODE_ENV: __, ...env } = process.env;
  server = spawn(process.execPath, [here('../scripts/start.mjs')], { env: { ...env, PORT: '0' } });
  address = await new Promise((resolve, reject) => {
    let output = '';
    for (const stream of [server.stdout!, server.stderr!])
      stream.on('data', (part) => {
        output += part;
        const started = /http:\/\/localhost:\d+/.exec(output);
        if (started) resolve(started[0]);
      });
    // A server that ends before it names its address fails the hook with all it has printed. Once
    // the promise is resolved, this rejection does nothing.
    server.on('exit', () => reject(new Error(output)));
  });
  browser = await chromium.launch({ executablePath: process.env.CHROMIUM });
});

afterAll(async () => {
  // There is no browser if the first hook failed before the launch.
  await browser?.close();
  server.kill();
});

const pages = readdirSync(here('../pages/trials')).filter((name) => name.endsWith('.html'));

test.each(pages)('the trial page %s opens without a fault', async (name) => {
  const page = await (await browser.newContext(phone)).newPage();
  const open = () => page.goto(`${address}/trials/${name}`, { waitUntil: 'networkidle' });
  // The server prepares packages when they are first asked for, and then has the page load again.
  await open();
  // Collecting starts after the first opening, so faults from that one do not count.
  const faults: string[] = [];
  page.on('pageerror', ({ message }) => faults.push(message));
  page.on('console', (message) => message.type() === 'error' && faults.push(message.text()));
  page.on('response', async (response) => {
    const isOfSuite = response.url().includes('/tarvex/');
    const text = isOfSuite ? await response.text().catch(() => '') : '';
    // An answer of the suite with status 200 is a fault too if its XML reports an error.
    if (response.status() >= 400 || /<Errors>\s*<error/.test(text))
      faults.push(`${response.status()} ${response.url()} ${text.slice(0, 300)}`);
  });
  await open();
  expect(faults).toEqual([]);
  // A page can load without faults and still be blank, so something must be visible.
  expect(await page.locator('body > :visible').count()).toBeGreaterThan(0);
  await page.context().close();
});
