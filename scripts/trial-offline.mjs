// npm run trial:offline [-- COUNT [SEED]]
// Saves orders in a real browser and syncs them, while pages and browsers are killed at random moments and the network
// fails at random requests. Everything that was reported as saved must reach the server once, in the order of saving.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { rm } from 'node:fs/promises';
import { createInterface } from 'node:readline';
import { setTimeout as wait } from 'node:timers/promises';
import { ensureChromium, ensurePackages, root } from './setup.mjs';

ensurePackages();
const executablePath = ensureChromium();
const { build, preview, runnerImport } = await import('vite');
const { chromium } = await import('playwright-core');
const { JSDOM } = await import('jsdom');

const count = Number(process.argv[2] ?? 200);
const seed = Number(process.argv[3] ?? Date.now() % 1_000_000);
console.log(`${count} transactions, seed ${seed}`);

let state = seed;
/** The same numbers for the same seed. */
function random() {
  state = (state + 0x6d2b79f5) | 0;
  let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
  mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
  return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
}

const out = `${root}/.cache/trial-${process.pid}`;
const configFile = `${root}/vite.config.ts`;
const quiet = { configFile, logLevel: 'error' };
await build({
  ...quiet,
  build: { outDir: `${out}/page` },
  // An input given here would only join the app's own pages.
  plugins: [
    { name: 'trial-page', config: ({ build }) => void (build.rolldownOptions.input = 'pages/trials/offline.html') },
  ],
});
const server = await preview({ ...quiet, build: { outDir: `${out}/page` }, preview: { port: 0 } });
const address = `http://localhost:${server.httpServer.address().port}/trials/offline.html`;

// The suite runs here, so that the trial sees what has arrived.
const { DOMParser, XMLSerializer } = new JSDOM('').window;
Object.assign(globalThis, { DOMParser, XMLSerializer });
const suite = (await runnerImport(`${root}/server/index.ts`, quiet)).module.createSuite();
let sessionId;
let failing = true;

async function answer(route) {
  const request = route.request();
  const url = new URL(request.url());
  const luck = failing && request.url().includes('RIADataSyncServlet') ? random() : 1;
  if (luck < 0.08) return route.abort();
  if (luck < 0.12) return route.fulfill({ status: 500, body: 'Server error' });
  if (luck < 0.16) return route.fulfill({ contentType: 'text/html', body: '<html>Welcome to our network</html>' });
  const { body, status, type, ...rest } = await suite.answer({
    method: request.method(),
    url: url.pathname + url.search,
    contentType: request.headers()['content-type'],
    body: request.postDataBuffer() ?? undefined,
    sessionId,
  });
  sessionId = rest.sessionId ?? sessionId;
  await wait(luck * 5);
  // The server has taken it, and nobody hears of it.
  if (luck < 0.28) return route.abort();
  return route.fulfill({ status, contentType: type, body });
}

let running;
let page;

async function open() {
  if (!running) {
    const flags = [
      ...['--headless=new', '--no-sandbox', '--no-first-run', '--disable-gpu', '--disable-background-networking'],
      ...['--disable-component-update', '--disable-extensions', '--remote-debugging-port=0'],
      `--user-data-dir=${out}/browser`,
      'about:blank',
    ];
    const process = spawn(executablePath, flags, { stdio: ['ignore', 'ignore', 'pipe'] });
    for await (const line of createInterface({ input: process.stderr })) {
      const endpoint = /DevTools listening on (ws:\S+)/.exec(line)?.[1];
      if (!endpoint) continue;
      running = { process, browser: await chromium.connectOverCDP(endpoint) };
      break;
    }
    process.stderr.resume();
  }
  page = await running.browser.contexts()[0].newPage();
  await page.route('**/tarvex/**', (route) => answer(route).catch(() => {}));
  await page.goto(address);
  await page.waitForFunction('window.waiting');
}

/** The page alone, or the whole browser as a phone ends an app: without a moment to put anything away. */
async function kill() {
  if (random() < 0.5) return page.close();
  const { process } = running;
  running = undefined;
  process.kill('SIGKILL');
  await once(process, 'exit');
}

const orders = () =>
  (suite.company.records.get('sales_order') ?? [])
    .map(([head]) => head.values.reference ?? '')
    .filter((reference) => reference.startsWith('trial'));

const start = performance.now();
const safe = [];
let kills = 0;
try {
  await open();
  for (let number = 1; number <= count; number++) {
    const reference = `trial ${number}`;
    const saving = page
      .evaluate((text) => window.saveOrder(text), reference)
      .then(
        () => safe.push(reference),
        () => {},
      );
    if (random() < 0.4) page.evaluate(() => void window.sync().catch(() => {})).catch(() => {});
    if (random() < 0.25) {
      await wait(random() * 25);
      await kill();
      kills++;
      await open();
    }
    await saving;
  }
  failing = false;
  await page.evaluate(() => window.sync());

  const arrived = orders();
  const lost = safe.filter((reference) => !arrived.includes(reference));
  const twice = arrived.filter((reference, index) => arrived.indexOf(reference) !== index);
  const numbers = arrived.map((reference) => Number(reference.slice('trial '.length)));
  const isInOrder = numbers.every((number, index) => index === 0 || number > numbers[index - 1]);
  const left = await page.evaluate(() => window.waiting());
  console.log(
    `${safe.length} reported as saved, ${arrived.length} arrived, ${kills} kills, ` +
      `${((performance.now() - start) / 1000).toFixed(1)} s`,
  );
  if (lost.length || twice.length || !isInOrder || left) {
    console.error({ lost, twice, isInOrder, left });
    process.exitCode = 1;
  }
} finally {
  running?.process.kill();
  if (running) await once(running.process, 'exit');
  await server.close();
  await rm(out, { recursive: true, force: true, maxRetries: 5 });
}
