import { DialogPopup, h } from '../../kit/index.ts';
import { failureText } from '../../net/index.ts';
import { moveOnEnter } from './fields.ts';

interface Question<T> {
  /** A style class that the popup gets in addition to the usual ones. */
  style?: string;
  /** A click anywhere else cancels. */
  autoHide?: boolean;
  content: (Node | string)[];
  cancel: string;
  accept: string;
  /** If it throws, the popup stays open and shows the message. */
  onAccept(): T | Promise<T>;
}

/** Shows a question with its own fields in a popup. Returns what `onAccept` returns; null when the user cancels. */
export function askInPopup<T>(question: Question<T>): Promise<T | null> {
  const { style = '', autoHide = false, content, cancel, accept, onAccept } = question;
  const popup = new DialogPopup({ style: `poupPanel enterOTPPanel ${style}`, glass: 'bgGlass' }, autoHide);
  const error = h('p', { class: 'errlabel', role: 'alert' });
  const cancelButton = h('button', { type: 'button', class: 'cancelOTP', onclick: () => popup.hide() }, cancel);
  const acceptButton = h('button', { id: 'verifyOTP', class: 'doneOTP' }, accept);
  const buttons = h('div', { class: 'cancelVerifyOTP' }, cancelButton, acceptButton);
  const form = h('form', { class: 'OTPContainer' }, ...content, error, buttons);
  moveOnEnter(form);
  return new Promise((resolve) => {
    let answer: T | null = null;
    popup.events.on('hide', () => resolve(answer));
    popup.listen(form, 'submit', async (event) => {
      event.preventDefault();
      acceptButton.disabled = true;
      error.textContent = '';
      try {
        answer = await onAccept();
        popup.hide();
      } catch (problem) {
        error.textContent = failureText(problem);
      }
      acceptButton.disabled = false;
    });
    popup.element.append(form);
    popup.show();
    (form.querySelector<HTMLElement>('input:not([hidden])') ?? acceptButton).focus();
  });
}
