import { debugLog, messageOf } from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import { h } from '../kit/index.ts';

/** The code of the next text message for this app; the empty text where the phone does not hand one over. */
export async function readOtpSMS(): Promise<string> {
  try {
    const message = await nativeShell.exec<string>('smsretiever', 'startSmsRetriever');
    return /\w*\d\w*/.exec(message)?.[0] ?? '';
  } catch (error) {
    debugLog(`No code was read: ${messageOf(error)}`);
    return '';
  }
}

/** Asks for a code that is on its way to the user. What the phone reads of it answers at once. */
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
