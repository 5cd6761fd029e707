/*
 * Pulls rows with synthetic pointer events and checks which buttons appear and which actions run.
 * The actions and the list's click listener write to the same log, so `done` also tells whether a
 * click got through to the list.
 */
import { afterEach, expect, test } from 'vitest';
import { h, onRowSwipe, Widget, type SwipeAction } from './index.ts';

afterEach(() => document.body.replaceChildren());

/** Two rows of 300px, each with two actions at the left and one at the right. */
function createRows() {
  const done: string[] = [];
  const action = (name: string): SwipeAction => ({ name, picture: '', colour: 'red', run: () => done.push(name) });
  const rows = ['1', '2'].map((text) => h('li', { style: 'width:300px;height:50px' }, h('button', {}, text)));
  const list = new Widget(h('ul', {}, ...rows));
  list.listen(list.element, 'click', () => done.push('opened'));
  document.body.append(list.element);
  const left = [action('first'), action('second')];
  onRowSwipe(list, ({ target }) => ({ element: target.closest('li')!, left, right: [action('last')] }));

  // Each step is a distance from the starting point 100,100, not from the step before.
  const pull = (row: number, ...path: [x: number, y?: number][]) => {
    [[0] as [number], ...path].forEach(([x, y = 0], index) => {
      const place = { clientX: 100 + x, clientY: 100 + y, isPrimary: true, pointerId: 1, pointerType: 'touch' };
      const type = index ? 'pointermove' : 'pointerdown';
      rows[row]!.firstElementChild!.dispatchEvent(new PointerEvent(type, { ...place, bubbles: true }));
    });
    list.element.dispatchEvent(new PointerEvent('pointerup'));
  };
  const shown = () => [...document.querySelectorAll('.swipe-strip button')].map(({ textContent }) => textContent);
  return { done, rows, pull, shown };
}

// On the left the outermost action needs more than max(120 + 20, 300 / 2) = 150px: 200 runs it,
// while 70 leaves the strip open. Going back to 10 falls under the 20px minimum and closes it, and
// a drift of 60 exceeds the 50 allowed.
test.each([
  ['a little to the right shows nothing', [[15]], [], []],
  ['further shows the left actions', [[40], [70]], ['first', 'second'], []],
  ['to the left shows the right ones', [[-40], [-70]], ['last'], []],
  ['over half the row runs the first one', [[60], [200]], [], ['first']],
  ['the other way the last one', [[-60], [-200]], [], ['last']],
  ['and back again runs nothing', [[200], [10]], [], []],
  ['a finger that scrolls meanwhile wants none', [[40], [70, 60]], [], []],
] as [string, [number, number?][], string[], string[]][])('a row pulled: %s', (_, path, strip, run) => {
  const { done, pull, shown } = createRows();
  pull(0, ...path);
  expect([shown(), done]).toEqual([strip, run]);
});

test('one row at a time shows its actions; a tap elsewhere only closes it', () => {
  const { done, rows, pull, shown } = createRows();
  pull(0, [70]);
  pull(1, [70]);
  expect([rows[0]!.className, shown()]).toEqual(['', ['first', 'second']]);
  // The open strip stops this click at the window, before the list hears it. Closing also removes
  // that listener, so the next click gets through.
  rows[0]!.click();
  expect([shown(), done]).toEqual([[], []]);
  rows[0]!.click();
  expect(done).toEqual(['opened']);
});
