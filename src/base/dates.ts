import { format, isToday, isValid, isYesterday, parse } from 'date-fns';
import { VeltoConstants } from './constants.ts';
import { debugTraceLog } from './log.ts';
import { checkNull, messageOf } from './texts.ts';

/**
 * Returns the server's pattern as the date library reads it: without an AM/PM marker the server's "hh" counts the hours
 * of a whole day.
 */
function toLibraryPattern(pattern: string): string {
  const unquoted = pattern.replace(/'[^']*'/g, '');
  return unquoted.includes('a') ? pattern : pattern.replace(/h/g, 'H').replace(/K/g, 'H');
}

/** Writes a date in one of the server's patterns. Throws when the pattern is invalid. */
export function formatDate(date: Date, pattern: string): string {
  return format(date, toLibraryPattern(pattern));
}

/** Reads a date in one of the server's patterns. Throws when the text is no date of that pattern. */
export function parseDate(text: string, pattern: string): Date {
  const date = parse(text.trim(), toLibraryPattern(pattern), new Date(new Date().setHours(0, 0, 0, 0)));
  if (!isValid(date)) throw new Error(`"${text}" is not a date of the form ${pattern}`);
  return date;
}

/** Returns the same date in another pattern, or the text itself if it is no date. */
export function getValidDateString(text: string, fromPattern: string, toPattern: string): string {
  debugTraceLog(
    `getValidDateString Converting dateStr :[${text}] From format :[${fromPattern}] To Format :[${toPattern}]`,
  );
  try {
    return formatDate(parseDate(text, fromPattern), toPattern);
  } catch (error) {
    debugTraceLog(`Exception :getValidDateString :==>${messageOf(error)}`);
    return text;
  }
}

/** Returns the day of a date that the server has sent with its time. Any other text stays as it is. */
export function withoutTime(text: string): string {
  if (!text.includes(':')) return text;
  const { applDateFormat, applDateTimeFormat } = VeltoConstants;
  const patterns = [applDateTimeFormat, applDateTimeFormat.replace(':ss', '')];
  const days = patterns.map((pattern) => getValidDateString(text, pattern, applDateFormat));
  return days.find((day) => day !== text) ?? text;
}

/** Returns a day of a row or request as the user reads it. */
export function shownDay(day: string): string {
  const { applDateFormat, displayDateFormat } = VeltoConstants;
  return displayDateFormat ? getValidDateString(day, applDateFormat, displayDateFormat) : day;
}

/**
 * Returns the age of a feed row or post: its time if it is of today, "Yesterday " and its time if it is of the day
 * before, or else its date. It is empty for a time in the future. `inputPattern` is that of the text, `outputPattern`
 * that of the returned date; without `inputPattern`, both have a default.
 */
export function getTimeSince(text: string | null, outputPattern = '', inputPattern = ''): string {
  const hasInputPattern = checkNull(inputPattern) !== '';
  const datePattern = hasInputPattern ? outputPattern : 'dd-MMM-yyyy';
  if (!text) return '';
  try {
    const then = parseDate(text, hasInputPattern ? inputPattern : 'dd-MMM-yyyy hh:mm:ss');
    const time = formatDate(then, 'hh:mm a');
    if (isToday(then)) return time;
    if (then > new Date()) return '';
    return isYesterday(then) ? `Yesterday ${time}` : formatDate(then, datePattern);
  } catch (error) {
    debugTraceLog(` Exception while calculating time since [${messageOf(error)}]`);
    return '';
  }
}
