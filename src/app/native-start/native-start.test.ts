import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startSuite, type TestSuite } from '../../../server/for-tests.ts';
import { signIn } from '../../../test/session.ts';
import { defineScreen, VeltoConstants, VeltoGlobal, type AppScreen } from '../../base/index.ts';
import { DeviceFileUtil, nativeShell } from '../../bridges/index.ts';
import { MenuEntry, type NativeHeader } from '../../contract/index.ts';
import { h, VeltoAlertBox } from '../../kit/index.ts';
import { ensureDateFormats, useStoredDateFormats } from '../../net/index.ts';
import { contribute } from '../../home/contribution.ts';
import { userMenu } from '../../objects/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { VeltoRIA } from './index.ts';

type Entry = (...args: unknown[]) => Promise<void>;
const page = window as unknown as Record<string, Entry>;
const state = VeltoGlobal.getInstance();
/**
 * The blanks around the user belong to the test: `readHandOver` trims each value, so the user must
 * come out as "MAYA".
 */
const handOver = { USER: ' MAYA ', conApplNm: 'SFA', hostUrl: 'https://suite.example' };

const opened = vi.fn<(...args: unknown[]) => AppScreen>();
contribute();
VeltoRIA.exportToShell();
// Each screen's loader yields a function that passes the screen's name and its arguments to
// `opened`. One mock thus shows which screen opened, with what and in which order.
for (const name of ['object', 'feed', 'editor', 'report', 'dashboard', 'redirect', 'componentDashboard'] as const)
  defineScreen(
    name,
    async () =>
      (...args: unknown[]) =>
        opened(name, ...args),
  );

/**
 * Builds the page of a start: the mode as text or as an attribute, the user's JSON, and the
 * loading text. With an empty `json` nobody is handed over.
 */
function start(mode: Node | string, attribute = '', json = ''): void {
  document.body.replaceChildren(
    h('div', { id: 'mode', mode: attribute }, mode),
    h('div', { id: 'datamodel_info' }, json),
    h('div', { id: 'loading' }, 'Loading Mobile Velto...'),
  );
  // The elements must be in the page by now, as the mode and the JSON are read during this call.
  VeltoRIA.setExportedMethodForNative();
}

let suite: TestSuite;
beforeEach(() => {
  suite = startSuite();
  // `mockReset` also drops the implementations that some tests give to `opened`. The plain object
  // is just enough of a screen for the code that opens it.
  opened.mockReset().mockReturnValue({ screenKey: '', enter() {}, close() {} });
  userMenu.entries = [];
  vi.spyOn(console, 'log').mockImplementation(() => {});
});
afterEach(() => suite.stop());

// The text wins over the attribute, so "natives" is no native mode although the attribute says
// "native". The text "null" counts as empty, which lets the attribute decide, and neither blanks
// nor capitals matter.
test.each([
  ['', '', false],
  ['natives', 'native', false],
  ['null', ' native', true],
  ['Native', '', true],
])('the mode "%s" with the attribute "%s"', (text, attribute, native) => {
  // A start can set this to true but does not set it back, so a result of an earlier row would
  // otherwise remain.
  VeltoConstants.isNativeMode = false;
  start(text, attribute);
  expect(VeltoConstants.isNativeMode).toBe(native);
});

test('the shell hands the user over, whole or not at all', async () => {
  localStorage.setItem('userName', 'OMAR');
  localStorage.setItem('siteCode', 'S1');
  // Without `conApplNm`, `readHandOver` throws before `takeOver` is called. `setVeltoConstant`
  // logs that, so the start goes on with nobody signed in.
  start('native', '', JSON.stringify({ USER: 'MAYA', hostUrl: 'https://other' }));
  expect(state.isSignedIn()).toBe(false);
  start('native', '', JSON.stringify(handOver));
  expect(VeltoConstants).toMatchObject({ userId: 'MAYA', conApplNm: 'SFA', hostUrl: 'https://suite.example' });
  // The site stored for the user before must not pass to the new one, so it is emptied along with
  // the change of name.
  expect([localStorage.userName, localStorage.siteCode]).toEqual(['MAYA', '']);
  expect(state.isSignedIn()).toBe(true);
  // The shell opens the first screen when it wants to.
  await new Promise((resolve) => setTimeout(resolve));
  expect(document.getElementById('loading')!.textContent).toBe('Loading Mobile Velto...');
});

