import { mdiPlus } from '@mdi/js';
import { addDays, isSameMonth, setHours, startOfDay, startOfMonth } from 'date-fns';
import { formatDate, VeltoConstants } from '../../base/index.ts';
import type { Appointment, TargetView } from '../../contract/index.ts';
import { h, icon, Panel } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import { listWaiting, offlineNews } from '../../offline/index.ts';
import { getMVPopUpXmlString, MVeltoPopHelp, unreachedReason } from '../../widgets/index.ts';
import { DatePickerDialog } from './date-picker.ts';
import { addTime, downloadName, periodText } from './dates.ts';
import { DayList } from './day-list.ts';
import type { CalendarState } from './state.ts';
import { isMultiDay } from './entry-places.ts';
import { PeriodFrame } from './period-frame.ts';
import type { VeltoCalendarUtility } from './utility.ts';
import { CalendarWidget } from './widget.ts';

const tabNames: Record<TargetView, string> = { MONTHLY: 'Month', WEEKLY: 'Week', DAILY: 'Day' };

/** By the server's letter for the state of a month's plan. An open plan has none. */
const planStates: Record<string, string> = { F: 'Submitted', Y: 'Confirmed' };

/** Height in pixels that a month needs to have room for the add button and for the entries of a day. */
const minHeight = 200;

/** Hour of the day from which on a free hour is sought for a new entry. */
const firstHour = 9;

/** A calendar: its pages, and the list of the chosen day's entries. */
export class CalendarComponent extends Panel {
  /** Tabs and arrows, which stand under the header. */
  readonly bar = h('div', { class: 'cal-bar', role: 'region', 'aria-label': 'What the calendar shows' });
  private readonly addButton = h('button', { type: 'button', class: 'addOverIconContainer', 'aria-label': 'Add' });
  private readonly tabs = new Map<TargetView, HTMLElement>();
  private readonly label = h('button', { type: 'button', class: 'dateString' });
  private readonly search = h('button', { type: 'button', class: 'veltoSearchOption-footer-btns', hidden: true });
  private readonly notice = h('div', { class: 'cal-notice', role: 'status', hidden: true });
  private readonly widget: CalendarWidget;
  private readonly list = new DayList();
  private readonly body = new Panel(h('div', { class: 'cal-body' }));
  private readonly frame: PeriodFrame | null;
  private readonly state: CalendarState;
  /** Number of entries that wait on this device. They are not in the calendar, because it comes from the server. */
  private waiting = 0;

  constructor(private readonly utility: VeltoCalendarUtility) {
    super(h('div', { class: 'cal-root' }));
    const { data, state } = utility;
    this.state = state;
    this.widget = new CalendarWidget(state, data, utility.canMove);
    this.frame = state.frame ? new PeriodFrame(state.frame) : null;
    this.configureViewsTabBar();
    const { body } = this;
    body.add(this.widget);
    body.add(this.list);
    this.element.append(this.notice, this.addButton);
    for (const part of [body, ...(this.frame ? [this.frame] : [])]) this.add(part);
    this.addButton.append(icon(mdiPlus));
    this.addButton.addEventListener('click', () => this.addEntryOn(this.chosenDay));

    const { events } = this.widget;
    events.on('change', () => this.load());
    events.on('day', (day) => this.showDay(day));
    events.on('add', (time) => (state.targetView === 'MONTHLY' ? this.addEntryOn(time) : void utility.addEntry(time)));
    events.on('open', (entry) => void utility.openEntry(entry));
    events.on('remove', (entry) => void utility.deleteCalendarEntry(entry));
    events.on('move', (move) => void utility.updateCalendarEntry(move).then(() => this.widget.redrawEntry(move.entry)));
    this.onDispose(data.events.on('change', () => this.update()));
    this.listen(this.list.element, 'click', ({ target }) => {
      const entry = this.list.entryAt(target);
      if (entry) events.emit((target as Element).closest('.deleteFeedLabel') ? 'remove' : 'open', entry);
    });
    this.listen(this.list.element, 'keydown', (event) => {
      const entry = this.list.entryAt(event.target);
      if (entry && this.widget.moveByKey(entry, event)) event.preventDefault();
    });
    const size = new ResizeObserver(() => this.placeAddButton());
    size.observe(this.element);
    this.onDispose(() => size.disconnect());
    this.listen(window, 'online', () => this.loadAgain(this.shownMonths));
    for (const news of ['changed', 'gone'] as const) this.onDispose(offlineNews.on(news, () => this.countWaiting()));
  }

