/*
 * Takes the server's sign-in answer through a fixed series of checks, and either returns it as
 * accepted or throws `SignInRefused`. A device that needs a code brings in a second answer, which
 * goes through the same checks from the start. The remaining checks may ask the user something,
 * and declining ends the sign-in.
 */
import { whileBusy } from '../../base/index.ts';
import { readSignInAnswer, type SignInAnswer } from '../../contract/index.ts';
import { h, VeltoAlertBox } from '../../kit/index.ts';
import { SignInRefused } from '../account/account.ts';
import { approvalPending, isPasswordRefused, refusalOf } from '../account/refusals.ts';
import { ask, authenticateDevice, credentials, registerDevice } from '../account/requests.ts';
import { createCodeBox } from '../forms/code-box.ts';
import { askInPopup } from '../forms/question-popup.ts';
import { createCustomPopup, showRecommendedMessagePanel } from './app-updates.ts';

/**
 * Both members come from the same response. After a device check that is the later one, not the
 * text first given to `evaluate`.
 */
export interface Accepted {
  answer: SignInAnswer;
  /** The server's answer as text, which is stored for a sign-in without a network. */
  text: string;
}

/** Asks the questions that the server's answer demands, until the user is accepted. */
export async function evaluate(text: string): Promise<Accepted> {
  const answer = readSignInAnswer(text);
  const refusal = refusalOf(answer);
  if (refusal) throw new SignInRefused(refusal, isPasswordRefused(answer) ? 'password' : undefined);
  // `askForApproval` throws whether or not the user agrees, so no later check runs for an
  // unregistered device.
  if (answer.deviceStatus === 'NOT_REGISTERED') await askForApproval(answer);
  if (answer.deviceStatus === 'VERIFY') return evaluate(await verifyDevice());
  // A demanded upgrade ends the sign-in whichever button the user taps. It comes before the
  // question about the other session, so that session isn't ended for an app that can't go on.
  if (answer.upgradeMessage) {
    await createCustomPopup(answer.upgradeMessage);
    throw new SignInRefused(answer.upgradeMessage);
  }
  if (answer.otherSession === 'Y') await endOtherSession(answer);
  // "Later" gives true and the sign-in goes on. "Ok" opens the store and ends it without a
  // message.
  if (answer.recommendedMessage && !(await showRecommendedMessagePanel(answer.recommendedMessage)))
    throw new SignInRefused();
  return { answer, text };
}

async function askForApproval({ deviceDetails }: SignInAnswer): Promise<never> {
  const isConfirmed = await VeltoAlertBox.getInstance().showConfirm(
    'This is not a registered device. Admin approval is required to use this request for approval?',
  );
  if (isConfirmed) await registerDevice(deviceDetails);
  throw new SignInRefused(isConfirmed ? approvalPending : '');
}

/** Asks for the code that was sent to the user. Returns the server's answer to the right one. */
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
      // Only INVALID_OTP counts as a wrong code here. Another refusal in the answer is returned as
      // text, and `evaluate` finds it through `refusalOf`.
      if (!text.trim() || !readSignInAnswer(text).deviceStatus.includes('INVALID_OTP')) return text;
      code.select();
      throw new Error('You have entered wrong OTP');
    },
  });
  if (answer === '') throw new SignInRefused('Authentication failed');
  if (answer !== null) return answer;
  await authenticateDevice({ ...credentials(), action: 'CANCEL_DEVICE_VREFN' }, active.checked);
  throw new SignInRefused();
}

async function endOtherSession({ otherSessionId }: SignInAnswer): Promise<void> {
  const confirmed = await VeltoAlertBox.getInstance().showConfirm(
    'You are signed in on another device. Do you want to end that session and go on here?',
  );
  if (!confirmed) throw new SignInRefused();
  // Without an id there is no session to name to the server, so the sign-in simply goes on.
  if (!otherSessionId) return;
  const parameters = { mobileSessionId: otherSessionId, action: 'REMOVE_MOBILE_SESSION' };
  await whileBusy(() => ask('AuthenticateServlet', parameters), 'Removing mobile session');
}
