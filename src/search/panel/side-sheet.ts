import { h, keepFingersOff, Panel } from '../../kit/index.ts';
import { Fault } from './fault.ts';

export interface SheetSettings {
  title: string;
  /** Text of the main button. */
  doneText: string;
  finish(): void;
  cancel(): void;
}

/** A panel for the filters of a list. It is shown beside the list, and on a phone over it. */
export class SideSheet extends Panel {
  readonly body = new Panel(h('div', { class: 'searchSheet-body' }));
  private readonly fault: Fault;

  constructor({ title, doneText, finish, cancel }: SheetSettings) {
    super(h('section', { class: 'searchSheet', 'aria-label': title }));
    const button = (text: string, style: string, press: () => void) =>
      h('button', { type: 'button', class: style, onclick: press }, text);
    this.element.append(
      h(
        'div',
        { class: 'contentHeaderPopup' },
        button('Cancel', 'cancelButton icon-cancel', cancel),
        h('h2', { class: 'popupTitle', tabindex: -1 }, title),
        button(doneText, 'doneButton icon-tick', () => {
          this.showFault('');
          finish();
        }),
      ),
    );
    this.fault = this.add(new Fault(this.element));
    // On a phone the buttons appear under the finger that has opened the sheet.
    keepFingersOff([...this.element.querySelectorAll('button')]);
    this.add(this.body);
    this.listen(this.element, 'keydown', (event) => {
      if (event.key !== 'Escape' || event.defaultPrevented) return;
      event.preventDefault();
      cancel();
    });
  }

  /** Moves the focus to the title, where keyboard and screen reader go on. */
  focus(): void {
    this.element.querySelector<HTMLElement>('.popupTitle')!.focus();
  }

  /** Shows a message about a wrong entry; an empty one removes it. */
  showFault(fault: string): void {
    this.fault.text = fault;
  }
}
