/*
 * Checks the kit in a real browser, because many cases depend on layout, focus and the element
 * under a point. A test builds its page with `h`, drives it by keys or dispatched events, and
 * reads the outcome from the DOM or a mock. The alert box, the busy stack and its indicator
 * outlive a test, so questions are answered and pushes popped before it ends; a leftover would
 * reach into the next one.
 */
import { userEvent } from 'vitest/browser';
import { afterEach, expect, test, vi } from 'vitest';
import { busyStack, closeFront, removeShortcutHandler, setShortcutHandler } from '../base/index.ts';
import {
  h,
  onLongPress,
  shieldFromDoubleTaps,
  showBusyStack,
  showLoadingPopup,
  showMarkup,
  SwipeNavigate,
  TouchWidget,
  TouchWrapper,
  VeltoAlertBox,
  VeltoPopupPanel,
  Widget,
  wordsOf,
} from './index.ts';

afterEach(() => document.body.replaceChildren());

// The second value is the button that has the focus when the question opens. Deleting starts on
// Cancel, so a stray Enter answers false; saving starts on OK.
test.each([
  ['Delete this order?', 'Cancel'],
  ['Save this order?', 'OK'],
])('%s: a press of Enter too many answers %s', async (question, answer) => {
  const isSure = VeltoAlertBox.getInstance().showConfirm(question);
  expect(document.activeElement?.textContent).toBe(answer);
  await userEvent.keyboard('{Enter}');
  expect(await isSure).toBe(answer === 'OK');
});

test('dialogs show one at a time, in order, and each answers its own caller', async () => {
  const box = VeltoAlertBox.getInstance();
  // All three are asked before any is answered, so the box has to queue them. The words added in
  // `then` would reveal an answer that reached the wrong caller.
  const answers = [
    box.showConfirm('Leave?', 'Warning').then((sure) => `leave ${sure}`),
    box.showAlert('<b>Saved</b>', 'Message').then(() => 'saved'),
    box.showConfirm('Delete?').then((sure) => `delete ${sure}`),
  ];
  const texts: (string | undefined)[] = [];
  for (const press of ['OK', 'OK', 'Cancel']) {
    const dialogs = document.querySelectorAll('dialog');
    expect(dialogs).toHaveLength(1);
    texts.push(dialogs[0]?.innerText.replace(/\s+/g, ' '));
    [...dialogs[0]!.querySelectorAll('button')].find((button) => button.textContent === press)?.click();
    // The dialog may close with a delay, and the next round expects to find its own dialog and no
    // other.
    await vi.waitFor(() => expect(dialogs[0]!.isConnected).toBe(false));
  }
  expect(texts).toEqual(['Warning Leave? Cancel OK', 'Message <b>Saved</b> OK', 'Delete? Cancel OK']);
  expect(await Promise.all(answers)).toEqual(['leave true', 'saved', 'delete false']);
  expect(document.querySelector('dialog')).toBeNull();
});

// The first value is the text expected on red buttons. Unless a third value is given, it also
// labels the button that confirms.
test.each([
  ['OK', 'Do you want to delete this?'],
  ['Discard', 'There are changes.'],
  ['', 'Do you want to send this again?', 'Go on'],
])('a question shows %j in red', async (red, question, yes = red) => {
  const answer = VeltoAlertBox.getInstance().showConfirm(question, '', yes);
  expect([...document.querySelectorAll('.destroys')].map(({ textContent }) => textContent).join()).toBe(red);
  document.querySelector<HTMLButtonElement>('.alert-answers > button')!.click();
  await answer;
});

test('markup from outside neither runs, nor sends, nor takes the place of the app', async () => {
  const block = h('div');
  await showMarkup(
    block,
    '<b onclick="x()">Tea</b><a href="javascript:x()">1</a><form action="/x"><a href="/x">2</a></form><script>x()</script>',
  );
  expect(block.innerHTML).toBe('<b>Tea</b><a>1</a><a href="/x" target="_blank" rel="noopener">2</a>');
  await showMarkup(
    block,
    '<style>body{display:none}</style><p id="APPL_NAME" style="position:fixed;color:red">X</p><input name="p"><a href="#APPL_NAME">1</a>',
  );
  // Of the style only the colour is left, since `position` could lay the text over the app. The id
  // and the link get the same prefix, so the link still finds its paragraph.
  expect(block.innerHTML).toBe(
    '<p style="color: red;" id="user-content-APPL_NAME">X</p><a href="#user-content-APPL_NAME">1</a>',
  );
  expect(wordsOf('<b>Tea</b><br>12').textContent).toMatch(/^ *Tea +12$/);
});

