import { checkNull, equalsIgnoreCase, messageOf, VeltoConstants, whileBusy, writeLog } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { passwordDigest, type PasswordVerdict } from '../../contract/index.ts';
import { h, VeltoAlertBox } from '../../kit/index.ts';
import { isOffline, SuiteFailure } from '../../net/index.ts';
import { account, SignInRefused } from '../account/account.ts';
import { keptPasswordName, readConnections } from '../account/connections.ts';
import { moveAnswers } from '../account/stored-answers.ts';
import {
  isPassVaild,
  oldIsWrong,
  OldPasswordWrong,
  type NewPassword,
  type PasswordContext,
} from '../account/password-rules.ts';
import { authenticate } from '../account/requests.ts';
import { SignInField } from '../forms/fields.ts';
import { askInPopup } from '../forms/question-popup.ts';
import './change-password.css';

const refusals: Record<Exclude<PasswordVerdict, 'UPDATED' | 'INCORRECT_OLD_PWD'>, string> = {
  PWD_EXIST: 'Password already used, Please! Choose a different password',
  PWD_USES_EMP_DETAILS: 'Employee Name and employee code cannot be used as password, select another password',
  PWD_USES_USER_DETAILS: 'User Name and User ID cannot be used as password, select another password',
  INVALID_PWD:
    'The password must contain at least one uppercase character, lowercase character, special character and a digit.',
};

/** Adds that the new password may count already, if the answer is lost after the request was sent. */
function tellUnclear(error: unknown): never {
  if (!(error instanceof SuiteFailure) || !['network', 'answer', 'unclear'].includes(error.reason) || isOffline())
    throw error;
  const words = 'The server has not answered. Your new password may count already: please sign in with it next time.';
  throw new SuiteFailure('unclear', { words });
}

/** Sets a new password on the server. Throws if the server refuses it. */
async function setPassword(userId: string, password: string, oldPassword: string): Promise<void> {
  const data = {
    action: 'CHANGE_PASSWD',
    USER: userId,
    NEW_PASSWD: password,
    newPwdSHA256: passwordDigest(password),
    ...(oldPassword && { oldPwdSHA256: passwordDigest(oldPassword) }),
  };
  const answer = checkNull(await whileBusy(() => authenticate(data), 'Updating password').catch(tellUnclear));
  const verdict = answer.toUpperCase() as PasswordVerdict;
  if (verdict === 'INCORRECT_OLD_PWD') throw new OldPasswordWrong(oldIsWrong);
  if (verdict !== 'UPDATED') throw new SignInRefused(refusals[verdict] ?? ` Server response [${answer}]`);
}

/** Replaces the old password wherever the device has stored it. */
async function replaceStoredPassword(userId: string, password: string): Promise<void> {
  const digest = passwordDigest(password);
  await moveAnswers(userId, digest);
  const replace = async (name: string, value: string) => {
    if (await nativeShell.readSecret(name)) await nativeShell.writeSecret(name, value);
  };
  await replace(userId, password);
  for (const connection of await readConnections())
    if (equalsIgnoreCase(connection.curUser, userId) && connection.currhostUrl === VeltoConstants.loginHostUrl)
      await replace(keptPasswordName(connection), digest);
}

const passwordBox = (label: string, id: string, autocomplete: string) =>
  new SignInField(label, h('input', { id, class: 'passText', type: 'password', autocomplete, required: true }));

interface PasswordChange {
  userId: string;
  /** Whether the user has to enter his old password. He does not after a forgotten one, for which he entered a code. */
  asksOld: boolean;
  /** Throws if the new password breaks a rule. */
  check(typed: NewPassword): void;
}

/** Asks the user for a new password and sets it. Null if he cancels. */
export async function askNewPassword({ userId, asksOld, check }: PasswordChange): Promise<string | null> {
  const oldField = passwordBox('Old Password', 'old-password', 'current-password');
  const newField = passwordBox('New Password', 'new-password', 'new-password');
  const confirmation = passwordBox('Confirm Password', 'confirm-password', 'new-password');
  const boxes = asksOld ? [oldField, newField, confirmation] : [newField, confirmation];
  const password = await askInPopup({
    style: 'changePasswordPanel',
    // A click outside the popup must not cost the user the code that he has entered.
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
      const typed = { oldPassword: oldField.value, password: newField.value, confirmation: confirmation.value };
      try {
        check(typed);
        await setPassword(userId, newField.value, oldField.value);
        return newField.value;
      } catch (error) {
        if (error instanceof SignInRefused) {
          newField.value = confirmation.value = '';
          (error instanceof OldPasswordWrong ? oldField : newField).control.select();
        }
        throw error;
      }
    },
  });
  if (password === null) return null;
  // The server has the new password by now. If the device cannot replace the old one, the user types the new one at his
  // next sign-in.
  await replaceStoredPassword(userId, password).catch((error) =>
    writeLog(`An old password stays: ${messageOf(error)}`),
  );
  await VeltoAlertBox.getInstance().showAlert('Password Updated Successfully');
  return password;
}

/** Lets the signed-in user change his password. */
export async function addChangePasswordUI(): Promise<void> {
  const { userId, userName, userType, employeeCode, currentPassword, minPasswordLength: minLength } = VeltoConstants;
  const { firstName = '', middleName = '', lastName = '' } = account.user ?? {};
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
  const context = { currentDigest: currentPassword, minLength, language: navigator.language || 'en-US', ownTexts };
  const check = (typed: NewPassword) => isPassVaild(typed, context);
  const password = await askNewPassword({ userId, asksOld: true, check });
  if (password) VeltoConstants.currentPassword = passwordDigest(password);
}
