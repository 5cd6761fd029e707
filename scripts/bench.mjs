// npm run bench [-- --json] [WORD]: measured figures, each beside its baseline from the same run.
import { gzipSync } from 'node:zlib';
import { depthRows } from './depth.mjs';
import { ownPage } from './own-page.mjs';
import signIn from './sign-in.mjs';
import { ensureChromium, ensurePackages, root } from './setup.mjs';

// Has to run before vite and playwright-core are loaded. Static imports of them would be resolved
// before any statement here, hence the dynamic ones below.
ensurePackages();
const executablePath = ensureChromium();
const { build, preview } = await import('vite');
const { chromium } = await import('playwright-core');
const { rm } = await import('node:fs/promises');

const words = process.argv.slice(2);
const json = words.includes('--json');
/**
 * Without a word, everything is measured. `start` and `depth` have to match exactly, while
 * `pageRows` takes each word as a part of a bench file's path.
 */
const names = words.filter((word) => !word.startsWith('--'));
const out = `${root}/.cache/bench-${process.pid}`;
const configFile = `${root}/vite.config.ts`;
const quiet = { configFile, logLevel: 'error' };

/** Serves a build of the app, or of the bench's own page. */
async function serve(folder, options = {}) {
  // The path is absolute, so the output lands here even when `options` sets another `root`.
  const outDir = `${out}/${folder}`;
  await build({ ...quiet, ...options, build: { outDir, ...options.build } });
  // Port 0 lets the system pick a free port, which is why the address is read from the listening
  // server. The caller has to close that server.
  const server = await preview({ ...quiet, build: { outDir }, preview: { port: 0 } });
  return { server, address: `http://localhost:${server.httpServer.address().port}` };
}

/**
 * Sorts the given array in place. Nine values give the one at index 4; an even count gives the
 * upper of the two in the middle.
 */
const median = (values) => values.sort((one, other) => one - other)[Math.floor(values.length / 2)];

/** The way to the sign-in form: what is loaded, and how long it takes beside an empty page with the same sheets. */
async function startRows(browser, address) {
  const sizes = { js: 0, css: 0 };
  let files = 0;
  const sheets = new Set();
  /** Opens a page on a phone, and measures the time until an element matches `ready`. `watch` gets the page before. */
  const open = async (path, ready, watch) => {
    // A new context starts with an empty cache, so each run is a first visit.
    const context = await browser.newContext({ viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true });
    const page = await context.newPage();
    if (watch) watch(page);
    const start = performance.now();
    await page.goto(address + path);
    await page.waitForSelector(ready);
    const time = performance.now() - start;
    // The time is already taken, so this wait doesn't lengthen it. Files that arrive after the
    // form, until the network rests, still reach the listener and are counted.
    if (watch) await page.waitForLoadState('networkidle');
    const css = await page.evaluate(() =>
      [...document.querySelectorAll('style')].map((style) => style.outerHTML).join(''),
    );
    await context.close();
    return { time, css };
  };
  const form = 'form input';
  // This first visit only collects sizes and styles; its time is dropped. The listener is attached
  // before the page is opened, so it misses no response.
  const { css } = await open('/', form, (page) =>
    page.on('response', async (response) => {
      // Answers of the server under `/tarvex/` and embedded data don't count as files. A failed
      // response does count here, but adds no size below.
      files += Number(!response.url().includes('/tarvex/') && !/^(data|blob):/.test(response.url()));
      // The ending has to close the address or stand before a query: `main.js?v=1` gives `js`,
      // `data.json` gives nothing.
      const kind = /\.(js|css)(\?|$)/.exec(response.url())?.[1];
      if (!kind || !response.ok()) return;
      const { length } = gzipSync(await response.body());
      sizes[kind] += length;
      if (kind === 'css') sheets.add(response.url());
    }),
  );
  const links = [...sheets].map((url) => `<link rel="stylesheet" href="${url}">`).join('');
  // The baseline page has the same linked sheets, inline styles and input, but no script, so the
  // ratio shows what the app's own code adds.
  const empty = `<!doctype html><meta name="viewport" content="width=device-width">${links}${css}<form><input></form>`;
  const times = { ours: [], empty: [] };
  await browser.newContext().then((context) => context.close());
  // Both pages take turns, so a machine that slows down midway burdens both medians.
  for (let run = 0; run < 9; run++) {
    times.ours.push((await open('/', form)).time);
    const context = await browser.newContext({ viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true });
    const page = await context.newPage();
    await page.route('**/empty.html', (route) => route.fulfill({ contentType: 'text/html', body: empty }));
    const start = performance.now();
    await page.goto(`${address}/empty.html`);
    await page.waitForSelector(form, { state: 'visible' });
    times.empty.push(performance.now() - start);
    await context.close();
  }
  // Without a baseline, `limit` bounds `ours` itself. In the last row it bounds the ratio: 300 ms
  // beside 200 ms gives 1.5, which is within 2.
  return [
    { name: 'Files until the sign-in form', ours: files, limit: 13, unit: '' },
    { name: 'JavaScript until the sign-in form, compressed', ours: sizes.js / 1024, limit: 75, unit: 'KB' },
    { name: 'Style sheets until the sign-in form, compressed', ours: sizes.css / 1024, limit: 60, unit: 'KB' },
    {
      name: 'Time until the sign-in form, beside an empty page',
      ours: median(times.ours),
      baseline: median(times.empty),
      limit: 2,
      unit: 'ms',
    },
  ];
}

