import { formatDate } from '../../src/base/index.ts';

/** Sample data is the same on every start, but for its dates, which go with the calendar. */
export const pick = <T>(list: T[], index: number): T => list[index % list.length]!;

/** The application's date form. */
export const datePattern = 'dd/MM/yyyy';

export function dayFromToday(days: number): string {
  const day = new Date();
  day.setDate(day.getDate() + days);
  return formatDate(day, datePattern);
}
