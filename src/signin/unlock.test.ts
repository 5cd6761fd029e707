/*
 * Checks what the login screen asks of someone who has signed in on this device before: nothing, a
 * finger, the PIN or the password. Most tests write the stored traces of earlier sign-ins with
 * `keep`, set how the phone and the network behave, then open the screen and act as the user.
 * Stored values, `account`, `VeltoConstants` and `VeltoGlobal` are shared with the code under
 * test, so such preparation has to come before the start it should affect.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { openScreen, VeltoConstants, VeltoGlobal } from '../base/index.ts';
import { NativeFailure, nativeShell } from '../bridges/index.ts';
import { passwordDigest } from '../contract/index.ts';
import { deviceValue, setOwner, userCopy, userWork } from '../storage/index.ts';
import { account } from './account/account.ts';
import { emptyConnection, passwordChoice, readConnections, textOfConnection } from './account/connections.ts';
import { logoutUser } from './account/logout.ts';
import { VeltoApplicationsPanel } from './login/connections.ts';
import { alertText, beginTest, button, opened, restart, startPanel } from './for-tests.ts';
import { openPinPopup } from './steps/new-pin.ts';

let { suite } = {} as ReturnType<typeof beginTest>;
beforeEach(() => void ({ suite } = beginTest()));
afterEach(() => suite.stop());

/**
 * Password and PIN are given in plain text; `keep` stores their digests. Leaving out `counter`
 * means '2', not none.
 */
interface StoredSecrets {
  password?: string;
  pin?: string;
  /** Sign-ins so far. */
  counter?: string;
}

/** Stores the data that earlier sign-ins leave on the device. */
async function keep(
  user: string,
  application: string,
  { password, pin, counter = '2' }: StoredSecrets = {},
): Promise<void> {
  // `worksOffline` refuses an `appConnOpt` of '0', so SFA is the application for signing in
  // without a network, and ESS the one that stays closed there.
  const connection = {
    ...emptyConnection(),
    selectedAppName: application,
    curUser: user,
    currhostUrl: location.origin,
    curAppDesc: `${application} work`,
    curDescrLable: `${application} [work]`,
    appConnOpt: application === 'SFA' ? '1' : '0',
    selectedSiteCode: 'S001',
  };
  await deviceValue(`h:${application}`).save(textOfConnection(connection));
  // The user name and `curConnection` exist once per device. A second `keep` replaces them but
  // leaves the first connection under its own `h:` key, so the last call decides which one opens
  // by itself.
  await deviceValue('userName').save(user);
  await deviceValue('curConnection').save(`/h:${application}./`);
  await deviceValue('counter').save(counter);
  await deviceValue(`iPin_${user}`).save(pin ? passwordDigest(pin) : '');
  // Either value counts as a choice already made. `offerQuickSignIn` asks only where it finds
  // null, so its question does not hold up these sign-ins.
  await passwordChoice(user).save(password ? '1' : '0');
  await nativeShell.writeSecret(`h:${application}_${user}`, password ? passwordDigest(password) : null);
}

const start = () => openScreen('login', 'Login:False');
/**
 * Null stands for a phone without a reader. Other answers need not be a match: 'usepin' is the
 * user's wish for another way in.
 */
function giveFinger(answer: string | null): void {
  vi.spyOn(nativeShell, 'hasFingerprint').mockResolvedValue(answer !== null);
  vi.spyOn(nativeShell, 'askFingerprint').mockResolvedValue(answer ?? '');
}
const pinRow = () => page.getByRole('group', { name: 'Enter PIN' });
const passwordBox = (user: string) => page.getByLabelText(`Enter the password for ${user}`);
const cutOff = () => {
  vi.spyOn(nativeShell, 'networkType').mockReturnValue('none');
  vi.spyOn(nativeShell, 'checkBandwidth').mockResolvedValue('POOR');
  suite.network = false;
};

