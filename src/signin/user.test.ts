/*
 * Drives sign-in, passwords, logout, changes of application or site and the user's own panel
 * through the real screens in a browser, against a suite that stands in for the server. A fresh
 * suite starts before a test and stops after it, while the alert and confirm boxes are spied on so
 * that their texts can be checked. Tests that need a session call enter() first; the others open a
 * screen or build a widget directly. Results are read on both sides: what the app holds in
 * VeltoGlobal, VeltoConstants and storage, and what the suite holds in its sessions and users.
 * Requests are made to fail through suite.try, suite.network or a replaced fetch.
 */
import { afterEach, beforeEach, describe, expect, test, vi, type MockInstance } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { TestSuite } from '../../server/for-tests.ts';
import { openScreen, VeltoConstants, VeltoGlobal } from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import { passwordDigest } from '../contract/index.ts';
import { askSuite } from '../net/index.ts';
import { VeltoAlertBox } from '../kit/index.ts';
import {
  listForOtherSites,
  listWaiting,
  MVeltoOffline,
  performOfflineDelete,
  writeOfflineDataToFile,
} from '../offline/index.ts';
import { deviceValue } from '../storage/index.ts';
import { Resources } from '../styles/index.ts';
import { WallToWallPanel } from '../widgets/index.ts';
import { account, SignInRefused } from './account/account.ts';
import { findAnswer } from './account/stored-answers.ts';
import { logoutUser } from './account/logout.ts';
import { isPassVaild } from './account/password-rules.ts';
import { alertText, beginTest, button, opened, signIn, startPanel } from './for-tests.ts';
import { readOtpSMS } from './forms/code-box.ts';
import { addChangePasswordUI } from './steps/change-password.ts';
import { DeviceList } from './user/device-list.ts';
import { BluetoothToggle } from './user/preferences.ts';
import { changeProfilePicOfPosts, initVeltoUserInfo, UserImage } from './user/user-image.ts';

const state = VeltoGlobal.getInstance();
let suite: TestSuite;
let confirm: MockInstance<VeltoAlertBox['showConfirm']>;
let alert: MockInstance<VeltoAlertBox['showAlert']>;
beforeEach(() => {
  ({ suite, confirm } = beginTest());
  // Resolves at once, so code that awaits an alert goes on without anybody pressing a button.
  alert = vi.spyOn(VeltoAlertBox.getInstance(), 'showAlert').mockResolvedValue();
});
afterEach(() => suite.stop());

/**
 * Leaves MAYA signed in to SFA at the start panel. The calls to `opened` are cleared last, so a
 * later look at its last call cannot find a screen from the sign-in itself.
 */
async function enter(): Promise<void> {
  await signIn('MAYA');
  await button('Sales Force Automation').click();
  await button('Ok').click();
  await startPanel();
  opened.mockClear();
}
/**
 * Fields that are not named keep their text, so a second call may give only what has to change.
 * Enter goes to the field filled last and submits its form.
 */
const fillIn = async (texts: Record<string, string>) => {
  for (const [label, text] of Object.entries(texts)) await page.getByLabelText(label).fill(text);
  await userEvent.keyboard('{Enter}');
};
/**
 * Takes the first five characters of the newest message, so it must be called after the request
 * that sends the code. It throws if nothing has been sent.
 */
const lastCode = () => suite.company.sent.at(-1)!.text.slice(0, 5);

const weak = 'Password must contains atleast one Uppercase character, Lowercase character and a Digit !';

