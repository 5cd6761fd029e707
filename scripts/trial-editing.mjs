// npm run trial:editing [-- COUNT [SEED]] Edits records on the editor's screens by random steps: lines are added,
// changed, discarded and deleted, the app ends and is taken up again, and answers are late, refused or lost. A model of
// each record knows what was entered, and works out the sums from the sample company's prices. After each step the
// screen has to show the same, and after the last one the server has to have it. Each record has a suite of its own, so
// that several run at once. The seed of a record that differs is printed with its steps: `npm run trial:editing -- 1
// SEED` repeats it.
import { setTimeout as wait } from 'node:timers/promises';
import { inspect, isDeepStrictEqual } from 'node:util';
import { connect, createRandom, createSuite, errorAnswer, executablePath, readRequest, servePage } from './trial.mjs';

const { chromium } = await import('playwright-core');

const count = Number(process.argv[2] ?? 100);
const firstSeed = Number(process.argv[3] ?? Date.now() % 1_000_000);
const atOnce = 4;
console.log(`${count} records, seed ${firstSeed}`);

/** Milliseconds after which the device has what was entered. */
const writeTime = 1000;

/** One record with its page, its suite and its model. */
class Editing {
  steps = [];
  /** Whether the server's last answers may be missing on the screen. */
  isAnswerLost = false;
  /** Whether requests fail by chance. */
  hasFaults = false;

  constructor(seed) {
    this.random = createRandom(seed);
    this.luck = createRandom(seed + 0.5);
    this.suite = createSuite();
    // The amounts are right only if the app asks for them.
    this.suite.try('literal', { times: Infinity });
    this.ask = connect(this.suite);
    this.items = this.suite.company.records.get('item').map(([{ values }]) => values);
  }

  upTo = (most) => 1 + Math.floor(this.random() * most);
  pick = (from) => from[Math.floor(this.random() * from.length)];
  chance = (share) => this.random() < share;
  itemOf = (code) => this.items.find(({ item_code }) => item_code === code);
  /** An item that no line has. */
  pickItem = (lines) =>
    this.pick(this.items.map(({ item_code }) => item_code).filter((code) => !lines.some((line) => line.item === code)));

  /** Calls a function of the page. */
  call(name, ...values) {
    this.steps.push(`${name} ${values.map((value) => JSON.stringify(value)).join(' ')}`);
    return this.page.evaluate(([name, values]) => window.trial[name](...values), [name, values]);
  }

  async open(browser, address, viewport) {
    this.context = await browser.newContext({ viewport });
    this.page = await this.context.newPage();
    this.page.on('dialog', (dialog) => {
      // The browser asks before a page with unsaved work is left.
      if (dialog.type() === 'beforeunload') return void dialog.accept();
      this.steps.push(`  "${dialog.message()}"`);
      void dialog.dismiss();
    });
    // The page reports the messages that it has answered.
    this.page.on('console', (message) => this.steps.push(`  ${message.text()}`));
    await this.page.route('**/tarvex/**', (route) => this.answer(route).catch(() => {}));
    await this.page.goto(address);
    await this.page.waitForFunction('window.trial');
  }

  /** Answers a request of the page. By chance, some answers of the editor's requests are late, missing or a refusal. */
  async answer(route) {
    const request = readRequest(route.request());
    // Metadata and first answers always come: without them, nothing can be edited.
    const text = `${request.url} ${request.body}`;
    const isStep = /EDITOR_ID|RIADataSyncServlet/.test(text) && !/FIRST_CALL/.test(text);
    const mayFail = this.hasFaults && isStep;
    const luck = mayFail ? this.luck() : 1;
    if (luck < 0.15) this.isAnswerLost = true;
    if (luck < 0.04) return route.abort();
    if (luck < 0.06) return route.fulfill({ status: 500, body: 'Server error' });
    // Refused item changes are not asked again.
    if (luck < 0.09 && !/ITEM_CHANGE/.test(text))
      return route.fulfill({ contentType: 'text/xml', body: errorAnswer({ id: 'TRIAL', message: 'Refused' }) });
    const answer = await this.ask(request);
    if (luck < 0.15) return route.abort();
    if (mayFail) await wait(luck < 0.3 ? 400 * luck : 0);
    return route.fulfill(answer);
  }

