import { equalsIgnoreCase, messageOf, VeltoConstants, writeLog } from '../../base/index.ts';
import { h, VeltoAlertBox, VeltoPopupPanel, Widget } from '../../kit/index.ts';
import { account } from '../account/account.ts';
import { keepPassword } from '../account/connections.ts';
import { declinePin, isPin, savePin, storedPin } from '../account/pin.ts';
import { askOnScreen, type SignInScreen } from '../forms/ask-on-screen.ts';
import { PinRow } from '../forms/pin-row.ts';

/** Messages for a wrong confirmation: of the first PIN, of a changed PIN, and of one that replaces a forgotten PIN. */
const complaints = {
  first: { incomplete: 'Please Enter 4-digit PIN', different: 'PIN NOT MATCHED' },
  change: { incomplete: 'Please Enter 4-digit PIN.', different: 'PIN not matched.' },
  forgotten: { incomplete: 'Please Enter 4-digit PIN.', different: 'PIN not Matched.' },
};

interface NewPinOptions {
  purpose: keyof typeof complaints;
  /** Digest of the old PIN, which the user has to enter first. */
  current?: string;
  /** The button that submits the form. The caller puts it on the screen. */
  submit: HTMLButtonElement;
  onPin(pin: string): unknown;
}

interface Step {
  row: PinRow;
  /** Message for a row that isn't full; empty for none. */
  incomplete: string;
  /** Returns what is wrong with the entered PIN; empty if it is right. */
  complaintOf(pin: string): string;
}

/**
 * Asks for the old PIN, if there is one, and twice for the new one. Each row is enabled when the one before is right.
 */
class NewPinForm extends Widget<HTMLFormElement> {
  private readonly message = h('p', { class: 'errlabel', role: 'alert' });
  private readonly steps: Step[] = [];

  constructor(private readonly options: NewPinOptions) {
    super(h('form', { id: 'new-pin', class: 'pin-setup' }));
    const { purpose, current, submit } = options;
    const { incomplete, different } = complaints[purpose];
    if (current)
      this.addStep('Current PIN', 'Please Enter 4-Digit PIN.', (pin) => (isPin(pin, current) ? '' : 'Incorrect PIN.'));
    const newPin = this.addStep('Enter PIN', '', (pin) => (current && isPin(pin, current) ? 'PIN Already Used.' : ''));
    this.addStep('Confirm PIN', incomplete, (pin) => (pin === newPin.value ? '' : different));
    this.element.append(this.message);
    submit.setAttribute('form', this.element.id);
    this.listen(this.element, 'submit', (event) => {
      event.preventDefault();
      void this.submit();
    });
  }

  private addStep(label: string, incomplete: string, complaintOf: Step['complaintOf']): PinRow {
    const index = this.steps.length;
    const row = new PinRow(label, () => void this.checkRow(index));
    row.enabled = index === 0;
    this.steps.push({ row, incomplete, complaintOf });
    this.element.append(row.element);
    return row;
  }

  reset(): void {
    // Clearing a row moves the focus to it, so the first row comes last.
    for (const { row } of this.steps.toReversed()) {
      row.clear();
      row.enabled = row === this.steps[0]!.row;
    }
  }

  /** Moves on to the next row, or shows what is wrong with this one. */
  private async checkRow(index: number, incomplete = this.steps[index]!.incomplete): Promise<void> {
    const { row, complaintOf } = this.steps[index]!;
    const complaint = row.isComplete ? complaintOf(row.value) : incomplete;
    await this.showMessage(complaint);
    const next = this.steps[index + 1]?.row;
    if (complaint) row.clear();
    else if (!row.isComplete) row.focusEmpty();
    else if (next) {
      next.enabled = true;
      next.clear();
    } else this.options.submit.focus();
  }