test("dates have the server's form before an editor opens, and are never guessed", async () => {
  const address = { ...handOver, hostUrl: location.origin };
  const begin = () => start('native', '', JSON.stringify(address));
  const body = '<SERVER_INFO><APPL_DATE_FORMAT>MM/dd/yyyy</APPL_DATE_FORMAT></SERVER_INFO>';
  vi.spyOn(suite, 'answer').mockResolvedValue({ status: 200, type: 'text/xml', body });
  begin();
  await ensureDateFormats();
  // The hand-over has no `AUTO_SYNC`, which `readHandOver` turns into the empty text. The app
  // still ends up with "Y".
  expect([VeltoConstants.applDateFormat, VeltoConstants.autoSync]).toEqual(['MM/dd/yyyy', 'Y']);

  suite.network = false;
  // A wrong form on purpose: without a network, "MM/dd/yyyy" can come back only from what the
  // first start stored.
  VeltoConstants.applDateFormat = 'dd/MM/yyyy';
  begin();
  await ensureDateFormats();
  expect(VeltoConstants.applDateFormat).toBe('MM/dd/yyyy');
  // The stored forms count only for the server they came from. With another server's address
  // beside them, the start must refuse them rather than show dates in a wrong order.
  localStorage.setItem('APPL_FORMATS_SERVER', 'https://other.example');
  begin();
  await expect(ensureDateFormats()).rejects.toThrow('not known yet');
  // The app's own sign-in without a network uses those of its server, too.
  await useStoredDateFormats('https://other.example');
  await ensureDateFormats();
  await useStoredDateFormats(location.origin);
  await expect(ensureDateFormats()).rejects.toThrow('not known yet');
});

test('an object opens by the entry of the menus, else by one made for it', async () => {
  userMenu.entries = [MenuEntry.of({ id: 'SFA.1', objName: 'orders', objType: 'W', title: 'Orders' })];
  // Name and type match the menu's entry in spite of the capitals, so its id "SFA.1" wins over
  // "ID9", while the title of the call replaces the entry's.
  await page.openTransactionGWT!('ID9', 'ORDERS', 'w', 'Mine');
  expect(opened).toHaveBeenLastCalledWith('object', expect.objectContaining({ id: 'SFA.1', title: 'Mine' }), {});
  // The type is part of the match: "T" does not fit the entry of type "W", so a new entry with the
  // id of the call is made, and a feed opens.
  await page.openTransactionGWT!('ID9', 'orders', 'T', 'Mine');
  expect(opened).toHaveBeenLastCalledWith('feed', expect.objectContaining({ id: 'ID9', objType: 'T' }), undefined);
  await page.openMenuObject!('Orders');
  // The title is "Orders" again, so the "Mine" of the first call has not stuck to the menu's
  // entry.
  const ordersEntry = expect.objectContaining({ id: 'SFA.1', title: 'Orders' });
  expect(opened).toHaveBeenLastCalledWith('object', ordersEntry, undefined);
});

// Origins are compared whole, so an address that merely begins like the host's is refused. The
// trailing "~~" makes a sixth, empty part, and a message must have exactly five. "onfocus" is
// handled before the origin is looked at, but opens nothing.
test.each([
  ['of the host', 'https://suite.example', '<p/>~~ID9~~orders~~W~~Orders', 1],
  ['of an address that only holds the host', 'https://suite.example.org', '<p/>~~ID9~~orders~~W~~Orders', 0],
  ['with a part too many', 'https://suite.example', '<p/>~~ID9~~orders~~W~~Orders~~', 0],
  ['about the keyboard', 'https://suite.example', 'onfocus', 0],
])('a message %s', async (_, origin, data, count) => {
  // The address ends in a slash, which an origin lacks. `onWindowMessage` reduces it to its origin
  // before it compares.
  Object.assign(window, { _getHostURL: () => 'https://suite.example/' });
  window.dispatchEvent(new MessageEvent('message', { origin, data }));
  const start = { wizardParameters: '<p/>' };
  const isOpen = () =>
    expect(opened).toHaveBeenCalledWith('object', expect.objectContaining({ title: 'Orders' }), start);
  // That nothing opens can't be waited for, so those rows give the loading code 20 ms in which it
  // could wrongly open a screen.
  if (count) await vi.waitFor(isOpen);
  else await new Promise((resolve) => setTimeout(resolve, 20));
  expect(opened).toHaveBeenCalledTimes(count);
});

