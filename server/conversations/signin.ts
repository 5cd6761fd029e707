/*
 * Signs users in and handles what belongs to it: passwords, devices, one-time codes, sites and
 * applications. A sign-in passes the password, the user's refusal and the device check, and ends
 * in `accept`, which returns the session id beside the answer. Codes lie in `company.codes` under
 * a purpose text, so the step that sends a code and the step that uses it must build the same
 * text. Conversations without `isPublic` read `session.user` unchecked and need a session.
 */
import { equalsIgnoreCase } from '../../src/base/index.ts';
import {
  errorAnswer,
  passwordDigest,
  writeApplications,
  writePasswordReset,
  writeSignInAnswer,
  writeSites,
  writeVerifiedUser,
  wrongCode,
  type PasswordVerdict,
} from '../../src/contract/index.ts';
import type { Company, User } from '../company/index.ts';
import type { Call, Conversation, Reply } from '../suite.ts';

const allowedTries = 3;
const minPasswordLength = 8;

/** The user with this code or mail address. */
const findUser = ({ users }: Company, name: string) =>
  users.find(({ code, email }) => equalsIgnoreCase(code, name.trim()) || equalsIgnoreCase(email, name.trim()));

/**
 * Returns text, so leading zeros stay: the bytes 10, 7 and 255 give "075".
 */
const randomDigits = (count: number) =>
  [...crypto.getRandomValues(new Uint8Array(count))].map((byte) => byte % 10).join('');

/** Sends a mail or a text message. The development server writes it to the console. */
function send(company: Company, to: string, text: string): void {
  company.sent.push({ to, text });
  console.log(`To ${to}: ${text}`);
}

function sendCode(company: Company, user: User, purpose: string): void {
  const code = randomDigits(5);
  // A new code overwrites the one sent before for the same purpose, so only the latest works.
  company.codes.set(purpose, { userCode: user.code, code });
  send(company, user.mobile, `${code} is your verification code.`);
}

/** Checks a one-time code and deletes it. Returns its user, or undefined for a wrong code. */
function useCode(company: Company, purpose: string, code: string): User | undefined {
  const sent = company.codes.get(purpose);
  // A wrong code leaves the stored one in place, while a right one is deleted below and works
  // once.
  if (!sent || sent.code !== code.trim()) return undefined;
  company.codes.delete(purpose);
  return findUser(company, sent.userCode);
}

/** Purpose of the code that verifies the request's device. */
const deviceCode = (call: Call, user: User) => `device ${call.get('DEVICEID')} of ${user.code}`;

/** Answers a wrong password. The last allowed try locks the account and sends a new password by mail. */
function rejectPassword(company: Company, user: User): string {
  // A locked account counts no further tries and gets no second mail, so the password already sent
  // stays valid.
  if (user.locked) return writeSignInAnswer({ lockedAfter: String(allowedTries) });
  // With three allowed tries, the first two raise the counter to 1 and 2 and end here. The third
  // makes it 3 and goes on to the lock.
  if (++user.wrongTries < allowedTries) return writeSignInAnswer({ status: 'INVALID' });
  const password = `Unlock-${randomDigits(6)}`;
  // Replacing the digest ends the old password. Signing in with the mailed one lifts the lock,
  // because `signIn` resets it after any right password.
  Object.assign(user, { locked: true, passwordDigest: passwordDigest(password) });
  send(company, user.email, `Your new password is ${password}`);
  return writeSignInAnswer({ justLockedAfter: String(allowedTries) });
}

/** Answer to a device that may not sign in yet; undefined for one that may. */
function checkDevice(call: Call, user: User): string | undefined {
  const { company } = call.suite;
  // Devices are listed per user, so one that is registered for a colleague does not count here.
  const device = company.devices.find(({ id, userCode }) => id === call.get('DEVICEID') && userCode === user.code);
  if (user.newDevices === 'allowed' || device?.registered) return undefined;
  if (user.newDevices === 'verified') {
    // The code is stored under the same purpose text that `verifyDevice` builds when the user
    // sends it back.
    sendCode(company, user, deviceCode(call, user));
    return writeSignInAnswer({ status: 'ACCEPTED', deviceStatus: 'VERIFY' });
  }
  // ACCEPTED says only that the password was right; no session is started on this path. A device
  // that is listed but not registered is one that `askForApproval` has added, so its approval is
  // pending.
  return writeSignInAnswer({
    status: 'ACCEPTED',
    deviceStatus: 'NOT_REGISTERED',
    strictlyEnforced: user.newDevices === 'refused' ? 'Y' : '',
    approvalPending: device ? 'Y' : '',
    deviceDetails: call.get('DEVICEID'),
  });
}

