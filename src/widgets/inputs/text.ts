import { equalsIgnoreCase, VeltoGlobal } from '../../base/index.ts';
import { InputField, type FieldSettings } from './field.ts';
import { splitPastedLines } from './tokens.ts';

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

/** Code of the digit 0 in Arabic, Persian, Indian and full-width scripts; 1 to 9 follow it. */
const zeros = [0x660, 0x6f0, 0x966, 0x9e6, 0xa66, 0xae6, 0xb66, 0xbe6, 0xc66, 0xce6, 0xd66, 0xff10];

function inLatinDigits(text: string): string {
  const latin = text.replace(/\p{Nd}/gu, (digit) => {
    const code = digit.codePointAt(0)!;
    const zero = zeros.findLast((first) => first <= code && code < first + 10);
    return zero === undefined ? digit : String(code - zero);
  });
  return latin.replaceAll('٫', '.').replaceAll('٬', ',');
}

const isCommaDecimal = (1.5).toLocaleString().includes(',');
const commaGroups = /,.*,|,\d{3}(?!\d)/;
const pointGroups = /^\D*\d{1,3}(\.\d{3}){2,}(?!\d)/;

/**
 * Writes the decimal separator as a point and removes group separators. Of a comma and a point the last one is the
 * decimal separator. A single comma is one too, unless three digits follow; then the browser's language decides.
 */
function withPoint(text: string, precision: number): string {
  const [comma, point] = [text.lastIndexOf(','), text.lastIndexOf('.')];
  const isDecimal = point >= 0 || !commaGroups.test(text) || (precision > 2 && isCommaDecimal);
  if (comma > point && isDecimal) return text.replaceAll('.', '').replace(/,([^,]*)$/, '.$1');
  return pointGroups.test(text) ? text.replaceAll('.', '') : text;
}

/** Reads the number in a typed or pasted text: digits, a sign in front, a point before the decimals. */
export function cleanNumber(text: string, precision = 0): string {
  const latin = inLatinDigits(text);
  const sign = /^\s*[-−–]/.test(latin) ? '-' : '';
  const [whole = '', ...decimals] = withPoint(latin, precision)
    .replace(/[^\d.]/g, '')
    .split('.');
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

  private accept(text: string, isTyping = false): string {
    const { precision, maxLength = Infinity } = this.settings;
    const latin = inLatinDigits(text);
    // Decimals of a whole number go when the user is done: without its point, "1.5" would become 15 as he types.
    if (isTyping && !precision && /[.,]/.test(latin)) return latin.replace(/(?!^-)[^\d.,]/g, '');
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

  /** What stands in the field, without the commas that the server has written between groups. */
  private get typed(): string {
    const { value } = this.control;
    const known = this.committed;
    if (!known.includes(',')) return value;
    const least = Math.min(value.length, known.length);
    let [begin, end] = [0, 0];
    while (begin < least && value[begin] === known[begin]) begin++;
    while (end < least - begin && value.at(-1 - end) === known.at(-1 - end)) end++;
    const until = value.length - end;
    const plain = (text: string) => text.replaceAll(',', '');
    return plain(value.slice(0, begin)) + value.slice(begin, until) + plain(value.slice(until));
  }

  private clean(event?: Event): void {
    const { control } = this;
    const behind = control.value.length - (control.selectionStart ?? control.value.length);
    let { typed } = this;
    const caret = Math.max(0, typed.length - behind);
    // Some keypads have a comma for the decimal point.
    if (this.settings.precision && (event as InputEvent | undefined)?.data === ',')
      typed = `${typed.slice(0, caret - 1)}.${typed.slice(caret)}`;
    const accepted = this.accept(typed, Boolean(event));
    if (accepted === control.value) return;
    control.value = accepted;
    // Setting the caret gives some devices the focus back, so it is set only while the user types.
    if (!event) return;
    const before = this.accept(typed.slice(0, caret), true).length;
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
