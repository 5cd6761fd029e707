import { addDays } from 'date-fns';
import type { Appointment, TargetView } from '../../contract/index.ts';
import { h, Widget, type Drag, type Touched } from '../../kit/index.ts';
import type { Month } from './data.ts';
import { periodOf, type Period } from './dates.ts';

/** An entry with another time than it had. */
export interface Move {
  entry: Appointment;
  start: Date;
  end: Date;
}

/** The calendar around a page, as far as the page needs it. */
export interface PageHost {
  readonly calObjName: string;
  /** Days that the day view has room for. */
  readonly wide: number;
  /** The size of the user's letters, in pixels. The height of lines follows it. */
  readonly rem: number;
  readonly highlightedDate: Date | null;
  monthOf(date: Date): Month | undefined;
  canMove(entry: Appointment): boolean;
}

/** One page of a calendar: the month, week or day around a date. */
export abstract class CalendarPage extends Widget {
  readonly period: Period;
  /** Entries by their elements. */
  private readonly entries = new WeakMap<Element, Appointment>();
  /** The months from which the page was drawn. */
  private drawn: (Month | undefined)[] | null = null;
  private parts: Generator<void> | null = null;
  private stop: HTMLElement | null = null;

  constructor(
    readonly date: Date,
    view: TargetView,
    protected readonly host: PageHost,
  ) {
    super(h('div', { class: 'cal-page' }));
    this.period = periodOf(view, date, host.wide);
  }

  /** The element that gets the focus when keys enter the page. */
  protected abstract get firstStop(): HTMLElement | null;
  /** Adapts the page to the size of the calendar, and draws the parts again that no longer fit. */
  abstract fit(width: number, height: number): void;
  /** Draws the page part by part, so that a page that is not visible yet holds up no frame. */
  protected abstract draw(month: Month | undefined): Generator<void>;
  /** The time at a point of the window; null where the page has none. */
  abstract timeAt(x: number, y: number): Date | null;
  /** Lets an entry follow the pointer, and reports its new time at the end. */
  abstract carry(entry: Appointment, element: HTMLElement, touched: Touched, moved: (move: Move) => void): Drag;

  /** Whether the page shows. Keys and screen readers reach only this page. */
  set isOpen(isOpen: boolean) {
    this.element.ariaHidden = isOpen ? null : 'true';
    this.letIn(isOpen ? this.firstStop : null);
  }
  get isOpen(): boolean {
    return this.element.ariaHidden !== 'true';
  }

  /** Keys enter the page at one place; arrows lead on from there. */
  letIn(stop: HTMLElement | null): void {
    if (this.stop) this.stop.tabIndex = -1;
    this.stop = stop;
    if (stop) stop.tabIndex = 0;
  }

  focus(): void {
    this.stop?.focus();
  }

  /** The button before or behind one. */
  neighbourOf(button: HTMLElement, way: number): HTMLElement {
    const buttons = [...this.element.querySelectorAll<HTMLElement>('[data-day], [data-entry]:not(.apptDelete)')];
    return buttons[buttons.indexOf(button) + way] ?? button;
  }

  /** Draws the current entries. Parts that have not changed stay as they are. */
  update(): void {
    const hadFocus = this.element.contains(document.activeElement);
    const focused = this.entryAt(document.activeElement);
    while (this.updatePart());
    if (!this.isOpen) return;
    const isLost = hadFocus && !this.element.contains(document.activeElement);
    if (isLost && focused) return this.goTo(focused);
    if (!this.stop?.isConnected) this.letIn(this.firstStop);
    if (isLost) this.focus();
  }

  goTo({ id }: Appointment): void {
    this.letIn(this.element.querySelector<HTMLElement>(`[data-entry="${CSS.escape(id)}"]`) ?? this.firstStop);
    this.stop?.focus({ preventScroll: true });
  }

  /** Draws the next part; false when all of it is there. */
  updatePart(): boolean {
    const { first, days } = this.period;
    // Plans of the months beside it decide which entries can be moved.
    const months = [this.date, first, addDays(first, days - 1)].map((date) => this.host.monthOf(date));
    if (months.some((month, index) => month !== this.drawn?.[index]) || !this.drawn) {
      this.drawn = months;
      this.parts = this.draw(months[0]);
    }
    if (this.parts?.next().done) this.parts = null;
    return this.parts !== null;
  }

  redraw(): void {
    this.drawn = null;
    this.update();
  }

  protected keep(entry: Appointment, element: HTMLElement): HTMLElement {
    this.entries.set(element, entry);
    return element;
  }

  entryAt(target: Element | null): Appointment | undefined {
    const element = target?.closest('[data-entry]');
    return element ? this.entries.get(element) : undefined;
  }
}
