import { ChangeDetectionStrategy, Component, computed, input, linkedSignal, output } from '@angular/core';
import { DateAdapter } from '@angular/material/core';
import { MatDatepickerModule, type MatDatepickerInputEvent } from '@angular/material/datepicker';
import { mdiCalendar, mdiMagnify } from '@mdi/js';
import { formatDate, parseDate } from '../../../../base/index.ts';
import type { FormField } from '../../../../contract/index.ts';
import { dayFirstDates } from '../../../core/date-adapter.ts';
import { IconComponent } from '../../../core/icon.ts';
import { applDateFormat } from '../../../core/page.ts';
import { CalendarHeaderComponent } from '../../../kit/calendar-header.ts';
import { EditorDateAdapter } from './editor-date-adapter.ts';

function readDate(text: string): Date | null {
  try {
    return text ? parseDate(text, applDateFormat()) : null;
  } catch {
    return null;
  }
}

/** One field of an order, as its layout tells. A field that the user may not change is plain text. */
@Component({
  selector: 'qv-order-field',
  imports: [IconComponent, MatDatepickerModule],
  providers: [dayFirstDates, { provide: DateAdapter, useClass: EditorDateAdapter }],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
    }
    .qv-order-entry {
      display: flex;
    }
    output {
      display: block;
      min-height: 1.4em;
      padding: var(--space-2) 0;
      overflow-wrap: anywhere;
      color: var(--ink);
      font-size: var(--text-m);
    }
    .errorField {
      border-color: var(--danger);
    }
    .qv-order-fault {
      color: var(--danger);
      font-size: var(--text-s);
    }
  `,
  template: `
    @if (isReadOnly()) {
      <output [id]="fieldId()" [attr.aria-label]="label()">{{ shown() }}</output>
    } @else {
      <span class="qv-order-entry">
        @if (field().options; as options) {
          <select
            #choice
            class="qv-field"
            [class.errorField]="fault()"
            [id]="fieldId()"
            [attr.data-key-field]="keyField()"
            [attr.aria-label]="label()"
            [attr.aria-invalid]="fault() ? true : null"
            (change)="entered.emit(choice.value)"
          >
            @if (!options.has(value())) {
              <option [value]="value()" selected>{{ value() }}</option>
            }
            @for (option of options; track option[0]) {
              <option [value]="option[0]" [selected]="option[0] === value()">{{ option[1] }}</option>
            }
          </select>
        } @else if (field().editStyle === 'date') {
          <input
            class="qv-field"
            [class.errorField]="fault()"
            [id]="fieldId()"
            [attr.data-key-field]="keyField()"
            [attr.aria-label]="label()"
            [attr.aria-invalid]="fault() ? true : null"
            [matDatepicker]="picker"
            [value]="date()"
            (dateChange)="takeDate($event)"
          />
          <button
            type="button"
            class="qv-icon-button"
            [attr.aria-label]="'Calendar: ' + label()"
            (click)="picker.open()"
          >
            <qv-icon [path]="icons.calendar" />
          </button>
          <mat-datepicker #picker [calendarHeaderComponent]="calendarHeader" />
        } @else if (field().editStyle === 'textarea') {
          <textarea
            #area
            class="qv-field"
            rows="2"
            [class.errorField]="fault()"
            [id]="fieldId()"
            [attr.data-key-field]="keyField()"
            [attr.aria-label]="label()"
            [attr.aria-invalid]="fault() ? true : null"
            [value]="value()"
            (input)="typed.emit(area.value)"
            (change)="entered.emit(area.value)"
          ></textarea>
        } @else {
          <input
            #box
            class="qv-field"
            autocomplete="off"
            [class.errorField]="fault()"
            [id]="fieldId()"
            [attr.data-key-field]="keyField()"
            [attr.inputmode]="isNumber() ? 'decimal' : null"
            [attr.aria-label]="label()"
            [attr.aria-invalid]="fault() ? true : null"
            [value]="value()"
            (input)="typed.emit(box.value)"
            (change)="entered.emit(box.value)"
          />
        }
        @if (hasLookup()) {
          <button
            type="button"
            class="qv-icon-button icon-pophelp"
            [attr.aria-label]="'Look up: ' + label()"
            (click)="lookup.emit()"
          >
            <qv-icon [path]="icons.lookup" />
          </button>
        }
      </span>
    }
    @if (fault()) {
      <span class="qv-order-fault" role="alert">{{ fault() }}</span>
    }
  `,
})
export class OrderFieldComponent {
  readonly field = input.required<FormField>();
  readonly fieldId = input.required<string>();
  readonly value = input('');
  readonly label = input('');
  readonly fault = input('');
  /** Name of the field in a learnt rule. Null on lines, where no label stands before a value. */
  readonly keyField = input<string | null>(null);
  readonly hasLookup = input(false);
  readonly isReadOnly = input(false);
  /** `typed` reports each change while the user types, `entered` the value with which he leaves the field. */
  readonly typed = output<string>();
  readonly entered = output<string>();
  readonly lookup = output<void>();

  protected readonly icons = { calendar: mdiCalendar, lookup: mdiMagnify };
  protected readonly calendarHeader = CalendarHeaderComponent;
  protected readonly shown = computed(() => this.field().options?.get(this.value()) ?? this.value());
  protected readonly isNumber = computed(() => ['number', 'decimal'].includes(this.field().dataType));
  /** The date in the field. A text that is no date leaves the earlier date, so that the text stays in the field. */
  protected readonly date = linkedSignal<string, Date | null>({
    source: this.value,
    computation: (text, before) => (text ? (readDate(text) ?? before?.value ?? null) : null),
  });

  protected takeDate({ value, targetElement }: MatDatepickerInputEvent<Date>): void {
    this.entered.emit(value ? formatDate(value, applDateFormat()) : (targetElement as HTMLInputElement).value.trim());
  }
}