/** What the component bundle loads with the first of its dashboards, from the tap until it is drawn. */
async function bundleRow(browser, address) {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true });
  const press = (name) => page.getByText(name, { exact: true }).click();
  await page.goto(address);
  await signIn(page);
  await press('Explorer');
  await press('Dashboards');
  // The listener below may only start once this is quiet; otherwise code loaded by the sign-in and
  // the menu would count towards the dashboard.
  await page.waitForLoadState('networkidle');
  const sizes = [];
  page.on('response', (response) => {
    // Collects promises, because the page doesn't wait for a listener. They have to be settled
    // before the page closes, while the bodies can still be read.
    if (/\.(js|css)(\?|$)/.test(response.url())) sizes.push(response.body().then((body) => gzipSync(body).length));
  });
  await press('Sales Pulse');
  await page.waitForSelector('canvas');
  await page.waitForLoadState('networkidle');
  const size = (await Promise.all(sizes)).reduce((sum, length) => sum + length, 0);
  await page.close();
  return { name: 'Code for the first component dashboard, compressed', ours: size / 1024, limit: 250, unit: 'KB' };
}

/** What a page beside the app loads of the extension module until it shows the documents of a record. */
async function extensionRow(browser, address) {
  const page = await browser.newPage();
  const sizes = [];
  page.on('response', (response) => {
    if (/veltoriaExt.*\.js$/.test(response.url())) sizes.push(response.body().then((body) => gzipSync(body).length));
  });
  // Gives a blank page at the app's own address, so the module loads there without the app around
  // it.
  await page.route('**/other.html', (route) => route.fulfill({ contentType: 'text/html', body: '<!doctype html>' }));
  await page.goto(`${address}/other.html`);
  await page.addScriptTag({ url: '/veltoriaExt.js' });
  await page.waitForFunction('window.veltopluginext');
  await page.evaluate(() => {
    const { plugins, metadata } = window.veltopluginext;
    const plugin = new plugins.AttachmentsPlugin();
    plugin.init(new metadata.PluginMetadata());
    document.body.append(plugin.getEditUI().element);
  });
  await page.waitForSelector('.attachments');
  await page.waitForLoadState('networkidle');
  const size = (await Promise.all(sizes)).reduce((sum, length) => sum + length, 0);
  await page.close();
  return {
    name: 'Extension module until the first document opens, compressed',
    ours: size / 1024,
    limit: 120,
    unit: 'KB',
  };
}

/** Measures the rows of `bench/*.bench.ts`, each in a page of its own. */
async function pageRows(browser, address) {
  const newPage = async () => {
    const context = await browser.newContext({ viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true });
    const page = await context.newPage();
    await page.goto(address);
    await page.waitForFunction('window.listRows');
    return page;
  };
  // This page only lists the rows and is closed before measuring, so it takes no processor time
  // from the measured ones.
  const first = await newPage();
  const rows = await first.evaluate('listRows()');
  await first.context().close();
  const figures = [];
  for (const { file, index, slowdown } of rows) {
    if (names.length && !names.some((word) => file.includes(word))) continue;
    const page = await newPage();
    // Set after the page has loaded, so only the measuring is slowed. A row without `slowdown`
    // runs at full speed, as `undefined > 1` is false.
    if (slowdown > 1) {
      const session = await page.context().newCDPSession(page);
      await session.send('Emulation.setCPUThrottlingRate', { rate: slowdown });
    }
    // A row is named by its file and index, since it is looked up again in a fresh page.
    // `evaluate` passes a single argument, hence the array.
    figures.push(await page.evaluate(([name, at]) => window.measureRow(name, at), [file, index]));
    await page.context().close();
  }
  return figures;
}

/**
 * The flags make the memory figures of the page exact and give it a `gc()` function.
 */
const browser = await chromium.launch({
  executablePath,
  args: ['--enable-precise-memory-info', '--js-flags=--expose-gc'],
});
const servers = [];
try {
  const figures = [];
  const wants = (name) => !names.length || names.includes(name);
  if (wants('start') || wants('depth')) {
    const { server, address } = await serve('app');
    // Noted at once, so that `finally` closes the server even when a measurement throws.
    servers.push(server);
    if (wants('start'))
      figures.push(
        ...(await startRows(browser, address)),
        await bundleRow(browser, address),
        await extensionRow(browser, address),
      );
    if (wants('depth')) figures.push(...(await depthRows(browser, address)));
  }
  const bench = await serve('rows', {
    root: `${root}/bench`,
    plugins: [ownPage('bench/index.html')],
  });
  servers.push(bench.server);
  figures.push(...(await pageRows(browser, bench.address)));

  // Rows without a baseline get an undefined ratio, and `JSON.stringify` leaves both keys out.
  const rows = figures.map(({ name, ours, baseline, limit, unit }) => {
    const ratio = baseline === undefined ? undefined : ours / baseline;
    return { name, ours, baseline, ratio, limit, unit };
  });
  // Only the table marks a row as `over`, by its ratio or else by `ours`; a value equal to the
  // limit passes. The JSON carries the bare figures.
  if (json) console.log(JSON.stringify(rows, null, 2));
  else
    console.table(
      Object.fromEntries(
        rows.map(({ name, ours, baseline, ratio, limit, unit }) => [
          name,
          {
            ours: `${ours.toFixed(1)} ${unit}`,
            baseline: baseline === undefined ? '' : `${baseline.toFixed(1)} ${unit}`,
            ratio: ratio?.toFixed(2) ?? '',
            limit,
            '': (ratio ?? ours) <= limit ? '' : 'over',
          },
        ]),
      ),
    );
} finally {
  // The browser goes first, so no page is still asking a server that closes. The folder is deleted
  // last, when nothing serves from it any more.
  await browser.close();
  for (const server of servers) await server.close();
  await rm(out, { recursive: true, force: true });
}
