import { addDays } from 'date-fns';
import { Events } from '../../base/index.ts';
import type { Appointment } from '../../contract/index.ts';
import { h, onPointer, Widget, type Drag, type PressPoint } from '../../kit/index.ts';
import type { CalendarData, Month } from './data.ts';
import { addTime, stepDate } from './dates.ts';
import { DayView } from './day-view.ts';
import type { CalendarState } from './state.ts';
import { MonthView } from './month-view.ts';
import type { CalendarPage, Move, PageHost } from './page.ts';

/** A swipe turns the page if it covers this share of the width, or is faster than `flickSpeed` at its end. */
const minSwipeShare = 0.25;
/** Pixels in a millisecond. */
const flickSpeed = 0.4;
/** Milliseconds. */
const slideDuration = 220;
/** The width in pixels that a day needs if the day view shows several. */
const minDayWidth = 280;
/** Most days in the day view: one answer of the server surely covers them. */
const maxDays = 5;

/** A page's place: the one before, the visible one, the one after. */
type Side = -1 | 0 | 1;

/** Runs a function soon, when the browser is idle. Returns a function that cancels this. */
const runWhenIdle = (run: () => void): (() => void) => {
  if (!('requestIdleCallback' in window)) {
    const timer = setTimeout(run, 50);
    return () => clearTimeout(timer);
  }
  const handle = requestIdleCallback(run, { timeout: 40 });
  return () => cancelIdleCallback(handle);
};

/** The pages of a calendar: the visible one, and its neighbours, to which a swipe leads. */
export class CalendarWidget extends Widget implements PageHost {
  readonly events = new Events<{
    open: Appointment;
    remove: Appointment;
    move: Move;
    /** The user adds an entry at this time: by a long press on an empty place, or a double click. */
    add: Date;
    /** The user has chosen this day. */
    day: Date;
    /** The shown period has changed; the value is its date. */
    change: Date;
  }>();
  private readonly strip = h('div', { class: 'cal-strip' });
  private readonly pages = new Map<Side, CalendarPage>();
  private stopBuilding = () => {};
  /** The direction of the last swipe. The next page there is drawn first, because users often swipe on. */
  private lastDirection: -1 | 1 = 1;
  private size = { width: 0, height: 0 };
  /** The number of days in the day view: more than one on wide screens. */
  dayCount = 1;
  rem = 16;
  /** Ends the running slide to another page at once; null if there is none. */
  private endSlide: (() => void) | null = null;
  /** True while the user drags an entry. Nothing is drawn again until he drops it. */
  private isDragging = false;

  constructor(
    private readonly state: CalendarState,
    private readonly data: CalendarData,
    readonly canMove: PageHost['canMove'],
  ) {
    super(h('div', { class: 'calendarViewPanel', tabindex: -1 }));
    this.element.append(this.strip);
    onPointer(this, {
      press: (event) => this.handleLongPress(event as MouseEvent),
      lift: (point) => this.dragEntryAt(point),
      pull: (point, isSideways) => (point.byMouse && this.dragEntryAt(point)) || (isSideways ? this.swipe() : null),
    });
    this.listen(this.element, 'click', (event) => this.handleClick(event));
    this.listen(this.element, 'keydown', (event) => this.handleKey(event));
    const size = new ResizeObserver(() => this.fit());
    size.observe(this.element);
    this.onDispose(() => {
      size.disconnect();
      this.stopBuilding();
    });
  }

  get calObjName(): string {
    return this.state.calObjName;
  }
  get highlightedDate(): Date | null {
    return this.state.highlightedDate;
  }
  monthOf(date: Date): Month | undefined {
    return this.data.monthOf(date);
  }

  get page(): CalendarPage {
    return this.pages.get(0)!;
  }

  /** Shows the period around the chosen date, in the chosen view. */
  show(): void {
    this.endSlide?.();
    this.stopBuilding();
    for (const page of this.pages.values()) page.dispose();
    this.pages.clear();
    this.measure();
    this.buildPage(0).update();
    if (this.page instanceof DayView) this.page.scrollToWork();
    this.buildNeighbours();
  }

  /** Draws changed entries: on the visible page at once, on its neighbours later. */
  update(): void {
    if (this.isDragging) return;
    this.page.update();
    this.buildNeighbours();
  }

