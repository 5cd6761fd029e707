import { afterEach, beforeEach, describe, expect, test, vi, type MockInstance } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { TestSuite } from '../../server/for-tests.ts';
import { openScreen, VeltoConstants, VeltoGlobal } from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import { passwordDigest } from '../contract/index.ts';
import { VeltoAlertBox } from '../kit/index.ts';
import { addChangePasswordUI } from './change-password.ts';
import { alertText, beginTest, button, opened, signIn, startPanel } from './for-tests.ts';
import { findAnswer } from './kept-answers.ts';
import { logoutUser } from './logout.ts';
import { isPassVaild } from './password-rules.ts';
import { BluetoothToggle } from './preferences.ts';
import { readOtpSMS } from './sms.ts';
import { changeProfilePicOfPosts } from './user-image.ts';

const state = VeltoGlobal.getInstance();
let suite: TestSuite;
let confirm: MockInstance<VeltoAlertBox['showConfirm']>;
let alert: MockInstance<VeltoAlertBox['showAlert']>;
beforeEach(() => {
  ({ suite, confirm } = beginTest());
  alert = vi.spyOn(VeltoAlertBox.getInstance(), 'showAlert').mockResolvedValue();
});
afterEach(() => suite.stop());

async function enter(): Promise<void> {
  await signIn('MAYA');
  await button('Sales Force Automation').click();
  await button('Ok').click();
  await startPanel();
  opened.mockClear();
}
const fillIn = async (texts: Record<string, string>) => {
  for (const [label, text] of Object.entries(texts)) await page.getByLabelText(label).fill(text);
  await userEvent.keyboard('{Enter}');
};
const lastCode = () => suite.company.sent.at(-1)!.text.slice(0, 5);

test.each<[password: string, { language?: string; old?: string; confirmation?: string }, fault?: string]>([
  ['Abcdefg1', {}],
  ['Abcdefg1', { old: 'other' }, 'Old Password is incorrect!'],
  ['Abcdefg1', { confirmation: 'Abcdefg2' }, 'New Password and Confirm Password do not match'],
  ['My-PassWord-1', {}, 'The word password cannot be used as password, select another password'],
  ['Abcdef1', {}, 'Minimum password length is 8 characters !'],
  ['Abcdef gh', {}, 'Password must contains atleast one Uppercase character, Lowercase character and a Digit !'],
  ['Abcdef gh', { language: 'de' }],
  ['aLEXANDRA1', {}, 'own name'],
  ['Old-pass-1', {}, 'New Password and Old Password are same, choose different password'],
])('the new password "%s" with %o', async (password, { language = 'en-US', ...typed }, fault) => {
  const ownTexts: [string, string][] = [
    [' Alexandra1 ', 'own name'],
    ['', 'no middle name'],
  ];
  const context = { currentPassword: passwordDigest('Old-pass-1'), minLength: 8, language, ownTexts };
  const isValid = await isPassVaild({ old: 'Old-pass-1', password, confirmation: password, ...typed }, context);
  expect([isValid, alert.mock.lastCall?.[0]]).toEqual([!fault, fault]);
});

test('a changed password takes the place of the old one wherever the device kept that', async () => {
  await enter();
  await nativeShell.writeSecret('h:SFA_MAYA', passwordDigest('welcome'));
  const change = addChangePasswordUI();
  await fillIn({ 'Old Password': 'welcome', 'New Password': 'Lindqvist-1', 'Confirm Password': 'Lindqvist-1' });
  await expect.element(page.getByLabelText('New Password')).toHaveValue('');
  expect(alert).toHaveBeenLastCalledWith(expect.stringContaining('Employee Name and employee code cannot be used'));
  await fillIn({ 'New Password': 'Fresh-2024', 'Confirm Password': 'Fresh-2024' });
  await change;
  expect(alert).toHaveBeenLastCalledWith('Password Updated Successfully');

  const digest = passwordDigest('Fresh-2024');
  expect([VeltoConstants.currentPassword, await nativeShell.readSecret('h:SFA_MAYA')]).toEqual([digest, digest]);
  expect(await findAnswer('MAYA')).toContain('ACCEPTED');
  VeltoConstants.currentPassword = passwordDigest('welcome');
  expect(await findAnswer('MAYA')).toBeNull();
});

