import { addDays } from 'date-fns';
import type { Appointment, TargetView } from '../../contract/index.ts';
import { h, Widget, type Drag, type PressPoint } from '../../kit/index.ts';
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
  /** The number of days that the day view shows. */
  readonly dayCount: number;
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
  /** The months whose entries the page was drawn from. */
  private drawnMonths: (Month | undefined)[] | null = null;
  private partsToDraw: Generator<void> | null = null;
  private focusStop: HTMLElement | null = null;

  constructor(
    readonly date: Date,
    view: TargetView,
    protected readonly host: PageHost,
  ) {
    super(h('div', { class: 'cal-page' }));
    this.period = periodOf(view, date, host.dayCount);
  }

  /** The element that gets the focus when the user first tabs into the page. */
  protected abstract get firstFocusStop(): HTMLElement | null;
  /** Adapts the page to the size of the calendar. It is drawn again if other entries fit into it. */
  abstract fit(width: number, height: number): void;
  /** Draws the page in parts, one for each step of the generator, so that hidden pages delay no frame. */
  protected abstract draw(month: Month | undefined): Generator<void>;
  /** The time at a point of the window; null where the page has none. */
  abstract timeAt(x: number, y: number): Date | null;
  /** Returns a drag by which the entry follows the pointer. `onMove` gets its new time when it is dropped. */
  abstract startDrag(entry: Appointment, element: HTMLElement, point: PressPoint, onMove: (move: Move) => void): Drag;

  /** Whether the page shows. Keys and screen readers reach only this page. */
  set isOpen(isOpen: boolean) {
    this.element.ariaHidden = isOpen ? null : 'true';
    this.setFocusStop(isOpen ? this.firstFocusStop : null);
  }
  get isOpen(): boolean {
    return this.element.ariaHidden !== 'true';
  }

  /** Makes an element the only one that Tab reaches in the page. Arrow keys lead on from it. */
  setFocusStop(stop: HTMLElement | null): void {
    if (this.focusStop) this.focusStop.tabIndex = -1;
    this.focusStop = stop;
    if (stop) stop.tabIndex = 0;
  }

  focus(): void {
    this.focusStop?.focus();
  }

  /** The button before (-1) or after (1) another one. */
  neighbourOf(button: HTMLElement, direction: number): HTMLElement {
    const buttons = [...this.element.querySelectorAll<HTMLElement>('[data-day], [data-entry]:not(.apptDelete)')];
    return buttons[buttons.indexOf(button) + direction] ?? button;
  }

  /** Draws the whole page if its entries have changed. The focus stays on its entry. */
  update(): void {
    const hadFocus = this.element.contains(document.activeElement);
    const focused = this.entryAt(document.activeElement);
    while (this.updatePart());
    if (!this.isOpen) return;
    const isLost = hadFocus && !this.element.contains(document.activeElement);
    if (isLost && focused) return this.focusEntry(focused);
    if (!this.focusStop?.isConnected) this.setFocusStop(this.firstFocusStop);
    if (isLost) this.focus();
  }

  focusEntry({ id }: Appointment): void {
    this.setFocusStop(
      this.element.querySelector<HTMLElement>(`[data-entry="${CSS.escape(id)}"]`) ?? this.firstFocusStop,
    );
    this.focusStop?.focus({ preventScroll: true });
  }

  /** Draws the next part of the page. Returns false if nothing is left to draw. */
  updatePart(): boolean {
    const { first, days } = this.period;
    // The plans of neighbouring months decide which of the page's entries can be moved.
    const months = [this.date, first, addDays(first, days - 1)].map((date) => this.host.monthOf(date));
    if (months.some((month, index) => month !== this.drawnMonths?.[index]) || !this.drawnMonths) {
      this.drawnMonths = months;
      this.partsToDraw = this.draw(months[0]);
    }
    if (this.partsToDraw?.next().done) this.partsToDraw = null;
    return this.partsToDraw !== null;
  }

  redraw(): void {
    this.drawnMonths = null;
    this.update();
  }

  protected linkEntry(entry: Appointment, element: HTMLElement): HTMLElement {
    this.entries.set(element, entry);
    return element;
  }

  entryAt(target: Element | null): Appointment | undefined {
    const element = target?.closest('[data-entry]');
    return element ? this.entries.get(element) : undefined;
  }
}
