/*
 * Leads a user without a password from the sign-in form to a new one. The form and the network are
 * checked first, then the server sends a code, and the right code yields the data for
 * `askNewPassword`. Cancelling the code popup ends the process with no password changed.
 */
import { VeltoConstants } from '../../base/index.ts';
import { readPasswordReset, wrongCode, type PasswordReset } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { isNetworkPoor } from '../../net/index.ts';
import { lastSignIn } from '../../storage/index.ts';
import { SignInRefused } from '../account/account.ts';
import { checkResetPassword } from '../account/password-rules.ts';
import { authenticate, readConfirmation } from '../account/requests.ts';
import { createCodeBox, readOtpSMS } from '../forms/code-box.ts';
import type { SignInEntry } from '../forms/credential-form.ts';
import { askInPopup } from '../forms/question-popup.ts';
import { askNewPassword } from './change-password.ts';

/** Checks the form, then sends the user a code. */
export async function startForgotPassword({ userId, hostUrl }: SignInEntry): Promise<void> {
  if (!userId) throw new SignInRefused('Please enter valid User ID', 'user');
  if (!hostUrl) throw new SignInRefused('Please enter valid server URL', 'server');
  if (await isNetworkPoor()) throw new SignInRefused('Poor Network');
  // Must be set before the password changes: `replaceStoredPassword` compares `loginHostUrl` with
  // each stored connection to find the passwords to replace.
  VeltoConstants.hostUrl = VeltoConstants.loginHostUrl = hostUrl;
  await lastSignIn.hostUrl.keep(hostUrl);
  await new VeltoForgotPassword(userId).start();
}

/** Lets a user who has entered a code set a new password. */
class VeltoForgotPassword {
  constructor(private readonly userId: string) {}

  async start(): Promise<void> {
    // Called before the code is requested, so that a quick message isn't missed. The promise is
    // not awaited here but handed to the code box, so the user can type the code meanwhile.
    const message = readOtpSMS();
    const words = await this.requestCode();
    const reset = await this.drawEnterOTPScreen(message, words);
    if (!reset) return;
    // "8" gives 8; a text that doesn't start with a number gives NaN, which becomes 0.
    const minLength = Number.parseInt(reset.minLength, 10) || 0;
    // With `asksOld` false the old password's field isn't shown and stays empty, so `setPassword`
    // sends no `oldPwdSHA256`.
    await askNewPassword({
      userId: reset.userCode || this.userId,
      asksOld: false,
      check: (typed) => checkResetPassword(typed, minLength),
    });
  }

  /** Has the server send a code. Returns its own sentence about that, if there is one. */
  private async requestCode(): Promise<string> {
    const { applicationHashCode } = VeltoConstants;
    // `APP_HASH` is left out entirely when there is no hash, rather than sent empty.
    const data = {
      action: 'FORGOTPASSWORD',
      USER: this.userId,
      EDITOR: 'MOBILE',
      ...(applicationHashCode && { APP_HASH: applicationHashCode }),
    };
    // The data are sent twice, because some servers read them from the address, and others from the body.
    return readConfirmation(await authenticate(data, data));
  }

  private drawEnterOTPScreen(message: Promise<string>, words: string): Promise<PasswordReset | null> {
    const code = createCodeBox(message);
    code.required = true;
    return askInPopup({
      content: [
        h('p', { class: 'otpHeading' }, words || 'Verification code sent on your registered Mobile no/ Mail Id'),
        code,
      ],
      cancel: 'Cancel',
      accept: 'Verify',
      onAccept: () => this.verify(code),
    });
  }

  private async verify(code: HTMLInputElement): Promise<PasswordReset> {
    const answer = await authenticate({ action: 'VERIFY_FORGOT_OTP', USER: this.userId, OTP: code.value.trim() });
    // Case and surrounding spaces in the answer don't matter for this comparison. Any other answer
    // goes to `readPasswordReset`, whose result `start` uses for the user and the minimum length.
    if (answer.trim().toUpperCase() !== wrongCode) return readPasswordReset(answer);
    code.select();
    throw new Error('You have entered wrong OTP');
  }
}
