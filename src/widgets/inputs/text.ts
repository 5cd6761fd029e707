import { equalsIgnoreCase, VeltoGlobal } from '../../base/index.ts';
import { InputField, type FieldSettings } from './field.ts';

export type TextCase = 'upper' | 'lower' | '';

const inCase = (text: string, textCase: TextCase = ''): string =>
  textCase === 'upper' ? text.toUpperCase() : textCase === 'lower' ? text.toLowerCase() : text;

export interface TextSettings extends FieldSettings {
  textCase?: TextCase;
  maxLength?: number;
  /** Several lines; the box grows with them. */
  multiline?: boolean;
  /** Brings the right keyboard up, and what the device can fill in. */
  kind?: 'tel' | 'email' | 'url';
}

export class VeltoTextBox<S extends TextSettings = TextSettings> extends InputField<
  HTMLInputElement | HTMLTextAreaElement,
  S
> {
  constructor(settings: S) {
    const layout = settings.separator ? 'multiInput' : 'text';
    super(document.createElement(settings.multiline ? 'textarea' : 'input'), settings, layout);
    const { control } = this;
    const { textCase, maxLength, kind } = settings;
    // The label lies over the field for as long as its placeholder would show.
    control.placeholder = ' ';
    if (maxLength) control.maxLength = maxLength;
    // Text is not rewritten under the user's hands: a phone's keyboard would type it twice.
    if (textCase) control.style.textTransform = `${textCase}case`;
    if (kind) {
      control.inputMode = kind;
      control.autocapitalize = 'none';
      control.setAttribute('autocomplete', kind);
    }
  }

  protected override read(): string {
    return inCase(this.control.value, this.settings.textCase);
  }
}

export interface NumberSettings extends Omit<TextSettings, 'multiline' | 'kind' | 'textCase'> {
  /** Decimals that the value may have. */
  precision?: number;
}

/** The number in whatever was typed, pasted or filled in: digits, one sign in front, one point, no group commas. */
export function cleanNumber(text: string, precision = 0): string {
  const sign = /^\s*-/.test(text) ? '-' : '';
  const [whole = '', ...decimals] = text.replace(/[^\d.]/g, '').split('.');
  return decimals.length && precision > 0 ? `${sign}${whole}.${decimals.join('').slice(0, precision)}` : sign + whole;
}

/** Cuts a number to the field's length; on a phone it does not end in a point that nothing can follow. */
export function cutNumber(text: string, maxLength: number): string {
  if (text.length < maxLength) return text;
  const cut = text.slice(0, maxLength);
  return equalsIgnoreCase(VeltoGlobal.getInstance().callerInterface, 'MOBILE') ? cut.replace(/\.$/, '') : cut;
}

/** Whole and decimal numbers. They are checked by what stands in the field: a phone's keyboard tells no keys. */
export class NumberField extends VeltoTextBox<NumberSettings> {
  constructor(settings: NumberSettings) {
    super(settings);
    this.control.removeAttribute('maxlength');
    this.control.inputMode = settings.precision ? 'decimal' : 'numeric';
  }

  private accept(text: string): string {
    const { precision, maxLength = Infinity } = this.settings;
    return cutNumber(cleanNumber(text, precision), maxLength);
  }

  /** What the user leaves alone stays as the server has written it: with commas, or more decimals. */
  private get isTouched(): boolean {
    return this.control.value !== this.committed;
  }

  protected override keep(event?: Event): void {
    if (this.isTouched) this.clean(event);
    super.keep(event);
  }

  private clean(event?: Event): void {
    const { control } = this;
    const caret = control.selectionStart ?? control.value.length;
    let typed = control.value;
    // Some keypads have a comma for the decimal point; in a pasted number it separates groups.
    if ((event as InputEvent | undefined)?.data === ',') typed = `${typed.slice(0, caret - 1)}.${typed.slice(caret)}`;
    const accepted = this.accept(typed);
    if (accepted === control.value) return;
    control.value = accepted;
    // Some devices bring a box that is left already back with its caret.
    if (!event) return;
    const before = this.accept(typed.slice(0, caret)).length;
    control.setSelectionRange(before, before);
  }

  /** Tidies the number: "007" is 7, ".5" is 0.5, a lone sign or point is nothing. */
  override commit(): void {
    const { control } = this;
    if (this.isTouched) {
      this.clean();
      const [, sign = '', whole, decimals = ''] = /^(-?)0*(\d*)(\.\d+)?/.exec(control.value) ?? [];
      control.value = /\d/.test(control.value) ? sign + (whole || '0') + decimals : '';
    }
    super.commit();
  }
}