  /**
   * Draws the page again after an entry was dragged, so that it stands at its current time. It gets a lost focus back.
   */
  redrawEntry(entry: Appointment): void {
    this.page.redraw();
    if (document.activeElement === document.body) this.page.focusEntry(entry);
  }

  markDay(): void {
    for (const page of this.pages.values()) if (page instanceof MonthView) page.markDay();
  }

  /** Slides to the page before (-1) or after (1) this one. `from` is how far a swipe has moved the page, in pixels. */
  moveCalendarDate(direction: -1 | 1, from = 0): void {
    this.endSlide?.();
    if (from) this.preparePage(direction);
    else this.finishPage(direction);
    const to = -direction * this.size.width;
    const isStill = matchMedia('(prefers-reduced-motion: reduce)').matches;
    const slide = this.strip.animate([{ transform: `translateX(${from}px)` }, { transform: `translateX(${to}px)` }], {
      duration: isStill ? 0 : slideDuration,
      easing: 'ease-out',
      fill: 'forwards',
    });
    const endSlide = () => {
      this.endSlide = null;
      this.turnPage(direction);
      slide.cancel();
    };
    this.endSlide = endSlide;
    slide.onfinish = () => this.endSlide === endSlide && endSlide();
  }

  private turnPage(direction: -1 | 1): void {
    this.lastDirection = direction;
    const before = this.page;
    const hadFocus = before.element.contains(document.activeElement);
    this.finishPage(direction);
    const next = this.pages.get(direction)!;
    this.pages.get(-direction as Side)?.dispose();
    this.pages.clear();
    this.placePage(before, -direction as Side);
    this.placePage(next, 0);
    this.strip.style.transform = '';
    this.state.date = next.date;
    this.events.emit('change', next.date);
    this.buildNeighbours();
    if (hadFocus) next.focus();
  }

  private placePage(page: CalendarPage, side: Side): void {
    this.pages.set(side, page);
    page.element.style.transform = side ? `translateX(${side * 100}%)` : '';
    page.isOpen = side === 0;
  }

  private buildPage(side: Side): CalendarPage {
    let page = this.pages.get(side);
    if (page) return page;
    const { targetView, date } = this.state;
    const shown = side ? stepDate(targetView, date, side, this.dayCount) : date;
    page = targetView === 'MONTHLY' ? new MonthView(shown, this) : new DayView(shown, targetView, this);
    page.fit(this.size.width, this.size.height);
    this.placePage(page, side);
    this.strip.append(page.element);
    return page;
  }

  /** Draws the neighbours of the visible page, one part at a time. */
  private buildNeighbours(): void {
    this.stopBuilding();
    const buildNextPart = () => {
      const isReady = [this.lastDirection, -this.lastDirection].every(
        (side) => !this.buildPage(side as Side).updatePart(),
      );
      if (isReady) this.alignHours();
      else this.stopBuilding = runWhenIdle(buildNextPart);
    };
    this.stopBuilding = runWhenIdle(buildNextPart);
  }

  /** Draws the rest of a page at once. */
  private finishPage(side: Side): void {
    this.buildPage(side).update();
    this.alignHours();
  }

  /** Draws the rest of a page that a swipe begins to show, one part at a time. At once, it would delay the swipe. */
  private preparePage(side: -1 | 1): void {
    this.buildPage(side);
    this.alignHours();
    this.lastDirection = side;
    this.buildNeighbours();
  }

  /** Scrolls all pages to the same hour. */
  private alignHours(): void {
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
    // The parent is measured, because in a month the list of the day's entries takes a part of its width.
    const room = (parentElement?.clientWidth ?? width) - 3 * this.rem;
    this.dayCount = Math.max(1, Math.min(maxDays, Math.floor(room / minDayWidth)));
  }

  private fit(): void {
    // Behind another screen the calendar has no size, so it keeps the earlier one.
    if (!this.element.clientWidth) return;
    this.measure();
    if (!this.pages.size) return;
    if (this.state.targetView === 'DAILY' && this.page.period.days !== this.dayCount) {
      this.show();
      this.events.emit('change', this.state.date);
    } else for (const page of this.pages.values()) page.fit(this.size.width, this.size.height);
  }