// A row without faults must be accepted. "Abcdefg1 " differs from its confirmation only by the
// space at its end, so passwords are compared untrimmed. "Abcdef1" has seven characters, one too
// few. "Abcdef gh" is long enough but has no digit, which is refused for en-US and accepted for
// de.
test.each<[password: string, { language?: string; oldPassword?: string; confirmation?: string }, ...faults: string[]]>([
  ['Abcdefg1', {}],
  ['Abcdefg1', { oldPassword: 'other' }, 'Old Password is incorrect!'],
  ['Abcdefg1', { confirmation: 'Abcdefg2' }, 'New Password and Confirm Password do not match'],
  ['Abcdefg1 ', { confirmation: 'Abcdefg1' }, 'New Password and Confirm Password do not match'],
  ['My-PassWord-1', {}, 'The word password cannot be used as password, select another password'],
  ['Abcdef1', {}, 'Minimum password length is 8 characters !'],
  ['Pass', { oldPassword: 'other' }, 'Old Password is incorrect!', 'Minimum password length is 8 characters !', weak],
  ['Abcdef gh', {}, weak],
  ['Abcdef gh', { language: 'de' }],
  ['aLEXANDRA1', {}, 'own name'],
  ['Old-pass-1', {}, 'New Password and Old Password are same, choose different password'],
])('the new password "%s" with %o', (password, { language = 'en-US', ...typed }, ...faults) => {
  // Pairs of a text that the password must not repeat and the message for it. The row "aLEXANDRA1"
  // hits the first pair although case and outer spaces differ.
  const ownTexts: [string, string][] = [
    [' Alexandra1 ', 'own name'],
    ['', 'no middle name'],
  ];
  const context = { currentDigest: passwordDigest('Old-pass-1'), minLength: 8, language, ownTexts };
  // `typed` is spread last, so a row's own old password or confirmation replaces the matching
  // default.
  const judge = () => isPassVaild({ oldPassword: 'Old-pass-1', password, confirmation: password, ...typed }, context);
  // The faults form one message, a line for each, so their order counts: "Pass" with a wrong old
  // password must give three lines, beginning with the old password.
  if (faults.length) expect(judge).toThrow(new SignInRefused(faults.join('\n')));
  else expect(judge()).toBe(true);
});

test('a changed password takes the place of the old one wherever the device kept that', async () => {
  await enter();
  // Puts the old digest into the native shell's secrets, so that the check further down can see it
  // replaced.
  await nativeShell.writeSecret('h:SFA_MAYA', passwordDigest('welcome'));
  const change = addChangePasswordUI();
  await fillIn({ 'Old Password': 'welcome', 'New Password': 'Lindqvist-1', 'Confirm Password': 'Lindqvist-1' });
  // The refusal empties the new password but not the old one, which is why the next call to fillIn
  // leaves the old one out.
  await expect.element(page.getByLabelText('New Password')).toHaveValue('');
  await expect.element(alertText()).toHaveTextContent(/^Employee Name and employee code cannot be used/);
  await fillIn({ 'New Password': 'Fresh-2024', 'Confirm Password': 'Fresh-2024' });
  await change;
  expect(alert).toHaveBeenLastCalledWith('Password Updated Successfully');

  const digest = passwordDigest('Fresh-2024');
  expect([VeltoConstants.currentPassword, await nativeShell.readSecret('h:SFA_MAYA')]).toEqual([digest, digest]);
  expect(await findAnswer('MAYA')).toContain('ACCEPTED');
  // With the old digest back in place the stored answer is no longer found, so it can be used only
  // with the new password.
  VeltoConstants.currentPassword = passwordDigest('welcome');
  expect(await findAnswer('MAYA')).toBeNull();
});

test('where a native shell has signed the user in, the server judges his old password', async () => {
  await enter();
  VeltoConstants.currentPassword = '';
  const change = addChangePasswordUI();
  await fillIn({ 'Old Password': 'wrong', 'New Password': 'Fresh-2024', 'Confirm Password': 'Fresh-2024' });
  await expect.element(alertText()).toHaveTextContent('Old Password is incorrect!');
  await fillIn({ 'Old Password': 'welcome', 'New Password': 'Fresh-2024', 'Confirm Password': 'Fresh-2024' });
  await change;
  expect(suite.company.users[0]).toMatchObject({ passwordDigest: passwordDigest('Fresh-2024') });
});

