import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startSuite, type TestSuite } from '../../../server/for-tests.ts';
import { defineScreen, VeltoConstants, VeltoGlobal, type AppScreen } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { MenuEntry } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { userMenu } from '../../objects/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { VeltoRIA } from './index.ts';

type Entry = (...args: unknown[]) => Promise<void>;
const page = window as unknown as Record<string, Entry>;
const state = VeltoGlobal.getInstance();
const handOver = { USER: ' MAYA ', conApplNm: 'SFA', hostUrl: 'https://suite.example' };

const opened = vi.fn<(...args: unknown[]) => AppScreen>();
for (const name of ['object', 'feed', 'editor', 'report', 'dashboard', 'redirect'])
  defineScreen(
    name,
    async () =>
      (...args: unknown[]) =>
        opened(name, ...args),
  );

function start(mode: Node | string, attribute = '', json = ''): void {
  document.body.replaceChildren(
    h('div', { id: 'mode', mode: attribute }, mode),
    h('div', { id: 'datamodel_info' }, json),
  );
  VeltoRIA.setExportedMethodForNative();
}

let suite: TestSuite;
beforeEach(() => {
  suite = startSuite();
  opened.mockReset().mockReturnValue({ screenKey: '', enter() {}, close() {} });
  userMenu.entries = [];
  vi.spyOn(console, 'log').mockImplementation(() => {});
});
afterEach(() => suite.stop());

test.each([
  ['', '', false],
  ['natives', 'native', false],
  ['null', ' native', true],
  ['Native', '', true],
])('the mode "%s" with the attribute "%s"', (text, attribute, native) => {
  VeltoConstants.isNativeMode = false;
  start(text, attribute);
  expect(VeltoConstants.isNativeMode).toBe(native);
});

test('the shell hands the user over, whole or not at all', () => {
  localStorage.setItem('userName', 'OMAR');
  localStorage.setItem('siteCode', 'S1');
  start('native', '', JSON.stringify({ USER: 'MAYA', hostUrl: 'https://other' }));
  expect(state.isSignedIn()).toBe(false);
  start('native', '', JSON.stringify(handOver));
  expect(VeltoConstants).toMatchObject({ userId: 'MAYA', conApplNm: 'SFA', hostUrl: 'https://suite.example' });
  expect([localStorage.userName, localStorage.siteCode]).toEqual(['MAYA', '']);
  expect(state.isSignedIn()).toBe(true);
});

test('an object opens by the entry of the menus, else by one made for it', async () => {
  userMenu.entries = [MenuEntry.of({ id: 'SFA.1', objName: 'orders', objType: 'W', title: 'Orders' })];
  await page.openTransactionGWT!('ID9', 'ORDERS', 'w', 'Mine');
  expect(opened).toHaveBeenLastCalledWith('object', expect.objectContaining({ id: 'SFA.1', title: 'Mine' }), {});
  await page.openTransactionGWT!('ID9', 'orders', 'T', 'Mine');
  expect(opened).toHaveBeenLastCalledWith('feed', expect.objectContaining({ id: 'ID9', objType: 'T' }), {});
  await page.openMenuObject!('Orders');
  expect(opened).toHaveBeenLastCalledWith('object', expect.objectContaining({ id: 'SFA.1', title: 'Orders' }), {});
});

test.each([
  ['of the host', 'https://suite.example', '<p/>~~ID9~~orders~~W~~Orders', 1],
  ['of an address that only holds the host', 'https://suite.example.org', '<p/>~~ID9~~orders~~W~~Orders', 0],
  ['with a part too many', 'https://suite.example', '<p/>~~ID9~~orders~~W~~Orders~~', 0],
  ['about the keyboard', 'https://suite.example', 'onfocus', 0],
  ['for the download', 'https://suite.example', { FILE_URL: 'a' }, 0],
])('a message %s', async (_, origin, data, count) => {
  Object.assign(window, { _getHostURL: () => 'https://suite.example/' });
  state.wizardParameters = '';
  window.dispatchEvent(new MessageEvent('message', { origin, data }));
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(opened).toHaveBeenCalledTimes(count);
  expect(state.wizardParameters).toBe(count ? '<p/>' : '');
});

test('a compact editor that adds knows no record', async () => {
  await page.drawCompactEditor!('Red', 'orders', 'Orders', 'W', 'start', 'SO1', 'a');
  expect(opened).toHaveBeenLastCalledWith('editor', expect.anything(), { startData: 'start', keyValues: '' });
  await page.drawCompactEditor!('Red', 'orders', 'Orders', 'W', 'start', 'SO1', 'E');
  expect(opened).toHaveBeenLastCalledWith('editor', expect.objectContaining({ editMode: 'E' }), {
    startData: 'start',
    keyValues: 'SO1',
  });
  expect([state.compactStart, state.isHostedMode()]).toEqual([true, true]);
});

test('where the last screen closes the shell takes over', async () => {
  const exec = vi.spyOn(nativeShell, 'exec').mockResolvedValue('');
  const leaves = () => exec.mock.calls.filter(([service]) => service === 'ExitApp').length;
  const panel = () => new WallToWallPanel('Order', state.currentScreen);
  state.setHostedMode(false);
  opened.mockImplementation(panel);
  await page.drawObjectHomePage!('', 'orders', 'Orders', 'T', '');
  await page.drawCompactEditor!('', 'orders', 'Orders', 'W', '', '', 'A');
  state.currentScreen!.close();
  await Promise.resolve();
  expect([leaves(), state.isHostedMode(), state.compactStart]).toEqual([0, false, false]);
  state.currentScreen!.close();
  await Promise.resolve();
  expect(leaves()).toBe(1);
});

test('what does not open is told', async () => {
  await page.drawEditors!('', 'orders', 'Orders', 'c', '');
  await page.redirectDashboard!('first');
  expect(vi.mocked(window.alert).mock.calls).toEqual([
    ['This feature is not yet implemented in mobile edition.'],
    ['first is no page'],
  ]);
  expect(opened).not.toHaveBeenCalled();
});

test('a notification waits for the sign-in', async () => {
  state.setSignedIn(false);
  userMenu.entries = [MenuEntry.of({ objName: 'orders', objType: 'W' })];
  await page.redirectApplicationGWT!('{"OBJ_NAME":"orders","PK_VALUES":"SO1","KIND":"1"}');
  expect(opened).not.toHaveBeenCalled();
  state.setSignedIn(true);
  const viewed = expect.objectContaining({ objType: 'W', editMode: 'V' });
  await vi.waitFor(() => expect(opened).toHaveBeenCalledWith('editor', viewed, { keyValues: 'SO1' }));
  expect(state.openedFromNotification).toBe(false);
});

test('the back button leaves to the shell, which also tells of the app', async () => {
  const exec = vi.spyOn(nativeShell, 'exec').mockResolvedValue('{"DETAILS":[{"app_id":" a.b "},{"app_hash":"H1"}]}');
  VeltoRIA.exportToShell();
  await vi.waitFor(() => expect(VeltoConstants).toMatchObject({ applicationId: 'a.b', applicationHashCode: 'H1' }));
  VeltoConstants.userId = '';
  await page.checkIfAuthenticated!();
  expect(exec).toHaveBeenLastCalledWith('ExitApp', 'openView', [true, 'MAYA', 'https://suite.example']);
});