test('who has forgotten his password sets another one, whatever name he gives', async () => {
  await enter();
  await openScreen('login', 'Login:False:#New');
  await page.getByLabelText('User Id').fill('maya@example.com');
  await button('Forgot Password ?').click();
  await fillIn({ 'Verification code': 'none' });
  await expect.element(alertText()).toHaveTextContent('You have entered wrong OTP');
  await fillIn({ 'Verification code': lastCode() });
  await fillIn({ 'New Password': 'Fresh-2024', 'Confirm Password': 'Fresh-2024' });
  await vi.waitFor(() => expect(alert).toHaveBeenLastCalledWith('Password Updated Successfully'));
  expect(suite.company.users[0]).toMatchObject({ code: 'MAYA', passwordDigest: passwordDigest('Fresh-2024') });
  VeltoConstants.currentPassword = passwordDigest('welcome');
  expect(await findAnswer('MAYA')).toBeNull();
});

describe('the one-time password', () => {
  test('a wrong code leads back to the number, the right one to the start panel', async () => {
    VeltoConstants.loginHostUrl = location.origin;
    await openScreen('oneTimePassword');
    await fillIn({ 'Mobile number': '123' });
    await vi.waitFor(() => expect(confirm).toHaveBeenCalled());
    expect(confirm.mock.lastCall).toEqual([
      'This mobile number is not registered.\nWould you like to try again ?',
      'Message',
    ]);
    await fillIn({ 'Mobile number': '5550100103' });
    await expect.element(page.getByLabelText('Digit 1')).toHaveFocus();
    await userEvent.keyboard('00000');
    await expect.element(page.getByLabelText('Mobile number')).toHaveValue(5550100103);
    expect(alert).toHaveBeenLastCalledWith('You have entered wrong OTP');
    await button('Proceed').click();
    await expect.element(page.getByLabelText('Digit 1')).toHaveFocus();
    await userEvent.keyboard(lastCode());
    expect(await startPanel()).toEqual(['options', 'Employee Self Service']);
    expect(VeltoConstants.userId).toBe('TESS');
  });

  test.each([
    ['<#> Your code: 40271 for 3 minutes', '40271'],
    ['Code A7-19', 'A7'],
    ['No code at all', ''],
  ])('is read from the message "%s"', async (message, code) => {
    vi.spyOn(nativeShell, 'exec').mockResolvedValueOnce(message);
    expect(await readOtpSMS()).toBe(code);
  });
});

describe('logout', () => {
  const openSessions = () => suite.sessions.size;

  test('ends the session on the server, and the next one begins at the start panel', async () => {
    await enter();
    state.currentPath = 'EXP.SFA.1.1';
    await logoutUser();
    expect([state.isSignedIn(), state.redirectPath, openSessions()]).toEqual([false, '', 0]);
    await expect.element(page.getByLabelText('Enter the password for MAYA')).toBeVisible();
  });

  test.each([
    ['nobody', 0],
    ['MAYA', 1],
  ])('without a network is told to the server later, unless somebody is in by then: %s', async (next, left) => {
    await enter();
    vi.spyOn(nativeShell, 'checkBandwidth').mockResolvedValue('POOR');
    await logoutUser();
    expect([state.isSignedIn(), openSessions()]).toEqual([false, 1]);
    if (next !== 'nobody') state.setSignedIn(true);
    window.dispatchEvent(new Event('online'));
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(openSessions()).toBe(left);
  });
});

test('the user goes over to another application, or stays where he is', async () => {
  await enter();
  const application = { name: 'ESS', description: 'Employee Self Service', group: 'HRM' };
  suite.network = false;
  await expect(openScreen('changeApplication', application)).rejects.toThrow();
  expect([VeltoConstants.conApplNm, VeltoConstants.applicationGroup]).toEqual(['SFA', 'CRM']);
  suite.network = true;
  await openScreen('changeApplication', application);
  expect(opened.mock.lastCall).toEqual(['explorer', 'Employee Self Service']);
  expect([...suite.sessions.values()].at(-1)).toMatchObject({ application: 'ESS', site: 'S001' });
});

test('a preference shows what the server has taken', async () => {
  await enter();
  const { element } = new BluetoothToggle('Bluetooth Device');
  suite.try('errors', { match: 'SET_USER_PREF' });
  element.click();
  expect(element.ariaChecked).toBe('true');
  await vi.waitFor(() => expect(element.ariaChecked).toBe('false'));
  element.click();
  await vi.waitFor(() => expect([...suite.company.preferences.values()]).toEqual(['Yes']));
  expect(element.ariaChecked).toBe('true');
});

test('a new picture of u1 is not shown for u12', () => {
  const addresses = ['users/u1.png', 'users/u12.png', 'CustomMenuImageServlet?fldValue=u1', 'users/u1.b.png'];
  const images = addresses.map((address) => Object.assign(new Image(), { src: `/tarvex/${address}` }));
  document.body.append(...images);
  changeProfilePicOfPosts('data:,new', 'u1');
  expect(images.map(({ src }) => src === 'data:,new')).toEqual([true, false, true, false]);
  for (const image of images) image.remove();
});