test('who has forgotten his password sets another one, whatever name he gives', async () => {
  await enter();
  await openScreen('login', 'Login:False:#New');
  await page.getByLabelText('User Id').fill('maya@example.com');
  // Only the first request is refused. The second click gets through and sends the code.
  suite.try('no', { match: 'FORGOTPASSWORD' });
  await button('Forgot Password ?').click();
  await expect.element(alertText()).toHaveTextContent('The server has not done this.');
  await button('Forgot Password ?').click();
  await fillIn({ 'Verification code': 'none' });
  await expect.element(alertText()).toHaveTextContent('You have entered wrong OTP');
  await fillIn({ 'Verification code': lastCode() });
  await fillIn({ 'New Password': 'Fresh-2024', 'Confirm Password': 'Fresh-2024' });
  await vi.waitFor(() => expect(alert).toHaveBeenLastCalledWith('Password Updated Successfully'));
  // The user gave an e-mail address, yet the changed record is that of MAYA.
  expect(suite.company.users[0]).toMatchObject({ code: 'MAYA', passwordDigest: passwordDigest('Fresh-2024') });
  VeltoConstants.currentPassword = passwordDigest('welcome');
  expect(await findAnswer('MAYA')).toBeNull();
});

describe('the one-time password', () => {
  test('a wrong code leads back to the number, the right one to the start panel', async () => {
    // No sign-in has run in this test, so the host has to be set by hand.
    VeltoConstants.loginHostUrl = location.origin;
    await openScreen('oneTimePassword');
    await fillIn({ 'Mobile number': '123' });
    await vi.waitFor(() => expect(confirm).toHaveBeenCalled());
    expect(confirm.mock.lastCall).toEqual([
      'This mobile number is not registered.\nWould you like to try again ?',
      'Message',
    ]);
    await fillIn({ 'Mobile number': '5550100103' });
    // The keyboard types into whatever has the focus, so the first box must have it before the
    // digits are sent.
    await expect.element(page.getByLabelText('Digit 1')).toHaveFocus();
    await userEvent.keyboard('00000');
    // The number is still there after the wrong code, so Proceed can be pressed without typing it
    // again.
    await expect.element(page.getByLabelText('Mobile number')).toHaveValue(5550100103);
    expect(alert).toHaveBeenLastCalledWith('You have entered wrong OTP');
    await button('Proceed').click();
    await expect.element(page.getByLabelText('Digit 1')).toHaveFocus();
    await userEvent.keyboard(lastCode());
    expect(await startPanel()).toEqual(['startPanel', 'Employee Self Service']);
    expect(VeltoConstants.userId).toBe('TESS');
  });

  // The rows show that the code is the first run of letters and digits that contains a digit:
  // "Your" and "code" are passed over, 40271 is taken before the 3, and "A7-19" ends at the
  // hyphen. Without such a run the result is empty.
  test.each([
    ['<#> Your code: 40271 for 3 minutes', '40271'],
    ['Code A7-19', 'A7'],
    ['No code at all', ''],
  ])('is read from the message "%s"', async (message, code) => {
    vi.spyOn(nativeShell, 'exec').mockResolvedValueOnce(message);
    expect(await readOtpSMS()).toBe(code);
  });
});

test("the user's picture wears the number of entries that the server has refused", () => {
  const corner = initVeltoUserInfo();
  // innerText leaves out hidden elements only while the element is rendered in the page. At zero
  // the badge still holds the text "0" and is merely hidden, so outside the document this check
  // would read "0".
  document.body.append(corner.element);
  const badge = () => corner.element.innerText;
  expect(badge()).toBe('');
  state.setRefusedCount(2);
  expect([badge(), corner.element.title]).toEqual(['2', expect.stringContaining('Offline Data: 2 refused')]);
  state.setRefusedCount(0);
  expect(badge()).toBe('');
  // Ends the subscription to the shared state, which lives on after this test.
  corner.dispose();
});

