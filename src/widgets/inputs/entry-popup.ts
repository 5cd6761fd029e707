import { VeltoConstants } from '../../base/index.ts';
import { DialogPopup, h } from '../../kit/index.ts';
import './inputs.css';

/** A popup in which something is entered or chosen, between "Cancel" and "Done", or another word for what it does. */
export abstract class EntryPopup extends DialogPopup {
  constructor(title: string, done = 'Done') {
    super({ style: 'popupformat entryPopup', glass: 'popupindex' }, false);
    const button = (text: string, style: string, press: () => void) =>
      h(
        'button',
        { type: 'button', class: `${style} addAnotherIcon-${VeltoConstants.themeName}`, onclick: press },
        text,
      );
    this.element.ariaLabel = title;
    this.element.append(
      h(
        'div',
        { class: 'contentHeaderPopup' },
        button('Cancel', 'cancelButton icon-cancel', () => this.hide()),
        h('span', { class: 'popupTitle' }, title),
        button(done, 'doneButton icon-tick', () => this.finish()),
      ),
    );
    this.events.on('hide', () => this.dispose());
  }

  /** Takes what was entered; false refuses it, and the popup stays. */
  protected abstract take(): boolean | void;

  protected finish(): void {
    if (this.take() !== false) this.hide();
  }
}