test('a compact editor that adds knows no record', async () => {
  // The mode "a" adds a record, so the key "SO1" must be dropped, whereas the mode "E" below keeps
  // it. Presets that are no JSON, such as "other", become an empty object instead of a failure.
  await page.drawCompactEditor!('Red', 'orders', 'Orders', 'W', '{"customer":"C100"}', 'SO1', 'a');
  const presets = { customer: 'C100' };
  expect(opened).toHaveBeenLastCalledWith('editor', expect.anything(), { presets, keyValues: '' });
  await page.drawCompactEditor!('Red', 'orders', 'Orders', 'W', 'other', 'SO1', 'E');
  expect(opened).toHaveBeenLastCalledWith('editor', expect.objectContaining({ editMode: 'E' }), {
    presets: {},
    keyValues: 'SO1',
  });
  expect(state.isHostedMode()).toBe(true);
});

test.each([
  ['createEditors', 'Tablet'],
  ['drawEditors', 'Mobile'],
])('a calendar that %s opens on a tablet is one for a %s', async (name, deviceType) => {
  // Set for each row, because `drawEditors` changes the device type and the state outlasts the
  // test.
  state.setDeviceType('Tablet');
  await page[name]!('', 'visits', 'Visits', 'C', '');
  expect(opened).toHaveBeenCalledOnce();
  expect(state.deviceType).toBe(deviceType);
});

test('where the last screen closes the shell takes over', async () => {
  const exec = vi.spyOn(nativeShell, 'exec').mockResolvedValue('');
  const leaves = () => exec.mock.calls.filter(([service]) => service === 'ExitApp').length;
  const panel = () => new WallToWallPanel('Order', state.currentScreen);
  // A compact editor switches the hosted mode on. Starting from false shows that closing the
  // editor brings the former value back.
  state.setHostedMode(false);
  opened.mockImplementation(panel);
  await page.drawObjectHomePage!('', 'orders', 'Orders', 'T', '');
  await page.drawCompactEditor!('', 'orders', 'Orders', 'W', '', '', 'A');
  // The home page still stands behind the editor, so this close must not leave to the shell. The
  // next one closes the last screen and must.
  state.currentScreen!.close();
  await Promise.resolve();
  expect([leaves(), state.isHostedMode()]).toEqual([0, false]);
  state.currentScreen!.close();
  await Promise.resolve();
  expect(leaves()).toBe(1);
});

// Both calls resolve although nothing opens, as `guard` catches what its function throws. The user
// gets one alert for each call.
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
  // Nobody is signed in, so the target is kept. The "started" event below, which `exportToShell`
  // listens to, opens it: `PK_VALUES` becomes the key of an editor that only views.
  await page.redirectApplicationGWT!('{"OBJ_NAME":"sales_order","PK_VALUES":"SO1","KIND":"1"}');
  expect(opened).not.toHaveBeenCalled();
  suite.signIn('MAYA');
  VeltoConstants.hostUrl = location.origin;
  state.setSignedIn(true);
  state.events.emit('started', state);
  const viewed = expect.objectContaining({ title: 'Sales Orders', editMode: 'V' });
  await vi.waitFor(() => expect(opened).toHaveBeenCalledWith('editor', viewed, { keyValues: 'SO1' }));
  expect(state.openedFromNotification).toBe(false);
});

