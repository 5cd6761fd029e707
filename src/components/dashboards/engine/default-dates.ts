import { add, endOfQuarter, startOfDay, startOfQuarter, type Duration } from 'date-fns';
import { messageOf, writeLog } from '../../../base/index.ts';

type Argument = string | number;

const units: Record<string, keyof Duration> = { DAY: 'days', WEEK: 'weeks', MONTH: 'months', YEAR: 'years' };

/** The date a number of days, weeks, months or years ago: `LAST(2, 'MONTH')`. Without a unit the number means days. */
export const LAST = (count: Argument, unit: Argument = 'DAY'): Date => timeFromNow(-Number(count), String(unit));
export const NEXT = (count: Argument, unit: Argument = 'DAY'): Date => timeFromNow(Number(count), String(unit));

function timeFromNow(count: number, unit: string): Date {
  const name = units[unit.toUpperCase().replace(/S$/, '')];
  if (!name || !Number.isFinite(count)) throw new Error(`${count} ${unit} is no time`);
  return add(new Date(), { [name]: count });
}

/**
 * The first day of the current quarter for "START", the last one for "END", otherwise today; always with the time now.
 */
export function QUARTER(part: Argument): Date {
  const now = new Date();
  if (part !== 'START' && part !== 'END') return now;
  const day = part === 'START' ? startOfQuarter(now) : startOfDay(endOfQuarter(now));
  day.setHours(now.getHours(), now.getMinutes(), now.getSeconds(), now.getMilliseconds());
  return day;
}

const functions: Record<string, (...values: never[]) => Date> = { LAST, NEXT, QUARTER };

/** Reads the arguments of a call: numbers and quoted texts, separated by commas. */
function readArguments(text: string): Argument[] {
  if (!text.trim()) return [];
  return text.split(',').map((part) => {
    const [, number, , quoted] = /^\s*(?:([+-]?\d+(?:\.\d+)?)|(['"])(.*)\2)\s*$/.exec(part) ?? [];
    if (number === undefined && quoted === undefined) throw new Error(`"${part}" is no value`);
    return number === undefined ? quoted! : Number(number);
  });
}

export const isDateExpression = (text: string): boolean => /^(CURRENT_DATE$|(LAST|NEXT|QUARTER)\b)/.test(text);

/** The date that a filter begins with: the result of one of the three functions, or today for any other text. */
export function getDefaultDate(expression: unknown): Date {
  const text = typeof expression === 'string' ? expression.trim() : '';
  if (!/^(LAST|NEXT|QUARTER)/.test(text)) return new Date();
  try {
    const [, name, values] = /^([A-Z]+)\s*\((.*)\)$/.exec(text) ?? [];
    if (!name || !Object.hasOwn(functions, name)) throw new Error(`"${text}" is no call`);
    return functions[name]!(...(readArguments(values!) as never[]));
  } catch (error) {
    writeLog(`Exception in getDefaultDate: ${messageOf(error)}`);
    return new Date();
  }
}
