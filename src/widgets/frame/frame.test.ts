/*
 * Drives screens, split panel, pagers and header bar in a real browser and judges them by what the
 * DOM then shows: titles, classes, focus and widths. `open` puts a screen up, while `titles` and
 * `press` read and use the page much as a user would. The tests share one global state, one split
 * panel and one document, so a device type, session or viewport that a test leaves behind reaches
 * the next one. Results that come with a delay, such as those of scrolling or turning, are awaited
 * before they are compared.
 */
import { page } from 'vitest/browser';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { Events, screenRegistry, VeltoGlobal, type AppScreen } from '../../base/index.ts';
import { h, onRowSwipe, Widget } from '../../kit/index.ts';
import { replaceHeaderBar, SimplePager, VeltoParentSplitPanel, WallToWallPanel, type PagedTable } from './index.ts';

const state = VeltoGlobal.getInstance();

/**
 * The key is set before the screen is entered. The 3000 pixels of content give every screen
 * something to scroll.
 */
function open(title: string, parent: AppScreen | null = null, screenKey = ''): WallToWallPanel {
  const screen = new WallToWallPanel(title, parent);
  screen.screenKey = screenKey;
  screen.addToContent(h('div', { style: 'height: 3000px' }, title));
  screen.enter();
  return screen;
}
/**
 * Searches the whole document, so a list of one title also proves that no other screen is still
 * attached.
 */
const titles = () => [...document.querySelectorAll('.titleLabel')].map((label) => label.textContent);
/**
 * Without a matching button nothing is clicked and nothing is thrown; only the assertion that
 * follows would notice.
 */
const press = (name: string) =>
  [...document.querySelectorAll('button')].find((button) => button.textContent === name && !button.hidden)?.click();

beforeEach(() => {
  open('Start');
  // One of the tests signs out, so each test begins by signing in again.
  state.setSignedIn(true);
});
afterEach(() => {
  // The frame asks for the device type at each call, so a tablet left here would change the
  // element ids and stages of later tests.
  state.deviceType = 'Mobile';
});

test('one screen shows, and Back returns to the one before as it was left', () => {
  const list = open('Orders');
  expect(document.querySelector<HTMLElement>('.backButton')?.hidden).toBe(true);
  const contents = document.getElementById('MobileContents')!;
  contents.scrollTop = 700;
  const order = open('Order 7', list);
  const ending = vi.fn();
  order.onDispose(ending);
  expect(titles()).toEqual(['Order 7']);
  press('Back');
  expect(titles()).toEqual(['Orders']);
  // Identity matters here: the same element must come back, not a rebuilt one, or its scroll
  // position would be lost.
  expect(document.getElementById('MobileContents')).toBe(contents);
  expect(contents.scrollTop).toBe(700);
  expect(ending).toHaveBeenCalledOnce();
});

test('the second tap of a double tap presses nothing on the screen that the first one has opened', async () => {
  const list = open('Orders');
  const add = h('button', {}, 'Add');
  list.addToContent(add);
  const touch = () => getComputedStyle(add).pointerEvents;
  // Opening the list has locked it against touches as well. Only after that lock has ended can the
  // next one be told apart from it.
  await vi.waitFor(() => expect(touch()).toBe('auto'));
  open('Order 7', list).close();
  expect([titles(), touch()]).toEqual([['Orders'], 'none']);
  await vi.waitFor(() => expect(touch()).toBe('auto'));
});

test('a screen with a key outlives Back and is entered again, until the session ends', () => {
  open('Orders');
  const inbox = open('Inbox', null, 'M_Workflow');
  inbox.goBack();
  expect([titles(), inbox.disposed]).toEqual([['Orders'], false]);
  screenRegistry.get('M_Workflow')?.enter();
  expect(titles()).toEqual(['Inbox']);
  inbox.goBack();
  state.setSignedIn(false);
  expect(inbox.disposed).toBe(true);
  // Signing out has also cleared the history, so Back finds nothing behind the login.
  const login = open('Login');
  login.goBack();
  expect(titles()).toEqual(['Login']);
});

test('no way leads past what is not saved yet: Back returns to it', () => {
  const list = open('Orders');
  const order = Object.assign(open('Order 7', list), { isUnsaved: true });
  open('Order 5, from a notification');
  // Goes straight to the list, past the unsaved order. The order must survive this, and Back from
  // the list must lead to it.
  list.enter();
  const steps = [titles(), order.disposed];
  press('Back');
  steps.push(titles());
  order.close();
  expect([...steps, titles()]).toEqual([['Orders'], false, ['Order 7'], ['Orders']]);
});

