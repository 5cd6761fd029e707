/*
 * Tests the activity list, its graph, the picture address and the text readers. The readers and
 * the address are called directly, while the components are drawn in a real browser page and
 * operated through their accessible names. Small builders make users and sessions, so each test
 * states only what matters to it.
 */
import { show } from '../../core/for-tests.ts';
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { exportToWindow } from '../../../base/index.ts';
import type { UserActivity } from '../../../contract/index.ts';
import { ConfigMap } from '../../core/plugin-config.ts';
import { AccountActivityComponent } from './account-activity.ts';
import { AccountActivityGraphComponent } from './activity-graph.ts';
import { CustomImageAddress } from './image-address.ts';
import { checkData, checkTime } from './readers.ts';

// The list component reads the host address in a field initialiser, so the function has to exist
// before the component is created.
beforeEach(() => exportToWindow({ getQVHostURL: () => '' }));

/**
 * `rest` is spread last and can override each default. The battery status makes the sign-in part
 * of the row appear; no sign-out status is given.
 */
const user = (USER_NAME: string, rest: Partial<UserActivity> = {}): UserActivity => ({
  ...{ USER_ID: USER_NAME.toUpperCase(), USER_NAME, LOGIN_BATTERY_STATUS: '80', ...rest },
});
/**
 * There is no `LOGOUT_TIME`, so the row of such a session ends in "now".
 */
const session = (...names: string[]) => ({
  LOGIN_TIME: '04/01/2027 08:05:00',
  ACTIVITIES: names.map((DESCR) => ({ OBJ_NAME: 'item', DESCR, ACCESS_TIME: '04/01/2027 08:10:30' })),
});
const open = (users: UserActivity[]) =>
  show(AccountActivityComponent, {
    pluginMetadata: new ConfigMap([['compData', { data: { data: { data: { ACTIVITY_DATA: users } } } }]]),
  });

// Seconds are dropped, while a following AM or PM is kept.
test.each([
  ['04/01/2027 08:05:30', '08:05'],
  ['9:15:00 PM', '9:15 PM'],
  ['', 'NA'],
])('the time of "%s" is "%s"', (time, clock) => expect(checkTime(time)).toBe(clock));

test.each([
  [' Items ', 'Items'],
  [null, 'NA'],
  ['null', 'NA'],
  [' ', 'NA'],
])('the text of "%s" is "%s"', (text, shown) => expect(checkData(text)).toBe(shown));

test('a picture is addressed with encoded parameters, and replaced when it cannot be loaded', () => {
  // Signals need no injector, so the class can be created with plain `new`.
  const picture = new CustomImageAddress();
  const config = {
    hostUrl: 'https://h',
    fldValue: 'A&B',
    altFldValue: 'C',
    objName: 'o',
    object: 'p',
    docAttachType: 'q',
  };
  picture.config.set({ ...config, errorImage: 'none.svg' });
  expect(picture.imagePath()).toBe(
    'https://h/tarvex/CustomMenuImageServlet?fldValue=A%26B&ALT_FLD_VALUE=C&objName=o&object=p&docAttachType=q',
  );
  // Only now may the address change: the error image stays unused until a loading fails.
  picture.onError();
  expect(picture.imagePath()).toBe('none.svg');
});

test('the arrow of a user opens his sessions, and each session its objects', async () => {
  const element = await open([user('Ann', { SESSIONS: [session('Items', 'null', 'Orders')], TEAM: [user('Bob')] })]);
  const hear = vi.fn();
  element.addEventListener('click', hear);
  await page.getByRole('button', { name: 'Sessions of Ann' }).click();
  // The arrow stops its click, so the listener on an element further out must not hear it.
  expect(hear).not.toHaveBeenCalled();
  // The "null" entry is left out, hence two list items from three names.
  await page.getByRole('button', { name: '08:05 – now' }).click();
  expect([...element.querySelectorAll('li')].map((one) => one.textContent.trim())).toEqual([
    expect.stringMatching(/^Items\s*08:10$/),
    expect.stringMatching(/^Orders\s*08:10$/),
  ]);
  // Bob is in Ann's team and stands at position 0 like her, yet each keeps an open state of his
  // own.
  await page.getByRole('button', { name: 'Sessions of Bob' }).click();
  await expect.element(page.getByRole('button', { name: 'Sessions of Bob' })).toHaveAttribute('aria-expanded', 'true');
  await page.getByRole('button', { name: 'Sessions of Ann' }).click();
  // Bob is still open here but has no sessions, so closing Ann removes the last items.
  expect(element.querySelectorAll('li')).toHaveLength(0);
});

test('without users, and without opened objects, there is no data', async () => {
  expect(await open([])).toHaveTextContent('No data found');
  // There is a user with a session, but his only entry has no usable text, so the total is 0.
  const response = { data: { ACTIVITY_DATA: [user('Ann', { SESSIONS: [session('null')] })] } };
  expect(await show(AccountActivityGraphComponent, { response })).toHaveTextContent('No data found');
});
