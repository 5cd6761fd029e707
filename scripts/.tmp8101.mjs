/*
 * Builds the app, serves it on port 8191, and times storage calls of its start page in a
 * phone-sized Chromium under three settings of processor slowdown and download rate. A context of
 * its own for each setting keeps the items stored in one run out of the next. The limits are set
 * after the page has loaded and rested, so they weigh on the timed calls and not on the start.
 */
import { ensureChromium, root } from './setup.mjs';
import { build, preview } from 'vite';
import { chromium } from 'playwright-core';
const outDir = '/tmp/r8101/dist', configFile = `${root}/vite.config.ts`;
await build({ configFile, logLevel: 'warn', build: { outDir, emptyOutDir: true } });
const server = await preview({ configFile, logLevel: 'error', build: { outDir }, preview: { port: 8191 } });
const browser = await chromium.launch({ executablePath: ensureChromium() });
for (const [cpu, kbps] of [[1, 0], [4, 0], [4, 200]]) {
  const context = await browser.newContext({ viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true });
  const page = await context.newPage();
  await page.goto('http://localhost:8191/');
  await page.waitForSelector('form input');
  await page.waitForTimeout(1500);
  const s = await context.newCDPSession(page);
  await s.send('Emulation.setCPUThrottlingRate', { rate: cpu });
  if (kbps) { await s.send('Network.enable'); await s.send('Network.emulateNetworkConditions', { offline: false, latency: 100, downloadThroughput: kbps * 1024, uploadThroughput: kbps * 1024 }); }
  const t = await page.evaluate(async () => {
    const times = [];
    const time = async (f) => { const s = performance.now(); await new Promise(f); times.push(Math.round(performance.now() - s)); };
    await time((ok) => getStorageItem('a', ok, ok));
    await time((ok) => { setStorageItem('a', 'x'); getStorageItem('a', ok, ok); });
    await time((ok) => getStorageItem('a', ok, ok));
    // Nothing waits for these 1.5 million characters, so the read after the loop is timed right
    // behind 300 writes.
    for (let i = 0; i < 300; i++) setStorageItem('k' + i, 'y'.repeat(5000));
    await time((ok) => getStorageItem('a', ok, ok));
    await time((ok) => getStorageItem('a', ok, ok));
    return times;
  });
  console.log({ cpu, kbps }, t);
  await context.close();
}
await browser.close(); await server.close();