describe('logout', () => {
  const openSessions = () => suite.sessions.size;

  test('ends the session on the server, and the next one begins at the start panel', async () => {
    await enter();
    // An open path is set first, so the empty redirectPath afterwards shows that logout does not
    // keep it for the next sign-in.
    state.currentPath = 'EXP.SFA.1.1';
    await logoutUser();
    expect([state.isSignedIn(), state.redirectPath, openSessions()]).toEqual([false, '', 0]);
    await expect.element(page.getByLabelText('Enter the password for MAYA')).toBeVisible();
  });

  // The number is how many sessions the server still has after the device comes online. With MAYA
  // signed in again it stays at 1, because a late logout would end her new session.
  test.each([
    ['nobody', 0],
    ['nobody, after a failure', 0],
    ['MAYA', 1],
  ])('that the server has not taken is told later, unless somebody is in by then: %s', async (next, left) => {
    await enter();
    // Two ways for the server to miss the logout: the request fails with a status 500, or the
    // connection is rated as poor.
    if (next === 'nobody, after a failure') suite.try('status500', { match: 'LOGOUT' });
    else vi.spyOn(nativeShell, 'checkBandwidth').mockResolvedValue('POOR');
    await logoutUser();
    expect([state.isSignedIn(), openSessions()]).toEqual([false, 1]);
    if (next === 'MAYA') state.setSignedIn(true);
    window.dispatchEvent(new Event('online'));
    // A fixed wait is needed, because in the MAYA row nothing may change and polling for 1 would
    // succeed before a wrong request had time to arrive.
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(openSessions()).toBe(left);
  });
});

test('a logout that the server has not taken is told after a restart of the app', async () => {
  await enter();
  // Imitates the restart: nobody is signed in, and the note of the logout is written straight to
  // storage instead of by logoutUser. Opening the login screen must then end the session and clear
  // the note.
  state.setSignedIn(false);
  await deviceValue('untoldLogout').save(JSON.stringify({ userId: 'MAYA', hostUrl: location.origin }));
  await openScreen('login', 'Login:False');
  await vi.waitFor(() => expect([suite.sessions.size, deviceValue('untoldLogout').text]).toEqual([0, '']));
});

test('a sign-in in another tab ends the session, unless it is the same one', async () => {
  await enter();
  // A BroadcastChannel delivers to other channel objects of the same name, even in the same page,
  // so this one can play the other tab.
  const tab = new BroadcastChannel('velto-session');
  const session = { hostUrl: location.origin, userId: 'MAYA', userName: 'Maya', work: 'SFA S001' };
  await vi.waitFor(() => {
    tab.postMessage(session);
    // Another user, but on another host, so it must be ignored just like the identical session
    // before it.
    tab.postMessage({ ...session, hostUrl: 'https://other.example', userId: 'TESS' });
  });
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(state.isSignedIn()).toBe(true);
  tab.postMessage({ ...session, userId: 'TESS', userName: 'Tess Okafor' });
  await vi.waitFor(() => expect(alert).toHaveBeenCalledWith(expect.stringMatching(/^Tess Okafor has signed in/)));
  expect(state.isSignedIn()).toBe(false);
  tab.close();
});

test('the user goes over to another application, or stays where he is', async () => {
  await enter();
  const application = { name: 'ESS', description: 'Employee Self Service', group: 'HRM' };
  // Without a network the change rejects, and application and group must both keep their old
  // values.
  suite.network = false;
  await expect(openScreen('changeApplication', application)).rejects.toThrow();
  expect([VeltoConstants.conApplNm, VeltoConstants.applicationGroup]).toEqual(['SFA', 'CRM']);
  suite.network = true;
  await openScreen('changeApplication', application);
  expect(opened.mock.lastCall).toEqual(['explorer', 'Employee Self Service']);
  expect([...suite.sessions.values()].at(-1)).toMatchObject({ application: 'ESS', site: 'S001' });
});

