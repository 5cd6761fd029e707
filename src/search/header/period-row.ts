import { mdiChevronLeft, mdiChevronRight } from '@mdi/js';
import { messageOf } from '../../base/index.ts';
import { h, icon, Widget } from '../../kit/index.ts';
import { Fault } from '../panel/fault.ts';
import { userCalendar } from '../model/calendar.ts';
import {
  currentPeriod,
  canBeTyped,
  periodKinds,
  readPeriod,
  stepPeriod,
  type Period,
  type PeriodKind,
} from '../model/periods.ts';

/** Inputs for a period: a list of kinds, a text box, and buttons for the previous and the next period. */
export class PeriodRow extends Widget {
  private readonly calendar = userCalendar();
  private readonly list: HTMLSelectElement;
  private readonly textBox = h('input', {
    id: 'veltoAdvSrch-txtBox',
    class: 'dayWeekMnthValShownTxtBx',
    'aria-label': 'Period',
  });
  private readonly steps: HTMLButtonElement[];
  private readonly fault = new Fault(this.element);

  /** With `isOptional`, the list also offers "Any time". */
  constructor(
    private period: Period | null,
    isOptional: boolean,
    private readonly changed: (period: Period | null) => void,
  ) {
    super(h('div', { class: 'searchPeriod' }));
    const kinds = Object.entries(periodKinds).map(([kind, { title }]) => new Option(title, kind));
    const any = isOptional ? [new Option('Any time', '')] : [];
    this.list = h(
      'select',
      { id: 'veltoAdvSrch-lstBox', class: 'dayWeekMonthLstBox', 'aria-label': 'Kind of period' },
      ...any,
      ...kinds,
    );
    const step = (direction: 1 | -1, name: string, id: string, picture: string) =>
      h(
        'button',
        { type: 'button', id, title: name, 'aria-label': name, onclick: () => this.step(direction) },
        icon(picture),
      );
    this.steps = [
      step(-1, 'Previous', 'veltoAdvSrch-prev', mdiChevronLeft),
      step(1, 'Next', 'veltoAdvSrch-next', mdiChevronRight),
    ];
    this.list.addEventListener('change', () => this.choose(this.list.value as PeriodKind | ''));
    this.textBox.addEventListener('change', () => this.updateFrmlArgsVal());
    const steps = h('div', { class: 'searchSteps' }, this.steps[0]!, this.textBox, this.steps[1]!);
    this.element.append(this.list, steps, this.fault.element);
    this.draw();
  }

  /** Focuses the text box if its text is not a period. Returns false if there is nothing to correct. */
  focusFault(): boolean {
    if (this.fault.text) this.textBox.focus();
    return this.fault.text !== '';
  }

  private draw(): void {
    const { period, list, textBox, steps } = this;
    list.value = period?.kind ?? '';
    textBox.value = period?.text ?? '';
    textBox.readOnly = !period || !canBeTyped(period.kind);
    for (const part of [textBox, ...steps]) part.hidden = !period;
  }

  private setPeriod(period: Period | null): void {
    this.period = period;
    this.fault.text = '';
    this.draw();
    this.changed(period);
  }

  private choose(kind: PeriodKind | ''): void {
    this.setPeriod(kind ? currentPeriod(kind, this.calendar) : null);
  }
  private step(direction: 1 | -1): void {
    if (this.period) this.setPeriod(stepPeriod(this.period, direction, this.calendar));
  }

  /**
   * Reads the typed period. If it is invalid, the previous one stays, and the user cannot search until he corrects it.
   */
  private updateFrmlArgsVal(): void {
    try {
      this.setPeriod(readPeriod(this.period!.kind, this.textBox.value, this.calendar));
    } catch (error) {
      this.fault.text = messageOf(error);
    }
  }
}
