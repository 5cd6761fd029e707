import { h, Widget } from '../../kit/index.ts';
import type { FormatField, FormatView } from '../../widgets/index.ts';

/** A switch for a field with "Y" or "N". Any other value shows as off. */
export class Toggle extends Widget<HTMLInputElement> implements FormatView {
  constructor({ fieldId, label, readOnly, change }: FormatField) {
    super(h('input', { id: `${fieldId}.value`, type: 'checkbox', role: 'switch', 'aria-label': label }));
    this.element.disabled = readOnly;
    this.listen(this.element, 'change', () => change(this.element.checked ? 'Y' : 'N'));
  }

  show(value: string): void {
    this.element.checked = value === 'Y';
  }
}