test('after a lost answer, the next request finds the server at the site that the app shows', async () => {
  await enter();
  const session = () => [...suite.sessions.values()].at(-1)!;
  const real = globalThis.fetch;
  // Lets the request reach the server and then throws its answer away. The server has moved on
  // while the app still shows the old place.
  const lose = (what: string) =>
    vi.spyOn(globalThis, 'fetch').mockImplementation(async (input, init) => {
      const answer = await real(input, init);
      if (String(input).includes(what)) throw new TypeError('The connection is lost.');
      return answer;
    });
  const changes = [
    ['SET_SELECTED_SITE_CODE', 'changeSite', { code: 'S002', description: 'North', profileId: '' }],
    ['APPNAME=ESS', 'changeApplication', { name: 'ESS', description: '', group: 'HRM' }],
  ] as const;
  for (const [request, screen, choice] of changes) {
    const broken = lose(request);
    await expect(openScreen(screen, choice as never)).rejects.toThrow();
    broken.mockRestore();
    expect(session()).not.toMatchObject({ application: 'SFA', site: 'S001' });
    // Any request will do, and its own failure does not matter. What counts is that the server is
    // back at SFA and S001 afterwards.
    await askSuite({ servlet: 'WelcomeMsgServlet', parameters: { action: 'GETDISPLAYDETAILS' } }).catch(() => {});
    expect(session()).toMatchObject({ application: 'SFA', site: 'S001' });
  }
});

test('another application or site takes no open work away without a question', async () => {
  await enter();
  const order = new WallToWallPanel('Order');
  // An own property on this one panel hides the inherited one, so it counts as unsaved without any
  // input.
  Object.defineProperty(order, 'isUnsaved', { value: true });
  order.enter();
  // Clearing the calls lets the count below begin at zero: one question for the site and one for
  // the application make 2.
  confirm.mockClear().mockResolvedValue(false);
  await openScreen('changeSite', { code: 'S002', description: 'North', profileId: '' });
  await openScreen('changeApplication', { name: 'ESS', description: '', group: '' });
  expect([VeltoConstants.conApplNm, account.connection.selectedSiteCode, confirm.mock.calls.length]).toEqual([
    'SFA',
    'S001',
    2,
  ]);
  expect([state.currentScreen, order.disposed]).toEqual([order, false]);
  confirm.mockResolvedValue(true);
  // Now the user agrees but the server refuses, so the selected site must still be S001. The
  // refusal is used up by this attempt, and the next one succeeds.
  suite.try('no', { match: 'SET_SELECTED_SITE_CODE' });
  const north = { code: 'S002', description: 'North', profileId: '' };
  await expect(openScreen('changeSite', north)).rejects.toThrow('not done this');
  expect(account.connection.selectedSiteCode).toBe('S001');
  await openScreen('changeSite', north);
  expect(account.connection.selectedSiteCode).toBe('S002');
});

test('saved work that still waits is not sent for another site without a question', async () => {
  await enter();
  new WallToWallPanel('Orders').enter();
  const order = new MVeltoOffline('sales_order', 'MAYA1');
  order.setRows(1, [{ formNo: 1, domId: 1, dbId: '', values: { cust_code: 'C1001' } }]);
  await writeOfflineDataToFile(order);
  const north = { code: 'S002', description: 'North', profileId: '' };
  const site = () => [...suite.sessions.values()].at(-1)!.site;
  confirm.mockClear().mockResolvedValue(false);
  await openScreen('changeSite', north);
  expect(confirm).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('will be sent for North'), 'Warning');
  expect(site()).toBe('S001');
  // The same holds at a new sign-in.
  await logoutUser();
  // Leaves the password prompt for the known user, so that the whole sign-in with its choice of
  // application and site is gone through again.
  await button('Cancel').click();
  await button('Add New').click();
  await page.getByLabelText('User Id').fill('MAYA');
  // Labels match by part of their text unless `exact` is set, so "Password" could also find longer
  // labels.
  await page.getByLabelText('Password', { exact: true }).fill('welcome');
  await button('Login').click();
  await button('Employee Self Service').click();
  await page.getByLabelText('North Market, Hall 2').click();
  await button('Ok').click();
  await vi.waitFor(() =>
    expect(confirm).toHaveBeenLastCalledWith(expect.stringContaining('for North Market, Hall 2'), 'Warning'),
  );
  // confirm still answers false here, so the sign-in must not have reached the new site.
  expect(site()).not.toBe('S002');
  confirm.mockResolvedValue(true);
  await openScreen('changeSite', north);
  expect(site()).toBe('S002');
  // He has agreed once, and is not asked again.
  expect(await listForOtherSites('S002')).toEqual([]);
  // Removes the saved order, so that it does not wait on the device for later tests.
  for (const waiting of await listWaiting()) await performOfflineDelete(waiting);
});

