import { debugLog, messageOf } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { h } from '../../kit/index.ts';

/** Returns the code from the next text message for this app; empty if the phone doesn't let the app read it. */
export async function readOtpSMS(): Promise<string> {
  try {
    const message = await nativeShell.exec<string>('smsretiever', 'startSmsRetriever');
    return /\w*\d\w*/.exec(message)?.[0] ?? '';
  } catch (error) {
    debugLog(`No code was read: ${messageOf(error)}`);
    return '';
  }
}

/** The box for a code that was sent to the user. If the phone reads the message, the form is submitted at once. */
export function createCodeBox(message?: Promise<string>): HTMLInputElement {
  const box = h('input', {
    id: 'otpTxtBox',
    class: 'otpTextBox',
    inputmode: 'numeric',
    autocomplete: 'one-time-code',
    enterkeyhint: 'go',
    placeholder: 'Enter verification code',
    'aria-label': 'Verification code',
  });
  void message?.then((code) => {
    if (!code || !box.isConnected) return;
    box.value = code;
    box.form?.requestSubmit();
  });
  return box;
}
