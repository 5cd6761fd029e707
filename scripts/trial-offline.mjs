// npm run trial:offline [-- COUNT [SEED]]
// Enters orders on the editor's screens in a real browser, while pages and browsers are killed at random moments and
// the network fails at random requests. Each order that was reported as saved must reach the server once, as it was
// typed, and in the order of saving. Every third one has a document, which must be there once, too. Documents are also
// added to a saved order without a network. The server refuses every tenth document until the user syncs at last. An
// order that comes back unfinished after a kill is given up, and must not arrive.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createInterface } from 'node:readline';
import { setTimeout as wait } from 'node:timers/promises';
import { inspect, isDeepStrictEqual } from 'node:util';
import { connect, createRandom, createSuite, executablePath, readRequest, servePage } from './trial.mjs';

const { chromium } = await import('playwright-core');

const count = Number(process.argv[2] ?? 200);
const seed = Number(process.argv[3] ?? Date.now() % 1_000_000);
console.log(`${count} transactions, seed ${seed}`);
const random = createRandom(seed);

const { address, end, folder } = await servePage('offline');
const suite = createSuite();
const askSuite = connect(suite);
let failing = true;

const fileIds = [];
/** Every tenth document, by the id that it keeps when it is sent again. */
function isRefused(body) {
  const id = /ACTION=UPLOAD_D0CMENT.*?UPLOAD_ID=([^&]*)/.exec(body)?.[1];
  if (!id) return false;
  if (!fileIds.includes(id)) fileIds.push(id);
  return fileIds.indexOf(id) % 10 === 9;
}

/** Answers a request of the page. By chance, some get no answer, an error or a foreign page. */
async function answer(route) {
  const request = route.request();
  const url = new URL(request.url());
  const isWork =
    request.method() === 'POST' &&
    /RIADataSyncServlet|RIAWizardHandlerServlet|WebQXTDocumentHandlerServlet/.test(url.pathname);
  const luck = failing && isWork ? random() : 1;
  const body = request.postDataBuffer();
  if (failing && isRefused(body?.toString() ?? ''))
    return route.fulfill({
      contentType: 'text/xml',
      body: '<Root><Errors><error id="E" type="E"><message>Refused</message><description>By the trial</description></error></Errors></Root>',
    });
  if (luck < 0.08) return route.abort();
  if (luck < 0.12) return route.fulfill({ status: 500, body: 'Server error' });
  if (luck < 0.16) return route.fulfill({ contentType: 'text/html', body: '<html>Welcome to our network</html>' });
  const answered = await askSuite(readRequest(request));
  await wait(luck * 5);
  // The server has carried out the request, but its answer is lost.
  if (luck < 0.28) return route.abort();
  return route.fulfill(answered);
}

let running;
let page;

