import { formatDate as writeDate, parseDate } from '../../../base/index.ts';
import type { ValueEntry } from '../../../contract/index.ts';
import { applDateFormat } from '../../core/page.ts';

const days: Record<string, number> = { day: 0, today: 0, yesterday: -1, tomorrow: 1, 'two days ago': -2 };

/** This time of another day: "Yesterday". Nothing for words that name none. */
export function getDefaultDateObj(word: string): Date | undefined {
  const away = Object.hasOwn(days, word.toLowerCase()) ? days[word.toLowerCase()] : undefined;
  if (away === undefined) return undefined;
  const date = new Date();
  // By the calendar: a day may have 23 hours, or 25.
  date.setDate(date.getDate() + away);
  return date;
}

/** A day in the application's format; today for a date that is none. */
export const formatDate = (date: Date): string =>
  writeDate(Number.isNaN(date.getTime()) ? new Date() : date, applDateFormat());

/** Days that have a word, as values of an argument. */
export const namedDays = (): ValueEntry[] =>
  ['today', 'tomorrow', 'yesterday', 'two days ago'].map((value) => ({
    id: formatDate(getDefaultDateObj(value)!),
    value,
  }));

export function isWrittenDay(text: string): boolean {
  try {
    return Boolean(parseDate(text, applDateFormat()));
  } catch {
    return false;
  }
}