  /** Ends the app as a phone does, a second after the last entry, and starts it again. */
  async restart() {
    this.steps.push('restart');
    await wait(writeTime);
    await this.page.reload();
    await this.page.waitForFunction('window.trial');
    await this.call('resume');
  }

  /** Waits until the list at hand shows what it should. `isShown` tells whether it does. */
  async expectList(expected, isShown) {
    for (let tries = 0; ; tries++) {
      const shown = await this.page.evaluate(() => window.trial.read());
      if (isShown(shown)) return;
      // The answers to the last entries may still be on their way.
      if (tries > 40)
        throw new Error(`The screen differs:\n${inspect({ expected, shown }, { depth: 6, breakLength: 160 })}`);
      await wait(50);
    }
  }

  expect(what, actual, expected) {
    if (!isDeepStrictEqual(actual, expected))
      throw new Error(`${what} differs:\n${inspect({ expected, actual }, { depth: 6, breakLength: 160 })}`);
  }
}

/** An order whose lines have pages of their own, on a phone, or cells to type into, on a computer. */
class Order extends Editing {
  lines = [];
  head = {};

  constructor(seed, isTable) {
    super(seed);
    this.isTable = isTable;
    this.objName = isTable ? 'phone_order' : 'sales_order';
  }

  amountOf({ item, qty, discount }) {
    const percentage = (Number(discount) || 0) + (!this.isTable && Number(qty) >= 100 ? 5 : 0);
    const rate = Number((Number(this.itemOf(item).rate) * (1 - percentage / 100)).toFixed(2));
    return (rate * Number(qty)).toFixed(2);
  }
  get total() {
    return this.lines.reduce((sum, line) => sum + Number(this.amountOf(line)), 0).toFixed(2);
  }

  async run(browser, address) {
    const { suite, objName } = this;
    await this.open(browser, address, this.isTable ? { width: 1200, height: 800 } : { width: 560, height: 3000 });
    const records = suite.company.records.get(objName) ?? [];
    const openRecords = records.filter(([{ values }]) => values.order_status === 'O');
    const record = this.chance(0.5) && openRecords.length ? this.pick(openRecords) : null;
    const key = record?.[0].dbId ?? '';
    if (record)
      this.lines = record
        .filter(({ formNo }) => formNo === 2)
        .map(({ values }) => ({ item: values.item_code, qty: values.qty, discount: values.disc_perc ?? '' }));
    await this.call('begin', objName, 'T', key);
    this.hasFaults = this.chance(0.6);
    await this.fillHead();
    await this.call('press', 'Next', 'Add');
    await this.compareScreen();
    const steps = this.isTable
      ? ['add', 'addCells', 'changeCells', 'changeCells', 'change', 'look', 'discard', 'remove', 'goBack', 'restartApp']
      : [
          'add',
          'add',
          'change',
          'discard',
          'discardNew',
          'remove',
          'select',
          'select',
          'goBack',
          'restartApp',
          'restartInLine',
        ];
    for (let left = this.upTo(20); left > 0 || !this.lines.length; left--) {
      const step = this.pick(steps);
      this.steps.push(`- ${step}`);
      await this[step]();
      await this.compareScreen();
    }
    await this.call('finish');
    this.compareServer(key);
  }

  async fillHead() {
    const values = { cust_code: this.pick(['C1001', 'C1002', 'C1003', 'C1004']), reference: `trial ${this.upTo(999)}` };
    Object.assign(this.head, values);
    await this.call('fill', 1, values);
  }