test('a notification brings the app back, also where the session turns out to be over', async () => {
  const exec = vi.spyOn(nativeShell, 'exec').mockResolvedValue('');
  // Without the element for the mode this is no native start, so the app itself asks for a target,
  // at once and at each "resume".
  for (const id of ['mode', 'datamodel_info']) document.getElementById(id)?.remove();
  VeltoRIA.setExportedMethodForNative();
  suite.signIn('MAYA');
  state.setSignedIn(true);
  // The shell names the target once and answers with the empty text afterwards. The second opening
  // below can therefore come only from what was kept when the session ended.
  exec.mockResolvedValueOnce('SOC.G1');
  document.dispatchEvent(new Event('resume'));
  const isOpen = () => expect(opened.mock.calls).toEqual([['redirect', 'SOC.G1']]);
  await vi.waitFor(isOpen);
  // `mockClear` forgets the calls but keeps the returned screen, so `isOpen` again expects exactly
  // one call.
  opened.mockClear();
  state.sessionOut = true;
  state.setSignedIn(false);
  state.sessionOut = false;
  state.setSignedIn(true);
  state.events.emit('started', state);
  await vi.waitFor(isOpen);
});

test('a notification waits for the answer to a question, and leads nobody else than its reader', async () => {
  signIn(suite, 'MAYA');
  const answered = VeltoAlertBox.getInstance().showConfirm('Drop this order?');
  // The same target twice: both wait while the question is open, and one screen opens for the two.
  const redirected = [page.redirectApplicationGWT!('SOC.G1'), page.redirectApplicationGWT!('SOC.G1')];
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(opened).not.toHaveBeenCalled();
  document.querySelector<HTMLDialogElement>('#customAlertBox')!.close();
  expect(await answered).toBe(false);
  await Promise.all(redirected);
  expect(opened.mock.calls).toEqual([['redirect', 'SOC.G1']]);
  state.sessionOut = true;
  state.setSignedIn(false);
  state.sessionOut = false;
  // Somebody else signs in after the session's end, so the target that MAYA opened must not open
  // for OMAR. The count stays at one.
  signIn(suite, 'OMAR');
  state.events.emit('started', state);
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(opened).toHaveBeenCalledOnce();
});

test('the back button leaves to the shell, which also tells of the app', async () => {
  const exec = vi.spyOn(nativeShell, 'exec').mockResolvedValue('{"DETAILS":[{"app_id":" a.b "},{"app_hash":"H1"}]}');
  // The call at the top of the module came before this mock, so the shell is asked again. The id "
  // a.b " is trimmed.
  VeltoRIA.exportToShell();
  await vi.waitFor(() => expect(VeltoConstants).toMatchObject({ applicationId: 'a.b', applicationHashCode: 'H1' }));
  VeltoConstants.userId = '';
  await page.checkIfAuthenticated!();
  expect(exec).toHaveBeenLastCalledWith('ExitApp', 'openView', [true, 'MAYA', location.origin]);
});

test('each text that the shell hands over opens once, whatever becomes of the others', async () => {
  const DASHBOARD = { JSONDATA: '{"PAGE":"2"}', ANG_JSONDATA: '{"NAME":"sales","TITLE":"Sales"}' };
  // `DASHBOARD` is held by reference, so the changes further down reach the object on the window.
  const NATIVE = { JSONDATA: 'no JSON', DASHBOARD };
  Object.assign(window, { NATIVE });
  await page.openNativeApplication!();
  await page.openNativeApplication!();
  expect(opened.mock.calls).toEqual([
    ['redirect', 'DAS.2'],
    ['componentDashboard', { name: 'sales', title: 'Sales' }],
  ]);
  // Two calls but one alert: the text that is no JSON is used up by its failure too, and does not
  // keep its neighbours from opening.
  expect(window.alert).toHaveBeenCalledOnce();

  opened.mockClear();
  // `START_DATA` is JSON within JSON, hence the doubled escapes. It becomes the presets of the
  // screen.
  NATIVE.JSONDATA = '{"OBJ_NAME":"orders","OBJ_TYPE":"T","TITLE":"Orders","START_DATA":"{\\"customer\\":\\"C1\\"}"}';
  DASHBOARD.JSONDATA = '{"PAGE":"3"}';
  await page.openNativeApplication!();
  const entry = expect.objectContaining({ objName: 'orders', objType: 'T' });
  // A second dashboard opens only when the shell asks for it.
  expect(opened.mock.calls).toEqual([['object', entry, { presets: { customer: 'C1' } }]]);
});

