import { equalsIgnoreCase } from '../../base/index.ts';
import { h, onPointer, toggleClasses, Widget } from '../../kit/index.ts';
import './inputs.css';
import { InputField, type FieldSettings } from './field.ts';
import { selectWhenTapped } from './focus.ts';

export interface SwitchSettings extends FieldSettings {
  /** The words "Pending" and "Done" show beside the switch. */
  hasWords?: boolean;
  /** Values for on and off; "true" and "false" by default. */
  values?: readonly [on: string, off: string];
}

/** A check box drawn as a switch. */
export class VeltoCheckBox extends InputField<HTMLInputElement, SwitchSettings> {
  constructor(settings: SwitchSettings) {
    super(h('input', { type: 'checkbox', role: 'switch' }), settings, 'custom');
    const { control } = this;
    control.removeAttribute('class');
    if (!settings.label) control.setAttribute('aria-label', 'On or off');
    if (settings.hasWords) control.after(h('span', { class: 'flip-words', 'data-on': 'Done', 'data-off': 'Pending' }));
  }

  protected override read(): string {
    const [on, off] = this.settings.values ?? ['true', 'false'];
    return this.control.checked ? on : off;
  }
  protected override show(value: string): void {
    this.control.checked = equalsIgnoreCase(value, this.settings.values?.[0] ?? 'true');
  }
}
/** The suite has two names for the same switch. */
export { VeltoCheckBox as SwitchCheckBox };

/** The group that holds the values of its yes-no rows. */
export interface YesNoOwner {
  /** An existing record is edited. */
  editing: boolean;
  /** "Yes" or "No" by the row's key. */
  values: Map<string, string>;
}

/** A row of text with a switch for "Yes" and "No", built into the given panel. A new record starts with "Yes". */
export function yesNoRow(owner: YesNoOwner, text: string, key: string, panel: HTMLElement): HTMLElement {
  const button = h('button', { type: 'button', role: 'switch', class: 'switch-track', 'aria-label': text });
  const show = (value: string | undefined) => {
    // The panel's state is given from outside: "0" is Yes, "1" is No. A new record's row gets it at the first press.
    const state = value === 'Yes' || value === 'No' ? value : undefined;
    if (state) panel.dataset.state = state === 'Yes' ? '0' : '1';
    button.setAttribute('aria-checked', String(value !== 'No'));
  };
  if (!owner.editing) owner.values.set(key, 'Yes');
  show(owner.editing ? owner.values.get(key) : undefined);
  button.addEventListener('click', () => {
    owner.values.set(key, owner.values.get(key) === 'No' ? 'Yes' : 'No');
    show(owner.values.get(key));
  });
  toggleClasses(panel, 'outertglHzPnl', true);
  panel.append(h('span', { class: 'togglePnlName', 'aria-hidden': 'true' }, text), button);
  return panel;
}

export interface RatingSettings extends FieldSettings {
  stars?: number;
}

/** Stars to tap or to slide over; left of the first one means none. A finger that scrolls past changes nothing. */
export class RatingField extends InputField<HTMLInputElement, RatingSettings> {
  constructor(settings: RatingSettings) {
    const { stars = 5 } = settings;
    super(h('input', { type: 'range', min: 0, max: stars, step: 1 }), settings, 'custom');
    const { control } = this;
    const strip = new Widget(h('span', { class: 'starRating', style: `--stars:${stars}` }));
    control.replaceWith(strip.element);
    strip.element.append(control);
    this.onDispose(() => strip.dispose());
    const starsAt = (x: number) => {
      const { left, width } = strip.element.getBoundingClientRect();
      return String(Math.max(0, Math.min(stars, Math.ceil(((x - left) / width) * stars))));
    };
    const enter = (value: string) => {
      control.focus({ preventScroll: true });
      this.enter(value);
    };
    strip.listen(strip.element, 'click', ({ clientX }) => this.readOnly || enter(starsAt(clientX)));
    onPointer(strip, {
      pull: ({ x }, isSideways) => {
        if (!isSideways || this.readOnly) return null;
        const { value } = control;
        return {
          move: ({ right }) => this.show(starsAt(x + right)),
          drop: ({ right }) => enter(starsAt(x + right)),
          cancel: () => this.show(value),
        };
      },
    });
  }

  protected override show(value: string): void {
    this.control.value = value || '0';
    this.element.style.setProperty('--rating', this.control.value);
  }
  protected override storeValue(): void {
    this.show(this.control.value);
    super.storeValue();
  }
}

export interface IncrementerSettings extends FieldSettings {
  /** Number by which a press changes the value; "1,000" is a thousand. */
  integralQuantity?: string;
}

const stepOf = ({ integralQuantity = '' }: IncrementerSettings) =>
  parseInt(integralQuantity.replaceAll(',', ''), 10) || 1;

/** A small whole number between a minus and a plus. */
export class NumberIncrementerBox extends InputField<HTMLInputElement, IncrementerSettings> {
  constructor(settings: IncrementerSettings) {
    super(h('input', { inputmode: 'numeric', maxlength: 3 }), settings, 'custom');
    const { control } = this;
    control.classList.add('numberInput');
    if (settings.readOnly) return;
    selectWhenTapped(control);
    const button = (text: string, name: string, step: number) => {
      const label = `${name} ${settings.label ?? ''}`;
      return h('button', { type: 'button', class: name, 'aria-label': label, onclick: () => this.move(step) }, text);
    };
    control.before(button('-', 'less', -stepOf(settings)));
    control.after(button('+', 'more', stepOf(settings)));
  }

  private move(step: number): void {
    this.enter(String(Math.max(0, this.quantity + step)));
  }

  /** A text that does not begin with a number counts as 0. */
  get quantity(): number {
    return parseInt(this.control.value, 10) || 0;
  }

  protected override read(): string {
    return String(this.quantity);
  }
  protected override storeValue(): void {
    const digits = this.control.value.replace(/\D/g, '');
    if (digits !== this.control.value) this.control.value = digits;
    super.storeValue();
  }
}
