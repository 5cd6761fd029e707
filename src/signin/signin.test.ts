/*
 * Drives the sign-in from the login form to the start panel in a real browser page, against a
 * simulated server whose requests, sessions and users the tests read and change. The helper
 * `signIn` opens and fills the form, the tests answer whatever steps follow, and `startPanel`
 * tells where the user ended up. One-off faults are queued with `suite.try`, and questions to the
 * user are answered through the mock `confirm`. The later half cuts the network, lets users in
 * from data on the device, and then checks how a server session is opened once the network is
 * back. Device storage, `VeltoConstants` and the `VeltoGlobal` instance are shared with the code
 * under test, so the order of sign-ins within a test matters.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { openScreen, screenRegistry, VeltoConstants, VeltoGlobal } from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import { passwordDigest, readApplications, writeApplications } from '../contract/index.ts';
import { askSuite } from '../net/index.ts';
import { deviceValue, userCopy } from '../storage/index.ts';
import {
  emptyConnection,
  passwordChoice,
  readConnections,
  retrieveMap,
  textOfConnection,
} from './account/connections.ts';
import { moveAnswers } from './account/stored-answers.ts';
import { alertText, beginTest, button, opened, signIn, startPanel } from './for-tests.ts';

const state = VeltoGlobal.getInstance();
/**
 * Filled anew before each test. At module level, as in the tables of `test.each`, both are still
 * undefined.
 */
let { suite, confirm } = {} as ReturnType<typeof beginTest>;
beforeEach(() => void ({ suite, confirm } = beginTest()));
afterEach(() => suite.stop());

test('a user chooses application and site, and stands in the start panel', async () => {
  // The device and the server know her as "MAYA", whatever the phone's keyboard makes of it.
  await signIn('maya');
  // A tap on an application is an answer in itself, while the site has to be confirmed with "Ok".
  await button('Sales Force Automation').click();
  await page.getByLabelText('North Market, Hall 2').click();
  await button('Ok').click();
  expect(await startPanel()).toEqual(['startPanel', 'Sales Force Automation']);
  expect(await readConnections()).toMatchObject([
    {
      selectedAppName: 'SFA',
      curUser: 'MAYA',
      curServerIP: location.host,
      curDescrLable: 'SFA [Sales Force Automation]',
      appConnOpt: '1',
      selectedSiteCode: 'S002',
      selectedSiteDescr: 'North Market, Hall 2',
    },
  ]);
  // The value of "curConnection" is the prefix of the names that belong to the connection:
  // "/h:SFA./" and then "BUILD_NO".
  const stored = ['userName', 'siteCode', 'counter', 'curConnection', '/h:SFA./BUILD_NO'];
  expect(stored.map((name) => deviceValue(name).text)).toEqual(['MAYA', 'S002', '1', '/h:SFA./', '1']);
  expect([...suite.sessions.values()].at(-1)).toMatchObject({ application: 'SFA', site: 'S002' });
  // Adding the array to the text joins all URLs, so one check covers storage and addresses.
  // Request bodies are not looked at.
  expect(JSON.stringify(localStorage) + suite.requests.map(({ url }) => url)).not.toContain(passwordDigest('welcome'));
});

// `proceedToNextPanel` looks the key up in lower case, so "M_Flow" finds "m_flow" and its title
// "Workflow". "M_Nowhere" has no entry and falls through to the usual panel under the home title.
test.each([
  ['M_Flow', ['inbox', 'Workflow']],
  ['M_Nowhere', ['startPanel', 'Employee Self Service']],
])('the start key %s leads to a screen of its own', async (key, expected) => {
  await signIn('TESS', 'welcome', `Login:False%${key}`);
  expect(await startPanel()).toEqual(expected);
});

test('a screen that is alive under the start key is entered again', async () => {
  const alive = { screenKey: 'M_Social', enter: vi.fn(), close() {} };
  // `beginSession` marks the user as signed in before `proceedToNextPanel` asks the registry.
  // Registering the screen on this event puts it there between the two. The registry is asked for
  // the key as written, not in lower case.
  const ending = state.events.on('sessionChanged', () => screenRegistry.put('M_Social', alive));
  await signIn('TESS', 'welcome', 'Login:True%M_Social');
  await vi.waitFor(() => expect(alive.enter).toHaveBeenCalled());
  // The event source outlives the test, so a handler left behind would register this screen in
  // later sign-ins too.
  ending();
});

