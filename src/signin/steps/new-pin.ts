import { equalsIgnoreCase, messageOf, VeltoConstants } from '../../base/index.ts';
import { h, VeltoAlertBox, VeltoPopupPanel, Widget } from '../../kit/index.ts';
import { account } from '../account/account.ts';
import { keepPassword } from '../account/connections.ts';
import { declinePin, isPin, savePin, storedPin } from '../account/pin.ts';
import { askOnScreen, type SignInScreen } from '../forms/ask-on-screen.ts';
import { PinRow } from '../forms/pin-row.ts';

/** Messages for a wrong confirmation, by the occasion. */
const complaints = {
  first: { incomplete: 'Please Enter 4-digit PIN', different: 'PIN NOT MATCHED' },
  change: { incomplete: 'Please Enter 4-digit PIN.', different: 'PIN not matched.' },
  forgotten: { incomplete: 'Please Enter 4-digit PIN.', different: 'PIN not Matched.' },
};

interface NewPinOptions {
  purpose: keyof typeof complaints;
  /** Digest of the old PIN, which the user has to enter first. */
  current?: string;
  /** The caller places it on the screen. */
  submit: HTMLButtonElement;
  onPin(pin: string): unknown;
}

interface Step {
  row: PinRow;
  /** Message for a row that isn't full. If it is empty, nothing is said. */
  incomplete: string;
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
    const fresh = this.addStep('Enter PIN', '', (pin) => (current && isPin(pin, current) ? 'PIN Already Used.' : ''));
    this.addStep('Confirm PIN', incomplete, (pin) => (pin === fresh.value ? '' : different));
    this.element.append(this.message);
    submit.setAttribute('form', this.element.id);
    this.listen(this.element, 'submit', (event) => {
      event.preventDefault();
      void this.submit();
    });
  }

  private addStep(label: string, incomplete: string, complaintOf: Step['complaintOf']): PinRow {
    const at = this.steps.length;
    const row = new PinRow(label, () => void this.judge(at));
    row.enabled = at === 0;
    this.steps.push({ row, incomplete, complaintOf });
    this.element.append(row.element);
    return row;
  }

  reset(): void {
    for (const { row } of this.steps.toReversed()) {
      row.clear();
      row.enabled = row === this.steps[0]!.row;
    }
  }

  /** Moves on to the next row, or says what is wrong with this one. */
  private async judge(at: number, incomplete = this.steps[at]!.incomplete): Promise<void> {
    const { row, complaintOf } = this.steps[at]!;
    const complaint = row.isComplete ? complaintOf(row.value) : incomplete;
    await this.tell(complaint);
    const next = this.steps[at + 1]?.row;
    if (complaint) row.clear();
    else if (!row.isComplete) row.focusEmpty();
    else if (next) {
      next.enabled = true;
      next.clear();
    } else this.options.submit.focus();
  }

  private async submit(): Promise<void> {
    const wrong = this.steps.findIndex(({ row, complaintOf }) => !row.isComplete || complaintOf(row.value));
    if (wrong >= 0) return this.judge(wrong, complaints[this.options.purpose].incomplete);
    try {
      await this.options.onPin(this.steps.at(-1)!.row.value);
    } catch (error) {
      await this.tell(messageOf(error));
    }
  }

  private async tell(message: string): Promise<void> {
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

type PopupOptions = Pick<NewPinOptions, 'purpose' | 'current'> & { onSaved?(): unknown };

function openPopup(heading: string, userId: string, { onSaved, ...options }: PopupOptions): VeltoPopupPanel {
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
      await savePin(userId, pin);
      await onSaved?.();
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

/** For a user who has forgotten his PIN and signed in with his password. */
export const generateNewPin = (userId: string): VeltoPopupPanel =>
  openPopup('Generate New PIN', userId, { purpose: 'forgotten' });

/** For the signed-in user's panel. A mode with "Change" in it asks for the present PIN first. */
export async function openPinPopup(mode: string): Promise<void> {
  const { userId } = VeltoConstants;
  const changes = mode.includes('Change');
  const popup = openPopup(mode, userId, {
    purpose: changes ? 'change' : 'first',
    current: changes ? await storedPin(userId).read() : '',
    // A PIN only works together with the stored password.
    onSaved: () => keepPassword(account.connection),
  });
  const { clientWidth, clientHeight } = document.documentElement;
  const isTallPhone = equalsIgnoreCase(navigator.platform, 'iPhone') && clientHeight > 800 && clientWidth > 370;
  // At the top of the screen the keyboard doesn't cover it.
  popup.placeAt((clientWidth - popup.element.offsetWidth) / 2, isTallPhone ? 49 : 29);
}
