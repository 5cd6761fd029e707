import { addDays, addMonths, differenceInCalendarDays, startOfDay, startOfMonth, startOfWeek } from 'date-fns';
import { formatDate, VeltoConstants } from '../../base/index.ts';
import type { TargetView } from '../../contract/index.ts';

/** Days that a view shows, from midnight on. */
export interface Period {
  first: Date;
  days: number;
}

export const mondayOf = (date: Date): Date => startOfWeek(date, { weekStartsOn: 1 });

/** The whole weeks that a month touches, five or six. */
function weeksOf(month: Date): Period {
  const first = mondayOf(startOfMonth(month));
  const days = differenceInCalendarDays(startOfMonth(addMonths(month, 1)), first);
  return { first, days: days > 35 ? 42 : 35 };
}

/** The days that a view shows around a date. `dayCount` is the number of days in the day view. */
export function periodOf(view: TargetView, date: Date, dayCount = 1): Period {
  if (view === 'MONTHLY') return weeksOf(date);
  if (view === 'WEEKLY') return { first: mondayOf(date), days: 7 };
  return { first: startOfDay(date), days: dayCount };
}

/** The date that shows after turning `offset` pages. */
export function stepDate(view: TargetView, date: Date, offset: number, dayCount = 1): Date {
  if (view === 'MONTHLY') return addMonths(startOfMonth(date), offset);
  return addDays(startOfDay(date), offset * (view === 'WEEKLY' ? 7 : dayCount));
}

/** The first moment of each day. This is not midnight if the clocks change then. */
export const daysOf = ({ first, days }: Period): Date[] =>
  Array.from({ length: days }, (_, day) => startOfDay(addDays(first, day)));

/** Adds minutes as clocks show them, also on a day on which the clocks change. */
export const addTime = (date: Date, minutes: number): Date =>
  new Date(date.getFullYear(), date.getMonth(), date.getDate(), date.getHours(), date.getMinutes() + minutes);

/** Minutes that clocks show since midnight. */
export const minutesOf = (date: Date): number => date.getHours() * 60 + date.getMinutes();

const monthNames = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];
const russianNames = ['янв', 'фев', 'мар', 'апр', 'май', 'июн', 'июл', 'авг', 'сен', 'окт', 'ноя', 'дек'];

export const getMonthName = (month: number): string => monthNames[month - 1]!;

/** Puts the month that a text names into Russian. */
export function convertMonthNames(text: string): string {
  const month = monthNames.findIndex((name) => text.includes(name));
  return month < 0 ? text : text.replaceAll(monthNames[month]!, russianNames[month]!);
}

const dayNames = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'];
export const dayName = (date: Date): string => dayNames[date.getDay()]!;

const twoDigits = (part: number): string => String(part).padStart(2, '0');

/** A day as it is written in labels, file names and the ids of a month's days: "06 May 2024". */
export const dayText = (date: Date, separator = ' '): string =>
  [twoDigits(date.getDate()), getMonthName(date.getMonth() + 1), date.getFullYear()].join(separator);

/** A time with am and pm if the suite's date pattern has them, else with 24 hours. */
export function timeText(date: Date): string {
  const [hour, minutes] = [date.getHours(), twoDigits(date.getMinutes())];
  const hasHalves = /a/.test(VeltoConstants.applDateTimeFormat);
  return hasHalves ? `${hour % 12 || 12}:${minutes} ${hour < 12 ? 'am' : 'pm'}` : `${twoDigits(hour)}:${minutes}`;
}

/** The shown period as the label between the arrows names it. */
export function periodText(view: TargetView, { first, days }: Period, date: Date): string {
  if (view === 'MONTHLY') return `${getMonthName(date.getMonth() + 1)}\u00a0${date.getFullYear()}`;
  if (days === 1) return dayText(first);
  const last = addDays(first, days - 1);
  const isOneMonth = first.getMonth() === last.getMonth();
  return `${formatDate(first, isOneMonth ? 'dd' : 'dd MMM')} – ${dayText(last)}`;
}

/** The name of the spreadsheet with the visible entries. */
export function downloadName(view: TargetView, { first, days }: Period, date: Date, language: string): string {
  const last = addDays(first, days - 1);
  const [from, to] = [dayText(first, '-'), dayText(last, '-')];
  if (view === 'MONTHLY') return `Calendar_${formatDate(date, 'MMM-yyyy')}`;
  if (days === 1) return `Calendar_${from}`;
  if (language !== 'ru') return `Calendar_${from.slice(0, 2)}_To_${to}`;
  return `Calendar_${convertMonthNames(from.slice(0, 6))}_To_${convertMonthNames(to)}`;
}
