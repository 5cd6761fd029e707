import { h, Widget } from '../../kit/index.ts';
import type { FormatField, FormatView } from '../../widgets/index.ts';
import './toggle.css';

const styles = { '[yesno]': ['switch', 'slider'], '[onoff]': ['switchOnOff', 'sliderOnOff'] } as const;

/** A switch that keeps "Y" or "N"; whatever else stands in the field shows as off. */
export class Toggle extends Widget implements FormatView {
  private readonly box: HTMLInputElement;

  constructor({ fieldId, label, readOnly, format, change }: FormatField) {
    const [kind = '', colour = ''] = format.split(' ');
    const [style, slider] = styles[kind as keyof typeof styles];
    const box = h('input', { id: `${fieldId}.value`, type: 'checkbox', role: 'switch', 'aria-label': label });
    box.className = 'textBox1';
    box.disabled = readOnly;
    box.addEventListener('change', () => change(box.checked ? 'Y' : 'N'));
    const look = colour === 'slider-orange' ? `${slider}-orange` : '';
    super(h('label', { class: style }, box, h('span', { class: `${slider} round ${look}` })));
    this.box = box;
  }

  show(value: string): void {
    this.box.checked = value === 'Y';
  }
}
