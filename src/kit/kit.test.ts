import { userEvent } from 'vitest/browser';
import { afterEach, expect, test, vi } from 'vitest';
import { busyStack } from '../base/index.ts';
import {
  DialogPopup,
  h,
  showBusyStack,
  showLoadingPopup,
  showMarkup,
  SwipeNavigate,
  TouchWidget,
  TouchWrapper,
  VeltoAlertBox,
  VeltoPopupPanel,
  wordsOf,
} from './index.ts';

afterEach(() => document.body.replaceChildren());

test('dialogs show one at a time, in order, and each answers its own caller', async () => {
  const box = VeltoAlertBox.getInstance();
  const answers = [
    box.showConfirm('Leave?', 'Warning').then((sure) => `leave ${sure}`),
    box.showAlert('<b>Saved</b>', 'Message').then(() => 'saved'),
    box.showConfirm('Delete?').then((sure) => `delete ${sure}`),
  ];
  const seen: (string | undefined)[] = [];
  for (const press of ['OK', 'OK', 'Cancel']) {
    const dialogs = document.querySelectorAll('dialog');
    expect(dialogs).toHaveLength(1);
    seen.push(dialogs[0]?.innerText.replace(/\s+/g, ' '));
    [...dialogs[0]!.querySelectorAll('button')].find((button) => button.textContent === press)?.click();
    await vi.waitFor(() => expect(dialogs[0]!.isConnected).toBe(false));
  }
  expect(seen).toEqual(['Warning Leave? Cancel OK', 'Message <b>Saved</b> OK', 'Delete? Cancel OK']);
  expect(await Promise.all(answers)).toEqual(['leave true', 'saved', 'delete false']);
  expect(document.querySelector('dialog')).toBeNull();
});

test('markup from outside neither runs, nor sends, nor takes the place of the app', async () => {
  const block = h('div');
  await showMarkup(
    block,
    '<b onclick="x()">Tea</b><a href="javascript:x()">1</a><form action="/x"><a href="/x">2</a></form><script>x()</script>',
  );
  expect(block.innerHTML).toBe('<b>Tea</b><a>1</a><a href="/x" target="_blank" rel="noopener">2</a>');
  expect(wordsOf('<b>Tea</b><br>12').textContent).toMatch(/^ *Tea +12$/);
});

test('the busy indicator stays while one caller is busy, and nobody takes away what is not his', () => {
  showBusyStack();
  const message = () => document.querySelector('.loadingPnl')?.textContent;
  busyStack.push();
  busyStack.setInfo('Checking Bandwidth');
  showLoadingPopup(true);
  showLoadingPopup(false);
  showLoadingPopup(false);
  expect(message()).toBe('Checking Bandwidth');
  busyStack.pop();
  expect(message()).toBeUndefined();
});

test('a popup keeps the focus inside, closes with Escape and gives the focus back', async () => {
  const opener = h('button', {}, 'Open');
  document.body.append(opener, h('button', {}, 'Elsewhere'));
  opener.focus();
  const popup = new VeltoPopupPanel(true, false, '', true);
  const field = h('input');
  popup.setContent(field);
  popup.show();
  const stops = [];
  for (const key of ['{Tab}', '{Tab}', '{Tab}', '{Shift>}{Tab}{/Shift}']) {
    await userEvent.keyboard(key);
    stops.push(document.activeElement?.className || document.activeElement?.tagName);
  }
  expect(stops).toEqual(['close', 'INPUT', 'close', 'INPUT']);
  await userEvent.keyboard('{Escape}');
  expect(popup.isShowing).toBe(false);
  expect(document.activeElement).toBe(opener);
});

test('without a close button a click elsewhere hides a popup, but not one in a popup that it has opened', () => {
  const page = h('button');
  document.body.append(page);
  const menu = new VeltoPopupPanel();
  menu.setContent(h('button'));
  menu.show();
  const inner = new DialogPopup({}, false);
  inner.show();
  inner.element.click();
  menu.container.click();
  expect(menu.isShowing).toBe(true);
  page.click();
  expect([menu.isShowing, inner.isShowing]).toEqual([false, true]);
  inner.hide();
});

type Point = readonly [x: number, y: number];

/** A finger that goes so far is a scrolling one to the browser, which lets nobody cancel that. */
function touch(target: HTMLElement, start: Point, end: Point): void {
  const send = (type: string, [clientX, clientY]: Point) => {
    const one = new Touch({ identifier: 7, target, clientX, clientY });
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
  const asked: number[] = [];
  swipe.owner = { navigate: (next) => asked.push(next) };
  path.forEach(([clientX, clientY], index) =>
    container.dispatchEvent(
      new PointerEvent(index ? 'pointermove' : 'pointerdown', { clientX, clientY, isPrimary: true, pointerId: 1 }),
    ),
  );
  container.dispatchEvent(new PointerEvent('pointerup'));
  expect(asked).toEqual(pages);
});
