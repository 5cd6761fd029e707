/*
 * Clicks a choice that fails, and checks that the menu is already hidden when the choice runs and
 * that the user reads the error's message.
 */
import { expect, test, vi } from 'vitest';
import { h } from '../kit/index.ts';
import { offerOptions } from './offer-options.ts';

test('a menu closes before its choice runs, and tells why that failed', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const alert = vi.spyOn(window, 'alert').mockImplementation(() => {});
  const anchor = document.body.appendChild(h('button', {}, 'More'));
  const showing: boolean[] = [];
  const run = async () => {
    // `popup` is assigned further down, which is early enough because `run` is first called by the
    // click.
    showing.push(popup.isShowing);
    throw new Error('The printer is off.');
  };
  const popup = offerOptions(anchor, [
    { title: 'Print', run },
    { title: 'Send', run, isDisabled: true },
  ]);
  const buttons = [...popup.element.querySelectorAll('button')];
  expect(buttons.map(({ textContent, disabled }) => [textContent, disabled])).toEqual([
    ['Print', false],
    ['Send', true],
  ]);
  buttons[0]!.click();
  // The failure is told asynchronously, after the rejected promise, so the test has to wait for
  // it.
  await vi.waitFor(() => expect(alert).toHaveBeenCalledWith('The printer is off.'));
  expect([showing, popup.disposed]).toEqual([[false], true]);
});
