import { cleanNumber, equalsIgnoreCase, inLatinDigits, VeltoGlobal, withPoint } from '../../base/index.ts';
import { InputField, type FieldSettings } from './field.ts';
import { selectWhenTapped } from './focus.ts';
import { splitPastedLines } from './tokens.ts';

export type TextCase = 'upper' | 'lower' | '';

const inCase = (text: string, textCase: TextCase = ''): string =>
  textCase === 'upper' ? text.toUpperCase() : textCase === 'lower' ? text.toLowerCase() : text;

export interface TextSettings extends FieldSettings {
  textCase?: TextCase;
  maxLength?: number;
  /** The text may have several lines. The box grows with them. */
  multiline?: boolean;
  /** Decides which keyboard the device shows, and what it offers to fill in. */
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
    const { textCase, maxLength, kind, separator } = settings;
    if (separator) splitPastedLines(control, separator);
    // The style sheets find out by the placeholder whether the field is empty.
    control.placeholder = ' ';
    control.dir = 'auto';
    if (maxLength) control.maxLength = maxLength;
    // Changing the text while the user types makes phone keyboards insert letters twice, so it is only drawn so.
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

/** Cuts a number to the field's length. On a phone, a decimal point at its end is removed. */
export function cutNumber(text: string, maxLength: number): string {
  if (text.length < maxLength) return text;
  const cut = text.slice(0, maxLength);
  return equalsIgnoreCase(VeltoGlobal.getInstance().callerInterface, 'MOBILE') ? cut.replace(/\.$/, '') : cut;
}

/** Writes a number without superfluous zeros: "007" is "7", ".5" is "0.5". The result is empty without a digit. */
function tidyNumber(text: string): string {
  const [, sign = '', whole, decimals = ''] = /^(-?)0*(\d*)(\.\d+)?/.exec(text) ?? [];
  return /\d/.test(text) ? sign + (whole || '0') + decimals : '';
}

/** Keys that are no part of a number. */
const otherKeys = /[^\p{Nd}\s.,٫٬'’−–-]/u;
/** Matches digits with something else than a group separator between them: "1e3", "12-13". */
const notNumeric = /\d\s*[^\d\s.,'’]+\s*\d/;

/**
 * Whole and decimal numbers. The text is read when the user leaves the field: before that, a comma may still begin a
 * group or the decimals. The editor gets the number that the text means so far.
 */
export class NumberField extends VeltoTextBox<NumberSettings> {
  /**
   * The text that was last set or committed. Until the user changes it, the value stays as the server has written it.
   */
  declare private original: string;

  constructor(settings: NumberSettings) {
    super(settings);
    const { control } = this;
    control.removeAttribute('maxlength');
    control.inputMode = settings.precision ? 'decimal' : 'numeric';
    this.listen(control, 'beforeinput', (event) => this.refuseOtherKeys(event as InputEvent));
    selectWhenTapped(control);
  }

  private refuseOtherKeys(event: InputEvent): void {
    const { data, inputType } = event;
    if (inputType !== 'insertText' || !data) return;
    const { selectionStart, selectionEnd, value } = this.control;
    const typed = value.slice(0, selectionStart ?? value.length) + data + value.slice(selectionEnd ?? value.length);
    if (otherKeys.test(data) || this.isTooLong(typed)) event.preventDefault();
  }

  private isTooLong(text: string): boolean {
    const { maxLength = Infinity, precision } = this.settings;
    const number = cleanNumber(text, precision);
    return number.length > maxLength && cutNumber(number, maxLength) !== number;
  }

  private get isChanged(): boolean {
    return this.control.value !== this.original;
  }

  /** The text of the field, without the commas that the server has written between groups. */
  private get typed(): string {
    const { value } = this.control;
    const { original } = this;
    if (!original.includes(',')) return value;
    const shorterLength = Math.min(value.length, original.length);
    let [begin, end] = [0, 0];
    while (begin < shorterLength && value[begin] === original[begin]) begin++;
    while (end < shorterLength - begin && value.at(-1 - end) === original.at(-1 - end)) end++;
    const until = value.length - end;
    const plain = (text: string) => text.replaceAll(',', '');
    return plain(value.slice(0, begin)) + value.slice(begin, until) + plain(value.slice(until));
  }

  protected override show(value: string): void {
    // The editor repeats the value that the user is typing: the text stays as it is.
    if (this.original !== undefined && this.isChanged && value === this.read()) return;
    super.show(value);
    this.original = value;
  }

  /** Empty where the text is no number, so that the editor never has a wrong one. */
  protected override read(): string {
    if (!this.isChanged) return this.original;
    return this.faultOf() ? '' : tidyNumber(cleanNumber(this.typed, this.settings.precision));
  }

  protected override faultOf(): string {
    if (!this.isChanged) return '';
    const { maxLength, precision = 0 } = this.settings;
    const text = inLatinDigits(this.typed);
    if (notNumeric.test(text) || (text.trim() && !/\d/.test(text))) return 'Please Enter Numeric Value!';
    if (!precision && /\.\d*[1-9]/.test(withPoint(text, 0))) return 'Please enter a whole number.';
    return this.isTooLong(text) ? `Please enter at most ${maxLength} characters.` : '';
  }

  override commit(): void {
    if (this.isChanged && !this.faultOf()) this.control.value = this.original = this.read();
    super.commit();
  }

  override enter(value: string): void {
    this.control.value = value;
    this.control.dispatchEvent(new Event('change', { bubbles: true }));
  }
}