  private swipe(): Drag {
    this.endSlide?.();
    let shown: Side = 0;
    const moveStrip = (right: number) => (this.strip.style.transform = right ? `translateX(${right}px)` : '');
    const slideBack = () => {
      const { transform } = this.strip.style;
      moveStrip(0);
      this.strip.animate([{ transform }, { transform: 'none' }], { duration: slideDuration, easing: 'ease-out' });
    };
    return {
      move: ({ right }) => {
        const side = right < 0 ? 1 : -1;
        if (side !== shown) this.preparePage((shown = side));
        moveStrip(right);
      },
      drop: ({ right, speed }) => {
        const direction = right < 0 ? 1 : -1;
        const isFar = Math.abs(right) > this.size.width * minSwipeShare;
        const isFlicked = -speed * direction > flickSpeed;
        // A quick movement back at the end cancels the swipe.
        if ((isFar && speed * direction <= flickSpeed) || isFlicked) this.moveCalendarDate(direction, right);
        else slideBack();
      },
      cancel: slideBack,
    };
  }

  /** Starts to drag the entry under the pointer, if it can be moved. An entry that is dropped where it was opens. */
  private dragEntryAt(point: PressPoint): Drag | null {
    const entry = this.page.entryAt(point.target);
    if (!entry || !this.canMove(entry)) return null;
    const element = point.target.closest<HTMLElement>('[data-entry]')!;
    const drag = this.page.startDrag(entry, element, point, (move) => this.events.emit('move', move));
    let isMoved = false;
    this.isDragging = true;
    const end = () => {
      this.isDragging = false;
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

  private handleLongPress({ target, clientX, clientY }: MouseEvent): void {
    const entry = this.page.entryAt(target as Element);
    const time = entry ? null : this.page.timeAt(clientX, clientY);
    if (entry) this.events.emit('open', entry);
    else if (time) this.events.emit('add', time);
  }

  private handleClick(event: MouseEvent): void {
    const target = event.target as Element;
    const entry = this.page.entryAt(target);
    const isTwice = event.detail === 2 && (event as PointerEvent).pointerType === 'mouse';
    const time = this.page.timeAt(event.clientX, event.clientY);
    const dayTime = target.closest<HTMLElement>('[data-day]')?.dataset.day;
    if (entry && target.closest('.apptDelete')) this.events.emit('remove', entry);
    else if (entry && (isTwice || this.page instanceof DayView)) this.events.emit('open', entry);
    else if (dayTime) this.events.emit('day', new Date(Number(dayTime)));
    else if (isTwice && time) this.events.emit('add', time);
    else if (time && this.page instanceof MonthView) this.events.emit('day', time);
  }

  private handleKey(event: KeyboardEvent): void {
    const directions: Record<string, -1 | 1> = { PageUp: -1, PageDown: 1 };
    const entry = this.page.entryAt(event.target as Element);
    const direction = directions[event.key];
    if (direction) this.moveCalendarDate(direction);
    else if (!(entry && this.moveByKey(entry, event)) && !this.moveFocus(event)) return;
    event.preventDefault();
  }

  /** Moves or deletes an entry by keys, or changes its length. Returns false for other keys. */
  moveByKey(entry: Appointment, { key, altKey, shiftKey }: KeyboardEvent): boolean {
    const changes: Record<string, [days: number, minutes: number]> = {
      ArrowLeft: [-1, 0],
      ArrowRight: [1, 0],
      ArrowUp: [0, -15],
      ArrowDown: [0, 15],
    };
    if (key === 'Delete') this.events.emit('remove', entry);
    else if (altKey && changes[key]) {
      const [days, minutes] = changes[key];
      const change = (date: Date) => addTime(addDays(date, days), minutes);
      const start = shiftKey ? entry.start : change(entry.start);
      const end = change(entry.end);
      if (end > start) this.events.emit('move', { entry, start, end });
    } else return false;
    return true;
  }

  /** Moves the focus by the arrow keys: in a month from day to day, in other views from entry to entry. */
  private moveFocus({ key, target }: KeyboardEvent): boolean {
    const steps: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -7, ArrowDown: 7 };
    const step = steps[key];
    const { page } = this;
    const { day } = (target as HTMLElement).dataset;
    if (!step) return false;
    if (page instanceof MonthView) this.events.emit('day', addDays(Number(day), step));
    else page.setFocusStop(page.neighbourOf(target as HTMLElement, Math.sign(step)));
    page.focus();
    return true;
  }
}
