import { readdirSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { chromium, type Browser, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, inject, test } from 'vitest';
import { findBarriers } from './barriers.ts';

type Road = (page: Page, look: (name: string) => Promise<void>) => Promise<void>;

const looks = fileURLToPath(new URL('../scripts/looks/', import.meta.url));
const phone = { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true };
const computer = { viewport: { width: 1280, height: 800 } };
let browser: Browser;

beforeAll(async () => {
  browser = await chromium.launch({ executablePath: process.env.CHROMIUM });
});
afterAll(() => browser.close());

const devices = [
  ['a phone', '', phone],
  ['a computer', 'browser.html', computer],
] as const;

test.each(readdirSync(looks).flatMap((file) => devices.map((device) => [file, ...device] as const)))(
  'every screen of %s on %s can be read, heard and used by keys',
  async (file, _, path, device) => {
    const page = await (await browser.newContext(device)).newPage();
    const address = inject('address');
    // The company starts afresh, without the records of the road before.
    await page.request.get(`${address}/tarvex/trial?kind=reset`);
    await page.goto(`${address}/${path}`);
    const { default: walk } = (await import(looks + file)) as { default: Road };
    const barriers: Record<string, string[]> = {};
    await walk(page, async (name) => {
      const found = await findBarriers(page);
      if (found.length) barriers[name] = found;
    });
    expect(barriers).toEqual({});
    await page.context().close();
  },
);
