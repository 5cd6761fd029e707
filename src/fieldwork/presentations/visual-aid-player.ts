/*
 * Asks for feedback in a dialog and hands the trimmed text to the `send` function that the caller
 * supplies. Submitting closes the dialog after `send` has resolved; leaving closes it without
 * sending. The "Not now" button and the `cancel` event both go through `leave`, so typed text is
 * not dropped without a question.
 */
import { DialogPopup, h, VeltoAlertBox } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import './presentations.css';

/** Asks for the customer's feedback on a presentation. */
export class VisualAidPlayer extends DialogPopup {
  private readonly text = h('textarea', {
    class: 'loginText',
    id: 'feedbackText',
    rows: 4,
    maxlength: 500,
    required: true,
  });
  private readonly button = h('button', { type: 'submit' }, 'Submit');

  constructor(
    title: string,
    private readonly send: (feedback: string) => Promise<void>,
  ) {
    super({ style: 'feedbackPopup', glass: 'bgGlass' }, false);
    const label = h('label', { class: 'loginText', for: this.text.id }, 'Please enter feedback:');
    const leave = h('button', { type: 'button', onclick: () => void this.leave() }, 'Not now');
    const buttons = h('div', { class: 'feedbackButtons' }, leave, this.button);
    const form = h('form', {}, h('h2', {}, title), label, this.text, buttons);
    this.element.append(form);
    this.listen(form, 'submit', (event) => {
      event.preventDefault();
      void this.submit();
    });
    // The event comes from the Escape key and the device's Back button.
    this.element.addEventListener(
      'cancel',
      (event) => {
        // Keeps the browser from closing the dialog by itself, as `leave` may have to wait for the
        // user's decision.
        event.preventDefault();
        event.stopImmediatePropagation();
        void this.leave();
      },
      { capture: true },
    );
  }

  private async submit(): Promise<void> {
    const feedback = this.text.value.trim();
    // `required` accepts a text of spaces, so that case is stopped here.
    if (!feedback) return this.text.focus();
    this.button.disabled = true;
    try {
      await this.send(feedback);
      this.dispose();
    } catch (error) {
      // The dialog stays open with its text, so the user can submit again.
      tellFailure(error);
    } finally {
      this.button.disabled = false;
    }
  }

  private async leave(): Promise<void> {
    const question = 'What you have entered will be lost.';
    const isBlank = !this.text.value.trim();
    if (isBlank || (await VeltoAlertBox.getInstance().showConfirm(question, 'Feedback', 'Discard', 'Stay')))
      this.dispose();
  }
}