/** Signs a user in. */
function accept(call: Call, user: User): Reply & { body: string; sessionId: string } {
  const { suite } = call;
  // The same user signing in again keeps his session. Without a session, or with one of another
  // user, a new one starts.
  const session = call.session?.user === user ? call.session : suite.startSession(user, call.get('conApplNm'));
  // The other session is only reported, for users with `singleSession`, and goes on.
  // REMOVE_MOBILE_SESSION can end it by the id given here.
  const other = [...suite.sessions.values()].find((one) => one.user === user && one !== session);
  const [firstName = '', lastName = ''] = user.name.split(' ');
  // Where there is no other session to report, the spread gets a value without fields and adds
  // nothing.
  const body = writeSignInAnswer({
    status: 'ACCEPTED',
    ...(user.singleSession && other && { otherSession: 'Y', otherSessionId: other.id }),
    upgradeMessage: user.update === 'required' ? 'This version of the app is no longer supported.' : '',
    recommendedMessage: user.update === 'recommended' ? 'A new version of the app is available.' : '',
    userCode: user.code,
    userName: user.name,
    userType: 'E',
    userLevel: '1',
    language: 'en-US',
    employeeCode: user.employeeCode,
    firstName,
    lastName,
    minPasswordLength: String(minPasswordLength),
    geoPosOption: '0',
    autoSync: 'Y',
    pageSize: '20',
    accountingYear: accountingYear(),
    buildNo: '1',
    features: user.features,
  });
  return { body, sessionId: session.id };
}

/** First and last day of the accounting year, which runs from April to March. */
function accountingYear(): string {
  const now = new Date();
  // `getMonth` counts from 0, so below 3 means January to March, which belong to the accounting
  // year begun the April before. In February of 2031 `first` is 2030, in April of 2031 it is 2031.
  const first = now.getFullYear() - (now.getMonth() < 3 ? 1 : 0);
  return `01/04/${first},31/03/${first + 1}`;
}

function signIn(call: Call): Reply {
  const { company } = call.suite;
  const user = findUser(company, call.get('USER'));
  if (!user) return writeSignInAnswer({ status: 'INVALID' });
  // The client sends the digest of the password, so it is compared with the stored digest as it
  // is.
  if (user.passwordDigest !== call.get('PASSWORD')) return rejectPassword(company, user);
  // Comes before the refusal and the device check, so a right password clears the counter and the
  // lock even if one of these stops the sign-in.
  Object.assign(user, { wrongTries: 0, locked: false });
  if (user.refusal) return writeSignInAnswer({ status: user.refusal });
  // `checkDevice` returns undefined when nothing stands in the way, and only then does `accept`
  // start a session.
  return checkDevice(call, user) ?? accept(call, user);
}

function verifyDevice(call: Call): Reply {
  const { company } = call.suite;
  const user = findUser(company, call.get('USER'));
  // The password is checked again because `signIn` has started no session while the device waited
  // for its code.
  if (!user || user.passwordDigest !== call.get('PASSWORD')) return writeSignInAnswer({ status: 'INVALID' });
  if (!useCode(company, deviceCode(call, user), call.get('DEVICE_VER_CODE')))
    return writeSignInAnswer({ deviceStatus: 'INVALID_OTP' });
  // From now on `checkDevice` finds the device registered, so the next sign-in asks for no code.
  company.devices.push({ id: call.get('DEVICEID'), userCode: user.code, registered: true });
  return accept(call, user);
}

function askForApproval(call: Call): Reply {
  const { company } = call.suite;
  const user = findUser(company, call.get('USER_CODE'));
  // DETAIL_XML carries the plain id of the device here.
  const id = call.get('DETAIL_XML');
  if (!user || !id) return errorAnswer({ message: 'The device could not be registered.' });
  // The entry stays unregistered until the path "approveDevice" is called with its id. Until then
  // `checkDevice` reports a pending approval.
  const device = { id, userCode: user.code, registered: false };
  company.devices.push(device);
  const approve = `/tarvex/approveDevice?id=${encodeURIComponent(id)}`;
  send(company, 'the administrator', `${user.name} asks for the approval of a device. To approve it open ${approve}`);
  return 'REQUESTED';
}

