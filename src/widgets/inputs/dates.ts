import {
  debugLog,
  equalsIgnoreCase,
  formatDate,
  messageOf,
  parseDate,
  shownDay,
  VeltoConstants,
  VeltoGlobal,
  withoutTime,
} from '../../base/index.ts';
import { h, Panel } from '../../kit/index.ts';
import { DevicePicker } from './device-picker.ts';
import { InputField, type FieldSettings } from './field.ts';
import { bringsKeyboard, pressByKeys, selectWhenTapped } from './focus.ts';

export interface DateSettings extends FieldSettings {
  /**
   * Pattern of the text and of the value. By default, the text has the format for users, and the value the one for
   * requests.
   */
  format?: string;
  /** Minutes between the times that the device's picker offers; any other can be typed. */
  minuteStep?: number;
}

/** Reads a date by the first pattern that fits the text. */
function readFirst(text: string, patterns: string[]): Date | null {
  for (const pattern of patterns) {
    try {
      return parseDate(text, pattern);
    } catch {
      // The next one may fit.
    }
  }
  return null;
}

/** Reads "mm" between day and year as the month, as the suite means it. */
const withMonth = (pattern: string) => pattern.replace(/^dd-mm-/, 'dd-MM-');

/** Puts slashes between the numbers of a date, in place of points, dashes or spaces. */
const withSlashes = (text: string) => text.trim().replace(/[-./\s]+/g, '/');

/** A date as text in the server's pattern: typed, pasted, or chosen in the device's own picker. */
export class VeltoDateBox extends InputField<HTMLInputElement, DateSettings> {
  private picker: DevicePicker | undefined;
  private earliest: Date | null = null;
  /** The value that was last shown, with its text. Until the user changes the text, the value stays as it came. */
  declare private original: { text: string; value: string } | undefined;

  constructor(settings: DateSettings) {
    super(document.createElement('input'), settings, 'date');
    const { control, element } = this;
    control.placeholder = ' ';
    control.autocomplete = 'off';
    if (settings.readOnly) return;
    if (bringsKeyboard()) {
      // The picker lies over the field, so that the keyboard is not needed.
      control.inputMode = 'none';
      element.append(h('span', { class: 'uiCalenderIcon', 'aria-hidden': 'true' }), this.getPicker().element);
      this.picker?.refresh();
      return;
    }
    selectWhenTapped(control);
    const button = document.createElement('button');
    button.type = 'button';
    button.className = 'uiCalenderIcon';
    button.setAttribute('aria-label', `Choose ${settings.label ?? 'date'}`);
    button.addEventListener('click', this);
    pressByKeys(button, control);
    element.append(button);
  }

  get format(): string {
    return withMonth(this.settings.format || VeltoConstants.displayDateFormat || VeltoConstants.applDateFormat);
  }

  private get valueFormat(): string {
    return withMonth(this.settings.format || VeltoConstants.applDateFormat);
  }

  /** The date in the field; null when there is none. */
  get date(): Date | null {
    const { value } = this.control;
    // A form draws many empty dates, and trying all patterns takes long.
    if (value.trim() === '') return null;
    const patterns = [this.format, VeltoConstants.applDateFormat, VeltoConstants.applDateTimeFormat];
    // "05/06/26" is not a day of the year 26.
    const whole = [...patterns.map((pattern) => pattern.replace('yyyy', 'yy')), ...patterns];
    // The seconds of a typed time may be left out.
    const all = whole.flatMap((pattern) => [pattern, pattern.replace(':ss', '')]);
    const byDay = all.filter((pattern) => pattern.startsWith('d')).map(withSlashes);
    const date = readFirst(value, all) ?? readFirst(withSlashes(value), byDay);
    // In a year like "226" a digit is missing.
    return date && date.getFullYear() > 999 ? date : null;
  }

  /** The first day that may be chosen. */
  set min(date: Date | null) {
    this.earliest = date;
    this.picker?.refresh();
    this.shownFault = this.faultOf();
  }

  protected override faultOf(): string {
    if (this.control.value.trim() === '') return '';
    const { date, earliest } = this;
    if (!date) return 'Invalid date ';
    return earliest && date < earliest ? `Choose ${formatDate(earliest, this.format)} or later` : '';
  }

  override handleEvent(event: Event): void {
    if (event.type === 'click') this.openPicker();
    else super.handleEvent(event);
  }

  override commit(): void {
    const { date, control } = this;
    if (date && control.value !== this.original?.text) control.value = formatDate(date, this.format);
    this.picker?.refresh();
    super.commit();
  }

