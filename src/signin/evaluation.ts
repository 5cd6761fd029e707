import { whileBusy } from '../base/index.ts';
import { readSignInAnswer, type SignInAnswer } from '../contract/index.ts';
import { h, VeltoAlertBox } from '../kit/index.ts';
import { createCustomPopup, showRecommendedMessagePanel } from './app-updates.ts';
import { askInPopup } from './question-popup.ts';
import { ask, authenticateDevice, credentials, registerDevice } from './requests.ts';
import { SignInRefused } from './session.ts';
import { createCodeBox } from './sms.ts';

export interface Accepted {
  answer: SignInAnswer;
  /** As it came, for the sign-in without a network. */
  text: string;
}

const refusals = {
  '': 'Authentication failed',
  INVALID: 'Invalid user id and/or password. Please enter valid user id and password',
  RESIGNED: 'Employee is resigned !',
  NO_JOIN_DATE: 'You are not allowed to login, Employee join date is empty !',
};
const approvalPending = 'This device approval is pending from admin.';

/** Why the server does not let the user or the device in; the empty text when it does, or may yet. */
export function refusalOf(answer: SignInAnswer): string {
  if (answer.justLockedAfter)
    return `Your Password has been blocked since it was wrongly entered ${answer.justLockedAfter} times new password is sent to your email/mobile`;
  if (answer.lockedAfter)
    return (
      `Your account is locked temporarily due to a password wrongly entered more than ${answer.lockedAfter} times. ` +
      'Your new password has been sent to your email/mobile! ' +
      'So please login with a password sent on your email/mobile and unlock your account.'
    );
  if (answer.status !== 'ACCEPTED') return refusals[answer.status] ?? refusals[''];
  if (answer.deviceStatus !== 'NOT_REGISTERED') return '';
  if (answer.approvalPending === 'Y') return approvalPending;
  return answer.strictlyEnforced === 'Y' ? 'Only registered device is allow to login' : '';
}

/** Goes through what the server's answer asks for, until the user is in. */
export async function evaluate(text: string): Promise<Accepted> {
  const answer = readSignInAnswer(text);
  const refusal = refusalOf(answer);
  if (refusal) throw new SignInRefused(refusal, answer.status === 'INVALID' ? 'password' : undefined);
  if (answer.deviceStatus === 'NOT_REGISTERED') await askForApproval(answer);
  if (answer.deviceStatus === 'VERIFY') return evaluate(await verifyDevice());
  if (answer.upgradeMessage) {
    await createCustomPopup(answer.upgradeMessage);
    throw new SignInRefused(answer.upgradeMessage);
  }
  if (answer.otherSession === 'Y') await endOtherSession(answer);
  if (answer.recommendedMessage && !(await showRecommendedMessagePanel(answer.recommendedMessage)))
    throw new SignInRefused();
  return { answer, text };
}

async function askForApproval({ deviceDetails }: SignInAnswer): Promise<never> {
  const wanted = await VeltoAlertBox.getInstance().showConfirm(
    'This is not a registered device. Admin approval is required to use this request for approval?',
  );
  if (wanted) await registerDevice(deviceDetails);
  throw new SignInRefused(wanted ? approvalPending : '');
}

/** The answer to the right code. */
async function verifyDevice(): Promise<string> {
  const code = createCodeBox();
  const active = h('input', { type: 'checkbox', checked: true });
  const answer = await askInPopup({
    content: [
      h('p', { class: 'otpHeading' }, 'Verification code sent on your registered Mobile No.'),
      code,
      h('label', {}, active, ' Keep this device active'),
    ],
    cancel: 'Cancel',
    accept: 'Verify',
    async onAccept() {
      if (!code.value.trim()) throw new Error('Please enter the OTP');
      const data = { ...credentials(), action: 'VERIFY_USER_DEVICE', DEVICE_VER_CODE: code.value.trim() };
      const text = await authenticateDevice(data);
      if (readSignInAnswer(text).deviceStatus !== 'INVALID_OTP') return text;
      code.select();
      throw new Error('You have entered wrong OTP');
    },
  });
  if (answer !== null) return answer;
  await authenticateDevice({ ...credentials(), action: 'CANCEL_DEVICE_VREFN' }, active.checked);
  throw new SignInRefused();
}

async function endOtherSession({ otherSessionId }: SignInAnswer): Promise<void> {
  const confirmed = await VeltoAlertBox.getInstance().showConfirm(
    'You are signed in on another device. Do you want to end that session and go on here?',
  );
  if (!confirmed) throw new SignInRefused();
  if (!otherSessionId) return;
  const parameters = { mobileSessionId: otherSessionId, action: 'REMOVE_MOBILE_SESSION' };
  await whileBusy(() => ask('AuthenticateServlet', parameters), 'Removing mobile session');
}