  private async submit(): Promise<void> {
    const wrong = this.steps.findIndex(({ row, complaintOf }) => !row.isComplete || complaintOf(row.value));
    if (wrong >= 0) return this.checkRow(wrong, complaints[this.options.purpose].incomplete);
    try {
      await this.options.onPin(this.steps.at(-1)!.row.value);
    } catch (error) {
      await this.showMessage(messageOf(error));
    }
  }

  private async showMessage(message: string): Promise<void> {
    if (message && this.options.purpose === 'forgotten') await VeltoAlertBox.getInstance().showAlert(message);
    else this.message.textContent = message;
  }
}

/** Asks for a PIN after the first sign-in. */
export async function generatePin(screen: SignInScreen, userId: string): Promise<void> {
  const pin = await askOnScreen<string>(screen, 'Generate New PIN', (answer) => {
    const submit = h('button', { class: 'doneButtonIcon icon-tick' }, 'Submit');
    const { element } = new NewPinForm({ purpose: 'first', submit, onPin: answer });
    return { content: element, confirm: submit, cancel: 'Not now' };
  });
  await (pin ? savePin(userId, pin) : declinePin(userId));
}

/**
 * Saves a new PIN together with the password that it stands for. Rejects if the phone cannot store both; then the old
 * PIN holds.
 */
async function replacePin(userId: string, pin: string): Promise<void> {
  const stored = storedPin(userId);
  const before = await stored.find();
  await savePin(userId, pin);
  try {
    await keepPassword(account.connection);
  } catch (error) {
    writeLog(`The password is not kept: ${messageOf(error)}`);
    await (before === null ? stored.remove() : stored.save(before));
    throw new Error('This phone cannot store your password now, so there is no new PIN. Please try again later.', {
      cause: error,
    });
  }
}

type PopupOptions = Pick<NewPinOptions, 'purpose' | 'current'>;

function openPopup(heading: string, userId: string, options: PopupOptions): VeltoPopupPanel {
  // The popup has a close button, and dims the page.
  const popup = new VeltoPopupPanel(true, false, '', true);
  popup.element.classList.add('pin-popup');
  const button = (id: string, style: string, text: string) =>
    h('button', { id: `VeltoApplication_${id}_Button`, class: `pinButton ${style}` }, text);
  const submit = button('Change_Pin_Submit', 'greenPinBtn', 'Submit');
  const reset = button('Reset_Pin', 'redPinBtn', 'Reset');
  const form = new NewPinForm({
    ...options,
    submit,
    async onPin(pin) {
      await replacePin(userId, pin);
      popup.hide();
      await VeltoAlertBox.getInstance().showAlert('New PIN Generated Successfully.');
    },
  });
  reset.type = 'button';
  form.listen(reset, 'click', () => form.reset());
  form.element.prepend(h('h2', { class: 'changePasswordHeading' }, heading));
  form.element.append(h('div', { class: 'pin-buttons' }, reset, submit));
  popup.setContent(form);
  popup.show();
  form.reset();
  return popup;
}

/** Asks for a new PIN after the user has forgotten his old one and signed in without it. */
export const generateNewPin = (userId: string): VeltoPopupPanel =>
  openPopup('Generate New PIN', userId, { purpose: 'forgotten' });

/** Asks the signed-in user for a PIN. The mode is the popup's title; with "Change" in it, the old PIN comes first. */
export async function openPinPopup(mode: string): Promise<void> {
  const { userId } = VeltoConstants;
  const changes = mode.includes('Change');
  const popup = openPopup(mode, userId, {
    purpose: changes ? 'change' : 'first',
    current: changes ? await storedPin(userId).read() : '',
  });
  const { clientWidth, clientHeight } = document.documentElement;
  const isTallPhone = equalsIgnoreCase(navigator.platform, 'iPhone') && clientHeight > 800 && clientWidth > 370;
  // The popup stands at the top of the screen, where the keyboard doesn't cover it.
  popup.placeAt((clientWidth - popup.element.offsetWidth) / 2, isTallPhone ? 49 : 29);
}
