/*
 * Draws one or more days side by side over 24 hours, with entries of whole days as bars above
 * them. Titles and bars are drawn at once, the columns step by step, so that the caller can spread
 * the work. Drawing, dragging and finding the time at a point all rely on a minute being one pixel
 * high. `days` and `columns` have the same order, and an index into one is used for the other. The
 * width from `fit` decides how much an entry shows, so it has to be set before entries are drawn.
 */
import { isToday, isWeekend } from 'date-fns';
import { formatDate, VeltoGlobal } from '../../base/index.ts';
import type { Appointment, TargetView } from '../../contract/index.ts';
import { h, type Drag, type PressPoint } from '../../kit/index.ts';
import type { Month } from './data.ts';
import { daysOf, timeText } from './dates.ts';
import { drawBar, drawEntry } from './entries.ts';
import { dragEntry } from './entry-drag.ts';
import { emptyDay, placeTimed, stackBars } from './entry-places.ts';
import { CalendarPage, type Move, type PageHost } from './page.ts';

/** Height of an hour in pixels. A minute must be one pixel, because entries are placed by their minutes. */
const hourHeight = 60;
/** Width of the column with the hours, in rem. */
const hoursWidth = 3.2;
/**
 * Hours by their number, both included: the row that begins at 17:00 is still marked, which makes
 * ten rows.
 */
const workingHours = { start: 8, end: 17 };
/** A hidden page draws this many entries at a time. Drawn together, a busy day's entries would hold up a swipe. */
const partSize = 18;
/** New entries begin at full or half hours. Minutes. */
const newEntryStep = 30;

const hours = Array.from({ length: 24 }, (_, hour) => hour);
const isWorking = (hour: number) => hour >= workingHours.start && hour <= workingHours.end;

/** The lines between the hours. */
const drawLines = () =>
  hours.map((hour) => h('div', { class: `major-time-interval ${isWorking(hour) ? 'working-hours' : ''}` }));
const drawHours = () =>
  hours.map((hour) => {
    // "9:00 am" is split into the time and its half of the day. "09:00" has no second part, so no
    // element is made for it. Only the hour of this date matters.
    const [text = '', ampm = ''] = timeText(new Date(2000, 0, 1, hour)).split(' ');
    const words = [h('div', { class: hour === 12 ? 'hour-noon-text' : 'hour-text' }, text)];
    if (ampm) words.push(h('div', { class: 'ampm-text' }, ampm));
    return h('div', { class: 'hour-label' }, h('div', { class: 'hour-layout' }, ...words));
  });

/** Name and date of a day. On phones and on Android they are short if the view has several days. */
function dayTitle(day: Date, isOnly: boolean): HTMLElement[] {
  const state = VeltoGlobal.getInstance();
  const isShort = !isOnly && (state.deviceType === 'Mobile' || state.deviceOS === 'Android');
  const patterns = isShort ? ['EEE', 'd'] : ['EEEE', 'd MMM'];
  return patterns.map((pattern) => h('span', {}, formatDate(day, pattern)));
}

/** One or more days with their hours. */
export class DayView extends CalendarPage {
  private readonly head = h('div', { class: 'cal-day-titles' });
  private readonly wholeDays = h('div', { class: 'multiDayBody' });
  private readonly scroller: HTMLElement;
  /**
   * Filled when the base constructor has returned and before the rest of this one runs, which
   * makes a column for each day. The base constructor therefore cannot use the fields of this
   * class.
   */
  private readonly days = daysOf(this.period);
  private readonly columns: HTMLElement[];
  /** Width of a day in pixels. */
  private dayWidth = 0;

  constructor(date: Date, view: TargetView, host: PageHost) {
    super(date, view, host);
    this.columns = this.days.map((day) =>
      h('div', { class: 'cal-day day-separator', role: 'group', 'aria-label': formatDate(day, 'EEEE d MMMM') }),
    );
    const panel = h(
      'div',
      { class: 'appointment-panel' },
      ...drawLines(),
      h('div', { class: 'cal-days' }, ...this.columns),
    );
    const body = h('div', { class: 'cal-hours' }, h('div', { class: 'time-strip' }, ...drawHours()), panel);
    this.scroller = h('div', { class: 'scroll-area', tabindex: -1 }, body);
    this.element.classList.add('cal-day-view');
    this.element.style.setProperty('--days', String(this.days.length));
    this.element.append(this.head, this.wholeDays, this.scroller);
  }

  /** The hours can get the focus, too, unless one of their entries does: keys must be able to scroll them. */
  override setFocusStop(stop: HTMLElement | null): void {
    super.setFocusStop(stop);
    // Without a stop, `contains(null)` is false, so the hours of an open page take the focus. On a
    // page that is not open they never do.
    this.scroller.tabIndex = this.isOpen && !this.scroller.contains(stop) ? 0 : -1;
  }