  entered(line, isNew) {
    const values = {};
    if (isNew || this.chance(0.3)) values.item = this.pickItem(this.lines);
    if (isNew || this.chance(0.7)) values.qty = String(this.upTo(this.chance(0.2) ? 150 : 20));
    if (!this.isTable && this.chance(0.3)) values.discount = String(this.upTo(20));
    return { ...line, ...values };
  }
  async fillLine({ item, qty, discount }, before = {}) {
    const values = { item_code: item, qty, ...(this.isTable ? {} : { disc_perc: discount }) };
    const changed = { item_code: before.item, qty: before.qty, disc_perc: before.discount ?? '' };
    for (const name of Object.keys(values)) if ((values[name] ?? '') === changed[name]) delete values[name];
    await this.call('fill', 2, values);
  }

  async add() {
    const line = this.entered({ discount: '' }, true);
    if (this.isTable) return this.addCells(line);
    await this.call('press', 'Add', 'Done');
    await this.fillLine(line);
    await this.call('press', 'Done', 'Add');
    this.lines.push(line);
  }
  async addCells(line = this.entered({ discount: '' }, true)) {
    await this.call('addRow');
    this.lines.push(line);
    await this.call('fillCell', this.lines.length - 1, 0, line.item);
    await this.call('fillCell', this.lines.length - 1, 2, line.qty);
    if (this.chance(0.4)) await this.changeCells(this.lines.length - 1);
  }
  /** Types into cells that the server does not hear of before their row is sent. */
  async changeCells(index = this.upTo(this.lines.length) - 1) {
    const line = this.lines[index];
    if (!line) return;
    if (this.chance(0.5)) await this.call('fillCell', index, 4, (line.packing = this.pick(['B', 'P'])));
    else await this.call('fillCell', index, 2, (line.qty = String(this.upTo(30))));
  }
  async change() {
    if (!this.lines.length) return;
    const index = this.upTo(this.lines.length) - 1;
    const before = this.lines[index];
    const line = this.entered(before, false);
    await this.call('openLine', index);
    await this.fillLine(line, before);
    await this.call('press', 'Done', 'Add');
    this.lines[index] = line;
  }
  /** Opens a line and closes it by Done. The server then hears of this line only. */
  async look() {
    if (!this.lines.length) return;
    await this.call('openLine', this.upTo(this.lines.length) - 1);
    await this.call('press', 'Done', 'Add');
  }
  async discard() {
    if (!this.lines.length) return;
    const index = this.upTo(this.lines.length) - 1;
    await this.call('openLine', index);
    await this.fillLine(this.entered(this.lines[index], false), this.lines[index]);
    if (this.chance(0.3)) await wait(writeTime);
    await this.call('press', 'Cancel', 'Add');
  }
  async discardNew() {
    await this.call('press', 'Add', 'Done');
    await this.fillLine(this.entered({}, true));
    if (this.chance(0.3)) await wait(writeTime);
    await this.call('press', 'Cancel', 'Add');
  }
  async remove() {
    if (!this.lines.length) return;
    const index = this.upTo(this.lines.length) - 1;
    await this.call('openLine', index);
    await this.call('press', 'Delete', 'Add');
    this.lines.splice(index, 1);
  }
  /** Chooses items in the list of the look-up, and gives some up that are lines already. */
  async select() {
    const quantities = {};
    for (let left = this.upTo(3); left > 0; left--) quantities[this.pickItem(this.lines)] = String(this.upTo(20));
    const dropped = this.lines.map(({ item }) => item).filter(() => this.chance(0.1));
    for (const item of dropped) quantities[item] = '';
    await this.call('press', 'Select', 'Done');
    const chosen = await this.call('choose', quantities);
    const isKept = this.chance(0.7);
    await this.call('press', isKept ? 'Done' : 'Cancel', 'Add');
    if (!isKept) return;
    this.lines = this.lines.filter(({ item }) => !dropped.includes(item));
    const added = chosen.filter((item) => !this.lines.some((line) => line.item === item));
    this.lines.push(...added.map((item) => ({ item, qty: quantities[item], discount: '' })));
  }
  async goBack() {
    await this.call('press', 'Previous', 'Next');
    if (this.chance(0.5)) await this.fillHead();
    await this.call('press', 'Next', 'Add');
  }
  async restartApp() {
    await this.restart();
    await this.call('press', 'Next', 'Add');
  }
  /** The app ends while the page of a line is open. What was typed there is in the line afterwards. */
  async restartInLine() {
    if (!this.lines.length) return;
    const index = this.upTo(this.lines.length) - 1;
    const line = this.entered(this.lines[index], false);
    await this.call('openLine', index);
    await this.fillLine(line, this.lines[index]);
    await this.restartApp();
    this.lines[index] = line;
  }