  /** Places the add button. In a low window it stands beside the arrows, because it would cover whole days. */
  private placeAddButton(): void {
    const container = this.element.clientHeight < minHeight ? this.bar : this.element;
    if (this.element.clientHeight && this.addButton.parentElement !== container) container.append(this.addButton);
  }

  private configureViewsTabBar(): void {
    const step = (name: string, style: string, direction: -1 | 1) =>
      h('button', {
        type: 'button',
        class: style,
        'aria-label': name,
        onclick: () => this.widget.moveCalendarDate(direction),
      });
    const { views = 'MWD', searchField } = this.state.definition ?? {};
    for (const [view, name] of Object.entries(tabNames) as [TargetView, string][]) {
      if (!views.includes(name.charAt(0))) continue;
      const tab = h('button', { type: 'button', class: 'calendarViewsTabBar', onclick: () => this.select(view) }, name);
      this.tabs.set(view, tab);
    }
    this.label.addEventListener('click', () => new DatePickerDialog(this.state.date, (date) => this.goTo(date)).show());
    this.search.hidden = !searchField;
    this.search.addEventListener('click', () => void this.chooseCalendar());
    this.bar.append(
      h('div', { class: 'calendarPanel', role: 'group', 'aria-label': 'View' }, ...this.tabs.values()),
      h(
        'div',
        { class: 'cal-steps' },
        step('Previous', 'prevCalButtonIcon icon-back', -1),
        this.label,
        step('Next', 'nextCalButtonIcon icon-next', 1),
      ),
      this.search,
    );
  }

  /** Draws the calendar for the chosen view and date. It must be in the page, because it is measured. */
  open(): void {
    // The list takes a part of the room that the pages are measured for.
    const isMonth = this.state.targetView === 'MONTHLY';
    this.list.element.hidden = !isMonth;
    this.body.element.classList.toggle('cal-with-list', isMonth);
    this.widget.show();
    this.load();
  }

  /** A date in each month that the page shows. A week may lie in two months, each with a plan of its own. */
  private get shownMonths(): [Date, ...Date[]] {
    const { date, targetView } = this.state;
    const { first, days } = this.widget.page.period;
    const otherDate = [first, addDays(first, days - 1)].find((day) => !isSameMonth(day, date));
    return otherDate && targetView !== 'MONTHLY' ? [date, otherDate] : [date];
  }

  private load(): void {
    const { state } = this;
    if (state.highlightedDate && !isSameMonth(state.highlightedDate, state.date)) state.highlightedDate = null;
    const { data } = this.utility;
    const [date, ...otherDates] = this.shownMonths;
    void data.load(date).then(() => Promise.all([this.utility.prepare(), this.countWaiting()]));
    for (const otherDate of otherDates) void data.load(otherDate);
    this.frame?.showCalendarDbrFrame(formatDate(state.date, 'yyyyMM'));
  }

  private loadAgain(months: readonly Date[]): void {
    for (const date of months) void this.utility.data.refreshCalendar(date);
  }

  private select(view: TargetView): void {
    const { state } = this;
    if (view === state.targetView) return;
    state.targetView = view;
    state.date = state.highlightedDate ?? state.date;
    if (view === 'MONTHLY') state.highlightedDate = null;
    this.open();
  }

  private goTo(date: Date): void {
    this.state.date = date;
    this.state.highlightedDate = date;
    this.open();
  }

  /** Marks a day of the visible month and lists its entries. Other views change to the day view. */
  private showDay(day: Date): void {
    const { state } = this;
    if (state.targetView !== 'MONTHLY') {
      state.highlightedDate = day;
      this.select('DAILY');
    } else {
      state.highlightedDate = isSameMonth(day, state.date) ? day : null;
      this.widget.markDay();
      this.update();
      // A low window has no room for the day's entries under the month.
      if (this.element.clientHeight < minHeight) this.list.element.scrollIntoView({ block: 'start' });
    }
  }

  private get chosenDay(): Date {
    const { highlightedDate, date, targetView } = this.state;
    const today = new Date();
    if (targetView !== 'MONTHLY') return date;
    return highlightedDate ?? (isSameMonth(today, date) ? today : startOfMonth(date));
  }

  /** Adds an entry in the first free hour of a day. */
  private addEntryOn(day: Date): void {
    const taken = this.entriesOf(startOfDay(day), 1).filter((entry) => !isMultiDay(entry));
    let start = setHours(startOfDay(day), firstHour);
    while (taken.some((entry) => entry.start < addTime(start, 60) && entry.end > start)) start = addTime(start, 30);
    void this.utility.addEntry(start);
  }

