import { addDays } from 'date-fns';
import { Events } from '../../base/index.ts';
import type { Appointment } from '../../contract/index.ts';
import { h, onPointer, Widget, type Drag, type Touched } from '../../kit/index.ts';
import type { CalendarData, Month } from './data.ts';
import { addTime, stepDate } from './dates.ts';
import { DayView } from './day-view.ts';
import type { CalendarHolder } from './holder.ts';
import { MonthView } from './month-view.ts';
import type { CalendarPage, Move, PageHost } from './page.ts';

/** Part of the width that a swipe must cover to lead on; a flick of so many pixels a millisecond does too. */
const farEnough = 0.25;
const flick = 0.4;
const slideTime = 220;
/**
 * The width in pixels that a day needs beside others, and the number of days that one answer of the server surely
 * covers.
 */
const dayWidth = 280;
const mostDays = 5;

type Side = -1 | 0 | 1;

/** Runs a function soon, when the browser has time. Returns a function that cancels this. */
const later = (run: () => void): (() => void) => {
  if (!('requestIdleCallback' in window)) {
    const timer = setTimeout(run, 50);
    return () => clearTimeout(timer);
  }
  const handle = requestIdleCallback(run, { timeout: 40 });
  return () => cancelIdleCallback(handle);
};

/** The pages of a calendar: the one that shows, and those beside it, to which a swipe leads. */
export class CalendarWidget extends Widget implements PageHost {
  readonly events = new Events<{
    open: Appointment;
    remove: Appointment;
    move: Move;
    /** An empty place was pressed long, or clicked twice. */
    add: Date;
    /** The user wants to see this day. */
    day: Date;
    /** Another period shows, or more of it. */
    change: Date;
  }>();
  private readonly strip = h('div', { class: 'cal-strip' });
  private readonly pages = new Map<Side, CalendarPage>();
  private stopBuilding = () => {};
  /** The direction of the last swipe. The next page there is drawn first, because users often swipe on. */
  private lastWay: -1 | 1 = 1;
  private size = { width: 0, height: 0 };
  /** The number of days in the day view. Wide screens show more than one. */
  wide = 1;
  rem = 16;
  /** Ends the slide to another page at once. */
  private arrive: (() => void) | null = null;
  /** Whether the user is dragging an entry. Until he lets go, nothing is drawn again. */
  private isCarrying = false;

  constructor(
    private readonly holder: CalendarHolder,
    private readonly data: CalendarData,
    readonly canMove: PageHost['canMove'],
  ) {
    super(h('div', { class: 'calendarViewPanel', tabindex: -1 }));
    this.element.append(this.strip);
    onPointer(this, {
      press: (event) => this.answerPress(event as MouseEvent),
      lift: (touched) => this.pickUp(touched),
      pull: (touched, isSideways) => (touched.byMouse && this.pickUp(touched)) || (isSideways ? this.swipe() : null),
    });
    this.listen(this.element, 'click', (event) => this.answerClick(event));
    this.listen(this.element, 'keydown', (event) => this.answerKey(event));
    const size = new ResizeObserver(() => this.fit());
    size.observe(this.element);
    this.onDispose(() => {
      size.disconnect();
      this.stopBuilding();
    });
  }

  get calObjName(): string {
    return this.holder.calObjName;
  }
  get highlightedDate(): Date | null {
    return this.holder.highlightedDate;
  }
  monthOf(date: Date): Month | undefined {
    return this.data.monthOf(date);
  }

  get page(): CalendarPage {
    return this.pages.get(0)!;
  }

  /** Shows the period around the holder's date, in the holder's view. */
  show(): void {
    this.arrive?.();
    this.stopBuilding();
    for (const page of this.pages.values()) page.dispose();
    this.pages.clear();
    this.measure();
    this.build(0).update();
    if (this.page instanceof DayView) this.page.scrollToWork();
    this.buildNeighbours();
  }

  /** Draws what has changed: at once where it shows, beside it later. */
  update(): void {
    if (this.isCarrying) return;
    this.page.update();
    this.buildNeighbours();
  }

  /** Draws an entry where it belongs, after somebody has carried it away. Keys go on from there. */
  putBack(entry: Appointment): void {
    this.page.redraw();
    if (document.activeElement === document.body) this.page.goTo(entry);
  }

