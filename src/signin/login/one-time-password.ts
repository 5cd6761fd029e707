/*
 * Signs a user in by a mobile number and a code sent to it, in two forms that replace each other
 * on one screen. The exported function chooses between this screen and the list of stored
 * connections. Once a code is sent, the second form waits for the phone's message and submits
 * itself as soon as its boxes are filled. A verified answer goes on to the sign-in steps, loaded
 * on demand, while a failed check leads back to the first form with the number still filled in.
 */
import { isScreenDefined, openScreen, VeltoGlobal, type AppScreen } from '../../base/index.ts';
import { readSignInAnswer, readVerifiedUser } from '../../contract/index.ts';
import { h, VeltoAlertBox } from '../../kit/index.ts';
import { failureText, tellFailure } from '../../net/index.ts';
import { deviceValue, lastSignIn } from '../../storage/index.ts';
import { Resources } from '../../styles/index.ts';
import { account, SignInRefused } from '../account/account.ts';
import { listConnectionKeys } from '../account/connections.ts';
import { storedPin } from '../account/pin.ts';
import { authenticateDevice } from '../account/requests.ts';
import { readOtpSMS } from '../forms/code-box.ts';
import { PinRow } from '../forms/pin-row.ts';
import { createLogo, StepScreen } from '../forms/step-screen.ts';
import './one-time-password.css';

/**
 * Replaces the PIN look of `PinRow` as a whole, so every property is needed. The count has to
 * agree with the "5 digit" in the row's label.
 */
const codeBoxes = { count: 5, style: 'otpVerf-digitBox', autocomplete: 'one-time-code', isSecret: false };
/** Milliseconds after which the user can type the code, even if the phone still waits for the message. */
const detectionTime = 5000;

/**
 * `submit` has to deal with its own failures, because the form accepts another submit only after
 * it resolves. `sendCode` and `verify` therefore catch their errors.
 */
function createForm(style: string, submit: () => Promise<void>, ...content: Node[]): HTMLFormElement {
  const form = h('form', { class: `otp-form ${style}` }, ...content);
  let isBusy = false;
  form.addEventListener('submit', async (event) => {
    // Comes before the busy check, or a dropped second submit would make the browser send the form
    // and load a page.
    event.preventDefault();
    // The last digit submits the form, and many users press Enter as well. The server accepts a code only once.
    if (isBusy) return;
    isBusy = true;
    await submit();
    isBusy = false;
  });
  return form;
}

/** Signs users in by their mobile number, and by a code that is sent to it. */
class OTPLogin extends StepScreen {
  private readonly alerts = VeltoAlertBox.getInstance();

  /** `startKey` is the key of the screen that opens after the sign-in. */
  constructor(startKey: string) {
    super('Velto', startKey);
    this.askNumber('');
  }

  override enter(): void {
    super.enter();
    // The constructor has already drawn the number form, but a box can't take the focus until it
    // is in the document.
    this.element.querySelector('input')?.focus();
  }

  private askNumber(lastNumber: string): void {
    const number = h('input', {
      id: 'otpMobileNumber',
      type: 'number',
      class: 'otpLogin-mobileNoTextBox',
      inputmode: 'tel',
      autocomplete: 'tel',
      enterkeyhint: 'go',
      required: true,
      value: lastNumber,
    });
    const proceed = async () => {
      // `sendCode` has already told the user of a failure, so the number is only selected for
      // retyping.
      if (await this.sendCode(number.value)) this.askCode(number.value);
      else number.select();
    };
    const form = createForm(
      'otpLogin',
      proceed,
      h('div', { class: 'otpLogin-logoPanel' }, h('div', { class: 'otpLogin-logoContainer' }, createLogo())),
      h('label', { for: number.id }, 'Mobile number'),
      number,
      h('p', {}, 'Enter your registered mobile number'),
      h('button', { class: 'otpLogin-button' }, 'Proceed'),
      h('p', {}, 'Terms & Conditions'),
      ...(account.isPinForgotten
        ? [h('button', { type: 'button', class: 'otpVerf-resend', onclick: () => this.leave() }, 'Cancel')]
        : []),
    );
    this.showStep('Velto', form, null);
    number.focus();
  }

  /** Goes back to the PIN, for a user who remembers it after all. */
  private leave(): void {
    account.isPinForgotten = false;
    this.goBack();
  }

  /** Sends a code to a mobile number. Returns false if none was sent, after it has told the user why. */
  private async sendCode(number: string): Promise<boolean> {
    try {
      // Only an exact "1" counts as sent. For "0-Unknown number" the user reads "Unknown number",
      // and whatever he replies, the result is false.
      const answer = (await authenticateDevice({ action: 'SEND_OTP', MOBILE_NO: number })).trim();
      if (answer === '1') await deviceValue('OTP_MOBILE_NUMBER').keep(number);
      // A refusal is "0", a separator and the reason.
      else if (answer.startsWith('0'))
        await this.alerts.showConfirm(`${answer.slice(2)}\nWould you like to try again ?`, 'Message');
      else await this.alerts.showAlert('Fail to send OTP');
      return answer === '1';
    } catch (error) {
      tellFailure(error);
      return false;
    }
  }