test.each([
  ['MAYA', 'wrong', 'Invalid user id and/or password. Please enter valid user id and password'],
  ['LEON', 'welcome', /^Your account is locked temporarily .* more than 3 times/],
  ['REMY', 'welcome', 'Employee is resigned !'],
  ['JUNE', 'welcome', 'You are not allowed to login, Employee join date is empty !'],
  ['NILS', 'welcome', 'Only registered device is allow to login'],
])('%s with "%s" stays at the filled form', async (user, password, message) => {
  await signIn(user, password);
  await expect.element(alertText()).toHaveTextContent(message);
  await expect.element(page.getByLabelText('User Id')).toHaveValue(user);
  // Without `exact`, any label that merely contains the word would match as well.
  await expect.element(page.getByLabelText('Password', { exact: true })).toHaveValue(password);
});

test.each([
  ['page', 'Please check server credentials or contact Administrator'],
  ['status500', 'The server has failed, so it could not check your password. Please try again later.'],
] as const)('an address where no suite answers gets no credentials: %s', async (kind, message) => {
  await openScreen('login', 'Login:False');
  await page.getByLabelText('Server').fill(`${location.host}/elsewhere`);
  // The server is checked while the user types, and again before the password leaves.
  suite.try(kind, { match: 'GET_SERVER_INFO', times: 2 });
  await page.getByLabelText('User Id').fill('MAYA');
  await page.getByLabelText('Password', { exact: true }).fill('welcome');
  await button('Login').click();
  await expect.element(alertText()).toHaveTextContent(message);
  // The credentials travel by POST, so an empty list shows that none were sent.
  expect(suite.requests.filter(({ method }) => method === 'POST')).toEqual([]);
});

test('a double tap on "Login" after a failure presses no other button', async () => {
  await signIn('MAYA', 'wrong');
  await expect.element(alertText()).toHaveTextContent('Invalid user');
  const login = button('Login').element() as HTMLElement;
  const { bottom, left } = login.getBoundingClientRect();
  // A plain DOM click returns at once, so the next line sees the layout before any answer can
  // arrive. With left 20, width 200 and bottom 300 it looks at the point (120, 298), where a
  // second tap would land if the buttons below had moved up.
  login.click();
  expect(document.elementFromPoint(left + login.offsetWidth / 2, bottom - 2)?.textContent).not.toMatch(/^Forgot/);
});

test('a session that ends in the middle of the sign-in is told at its form', async () => {
  // The applications are asked for after the password was accepted, so a session exists by then.
  // The fault strikes one request only, which is why the second click gets through.
  suite.try('session', { match: 'GET_APPLICATIONS' });
  await signIn('TESS');
  await expect.element(alertText()).toHaveTextContent('Your session has ended. Please sign in again.');
  expect(page.getByLabelText('User Id').elements()).toHaveLength(1);
  await button('Login').click();
  await startPanel();
});

test('a full device lets the user in', async () => {
  // The browser's storage objects inherit `setItem` from this prototype, so the mock reaches every
  // write, whoever makes it.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  await signIn('TESS');
  await startPanel();
  // Awaiting is the check: keeping a value must not reject even though nothing can be written.
  await userCopy('X').keep('1');
});

test.each([['Sales Force [EU]'], ['Orders, stock [a], and more'], ['']])(
  'the application described as "%s" is known by its name',
  (description) => {
    // The second entry shows that commas and brackets in the first description do not shift the
    // border between entries. The trailing comma and line break added below must not yield a third
    // one.
    const applications = [
      { name: 'SFA', description, group: 'CRM' },
      { name: 'ESS', description: 'Employee', group: '' },
    ];
    expect(readApplications(`${writeApplications(applications)},\r\n`)).toEqual(applications);
  },
);

test('Enter leads through the boxes, and signs in when all are filled', async () => {
  await openScreen('login', 'Login:False');
  // Nothing is clicked first, so the form itself has to put the focus into the user box. The first
  // Enter moves on to the password, the second submits.
  await userEvent.keyboard('TESS{Enter}welcome{Enter}');
  expect(await startPanel()).toEqual(['startPanel', 'Employee Self Service']);
});

test('a new device is verified by the code that was sent', async () => {
  await signIn('VERA');
  const code = page.getByLabelText('Verification code');
  await code.fill('none');
  await button('Verify').click();
  await expect.element(alertText()).toHaveTextContent('You have entered wrong OTP');
  // The text that was sent begins with the code, five characters long. The wrong attempt before it
  // must leave the box usable.
  await code.fill(suite.company.sent.at(-1)!.text.slice(0, 5));
  await button('Verify').click();
  await startPanel();
});