/** Sends a one-time password to the user with this phone number. It is valid on the device that has requested it. */
function sendOneTimePassword(call: Call): Reply {
  const { company } = call.suite;
  const user = company.users.find(({ mobile }) => mobile === call.get('MOBILE_NO').trim());
  if (!user) return '0~This mobile number is not registered.';
  // The purpose names the device and not the user. A second request from the same device therefore
  // replaces the first code, even for another phone number.
  sendCode(company, user, `sign-in on ${call.get('DEVICEID')}`);
  return '1';
}

function verifyOneTimePassword(call: Call): Reply {
  // The stored code tells which user signs in, since the request brings only the device and the
  // code. The purpose must match the one in `sendOneTimePassword`.
  const user = useCode(call.suite.company, `sign-in on ${call.get('DEVICEID')}`, call.get('OTP'));
  if (!user) return writeSignInAnswer({ deviceStatus: 'INVALID_OTP' });
  const { body, sessionId } = accept(call, user);
  return { body: writeVerifiedUser({ answer: body, userId: user.code, digest: user.passwordDigest }), sessionId };
}

/** Sends a code for a new password. Unknown users get the same answer, so that it does not reveal who exists. */
function forgotPassword(call: Call): Reply {
  const { company } = call.suite;
  const user = findUser(company, call.get('USER'));
  if (user) sendCode(company, user, `new password of ${user.code}`);
  return 'SENT';
}

function verifyForgotten(call: Call): Reply {
  const { company } = call.suite;
  const named = findUser(company, call.get('USER'));
  // An unknown user and a wrong code lead to the same answer.
  const user = named && useCode(company, `new password of ${named.code}`, call.get('OTP'));
  if (!user) return wrongCode;
  // This id belongs to no session in `suite.sessions`. It is only a key in `passwordResets`, by
  // which `changePassword` recognizes the client that has entered the code.
  const sessionId = crypto.randomUUID();
  company.passwordResets.set(sessionId, user);
  const minLength = String(minPasswordLength);
  return { body: writePasswordReset({ userCode: user.code, minLength }), sessionId };
}

function judgePassword(user: User, password: string): PasswordVerdict {
  // Ignores upper and lower case: for a user named Maya, "xMAYA-77" contains the name.
  const containsOne = (...texts: string[]) => texts.some((text) => password.toLowerCase().includes(text.toLowerCase()));
  // The checks run in this order and the first that fails gives the verdict, so a password that
  // breaks several rules is reported with one.
  if (passwordDigest(password) === user.passwordDigest) return 'PWD_EXIST';
  if (containsOne(user.employeeCode, ...user.name.split(' '))) return 'PWD_USES_EMP_DETAILS';
  if (containsOne(user.code)) return 'PWD_USES_USER_DETAILS';
  // A password needs a capital, a small letter, a digit, another character and the minimum length.
  // "Blue-sky7" passes; "bluesky7" has the 8 characters but no capital and no sign.
  const rules = [/[A-Z]/, /[a-z]/, /[0-9]/, /[^A-Za-z0-9]/, new RegExp(`^.{${minPasswordLength},}$`)];
  return rules.every((rule) => rule.test(password)) ? 'UPDATED' : 'INVALID_PWD';
}

/**
 * Sets a new password for a user who has entered a valid code, or who is signed in and knows the old password
 * (`oldPwdSHA256`).
 */
function changePassword(call: Call): Reply {
  const { passwordResets } = call.suite.company;
  const reset = passwordResets.get(call.sessionId ?? '');
  // A reset goes before a session, so a user who has just entered a code is not asked for the old
  // password.
  const user = reset ?? call.session?.user;
  // The user named in the request must be the one behind the reset or the session.
  if (!user || !equalsIgnoreCase(user.code, call.get('USER').trim())) return 'INCORRECT_OLD_PWD';
  if (!reset && call.get('oldPwdSHA256') !== user.passwordDigest) return 'INCORRECT_OLD_PWD';
  const verdict = judgePassword(user, call.get('NEW_PASSWD'));
  if (verdict !== 'UPDATED') return verdict;
  // The reset is deleted only after the new password has passed, so a refused one can be followed
  // by another try without a new code.
  passwordResets.delete(call.sessionId ?? '');
  Object.assign(user, { passwordDigest: passwordDigest(call.get('NEW_PASSWD')), wrongTries: 0, locked: false });
  return verdict;
}