  private askCode(number: string): void {
    // `requestSubmit` fires the submit event, so a filled row passes the busy check like a press
    // of the button does.
    const row = new PinRow('Enter 5 digit OTP', () => form.requestSubmit(), codeBoxes);
    const detection = h(
      'div',
      { role: 'status' },
      h('div', { class: 'feed-loading-panel' }, h('div', { class: 'loading-effect' })),
      'Detecting OTP',
    );
    // A message after 2 seconds ends the wait at once. One after 8 seconds finds the boxes open
    // since the fifth, and replaces what was typed.
    const startOTPDetection = async () => {
      detection.hidden = row.enabled = false;
      const message = readOtpSMS();
      await Promise.race([message, new Promise((resolve) => setTimeout(resolve, detectionTime))]);
      // Precedes `clear`, which focuses the first box: inputs of a disabled fieldset can't take
      // the focus.
      row.enabled = true;
      row.clear();
      const code = await message;
      detection.hidden = true;
      // By now the user may have aborted or gone on to another step, and then a late code is
      // dropped.
      if (!code || !form.isConnected) return;
      row.value = code;
      // Setting values from code fires no input event, so the row doesn't report itself as filled.
      form.requestSubmit();
    };
    // If sending fails, the digits typed so far stay, since only a new detection clears them.
    const resend = async () => (await this.sendCode(number)) && startOTPDetection();
    const form = createForm(
      'otpVerf',
      () => this.verify(row, number),
      h(
        'div',
        { class: 'otpVerf-headerPanel' },
        h('button', { type: 'button', class: 'otpVerf-abort', onclick: () => this.askNumber(number) }, 'Abort'),
        h('h1', { class: 'otpVerf-header' }, 'OTP Verification'),
      ),
      h('img', { class: 'otpVerf-image', src: Resources.otpImage.uri, alt: '' }),
      h('strong', { class: 'otpVerf-number' }, number),
      h('span', {}, 'Verify User Account'),
      row.element,
      detection,
      h('button', { id: 'verifyButton-id', class: 'otpLogin-button' }, 'Verify'),
      h(
        'p',
        {},
        h('span', { class: 'otp-inlineBlock' }, "Didn't recieve OTP ?"),
        h('button', { type: 'button', class: 'otp-inlineBlock otpVerf-resend', onclick: resend }, 'Resend'),
      ),
    );
    this.showStep('OTP Verification', form, null);
    void startOTPDetection();
  }

  private async verify(row: PinRow, number: string): Promise<void> {
    // The button and Enter can submit a row that is partly empty; no request is spent on it.
    if (!row.isComplete) {
      await this.alerts.showAlert('Please enter the OTP');
      return row.focusEmpty();
    }
    try {
      // Awaited inside the `try`, so a refusal or a failure in the later sign-in steps also ends
      // at the number form.
      await this.onVerifyResponseReceived(await authenticateDevice({ action: 'VERIFY_OTP', OTP: row.value }));
    } catch (error) {
      const message = failureText(error);
      if (message) await this.alerts.showAlert(message);
      // Follows even when there is no message to show. The user then has to have a new code sent.
      this.askNumber(number);
    }
  }

  private async onVerifyResponseReceived(text: string): Promise<void> {
    const user = readVerifiedUser(text);
    if (user) return (await import('../steps/sign-in.ts')).signInVerified(this, user);
    const isWrong = readSignInAnswer(text).deviceStatus === 'INVALID_OTP';
    throw new SignInRefused(isWrong ? 'You have entered wrong OTP' : 'Authentication failed');
  }
}

/** Opens the sign-in by a code, or the stored connections if the user has a PIN. */
export async function openOTPLogin(startKey = ''): Promise<AppScreen> {
  const pin = await storedPin(lastSignIn.userName.text).read();
  const { needsCode } = account;
  // The request for a code holds for one opening only, so it is reset before either way is taken.
  // It outweighs a stored PIN.
  account.needsCode = false;
  if (!pin || needsCode) return new OTPLogin(startKey);
  const startsAtDashboard = !VeltoGlobal.getInstance().hasRedirect() && isScreenDefined('dashboard');
  // A given key wins. Without one, the dashboard follows if it is defined and no redirect is
  // pending; otherwise the key stays empty.
  const nextKey = startKey || (startsAtDashboard ? 'M_Dashboard' : '');
  return openScreen('connections', 'Velto Applications', await listConnectionKeys(), nextKey);
}
