import { readdirSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import type { BrowserContextOptions, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { findBarriers } from './barriers.ts';
import { computer, phone, startApp, type PrepareSuite } from './served-app.ts';

type Walk = (page: Page, look: (name: string) => Promise<void>) => Promise<void>;

const looks = fileURLToPath(new URL('../scripts/looks/', import.meta.url));

interface Device {
  startPage: string;
  options: BrowserContextOptions;
  /** Decides how the stand-in answers this device. */
  prepareSuite?: PrepareSuite;
}

const plainPhone: Device = { startPage: '', options: phone };
// The suite's real server writes its answers in its own way, and works out only what it is asked for.
const otherwisePhone: Device = {
  ...plainPhone,
  prepareSuite: (suite) => suite.try('otherwise', { times: Infinity }),
};
const otherwiseComputer: Device = {
  startPage: 'browser.html',
  options: computer,
  prepareSuite(suite) {
    suite.try('otherwise', { times: Infinity });
    suite.try('literal', { times: Infinity });
  },
};

/** Walks through the screens of a file, with a company and a browser of its own, so that several can walk at once. */
async function walk(
  file: string,
  device: Device,
  look: (page: Page, name: string, address: string) => Promise<void>,
): Promise<void> {
  const app = await startApp(device.prepareSuite);
  try {
    const page = await (await app.browser.newContext(device.options)).newPage();
    await page.goto(`${app.address}/${device.startPage}`);
    const { default: follow } = (await import(looks + file)) as { default: Walk };
    await follow(page, (name) => look(page, name, app.address));
  } finally {
    await app.close();
  }
}

/** Texts that differ from walk to walk: the number of a new follow-up line, times, and the progress of a job. */
const changingTexts = /(?<="Line": "|for line |text: )\d+|\d\d:\d\d:\d\d|(?<=\(J-204\) )\d+/g;

/** Reads what a page says, with the values of its fields, once it no longer changes. */
async function readWords(page: Page, address: string): Promise<string> {
  let before = '';
  for (;;) {
    const now = await page.locator('body').ariaSnapshot();
    if (now === before) break;
    before = now;
    await page.waitForTimeout(250);
  }
  const words = before.replaceAll(new URL(address).host, 'host').replace(changingTexts, '0');
  // Whole numbers that come as texts may be codes, so that their digits are not grouped.
  return words.replace(/(\d),(?=\d{3}\b)/g, '$1');
}

test.concurrent.for(readdirSync(looks))(
  'every screen of %s can be read, heard and used by keys on a phone, and says the same whichever way the suite writes',
  async (file) => {
    const barriers: Record<string, string[]> = {};
    const [plain, otherwise] = [plainPhone, otherwisePhone].map(async (device) => {
      const words: Record<string, string> = {};
      await walk(file, device, async (page, name, address) => {
        words[name] = await readWords(page, address);
        const found = device === plainPhone ? await findBarriers(page) : [];
        if (found.length) barriers[name] = found;
      });
      return words;
    });
    expect(await otherwise).toEqual(await plain);
    expect(barriers).toEqual({});
  },
);

test.concurrent.for(readdirSync(looks))(
  'every screen of %s can be read, heard and used by keys on a computer',
  async (file) => {
    const barriers: Record<string, string[]> = {};
    await walk(file, otherwiseComputer, async (page, name) => {
      const found = await findBarriers(page);
      if (found.length) barriers[name] = found;
    });
    expect(barriers).toEqual({});
  },
);
