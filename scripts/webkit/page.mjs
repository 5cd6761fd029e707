// A page in WebKit with the calls of playwright-core that scripts/looks and flows use.
import { writeFile } from 'node:fs/promises';
import { installer, selectors } from './selectors.mjs';

const wait = (milliseconds) => new Promise((done) => setTimeout(done, milliseconds));

/** WebDriver's codes of the keys that have a name. */
const keyCodes = {
  Shift: '\uE008',
  Control: '\uE009',
  Alt: '\uE00A',
  Backspace: '\uE003',
  Tab: '\uE004',
  Enter: '\uE007',
  Escape: '\uE00C',
  ArrowLeft: '\uE012',
  ArrowUp: '\uE013',
  ArrowRight: '\uE014',
  ArrowDown: '\uE015',
};

/**
 * Each key goes up only after the keys behind it, so a modifier is still held while the last key
 * is struck: Shift and "a" give Shift down, "a" down, "a" up, Shift up.
 */
const strike = (keys) => [
  ...keys.map((value) => ({ type: 'keyDown', value })),
  ...keys.map((value) => ({ type: 'keyUp', value })).reverse(),
];

/**
 * One press of the main button. `delay` holds the button down, and the pause of 40 ms after its
 * release keeps the presses of a double click apart when several of these lists are joined.
 */
const pressSteps = (delay = 0) => [
  { type: 'pointerDown', button: 0 },
  { type: 'pause', duration: delay },
  { type: 'pointerUp', button: 0 },
  { type: 'pause', duration: 40 },
];

// The next functions run in the page. `find` gives the one element that is meant, or throws.

const isVisible = (find) => injectedScript.elementState(find(), 'visible', true).matches;

/** The point at which a press reaches the element, or what is in the way. */
async function findPressPoint(find, position, attempt) {
  const element = find();
  // A result without `missingState` ends in "is not there". The faults are returned and not
  // thrown, so that `try` can repeat the search and put the last reason into its error.
  const fault = await injectedScript.checkElementStates(element, ['visible', 'enabled', 'stable'], true);
  if (fault) return { fault: `is not ${fault.missingState ?? 'there'}` };
  // `position` counts from the element's top left corner, and without it the centre is taken: left
  // 100 and width 80 give x 140. The point is measured once to see whether it lies in the window,
  // and again below, because scrolling moves it.
  const measure = () => {
    const { left, top, width, height } = element.getBoundingClientRect();
    return { x: left + (position?.x ?? width / 2), y: top + (position?.y ?? height / 2) };
  };
  const { x, y } = measure();
  // The first attempt leaves the page where it is if the point is in the window. Later attempts
  // scroll in any case: the second to the end, the third to the start, the fourth to the centre
  // again.
  const isOutside = x < 0 || y < 0 || x >= innerWidth || y >= innerHeight;
  // A bar may cover the element at one end of its scrolled page, and leave it free at the other.
  if (isOutside || attempt > 0) element.scrollIntoView({ block: ['center', 'end', 'start'][attempt % 3] });
  const point = measure();
  // The button or link around the element counts as the target, so a press on a text within a
  // button is not taken for a covered one.
  const hit = injectedScript.expectHitTarget(point, injectedScript.retarget(element, 'button-link'));
  return hit === 'done' ? point : { fault: `is covered by ${hit.hitTargetDescription}` };
}

/** Fills a field that takes no keys, and selects the text of all others. */
function prepareToFill(find, text) {
  const element = find();
  const isReady = (state) => injectedScript.elementState(element, state, true).matches;
  // The states are tested in this order and the first that fails is reported, so a field that is
  // both hidden and disabled "is not visible".
  const fault = ['visible', 'enabled', 'editable'].find((state) => !isReady(state));
  return fault ? { fault: `is not ${fault}` } : injectedScript.fill(element, text);
}

function chooseOption(find, choice) {
  const option = typeof choice === 'string' ? { valueOrLabel: choice } : choice;
  // A string as the result names what went wrong. It becomes a fault, so `try` asks again, and
  // options that are added to the list a little later are still found.
  const chosen = injectedScript.selectOptions(find(), [option]);
  return typeof chosen === 'string' ? { fault: chosen } : chosen;
}

/**
 * Holds a selector as text and never an element. Narrowing returns a new locator, and each action
 * searches the page afresh, so a locator outlives a new rendering.
 * `locator('form').getByRole('button').first()` becomes "form >> internal:role=button >> nth=0".
 */
class Locator {
  constructor(page, selector, frame) {
    Object.assign(this, { page, selector, frame });
  }

  /** The elements of `selector` within those of this locator. */
  narrow(selector) {
    return new Locator(this.page, this.selector ? `${this.selector} >> ${selector}` : selector, this.frame);
  }