/**
 * Turns a table of actions and handlers into conversations on one path. All are public because
 * they serve users who have no session yet, so a handler that needs a user must find him itself.
 */
const authentication = Object.entries({
  MVLOGIN: signIn,
  VERIFY_USER_DEVICE: verifyDevice,
  CANCEL_DEVICE_VREFN: (call: Call) => {
    const user = findUser(call.suite.company, call.get('USER'));
    // Without the stored code, a later VERIFY_USER_DEVICE with it fails.
    if (user) call.suite.company.codes.delete(deviceCode(call, user));
    return writeSignInAnswer({});
  },
  SEND_OTP: sendOneTimePassword,
  VERIFY_OTP: verifyOneTimePassword,
  FORGOTPASSWORD: forgotPassword,
  VERIFY_FORGOT_OTP: verifyForgotten,
  CHANGE_PASSWD: changePassword,
  // Answers "true" if there was such a session, otherwise "false".
  REMOVE_MOBILE_SESSION: ({ suite, get }: Call) => String(suite.sessions.delete(get('mobileSessionId'))),
  UPDATE_ACTIVE_STATUS: () => 'UPDATED',
}).map(([action, answer]): Conversation => ({ path: 'AuthenticateServlet', action, isPublic: true, answer }));

export const conversations: Conversation[] = [
  ...authentication,
  { path: 'jsp/UpdateUserDevice.jsp', isPublic: true, answer: askForApproval },
  {
    path: 'approveDevice',
    isPublic: true,
    answer({ suite, get }) {
      const devices = suite.company.devices.filter(({ id }) => id === get('id'));
      // The same id may be listed several times, by repeated requests or for several users. All
      // its entries are registered.
      for (const device of devices) device.registered = true;
      return devices.length ? 'Approved\n' : 'No such device\n';
    },
  },
  {
    path: 'WebQXTAuthenticateServlet',
    action: 'GET_APPLICATIONS',
    answer: ({ suite, session }) =>
      writeApplications(suite.company.applications.filter(({ name }) => session.user.applications.includes(name))),
  },
  {
    path: 'WebQXTAuthenticateServlet',
    action: 'GET_SITES',
    answer: ({ suite, session }) =>
      writeSites(suite.company.sites.filter(({ code }) => session.user.sites.includes(code))),
  },
  {
    path: 'WebQXTAuthenticateServlet',
    action: 'SET_SELECTED_SITE_CODE',
    answer({ session, get }) {
      if (!session.user.sites.includes(get('selectedSiteCode')))
        return errorAnswer({ message: 'This site is not open to you.' });
      // The site belongs to the session, so another session of the same user keeps its own.
      session.site = get('selectedSiteCode');
      return 'UPDATED';
    },
  },
  {
    // Answers with flag "C" whether an application works without a network. Any other request opens the application.
    path: 'WebQXTAuthenticateServlet',
    answer({ suite, session, get }) {
      const application = suite.company.applications.find(({ name }) => name === get('APPNAME'));
      // An unknown application and one that is not open to the user both give the text "null".
      if (!application || !session.user.applications.includes(application.name)) return 'null';
      if (get('flag') === 'C') return application.offline ? '1' : '0';
      // Only opening an application is remembered; the question with flag "C" has returned before.
      session.application = application.name;
      return application.description;
    },
  },
  {
    path: 'InstanceRemoveServlet',
    action: 'LOGOUT',
    isPublic: true,
    answer({ suite, sessionId = '' }) {
      // Deleting an unknown id does nothing, so a logout without a session gets the same answer.
      suite.sessions.delete(sessionId);
      return { body: 'LOGGED OUT', sessionId: '' };
    },
  },
  {
    path: 'WebQXTRequestHandlerServlet',
    action: 'SET_USER_PREF',
    answer({ suite, session, get }) {
      // The key joins user, object and preference, so a new value replaces the old one for this
      // user alone.
      suite.company.preferences.set(`${session.user.code} ${get('OBJ_NAME')}.${get('PREF_NAME')}`, get('PREF_VAL'));
      return 'UPDATED';
    },
  },
];
