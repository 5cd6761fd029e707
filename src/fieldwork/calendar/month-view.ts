/*
 * Draws a month as rows of seven days, with entries as bars over them, and lets the user drag an
 * entry to another day. The height of the page decides how many lines of entries a day has, so the
 * page must be fitted before it is first drawn. Drawing then goes week by week and ends with
 * marking the tapped day. Dragging finds its days from the position of the rows on the screen.
 */
import { addDays, differenceInCalendarDays, isToday } from 'date-fns';
import { VeltoGlobal } from '../../base/index.ts';
import type { Appointment } from '../../contract/index.ts';
import { h, type Drag, type PressPoint } from '../../kit/index.ts';
import { dayKey, type Month } from './data.ts';
import { dayName, daysOf, dayText } from './dates.ts';
import { drawBar } from './entries.ts';
import { emptyDay, fillWeek, type DayEntries } from './entry-places.ts';
import { CalendarPage, type Move, type PageHost } from './page.ts';

/** Height in rem of an entry with the space under it, of a day's number, and of the days' names. */
const lineHeight = 1.5;

/** A month in whole weeks. A day shows the number of entries that it has no room for. */
export class MonthView extends CalendarPage {
  /**
   * Field values are set after the base constructor has run, so the period is known here.
   */
  private readonly days = daysOf(this.period);
  private readonly weeks: HTMLElement[];
  /** The number of entries that fit into a day above the count of the others; -1 before the first drawing. */
  private lineCount = -1;

  constructor(date: Date, host: PageHost) {
    super(date, 'MONTHLY', host);
    const isIos = VeltoGlobal.getInstance().deviceOS === 'iOS';
    const names = this.days
      .slice(0, 7)
      .map(dayName)
      .map((name) =>
        h('div', { class: `weekDayLabel ${isIos ? 'weekDayLabelColor' : ''}`, title: name }, name.slice(0, 3)),
      );
    this.weeks = Array.from({ length: this.period.days / 7 }, () => h('div', { class: 'cal-week' }));
    this.element.classList.add('cal-month-view');
    this.element.append(h('div', { class: 'cal-week-days' }, ...names), ...this.weeks);
  }

  fit(_width: number, height: number): void {
    const line = lineHeight * this.host.rem;
    const week = (height - line) / this.weeks.length;
    // With letters of 16 pixels a line is 24 high. A page of 624 with six weeks gives 100 to each,
    // and (100 - 24 - 4) / 24 leaves room for 3 lines: 2 for entries and 1 for the count.
    const room = Math.floor((week - line - 4) / line);
    this.element.classList.toggle('cal-tight', room < 1);
    // One line is left for the count.
    const lineCount = Math.max(0, room - 1);
    if (lineCount === this.lineCount) return;
    // The first call only stores the number of lines. Later calls draw again, and only if that
    // number has changed.
    const isDrawn = this.lineCount >= 0;
    this.lineCount = lineCount;
    if (isDrawn) this.redraw();
  }

  protected *draw(month: Month | undefined): Generator<void> {
    for (const [index, week] of this.weeks.entries()) {
      // Pausing before each week but the first lets the last step draw the last week and finish,
      // with no empty step after it.
      if (index) yield;
      const days = this.days.slice(index * 7, index * 7 + 7);
      const entriesByDay = days.map((day) => month?.days.get(day.getTime()) ?? emptyDay);
      // Places count from the first day of this row, so an entry that began in an earlier week
      // goes on here at place 0.
      const { bars, hidden } = fillWeek(entriesByDay, { first: days[0]!, days: 7 }, this.lineCount);
      week.replaceChildren(
        ...days.map((day, at) => this.drawDay(day, entriesByDay[at]!, month?.holidays.get(day.getTime()))),
        h(
          'div',
          { class: 'canvas', 'aria-hidden': 'true' },
          ...bars.map((bar) => this.linkEntry(bar.entry, drawBar('div', bar))),
          ...hidden.flatMap((count, at) => (count ? [this.drawMore(count, at)] : [])),
        ),
      );
    }
    // New labels carry no mark, so this has to follow the drawing of the weeks.
    this.markDay();
  }

