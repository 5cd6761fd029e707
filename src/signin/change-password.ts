/*
 * Lets a user replace his password and carries the new one to wherever the device kept the old.
 * askNewPassword shows the popup, has the caller's isValid judge the typed texts, and then has
 * setPassword ask the server. Only after the server has accepted does replaceKeptPassword touch
 * the device, so a refused change leaves everything stored as it was. addChangePasswordUI is the
 * way for a signed-in user; it supplies the rules and afterwards updates the digest in
 * VeltoConstants.
 */
import { checkNull, equalsIgnoreCase, VeltoConstants, whileBusy } from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import { passwordDigest, type PasswordVerdict } from '../contract/index.ts';
import { h, VeltoAlertBox } from '../kit/index.ts';
import './change-password.css';
import { keptPasswordName, readConnections } from './connections.ts';
import { SignInField } from './fields.ts';
import { moveAnswers } from './kept-answers.ts';
import { isPassVaild, type NewPassword, type PasswordContext } from './password-rules.ts';
import { askInPopup } from './question-popup.ts';
import { authenticate } from './requests.ts';
import { signInSession, SignInRefused } from './session.ts';

/**
 * The type demands a text for every verdict but UPDATED, so a verdict added to the contract
 * doesn't compile until it has one here.
 */
const refusals: Record<Exclude<PasswordVerdict, 'UPDATED'>, string> = {
  INCORRECT_OLD_PWD: 'Old Password is incorrect!',
  PWD_EXIST: 'Password already used, Please! Choose a different password',
  PWD_USES_EMP_DETAILS: 'Employee Name and employee code cannot be used as password, select another password',
  PWD_USES_USER_DETAILS: 'User Name and User ID cannot be used as password, select another password',
  INVALID_PWD:
    'The password must contain at least one uppercase character, lowercase character, special character and a digit.',
};

/** Why the server does not take the password; the empty text when it has. */
async function setPassword(userId: string, password: string, old: string): Promise<string> {
  // The old password goes along as a digest, and only if there is one: spreading the empty text
  // adds no field.
  const data = {
    action: 'CHANGE_PASSWD',
    USER: userId,
    NEW_PASSWD: password,
    newPwdSHA256: passwordDigest(password),
    ...(old && { oldPwdSHA256: passwordDigest(old) }),
  };
  const answer = checkNull(await whileBusy(() => authenticate(data), 'Updating password'));
  const verdict = answer.toUpperCase() as PasswordVerdict;
  // Letter case doesn't matter, so "updated" counts as success. An answer outside the table, such
  // as "LOCKED", is shown as it came: " Server response [LOCKED]".
  return verdict === 'UPDATED' ? '' : (refusals[verdict] ?? ` Server response [${answer}]`);
}

/** Wherever the device kept the old password it keeps the new one. */
async function replaceKeptPassword(userId: string, password: string): Promise<void> {
  const digest = passwordDigest(password);
  await moveAnswers(userId, digest);
  const replace = async (name: string, value: string) => {
    // Writes only where a secret exists already, so a change of password never starts keeping one
    // for a user who had none kept.
    if (await nativeShell.readSecret(name)) await nativeShell.writeSecret(name, value);
  };
  // The two kinds of secret differ: under the user's name lies the password itself, under a
  // connection's name its digest. The connections are limited to this user, in any letter case, on
  // the current server, since his accounts on other servers keep their passwords.
  await replace(userId, password);
  for (const connection of await readConnections())
    if (equalsIgnoreCase(connection.curUser, userId) && connection.currhostUrl === VeltoConstants.loginHostUrl)
      await replace(keptPasswordName(connection), digest);
}

const passwordBox = (label: string, id: string, autocomplete: string) =>
  new SignInField(label, h('input', { id, class: 'passText', type: 'password', autocomplete, required: true }));

interface PasswordChange {
  userId: string;
  /** He proves himself by the old password, unless he has done so by a code. */
  asksOld: boolean;
  /** Tells what is wrong. */
  isValid(typed: NewPassword): Promise<boolean>;
}

/** Has the user set another password, and gives it. Null when he does not. */
export async function askNewPassword({ userId, asksOld, isValid }: PasswordChange): Promise<string | null> {
  const old = passwordBox('Old Password', 'old-password', 'current-password');
  const fresh = passwordBox('New Password', 'new-password', 'new-password');
  const confirmation = passwordBox('Confirm Password', 'confirm-password', 'new-password');
  // When the old password isn't asked, its box is not shown and stays empty, and setPassword then
  // sends no old digest.
  const boxes = asksOld ? [old, fresh, confirmation] : [fresh, confirmation];
  const password = await askInPopup({
    style: 'changePasswordPanel',
    autoHide: asksOld,
    content: [
      h('h2', { class: 'changePasswordHeading' }, 'Change Password'),
      // Password managers look for the user's name.
      h('input', { autocomplete: 'username', value: userId, hidden: true }),
      ...boxes.map(({ element }) => element),
    ],
    cancel: 'Cancel',
    accept: 'Submit',
    async onAccept() {
      const typed = { old: old.value, password: fresh.value.trim(), confirmation: confirmation.value.trim() };
      if (await isValid(typed)) {
        const refusal = await setPassword(userId, fresh.value, old.value);
        if (!refusal) return fresh.value;
        await VeltoAlertBox.getInstance().showAlert(refusal);
      }
      // Both new boxes are emptied for another try, while the old password stays as typed.
      fresh.value = confirmation.value = '';
      // Decided on the device, by comparing digests: a mistyped old password puts the selection
      // into its box, and with a correct one it goes to the new password.
      const isOldWrong = asksOld && passwordDigest(old.value) !== VeltoConstants.currentPassword;
      (isOldWrong ? old : fresh).control.select();
      throw new SignInRefused();
    },
  });
  if (password === null) return null;
  // Comes before the message, so the device is up to date even if the user leaves the message
  // open.
  await replaceKeptPassword(userId, password);
  await VeltoAlertBox.getInstance().showAlert('Password Updated Successfully');
  return password;
}

/** The signed-in user's way to another password. */
export async function addChangePasswordUI(): Promise<void> {
  const { userId, userName, userType, employeeCode, currentPassword, minPasswordLength: minLength } = VeltoConstants;
  const { firstName = '', middleName = '', lastName = '' } = signInSession.user ?? {};
  // Pairs of a text that the password is checked against and the message for it. For user type "E"
  // these are the parts of his name and the employee code, for others the user's name and id.
  const ownTexts: PasswordContext['ownTexts'] =
    userType === 'E'
      ? [
          [firstName, 'First Name cannot be used as password, select another password'],
          [middleName, 'Middle Name cannot be used as password, select another password'],
          [lastName, 'Last Name cannot be used as password, select another password'],
          [employeeCode, 'Employee code cannot be used in the password'],
        ]
      : [
          [userName, 'User Name cannot be used as password, select another password'],
          [userId, 'User code cannot be used in the password'],
        ];
  // currentPassword is a digest here, not the typed text. The context is fixed before the popup
  // opens, so each try is judged by the same values.
  const context = { currentPassword, minLength, language: navigator.language || 'en-US', ownTexts };
  const isValid = (typed: NewPassword) => isPassVaild(typed, context);
  const password = await askNewPassword({ userId, asksOld: true, isValid });
  // The stored answers have moved to keys made from the new digest, and lookups build their keys
  // from this value, so it must change as well. askNewPassword leaves that to its caller. After a
  // cancel, null keeps the old digest.
  if (password) VeltoConstants.currentPassword = passwordDigest(password);
}
