import { addDays, differenceInMinutes, isToday, isWeekend } from 'date-fns';
import { formatDate, VeltoGlobal } from '../../base/index.ts';
import type { Appointment, TargetView } from '../../contract/index.ts';
import { h, type Drag, type Touched } from '../../kit/index.ts';
import type { Month } from './data.ts';
import { addTime, daysOf, minutesOf, timeText } from './dates.ts';
import { drawBar, drawEntry, spanText } from './entries.ts';
import { emptyDay, isMultiDay, placeTimed, stackBars } from './layout.ts';
import { CalendarPage, type Move, type PageHost } from './page.ts';

/** Twelve intervals of five pixels make an hour: a minute is a pixel. */
const hourHeight = 60;
/** Width of the column with the hours, in letters. */
const hoursWidth = 3.2;
const workingHours = { start: 8, end: 17 };
/** New entries begin at a half hour, others are moved by a quarter. */
const newStep = 30;
const step = 15;
/**
 * The distance from the edge, in pixels, at which a dragged entry scrolls the hours, and their movement in each frame.
 */
const edge = 48;
const pace = 8;

const hours = Array.from({ length: 24 }, (_, hour) => hour);
const isWorking = (hour: number) => hour >= workingHours.start && hour <= workingHours.end;

/** The lines of the hours, and the hours beside them: the same on every page. */
const drawLines = () =>
  hours.map((hour) => h('div', { class: `major-time-interval ${isWorking(hour) ? 'working-hours' : ''}` }));
const drawHours = () =>
  hours.map((hour) => {
    const [text = '', half = ''] = timeText(new Date(2000, 0, 1, hour)).split(' ');
    const words = [h('div', { class: hour === 12 ? 'hour-noon-text' : 'hour-text' }, text)];
    if (half) words.push(h('div', { class: 'ampm-text' }, half));
    return h('div', { class: 'hour-label' }, h('div', { class: 'hour-layout' }, ...words));
  });

/** Name and number of a day: one stands over the other where there is little room. */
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
  private readonly days = daysOf(this.period);
  private readonly columns: HTMLElement[];
  /** Width of a day. */
  private room = 0;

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

  get scrollTop(): number {
    return this.scroller.scrollTop;
  }
  set scrollTop(top: number) {
    if (this.scroller.scrollTop !== top) this.scroller.scrollTop = top;
  }

  scrollToWork(): void {
    this.scrollTop = workingHours.start * hourHeight;
  }

  fit(width: number): void {
    const room = (width - hoursWidth * this.host.rem) / this.days.length;
    if (room === this.room) return;
    const isDrawn = this.room > 0;
    this.room = room;
    if (isDrawn) this.redraw();
  }

  protected *draw(month: Month | undefined): Generator<void> {
    this.drawTitles(month);
    const known = this.days.map((day) => month?.days.get(day.getTime()) ?? emptyDay);
    const whole = [...new Set(known.flatMap(({ long }) => long))];
    const bars = stackBars(whole, this.period).map((bar) => this.keep(bar.entry, drawBar('button', bar)));
    this.wholeDays.replaceChildren(...bars);
    for (const [index, column] of this.columns.entries()) {
      yield;
      const placed = placeTimed(known[index]!.timed);
      column.replaceChildren(
        ...placed.flatMap((one) =>
          drawEntry(one, this.host.canMove(one.entry), one.width * this.room).map((element) =>
            this.keep(one.entry, element),
          ),
        ),
      );
    }
  }

  protected get firstStop(): HTMLElement | null {
    return this.element.querySelector('[data-entry]') ?? this.element.querySelector('[data-day]');
  }

  private drawTitles(month: Month | undefined): void {
    const titles = this.days.map((day) => {
      const holiday = month?.holidays.get(day.getTime());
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

  private columnAt(x: number): number {
    return this.columns.findIndex((column) => {
      const { left, right } = column.getBoundingClientRect();
      return x >= left && x < right;
    });
  }

  timeAt(x: number, y: number): Date | null {
    const column = this.columnAt(x);
    const { top, bottom } = this.scroller.getBoundingClientRect();
    if (column < 0 || y < top || y >= bottom) return null;
    const minutes = y - this.columns[column]!.getBoundingClientRect().top;
    const time = new Date(this.days[column]!);
    time.setHours(0, Math.floor(minutes / newStep) * newStep);
    return time;
  }

  carry(entry: Appointment, element: HTMLElement, { x, y, target }: Touched, moved: (move: Move) => void): Drag {
    const isStretched = target.matches('.appt-end');
    const isWhole = isMultiDay(entry);
    const { scroller, days } = this;
    const column = this.columnAt(x);
    const width = this.columns[0]!.offsetWidth;
    const length = differenceInMinutes(entry.end, entry.start);
    const begin = minutesOf(entry.start);
    const scrolledFrom = scroller.scrollTop;
    const time = element.querySelector('.cal-time');
    const timeBefore = time?.textContent ?? '';
    let [right, down, frame] = [0, 0, 0];
    let now: Move = { entry, start: entry.start, end: entry.end };

    const follow = () => {
      const minutes = Math.round((down + scroller.scrollTop - scrolledFrom) / step) * step;
      if (isStretched) {
        const longer = Math.max(step - length, Math.min(minutes, 24 * 60 - begin - length));
        element.style.height = `${length + longer}px`;
        now = { entry, start: entry.start, end: addTime(entry.end, longer) };
      } else {
        const aside = Math.max(-column, Math.min(days.length - 1 - column, Math.round(right / width)));
        const later = isWhole ? 0 : Math.max(-begin, Math.min(minutes, 24 * 60 - begin - length));
        element.style.transform = `translate(${aside * width}px, ${later}px)`;
        const start = addTime(addDays(entry.start, aside), later);
        now = { entry, start, end: isWhole ? addDays(entry.end, aside) : addTime(start, length) };
      }
      if (time) time.textContent = spanText(now);
    };
    const scroll = () => {
      const { top, bottom } = scroller.getBoundingClientRect();
      const way = y + down < top + edge ? -1 : y + down > bottom - edge ? 1 : 0;
      if (!isWhole && way) {
        scroller.scrollTop += way * pace;
        follow();
      }
      frame = requestAnimationFrame(scroll);
    };
    const cancel = () => {
      cancelAnimationFrame(frame);
      element.classList.remove('cal-held');
      element.style.transform = '';
      if (isStretched) element.style.height = `${length}px`;
      if (time) time.textContent = timeBefore;
    };
    element.classList.add('cal-held');
    frame = requestAnimationFrame(scroll);
    return {
      move(pulled) {
        ({ right, down } = pulled);
        follow();
      },
      drop() {
        const isSame = now.start.getTime() === entry.start.getTime() && now.end.getTime() === entry.end.getTime();
        if (isSame) return cancel();
        cancelAnimationFrame(frame);
        moved(now);
      },
      cancel,
    };
  }
}
