/*
 * Drives navigation from outside: the tests open the start panel or a path, click tiles and rows,
 * and compare the titles and texts left in the page. Doubles stand in for most target screens, and
 * `opened` holds the arguments they were opened with. `state` is one instance shared by the tests,
 * so device type, home title and session flags have to be set before the screen that reads them is
 * opened.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { openScreen, VeltoGlobal } from '../../base/index.ts';
import { h } from '../../kit/index.ts';
import type { WallToWallPanel } from '../../widgets/index.ts';
import { contribute } from '../contribution.ts';
import { beginSession, defineDoubles, opened } from '../for-tests.ts';
import { menuDatajson, refreshCustomMenuImages } from '../index.ts';
import { MenuEntry } from '../../contract/index.ts';

const state = VeltoGlobal.getInstance();

contribute();
defineDoubles('feed', 'editor', 'favourites', 'inbox', 'dashboard', 'social');

beforeEach(() => {
  beginSession();
  state.currentPath = '';
});

const tiles = () => [...document.querySelectorAll<HTMLElement>('.option-tile')];
const title = () => document.querySelector('.titleLabel')?.textContent;

// The dashboard tile is missing only on a tablet whose menu is not collapsed, because the
// dashboard then stands beside the tiles.
test.each([
  ['phone', 'Mobile', false, ['Favourite', 'Workflow', 'Dashboard', 'Explorer', 'Social']],
  ['tablet, beside the dashboard', 'Tablet', false, ['Favourite', 'Workflow', 'Explorer', 'Social']],
  ['tablet held upright', 'Tablet', true, ['Favourite', 'Workflow', 'Dashboard', 'Explorer', 'Social']],
] as const)('the home of a %s', async (_, deviceType, isUpright, names) => {
  state.deviceType = deviceType;
  // Has to come before the panel is opened, since the panel picks its tiles while it is
  // constructed.
  state.setMenuCollapsed(isUpright);
  const home = (await openScreen('startPanel', 'Sales Force Automation')) as WallToWallPanel;
  const shown = [...home.element.querySelectorAll('.option-tile')];
  // The tile of the inbox also shows the number of its entries.
  expect(shown.map(({ textContent }) => textContent?.replace(/\d+$/, ''))).toEqual(names);
});

// The first four characters choose the part of the app, and the rest is the item in it. With no
// rest, as in 'SOC.', the screen gets its title but no group object. Without a known prefix, a
// colon marks a record: 'item:A:1' splits at the first one, into object 'item' and key 'A:1'.
test.each([
  ['FAV.', [['favourites', 'Favourite']], 'favourites'],
  ['WFL.WF7', [['inbox', 'Workflow', 'WF7']], 'inbox'],
  [
    'SOC.G1~DOC_IDS~1,2~FILE_NAMES~a.pdf,b.pdf',
    [['social', 'Social', { group: 'G1', documentIds: ['1', '2'], fileNames: ['a.pdf', 'b.pdf'] }]],
    'social',
  ],
  ['SOC.', [['social', 'Social']], 'social'],
  ['EXP.SFA.1.0.0.0.0', [], 'Sales'],
  ['MNU.SFA.1.0.0.0.0~SFA.1.2.0.0.0', [['feed', expect.objectContaining({ objName: 'customer' })]], 'feed'],
  ['item', [['feed', expect.objectContaining({ objName: 'item' })]], 'feed'],
  ['item:A:1', [['editor', expect.objectContaining({ objName: 'item' }), { mode: 'V', keyValues: 'A:1' }]], 'editor'],
  ['nothing known', [], 'Home'],
])('the path %s', async (path, screens, shown) => {
  // 'nothing known' matches no menu entry, so the start panel stays in view under this title.
  state.homeTitle = 'Home';
  await openScreen('redirect', path);
  expect([opened, title()]).toEqual([screens, shown]);
});

test('whom the server has signed out comes back to where he was, with the home behind it', async () => {
  await openScreen('startPanel', 'Home');
  tiles()[1]!.click();
  await vi.waitFor(() => expect(title()).toBe('inbox'));
  state.sessionOut = true;
  state.setSignedIn(false);
  state.setSignedIn(true);
  await openScreen('startPanel', 'Home');
  // The inbox was opened twice: by the click, and by the stored path after the new sign-in.
  expect([opened.length, title()]).toEqual([2, 'inbox']);
  document.querySelector<HTMLElement>('.backButton')!.click();
  expect(title()).toBe('Home');

  // After a logout the next sign-in leads home.
  state.sessionOut = false;
  state.setSignedIn(false);
  state.setSignedIn(true);
  await openScreen('startPanel', 'Home');
  expect(title()).toBe('Home');
});

test('pictures of home pages are loaded anew once they have changed', () => {
  const picture = (src: string) => h('img', { class: 'feedIcon homePageFeedIcon', src });
  const [changed, other] = [picture('/x?id=U1&v=2'), picture('/x?id=U2')];
  document.body.append(changed, other);
  refreshCustomMenuImages('U1');
  // The second call must replace the first Reload parameter; the pattern below fails if two of
  // them pile up.
  refreshCustomMenuImages('U1');
  expect(changed.src).toMatch(/\/x\?id=U1&v=2&Reload=\d{1,6}$/);
  expect(other.src).toMatch(/U2$/);
});

test('action scripts get a menu entry in their own form', () => {
  // "]]>" ends a CDATA section, so this title comes back whole only if the script escapes it.
  const entry = MenuEntry.of({ title: 'A ]]> B', objName: 'item', id: 'SFA.2.1.0.0.0', objType: 'T', lineNo: '3' });
  const [action] = JSON.parse(menuDatajson(entry)).XMLData.actions as [string];
  const values = [...new DOMParser().parseFromString(action, 'text/xml').documentElement.children];
  expect(values.map(({ tagName, textContent }) => `${tagName} ${textContent}`)).toEqual([
    'BUTTON_NAME A ]]> B',
    'OBJ_NAME item',
    'MENU SFA.2.1.0.0.0',
    'OBJ_TYPE T',
    'LINE_NO 3',
  ]);
});

test('under the tiles stands what the user has opened last, then the first entries of his menu', async () => {
  const recent = () =>
    [...document.querySelectorAll('.recent-heading, .menu-row-text')].map((part) => part.textContent);
  const home = await openScreen('startPanel', 'Home');
  await vi.waitFor(() => expect(recent().slice(0, 3)).toEqual(['Begin here', 'Sales Orders', 'Customers']));
  [...document.querySelectorAll<HTMLElement>('.menu-row')][1]!.click();
  await vi.waitFor(() => expect(title()).toBe('feed'));
  // Entering the panel again refreshes its list, which moves the row just clicked, Customers, to
  // the front.
  home.enter();
  await vi.waitFor(() => expect(recent().slice(0, 3)).toEqual(['Begin here', 'Customers', 'Sales Orders']));
  // The tablet is turned.
  VeltoGlobal.getInstance().events.emit('menuCollapsed', true);
  // The event makes the panel discard its content and build a new list, which fills
  // asynchronously.
  await vi.waitFor(() => expect(document.querySelector('.recent-heading')?.checkVisibility()).toBe(true));
});
