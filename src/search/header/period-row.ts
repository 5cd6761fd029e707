import { mdiChevronLeft, mdiChevronRight } from '@mdi/js';
import { messageOf } from '../../base/index.ts';
import { h, icon, Widget } from '../../kit/index.ts';
import { Fault } from '../panel/fault.ts';
import { userCalendar } from '../model/calendar.ts';
import {
  currentPeriod,
  isTyped,
  periodKinds,
  readPeriod,
  stepPeriod,
  type Period,
  type PeriodKind,
} from '../model/periods.ts';

/** Chooses a period: its kind, the one before or behind, or as it is typed. */
export class PeriodRow extends Widget {
  private readonly calendar = userCalendar();
  private readonly list: HTMLSelectElement;
  private readonly box = h('input', {
    id: 'veltoAdvSrch-txtBox',
    class: 'dayWeekMnthValShownTxtBx',
    'aria-label': 'Period',
  });
  private readonly steps: HTMLButtonElement[];
  private readonly fault = new Fault(this.element);

  /** `isFree`: there may be no period at all. */
  constructor(
    private period: Period | null,
    isFree: boolean,
    private readonly changed: (period: Period | null) => void,
  ) {
    super(h('div', { class: 'searchPeriod' }));
    const kinds = Object.entries(periodKinds).map(([kind, { title }]) => new Option(title, kind));
    const any = isFree ? [new Option('Any time', '')] : [];
    this.list = h(
      'select',
      { id: 'veltoAdvSrch-lstBox', class: 'dayWeekMonthLstBox', 'aria-label': 'Kind of period' },
      ...any,
      ...kinds,
    );
    const step = (way: 1 | -1, name: string, id: string, picture: string) =>
      h(
        'button',
        { type: 'button', id, title: name, 'aria-label': name, onclick: () => this.step(way) },
        icon(picture),
      );
    this.steps = [
      step(-1, 'Previous', 'veltoAdvSrch-prev', mdiChevronLeft),
      step(1, 'Next', 'veltoAdvSrch-next', mdiChevronRight),
    ];
    this.list.addEventListener('change', () => this.choose(this.list.value as PeriodKind | ''));
    this.box.addEventListener('change', () => this.updateFrmlArgsVal());
    const steps = h('div', { class: 'searchSteps' }, this.steps[0]!, this.box, this.steps[1]!);
    this.element.append(this.list, steps, this.fault.element);
    this.draw();
  }

  /** Leads to the box if its text is no period; false if there is nothing to correct. */
  goToFault(): boolean {
    if (this.fault.text) this.box.focus();
    return this.fault.text !== '';
  }

  private draw(): void {
    const { period, list, box, steps } = this;
    list.value = period?.kind ?? '';
    box.value = period?.text ?? '';
    box.readOnly = !period || !isTyped(period.kind);
    for (const part of [box, ...steps]) part.hidden = !period;
  }

  private take(period: Period | null): void {
    this.period = period;
    this.fault.text = '';
    this.draw();
    this.changed(period);
  }

  private choose(kind: PeriodKind | ''): void {
    this.take(kind ? currentPeriod(kind, this.calendar) : null);
  }
  private step(way: 1 | -1): void {
    if (this.period) this.take(stepPeriod(this.period, way, this.calendar));
  }

  /** Takes a typed period. If it is none, the one before stays until it is corrected, and nothing can be searched. */
  private updateFrmlArgsVal(): void {
    try {
      this.take(readPeriod(this.period!.kind, this.box.value, this.calendar));
    } catch (error) {
      this.fault.text = messageOf(error);
    }
  }
}