test('markup from outside stays in its place, whatever classes of the app it carries', async () => {
  const [button, block] = [h('button', {}, 'Approve'), h('div', { style: 'height: 100px' })];
  document.body.append(button, block);
  // If the style took effect with a position, the paragraph would reach over the button above it.
  // `busy-glass` is also the class of the busy indicator's own glass.
  await showMarkup(block, '<p class="busy-glass floating" style="top:-500px;height:2000px;z-index:9999">Approved</p>');
  const { x, y } = button.getBoundingClientRect();
  expect(document.elementFromPoint(x + 5, y + 5)).toBe(button);
});

test('the busy indicator stays while one caller is busy, and nobody takes away what is not his', () => {
  // Has to come before the push, because the indicator draws only when the stack changes.
  showBusyStack();
  const message = () => document.querySelector('.loadingPnl')?.textContent;
  busyStack.push();
  busyStack.setInfo('Checking Bandwidth');
  // The first false ends what the true began. The second finds no entry left and does nothing, so
  // the direct push still counts and its message stays.
  showLoadingPopup(true);
  showLoadingPopup(false);
  showLoadingPopup(false);
  expect(message()).toBe('Checking Bandwidth');
  busyStack.pop();
  expect(message()).toBeUndefined();
});

test('what stands in front keeps keys and clicks off the page; Escape and Back close it, the nearest first', async () => {
  const opener = h('button', {}, 'Open');
  document.body.append(opener);
  opener.focus();
  // Records the keys that get through to the page: only "a", before the popup, and "d", after
  // everything has closed.
  const moveOn = vi.fn();
  setShortcutHandler('screen', moveOn);
  const popup = new VeltoPopupPanel(true, false, '', true);
  const menu = new VeltoPopupPanel();
  // A key is pressed before each popup, because one Escape closes all popups that opened without an action of the user.
  await userEvent.keyboard('a');
  popup.show();
  await userEvent.keyboard('b');
  const answer = VeltoAlertBox.getInstance().showConfirm('Sure?');
  await userEvent.keyboard('c');
  // The menu opens while the question waits, and stays behind it.
  menu.show();
  await userEvent.keyboard('{Escape}');
  expect([await answer, menu.isShowing]).toEqual([false, true]);
  closeFront();
  expect([menu.isShowing, popup.isShowing]).toEqual([false, true]);
  opener.focus();
  expect(document.activeElement).not.toBe(opener);
  await userEvent.keyboard('{Escape}');
  // Read from left to right: the popup has closed, the focus is back on the button that had it,
  // and `closeFront` finds nothing more to close.
  expect([popup.isShowing, document.activeElement, closeFront()]).toEqual([false, opener, false]);
  await userEvent.keyboard('d');
  expect(moveOn.mock.calls.map(([{ key }]) => key)).toEqual(['a', 'd']);
  removeShortcutHandler('screen');
});

const underFinger = () => document.elementFromPoint(innerWidth / 2, innerHeight / 2)!;

/** Taps at once: the driver's own clicks may take longer than a double tap. */
function tap(): void {
  const place = { clientX: innerWidth / 2, clientY: innerHeight / 2 };
  // Looked up once, so that both events go to the same element even if the first changes what lies
  // there.
  const target = underFinger();
  target.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, ...place }));
  target.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1, ...place }));
}