  locator(selector, options) {
    return this.narrow(selector).filter(options);
  }
  getByRole(role, options) {
    return this.narrow(selectors.getByRole(role, options));
  }
  getByText(text, options) {
    return this.narrow(selectors.getByText(text, options));
  }
  getByLabel(text, options) {
    return this.narrow(selectors.getByLabel(text, options));
  }
  getByPlaceholder(text, options) {
    return this.narrow(selectors.getByPlaceholder(text, options));
  }
  filter({ visible, hasText } = {}) {
    const shown = visible ? this.narrow('visible=true') : this;
    return hasText ? shown.narrow(selectors.hasText(hasText)) : shown;
  }
  or(other) {
    // The other selector is packed as a JSON text, so its own quotes and ">>" stay part of it. Its
    // frame is not taken over: the search stays in the frame of this locator.
    return this.narrow(`internal:or=${JSON.stringify(other.selector)}`);
  }
  nth(index) {
    return this.narrow(`nth=${index}`);
  }
  first() {
    return this.nth(0);
  }
  last() {
    return this.nth(-1);
  }

  /** Runs an action in the page. Several elements are a fault, as in Playwright. */
  run(action, ...values) {
    // The action travels as its source text. It can use its parameters, `injectedScript` and the
    // globals of the page, but no variable or import of this module. A `position` left undefined
    // arrives as null.
    const script = `
      const selector = injectedScript.parseSelector(arguments[0]);
      const find = () => {
        const element = injectedScript.querySelector(selector, document, true);
        if (!element) throw new Error('is missing');
        return element;
      };
      return (${action})(find, ...arguments[1])`;
    return this.page.run(script, [this.selector, values], this.frame);
  }

  /** Tries until it succeeds or the page's time is over. */
  async try(what, attempt, patience = this.page.patience) {
    // The time is looked at only between attempts: the first one runs even with a patience of 0,
    // and a running one is not cut short. Faults and thrown errors are both retried, and the last
    // of them ends up in the message.
    const end = Date.now() + patience;
    let reason;
    for (let number = 0; number === 0 || Date.now() < end; number++) {
      try {
        const result = await attempt(number);
        if (!result?.fault) return result;
        reason = result.fault;
      } catch (error) {
        reason = error.message;
      }
      await wait(50);
    }
    throw new Error(`${what}: ${this.selector} ${reason}`);
  }

  evaluate(run, value) {
    // The wrapper hands the found element to `run` in place of `find`. A function that throws is
    // run again until the time is over, so it must bear being repeated.
    return this.try('evaluate', () => this.run(`(find, value) => (${run})(find(), value)`, value));
  }
  count() {
    const script =
      'return injectedScript.querySelectorAll(injectedScript.parseSelector(arguments[0]), document).length';
    return this.page.run(script, [this.selector], this.frame);
  }
  isVisible() {
    // Answers at once, without retrying. A missing element makes `find` throw, and that counts as
    // not visible.
    return this.run(isVisible).catch(() => false);
  }
  textContent() {
    return this.evaluate((element) => element.textContent);
  }
  inputValue() {
    return this.evaluate((element) => element.value);
  }
  focus() {
    return this.evaluate((element) => element.focus());
  }
  scrollIntoViewIfNeeded() {
    return this.evaluate((element) => element.scrollIntoView({ block: 'center' }));
  }
  boundingBox() {
    return this.evaluate((element) => {
      const { x, y, width, height } = element.getBoundingClientRect();
      return { x, y, width, height };
    });
  }

  waitFor({ state = 'visible', timeout } = {}) {
    return this.try(
      `wait until ${state}`,
      async () => {
        // "attached" and "detached" count elements, hidden ones included, while "visible" and
        // "hidden" ask for visibility. An element that is missing altogether therefore satisfies
        // "hidden" as well.
        const isThere = ['attached', 'detached'].includes(state) ? (await this.count()) > 0 : await this.isVisible();
        return isThere === ['attached', 'visible'].includes(state)
          ? null
          : { fault: isThere ? 'is there' : 'is not there' };
      },
      timeout,
    );
  }

  async press(key) {
    await this.focus();
    await this.page.keyboard.press(key);
  }
  async hover({ position } = {}) {
    const point = await this.try('press', (attempt) => this.run(findPressPoint, position, attempt));
    await this.page.point(point);
  }
  async click({ position, delay = 0, clickCount = 1 } = {}) {
    await this.hover({ position });
    // All presses go out in one request: a double click is twice the four steps of `pressSteps`,
    // eight in a row. The pointer is already in place from `hover`.
    await this.page.act('pointer', Array(clickCount).fill(pressSteps(delay)).flat());
  }
  dblclick() {
    return this.click({ clickCount: 2 });
  }
  async check() {
    if (!(await this.evaluate((element) => element.checked))) await this.click();
  }
  async fill(text) {
    const result = await this.try('fill', () => this.run(prepareToFill, text));
    // Any result but "needsinput" means that the field was set within the page. Otherwise its old
    // text is selected and the typed keys replace it. An empty text has no keys, so Backspace
    // deletes the selection.
    if (result === 'needsinput') await (text ? this.page.keyboard.type(text) : this.page.keyboard.press('Backspace'));
  }
  selectOption(choice) {
    return this.try('select', () => this.run(chooseOption, choice));
  }
}

