import { ChangeDetectionStrategy, Component, computed, input, linkedSignal, output } from '@angular/core';
import { MatDatepickerModule, type MatDatepickerInputEvent } from '@angular/material/datepicker';
import { mdiCalendarMonthOutline } from '@mdi/js';
import { formatDate, parseDate } from '../../base/index.ts';
import { dayFirstDates } from '../core/date-adapter.ts';
import { IconComponent } from '../core/icon.ts';
import { applDateFormat } from '../core/page.ts';
import { asFormControl, FormControlBase } from './form-control.ts';
import { CalendarHeaderComponent } from './calendar-header.ts';

let count = 0;

/**
 * A date in the application's format, typed or taken from a calendar. A text that is no date stays in the field, to be
 * mended, and the control has no value then.
 */
@Component({
  selector: 'qv-date-input',
  imports: [IconComponent, MatDatepickerModule],
  providers: [dayFirstDates, asFormControl(() => QVDateInputComponent)],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
    }
    .qv-date {
      display: flex;
      position: relative;
    }
    .qv-date > input {
      min-width: 0;
      padding-inline-end: 44px;
    }
    .qv-date > button {
      position: absolute;
      inset-inline-end: 0;
    }
    .qv-date-fault {
      color: var(--danger);
    }
  `,
  template: `
    <span class="qv-date">
      <input
        class="qv-field"
        [id]="id"
        [attr.aria-label]="label()"
        [attr.aria-labelledby]="id"
        [attr.aria-invalid]="invalidText() ? true : null"
        [matDatepicker]="picker"
        [min]="min()"
        [max]="max()"
        [disabled]="formDisabled()"
        [value]="date()"
        (dateChange)="change($event)"
        (blur)="touched()"
      />
      <button
        type="button"
        class="qv-icon-button"
        aria-label="Calendar"
        [disabled]="formDisabled()"
        (click)="picker.open()"
      >
        <qv-icon [path]="icon" />
      </button>
    </span>
    @if (invalidText()) {
      <span class="qv-date-fault" role="alert">"{{ invalidText() }}" is not a date.</span>
    }
    <mat-datepicker #picker [calendarHeaderComponent]="header" />
  `,
})
export class QVDateInputComponent extends FormControlBase<string> {
  readonly label = input('Date');
  /** The date, where no form holds it. */
  readonly qvValue = input('');
  readonly dateFormat = input(applDateFormat());
  readonly min = input<Date | null>(null);
  readonly max = input<Date | null>(null);
  readonly qvChange = output<string>();

  /** The calendar takes its name from the element that labels the field, which is the field itself. */
  protected readonly id = `qv-date-input-${++count}`;
  protected readonly header = CalendarHeaderComponent;
  protected readonly icon = mdiCalendarMonthOutline;
  private readonly value = linkedSignal(() => this.qvValue());
  protected readonly date = computed(() => {
    try {
      return this.value() ? parseDate(this.value(), this.dateFormat()) : null;
    } catch {
      return null;
    }
  });
  /** An entered text that is no date. */
  readonly invalidText = linkedSignal({ source: this.qvValue, computation: () => '' });

  writeValue(value: string | null): void {
    this.value.set(value ?? '');
    this.invalidText.set('');
  }

  protected change({ value, targetElement }: MatDatepickerInputEvent<Date>): void {
    this.invalidText.set(value ? '' : (targetElement as HTMLInputElement).value.trim());
    const text = value ? formatDate(value, this.dateFormat()) : '';
    // A text that is no date stays in the field.
    if (!this.invalidText()) this.value.set(text);
    this.report(text);
    if (!this.invalidText()) this.qvChange.emit(text);
  }
}
