import { h, Widget } from '../../kit/index.ts';

/** Says what is wrong with the entries of a form, until one of them changes. */
export class Fault extends Widget<HTMLParagraphElement> {
  constructor(form: HTMLElement) {
    super(h('p', { class: 'searchSheet-fault', role: 'alert' }));
    // Before the entry itself hears of it, as it may find another fault.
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
