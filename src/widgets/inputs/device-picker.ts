import { formatDate, parseDate } from '../../base/index.ts';
import { h } from '../../kit/index.ts';
import { bringsKeyboard } from './focus.ts';

export interface DevicePickerSettings {
  /** The text box gets the chosen date as a text, with the events of a typed one. */
  box: HTMLInputElement;
  /** Pattern of that text. With hours in it, the time is chosen too. */
  format: string;
  /** What is chosen, for screen readers. */
  label: string;
  /** Minutes between the times that are offered. */
  minuteStep?: number;
  readDate(): Date | null;
  readEarliest?(): Date | null;
}

/** In iOS each turn of a wheel is a change. The choice is made when the picker closes and takes the focus away. */
const isTurned = CSS.supports('-webkit-touch-callout', 'none');

/**
 * The device's own input for a date. iOS opens it for a finger and for no call, so on a device with fingers it lies
 * over the text box, transparent. Elsewhere a button opens it.
 */
export class DevicePicker {
  readonly element: HTMLInputElement;
  /** It lies over the text box. */
  readonly isTouched = bringsKeyboard();
  private readonly pattern: string;
  private isChanged = false;
  private isTelling = false;

  constructor(private readonly settings: DevicePickerSettings) {
    const { format, label, minuteStep } = settings;
    const hasTime = /[HhKk]/.test(format);
    this.pattern = hasTime ? "yyyy-MM-dd'T'HH:mm" : 'yyyy-MM-dd';
    const { isTouched } = this;
    this.element = h('input', {
      type: hasTime ? 'datetime-local' : 'date',
      class: `devicePicker ${isTouched ? 'touchedPicker' : ''}`,
      step: hasTime && minuteStep ? 60 * minuteStep : null,
      tabindex: -1,
      'aria-hidden': !isTouched && 'true',
      'aria-label': `Choose ${label}`,
    });
    this.element.addEventListener('input', () => this.write());
    this.element.addEventListener(isTurned ? 'blur' : 'change', () => this.finish());
  }

  /** Opens it for a press on something else. In iOS the focus does that, if anything. */
  open(): void {
    this.refresh();
    if (this.isTouched) this.element.focus();
    // One that has just been made would open in the corner of the window, if nobody had measured it.
    this.element.getBoundingClientRect();
    try {
      this.element.showPicker();
    } catch {
      // The device opens it for a fresh press only; the next one will do.
    }
  }

  /** Takes over the date of the text box. A press is too late for it: browsers open the picker with what it holds. */
  refresh(): void {
    if (this.isTelling) return;
    const textOf = (date: Date | null | undefined) => (date ? formatDate(date, this.pattern) : '');
    this.element.min = textOf(this.settings.readEarliest?.());
    this.element.value = textOf(this.settings.readDate());
  }

  private write(): void {
    const { value } = this.element;
    const { box, format } = this.settings;
    box.value = value && formatDate(parseDate(value, this.pattern), format);
    this.isChanged = true;
    this.tell('input');
  }

  private finish(): void {
    if (!this.isChanged) return;
    this.isChanged = false;
    this.tell('change');
  }

  /** What is said of the text box meanwhile must not change a date that is still being entered here. */
  private tell(event: 'input' | 'change'): void {
    this.isTelling = true;
    this.settings.box.dispatchEvent(new Event(event, { bubbles: true }));
    this.isTelling = false;
  }
}