test('a device waits for its approval', async () => {
  confirm.mockResolvedValue(true);
  await signIn('ASHA');
  await expect.element(alertText()).toHaveTextContent('This device approval is pending from admin.');
  suite.company.devices[0]!.registered = true;
  // Questions from here on are answered with no. A yes could lead to the PIN screen, as it does
  // for TESS below, and not straight to the start panel.
  confirm.mockResolvedValue(false);
  await button('Login').click();
  await startPanel();
});

test('the session on another phone ends only when the user says so', async () => {
  const other = suite.startSession(suite.company.users.find(({ code }) => code === 'SOLE')!);
  await signIn('SOLE');
  await vi.waitFor(() => expect(confirm).toHaveBeenCalled());
  // The question alone must change nothing: the other session is still alive and no screen has
  // been opened.
  expect([suite.sessions.has(other.id), opened.mock.calls]).toEqual([true, []]);
  confirm.mockResolvedValue(true);
  await button('Login').click();
  await button('Not now').click();
  await startPanel();
  expect(suite.sessions.has(other.id)).toBe(false);
});

test('the first sign-in sets a PIN that was typed twice', async () => {
  confirm.mockResolvedValue(true);
  await signIn('TESS');
  await expect.element(page.getByRole('heading', { name: 'Generate New PIN' })).toBeVisible();
  // Eight digits fill both entries: 1234, then 1235 as its repetition, which does not match.
  await userEvent.keyboard('12341235');
  await expect.element(alertText()).toHaveTextContent('PIN NOT MATCHED');
  // Four digits are enough now, because the first entry is kept and only the repetition is asked
  // for again.
  await userEvent.keyboard('1234{Enter}');
  await startPanel();
  expect(deviceValue('iPin_TESS').text).toBe(passwordDigest('1234'));
  expect(await nativeShell.readSecret('h:ESS_TESS')).toBe(passwordDigest('welcome'));
});

test('the first sign-in leaves no PIN where the phone cannot store the password', async () => {
  confirm.mockResolvedValue(true);
  // Has to come before the spy, which makes every later `writeSecret` reject, this one included.
  await nativeShell.writeSecret('h:ESS_TESS', null);
  vi.spyOn(nativeShell, 'writeSecret').mockRejectedValue(new Error('locked'));
  await signIn('TESS');
  await expect.element(page.getByRole('heading', { name: 'Generate New PIN' })).toBeVisible();
  await userEvent.keyboard('12341234{Enter}');
  await startPanel();
  await expect.element(page.getByText('This phone could not store your password')).toBeVisible();
  await button('OK').click();
  // Neither the PIN nor the choice about the password may remain, since a PIN would have no stored
  // password behind it.
  expect([await deviceValue('iPin_TESS').find(), await passwordChoice('TESS').find()]).toEqual([null, null]);
});

