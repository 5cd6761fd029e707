import { chromium, type Browser } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, test } from 'vitest';

let browser: Browser;
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: process.env.CHROMIUM });
});
afterAll(() => browser.close());

test.each(['/', '/browser.html'])('%s shows the sign-in', async (path) => {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
  const faults: string[] = [];
  // Listens before `goto`, so that errors thrown during loading count too.
  page.on('pageerror', (error) => faults.push(error.message));
  await page.goto(inject('address') + path);
  await page.getByRole('heading', { name: 'Velto' }).waitFor();
  const probe = await page.evaluate(async () => (await fetch('/tarvex/WelcomeMsgServlet?action=WELCOMEMSG')).status);
  expect([faults, probe]).toEqual([[], 200]);
  await page.close();
});