  compareScreen() {
    const isShown = (line, text = '') => {
      const { item_descr } = this.itemOf(line.item);
      const words = text.split(/[\s|]+/);
      const hasName = text.includes(item_descr) || (this.isAnswerLost && text.includes(line.item));
      const hasPacking = !line.packing || words.includes({ B: 'Box', P: 'Pallet' }[line.packing]);
      return (
        hasName && hasPacking && words.includes(line.qty) && (this.isAnswerLost || words.includes(this.amountOf(line)))
      );
    };
    const expected = { lines: this.lines, total: this.total };
    return this.expectList(expected, ({ lines, total }) => {
      const hasTotal = this.isAnswerLost || !this.lines.length || total.replaceAll(',', '') === `Amount ${this.total}`;
      return hasTotal && lines.length === this.lines.length && this.lines.every((line, at) => isShown(line, lines[at]));
    });
  }

  compareServer(key) {
    const records = this.suite.company.records.get(this.objName);
    const record = key ? records.find(([{ dbId }]) => dbId === key) : records.at(-1);
    const [{ values }, ...rows] = record;
    this.expect(
      'The server',
      {
        cust_code: values.cust_code,
        reference: values.reference,
        total: values.total,
        lines: rows.map(({ values: line }) => [
          line.item_code,
          line.qty,
          line.disc_perc || '',
          line.packing || '',
          line.amount,
        ]),
      },
      {
        cust_code: this.head.cust_code,
        reference: this.head.reference,
        total: this.total,
        lines: this.lines.map((line) => [
          line.item,
          line.qty,
          line.discount || '',
          line.packing || '',
          this.amountOf(line),
        ]),
      },
    );
  }
}

/** A visit with its products, and the samples of each. */
class Visit extends Editing {
  products = [];
  isNew = true;

  async run(browser, address) {
    await this.open(browser, address, { width: 560, height: 900 });
    await this.call('begin', 'visit', 'W', '');
    this.hasFaults = this.chance(0.6);
    await this.call('fill', 1, { cust_code: this.pick(['C1001', 'C1002', 'C1003']), purpose: 'NEW' });
    await this.call('press', 'Next', 'Add');
    const steps = [
      'add',
      'add',
      'addSample',
      'addSample',
      'discardSample',
      'removeSample',
      'remove',
      'goBack',
      'restartApp',
    ];
    for (let left = this.upTo(14); left > 0 || !this.products.length; left--) {
      const step = this.pick(steps);
      this.steps.push(`- ${step}`);
      await this[step]();
      await this.compareScreen();
    }
    await this.call('press', 'Next', 'Finish');
    await this.call('finish');
    this.compareServer();
  }