test('a preference shows what the server has taken', async () => {
  await enter();
  const { element } = new BluetoothToggle('Bluetooth Device');
  for (const refusal of ['errors', 'no'] as const) {
    suite.try(refusal, { match: 'SET_USER_PREF' });
    element.click();
    // The switch turns at once, before the server has answered, and goes back when the request
    // fails. That is why "true" is read directly after the click and "false" has to be waited for.
    expect(element.ariaChecked).toBe('true');
    await vi.waitFor(() => expect(element.ariaChecked).toBe('false'));
  }
  element.click();
  await vi.waitFor(() => expect([...suite.company.preferences.values()]).toEqual(['Yes']));
  expect(element.ariaChecked).toBe('true');
});

test('a picture of the user that cannot be shown is asked for once', async () => {
  await enter();
  // MAYA is the signed-in user, so the picture is also remembered for images that are created
  // later.
  changeProfilePicOfPosts('data:,none', 'MAYA');
  const [first, second] = [new UserImage({ class: 'a' }), new UserImage({ class: 'a' })];
  expect(first.element.src).toBe('data:,none');
  // One failing image drops the remembered picture and tells the others. So the second image
  // changes without an error of its own, and the later one starts with the default.
  first.element.dispatchEvent(new Event('error'));
  const later = new UserImage({ class: 'a' });
  for (const { element } of [first, second, later]) expect(element.src).toBe(Resources.defaultUserImage.uri);
  for (const image of [first, second, later]) image.dispose();
});

// A missing status leaves no word, and the number 1 is shown as text, so the second row reads "Van
// 3 Omar 1". An empty answer is treated like an empty object.
test.each([
  ['{"pairedDevices":[{"deviceName":"Van 3","status":"connected","deviceType":"Tab"}]}', 'Van 3 connected'],
  ['{"pairedDevices":[{"deviceName":"Van 3","deviceType":"Tab"},{"deviceName":"Omar","status":1}]}', 'Van 3 Omar 1'],
  ['{}', 'No Devices found'],
  ['', 'No Devices found'],
])('the devices in %s', (json, shown) => {
  const list = new DeviceList();
  list.refreshDevicesHrzPnl(json);
  const words = [...list.element.querySelectorAll('span')].map(({ textContent }) => textContent);
  // The spans for the icon and its circle have no text and are filtered out, leaving only names,
  // states and the notice.
  expect(words.filter(Boolean).join(' ')).toBe(shown);
});

test('a new picture of u1 is not shown for u12', () => {
  const addresses = ['users/u1.png', 'users/u12.png', 'CustomMenuImageServlet?fldValue=u1', 'users/u1.b.png'];
  // Only the last extension is cut off: "u1.png" gives u1, but "u1.b.png" gives "u1.b" and is
  // another user. In the third address the id is found as the value of a parameter.
  const images = addresses.map((address) => Object.assign(new Image(), { src: `/tarvex/${address}` }));
  // The pictures have to be in the document, because the replacement searches the page for them.
  document.body.append(...images);
  changeProfilePicOfPosts('data:,new', 'u1');
  expect(images.map(({ src }) => src === 'data:,new')).toEqual([true, false, true, false]);
  for (const image of images) image.remove();
});