  private drawDay(day: Date, { long, timed }: DayEntries, holiday: string | undefined): HTMLElement {
    const count = long.length + timed.length;
    const isOther = day.getMonth() !== this.date.getMonth();
    const today = isToday(day) ? '-today' : '';
    const kind = holiday ? '-holiday' : '';
    // Empty parts are dropped, so a day without holiday or entries is read out as its date alone.
    // The count includes entries that have no room, as the bars themselves are hidden from screen
    // readers.
    const labelParts = [
      `${dayName(day)} ${day.getDate()} ${dayText(day).slice(3)}`,
      holiday,
      count ? `${count} ${count === 1 ? 'entry' : 'entries'}` : '',
    ];
    // A day that shows on the pages of two months has an id only in its own month. The first focus
    // stop relies on this to find the first of the month.
    const label = h(
      'button',
      {
        type: 'button',
        id: isOther ? null : `${dayText(day, '-')}-${this.host.calObjName}`,
        class: `cal-label dayCellLabel${kind}${today}${isOther ? '-disabled' : ''}`,
        'data-day': day.getTime(),
        'aria-label': labelParts.filter(Boolean).join(', '),
        tabindex: -1,
      },
      String(day.getDate()),
    );
    const cell = h('div', { class: `cal-cell dayCell${kind}${today}` }, label);
    if (holiday) cell.append(h('span', { class: 'holidayFont' }, holiday));
    return cell;
  }

  private drawMore(count: number, day: number): HTMLElement {
    const text = this.lineCount ? `+${count} more` : String(count);
    // Grid rows count from 1, so with 2 lines for entries the count stands in row 3, the line that
    // fitting has kept for it.
    return h(
      'div',
      { class: 'moreAppointments', style: `grid-column:${day + 1};grid-row:${this.lineCount + 1}` },
      text,
    );
  }

  /** Marks the day that the user has tapped. Arrow keys start from it. */
  markDay(): void {
    const { highlightedDate } = this.host;
    const markedKey = highlightedDate && String(dayKey(highlightedDate));
    const labels = [...this.element.querySelectorAll<HTMLElement>('[data-day]')];
    for (const label of labels) {
      const isMarked = label.dataset.day === markedKey;
      label.classList.toggle('dayCellLabel-Selected', isMarked);
      label.ariaPressed = String(isMarked);
      // A hidden page must not get a focus stop, or Tab would reach into it.
      if (isMarked && this.isOpen) this.setFocusStop(label);
    }
  }

  protected get firstFocusStop(): HTMLElement | null {
    return this.element.querySelector('[data-day][aria-pressed=true]') ?? this.element.querySelector('[data-day][id]');
  }

  /**
   * Returns midnight of the day at the point. The lower edge of a row belongs to the next one, and
   * points on the days' names or beside the page give null.
   */
  timeAt(x: number, y: number): Date | null {
    const week = this.weeks.findIndex((element) => {
      const { top, bottom } = element.getBoundingClientRect();
      return y >= top && y < bottom;
    });
    const { left, width } = this.element.getBoundingClientRect();
    const day = Math.floor(((x - left) / width) * 7);
    return (week >= 0 && day >= 0 && day < 7 && this.days[week * 7 + day]) || null;
  }

  startDrag(entry: Appointment, element: HTMLElement, { x, y }: PressPoint, onMove: (move: Move) => void): Drag {
    const from = this.timeAt(x, y);
    let days = 0;
    const markTarget = (day: Date | null) => {
      for (const cell of this.element.querySelectorAll('.cal-target')) cell.classList.remove('cal-target');
      const label = day && this.element.querySelector(`[data-day="${dayKey(day)}"]`);
      label?.parentElement?.classList.add('cal-target');
    };
    const cancel = () => {
      markTarget(null);
      element.classList.remove('cal-held');
      element.style.transform = '';
    };
    element.classList.add('cal-held');
    return {
      move: ({ right, down }) => {
        element.style.transform = `translate(${right}px, ${down}px)`;
        const day = this.timeAt(x + right, y + down);
        // The entry moves by the days between press and pointer, not to the pointer's day. If a
        // bar from the 7th to the 9th is pressed on the 8th and dropped on the 10th, it runs from
        // the 9th to the 11th. Outside the days the move is 0.
        days = from && day ? differenceInCalendarDays(day, from) : 0;
        markTarget(day);
      },
      drop() {
        cancel();
        // Nothing is reported for a move of 0 days. Adding calendar days keeps the time of day,
        // even when the clocks change in between.
        if (days) onMove({ entry, start: addDays(entry.start, days), end: addDays(entry.end, days) });
      },
      cancel,
    };
  }
}
