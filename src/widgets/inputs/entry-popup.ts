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
      // A field may grow when it loses the focus, and move the button away from the press. So the focus moves only with
      // the click.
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

  /** Asks the user before "Cancel" drops his entries. Meant for popups that take a while to fill in. */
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
