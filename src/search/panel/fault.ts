import { h, Widget } from '../../kit/index.ts';

/** The message about a wrong entry in a form. It disappears when an entry changes. */
export class Fault extends Widget<HTMLParagraphElement> {
  constructor(form: HTMLElement) {
    super(h('p', { class: 'searchSheet-fault', role: 'alert' }));
    // The old message goes before the entry's own listener runs, which may show a new one.
    for (const name of ['input', 'change'] as const)
      this.listen(form, name, () => (this.element.textContent = ''), { capture: true });
  }

  get text(): string {
    return this.element.textContent;
  }
  set text(text: string) {
    this.element.textContent = text;
    if (text) this.element.scrollIntoView({ block: 'nearest' });
  }
}