describe('without a network', () => {
  const form = 'Login:False:#New';
  // Both the shell's bandwidth check and the requests themselves report no network. An omitted
  // password arrives at `signIn` as undefined, so its default applies.
  const offline = (user: string, password?: string) => {
    vi.spyOn(nativeShell, 'checkBandwidth').mockResolvedValue('POOR');
    suite.network = false;
    return signIn(user, password, form);
  };
  async function signInOnline(user: string): Promise<void> {
    await signIn(user, 'welcome', form);
    await button('Sales Force Automation').click();
    // No site is picked here, so the preset one is confirmed; later checks find it as "S001".
    await button('Ok').click();
    await startPanel();
    // Forgets the screens opened so far, so that later checks see only what the next sign-in
    // opens.
    opened.mockClear();
  }

  // The messages differ on purpose of the case: MAYA has data on the device that "another" does
  // not open, OMAR has none at all.
  test('the same user comes in with the same password only', async () => {
    await signInOnline('MAYA');
    await offline('MAYA', 'another');
    await expect.element(alertText()).toHaveTextContent('Invalid username or password.');
    await offline('OMAR');
    await expect.element(alertText()).toHaveTextContent('No cache data available for user OMAR');
    await offline('MAYA');
    expect(await startPanel()).toEqual(['startPanel', 'Sales Force Automation']);
    expect([VeltoConstants.userId, state.connectionMode]).toEqual(['MAYA', 'AUTO']);
  });

  test('after a password change the old one opens nothing, and nobody else notices', async () => {
    await signInOnline('MAYA');
    await signInOnline('OMAR');
    // Moves MAYA's stored answers to the digest of a new password. OMAR has the same old password,
    // so the move must go by user and not by digest alone.
    await moveAnswers('MAYA', passwordDigest('Changed-1'));
    await offline('MAYA');
    await expect.element(alertText()).toHaveTextContent('Invalid username or password.');
    await offline('OMAR');
    await startPanel();
  });

  test('who gets in after the application was taken over has a session of his own as soon as there is a network', async () => {
    await signInOnline('MAYA');
    await signInOnline('OMAR');
    // A wrong address left over from elsewhere; the sign-in without a network has to bring back
    // the one stored with the connection.
    VeltoConstants.loginHostUrl = 'https://elsewhere.example';
    await offline('maya');
    await startPanel();
    expect(VeltoConstants.loginHostUrl).toBe(location.origin);
    // OMAR signed in last, yet MAYA's connection must now stand first, as she is the one who came
    // in.
    expect([VeltoConstants.userId, (await readConnections())[0]]).toMatchObject(['MAYA', { curUser: 'MAYA' }]);
    const ask = () => askSuite({ servlet: 'WelcomeMsgServlet', parameters: { action: 'WELCOMEMSG' } });
    await expect(ask()).rejects.toThrow('network');
    suite.network = true;
    // Emptied in place, because the simulated server goes on writing into this same array.
    suite.requests.length = 0;
    suite.try('page');
    // A page in the server's place fails the `readServerInfo` check in `openSession`, which then
    // throws before it logs anyone out or sends the password.
    await expect(ask()).rejects.toThrow('network');
    // Then lists and editors use the data on the device.
    suite.try('status500');
    await expect(ask()).rejects.toMatchObject({ reason: 'network' });
    expect(suite.requests.filter(({ method }) => method === 'POST')).toEqual([]);
    // Both calls arrive before a session exists, and both must be answered once it is open.
    await Promise.all([ask(), ask()]);
    const ofMaya = [...suite.sessions.values()].filter(({ user }) => user.code === 'MAYA');
    // `openSession` repeats the stored application and site after authenticating, so MAYA's newest
    // session stands where she left off.
    expect([suite.sessions.size, ofMaya.at(-1)]).toMatchObject([2, { application: 'SFA', site: 'S001' }]);
  });

  test('the server may name all that does not apply to the user', async () => {
    // Each field is present but says that nothing is wrong. `openSession` gives up on any device
    // status, upgrade message or other session it is told of, so "REGISTERED", "N" and the text
    // "null" must be read as nothing.
    const others = {
      DEVICE_STATUS: 'REGISTERED',
      ACCOUNT_LOCKED: 'N',
      WRONG_LOGIN_COUNT_EXCEED: '0',
      SESSEXIST: 'N',
      upgradeMessage: 'null',
    };
    const texts = Object.entries(others).map(([name, text]) => `<${name}>${text}</${name}>`);
    // Bound because `suite.answer` is replaced below and the original is then called as a bare
    // function, which would lose its `this`.
    const answer = suite.answer.bind(suite);
    suite.answer = async (request) => {
      const { body, ...rest } = await answer(request);
      // Other answers, and bodies that are not text, pass through unchanged.
      const isSignIn = typeof body === 'string' && body.includes('STATUS_CODE');
      return { ...rest, body: isSignIn ? body.replace('<Root>', `<Root>${texts.join('')}`) : body };
    };
    await signInOnline('MAYA');
    await offline('MAYA');
    await startPanel();
    suite.network = true;
    const ask = () => askSuite({ servlet: 'WelcomeMsgServlet', parameters: { action: 'WELCOMEMSG' } });
    await ask();
    expect([...suite.sessions.values()].at(-1)).toMatchObject({ application: 'SFA', site: 'S001' });
  });

  test('no order goes to another site if the server refuses the one that the user has chosen', async () => {
    await signInOnline('MAYA');
    await offline('MAYA');
    await startPanel();
    suite.network = true;
    // Authentication and the choice of the application succeed first; only the site is refused.
    // The caller's own request must then fail with "session" and not run in a session without the
    // right site.
    suite.try('no', { match: 'SET_SELECTED_SITE_CODE' });
    await expect(askSuite({ servlet: 'any' })).rejects.toThrow('session');
  });

  test('a password that was changed meanwhile leads back to the sign-in', async () => {
    await signInOnline('MAYA');
    await offline('MAYA');
    await startPanel();
    suite.company.users[0]!.passwordDigest = passwordDigest('Changed-1');
    suite.network = true;
    suite.requests.length = 0;
    // The servlet's name does not matter, since the session has to be opened first and the server
    // refuses the old password.
    await expect(askSuite({ servlet: 'any' })).rejects.toThrow('session');
    await expect.element(page.getByLabelText('Enter the password for MAYA')).toBeVisible();
    await expect.element(alertText()).toHaveTextContent('Your password has changed. Please enter the new one.');
    // Each further try would bring the account nearer to being locked.
    expect(suite.requests.filter(({ body }) => body.includes('MVLOGIN'))).toHaveLength(1);
  });

  test('a server that is out of reach is called so; who has data on the device may go on with it', async () => {
    // Only the requests fail here, while the bandwidth check is left alone, so the app learns of
    // the missing network from the failed request.
    suite.network = false;
    await signIn('MAYA', 'welcome', form);
    await expect.element(alertText()).toHaveTextContent('The server cannot be reached.');
    expect(confirm).not.toHaveBeenCalled();
    suite.network = true;
    await signInOnline('MAYA');
    suite.network = false;
    confirm.mockClear().mockResolvedValue(true);
    // MAYA has data on the device now, but a wrong password must bring the plain message without
    // the offer to go on.
    await signIn('MAYA', 'another', form);
    await expect.element(alertText()).toHaveTextContent('The server cannot be reached.');
    expect(confirm).not.toHaveBeenCalled();
    await signIn('MAYA', 'welcome', form);
    await startPanel();
    expect([confirm.mock.calls.length, state.connectionMode]).toEqual([1, 'AUTO']);
  });

  test('a password that the server has refused does not open the device', async () => {
    await signInOnline('MAYA');
    suite.company.users[0]!.passwordDigest = passwordDigest('Changed-1');
    await signIn('MAYA', 'welcome', form);
    await expect.element(alertText()).toHaveTextContent('Invalid user id and/or password.');
    await offline('MAYA');
    // The refusal must have removed what "welcome" opened. Were the data merely locked, the
    // message would be "Invalid username or password."
    await expect.element(alertText()).toHaveTextContent('No cache data available for user MAYA');
  });
});