const all: StoredSecrets = { password: 'welcome', pin: '1234' };
// With counter '1' the start asks nothing; with the default '2' the finger's answer decides.
// Letter case matters: 'SHOWPASSWORD' leads to the PIN, 'ShowPassword' to the password. In the
// last case even an accepted finger ends at the password box, since no password is stored to sign
// in with.
test.each<[what: string, kept: StoredSecrets, finger: string | null, shown: 'PIN' | 'password' | 'start panel']>([
  ['the second start asks nothing', { ...all, counter: '1' }, null, 'start panel'],
  ['a finger opens', all, 'true', 'start panel'],
  ['without a reader the PIN does', all, null, 'PIN'],
  ['the user prefers his PIN', all, 'usepin', 'PIN'],
  ['the finger is not known', all, 'SHOWPASSWORD', 'PIN'],
  ['the user prefers his password', all, 'ShowPassword', 'password'],
  ['the user cancels', all, 'CANCEL', 'password'],
  ['there is no PIN', { password: 'welcome' }, null, 'password'],
  ['no password is kept', { pin: '1234' }, 'true', 'password'],
])('opening the only connection: %s', async (_, kept, finger, shown) => {
  await keep('TESS', 'ESS', kept);
  giveFinger(finger);
  await start();
  if (shown === 'PIN') await expect.element(pinRow()).toBeVisible();
  else if (shown === 'password') await expect.element(passwordBox('TESS')).toHaveFocus();
  else expect(await startPanel()).toEqual(['startPanel', 'Employee Self Service']);
});

test.each([
  ['after an update of the app', () => void (VeltoGlobal.getInstance().appUpdated = true)],
  ['after signing out without a network', () => void (account.loggedOutOffline = true)],
])('%s the password is asked for', async (_, happen) => {
  await keep('TESS', 'ESS', all);
  giveFinger('true');
  happen();
  await start();
  await expect.element(passwordBox('TESS')).toBeVisible();
});

test('who signs out after the first sign-in stays out', async () => {
  await keep('TESS', 'ESS', { ...all, counter: '1' });
  await start();
  await startPanel();
  // The first sign-in has raised the counter, and with '2' the PIN is asked for anyway. Back at
  // '1', only the earlier sign-in of this run can be the reason for asking.
  await deviceValue('counter').save('1');
  opened.mockClear();
  await start();
  await expect.element(pinRow()).toBeVisible();
  expect(opened).not.toHaveBeenCalled();
});

test('the right PIN goes on where the connection was; a wrong one is told', async () => {
  await keep('MAYA', 'SFA', all);
  await start();
  await expect.element(pinRow()).toBeVisible();
  await userEvent.keyboard('4321');
  await expect.element(alertText()).toHaveTextContent('Incorrect PIN');
  // A refusal has to leave the row ready for a fresh entry: after the incomplete 12, all four
  // digits are typed again, not just the missing two.
  await userEvent.keyboard('12{Enter}');
  await expect.element(alertText()).toHaveTextContent('Please Enter 4-Digit PIN');
  await userEvent.keyboard('1234');
  expect(await startPanel()).toEqual(['startPanel', 'Sales Force Automation']);
  expect([...suite.sessions.values()].at(-1)).toMatchObject({ application: 'SFA', site: 'S001' });
  // Three entries but one sign-in: the counter goes from 2 to 3.
  expect(deviceValue('counter').text).toBe('3');
});

test('a kept password that was changed elsewhere is tried once', async () => {
  await keep('TESS', 'ESS', { password: 'before', pin: '1234' });
  await start();
  await expect.element(pinRow()).toBeVisible();
  await userEvent.keyboard('1234');
  await expect.element(alertText()).toHaveTextContent('Your password has changed. Please enter the new one.');
  // The refused password must leave the secure store, or the next start would try it again.
  expect(await nativeShell.readSecret('h:ESS_TESS')).toBeNull();
  await passwordBox('TESS').fill('welcome');
  await userEvent.keyboard('{Enter}');
  await startPanel();
  expect(await nativeShell.readSecret('h:ESS_TESS')).toBe(passwordDigest('welcome'));
});

test("where the phone's services fail, the user types his password and gets in", async () => {
  await keep('TESS', 'ESS', all);
  // The failures are set up after `keep`, which calls `writeSecret` itself and would break off.
  const fails = new NativeFailure('SecureStore', '', 'locked');
  for (const service of ['readSecret', 'writeSecret', 'deviceInfo', 'appName', 'appVersion', 'hasFingerprint'] as const)
    vi.spyOn(nativeShell, service).mockRejectedValue(fails);
  await start();
  await passwordBox('TESS').fill('welcome');
  await userEvent.keyboard('{Enter}');
  await startPanel();
  expect(window.alert).not.toHaveBeenCalled();
});