/**
 * Everything here ends in `ask`, which sends one WebDriver command for the session. Scripts go
 * through `run`, keys and pointer through `act`. Locators keep a reference to the page and use
 * both.
 */
export class WebKitPage {
  /** How long an action is tried, in milliseconds. */
  patience = 30_000;
  keyboard = {
    /** "Control+Enter": the keys go down in this order, and up in the other. */
    press: (keys) => this.act('key', strike(keys.split('+').map((key) => keyCodes[key] ?? key))),
    type: (text) =>
      this.act(
        'key',
        [...text].flatMap((key) => strike([key])),
      ),
  };
  mouse = {
    click: async (x, y) => {
      await this.point({ x, y });
      await this.act('pointer', pressSteps());
    },
  };
  address = '';

  constructor(ask, close) {
    this.ask = ask;
    /** Ends the browser, too. */
    this.close = close;
    // The empty selector stands for the whole document, so the page's own search methods are those
    // of this locator.
    const whole = new Locator(this, '');
    for (const name of ['locator', 'getByRole', 'getByText', 'getByLabel', 'getByPlaceholder'])
      this[name] = (...args) => whole[name](...args);
  }

  async goto(address) {
    await this.ask('/url', { url: address });
    // Set only after the browser has answered, so a failed navigation leaves the former address in
    // place.
    this.address = address;
  }
  url() {
    return this.address;
  }
  reload() {
    return this.ask('/refresh', {});
  }
  frameLocator(selector) {
    return new Locator(this, '', selector);
  }
  waitForTimeout(milliseconds) {
    return wait(milliseconds);
  }

  /** Waits until no new file has loaded for half a second. */
  async waitForLoadState() {
    const countFiles = () => this.run('return performance.getEntriesByType("resource").length');
    // Starting at -1 forces at least one pause. Counts of 3, 5 and 5 end the loop after two
    // pauses, once a pause has brought nothing new.
    for (let [before, now] = [-1, await countFiles()]; now !== before; now = await countFiles()) {
      before = now;
      await wait(500);
    }
  }

  /** Waits until all animations have ended. */
  async rest() {
    // Animations driven by scrolling have another timeline and do not end with time, so waiting
    // for them could last forever.
    const isMoving = () =>
      document
        .getAnimations()
        .some(({ playState, timeline }) => playState === 'running' && timeline === document.timeline);
    while (await this.evaluate(isMoving)) await wait(50);
  }

  /** Errors that no code of the page has caught. */
  readFaults() {
    // The list begins with the first script that `run` executes in a document. Errors before that
    // are not in it, and a new document starts an empty one.
    return this.run('return window.pageFaults');
  }
  async screenshot({ path }) {
    await writeFile(path, Buffer.from(await this.ask('/screenshot', undefined, 'GET'), 'base64'));
  }
  evaluate(run, value) {
    return this.run(typeof run === 'string' ? `return ${run}` : `return (${run})(arguments[0])`, [value]);
  }

  /** Runs a script in the page, or in a frame of it. */
  async run(script, values = [], frame) {
    const execute = (text) => this.ask('/execute/sync', { script: text, args: values.map((value) => value ?? null) });
    if (frame) {
      // This inner call has no frame, so it looks in the top document. Its result is WebDriver's
      // reference to the frame element, which the next command needs.
      const element = await this.run('return document.querySelector(arguments[0])', [frame]);
      await this.ask('/frame', { id: element });
    }
    try {
      // Each document has a window of its own, so the installer is needed again after a navigation
      // and in each frame. Running it twice in one window would record errors twice.
      if (!(await execute('return "injectedScript" in window'))) await execute(installer);
      return await execute(script);
    } finally {
      // The session remembers the chosen frame. Without this step, also after a script that
      // throws, the next command would still run inside the frame.
      if (frame) await this.ask('/frame', { id: null });
    }
  }

  act(type, steps) {
    const parameters = type === 'pointer' ? { pointerType: 'mouse' } : undefined;
    // The type doubles as the id of the input device. With the same id the pointer keeps its place
    // between requests, so a press lands where `point` has moved it.
    return this.ask('/actions', { actions: [{ type, id: type, parameters, actions: steps }] });
  }
  point({ x, y }) {
    return this.act('pointer', [
      { type: 'pointerMove', duration: 0, x: Math.round(x), y: Math.round(y), origin: 'viewport' },
    ]);
  }
}
