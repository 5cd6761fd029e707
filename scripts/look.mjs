// node scripts/look.mjs [ADDRESS [FOLDER [DEVICE]]]
// Takes every main screen on every device, or on one. Each file in looks/ walks through some screens of the app, and
// calls `look` for each picture.
// node scripts/look.mjs ADDRESS PICTURE.png [DEVICE] [STEPS.mjs]
// Takes one page as a device shows it. A steps file exports `default async (page) => …` for what comes first.
import { mkdirSync, readdirSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { ensureChromium, ensureWebKit, root } from './setup.mjs';
import { openWebKitPage } from './webkit/browser.mjs';

const { chromium } = await import('playwright-core');
const agent = (device) =>
  `Mozilla/5.0 (Linux; Android 14; ${device}) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/130.0 Safari/537.36`;
const phone = { isMobile: true, hasTouch: true, deviceScaleFactor: 2, userAgent: agent('Phone Mobile') };
const tablet = { ...phone, deviceScaleFactor: 1, userAgent: agent('Tablet') };
const devices = {
  phone: { ...phone, viewport: { width: 390, height: 844 } },
  small: { ...phone, viewport: { width: 320, height: 568 } },
  low: { ...phone, viewport: { width: 320, height: 340 } },
  tablet: { ...tablet, viewport: { width: 820, height: 1180 } },
  ipad: { ...tablet, viewport: { width: 1024, height: 768 } },
  'tablet-wide': { ...tablet, viewport: { width: 1180, height: 820 } },
  sideways: { ...phone, viewport: { width: 844, height: 390 } },
  'large-text': { ...phone, viewport: { width: 390, height: 844 }, text: '200%' },
  'red-phone': { ...phone, viewport: { width: 390, height: 844 }, theme: 'Red' },
  'red-tablet': { ...tablet, viewport: { width: 1180, height: 820 }, theme: 'Red' },
  browser: { viewport: { width: 1280, height: 800 } },
  wide: { viewport: { width: 1920, height: 1080 } },
  'low-window': { viewport: { width: 1000, height: 340 } },
  iphone: { isMobile: true, isWebKit: true, viewport: { width: 390, height: 844 } },
};
const isComputer = (device) => !devices[device].isMobile;

/** Switches the theme as the native shell does. It works only with the development server, which offers the module. */
async function wearTheme(page, theme) {
  await page.evaluate(async (name) => {
    const modules = performance.getEntriesByType('resource').map((entry) => entry.name);
    const address = modules.find((module) => /\/src\/styles\/index\.ts/.test(module));
    if (address) await (await import(address)).switchTheme(name, 'Mobile');
  }, theme);
}

/** The start page of a device. The page that the server hosts is for computers, and shells show the other. */
function startPageOf(device) {
  if (isComputer(device)) return 'browser.html';
  if (devices[device].isWebKit) return '?platform=iOS';
  // A low page has a look of its own where no shell names the system.
  return device === 'low' ? '' : '?platform=Android';
}

async function openPage(browser, address, device) {
  const { text, theme, isWebKit, ...options } = devices[device];
  if (isWebKit) {
    const page = await openWebKitPage(ensureWebKit(), options.viewport);
    await page.goto(address);
    return page;
  }
  const page = await (await browser.newContext(options)).newPage();
  if (text)
    await page.addInitScript((size) => {
      const enlarge = () => (document.documentElement.style.fontSize = size);
      document.addEventListener('DOMContentLoaded', enlarge);
    }, text);
  page.on('pageerror', (error) => console.error(`${device}: page error:`, error.message));
  page.on(
    'console',
    (message) =>
      message.type() === 'error' && console.error(`${device}: console:`, message.text(), message.location().url),
  );
  await page.goto(address);
  await page.waitForLoadState('networkidle');
  if (theme) await wearTheme(page, theme);
  return page;
}

const rest = (page) => page.waitForTimeout(400);
const load = async (file) => (await import(pathToFileURL(resolve(file)))).default;

async function takeOne(browser, [address, path, device = 'phone', steps]) {
  const page = await openPage(browser, address, device);
  try {
    if (steps) await (await load(steps))(page);
    await rest(page);
    await page.screenshot({ path });
  } finally {
    await page.close();
  }
}

async function takeAll(browser, address, folder, only) {
  mkdirSync(folder, { recursive: true });
  const looks = join(root, 'scripts/looks');
  const walks = readdirSync(looks).flatMap((file) =>
    Object.keys(devices)
      .filter((device) => (only ? device === only : !devices[device].isWebKit || ensureWebKit()))
      .map((device) => [file, device]),
  );
  const walk = async ([file, device]) => {
    const page = await openPage(browser, new URL(startPageOf(device), address).href, device);
    const look = async (name) => {
      await rest(page);
      await page.screenshot({ path: join(folder, `${name.replaceAll(' ', '-')}.${device}.png`) });
    };
    try {
      await (
        await load(join(looks, file))
      )(page, look);
    } catch (error) {
      console.error(`${file} on ${device}: ${error.message}`);
      process.exitCode = 1;
      await look(`stopped-${file}`);
    }
    await (devices[device].isWebKit ? page : page.context()).close();
  };
  const walkOn = async () => {
    for (let next = walks.shift(); next; next = walks.shift()) await walk(next);
  };
  await Promise.all([walkOn(), walkOn(), walkOn()]);
  console.log(`The pictures lie in ${folder}`);
}

/** The development server, for as long as the pictures take. */
async function serve() {
  const { createServer } = await import('vite');
  const server = await createServer({ configFile: `${root}/vite.config.ts`, server: { port: 0 }, logLevel: 'error' });
  await server.listen();
  return { address: `http://localhost:${server.httpServer.address().port}/`, end: () => server.close() };
}

const [address, target = join(root, '.cache/looks')] = process.argv.slice(2);
const browser = await chromium.launch({ executablePath: ensureChromium() });
const own = address ? null : await serve();
try {
  if (target.endsWith('.png')) await takeOne(browser, process.argv.slice(2));
  else await takeAll(browser, address ?? own.address, target, process.argv[4]);
} finally {
  await browser.close();
  await own?.end();
}
