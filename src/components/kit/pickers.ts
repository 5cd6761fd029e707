/*
 * One class serves both the month and the year picker, and the tag name of its element decides
 * which it is. The chosen period is kept as text; a date is derived from that text for the
 * calendar, and the button's caption from the date. A choice in the calendar goes the other way:
 * it is formatted to text, stored, reported to the form and then emitted.
 */
import { A11yModule } from '@angular/cdk/a11y';
import { OverlayModule } from '@angular/cdk/overlay';
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  ElementRef,
  inject,
  input,
  linkedSignal,
  output,
  signal,
} from '@angular/core';
import { MatDatepickerModule } from '@angular/material/datepicker';
import { mdiCalendarMonthOutline } from '@mdi/js';
import { format } from 'date-fns';
import { dayFirstDates } from '../core/date-adapter.ts';
import { IconComponent } from '../core/icon.ts';
import { CalendarHeaderComponent } from './calendar-header.ts';
import { asFormControl, FormControlBase } from './form-control.ts';

/** A button that says which month or year is chosen, and opens a calendar for another one. */
@Component({
  selector: 'qv-month-picker, qv-year-picker',
  imports: [A11yModule, IconComponent, MatDatepickerModule, OverlayModule],
  providers: [dayFirstDates, asFormControl(() => QVMonthPickerComponent)],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    .qv-calendar {
      width: 296px;
      max-height: calc(100dvh - 16px);
      overflow-y: auto;
      border-radius: var(--radius);
      background: var(--paper);
      box-shadow: var(--shadow-high);
    }
  `,
  template: `
    <button
      #origin="cdkOverlayOrigin"
      type="button"
      class="qv-field"
      cdkOverlayOrigin
      [attr.aria-label]="label() + ' ' + shown()"
      [disabled]="formDisabled()"
      (click)="open()"
    >
      {{ shown() || 'Choose' }}
      <qv-icon [path]="picture" />
    </button>
    <ng-template
      cdkConnectedOverlay
      cdkConnectedOverlayHasBackdrop
      cdkConnectedOverlayPush
      [cdkConnectedOverlayViewportMargin]="8"
      cdkConnectedOverlayBackdropClass="cdk-overlay-transparent-backdrop"
      [cdkConnectedOverlayOrigin]="origin"
      [cdkConnectedOverlayOpen]="isOpen()"
      (backdropClick)="isOpen.set(false)"
      (detach)="isOpen.set(false)"
    >
      <mat-calendar
        cdkTrapFocus
        cdkTrapFocusAutoCapture
        class="qv-calendar"
        [headerComponent]="header"
        [startView]="isForYears ? 'multi-year' : 'year'"
        [startAt]="date()"
        [selected]="date()"
        (monthSelected)="isForYears || choose($event)"
        (yearSelected)="isForYears && choose($event)"
      />
    </ng-template>
  `,
})
export class QVMonthPickerComponent extends FormControlBase<string> {
  readonly label = input('');
  /** "MM/yyyy", or "yyyy" for a year. */
  readonly qvValue = input('');
  /**
   * Fires for a month picker only, as changeYear does for a year picker, with the text just
   * stored.
   */
  readonly changeMonth = output<string>();
  readonly changeYear = output<string>();
  /** Reports that the calendar has opened. */
  readonly opened = output<void>();

  /**
   * Compared in capitals because tagName is upper case for HTML elements.
   */
  protected readonly isForYears =
    inject<ElementRef<HTMLElement>>(ElementRef).nativeElement.tagName === 'QV-YEAR-PICKER';
  /**
   * The overlay's detach must reset this too: if it stayed true, the next press of the button
   * would change nothing and the calendar would not open again.
   */
  protected readonly isOpen = signal(false);
  protected readonly header = CalendarHeaderComponent;
  protected readonly picture = mdiCalendarMonthOutline;
  /**
   * Holds what the form or the user last set, until qvValue itself changes and takes over again.
   */
  private readonly value = linkedSignal(() => this.qvValue());
  /**
   * "03/2024" gives 1 March 2024, since Date counts months from 0. "2024" has no month, so the
   * default '1' makes it 1 January. Text of another shape leaves year undefined and gives null.
   */
  protected readonly date = computed(() => {
    const [, month = '1', year] = /^(?:(\d\d?)\/)?(\d{4})$/.exec(this.value()) ?? [];
    return year ? new Date(Number(year), Number(month) - 1, 1) : null;
  });
  /**
   * 1 March 2024 shows as "Mar 2024", or "2024" for years. Without a date the empty text lets the
   * button say "Choose".
   */
  protected readonly shown = computed(() => {
    const date = this.date();
    return date ? format(date, this.isForYears ? 'yyyy' : 'MMM yyyy') : '';
  });

  writeValue(value: string | null): void {
    this.value.set(value ?? '');
  }
  protected open(): void {
    this.isOpen.set(true);
    this.opened.emit();
  }
  /**
   * The template passes on just one of the calendar's two selection events, so picking a year in a
   * month picker merely leads on to its months. For March 2024 the stored text is "03/2024" or
   * "2024", forms that the pattern in date reads back.
   */
  protected choose(date: Date): void {
    this.isOpen.set(false);
    this.value.set(format(date, this.isForYears ? 'yyyy' : 'MM/yyyy'));
    this.report(this.value());
    (this.isForYears ? this.changeYear : this.changeMonth).emit(this.value());
  }
}