test('the field that one types in stays on the screen of a phone that is turned', async () => {
  const [field, other] = [h('input'), h('input')];
  // The text takes half as many lines on the wide screen.
  const text = () => h('p', {}, 'Fragile goods are packed last. '.repeat(400));
  open('Notes').addToContent(h('div', {}, text(), field, text(), other));
  onTestFinished(() => page.viewport(414, 896));
  const isShown = () => {
    const { top, bottom } = field.getBoundingClientRect();
    return top > 0 && bottom < window.innerHeight;
  };
  field.focus();
  // The browser tells a moment later what is on the screen.
  const pause = () => new Promise((resolve) => setTimeout(resolve, 100));
  await pause();
  await page.viewport(896, 414);
  await vi.waitFor(() => expect(isShown()).toBe(true));
  // The field keeps the focus but is scrolled out of view, so the next turn must leave the page
  // where the user is reading.
  other.scrollIntoView();
  await pause();
  await page.viewport(414, 896);
  // Waiting for a condition would succeed at once here, since the field is already out of view.
  // The fixed pause gives an unwanted scroll time to happen.
  await pause();
  expect(isShown()).toBe(false);
});

test('the buttons of header and footer rest together but for those that are named', () => {
  const screen = open('Editor');
  const [abort, done] = ['Abort', 'Done'].map((name) => screen.createHeaderButton(name, '', () => {}));
  // The button sits inside a div, so this also checks that nested buttons are reached.
  const next = h('button', {}, 'Next');
  screen.setHeaderWidget(abort!, 2);
  screen.setHeader(done!);
  screen.setFooter(h('div', {}, next));
  const off = () => [abort, done, next].map((button) => button!.inert);
  screen.disableOtherButtons(abort!);
  expect(off()).toEqual([false, true, true]);
  screen.enableOtherButtons();
  expect(off()).toEqual([false, false, false]);
});

test('a part of the header that another has replaced may return; all parts end with the screen', () => {
  const screen = open('Feed');
  const [filter, done] = [new Widget(h('button', {}, 'Filter')), new Widget(h('button', {}, 'Done'))];
  for (const part of [filter, done, filter]) screen.setHeader(part);
  // The replaced part is only detached, not disposed; otherwise `filter` could not return.
  expect([filter.disposed, filter.element.isConnected, done.element.isConnected]).toEqual([false, true, false]);
  screen.close();
  expect([filter.disposed, done.disposed]).toEqual([true, true]);
});

test('the sub-header slides away with the reading and returns with the focus', async () => {
  const screen = open('Feed');
  const search = h('button', {}, 'Search');
  screen.addSubHeader(search);
  const bar = document.getElementById('MobileSubheader')!;
  const contents = document.getElementById('MobileContents')!;
  // 90 is not yet past the offset. 297 is only 3 pixels up from 300, within the tolerance, so 300
  // stays the point of comparison and 280 counts as 20 pixels up.
  for (const [top, away] of [
    [90, false],
    [300, true],
    [297, true],
    [280, false],
    [400, true],
  ] as const) {
    contents.scrollTop = top;
    // The scroll event comes after the assignment, so listening now is early enough. The header's
    // own listener was added earlier and has run by the time this one resolves.
    await new Promise((resolve) => contents.addEventListener('scroll', resolve, { once: true }));
    expect([top, bar.classList.contains('slideUp')]).toEqual([top, away]);
  }
  search.focus();
  expect(bar.classList.contains('slideUp')).toBe(false);
});

test('a tablet shows the menu beside the page, until it is collapsed', async () => {
  await page.viewport(1024, 768);
  state.deviceType = 'Tablet';
  class Menu extends WallToWallPanel {
    override readonly side = 'Menu';
  }
  state.setMenuCollapsed(false);
  const menu = new Menu('Menu');
  // Closes the start screen, which was opened while the device was still a phone.
  state.currentScreen?.close();
  menu.enter();
  const orders = open('Orders');
  expect(titles()).toEqual(['Menu', 'Orders']);
  const widths = () =>
    ['MenuComponentContents', 'PageComponentContents'].map((id) => document.getElementById(id)?.clientWidth);
  // The menu takes 28 percent of 1024, which is 286.72, rounded down to 286.
  expect([state.sideMenuWidth, ...widths()]).toEqual([286, 286, 737]);
  expect(orders.backButton.hidden).toBe(true);
  state.setMenuCollapsed(true);
  expect([state.sideMenuWidth, ...widths()]).toEqual([0, 0, 1024]);
  // While the menu is collapsed, either the menu or the page shows.
  orders.goBack();
  // Back has made the menu the current screen, and a collapsed menu that is current fills the
  // window in place of the page.
  expect([state.sideMenuWidth, ...widths()]).toEqual([0, 1024, 0]);
  orders.enter();
  expect([orders.backButton.hidden, ...widths()]).toEqual([false, 0, 1024]);
  // Back must not lead to the page that the menu covers.
  menu.enter();
  // Orders lies hidden under the menu and has no open transaction, so Back skips it and returns to
  // the menu.
  open('Items').goBack();
  expect(state.currentScreen).toBe(menu);
  VeltoParentSplitPanel.getInstance().repaint();
  expect(state.sideMenuWidth).toBe(286);
  // The split panel outlives the test and would keep showing this menu.
  menu.close();
  await page.viewport(390, 844);
});