test("a dashboard that opens first stands below the shell's header bar too", async () => {
  suite.signIn('MAYA');
  const tell = vi.fn<(json: string) => void>();
  const NATIVE = { DASHBOARD: { ANG_JSONDATA: '{"NAME":"sales","TITLE":"Sales"}' } };
  Object.assign(window, { setNativeHeader: tell, NATIVE });
  // A real panel is needed here, as the header is sent to the shell by the panel's own code.
  opened.mockImplementation((_, about) => new WallToWallPanel((about as { title: string }).title));
  await page.openNativeApplication!();
  expect(JSON.parse(tell.mock.lastCall![0])).toMatchObject({ center: [{ TITLE: 'Sales' }] });
  // The next test expects its first screen to have nothing behind it.
  state.currentScreen?.close();
});

test("the shell's header bar stands in for the page's own, and falls back to it", async () => {
  suite.signIn('MAYA');
  const headers: string[] = [];
  const tell = vi.fn((json: string) => void headers.push(json));
  Object.assign(window, { setNativeHeader: tell });
  const bar = () => JSON.parse(headers.at(-1)!) as NativeHeader;
  const add = vi.fn();
  opened.mockImplementation((_, entry) => {
    const screen = new WallToWallPanel((entry as MenuEntry).title, state.currentScreen);
    screen.setHeader(screen.createHeaderButton('Add', '', add));
    return screen;
  });
  await page.openMenuObject!('sales_order');
  // The first screen has no button for leaving, so `describe` sends the shell's own Back. The
  // second has one, and its entry calls a function of the page instead.
  expect(bar()).toMatchObject({ left: [{ IS_NATIVE_BACK: 'true' }], center: [{ TITLE: 'Sales Orders' }] });
  await page.openMenuObject!('customer');
  const { left, center, right } = bar();
  expect([left[0].TITLE, left[0].IS_NATIVE_BACK, center[0].TITLE, right[0].TITLE]).toEqual([
    'Back',
    'false',
    'Customers',
    'Add',
  ]);
  // The shell knows the buttons by the names of window functions, so the test presses them by the
  // names it was sent.
  void page[right[0].JS_FUNCTION]!();
  expect(add).toHaveBeenCalledOnce();
  void page[left[0].JS_FUNCTION]!();
  expect(bar().center[0].TITLE).toBe('Sales Orders');

  // On a row of a transaction the way out is a Cancel that stands in a part of its own.
  (state.currentScreen as WallToWallPanel).setHeaderWidget(h('div', {}, h('button', {}, 'Cancel')), 2);
  // This button lacks the class `backButton`, so `findWayOut` falls back to the first button that
  // isn't hidden, and its text becomes the title.
  expect(bar().left).toMatchObject([{ TITLE: 'Cancel', IS_NATIVE_BACK: 'false' }]);

  const header = () => document.querySelector<HTMLElement>('.outerHeader')!.hidden;
  expect(header()).toBe(true);
  // When the shell's function throws, `useHeaderBar` gives the bar up and enters the current
  // screen again, which brings the page's own header back.
  tell.mockImplementation(() => {
    throw new Error('gone');
  });
  (state.currentScreen as WallToWallPanel).setTitle('Orders');
  expect(header()).toBe(false);
  Object.assign(window, { setNativeHeader: undefined });
});

