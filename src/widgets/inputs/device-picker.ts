import { formatDate, parseDate } from '../../base/index.ts';
import { h } from '../../kit/index.ts';
import { bringsKeyboard } from './focus.ts';

export interface DevicePickerSettings {
  /** Text box that gets the chosen date. It fires the events of a typed text. */
  box: HTMLInputElement;
  /** Pattern of that text. With hours in it, the time is chosen too. */
  format: string;
  /** Name of the date, for screen readers. */
  label: string;
  /** Minutes between the times that are offered. */
  minuteStep?: number;
  readDate(): Date | null;
  readEarliest?(): Date | null;
}

/**
 * Whether the picker has wheels, as in iOS. There each turn fires "change", so the choice counts when the picker closes
 * and loses the focus.
 */
const hasWheels = CSS.supports('-webkit-touch-callout', 'none');

/**
 * The device's own input for a date. iOS opens it for a touch only, not by a call, so on touch devices it lies over the
 * text box, transparent. On other devices a button opens it.
 */
export class DevicePicker {
  readonly element: HTMLInputElement;
  /** Whether the picker lies over the text box, for touches. */
  readonly liesOverBox = bringsKeyboard();
  private readonly pattern: string;
  private isChanged = false;
  private isFiring = false;

  constructor(private readonly settings: DevicePickerSettings) {
    const { format, label, minuteStep } = settings;
    const hasTime = /[HhKk]/.test(format);
    this.pattern = hasTime ? "yyyy-MM-dd'T'HH:mm" : 'yyyy-MM-dd';
    const { liesOverBox } = this;
    this.element = h('input', {
      type: hasTime ? 'datetime-local' : 'date',
      class: `devicePicker ${liesOverBox ? 'touchedPicker' : ''}`,
      step: hasTime && minuteStep ? 60 * minuteStep : null,
      tabindex: -1,
      'aria-hidden': !liesOverBox && 'true',
      'aria-label': `Choose ${label}`,
    });
    this.element.addEventListener('input', () => this.write());
    this.element.addEventListener(hasWheels ? 'blur' : 'change', () => this.finish());
  }

  /** Opens the picker after a press on something else. In iOS only the focus may open it. */
  open(): void {
    this.refresh();
    if (this.liesOverBox) this.element.focus();
    // Measuring forces a layout. Without it, a new picker would open in the corner of the window.
    this.element.getBoundingClientRect();
    try {
      this.element.showPicker();
    } catch {
      // The browser opens the picker only shortly after a press. The next press will open it.
    }
  }

  /**
   * Copies the date of the text box into the picker. It must happen before a press, because browsers open the picker
   * with the date that it has.
   */
  refresh(): void {
    if (this.isFiring) return;
    const textOf = (date: Date | null | undefined) => (date ? formatDate(date, this.pattern) : '');
    this.element.min = textOf(this.settings.readEarliest?.());
    this.element.value = textOf(this.settings.readDate());
  }

  private write(): void {
    const { value } = this.element;
    const { box, format } = this.settings;
    box.value = value && formatDate(parseDate(value, this.pattern), format);
    this.isChanged = true;
    this.fire('input');
  }

  private finish(): void {
    if (!this.isChanged) return;
    this.isChanged = false;
    this.fire('change');
  }

  /**
   * Fires an event of the text box. `refresh` is blocked meanwhile, so that it does not change a date that the user is
   * still choosing.
   */
  private fire(event: 'input' | 'change'): void {
    this.isFiring = true;
    this.settings.box.dispatchEvent(new Event(event, { bubbles: true }));
    this.isFiring = false;
  }
}