  markDay(): void {
    for (const page of this.pages.values()) if (page instanceof MonthView) page.markDay();
  }

  /** Slides to the page before or behind. */
  moveCalendarDate(way: -1 | 1, from = 0): void {
    this.arrive?.();
    this.finish(way);
    const to = -way * this.size.width;
    const isStill = matchMedia('(prefers-reduced-motion: reduce)').matches;
    const slide = this.strip.animate([{ transform: `translateX(${from}px)` }, { transform: `translateX(${to}px)` }], {
      duration: isStill ? 0 : slideTime,
      easing: 'ease-out',
      fill: 'forwards',
    });
    const arrive = () => {
      this.arrive = null;
      this.turn(way);
      slide.cancel();
    };
    this.arrive = arrive;
    slide.onfinish = () => this.arrive === arrive && arrive();
  }

  private turn(way: -1 | 1): void {
    this.lastWay = way;
    const before = this.page;
    const hadFocus = before.element.contains(document.activeElement);
    const next = this.pages.get(way)!;
    this.pages.get(-way as Side)?.dispose();
    this.pages.clear();
    this.place(before, -way as Side);
    this.place(next, 0);
    this.strip.style.transform = '';
    this.holder.date = next.date;
    this.events.emit('change', next.date);
    this.buildNeighbours();
    if (hadFocus) next.focus();
  }

  private place(page: CalendarPage, side: Side): void {
    this.pages.set(side, page);
    page.element.style.transform = side ? `translateX(${side * 100}%)` : '';
    page.isOpen = side === 0;
  }

  private build(side: Side): CalendarPage {
    let page = this.pages.get(side);
    if (page) return page;
    const { targetView, date } = this.holder;
    const shown = side ? stepDate(targetView, date, side, this.wide) : date;
    page = targetView === 'MONTHLY' ? new MonthView(shown, this) : new DayView(shown, targetView, this);
    page.fit(this.size.width, this.size.height);
    this.place(page, side);
    this.strip.append(page.element);
    return page;
  }

  /** Gets the pages beside this one ready, a part at a time. */
  private buildNeighbours(): void {
    this.stopBuilding();
    const goOn = () => {
      const isReady = [this.lastWay, -this.lastWay].every((side) => !this.build(side as Side).updatePart());
      if (isReady) this.level();
      else this.stopBuilding = later(goOn);
    };
    this.stopBuilding = later(goOn);
  }

  /** Draws the rest of a page at once, because the user goes there now. */
  private finish(side: Side): void {
    this.build(side).update();
    this.level();
  }

  /** Scrolls all pages to the same hour. */
  private level(): void {
    const { page } = this;
    if (!(page instanceof DayView)) return;
    const { scrollTop } = page;
    for (const other of this.pages.values()) if (other !== page) (other as DayView).scrollTop = scrollTop;
  }

  /** Measures the calendar once for all pages. Measuring in each page would hold up the frame. */
  private measure(): void {
    const { clientWidth: width, clientHeight: height, parentElement } = this.element;
    this.size = { width, height };
    this.rem = parseFloat(getComputedStyle(document.documentElement).fontSize);
    // A month shares this room with the words beside it.
    const room = (parentElement?.clientWidth ?? width) - 3 * this.rem;
    this.wide = Math.max(1, Math.min(mostDays, Math.floor(room / dayWidth)));
  }

  private fit(): void {
    // Behind another screen the calendar has no size, so it keeps the earlier one.
    if (!this.element.clientWidth) return;
    this.measure();
    if (!this.pages.size) return;
    if (this.holder.targetView === 'DAILY' && this.page.period.days !== this.wide) {
      this.show();
      this.events.emit('change', this.holder.date);
    } else for (const page of this.pages.values()) page.fit(this.size.width, this.size.height);
  }

