/*
 * Draws one field of an order as plain text, a select, a date input, a text area or a text box,
 * and reports what the user does with it. The component keeps no edited value of its own: text
 * comes in through `value`, changes go out through `typed` and `entered`, and the parent decides
 * what comes back. Dates travel as text in the application's format and become `Date` objects just
 * for the datepicker. The directive puts the shared id, label and error attributes on whichever
 * control is drawn, reading them from the component around it.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  Directive,
  inject,
  input,
  linkedSignal,
  output,
} from '@angular/core';
import { DateAdapter } from '@angular/material/core';
import { MatDatepickerModule, type MatDatepickerInputEvent } from '@angular/material/datepicker';
import { mdiCalendarMonthOutline, mdiMagnify } from '@mdi/js';
import { formatDate, parseDate, plainNumber } from '../../../../base/index.ts';
import type { FormField } from '../../../../contract/index.ts';
import { dayFirstDates } from '../../../core/date-adapter.ts';
import { IconComponent } from '../../../core/icon.ts';
import { applDateFormat } from '../../../core/page.ts';
import { CalendarHeaderComponent } from '../../../kit/calendar-header.ts';
import { isNumberField } from './document-figures.ts';
import { EditorDateAdapter } from './editor-date-adapter.ts';

/**
 * Empty text gives null without parsing, and text that makes `parseDate` throw gives null too, so
 * a half-typed date cannot break the rendering.
 */
function readDate(text: string): Date | null {
  try {
    return text ? parseDate(text, applDateFormat()) : null;
  } catch {
    // Null tells `date` that the text is unusable, which lets it fall back to the date before.
    return null;
  }
}

/** The attributes that all kinds of inputs of an order's field have in common. */
@Directive({
  selector: '[qvOrderEntry]',
  host: {
    class: 'qv-field',
    '[class.errorField]': 'field.fault()',
    '[id]': 'field.fieldId()',
    '[attr.data-key-field]': 'field.keyField()',
    '[attr.aria-label]': 'field.label()',
    '[attr.aria-invalid]': 'field.fault() ? true : null',
  },
})
export class OrderEntryDirective {
  /**
   * Resolves because the directive sits inside the component's own template. The class is declared
   * further down, but this runs when an instance is created, after both classes exist.
   */
  protected readonly field = inject(OrderFieldComponent);
}

/** A field of an order, drawn by its type in the layout. A read-only field is plain text. */
@Component({
  selector: 'qv-order-field',
  imports: [IconComponent, MatDatepickerModule, OrderEntryDirective],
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
      <output [id]="fieldId()" [attr.aria-label]="label()">{{ shownText() }}</output>
    } @else {
      <span class="qv-order-entry">
        @if (field().options; as options) {
          <select #choice qvOrderEntry (change)="entered.emit(choice.value)">
            @if (!options.has(value())) {
              <option [value]="value()" selected>{{ value() }}</option>
            }
            @for (option of options; track option[0]) {
              <option [value]="option[0]" [selected]="option[0] === value()">{{ option[1] }}</option>
            }
          </select>
        } @else if (field().editStyle === 'date') {
          <input qvOrderEntry [matDatepicker]="picker" [value]="date()" (dateChange)="enterDate($event)" />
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
            qvOrderEntry
            rows="2"
            [value]="value()"
            (input)="typed.emit(area.value)"
            (change)="entered.emit(area.value)"
          ></textarea>
        } @else {
          <input
            #box
            qvOrderEntry
            autocomplete="off"
            [attr.inputmode]="isNumber() ? 'decimal' : null"
            [value]="value()"
            (input)="typed.emit(box.value)"
            (change)="enterText(box.value)"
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
  /**
   * The template tests `options` before `editStyle`, so a field with options becomes a select even
   * if its style is `date`.
   */
  readonly field = input.required<FormField>();
  readonly fieldId = input.required<string>();
  /**
   * For a field with options this is the key, not the label. A key missing from the options gets
   * an extra entry of its own, so the select still shows the current value.
   */
  readonly value = input('');
  readonly label = input('');
  /**
   * Any text here marks the control as invalid and appears below it; an empty string means no
   * error. The message also shows on a read-only field.
   */
  readonly fault = input('');
  /** Name of the field in learnt rules. Null on lines, because their values have no labels in the document. */
  readonly keyField = input<string | null>(null);
  readonly hasLookup = input(false);
  /**
   * Also removes the lookup button, whatever `hasLookup` says.
   */
  readonly isReadOnly = input(false);
  /** `typed` emits each change while the user types, `entered` the value when he leaves the field. */
  readonly typed = output<string>();
  /**
   * Selects and date inputs emit this one alone, without `typed` before it.
   */
  readonly entered = output<string>();
  readonly lookup = output<void>();

  protected readonly icons = { calendar: mdiCalendarMonthOutline, lookup: mdiMagnify };
  protected readonly calendarHeader = CalendarHeaderComponent;
  /**
   * Falls back to the raw value if there are no options or the key is unknown: with `A` mapped to
   * `Active`, `A` shows `Active` and `X` shows `X`.
   */
  protected readonly shownText = computed(() => this.field().options?.get(this.value()) ?? this.value());
  protected readonly isNumber = computed(() => isNumberField(this.field()));
  /** The date in the field. An invalid text does not change it, because a change would overwrite the text. */
  protected readonly date = linkedSignal<string, Date | null>({
    source: this.value,
    // Empty text clears the date. If a valid text is followed by `abc`, the earlier `Date` object
    // is returned again, so the binding sees no change and leaves the input alone. On the first
    // run `before` is undefined, and an invalid text gives null.
    computation: (text, before) => (text ? (readDate(text) ?? before?.value ?? null) : null),
  });

  protected enterText(text: string): void {
    // Numbers are normalised to the field's precision only here, on leaving the box; `typed`
    // passes on the raw text.
    this.entered.emit(this.isNumber() ? plainNumber(text, this.field().precision) : text);
  }
  protected enterDate({ value, targetElement }: MatDatepickerInputEvent<Date>): void {
    // The datepicker gives a null value for both empty and unreadable input. The trimmed raw text
    // is emitted then, so a cleared field yields an empty string and a mistyped date reaches the
    // parent as typed.
    this.entered.emit(value ? formatDate(value, applDateFormat()) : (targetElement as HTMLInputElement).value.trim());
  }
}