async function open() {
  if (!running) {
    const flags = [
      ...['--headless=new', '--no-sandbox', '--no-first-run', '--disable-gpu', '--disable-background-networking'],
      ...['--disable-component-update', '--disable-extensions', '--remote-debugging-port=0'],
      `--user-data-dir=${folder}/browser`,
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

const pick = (from) => from[Math.floor(random() * from.length)];
const some = (most, create) => Array.from({ length: 1 + Math.floor(random() * most) }, create);
/** Words for typed texts. Some look like separators, markup or codes of the suite, and must arrive unchanged. */
const words = [
  'gate 3',
  '~#~',
  'SESSIONEXP',
  '<error id="1">',
  ']]>',
  '<b>&amp;',
  "o'Neill",
  'Straße',
  '100 %',
  '~~',
  '🚚',
  'a=b&c',
];

/** An order as a user types it. */
const typeOrder = (number) => ({
  order_date: '01/02/2026',
  terms: pick(['CASH', 'D14', 'D30']),
  reference: `trial ${number}`,
  cust_code: `C${1001 + Math.floor(random() * 12)}`,
  remarks: some(5, () => pick(words)).join(' '),
  lines: some(3, () => ({
    item_code: `I${2001 + Math.floor(random() * 24)}`,
    qty: String(1 + Math.floor(random() * 99)),
  })),
  files: number % 3 ? [] : [`Note ${number}. ${'What the driver has written. '.repeat(5000)}`],
});

async function ask(parameters) {
  const url = `/tarvex/WebQXTDocumentHandlerServlet?${new URLSearchParams(parameters)}`;
  const { body } = await askSuite({ method: 'POST', url });
  return typeof body === 'string' ? body : new TextDecoder().decode(body);
}

/** Contents of an order's documents. */
async function readFiles(key) {
  const list = await ask({ ACTION: 'DOCUMENT_GET_DATA', OBJ_NAME: 'sales_order', REF_SER: 'S-ORD', REF_ID: key });
  const ids = [...list.matchAll(/Document_Id="(.*?)"/g)].map(([, id]) => id);
  return Promise.all(ids.map((id) => ask({ ACTION: 'GET_DOCUMENT', DOC_ID: id, DOC_TYPE: 'pdf' })));
}

/** The orders that have arrived, as they were typed. */
const readArrived = async () => {
  const orders = (suite.company.records.get('sales_order') ?? []).filter(([{ values }]) =>
    values.reference?.startsWith('trial'),
  );
  return Promise.all(
    orders.map(async ([{ values, dbId }, ...lines]) => ({
      order_date: values.order_date,
      terms: values.terms,
      reference: values.reference,
      cust_code: values.cust_code,
      remarks: values.remarks,
      lines: lines.map(({ values: { item_code, qty } }) => ({ item_code, qty })),
      files: await readFiles(dbId),
    })),
  );
};

const start = performance.now();
/** Orders that were reported as saved. */
const safe = [];
/** The order that gets documents without a network, and those that were reported as saved. */
const savedOrder = 'SO-1002';
const safeFiles = [];
const faults = [];
/** References of the orders that were open when the app was killed, and that the user has given up afterwards. */
const givenUp = [];
let kills = 0;
try {
  await open();
  for (let number = 1; number <= count; number++) {
    const order = typeOrder(number);
    const note = `Later note ${number}`;
    const isFile = number % 4 === 0;
    const willBeKilled = random() < 0.25;
    // Long enough for the device to keep the unfinished order.
    const pause = willBeKilled && random() < 0.5 ? 2000 : 0;
    let isKilled = false;
    const work = isFile
      ? page.evaluate(([key, content]) => window.addFile(key, content), [savedOrder, note])
      : page.evaluate(([typed, pause]) => window.enterOrder(typed, pause), [order, pause]);
    const entering = work.then(
      () => (isFile ? safeFiles.push(note) : safe.push(order)),
      (error) => isKilled || faults.push(`${isFile ? note : order.reference}: ${error.message}`),
    );
    if (random() < 0.4) page.evaluate(() => void window.sync().catch(() => {})).catch(() => {});
    if (willBeKilled) {
      await wait(random() * (400 + 1.5 * pause));
      isKilled = true;
      await kill();
      kills++;
      await open();
      givenUp.push(...(await page.evaluate(() => window.giveUpUnfinished())));
    }
    await entering;
  }
  failing = false;
  await page.evaluate(() => window.sync());

  const arrived = await readArrived();
  const references = arrived.map(({ reference }) => reference);
  const notes = (await readFiles(savedOrder)).filter((content) => content.startsWith('Later'));
  const lost = [
    ...safe.filter(({ reference }) => !references.includes(reference)),
    ...safeFiles.filter((note) => !notes.includes(note)),
  ];
  const twice = [references, notes].flatMap((all) => all.filter((one, index) => all.indexOf(one) !== index));
  const changed = safe
    .map((typed) => ({ typed, saved: arrived.find(({ reference }) => reference === typed.reference) }))
    .filter(({ typed, saved }) => saved && !isDeepStrictEqual(saved, typed));
  const returned = givenUp.filter((reference) => references.includes(reference));
  const numbers = references.map((reference) => Number(reference.slice('trial '.length)));
  const isInOrder = numbers.every((number, index) => index === 0 || number > numbers[index - 1]);
  const left = await page.evaluate(() => window.waiting());
  console.log(
    `${safe.length} orders and ${safeFiles.length} later files reported as saved, ${arrived.length} and ` +
      `${notes.length} arrived, ${kills} kills, ${givenUp.length} unfinished orders came back, ` +
      `${((performance.now() - start) / 1000).toFixed(1)} s`,
  );
  if ([lost, twice, returned, changed, faults].some(({ length }) => length) || !isInOrder || left) {
    console.error(inspect({ lost, twice, returned, changed, faults, isInOrder, left }, { depth: 6 }));
    process.exitCode = 1;
  }
} finally {
  running?.process.kill();
  if (running) await once(running.process, 'exit');
  await end();
}
