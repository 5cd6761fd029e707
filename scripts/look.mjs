// node scripts/look.mjs ADDRESS PICTURE.png [phone|small|tablet|tablet-wide|browser] [STEPS.mjs]
// Takes a picture of a page as a device shows it. A steps file exports `default async (page) => …` for what comes first.
import { pathToFileURL } from 'node:url';
import { resolve } from 'node:path';
import { ensureChromium } from './setup.mjs';

const { chromium } = await import('playwright-core');
const phone = { isMobile: true, hasTouch: true, deviceScaleFactor: 2 };
const devices = {
  phone: { ...phone, viewport: { width: 390, height: 844 } },
  small: { ...phone, viewport: { width: 320, height: 568 } },
  tablet: { ...phone, viewport: { width: 820, height: 1180 }, deviceScaleFactor: 1 },
  'tablet-wide': { ...phone, viewport: { width: 1180, height: 820 }, deviceScaleFactor: 1 },
  browser: { viewport: { width: 1280, height: 800 } },
};
const agents = {
  phone:
    'Mozilla/5.0 (Linux; Android 14; Phone) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/130.0 Mobile Safari/537.36',
  tablet: 'Mozilla/5.0 (Linux; Android 14; Tablet) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/130.0 Safari/537.36',
};

const [address, picture, device = 'phone', steps] = process.argv.slice(2);
const browser = await chromium.launch({ executablePath: ensureChromium() });
try {
  const userAgent = device === 'browser' ? undefined : device.startsWith('tablet') ? agents.tablet : agents.phone;
  const context = await browser.newContext({ ...devices[device], userAgent });
  const page = await context.newPage();
  page.on('pageerror', (error) => console.error('page error:', error.message));
  page.on('console', (message) => message.type() === 'error' && console.error('console:', message.text()));
  await page.goto(address);
  await page.waitForLoadState('networkidle');
  if (steps) await (await import(pathToFileURL(resolve(steps)))).default(page);
  await page.waitForTimeout(400);
  await page.screenshot({ path: picture });
} finally {
  await browser.close();
}