  async add() {
    // Cleaning goods have no samples.
    const item = this.pickItem([
      ...this.products,
      ...this.items.filter(({ item_group }) => item_group === 'CLN').map(({ item_code }) => ({ item: item_code })),
    ]);
    await this.call('press', 'Add', 'Done');
    await this.call('fill', 2, { item_code: item });
    await this.call('press', 'Done', 'Add');
    this.products.push({ item, samples: [] });
  }
  /** Opens the samples of a product, runs a step there, and goes back to the products. */
  async inSamples(step) {
    if (!this.products.length) return;
    const index = this.upTo(this.products.length) - 1;
    await this.call('openLine', index);
    await this.call('openSubForm', 'Samples');
    await step(this.products[index].samples);
    const { samples } = this.products[index];
    await this.expectList(
      samples,
      ({ lines }) => lines.length === samples.length && samples.every(({ batch }, at) => lines[at].includes(batch)),
    );
    await this.call('press', 'Back', 'Done');
    await this.call('press', 'Done', 'Next');
  }
  addSample() {
    return this.inSamples(async (samples) => {
      const sample = { batch: `B${this.upTo(9999)}`, qty: String(this.upTo(9)) };
      await this.call('press', 'Add', 'Done');
      await this.call('fill', 3, sample);
      await this.call('press', 'Done', 'Add');
      samples.push(sample);
    });
  }
  discardSample() {
    return this.inSamples(async (samples) => {
      if (samples.length && this.chance(0.6)) {
        await this.call('openLine', this.upTo(samples.length) - 1);
        await this.call('fill', 3, { qty: '77' });
      } else {
        await this.call('press', 'Add', 'Done');
        await this.call('fill', 3, { batch: 'B1', qty: '88' });
      }
      if (this.chance(0.3)) await wait(writeTime);
      await this.call('press', 'Cancel', 'Add');
    });
  }
  removeSample() {
    return this.inSamples(async (samples) => {
      if (!samples.length) return;
      const index = this.upTo(samples.length) - 1;
      await this.call('openLine', index);
      await this.call('press', 'Delete', 'Add');
      samples.splice(index, 1);
    });
  }
  async remove() {
    if (!this.products.length) return;
    const index = this.upTo(this.products.length) - 1;
    await this.call('openLine', index);
    await this.call('press', 'Delete', 'Add');
    this.products.splice(index, 1);
  }
  async goBack() {
    await this.call('press', 'Previous', 'Next');
    await this.call('press', 'Next', 'Add');
  }
  async restartApp() {
    await this.restart();
    await this.call('press', 'Next', 'Add');
  }

  compareScreen() {
    const { products } = this;
    const isShown = ({ item }, text = '') => text.includes(this.itemOf(item).item_descr) || text.includes(item);
    return this.expectList(
      products,
      ({ lines }) => lines.length === products.length && products.every((one, at) => isShown(one, lines[at])),
    );
  }
  compareServer() {
    const rows = this.suite.company.records.get('visit').at(-1);
    const products = rows.filter(({ formNo }) => formNo === 2);
    const samplesOf = (item) => rows.filter(({ formNo, values }) => formNo === 3 && values.item_code === item);
    this.expect(
      'The server',
      products.map(({ values }) => ({
        item: values.item_code,
        samples: samplesOf(values.item_code).map(({ values: { batch, qty } }) => ({ batch, qty })),
      })),
      this.products,
    );
    const orphans = rows.filter(
      ({ formNo, values }) => formNo === 3 && !this.products.some(({ item }) => item === values.item_code),
    );
    this.expect('The samples of no product', orphans, []);
  }
}

const kinds = [(seed) => new Order(seed, false), (seed) => new Order(seed, true), (seed) => new Visit(seed)];

const { address, end } = await servePage('editing');
const browser = await chromium.launch({ executablePath });
const start = performance.now();
let next = 0;
let differing = 0;
async function runRecords() {
  while (next < count) {
    const seed = firstSeed + next++;
    const record = kinds[seed % kinds.length](seed);
    try {
      await record.run(browser, address);
    } catch (error) {
      differing++;
      console.error(`\nSeed ${seed}: ${error.message}\n${record.steps.join('\n')}`);
    } finally {
      await record.context?.close();
    }
  }
}
try {
  await Promise.all(Array.from({ length: Math.min(atOnce, count) }, runRecords));
} finally {
  await browser.close();
  await end();
}
console.log(`${count} records, ${differing} differ, ${((performance.now() - start) / 1000).toFixed(1)} s`);
if (differing) process.exitCode = 1;
