import { A11yModule } from '@angular/cdk/a11y';
import { OverlayModule } from '@angular/cdk/overlay';
import {
  booleanAttribute,
  ChangeDetectionStrategy,
  Component,
  computed,
  effect,
  input,
  output,
  signal,
  untracked,
} from '@angular/core';
import { mdiClockOutline } from '@mdi/js';
import { IconComponent } from '../core/icon.ts';
import { asFormControl, FormControlBase } from './form-control.ts';

/** A time as the picker reports it: hours from "00" to "23". */
export interface TimeSelection {
  hhTime: string;
  mmTime: string;
  amPmTimePopUp: 'AM' | 'PM';
}
type Unit = 'hhTime' | 'mmTime';

/** Hours of a day, and minutes of an hour. */
const valuesPerUnit: Record<Unit, number> = { hhTime: 24, mmTime: 60 };
const pad = (number: number | string): string => String(number).padStart(2, '0');
/**
 * Minutes in the right half of the dial. The template draws each together with the minute opposite in the left half.
 */
const minuteRows = Array.from({ length: 29 }, (_, index) => index + 1);

/**
 * A time of day in two fields, with a clock to pick it from. A form holds it as "15:05":
 * `<qv-time-picker label="From" [(ngModel)]="from" />`
 */
@Component({
  selector: 'qv-time-picker',
  imports: [A11yModule, IconComponent, OverlayModule],
  providers: [asFormControl(() => QVTimePickerComponent)],
  changeDetection: ChangeDetectionStrategy.OnPush,
  templateUrl: './time-picker.html',
  styleUrl: './time-picker.css',
})
export class QVTimePickerComponent extends FormControlBase<string> {
  readonly label = input('Time');
  /** "15:05", where no form holds the time. */
  readonly qvValue = input('');
  readonly readOnly = input(false, { transform: booleanAttribute });
  /** True for one button with the whole time, in place of two fields. */
  readonly isCustomTimePicker = input(false, { transform: booleanAttribute });
  /** Each whole time that was picked or entered. */
  readonly onTimeSelection = output<TimeSelection>();

  /** Hours and minutes in the fields. */
  protected readonly hhTime = signal('');
  protected readonly mmTime = signal('');
  /** Time on the open clock, in twelve hours. The fields get it when the user confirms it. */
  protected readonly hhTimePopUp = signal('00');
  protected readonly mmTimePopUp = signal('00');
  protected readonly amPmTimePopUp = signal<'AM' | 'PM'>('AM');
  protected readonly isShowClock = signal(false);
  /** True while the clock's dial shows hours, false for minutes. */
  protected readonly isHrsClick = signal(true);
  protected readonly fault = signal('');
  /** The time that was last reported to the form. */
  private reported = '';
  protected readonly isLocked = computed(() => this.readOnly() || this.formDisabled());

  protected readonly clock = mdiClockOutline;
  protected readonly minuteRows = minuteRows;
  protected readonly hours = Array.from({ length: 12 }, (_, index) => index + 1);
  protected readonly fields = [
    { unit: 'hhTime', name: 'hours' },
    { unit: 'mmTime', name: 'minutes' },
  ] as const;
  protected readonly shown = computed(() => {
    if (!this.hhTime() || !this.mmTime()) return 'Choose';
    const { hours, half } = this.toClock(this.hhTime());
    return `${hours}:${this.mmTime()} ${half}`;
  });

  constructor() {
    super();
    effect(() => {
      const value = this.qvValue();
      untracked(() => this.writeValue(value));
    });
  }

  writeValue(value: string | null): void {
    const [, hours = '', minutes = ''] = /^(\d\d?):(\d\d)/.exec(value ?? '') ?? [];
    this.hhTime.set(hours && pad(hours));
    this.mmTime.set(minutes);
    this.reported = hours && `${pad(hours)}:${minutes}`;
    this.fault.set('');
  }

  /** Checks hours and minutes together, when the user has left both fields. */
  protected leave({ relatedTarget }: FocusEvent, group: HTMLElement): void {
    if (group.contains(relatedTarget as Node | null)) return;
    this.validate();
    this.touched();
  }

  protected textOf = (unit: Unit): string => this[unit]();

  /** Lets digits pass. The arrows step through the hours or minutes, and begin anew at their end. */
  numbersOnly(unit: Unit, event: KeyboardEvent): void {
    const { key, ctrlKey, metaKey } = event;
    const step = { ArrowUp: 1, ArrowDown: -1 }[key];
    if (step && !this.isLocked()) {
      this[unit].set(pad((Number(this[unit]()) + step + valuesPerUnit[unit]) % valuesPerUnit[unit]));
      this.validate();
    }
    if (step || (key.length === 1 && !/\d/.test(key) && !ctrlKey && !metaKey)) event.preventDefault();
  }

