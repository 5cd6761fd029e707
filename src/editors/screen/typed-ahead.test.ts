/*
 * Presses keys through the browser and checks which of them reach an input, which wait and which
 * are dropped. The keys must come from the browser because `TypedAhead` ignores events that a
 * script has made. A stub screen counts the notices, and a new instance listens on the window in
 * each test, so the old one has to be disposed first.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { h } from '../../kit/index.ts';
import { TypedAhead } from './typed-ahead.ts';

const insert = '{Alt>}{Insert}{/Alt}';
const box = h('input');
const dialog = h('dialog');
const screen = {
  isInFront: () => true,
  isShortcut: ({ key }: KeyboardEvent) => ['Insert', 'PageDown'].includes(key),
  // Insert is a shortcut without a button here, as on the page of a line that is still open.
  hasButton: ({ key }: KeyboardEvent) => key !== 'Insert',
  showDropped: vi.fn(),
};
let typedAhead: TypedAhead;

beforeEach(() => {
  document.body.append(box, dialog);
  box.value = '';
  box.focus();
  screen.showDropped.mockClear();
  typedAhead = new TypedAhead(screen);
});
afterEach(() => {
  typedAhead.dispose();
  box.remove();
  dialog.remove();
});

/** Keys typed after a pause. */
async function typeLater(keys: string): Promise<void> {
  // The wait has to be longer than `doubleTap`, or the next key would still count as typed without
  // a pause.
  await new Promise((resolve) => setTimeout(resolve, 450));
  await userEvent.keyboard(keys);
}

test('keys for the next page wait until it is open', async () => {
  typedAhead.hold();
  await userEvent.keyboard('ab');
  expect(box.value).toBe('');
  typedAhead.release(true);
  await vi.waitFor(() => expect(box.value).toBe('ab'));
  await userEvent.keyboard('c');
  expect([box.value, screen.showDropped.mock.calls.length]).toEqual(['abc', 0]);
});

test.each([
  ['the next page does not open', () => typedAhead.release(false), 1],
  ['a message appears', () => dialog.showModal(), 0],
])('if %s, the keys that follow without a pause are dropped', async (_, interrupt, notices) => {
  const listener = vi.fn();
  window.addEventListener('keydown', listener);
  // The interruption comes when "a" is let go: "a" is already collected, and "b" follows at once
  // and goes nowhere.
  window.addEventListener('keyup', interrupt, { once: true });
  typedAhead.hold();
  await userEvent.keyboard('ab');
  expect([listener.mock.calls.length, screen.showDropped.mock.calls.length]).toEqual([0, notices]);
  await typeLater('c');
  // Collected and dropped keys are stopped in the capture phase, so this listener hears only "c".
  expect(listener).toHaveBeenCalledOnce();
  window.removeEventListener('keydown', listener);
});

test('a key that follows a failed step at once is dropped with the earlier ones, even after a pause', async () => {
  typedAhead.hold();
  await userEvent.keyboard('a');
  window.addEventListener('keyup', () => typedAhead.release(false), { once: true });
  // Letting go of Shift ends the step. Dropping "a" then sets the time of the last key to now, so
  // "b" counts as typed without a pause although 450 ms have passed since "a".
  await typeLater('{Shift}b');
  expect(box.value).toBe('');
  await typeLater('c');
  expect(box.value).toBe('c');
});

test('a new line is not typed into the page of a line that is still open', async () => {
  // No step is held here: Insert itself is refused with one notice, and "1" follows it too quickly
  // to be meant for this page.
  await userEvent.keyboard(`${insert}1`);
  expect([box.value, screen.showDropped.mock.calls.length]).toEqual(['', 1]);
  await typeLater('2');
  expect(box.value).toBe('2');
});
