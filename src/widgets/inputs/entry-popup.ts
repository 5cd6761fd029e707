import { VeltoConstants } from '../../base/index.ts';
import { DialogPopup, h, VeltoAlertBox } from '../../kit/index.ts';
import './inputs.css';

/** A popup in which something is entered or chosen, between "Cancel" and "Done", or another word for what it does. */
export abstract class EntryPopup extends DialogPopup {
  private isTyped = false;

  constructor(title: string, done = 'Done') {
    super({ style: 'popupformat entryPopup', glass: 'popupindex' }, false);
    const button = (text: string, style: string, press: () => void) => {
      const className = `${style} addAnotherIcon-${VeltoConstants.themeName}`;
      const element = h('button', { type: 'button', class: className }, text);
      // A field that is left may grow and move the button, whose press would be lost: it is left with the click.
      element.addEventListener('mousedown', (event) => event.preventDefault());
      element.addEventListener('click', () => {
        element.focus();
        press();
      });
      return element;
    };
    this.element.ariaLabel = title;
    this.element.append(
      h(
        'div',
        { class: 'contentHeaderPopup' },
        button('Cancel', 'cancelButton icon-cancel', () => this.cancel()),
        h('span', { class: 'popupTitle' }, title),
        button(done, 'doneButton icon-tick', () => this.finish()),
      ),
    );
  }

  /** For what takes a while to enter: the user is asked before it goes. */
  protected guardEntries(): void {
    this.element.addEventListener('input', () => (this.isTyped = true));
  }

  protected override async cancel(): Promise<void> {
    const question = 'Do you want to drop what you have changed here?';
    if (!this.isTyped || (await VeltoAlertBox.getInstance().showConfirm(question))) this.hide();
  }

  /** Takes what was entered; false refuses it, and the popup stays. */
  protected abstract take(): boolean | void;

  protected finish(): void {
    if (this.take() !== false) this.hide();
  }
}