// The last column is the path below the folder for downloads, or null for a refusal. Each part of
// folder and name is checked: "../databases" fails by its "..", and "../../databases/a.pdf" by the
// slashes in a name.
test.each([
  ['of the host', '/tarvex/images/menuImages/mob/a.png', 'a.PDF', '', 'a.PDF'],
  ['into a folder', '/tarvex/images/menuImages/mob/a.png', 'a.xls', 'lists/may', 'lists/may/a.xls'],
  ['of another host', 'https://other.example/a.pdf', 'a.pdf', '', null],
  ['under a path', '/tarvex/images/menuImages/mob/a.png', '../../databases/a.pdf', '', null],
  ['out of its folder', '/tarvex/images/menuImages/mob/a.png', 'a.pdf', '../databases', null],
])('a download %s', async (_, FILE_URL, FILE_NAME, DOWNLOAD_DIR, expected) => {
  suite.signIn('MAYA');
  VeltoConstants.hostUrl = location.origin;
  const write = vi.spyOn(nativeShell.files, 'write').mockResolvedValue();
  const open = vi.spyOn(DeviceFileUtil, 'openFile').mockResolvedValue();
  const data = { FILE_URL, FILE_NAME, DOWNLOAD_DIR };
  const ask = (origin: string) => window.dispatchEvent(new MessageEvent('message', { origin, data }));
  // This request must go unanswered. Otherwise there would be a second write, or a second alert,
  // beside those of the next one.
  ask('https://stranger.example');
  ask(location.origin);
  // Each row ends in one of two ways, an opened file or an alert, so their sum tells when it is
  // done.
  await vi.waitFor(() => expect(open.mock.calls.length + vi.mocked(window.alert).mock.calls.length).toBe(1));
  expect(write.mock.calls.map(([path]) => path)).toEqual(expected ? [`base/cache/downloads/files/${expected}`] : []);
});

test('a phone puts a spreadsheet into its downloads, where other apps can change it', async () => {
  suite.signIn('MAYA');
  VeltoConstants.hostUrl = location.origin;
  Object.assign(state, { callerInterface: 'MOBILE', deviceOS: 'Android' });
  vi.spyOn(nativeShell.files, 'write').mockResolvedValue();
  const move = vi.spyOn(DeviceFileUtil, 'moveFile').mockResolvedValue('');
  const data = { FILE_URL: '/tarvex/images/menuImages/mob/a.png', FILE_NAME: 'a.xls' };
  vi.stubGlobal('cordova', { exec: () => {} });
  window.dispatchEvent(new MessageEvent('message', { origin: location.origin, data }));
  await vi.waitFor(() => expect(move).toHaveBeenCalledOnce());
  // Taken away ahead of the last check, so that a failure there doesn't leave the stub to later
  // tests.
  vi.unstubAllGlobals();
  expect(move.mock.lastCall!.slice(1)).toEqual(['file:///storage/emulated/0/Download/', 'a.xls']);
});

test('clearing the storage for the shell leaves what waits to be sent', async () => {
  localStorage.clear();
  // What must survive: the host's address and the entries for offline data. The user's menu, added
  // below, is the part that has to go.
  const values = {
    HOST_URL: 'x',
    offlineDataIDList: 'a',
    visitMAYA1_ATTACH_CACHING_IDS: '7',
    'visit_OFFLINE-OBJTYPE': 'W',
  };
  Object.assign(localStorage, values, { 'SFA/menu_MAYA_': '<Root/>' });
  state.setSignedIn(false);
  await page.resetStorage!();
  // Compares the whole storage, so a leftover menu fails as much as a lost entry. It would also
  // show a failure of `resetStorage`, which `guard` merely logs here.
  expect({ ...localStorage }).toEqual(values);
});

test('the app goes on where the shell wants it, when it comes back', async () => {
  suite.signIn('MAYA');
  VeltoConstants.hostUrl = location.origin;
  state.setSignedIn(true);
  // The two codes become presets, with "D1 " trimmed, and `FORM_NO` becomes the `startForm` of the
  // wizard's XML.
  const ROOT = { strg_code: 'D1 ', locality_code: 'L2', FORM_NO: '2', OBJ_NAME: 'visit' };
  // The target must be set before the app resumes, as `resumeAppGWT` is what opens it.
  void page.setRedirectionDataFromNative!(JSON.stringify({ ROOT }));
  await page.resumeAppGWT!();
  const start = {
    presets: { strg_code: 'D1', locality_code: 'L2' },
    wizardParameters: expect.stringMatching(/<startForm>.*2.*<.startForm>/),
  };
  expect(opened).toHaveBeenCalledWith('object', expect.objectContaining({ objName: 'visit' }), start);
});
