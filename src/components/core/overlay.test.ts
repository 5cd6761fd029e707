/*
 * Opens real overlays in a browser page and checks how they close, hide, return and end. Before
 * each test the page gets a fresh `.qv-root`, in which the first overlay leaves its origin mark.
 * Open overlays stay in a set that outlives a test, so `sessionChanged` closes the remaining ones
 * afterwards.
 */
import { application } from './for-tests.ts';
import { signal } from '@angular/core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { closeFront, isSomethingInFront, VeltoGlobal } from '../../base/index.ts';
import { closeOverlaysOf, openOverlay } from './open-overlay.ts';
import { OverlayContent } from './page-for-tests.ts';

const screen = document.createElement('main');
beforeEach(async () => {
  await application();
  screen.innerHTML = '<div class="qv-root"><button>Open</button></div>';
  document.body.replaceChildren(screen);
});
afterEach(() => VeltoGlobal.getInstance().events.emit('sessionChanged', false));

const open = (title: string, settings = {}) => openOverlay<string>(OverlayContent, { title, ...settings });
/**
 * `:modal` leaves out hidden overlays, whose dialogs are closed but still in the document.
 */
const shown = () => [...document.querySelectorAll('dialog:modal')].map(({ ariaLabel }) => ariaLabel);

test('one step back closes one overlay, and not one with work that the user wants to keep', async () => {
  // The first overlay remembers this button as its opener and gives the focus back to it at the
  // end.
  screen.querySelector('button')!.focus();
  let mayClose = false;
  const [first, second] = [open('First', { mayClose: async () => mayClose }), open('Second')];
  closeFront();
  expect(await second.closed).toBeUndefined();
  closeFront();
  // `leave` awaits `mayClose` and ignores further calls meanwhile. The timer fires after those
  // promises have settled.
  await new Promise((resolve) => setTimeout(resolve));
  expect(shown()).toEqual(['First']);
  mayClose = true;
  closeFront();
  await first.closed;
  expect([isSomethingInFront(), document.activeElement?.textContent]).toEqual([false, 'Open']);
});

test('its content closes it with a result, and follows a signal', async () => {
  const text = signal('one');
  const overlay = open('Place', { inputs: { text } });
  text.set('two');
  await expect.element(page.getByText('two')).toBeInTheDocument();
  await page.getByRole('button', { name: 'Done' }).click();
  expect(await overlay.closed).toBe('done');
});

test('overlays rest while another screen covers their page, and come back as they were', () => {
  open('First');
  open('Second');
  const scroller = document.querySelector('dialog .qv-root')!;
  scroller.scrollTop = 300;
  document.body.append(document.createElement('main'));
  // This disconnects the mark of "First". "Second" has its mark inside "First", so it hides along
  // with it.
  screen.remove();
  expect([isSomethingInFront(), shown()]).toEqual([false, []]);
  document.body.prepend(screen);
  expect([shown(), scroller.scrollTop]).toEqual([['First', 'Second'], 300]);
});

test('overlays end with the component that they were opened from, and with the session', async () => {
  const overlays = [open('First'), open('Second')];
  closeOverlaysOf(screen.firstElementChild!);
  await Promise.all(overlays.map(({ closed }) => closed));
  // Without a `.qv-root` the next overlay has no origin, so here only the session's event closes
  // it.
  screen.replaceChildren();
  const last = open('Third');
  VeltoGlobal.getInstance().events.emit('sessionChanged', false);
  await last.closed;
  expect(document.querySelector('dialog')).toBeNull();
});
