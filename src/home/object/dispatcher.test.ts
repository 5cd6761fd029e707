/*
 * Opens menu entries of various types through the 'object' screen and checks which screen receives
 * them, or which message the user gets instead. Doubles note their arguments in `opened`, and
 * messages collect in `alerts`. Network, hosted mode and device storage decide the outcome along
 * with the type, so the tests set these before opening. Documents take a separate path, through a
 * mocked native shell and the suite's answers.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { TestSuite } from '../../../server/for-tests.ts';
import { defineScreen, openScreen, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { componentCopies, dashboardCopyKey, MenuEntry, openingCopyKey } from '../../contract/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { contribute } from '../contribution.ts';
import { alerts, beginSession, defineDoubles, opened } from '../for-tests.ts';
import { pageAddress } from './page.ts';

const state = VeltoGlobal.getInstance();
let suite: TestSuite;

contribute();
defineDoubles('feed', 'editor', 'report', 'surveyTracking', 'component');

beforeEach(() => {
  suite = beginSession();
  // Gives the app a current screen, so that a refused entry has somewhere to leave the user.
  new WallToWallPanel('Menu').enter();
  localStorage.setItem('OFFLINE-OBJ-MAYA', 'sales_order, visit_wizard');
});

const open = (objType: string, objName = 'item') =>
  openScreen('object', MenuEntry.of({ objType, objName, title: 'Goods' }));

// The type counts regardless of case, so 't' opens the feed. 'item' is not in the offline list,
// hence the flag 'false', which is a string.
test.each([
  ['t', 'item', 'feed'],
  ['W', 'item', 'editor'],
  ['P', 'item', 'editor'],
  ['R', 'item', 'report'],
  ['S', 'survey_tracking', 'surveyTracking'],
  ['A', 'board', 'component'],
])('type %s of %s opens the screen %s', async (objType, objName, screen) => {
  await open(objType, objName);
  expect(opened).toEqual([[screen, expect.objectContaining({ objName, isOfflineEnabled: 'false' })]]);
  expect(state.currentScreen).toMatchObject({ title: screen });
});

test.each([
  ['an unknown type', 'X', false, 'This feature is not yet implemented in mobile edition.'],
  ['a screen that is no part of the app', 'N', false, 'This feature is not yet implemented in mobile edition.'],
  ['a page without a network', 'I', true, 'Poor Network'],
  [
    'a component without a network',
    'A',
    true,
    ' This transaction requires network connection. Please connect and try again !',
  ],
])('%s: the user is told, and stays where he is', async (_, objType, offline, message) => {
  state.offline = offline;
  await open(objType);
  // Arrays must match in length here, so exactly one message is allowed and no screen may have
  // opened.
  expect([alerts, opened, state.currentScreen]).toMatchObject([[message], [], { title: 'Menu' }]);
});

test.each([
  ['a dashboard', 'dashboard_sales', dashboardCopyKey],
  ['a component', 'sell_planning', openingCopyKey],
])('%s that was seen opens without a network', async (_, objName, keyOf) => {
  state.offline = true;
  await open('A', objName);
  localStorage.userName = 'MAYA';
  // The key of a dashboard copy leaves out the prefix: 'dashboard_sales' is stored under 'sales'.
  // The content can be a bare '{}', because only the presence of a copy is checked.
  componentCopies.put(keyOf(objName.replace('dashboard_', '')), '{}');
  expect(opened).toEqual([]);
  await open('A', objName);
  expect(opened).toEqual([['component', expect.objectContaining({ objName })]]);
});

test('a screen whose code is out of reach says so in plain words, and opens at the next try', async () => {
  const load = vi.fn(async () => () => new WallToWallPanel('Survey'));
  // Only the first load fails. The second open succeeds only if the failed load is not remembered.
  load.mockRejectedValueOnce(new TypeError('Failed to fetch dynamically imported module: https://h/survey.js'));
  defineScreen('surveyTracking', load);
  await open('S', 'survey_tracking');
  expect(alerts).toEqual([expect.stringMatching(/^This part of the app could not be loaded/)]);
  await open('S', 'survey_tracking');
  expect(state.currentScreen).toMatchObject({ title: 'Survey' });
});

test('an object that is listed for offline work keeps the type that it was opened with first', async () => {
  const openAndLook = async (objType: string, objName: string) => {
    await open(objType, objName);
    const [, entry] = opened.at(-1) as [string, MenuEntry];
    return [entry.isOfflineEnabled, localStorage.getItem(`${objName}_OFFLINE-OBJTYPE`)];
  };
  expect(await openAndLook('W', 'sales_order')).toEqual(['true', 'W']);
  // The first type, 'W', stays stored although the object is now opened as 'T'.
  expect(await openAndLook('T', 'sales_order')).toEqual(['true', 'W']);
  // 'visit' is only the beginning of the listed 'visit_wizard', so names must match as a whole.
  expect(await openAndLook('T', 'visit')).toEqual(['false', null]);
  state.setHostedMode(true);
  expect(await openAndLook('T', 'sales_order')).toEqual(['false', 'W']);
  state.setHostedMode(false);
});

test('a document shows to whom the server gives it, and to him again without an answer', async () => {
  // Plays the device's file storage, and lasts through the four opens below so that an earlier
  // copy can be found.
  const files = new Map<string, Blob>();
  vi.spyOn(nativeShell.files, 'read').mockImplementation(async (path) => files.get(path) ?? null);
  vi.spyOn(nativeShell.files, 'write').mockImplementation(
    async (path, content) => void files.set(path, content as Blob),
  );
  const showPdf = vi.spyOn(nativeShell, 'exec').mockResolvedValue('');
  const page = window as { cordova?: object };
  page.cordova = { exec() {} };
  state.deviceOS = 'Android';
  VeltoConstants.deviceUuid = 'D1';
  const open = async (userId: string, status: number) => {
    vi.spyOn(suite, 'answer').mockResolvedValue({ status, type: 'application/pdf', body: '%PDF' });
    // Status 0 stands for no answer at all, unlike 403, which is an answer that refuses.
    suite.network = status > 0;
    VeltoConstants.userId = userId;
    showPdf.mockClear();
    await openScreen('object', MenuEntry.of({ objType: 'I', objName: '/tarvex/payslip.pdf' }));
    return showPdf.mock.calls.length;
  };
  try {
    // The first open stores a copy and shows it. The refusal shows nothing although that copy
    // exists, and the missing answer falls back to it.
    expect([await open('MAYA', 200), await open('MAYA', 403), await open('MAYA', 0)]).toEqual([1, 0, 1]);
    // The user's id is part of the file path, so the copy made for MAYA is not found for OMAR.
    expect(await open('OMAR', 0)).toBe(0);
  } finally {
    // Runs even if an expectation fails, so that later tests do not find a native shell or
    // Android.
    delete page.cordova;
    state.deviceOS = 'Other';
  }
});

// Only the suite's own address gets the user's id, with its "&" encoded as %26 to keep it one
// parameter. A link that starts with neither "/" nor http(s) gives an empty address.
test.each([
  ['/tarvex/news.jsp?site=S1', `${location.origin}/tarvex/news.jsp?site=S1&USER_ID=A%26B`],
  ['https://other.example/x', 'https://other.example/x'],
  ['javascript:alert(1)', ''],
])('the page %s is asked for at %s', (link, address) => {
  VeltoConstants.userId = 'A&B';
  expect(pageAddress(link)).toBe(address);
});
