import { h } from '../../kit/index.ts';
import { InputField, type FieldSettings } from '../../widgets/index.ts';
import type { FieldAction } from './field-actions.ts';

interface LinkSettings extends FieldSettings {
  action: FieldAction;
}

/** A read-only phone number, mail address or web address as a link that calls, writes or opens the page. */
export class LinkField extends InputField<HTMLAnchorElement, LinkSettings> {
  constructor(settings: LinkSettings) {
    super(h('a', { class: 'fieldLink', target: settings.action.target, rel: 'noopener' }), settings);
    this.control.classList.add('fieldLink');
  }

  protected override read(): string {
    return this.control.textContent;
  }
  protected override show(value: string): void {
    const address = this.settings.action.addressOf(value.trim());
    this.control.textContent = value;
    if (address) this.control.href = address;
    else this.control.removeAttribute('href');
  }
}