  protected override read(): string {
    const text = super.read();
    if (text === this.original?.text) return this.original.value;
    const date = this.format === this.valueFormat ? null : this.date;
    return date ? formatDate(date, this.valueFormat) : text;
  }

  protected override show(value: string): void {
    // A date that is being typed keeps its form.
    if (value !== this.read()) {
      this.original = { text: this.labelOf(value), value };
      super.show(this.original.text);
    }
    this.picker?.refresh();
  }

  protected override labelOf(value: string): string {
    return this.settings.format ? value : shownDay(withoutTime(value));
  }

  /** Creates the picker when it is first needed, because a form may have many dates. */
  private getPicker(): DevicePicker {
    const { control: box, format } = this;
    const { label = 'date', minuteStep } = this.settings;
    return (this.picker ??= new DevicePicker({
      box,
      format,
      label,
      minuteStep,
      readDate: () => this.date,
      readEarliest: () => this.earliest,
    }));
  }

  openPicker(): void {
    if (this.readOnly) return;
    const picker = this.getPicker();
    if (!picker.element.isConnected) this.element.append(picker.element);
    picker.open();
  }
}

/** Two date fields. The second date cannot be before the first one. Their values read "31/12/26". */
export class VeltoDateRangePicker extends Panel {
  readonly from: VeltoDateBox;
  readonly to: VeltoDateBox;

  constructor(from: FieldSettings, to: FieldSettings) {
    super(h('div', { class: 'dateRange', role: 'group' }));
    const format = 'dd/MM/yy';
    this.from = this.add(new VeltoDateBox({ ...from, format }));
    this.to = this.add(new VeltoDateBox({ ...to, format }));
    this.to.min = this.from.date;
    this.from.control.addEventListener('change', ({ isTrusted }) => {
      this.to.min = this.from.date;
      // After a choice with the mouse, the focus moves to the second date. Users who type or touch go there themselves.
      if (!isTrusted && this.from.date && !bringsKeyboard()) this.to.control.focus();
    });
  }

  /** Writes a date in another pattern. Patterns that differ only in letter case count as equal. */
  static formatDate(text: string, fromPattern: string, toPattern: string): string {
    if (equalsIgnoreCase(fromPattern, toPattern)) return text;
    try {
      return formatDate(parseDate(text, fromPattern), toPattern);
    } catch (error) {
      debugLog(`Exception :VeltoDateRangePicker :formatDate :==>${messageOf(error)}`);
      return '';
    }
  }
}

const timePatterns = ['HH:mm:ss', 'HH:mm', 'hh:mm:ss a', 'hh:mm a'];

/** A time: the device's own input or, in hosted mode, a text box with a button that empties it. */
export class VeltoTimeBox extends InputField<HTMLInputElement> {
  constructor(settings: FieldSettings) {
    const hosted = VeltoGlobal.getInstance().isHostedMode();
    super(h('input', hosted ? { placeholder: '--:-- --' } : { type: 'time' }), settings, 'date');
    const { control } = this;
    control.classList.add('uiTimerField');
    if (!hosted || settings.readOnly) return;
    selectWhenTapped(control);
    // The hosting page may have a picker of its own.
    const page = window as { timeFunction?: (box: HTMLInputElement) => void };
    control.addEventListener('focus', () => page.timeFunction?.(control));
    const clear = () => this.enter('');
    control.before(h('button', { type: 'button', class: 'clearTimeBox', 'aria-label': 'Clear', onclick: clear }));
  }

  /** The time part of the server's pattern for date and time. */
  private get format(): string {
    return /[Hhk].*$/.exec(VeltoConstants.applDateTimeFormat)?.[0] ?? 'HH:mm';
  }

  protected override read(): string {
    const text = this.control.value;
    const time = text.trim() === '' ? null : readFirst(text, timePatterns);
    if (text.trim() && !time) debugLog('Time format not suppported. Format is HH:mm:ss.SSS.');
    return time ? formatDate(time, this.format) : '';
  }

  protected override show(value: string): void {
    const time = readFirst(value, timePatterns);
    const isNative = this.control.type === 'time';
    if (time) this.control.value = formatDate(time, isNative ? 'HH:mm' : this.format);
    else this.control.value = isNative ? '' : value;
  }

  protected override faultOf(): string {
    return this.read() === '' && this.control.value.trim() !== '' ? 'Invalid time ' : '';
  }
}
