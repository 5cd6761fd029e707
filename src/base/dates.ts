import { format, isValid, parse } from 'date-fns';
import { VeltoConstants } from './constants.ts';
import { debugTraceLog } from './log.ts';
import { checkNull, messageOf } from './texts.ts';

/**
 * Returns the server's pattern as the date library reads it: without an AM/PM marker the server's "hh" counts the hours
 * of a whole day.
 */
function known(pattern: string): string {
  const unquoted = pattern.replace(/'[^']*'/g, '');
  return unquoted.includes('a') ? pattern : pattern.replace(/h/g, 'H').replace(/K/g, 'H');
}

/** Throws when the pattern cannot be written. */
export function formatDate(date: Date, pattern: string): string {
  return format(date, known(pattern));
}

/** Throws when the text is no date of that pattern. */
export function parseDate(text: string, pattern: string): Date {
  const date = parse(text.trim(), known(pattern), new Date(new Date().setHours(0, 0, 0, 0)));
  if (!isValid(date)) throw new Error(`"${text}" is not a date of the form ${pattern}`);
  return date;
}

/** The same date in another pattern; a text that cannot be read comes back unchanged. */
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

/** A day of a row or request as the user reads it. */
export function shownDay(day: string): string {
  const { applDateFormat, displayDateFormat } = VeltoConstants;
  return displayDateFormat ? getValidDateString(day, applDateFormat, displayDateFormat) : day;
}

const day = 24 * 3_600_000;

/** Age of a feed row or post: its time today, "Yesterday " and the time, or its date. */
export function getTimeSince(text: string | null, outputPattern = '', inputPattern = ''): string {
  const given = checkNull(inputPattern) !== '';
  const datePattern = given ? outputPattern : 'dd-MMM-yyyy';
  if (!text) return '';
  try {
    const then = parseDate(text, given ? inputPattern : 'dd-MMM-yyyy hh:mm:ss');
    const now = new Date();
    const time = formatDate(then, 'hh:mm a');
    if (then.toDateString() === now.toDateString()) return time;
    if (then > now) return '';
    return now.getTime() - then.getTime() < 2 * day ? `Yesterday ${time}` : formatDate(then, datePattern);
  } catch (error) {
    debugTraceLog(` Exception while calculating time since [${messageOf(error)}]`);
    return '';
  }
}
