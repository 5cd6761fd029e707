/*
 * Runs the slide menu, its opener and the favourites in a real browser page against a test suite
 * in place of the server. Before each test, popups are hidden and a new session begins, because
 * the menu's registry and the global state outlive a single test. The tests press buttons or send
 * pointer events, then wait for what appears in the page or in `opened`, the record of screens
 * that were asked for.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { TestSuite } from '../../../server/for-tests.ts';
import { signIn } from '../../../test/session.ts';
import { openScreen, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { DialogPopup } from '../../kit/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { contribute } from '../contribution.ts';
import { beginSession, defineDoubles, opened } from '../for-tests.ts';
import { addToFavourite, VeltoMobFvrtGridGen } from '../menu/favourites.ts';
import { MenuEntry } from '../../contract/index.ts';
import { slidePopups } from './registry.ts';
import { openSlideMenu } from './slide-menu.ts';

let suite: TestSuite;
contribute();
defineDoubles('feed', 'editor', 'dashboard', 'inbox', 'social');
beforeEach(() => {
  // A menu left over from the previous test would keep its key in `slidePopups`, and
  // `openSlideMenu` would then return without opening one.
  DialogPopup.hideAll();
  suite = beginSession();
});

const texts = (selector: string) => [...document.querySelectorAll(selector)].map(({ textContent }) => textContent);
const titles = (place = '.menuSlidePopupPanel') => texts(`${place} .menu-row-text > :first-child`);
/**
 * Compares the whole text of a button, so a row with a title and a second line is pressed by both
 * without a gap, as in "CustomersSales". It throws if no button matches.
 */
const press = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('.menuSlidePopupPanel button')]
    .find(({ textContent }) => textContent === name)!
    .click();
const favourites = () => VeltoMobFvrtGridGen.getInstance().get();
const names = async () => (await favourites()).map(({ objName }) => objName);

test('a favourite is there at once, after a restart, without a network, and in its own application only', async () => {
  await openScreen('favourites', 'Favourite');
  await vi.waitFor(() => expect(titles('.contents')).toEqual(['Customers']));
  await addToFavourite(MenuEntry.of({ objName: 'item' }));
  expect(titles('.contents')).toEqual(['Customers', 'Items']);
  expect(texts('.menu-row-more')).toEqual(['Sales', 'Goods']);

  VeltoGlobal.getInstance().setSignedIn(true);
  // From here on the names can only come from what the device has kept.
  suite.network = false;
  expect(await names()).toEqual(['customer', 'item']);
  suite.network = true;
  // The same user in another application begins with an empty list, since favourites are kept
  // apart by application.
  signIn(suite, 'MAYA', 'ESS');
  expect(await names()).toEqual([]);
});

test('a finger from the left edge opens the menu, and what it has touched lets go', async () => {
  VeltoGlobal.getInstance().setSignedIn(true);
  const row = document.body.appendChild(document.createElement('p'));
  const heard: string[] = [];
  for (const type of ['pointerdown', 'pointercancel']) row.addEventListener(type, () => heard.push(type));
  const point = (type: string, clientX: number, clientY: number) =>
    row.dispatchEvent(new PointerEvent(type, { clientX, clientY, pointerType: 'touch', bubbles: true }));
  // The finger starts at 5, within the strip of 20 pixels. The first move covers 7 pixels, less
  // than the 15 that open the menu. The second covers 55 to the right and 40 down, so it is long
  // enough and more sideways than downward.
  point('pointerdown', 5, 300);
  point('pointermove', 12, 340);
  expect(heard).toEqual(['pointerdown']);
  point('pointermove', 60, 340);
  await vi.waitFor(() => expect(slidePopups.size).toBe(1));
  // The row hears a `pointercancel` that no finger caused: the opener sends it so that the row
  // stops following the swipe.
  expect(heard).toEqual(['pointerdown', 'pointercancel']);
  row.remove();
});

test('on a wide tablet the edge belongs to the menu that was pushed off the page', async () => {
  const state = VeltoGlobal.getInstance();
  const { deviceType } = state;
  await page.viewport(1024, 768);
  // Device type, collapsed state and viewport are shared by the whole page, so they are put back
  // even if the test fails.
  onTestFinished(() => {
    state.deviceType = deviceType;
    state.setMenuCollapsed(false);
    return page.viewport(414, 896);
  });
  state.setSignedIn(true);
  state.deviceType = 'Tablet';
  state.setMenuCollapsed(true);
  const cancelled = vi.fn();
  document.body.addEventListener('pointercancel', cancelled, { once: true });
  for (const [type, clientX] of [
    ['pointerdown', 5],
    ['pointermove', 60],
  ] as const)
    document.body.dispatchEvent(new PointerEvent(type, { clientX, pointerType: 'touch', bubbles: true }));
  // No waiting is needed: the opener would send `pointercancel` during the move itself, before it
  // loads the menu. The swipe of 55 pixels would be long enough, so only the collapsed menu holds
  // it back.
  expect(cancelled).not.toHaveBeenCalled();
});

