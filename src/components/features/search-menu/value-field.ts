/*
 * Picks a control to suit the column and the operator, and reports what the user enters as one
 * text. A column with options gets checkboxes for "IN" and a drop-down list otherwise; without
 * options it is a calendar or a text box. The starting value is copied once on init, and from then
 * on data flows only outwards through `changed`. The checkboxes keep their ticked codes in
 * `entries`, because their text has to be put together from several controls.
 */
import { ChangeDetectionStrategy, Component, computed, input, output, signal, type OnInit } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { entriesOf, type ColumnInfo, type FilterOperator } from '../../../contract/index.ts';
import { QVDateInputComponent } from '../../kit/date-input.ts';
import { isDay, isNumber, type FilterColumn } from './filters.ts';

/**
 * A field for a value to search for: a calendar, a choice, or a text. It reports each change as a text, also one that
 * the column cannot have. The entries of a list are joined by commas.
 */
@Component({
  selector: 'qv-search-value',
  imports: [FormsModule, QVDateInputComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
    }
    fieldset {
      display: flex;
      flex-wrap: wrap;
      gap: 0 var(--space-4);
      margin: 0;
      padding: 0;
      border: 0;
    }
    fieldset > label {
      display: inline-flex;
      align-items: center;
      gap: var(--space-2);
      min-height: 44px;
    }
    input[type='checkbox'] {
      width: 20px;
      height: 20px;
      accent-color: var(--mat-sys-primary);
    }
  `,
  template: `
    @if (options(); as options) {
      <span aria-hidden="true">{{ label() }}</span>
      @if (isList()) {
        <fieldset [attr.aria-label]="label()">
          @for (option of options; track option[0]) {
            <label>
              <input type="checkbox" [checked]="entries().includes(option[0])" (change)="toggle(option[0])" />{{
                option[1]
              }}
            </label>
          }
        </fieldset>
      } @else {
        <select #choice class="qv-field" [attr.aria-label]="label()" (change)="change(choice.value)">
          <option value=""></option>
          @for (option of options; track option[0]) {
            <option [value]="option[0]" [selected]="option[0] === initialText()">{{ option[1] }}</option>
          }
        </select>
      }
    } @else if (isCalendar()) {
      <span aria-hidden="true">{{ label() }}</span>
      <qv-date-input
        #day
        [label]="label()"
        [dateFormat]="dateFormat()"
        [ngModel]="initialText()"
        [ngModelOptions]="{ standalone: true }"
        (ngModelChange)="change($event || day.invalidText())"
      />
    } @else {
      <label>
        {{ label() }}
        <input
          #box
          class="qv-field"
          autocomplete="off"
          [attr.inputmode]="isNumeric() ? 'decimal' : null"
          [value]="initialText()"
          [placeholder]="isList() ? 'With commas between them' : ''"
          (input)="change(box.value)"
        />
      </label>
    }
  `,
})
export class SearchValueComponent implements OnInit {
  readonly column = input.required<Pick<ColumnInfo, 'type'> & Partial<FilterColumn>>();
  readonly operator = input<FilterOperator>('=');
  readonly label = input.required<string>();
  readonly dateFormat = input.required<string>();
  /** The value that the field begins with. Later ones are ignored: they are what the user has just entered. */
  readonly value = input('');
  readonly changed = output<string>();

  /**
   * A copy, so that a parent may bind the reported text back to `value` without the control being
   * rewritten while the user types.
   */
  protected readonly initialText = signal('');
  /**
   * Ticked codes in the order of ticking, which is also their order in the reported text.
   */
  protected readonly entries = signal<readonly string[]>([]);
  protected readonly isList = computed(() => this.operator() === 'IN');
  /** True when the user enters a part of the value, for which a calendar would be of no use. */
  private readonly isPart = computed(() => this.operator().includes('LIKE') || this.operator() === 'CONTAINS');
  /**
   * Spread into an array of pairs, code first and shown text second, as the template reads them.
   * Null leads on to the calendar or the text box. An empty set of options still gives an array,
   * which is truthy, so a choice without entries is drawn.
   */
  protected readonly options = computed(() => {
    const { options } = this.column();
    return options ? [...options] : null;
  });
  /**
   * A calendar gives a single day, so "IN" on a day column without options falls through to the
   * text box, where several days can be typed with commas.
   */
  protected readonly isCalendar = computed(() => isDay(this.column()) && !this.isList() && !this.isPart());
  /**
   * Decides only which keyboard a touch device offers. Lists need commas and parts may need other
   * characters, so both keep the full one.
   */
  protected readonly isNumeric = computed(() => isNumber(this.column()) && !this.isList() && !this.isPart());

  /**
   * Bound inputs have no values yet while the fields are initialized, so the copying waits until
   * here.
   */
  ngOnInit(): void {
    this.initialText.set(this.value());
    this.entries.set(entriesOf(this.value()));
  }

  /**
   * Passes the text on unchecked. When the calendar yields no day, the template sends its
   * `invalidText()` instead, so the parent can tell a wrong entry from an empty one.
   */
  protected change(text: string): void {
    this.changed.emit(text);
  }

  protected toggle(code: string): void {
    // Builds a new array, since a signal ignores a change made inside the old one. From A and B,
    // toggling A leaves B; toggling A again gives "B,A".
    this.entries.update((codes) => (codes.includes(code) ? codes.filter((one) => one !== code) : [...codes, code]));
    // Unticking the last box reports an empty text.
    this.change(this.entries().join());
  }
}