  private entriesOf(first: Date, days: number): Appointment[] {
    const last = addDays(first, days);
    const monthEntries = this.utility.data.monthOf(this.state.date)?.entries ?? [];
    return monthEntries.filter(({ start, end }) => start < last && end > first);
  }

  /** The visible entries, and a name for the file that they are exported to. */
  get exportSource(): { name: string; entries: Appointment[] } {
    const { targetView, date } = this.state;
    const { period } = this.widget.page;
    return {
      name: downloadName(targetView, period, date, VeltoConstants.userLanguage),
      entries: this.entriesOf(period.first, period.days),
    };
  }

  /** Draws the current state of the calendar. */
  update(): void {
    const { state, utility, chosenDay } = this;
    const { data } = utility;
    const isMonth = state.targetView === 'MONTHLY';
    this.widget.update();
    for (const [view, tab] of this.tabs) tab.ariaPressed = String(view === state.targetView);
    // On wide screens the day view shows several days, and its tab says how many.
    const { dayCount } = this.widget;
    const days = this.tabs.get('DAILY');
    if (days) days.textContent = dayCount > 1 ? `${dayCount} Days` : tabNames.DAILY;
    const planState = planStates[data.monthOf(state.date)?.confirmed ?? ''];
    this.label.replaceChildren(
      periodText(state.targetView, this.widget.page.period, state.date),
      ...(planState ? [h('small', { class: 'cal-state' }, planState)] : []),
    );
    this.search.textContent = state.calendarFor || 'My calendar';
    if (isMonth) this.list.show(chosenDay, data.monthOf(state.date), utility.canMove, data.isLoading);
    this.widget.element.ariaBusy = String(data.isLoading);
    this.label.classList.toggle('busy', data.isLoading);
    this.drawNotice();
  }

  private async countWaiting(): Promise<void> {
    const objects = this.utility.data.anyMonth?.objects ?? [];
    const transactions = await listWaiting();
    this.waiting = transactions.filter((one) => objects.some(({ objName }) => objName === one.objName)).length;
    if (!this.disposed) this.drawNotice();
  }

  private drawNotice(): void {
    const { waiting } = this;
    const { data } = this.utility;
    const month = data.monthOf(this.state.date);
    const offline = `${unreachedReason()} ${month ? 'The calendar is as you last saw it.' : 'This month is not on the device yet.'}`;
    const unreadable = (month?.faults ?? []).map((fault) => `Left out: ${fault}`);
    const failures = data.failuresOf(this.shownMonths);
    const failureTexts = failures.some(({ isOffline }) => isOffline)
      ? [offline]
      : failures.map(({ date }) => `The calendar of ${formatDate(date, 'MMM yyyy')} could not be loaded.`);
    const messages = failures.length ? failureTexts : unreadable;
    if (waiting) messages.push(waiting === 1 ? '1 entry waits to be sent.' : `${waiting} entries wait to be sent.`);
    const again = h(
      'button',
      { type: 'button', onclick: () => this.loadAgain(failures.map(({ date }) => date)) },
      'Try again',
    );
    const reason = month ? '' : failures.find(({ reason }) => reason)?.reason;
    this.notice.hidden = !messages.length;
    this.notice.replaceChildren(
      ...messages.map((text) => h('span', {}, text)),
      ...(reason ? [h('small', {}, reason)] : []),
      ...(failures.length ? [again] : []),
    );
  }

  /** Lets the user choose whose calendar he looks at. */
  private async chooseCalendar(): Promise<void> {
    const { state } = this;
    const { objName, searchField, calendarFor } = state.definition!;
    try {
      const request = { objName, formNo: 1, fieldName: searchField, paramXml: '' };
      const answer = await getMVPopUpXmlString(request, `${objName}_${searchField}_CALENDAR_FOR`);
      const onChosen = ([person]: Record<string, string>[]) => {
        if (!person) return;
        state.userArg = person[searchField] ?? '';
        state.calendarFor = calendarFor
          .split(',')
          .map((name) => person[name])
          .join(' ')
          .trim();
        this.open();
      };
      new MVeltoPopHelp(answer, { title: 'Calendar for', value: state.userArg, onChosen }).show();
    } catch (error) {
      tellFailure(error, 'Error while getting object details: ');
    }
  }
}
