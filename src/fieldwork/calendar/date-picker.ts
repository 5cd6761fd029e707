/*
 * Shows the days of a month in a modal popup and hands the chosen one to a callback. Drawing
 * rebuilds the whole picker for one month. The arrows draw it again for another month, while a day
 * or "Today" closes the popup and reports the date. The month on show is kept in no field: the
 * handlers of the arrows hold the month with which they were drawn.
 */
import { addDays, addMonths, isSameDay, isSameMonth, startOfDay, startOfMonth } from 'date-fns';
import { formatDate } from '../../base/index.ts';
import { h, VeltoPopupPanel } from '../../kit/index.ts';
import './date-picker.css';
import { daysOf, getMonthName, mondayOf, periodOf } from './dates.ts';

/** Asks for a date. */
export class DatePickerDialog extends VeltoPopupPanel {
  private readonly picker = h('div');

  constructor(
    private readonly date: Date,
    private readonly onChoose: (date: Date) => void,
  ) {
    // With a close button, and modal.
    super(true, false, '', true);
    this.element.classList.add('ui-DialogBox_Cal');
    const today = h(
      'button',
      { type: 'button', class: 'todayLabel', onclick: () => this.chooseDay(new Date()) },
      'Today',
    );
    this.element.ariaLabel = 'Select Date';
    this.setContent(h('div', {}, h('h2', { class: 'Caption' }, 'Select Date'), today, this.picker));
    // Steps start from the first of a month because all months have that day. From 31 January
    // 2024, a step forward and back would end on 29 January.
    this.draw(startOfMonth(date));
  }

  /**
   * The popup is hidden before the callback runs. "Today" passes the current time, so the time of
   * day is cut off here.
   */
  private chooseDay(date: Date): void {
    this.hide();
    this.onChoose(startOfDay(date));
  }

  private draw(month: Date): void {
    const step = (name: string, style: string, months: number) =>
      h('button', {
        type: 'button',
        class: style,
        'aria-label': name,
        onclick: () => this.showMonth(month, months, style),
      });
    // Whole weeks are drawn, so days of the neighbouring months can be chosen, too. May 2024 shows
    // 35 days, from 29 April to 2 June.
    const days = daysOf(periodOf('MONTHLY', month)).map((day) => {
      const kind = [isSameMonth(day, month) ? '' : 'cal-other', isSameDay(day, new Date()) ? 'cal-today' : ''].join(
        ' ',
      );
      const pressed = String(isSameDay(day, this.date));
      const label = formatDate(day, 'EEEE d MMMM yyyy');
      const attributes = { type: 'button', class: kind, 'aria-label': label, 'aria-pressed': pressed };
      return h('button', { ...attributes, onclick: () => this.chooseDay(day) }, String(day.getDate()));
    });
    const weekDays = Array.from({ length: 7 }, (_, index) => addDays(mondayOf(month), index));
    this.picker.replaceChildren(
      h(
        'div',
        { class: 'datePickerMonthSelector' },
        step('Previous year', 'datePickerPreviousYearButton', -12),
        step('Previous month', 'datePickerPreviousButton', -1),
        h('b', { role: 'status' }, `${getMonthName(month.getMonth() + 1)} ${month.getFullYear()}`),
        step('Next month', 'datePickerNextButton', 1),
        step('Next year', 'datePickerNextYearButton', 12),
      ),
      h('div', { class: 'datePickerDays' }, ...weekDays.map((day) => h('span', {}, formatDate(day, 'EEEEE'))), ...days),
    );
  }

  /**
   * Drawing replaces the arrow that was pressed, and the focus would be lost with it. The new
   * arrow is found by its class, so the four classes must differ.
   */
  private showMonth(month: Date, months: number, style: string): void {
    this.draw(addMonths(month, months));
    this.picker.querySelector<HTMLElement>(`.${style}`)?.focus();
  }
}
