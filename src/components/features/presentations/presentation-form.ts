/*
 * Edits the descriptive fields of one presentation on a working copy. The input seeds two linked
 * signals, the entered values and the audience chips, and each edit runs through change(), which
 * swaps in a new object and clears the message. Going on runs the checks first, and the entered
 * presentation is emitted only when they find no fault.
 */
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
  viewChildren,
} from '@angular/core';
import { parseDate } from '../../../base/index.ts';
import { readAudience, type Audience, type Presentation } from '../../../contract/index.ts';
import { applDateFormat } from '../../core/page.ts';
import { QVAutosuggestComponent } from '../../kit/autosuggest.ts';
import { QVDateInputComponent } from '../../kit/date-input.ts';
import { addressOfLookup, type SuggestItem } from '../../kit/suggestions.ts';
import { BackButtonComponent } from './back-button.ts';

/**
 * The one display text of an audience member serves both the suggestion and the chip. setChips()
 * reads it back from the chip.
 */
const chipOf = ({ value, display }: Audience): SuggestItem => ({
  ...{ value, displaySuggestText: display, displayChipText: display },
  image: '',
});

/** The form of a presentation: its description, purpose, audience, note and period. */
@Component({
  selector: 'presentation-form',
  imports: [BackButtonComponent, QVAutosuggestComponent, QVDateInputComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrls: ['./pages.css', './presentation-form.css'],
  templateUrl: './presentation-form.html',
})
export class PresentationFormComponent {
  readonly presentation = input.required<Presentation>();
  readonly isMobile = input(false);
  readonly onAbort = output<void>();
  readonly onNext = output<Presentation>();

  protected readonly customers = addressOfLookup('sales_order', 'cust_code');
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly dates = viewChildren(QVDateInputComponent);
  /** The presentation as it is entered so far. */
  readonly entered = linkedSignal(() => this.presentation());
  /**
   * A new input object resets the chips along with the entered values, so the two stay in step.
   */
  readonly chipData = linkedSignal(() => readAudience(this.presentation().presAudience));
  protected readonly chips = computed(() => this.chipData().map(chipOf));
  protected readonly fault = signal('');

  /**
   * Compares by identity, not by content: text that is typed and then restored still counts as a
   * change.
   */
  readonly isChanged = computed(() => this.entered() !== this.presentation());

  protected firstLetter = (text?: string | null): string => (text ?? '').trim().charAt(0).toUpperCase();

  /**
   * The copy leaves the input presentation untouched, and its new identity is what isChanged()
   * looks for.
   */
  protected change(values: Partial<Presentation>): void {
    this.fault.set('');
    this.entered.update((entered) => ({ ...entered, ...values }));
  }
  protected setChips(chips: SuggestItem[]): void {
    this.chipData.set(chips.map(({ value, displayChipText }) => ({ value, display: displayChipText })));
    // Without chips the audience is stored as an empty string, not as "[]".
    this.change({ presAudience: this.chipData().length ? JSON.stringify(this.chipData()) : '' });
  }

  private findFault(): string {
    const { presDescr, presFromDate, presToDate } = this.entered();
    if (!presDescr.trim()) return 'Please describe the presentation.';
    // Text that was typed but never picked is no chip, so it would be lost without a word if the
    // form went on.
    const typed = this.element.querySelector<HTMLInputElement>('qv-autosuggest input')?.value.trim();
    if (typed) return `Please choose the customer that "${typed}" stands for.`;
    // The field of the date shows its own error.
    if (this.dates().some((date) => date.invalidText())) return 'Please correct the date.';
    // An empty date stays falsy and skips the comparison. Equal dates pass, since only a start
    // later than the end is a fault.
    const [from, to] = [presFromDate, presToDate].map((day) => day && parseDate(day, applDateFormat()).getTime());
    return from && to && from > to ? 'The presentation ends before it begins.' : '';
  }

  protected next(): void {
    // The empty string stands for no fault, here and in findFault().
    this.fault.set(this.findFault());
    if (!this.fault()) this.onNext.emit(this.entered());
  }
}