  private swipe(): Drag {
    this.arrive?.();
    let shown: Side = 0;
    const place = (right: number) => (this.strip.style.transform = right ? `translateX(${right}px)` : '');
    const back = () => {
      const { transform } = this.strip.style;
      place(0);
      this.strip.animate([{ transform }, { transform: 'none' }], { duration: slideTime, easing: 'ease-out' });
    };
    return {
      move: ({ right }) => {
        const side = right < 0 ? 1 : -1;
        if (side !== shown) this.finish((shown = side));
        place(right);
      },
      drop: ({ right, speed }) => {
        const way = right < 0 ? 1 : -1;
        const isFar = Math.abs(right) > this.size.width * farEnough;
        const isFlicked = -speed * way > flick;
        if ((isFar && speed * way <= flick) || isFlicked) this.moveCalendarDate(way, right);
        else back();
      },
      cancel: back,
    };
  }

  /** An entry that can be moved follows the pointer; let go where it was, it opens. */
  private pickUp(touched: Touched): Drag | null {
    const entry = this.page.entryAt(touched.target);
    if (!entry || !this.canMove(entry)) return null;
    const element = touched.target.closest<HTMLElement>('[data-entry]')!;
    const drag = this.page.carry(entry, element, touched, (move) => this.events.emit('move', move));
    let isMoved = false;
    this.isCarrying = true;
    const end = () => {
      this.isCarrying = false;
      this.update();
    };
    return {
      move(pulled) {
        isMoved ||= Math.hypot(pulled.right, pulled.down) > 10;
        if (isMoved) drag.move(pulled);
      },
      drop: (pulled) => {
        if (isMoved) drag.drop(pulled);
        else drag.cancel();
        end();
        if (!isMoved) this.events.emit('open', entry);
      },
      cancel() {
        drag.cancel();
        end();
      },
    };
  }

  private answerPress({ target, clientX, clientY }: MouseEvent): void {
    const entry = this.page.entryAt(target as Element);
    const time = entry ? null : this.page.timeAt(clientX, clientY);
    if (entry) this.events.emit('open', entry);
    else if (time) this.events.emit('add', time);
  }

  private answerClick(event: MouseEvent): void {
    const target = event.target as Element;
    const entry = this.page.entryAt(target);
    const isTwice = event.detail === 2 && (event as PointerEvent).pointerType === 'mouse';
    const time = this.page.timeAt(event.clientX, event.clientY);
    const named = target.closest<HTMLElement>('[data-day]')?.dataset.day;
    if (entry && target.closest('.apptDelete')) this.events.emit('remove', entry);
    else if (entry && (isTwice || this.page instanceof DayView)) this.events.emit('open', entry);
    else if (named) this.events.emit('day', new Date(Number(named)));
    else if (isTwice && time) this.events.emit('add', time);
    else if (time && this.page instanceof MonthView) this.events.emit('day', time);
  }

  private answerKey(event: KeyboardEvent): void {
    const pages: Record<string, -1 | 1> = { PageUp: -1, PageDown: 1 };
    const entry = this.page.entryAt(event.target as Element);
    const way = pages[event.key];
    if (way) this.moveCalendarDate(way);
    else if (!(entry && this.moveByKey(entry, event)) && !this.walk(event)) return;
    event.preventDefault();
  }

  /** Moves or deletes an entry by keys, or changes its length. Returns false for other keys. */
  moveByKey(entry: Appointment, { key, altKey, shiftKey }: KeyboardEvent): boolean {
    const ways: Record<string, [days: number, minutes: number]> = {
      ArrowLeft: [-1, 0],
      ArrowRight: [1, 0],
      ArrowUp: [0, -15],
      ArrowDown: [0, 15],
    };
    if (key === 'Delete') this.events.emit('remove', entry);
    else if (altKey && ways[key]) {
      const [days, minutes] = ways[key];
      const change = (date: Date) => addTime(addDays(date, days), minutes);
      const start = shiftKey ? entry.start : change(entry.start);
      const end = change(entry.end);
      if (end > start) this.events.emit('move', { entry, start, end });
    } else return false;
    return true;
  }

  /** Arrows lead from day to day through a month, and from entry to entry between the hours. */
  private walk({ key, target }: KeyboardEvent): boolean {
    const steps: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -7, ArrowDown: 7 };
    const step = steps[key];
    const { page } = this;
    const { day } = (target as HTMLElement).dataset;
    if (!step) return false;
    if (page instanceof MonthView) this.events.emit('day', addDays(Number(day), step));
    else page.letIn(page.neighbourOf(target as HTMLElement, Math.sign(step)));
    page.focus();
    return true;
  }
}
