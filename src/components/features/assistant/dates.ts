import { formatDate as writeDate, parseDate } from '../../../base/index.ts';
import type { ValueEntry } from '../../../contract/index.ts';
import { applDateFormat } from '../../core/page.ts';

const days: Record<string, number> = { day: 0, today: 0, yesterday: -1, tomorrow: 1, 'two days ago': -2 };

/** Returns the present time on the day that a word such as "Yesterday" names. Undefined for other words. */
export function getDefaultDateObj(word: string): Date | undefined {
  const dayOffset = Object.hasOwn(days, word.toLowerCase()) ? days[word.toLowerCase()] : undefined;
  if (dayOffset === undefined) return undefined;
  const date = new Date();
  // Days are counted by the calendar, because a day may have 23 or 25 hours.
  date.setDate(date.getDate() + dayOffset);
  return date;
}

/** Writes a date in the application's format. An invalid date counts as today. */
export const formatDate = (date: Date): string =>
  writeDate(Number.isNaN(date.getTime()) ? new Date() : date, applDateFormat());

/** The days that have a name, as values of an argument. */
export const namedDays = (): ValueEntry[] =>
  ['today', 'tomorrow', 'yesterday', 'two days ago'].map((value) => ({
    id: formatDate(getDefaultDateObj(value)!),
    value,
  }));

/** Whether a text is a date in the application's format. */
export function isWrittenDay(text: string): boolean {
  try {
    return Boolean(parseDate(text, applDateFormat()));
  } catch {
    return false;
  }
}