test('who signs in by codes and has forgotten his PIN gets a code, and chooses another PIN', async () => {
  await keep('TESS', 'ESS', all);
  // With this host set, a forgotten PIN leads to a code by phone. The next test does not set it,
  // and there the same button leads to the password box.
  VeltoConstants.codeLoginHost = location.origin;
  await start();
  await button('Forgot PIN ?').click();
  await button('Cancel').click();
  await expect.element(page.getByLabelText('Digit 1')).toHaveFocus();
  await button('Forgot PIN ?').click();
  await page.getByLabelText('Mobile number').fill('5550100103');
  await button('Proceed').click();
  // Keys go to whatever has the focus, so typing waits for the first box. The code is the first
  // five characters of the newest message.
  await expect.element(page.getByLabelText('Digit 1')).toHaveFocus();
  await userEvent.keyboard(suite.company.sent.at(-1)!.text.slice(0, 5));
  await startPanel();
  await expect.element(page.getByRole('heading', { name: 'Generate New PIN' })).toBeVisible();
});

test('who has forgotten his PIN sets another one once his password has let him in', async () => {
  await keep('TESS', 'ESS', all);
  await start();
  await button('Forgot PIN ?').click();
  await passwordBox('TESS').fill('welcome');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('heading', { name: 'Generate New PIN' })).toBeVisible();
  // Eight digits are the new PIN and its repetition, 5555 twice.
  await userEvent.keyboard('55555555{Enter}');
  await vi.waitFor(() => expect(deviceValue('iPin_TESS').text).toBe(passwordDigest('5555')));
  await button('OK').click();
});

test('a PIN is changed by who knows it, and to another one', async () => {
  await keep('TESS', 'ESS', all);
  Object.assign(VeltoConstants, { userId: 'TESS', currentPassword: passwordDigest('welcome') });
  [account.connection] = (await readConnections()) as [typeof account.connection];
  await openPinPopup('Change PIN');
  await userEvent.keyboard('9999');
  await expect.element(alertText()).toHaveTextContent('Incorrect PIN.');
  await userEvent.keyboard('12341234');
  await expect.element(alertText()).toHaveTextContent('PIN Already Used.');
  // The old PIN, proved by the first 1234 above, is not asked for again: 7777 is the new one and
  // 7778 a repetition that differs. Only the repetition is then typed anew.
  await userEvent.keyboard('77777778');
  await expect.element(alertText()).toHaveTextContent('PIN not matched.');
  expect(deviceValue('iPin_TESS').text).toBe(passwordDigest('1234'));
  // Setting a PIN also writes a secret. If that fails, the old PIN has to stay valid, and the
  // entry is kept, so Enter alone tries again.
  const locked = vi.spyOn(nativeShell, 'writeSecret').mockRejectedValue(new Error('locked'));
  await userEvent.keyboard('7777{Enter}');
  await expect.element(alertText()).toHaveTextContent('there is no new PIN');
  expect(deviceValue('iPin_TESS').text).toBe(passwordDigest('1234'));
  locked.mockRestore();
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(deviceValue('iPin_TESS').text).toBe(passwordDigest('7777')));
  await button('OK').click();
});

test('without a network the PIN opens what the last sign-in has left', async () => {
  await keep('MAYA', 'SFA', all);
  await start();
  await expect.element(pinRow()).toBeVisible();
  await userEvent.keyboard('1234');
  await startPanel();
  // The first round had a network and left the server's answer on the device through `keepAnswer`.
  // The second round needs it, as `signInOffline` refuses a user without a stored answer.
  restart();
  opened.mockClear();
  cutOff();
  await start();
  await expect.element(pinRow()).toBeVisible();
  await userEvent.keyboard('1234');
  expect(await startPanel()).toEqual(['startPanel', 'Sales Force Automation']);
  // `signInOnline` sets 'ONLINE' and `signInOffline` sets 'AUTO', so the mode tells which way was
  // taken.
  expect(VeltoGlobal.getInstance().connectionMode).toBe('AUTO');
});

test('who has signed in once is let in by his PIN where there is no network, and after a logout', async () => {
  await keep('MAYA', 'SFA', { ...all, counter: '1' });
  // Counter '1' would open without a question on a good network; poor bandwidth alone has to bring
  // back the PIN.
  vi.spyOn(nativeShell, 'checkBandwidth').mockResolvedValue('POOR');
  await start();
  await expect.element(pinRow()).toBeVisible();
  // Restores the state after one sign-in, so that the second round differs by the logout.
  await keep('MAYA', 'SFA', { ...all, counter: '1' });
  await logoutUser();
  restart();
  await start();
  await expect.element(pinRow()).toBeVisible();
  expect(opened).not.toHaveBeenCalled();
});