test("a finger that pulls the border of a tablet's menu hides the menu, and swipes no row in it", async () => {
  await page.viewport(1024, 768);
  state.deviceType = 'Tablet';
  class Menu extends WallToWallPanel {
    override readonly side = 'Menu';
  }
  state.setMenuCollapsed(false);
  open('Orders');
  const menu = new Menu('Menu');
  const run = vi.fn();
  const row = menu.addToContent(h('div', { style: 'height: 60px' }, 'Item'));
  const action = { name: 'Delete', picture: '', colour: 'red', run };
  onRowSwipe(new Widget(row), () => ({ element: row, left: [], right: [action] }));
  // The menu is entered last and so is the current screen. Hiding it must make the page current,
  // or the collapsed menu would fill the window.
  menu.enter();
  const touch = { clientY: 90, isPrimary: true, pointerId: 1, pointerType: 'touch', bubbles: true };
  // 270 is 16 pixels from the border at 286, within the grip distance of 45, and also on a row
  // that can be swiped. The border must win.
  row.dispatchEvent(new PointerEvent('pointerdown', { ...touch, clientX: 270 }));
  for (const clientX of [250, 150, 20]) row.dispatchEvent(new PointerEvent('pointermove', { ...touch, clientX }));
  row.dispatchEvent(new PointerEvent('pointerup', touch));
  expect([document.getElementById('PageComponentContents')!.clientWidth, row.offsetWidth]).toEqual([1024, 0]);
  expect(run).not.toHaveBeenCalled();
  menu.close();
  await page.viewport(390, 844);
});

test('the native header bar hears of the screen that shows, not of hidden ones', () => {
  const heard: string[] = [];
  // Set after the start screen has opened, so its title is not heard. The list's new title is
  // heard only once Back shows it.
  replaceHeaderBar(({ title }) => heard.push(title));
  const list = open('Orders');
  const order = open('Order 7', list);
  list.setTitle('Orders (3)');
  order.setTitle('Order 7 of 9');
  order.goBack();
  replaceHeaderBar(null);
  expect(heard).toEqual(['Orders', 'Order 7', 'Order 7 of 9', 'Orders (3)']);
});

class Table implements PagedTable {
  readonly events = new Events<{ change: unknown }>();
  start = 0;
  constructor(
    readonly rowCount: number,
    public pageSize: number,
    readonly isRowCountExact = true,
  ) {}
  /**
   * The range is stored before the event fires, because the pager reads it from the table while
   * handling the event.
   */
  setVisibleRange(start: number, pageSize: number): void {
    Object.assign(this, { start, pageSize });
    this.events.emit('change', this);
  }
}

// Two steps through 45 rows start at 40, so the range ends at 45 instead of 60 and Next is off. An
// inexact count keeps Next on.
test.each([
  ['the second page', new Table(45, 20), 1, 'Displaying records 21-40 of 45', [true, true]],
  ['the last page', new Table(45, 20), 2, 'Displaying records 41-45 of 45', [true, false]],
  ['no rows', new Table(0, 20), 0, 'Displaying records 1-1 of 0', [false, false]],
  ['uncounted rows', new Table(12345, 50, false), 0, 'Displaying records 1-50 of over 12,345', [false, true]],
])('the pager tells %s', (_, table, steps, text, enabled) => {
  const pager = new SimplePager();
  pager.setDisplay(table);
  for (let step = 0; step < steps; step++) pager.nextPage();
  expect(pager.element.textContent).toBe(text);
  // The title's ending leaves out the button that sets the number of rows.
  const buttons = pager.element.querySelectorAll<HTMLButtonElement>('[title$=" Page"]');
  expect([...buttons].map((button) => !button.disabled)).toEqual(enabled);
});

test('on a tablet a finger pulls the menu away by its border, and back again', async () => {
  await page.viewport(1000, 700);
  state.deviceType = 'Tablet';
  class Menu extends WallToWallPanel {
    override readonly side = 'Menu';
  }
  new Menu('Menu').enter();
  const split = VeltoParentSplitPanel.getInstance();
  split.repaint();
  const pull = (from: number, right: number) => {
    for (const [type, x] of [
      ['pointerdown', from],
      ['pointermove', from + right],
      ['pointerup', from + right],
    ] as const)
      // prettier-ignore
      split.element.dispatchEvent(
        new PointerEvent(type, { clientX: x, clientY: 300, pointerId: 1, isPrimary: true, pointerType: 'touch' }),
      );
    return state.sideMenuWidth;
  };
  // The border is at 280. A pull of 80 is under the minimum of 100, and a start at 200 is 80
  // pixels away, too far to grip; 120 from 270 hides the menu. The border is then at 0, where 30
  // is near enough, and again only 120 suffices.
  expect([pull(270, -80), pull(200, -150), pull(270, -120), pull(30, 80), pull(30, 120)]).toEqual([
    280, 280, 0, 0, 280,
  ]);
});