test.each([0, 100])('the second tap on what closes %i ms after the first presses nothing behind it', async (pause) => {
  shieldFromDoubleTaps();
  document.body.append(h('button', { style: 'position:fixed;inset:0' }, 'Order 7'));
  const popup = new VeltoPopupPanel();
  const submit = () => void setTimeout(() => popup.hide(), pause);
  popup.setContent(h('button', { style: 'position:fixed;inset:0', onclick: submit }, 'Submit'));
  popup.show();
  await vi.waitFor(() => expect(underFinger().textContent).toBe('Submit'));
  tap();
  // `requestAnimationFrame` gets the promise's resolve as its callback, so each turn waits one
  // frame. The check below must come soon after the closing, while taps are still held off.
  while (popup.isShowing) await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
  expect(underFinger().textContent).not.toBe('Order 7');
  await vi.waitFor(() => expect(underFinger().textContent).toBe('Order 7'));
});

test('the second tap on what opens a popup presses nothing in it', async () => {
  shieldFromDoubleTaps();
  const popup = new VeltoPopupPanel(true);
  popup.setContent(h('button', { style: 'position:fixed;inset:0' }, 'First customer'));
  document.body.append(h('button', { style: 'position:fixed;inset:0', onclick: () => popup.show() }, 'List'));
  await vi.waitFor(() => expect(underFinger().textContent).toBe('List'));
  tap();
  expect([popup.isShowing, underFinger().textContent]).toEqual([true, '']);
  await vi.waitFor(() => expect(underFinger().textContent).toBe('First customer'));
  popup.dispose();
});

test('neither the second tap on what opens a menu nor a tap in it closes it, as one beside it does', async () => {
  shieldFromDoubleTaps();
  const menu = new VeltoPopupPanel();
  menu.setContent(h('button', {}, 'Option'));
  const open = vi.fn(() => menu.placeAt(0, 0));
  document.body.append(h('button', { style: 'position:fixed;inset:0', onclick: open }, 'More'));
  await vi.waitFor(() => expect(underFinger().textContent).toBe('More'));
  tap();
  // Follows at once, within the time of a double tap. It may neither close the menu nor press
  // "More" again.
  tap();
  expect(menu.isShowing).toBe(true);
  await userEvent.click(menu.container);
  expect(menu.isShowing).toBe(true);
  // `tap` returns undefined, so the expectation runs after each tap. Taps are repeated until one
  // comes late enough to close the menu.
  await vi.waitFor(() => tap() ?? expect(menu.isShowing).toBe(false));
  expect(open).toHaveBeenCalledOnce();
});

test('the busy indicator covers what opens while it shows, and takes no field from the user', async () => {
  showBusyStack();
  const field = h('input');
  document.body.append(field);
  field.focus();
  busyStack.push();
  await userEvent.keyboard('12');
  const popup = new VeltoPopupPanel();
  const run = vi.fn();
  popup.setContent(h('button', { onclick: run }, 'Run'));
  // The glass is already there. It hears of the opening and moves in front again, or the popup
  // would lie above it.
  popup.show();
  const { left, top } = popup.container.getBoundingClientRect();
  expect(document.elementFromPoint(left + 5, top + 5)?.className).toContain('busy-glass');
  busyStack.pop();
  expect([field.value, document.elementFromPoint(left + 5, top + 5)?.className]).not.toContain('busy-glass');
  expect(field.value).toBe('12');
  popup.hide();
});

type Point = readonly [x: number, y: number];

/** Sends a touch that moves. Its events cannot be cancelled, as when the browser has begun to scroll. */
function touch(target: HTMLElement, start: Point, end: Point): void {
  const send = (type: string, [clientX, clientY]: Point) => {
    const one = new Touch({ identifier: 7, target, clientX, clientY });
    // A lifted finger is no longer among `touches`; its last place is in `changedTouches`.
    const touches = type === 'touchend' ? [] : [one];
    target.dispatchEvent(new TouchEvent(type, { touches, changedTouches: [one], bubbles: true }));
  };
  send('touchstart', start);
  send('touchmove', end);
  send('touchend', end);
}

type Tapped = (target: HTMLElement, onTap: () => void) => unknown;
const rowOf: Tapped = (target, onTap) => new TouchWidget(target, onTap);
const buttonOf: Tapped = (target, onTap) => new TouchWrapper(target).element.addEventListener('click', onTap);

