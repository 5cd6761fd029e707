import { ChangeDetectionStrategy, Component, computed, input, output, viewChild } from '@angular/core';
import { mdiMagnify } from '@mdi/js';
import type { FilterDefinition } from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { QVDateInputComponent } from '../../kit/date-input.ts';
import { QVMonthPickerComponent } from '../../kit/pickers.ts';
import { QVCheckboxComponent, QVRadioButtonComponent } from '../../kit/selection.ts';
import { openLookup } from '../../lookup/open-lookup.ts';
import { currentValueOf, valuesOf } from '../engine/filters.ts';
import { SitePickerComponent } from './site-picker.ts';

/** The input for one filter of a dashboard. Its kind depends on the type of the filter. */
@Component({
  selector: 'filter-input',
  imports: [
    IconComponent,
    QVCheckboxComponent,
    QVDateInputComponent,
    QVMonthPickerComponent,
    QVRadioButtonComponent,
    SitePickerComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
  templateUrl: './filter-input.html',
  styleUrl: './filter-input.css',
})
export class FilterInputComponent {
  readonly filterInfo = input.required<FilterDefinition>();
  readonly dateFormat = input.required<string>();
  /** The first and the last date that can be chosen; null for no limit. */
  readonly fromDate = input<Date | null>(null);
  readonly toDate = input<Date | null>(null);
  /** The filter with its new value. */
  readonly valueChange = output<FilterDefinition>();

  protected readonly search = mdiMagnify;
  protected readonly inputKind = computed(() => {
    const { type, pophelp } = this.filterInfo();
    const kindOfType = { 4: 'date', 5: 'month', 6: 'year', 8: 'sites' }[String(type)];
    if (kindOfType) return kindOfType;
    if (pophelp) return 'lookup';
    // Options are visible in a list, and behind a button in a drop-down box.
    return String(type) === '2' || this.isMultiple() ? 'list' : 'drop-down';
  });
  protected readonly filterValue = computed(() => currentValueOf(this.filterInfo(), this.dateFormat()));
  protected readonly isMultiple = computed(() => this.filterInfo().multi_opt === '1');
  protected readonly selectedVal = computed(() => valuesOf(this.filterInfo(), this.dateFormat()));
  protected readonly items = computed(() => this.filterInfo().values?.item ?? []);
  protected readonly isAllChosen = computed(() => this.selectedVal().length === this.items().length);
  private readonly dateInput = viewChild(QVDateInputComponent);
  private readonly sitePicker = viewChild(SitePickerComponent);
  private readonly siteBox = computed(() => this.sitePicker()?.box());
  /** An entered text that is no date, or for which no site is chosen yet. */
  readonly invalidText = computed(() => this.dateInput()?.invalidText() || this.siteBox()?.unpickedText() || '');

  /** Resolves when the server has answered the search for a typed site, which may be chosen by that. */
  async whenSearched(): Promise<void> {
    await this.siteBox()?.whenSearched();
  }

  /** Adds a value to the chosen ones, or removes it. */
  changeMultipleValue(value: string): void {
    const chosen = this.selectedVal();
    this.change(chosen.includes(value) ? chosen.filter((one) => one !== value) : [...chosen, value]);
  }
  protected changeAll(): void {
    this.change(this.isAllChosen() ? [] : this.items().map(({ data }) => data));
  }
  protected change(changedValue: string | string[], changedText?: string): void {
    this.valueChange.emit({ ...this.filterInfo(), changedValue, changedText });
  }
  protected async openPophelp(): Promise<void> {
    const { pophelp, col_descr: title } = this.filterInfo();
    const answer = await openLookup({
      title,
      object: pophelp!.obj_name,
      field: pophelp!.field_name,
      several: this.isMultiple(),
      chosen: this.selectedVal(),
      tree: pophelp!.tree,
    });
    if (answer) this.change(answer.keys, answer.value);
  }
}