  get scrollTop(): number {
    return this.scroller.scrollTop;
  }
  set scrollTop(top: number) {
    if (this.scroller.scrollTop !== top) this.scroller.scrollTop = top;
  }

  scrollToWork(): void {
    this.scrollTop = workingHours.start * hourHeight;
  }

  /**
   * The first call just stores the width and leaves the drawing to others. A later call with
   * another width draws again, because time labels and delete buttons depend on the pixels that an
   * entry gets.
   */
  fit(width: number): void {
    const dayWidth = (width - hoursWidth * this.host.rem) / this.days.length;
    if (dayWidth === this.dayWidth) return;
    const isDrawn = this.dayWidth > 0;
    this.dayWidth = dayWidth;
    if (isDrawn) this.redraw();
  }

  /**
   * The first step draws titles and bars, and each `yield` lets the caller pause. A column is
   * emptied just before it is filled, so it keeps its earlier entries until its turn comes. If the
   * steps are not run to the end, the remaining columns stay as they were.
   */
  protected *draw(month: Month | undefined): Generator<void> {
    this.drawTitles(month);
    const entriesByDay = this.days.map((day) => month?.days.get(day.getTime()) ?? emptyDay);
    // An entry listed under several days must become one bar, so repeated ones are dropped before
    // the bars are stacked.
    const longEntries = [...new Set(entriesByDay.flatMap(({ long }) => long))];
    const bars = stackBars(longEntries, this.period).map((bar) => this.linkEntry(bar.entry, drawBar('button', bar)));
    this.wholeDays.replaceChildren(...bars);
    for (const [index, column] of this.columns.entries()) {
      yield;
      column.replaceChildren();
      for (const [place, timedEntry] of placeTimed(entriesByDay[index]!.timed).entries()) {
        // The first entry needs no pause, as there was one before the column. Forty entries are
        // drawn in parts of 18, 18 and 4.
        if (place && place % partSize === 0) yield;
        const { entry, width } = timedEntry;
        // `width` is a share of the day. Two entries side by side in a day of 221 pixels get about
        // 110 each, too few for their times.
        const elements = drawEntry(timedEntry, this.host.canMove(entry), width * this.dayWidth);
        // The delete button is an element of its own beside the entry. Both are linked, so either
        // leads to the entry.
        column.append(...elements.map((element) => this.linkEntry(entry, element)));
      }
    }
  }

  protected get firstFocusStop(): HTMLElement | null {
    // Bars come before the hours in the document, so they are found first. Without entries, the
    // title of the first day takes the focus.
    return this.element.querySelector('[data-entry]') ?? this.element.querySelector('[data-day]');
  }

  private drawTitles(month: Month | undefined): void {
    const titles = this.days.map((day) => {
      const holiday = month?.holidays.get(day.getTime());
      // A day gets one kind only: a holiday hides that it is today, and today hides that it is a
      // weekend.
      const kind = holiday ? '-holiday' : isToday(day) ? '-today' : isWeekend(day) ? '-weekend' : '';
      const words = [...dayTitle(day, this.days.length === 1), ...(holiday ? [h('small', {}, holiday)] : [])];
      return h(
        'button',
        { type: 'button', class: `day-cell${kind}`, 'data-day': day.getTime(), tabindex: -1 },
        ...words,
      );
    });
    this.head.replaceChildren(h('div', { class: 'year-cell' }, String(this.date.getFullYear())), ...titles);
  }

  /**
   * The right edge belongs to the next column, so a point between two days is found in one of
   * them. Outside the days the result is -1.
   */
  private columnAt(x: number): number {
    return this.columns.findIndex((column) => {
      const { left, right } = column.getBoundingClientRect();
      return x >= left && x < right;
    });
  }

  /**
   * The column moves with the scrolled hours, so its top already accounts for the scrolling. It
   * also reaches beyond the visible part, hence the check against the scroller. A point 565 pixels
   * below its top gives 540 minutes, which `setHours` carries over to 09:00. The day is copied
   * first because `setHours` changes the date itself.
   */
  timeAt(x: number, y: number): Date | null {
    const column = this.columnAt(x);
    const { top, bottom } = this.scroller.getBoundingClientRect();
    if (column < 0 || y < top || y >= bottom) return null;
    const minutes = y - this.columns[column]!.getBoundingClientRect().top;
    const time = new Date(this.days[column]!);
    time.setHours(0, Math.floor(minutes / newEntryStep) * newEntryStep);
    return time;
  }

  startDrag(entry: Appointment, element: HTMLElement, point: PressPoint, onMove: (move: Move) => void): Drag {
    const area = {
      scroller: this.scroller,
      dayCount: this.days.length,
      dayWidth: this.columns[0]!.offsetWidth,
      firstDay: this.columnAt(point.x),
    };
    return dragEntry(entry, element, point, area, onMove);
  }
}
