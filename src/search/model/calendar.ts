import { messageOf, parseDate, VeltoConstants } from '../../base/index.ts';
import type { Calendar, Span } from './periods.ts';

/** Pattern of dates in rows and requests. */
export const datePattern = (): string => VeltoConstants.applDateFormat;

/** First and last day of the company's accounting year. */
function accountingYear(today: Date): Span {
  try {
    const [from, to] = VeltoConstants.accountingYear
      .split(',')
      .map((day) => parseDate(day, VeltoConstants.applDateFormat));
    if (from && to) return { from, to };
  } catch {
    // An accounting year that is not configured begins in April.
  }
  const first = today.getFullYear() - (today.getMonth() < 3 ? 1 : 0);
  return { from: new Date(first, 3, 1), to: new Date(first + 1, 2, 31) };
}

interface Locale {
  weekInfo?: { firstDay: number };
  getWeekInfo?(): { firstDay: number };
}

/** Weekday with which the user's week begins, counted as in `Date.getDay`. Monday if the browser does not know it. */
function findFirstWeekday(): number {
  try {
    const locale = new Intl.Locale(navigator.language) as Locale;
    return (locale.getWeekInfo?.() ?? locale.weekInfo ?? { firstDay: 1 }).firstDay % 7;
  } catch {
    // Some systems name a language that is no valid tag, "en_US.UTF-8" or "c" for instance.
    return 1;
  }
}

export function userCalendar(): Calendar {
  const today = new Date(new Date().setHours(0, 0, 0, 0));
  return {
    today,
    datePattern: VeltoConstants.displayDateFormat || VeltoConstants.applDateFormat,
    accountingYear: accountingYear(today),
    firstWeekday: findFirstWeekday(),
  };
}

/** Message with the reason why a text is not a date; empty for a valid date. */
export function faultOfDay(text: string): string {
  try {
    parseDate(text, datePattern());
    return '';
  } catch (error) {
    return messageOf(error);
  }
}