test('the server knows the user by another code: everything is kept under that', async () => {
  await signIn('tess@example.com');
  await startPanel();
  expect([VeltoConstants.userId, deviceValue('userName').text]).toEqual(['TESS', 'TESS']);
  // Only the names of the stored values are checked here, not their contents.
  expect(Object.keys(localStorage).join()).not.toContain('example.com');
});

// An id stored in exactly the typed spelling wins; otherwise one that differs only in case is
// taken, even over the server's own spelling. With nothing stored, "maya" in the first test
// becomes "MAYA".
test.each([
  ['TESS', ['tess'], 'tess'],
  ['TESS', ['TESS', 'tess'], 'TESS'],
  ['tess', ['TESS', 'tess'], 'tess'],
])('who signs in as %s finds the data that the device has stored for %s', async (typed, storedIds, expected) => {
  // Stored for SFA although TESS works in ESS: data of another application counts too when her id
  // is looked up.
  for (const curUser of storedIds)
    await deviceValue(`${curUser}_h:SFA`).keep(textOfConnection({ ...emptyConnection(), curUser }));
  await signIn(typed);
  await startPanel();
  expect(VeltoConstants.userId).toBe(expected);
});

// Commas, braces and equals signs also delimit the stored text, so values containing them must be
// escaped on writing and restored on reading.
test.each([
  ['commas, braces and signs of its own survive', { selectedSiteDescr: 'Hall 2, {North} = 50%' }],
  ['an empty record', {}],
])('a stored connection: %s', (_, values) => {
  const record = { ...emptyConnection(), ...values };
  expect(retrieveMap(textOfConnection(record))).toEqual(record);
});

// Earlier texts were written without escapes, so the percent sign in "50% off" starts none and has
// to be kept. The text "null" stands for no value and gives way to the default of
// `emptyConnection`.
test('a stored connection of an earlier version is read as it was written', () => {
  expect(retrieveMap('{curUser=MAYA, selectedSiteDescr=50% off, appConnOpt=null}')).toEqual({
    ...emptyConnection(),
    curUser: 'MAYA',
    selectedSiteDescr: '50% off',
  });
});