test('without a network an application that needs one stays closed', async () => {
  await keep('TESS', 'ESS', all);
  cutOff();
  await start();
  await expect.element(pinRow()).toBeVisible();
  await userEvent.keyboard('1234');
  await expect.element(alertText()).toHaveTextContent('Poor Network');
  // `signInAgain` refuses here before it asks the server, which says nothing about the password.
  // So the secret stays, unlike after a refusal by the server.
  expect(await nativeShell.readSecret('h:ESS_TESS')).toBe(passwordDigest('welcome'));
});

test('two users of one device stand in the list, each with his own key', async () => {
  await keep('MAYA', 'SFA');
  await keep('TESS', 'ESS', all);
  await start();
  // The connection that was used last opens by itself.
  await expect.element(pinRow()).toBeVisible();
  await button('Cancel').click();
  await page.getByText('SFA [work]').click();
  await passwordBox('MAYA').fill('wrong');
  await button('Login').click();
  await expect.element(alertText()).toHaveTextContent('Invalid user id and/or password.');
  await passwordBox('MAYA').fill('welcome');
  await button('Login').click();
  await startPanel();
  expect([VeltoConstants.userId, VeltoConstants.conApplNm]).toEqual(['MAYA', 'SFA']);
});

// The first case stores a build number other than the server's 1, the second a connection with
// another address. Counter '1' lets both sign in without a question.
test.each([
  ['a new build of the server', '/h:ESS./BUILD_NO', '0'],
  ['another server', 'TESS_h:ESS', textOfConnection({ ...emptyConnection(), currhostUrl: 'https://test.example' })],
])('%s ends the cached answers, leaves what was entered, and says nothing', async (_, key, before) => {
  await keep('TESS', 'ESS', { ...all, counter: '1' });
  await deviceValue(key).save(before);
  await setOwner('TESS', 'S001');
  await userCopy('ACTION_LINK_XML_orders').keep('<Root/>');
  const draft = userWork('SURVEY_DETAIL_emp_survey_TESS');
  await draft.save('{}');
  await start();
  await startPanel();
  expect(await userCopy('ACTION_LINK_XML_orders').find()).toBeNull();
  // A copy can be fetched again, but a draft exists only on this device.
  expect(await draft.find()).toBe('{}');
  expect(deviceValue('/h:ESS./BUILD_NO').text).toBe('1');
  expect(await readConnections()).toHaveLength(1);
});

test('a connection is handed over with all that is stored of it', async () => {
  await keep('MAYA', 'SFA', all);
  await start();
  await expect.element(pinRow()).toBeVisible();
  const panel = new VeltoApplicationsPanel('');
  const data = await panel.getStoredConnectionData(['iPin_MAYA', 'none'], '7');
  // Comparing the spread entries checks their order too. Keys without a value are handed over as
  // null, not left out. The build number is the '7' of the call, and `AuthenticateURL` is null
  // because `beginSession` stores it and nobody has signed in yet.
  expect([...data]).toEqual([
    ['userName', 'MAYA'],
    ['CURR_CONN_ID', '/h:SFA./'],
    ['/h:SFA./AuthenticateURL', null],
    ['curConnection', '/h:SFA./'],
    ['h:SFA', expect.stringContaining('curUser=MAYA')],
    ['iPin_MAYA', passwordDigest('1234')],
    ['none', null],
    ['GEO_POS_OPTION', null],
    ['APPL_DATE_FORMAT', null],
    ['APPL_DATETIME_FORMAT', null],
    ['/h:SFA./BUILD_NO', '7'],
    ['DESCDETAILS', null],
    ['counter', '2'],
  ]);
});

test('a device without connections offers to make one', async () => {
  // Without a call of `keep` the device holds no connection to list.
  await openScreen('connections', 'Velto Applications', []);
  await expect.element(page.getByText('No connections available! Please create new connection..')).toBeVisible();
  await button('Add New').click();
  await expect.element(page.getByRole('heading', { name: 'New Application' })).toBeVisible();
});