test('what the server refuses is no favourite', async () => {
  // Loads the list first, so that the refused change meets a list that is already in memory.
  await favourites();
  suite.try('errors', { match: 'UPDATE' });
  await expect(addToFavourite(MenuEntry.of({ objName: 'item' }))).rejects.toThrow();
  expect(await names()).toEqual(['customer']);
});

// Codes are split at "~" and must match exactly. In the last case the blank after "E:NO" keeps
// Explorer in the footer, while "D:NO" still hides the dashboard.
test.each([
  ['', ['Explorer', 'Workflow', 'Social', 'Dashboard']],
  ['E:NO~D:NO', ['Workflow', 'Social']],
  ['E:NO ~D:NO', ['Explorer', 'Workflow', 'Social']],
])('with the features "%s" the menu ends in %s', (features, expected) => {
  // Must be set before the menu opens, because the footer is built once, in the constructor.
  VeltoConstants.featuresStr = features;
  openSlideMenu();
  expect(texts('.menu-footer button')).toEqual(expected);
});

test('the menu begins with the favourites, or with everything where there are none', async () => {
  openSlideMenu();
  // The second call finds the key of the first menu and returns, hence one panel and one key.
  openSlideMenu();
  expect([document.querySelectorAll('.menuSlidePopupPanel').length, [...slidePopups.keys()]]).toEqual([
    1,
    ['MAYA-SFA'],
  ]);
  await vi.waitFor(() => expect(titles()).toEqual(['Customers']));
  press('CustomersSales');
  await vi.waitFor(() => expect(opened).toMatchObject([['feed', { objName: 'customer' }]]));
  expect([document.querySelector('.menuSlidePopupPanel'), slidePopups.size]).toEqual([null, 0]);

  // Favourites are removed from the suite and from the device; a remaining copy would keep the
  // menu on its first tab.
  suite.company.favourites.clear();
  VeltoGlobal.getInstance().setSignedIn(true);
  localStorage.clear();
  openSlideMenu();
  await vi.waitFor(() => expect(titles()).toContain('Goods'));
  press('Favourites');
  await vi.waitFor(() =>
    expect(texts('.menu-message')).toEqual([expect.stringContaining('You have no favourites yet.')]),
  );
});

test('a new transaction that an entry of the menu begins is not covered by it', async () => {
  openSlideMenu();
  press('Show all');
  await vi.waitFor(() => expect(titles()).toContain('Sales'));
  press('Sales');
  const row = [...document.querySelectorAll('.menu-row')].find(({ textContent }) => textContent === 'Sales Orders')!;
  row.dispatchEvent(new KeyboardEvent('keydown', { key: 'ContextMenu', bubbles: true }));
  // A real context menu key causes both events, so the test sends the pair in that order.
  row.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
  [...document.querySelectorAll('button')].find(({ textContent }) => textContent === 'Add New')!.click();
  // The object's feed opens first and the editor, in mode "A", after it. The menu must be gone by
  // then, or it would lie over the editor.
  await vi.waitFor(() =>
    expect(opened).toMatchObject([
      ['feed', {}],
      ['editor', {}, { mode: 'A' }],
    ]),
  );
  expect(slidePopups.size).toBe(0);
});

// Each case gives the distance of one step, and four steps are made. The first ends 160 pixels to
// the left and 48 down, well past the closing distance of 60; the second is mainly vertical, and
// the third goes the wrong way.
test.each([
  ['to the left, a little down', [-40, 12], true],
  ['down', [-12, 40], false],
  ['to the right', [80, 0], false],
])('a finger that goes %s', async (_, [right = 0, down = 0], closes) => {
  new WallToWallPanel('Home').enter();
  openSlideMenu();
  const menu = document.querySelector<HTMLElement>('.menuSlidePopupPanelbase')!;
  // The browser's own method throws for a pointer that is not active, and events made by a script
  // have no active pointer.
  menu.setPointerCapture = () => {};
  const point = (type: string, step: number) =>
    menu.dispatchEvent(
      new PointerEvent(type, {
        clientX: 200 + right * step,
        clientY: 300 + down * step,
        isPrimary: true,
        bubbles: true,
      }),
    );
  point('pointerdown', 0);
  for (let step = 1; step <= 4; step++) point('pointermove', step);
  point('pointerup', 4);
  expect(menu.isConnected).toBe(!closes);
});
