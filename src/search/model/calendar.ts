import { messageOf, parseDate, VeltoConstants } from '../../base/index.ts';
import { valueReaderOf } from '../../contract/index.ts';
import type { Calendar, Span } from './periods.ts';

/** Pattern of dates in rows and requests. Days may be shown and typed in another one. */
export const serverDatePattern = (): string => VeltoConstants.applDateFormat;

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

/** Today, and the user's settings for periods. */
export function userCalendar(): Calendar {
  const today = new Date(new Date().setHours(0, 0, 0, 0));
  return {
    today,
    datePattern: VeltoConstants.displayDateFormat || VeltoConstants.applDateFormat,
    accountingYear: accountingYear(today),
  };
}

/**
 * Message that the end of a range lies before its beginning; empty if it does not. Only days and numbers are compared,
 * so not a "?" that stands for a later answer.
 */
export function faultOfRange(type: string, range: readonly string[]): string {
  const [from, to] = range.map(valueReaderOf(type, serverDatePattern()));
  if (typeof from !== 'number' || typeof to !== 'number' || from <= to) return '';
  return type.startsWith('date')
    ? 'The last day lies before the first one.'
    : 'The second value lies before the first one.';
}

/** Message with the reason why a text is not a date; empty for a valid date. */
export function faultOfDay(text: string): string {
  try {
    parseDate(text, serverDatePattern());
    return '';
  } catch (error) {
    return messageOf(error);
  }
}