// The target is 100 px high and starts at the top left corner. For a row, 20 px sideways still
// taps but 20 px down does not. For a button, y = 95 counts as gone though it is 5 px inside,
// while x = -5 still counts though it is 5 px outside.
test.each([
  ['a row: a finger that wanders 20 px still taps', rowOf, [50, 50], [70, 50], true],
  ['a row: a finger that wanders 26 px does not', rowOf, [50, 50], [76, 50], false],
  ['a row: a finger that scrolls the list does not', rowOf, [50, 50], [50, 70], false],
  ['a button: a finger just above its lower edge has left', buttonOf, [50, 50], [50, 95], false],
  ['a button: a finger just before its left edge has not', buttonOf, [50, 50], [-5, 50], true],
] as const)('%s', (_, make, start, end, taps) => {
  const target = h('div', { style: 'height: 100px' });
  const list = h('div', {
    style: 'position: fixed; inset: 0 auto auto 0; width: 100px; height: 100px; overflow: auto',
  });
  list.append(target, h('div', { style: 'height: 100px' }));
  document.body.append(list);
  const onTap = vi.fn();
  make(target, onTap);
  touch(target, start, end);
  expect(onTap).toHaveBeenCalledTimes(taps ? 1 : 0);
});

// The container is 390 px wide and the strip 1170, which makes three pages. A path that starts at
// 380 or 10 begins 10 px from an edge. The third path drifts 46 px down; the fourth turns back by
// 40 px, from 200 to 240, and moving left again afterwards does not revive it.
test.each([
  [
    'from an edge leads to the next page',
    [
      [380, 100],
      [340, 100],
      [200, 110],
    ],
    [2],
  ],
  [
    'from the middle moves nothing',
    [
      [200, 100],
      [100, 100],
    ],
    [],
  ],
  [
    'that drifts down snaps back',
    [
      [380, 100],
      [300, 120],
      [200, 146],
      [100, 146],
    ],
    [],
  ],
  [
    'that turns round snaps back',
    [
      [380, 100],
      [200, 100],
      [240, 100],
      [100, 100],
    ],
    [],
  ],
  [
    'back on the first page moves nothing',
    [
      [10, 100],
      [200, 100],
    ],
    [],
  ],
] as const)('a swipe %s', (_, path, pages) => {
  const strip = h('div', { style: 'width: 1170px; height: 200px' });
  const container = h('div', { style: 'position: fixed; top: 0; left: 0; width: 390px' }, strip);
  document.body.append(container);
  const swipe = new SwipeNavigate(container, strip);
  const shownPages: number[] = [];
  swipe.owner = { navigate: (next) => shownPages.push(next) };
  path.forEach(([clientX, clientY], index) =>
    container.dispatchEvent(
      new PointerEvent(index ? 'pointermove' : 'pointerdown', { clientX, clientY, isPrimary: true, pointerId: 1 }),
    ),
  );
  container.dispatchEvent(new PointerEvent('pointerup'));
  expect(shownPages).toEqual(pages);
});

test('a finger that is lifted after a long press presses nothing of what has come under it', async () => {
  const pressed = vi.fn();
  const place = new Widget(h('div'));
  onLongPress(place, () => place.element.replaceWith(h('button', { onclick: pressed }, 'Delete')), 20);
  document.body.append(place.element);
  // Looks up the element each time, so events go to "Delete" once it has replaced the widget.
  const send = (event: Event) => document.body.firstElementChild!.dispatchEvent(event);
  // `isPrimary` is false by default, and a pointer without it is ignored: the long press would
  // never be timed.
  const down = () => send(new PointerEvent('pointerdown', { isPrimary: true, bubbles: true }));
  // Without `detail` the click would count as one from the keyboard and would not be held back.
  const click = () => send(new MouseEvent('click', { detail: 1, bubbles: true, cancelable: true }));
  down();
  await vi.waitFor(() => expect(document.body.textContent).toBe('Delete'));
  click();
  expect(pressed).not.toHaveBeenCalled();
  // A new press ends the ignoring of clicks, so the same click that did nothing before now reaches
  // the button.
  down();
  click();
  expect(pressed).toHaveBeenCalledOnce();
});
