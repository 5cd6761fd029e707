import { readdirSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import type { BrowserContextOptions, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { findBarriers } from './barriers.ts';
import { computer, phone, startApp, type PrepareSuite } from './served-app.ts';

type Road = (page: Page, look: (name: string) => Promise<void>) => Promise<void>;

const looks = fileURLToPath(new URL('../scripts/looks/', import.meta.url));

interface Device {
  name: string;
  startPage: string;
  options: BrowserContextOptions;
  /** Decides how the stand-in answers this device. */
  prepareSuite?: PrepareSuite;
}

const devices: Device[] = [
  { name: 'a phone', startPage: '', options: phone },
  {
    name: 'a computer',
    startPage: 'browser.html',
    options: computer,
    // The suite's real server writes its answers in its own way, and works out only what it is asked for.
    prepareSuite(suite) {
      suite.try('otherwise', { times: Infinity });
      suite.try('literal', { times: Infinity });
    },
  },
];

// Each road has a company and a browser of its own, so that several can be walked at once.
test.concurrent.for(
  readdirSync(looks).flatMap((file) => devices.map((device) => [file, device.name, device] as const)),
)('every screen of %s on %s can be read, heard and used by keys', async ([file, , device], { onTestFinished }) => {
  const app = await startApp(device.prepareSuite);
  onTestFinished(app.close);
  const page = await (await app.browser.newContext(device.options)).newPage();
  await page.goto(`${app.address}/${device.startPage}`);
  const { default: walk } = (await import(looks + file)) as { default: Road };
  const barriers: Record<string, string[]> = {};
  await walk(page, async (name) => {
    const found = await findBarriers(page);
    if (found.length) barriers[name] = found;
  });
  expect(barriers).toEqual({});
});
