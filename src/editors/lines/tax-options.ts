import { h, Widget } from '../../kit/index.ts';
import type { OpenTransaction } from '../transaction/index.ts';

/** The options above the tax lines: taxes are recalculated with every change, or when the user presses the button. */
export class TaxOptions extends Widget {
  constructor({ isReadOnly, taxes }: OpenTransaction) {
    super(h('div', { class: 'tax-options' }));
    const button = h('button', { type: 'button', onclick: () => void taxes.recalculate() }, 'Recalculate');
    const box = h('input', { type: 'checkbox', checked: taxes.isRecalculated, disabled: isReadOnly });
    const follow = () => {
      taxes.isRecalculated = box.checked;
      button.disabled = box.checked || isReadOnly;
      button.classList.toggle('disbleRecalculateBtn', box.checked);
    };
    box.addEventListener('change', follow);
    follow();
    this.element.append(h('label', { class: 'flexTableLbl' }, box, 'Recalculate with every change'), button);
  }
}
