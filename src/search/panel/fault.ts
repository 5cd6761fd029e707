import { h, Widget } from '../../kit/index.ts';

/** The message about a wrong entry in a form. It disappears when an entry changes. */
export class Fault extends Widget<HTMLParagraphElement> {
  /** The field that has reported an `input`, until its `change` follows. */
  private enteredField: EventTarget | null = null;

  constructor(form: HTMLElement) {
    super(h('p', { class: 'searchSheet-fault', role: 'alert' }));
    // The old message goes before the entry's own listener runs, which may show a new one.
    this.listen(form, 'input', ({ target }) => this.onEntry(target), { capture: true });
    this.listen(form, 'change', ({ target }) => this.onEntry(target, true), { capture: true });
  }

  /** The `change` that follows an `input` is no new entry. Values from pickers come with a `change` alone. */
  private onEntry(target: EventTarget | null, isEnd = false): void {
    if (!isEnd || target !== this.enteredField) this.element.textContent = '';
    this.enteredField = isEnd ? null : target;
  }

  get text(): string {
    return this.element.textContent;
  }
  set text(text: string) {
    this.element.textContent = text;
    if (text) this.element.scrollIntoView({ block: 'nearest' });
  }
}