  /**
   * Takes a text that was typed or pasted. A whole time fills both fields. Phones do not report single keys, so the
   * text is cleaned here.
   */
  protected enter(unit: Unit, field: HTMLInputElement): void {
    const [, hours, minutes] = /^\s*(\d\d?)\s*[:.]\s*(\d\d)\s*$/.exec(field.value) ?? [];
    if (hours && minutes) {
      this.hhTime.set(hours);
      this.mmTime.set(minutes);
    } else this[unit].set(field.value.replace(/\D/g, '').slice(0, 2));
    field.value = this[unit]();
  }

  /** Reports a whole time. One that no clock has stays in the fields, to be mended. */
  protected validate(): void {
    const [hours, minutes] = [this.hhTime(), this.mmTime()];
    const isWrong = Number(hours) > 23 || Number(minutes) > 59;
    this.fault.set(isWrong ? `There is no ${hours || '00'}:${minutes || '00'}. The last time of a day is 23:59.` : '');
    if (isWrong) return;
    this.hhTime.set(hours && pad(hours));
    this.mmTime.set(minutes && pad(minutes));
    const value = hours && minutes ? `${this.hhTime()}:${this.mmTime()}` : '';
    if (value === this.reported) return;
    this.reported = value;
    this.report(value);
    const amPmTimePopUp = this.toClock(hours).half;
    if (value) this.onTimeSelection.emit({ hhTime: this.hhTime(), mmTime: this.mmTime(), amPmTimePopUp });
  }
  private toClock(hours: string): { hours: string; half: 'AM' | 'PM' } {
    return { hours: String(Number(hours) % 12 || 12), half: Number(hours) < 12 ? 'AM' : 'PM' };
  }

  showClock(): void {
    if (this.isShowClock()) return this.isShowClock.set(false);
    const { hours, half } = this.toClock(this.hhTime() || '0');
    this.hhTimePopUp.set(hours);
    this.mmTimePopUp.set(this.mmTime() || '00');
    this.amPmTimePopUp.set(half);
    this.isHrsClick.set(true);
    this.isShowClock.set(true);
  }

  /** Takes the time of the clock: 12 AM is midnight, 12 PM is noon. */
  setValues(): void {
    this.hhTime.set(pad((Number(this.hhTimePopUp()) % 12) + (this.amPmTimePopUp() === 'PM' ? 12 : 0)));
    this.mmTime.set(pad(this.mmTimePopUp()));
    // This reports the time again, even when the user has chosen the same one.
    this.reported = '';
    this.validate();
    this.isShowClock.set(false);
  }

  selectMM(minute: number): void {
    this.mmTimePopUp.set(pad((minute + 60) % 60));
  }
  protected selectHH(hour: number): void {
    this.hhTimePopUp.set(String((hour + 12) % 12 || 12));
  }

  /** The dial follows a finger or the mouse by its angle, as a single minute is too small to be hit. */
  protected point(event: PointerEvent): void {
    if (event.type !== 'pointerdown' && !event.buttons) return;
    const dial = event.currentTarget as HTMLElement;
    if (event.type === 'pointerdown') dial.setPointerCapture(event.pointerId);
    const { left, top, width, height } = dial.getBoundingClientRect();
    const angle = Math.atan2(event.clientX - left - width / 2, top + height / 2 - event.clientY) / (2 * Math.PI);
    // A tap with a finger selects the nearest number on the dial, which has one for every five minutes.
    const step = event.type === 'pointerdown' && event.pointerType === 'touch' ? 5 : 1;
    if (this.isHrsClick()) this.selectHH(Math.round(angle * 12));
    else this.selectMM(Math.round((angle * 60) / step) * step);
  }
  protected showMinutes(): void {
    this.isHrsClick.set(false);
  }

  protected turn(event: KeyboardEvent): void {
    const step = { ArrowUp: 1, ArrowRight: 1, ArrowDown: -1, ArrowLeft: -1 }[event.key];
    if (!step) return;
    event.preventDefault();
    if (this.isHrsClick()) this.selectHH(Number(this.hhTimePopUp()) + step);
    else this.selectMM(Number(this.mmTimePopUp()) + step);
  }

  /** Angle of a number on the dial, and of the hand that points to it. */
  protected angleOf = (number: number, count: number): string => `${(number / count) * 360}deg`;
  protected readonly hand = computed(() =>
    this.isHrsClick() ? this.angleOf(Number(this.hhTimePopUp()), 12) : this.angleOf(Number(this.mmTimePopUp()), 60),
  );
  protected isMarked = (minute: number): boolean => Number(this.mmTimePopUp()) === minute;
}
