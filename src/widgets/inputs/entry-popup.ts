import { VeltoConstants } from '../../base/index.ts';
import { DialogPopup, h, VeltoAlertBox } from '../../kit/index.ts';
import './inputs.css';

/** A popup in which the user enters or chooses something, with "Cancel" and "Done", or another word in its place. */
export abstract class EntryPopup extends DialogPopup {
  private hasEntries = false;

  constructor(title: string, submitLabel = 'Done') {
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
        button(submitLabel, 'doneButton icon-tick', () => this.finish()),
      ),
    );
  }

  /**
   * Makes "Cancel" ask before it drops entries. Meant for popups that take a while to fill in. `hasEntries`: there are
   * unsaved entries from the beginning.
   */
  protected guardEntries(hasEntries = false): void {
    this.hasEntries = hasEntries;
    this.element.addEventListener('input', () => (this.hasEntries = true));
  }

  protected override async cancel(): Promise<void> {
    const question = 'Do you want to discard what you have changed here?';
    if (!this.hasEntries || (await VeltoAlertBox.getInstance().showConfirm(question))) this.drop();
  }

  /** Closes the popup after "Cancel". */
  protected drop(): void {
    this.hide();
  }

  /** Passes the entries on. If it returns false, they are not valid, and the popup stays open. */
  protected abstract submit(): boolean | void;

  protected finish(): void {
    if (this.submit() !== false) this.hide();
  }
}
