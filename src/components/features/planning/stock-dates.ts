/**
 * Days for the stock form: the first of the current month (`date1`), the Monday of this week (`date3`), and the last
 * day of this week that lies in the month (`toDate`).
 */
export function stockDates(today: Date): { date1: Date; date3: Date; toDate: Date } {
  const [year, month, day] = [today.getFullYear(), today.getMonth(), today.getDate()];
  const date1 = new Date(year, month, 1);
  // Sunday is the last day of a week.
  const monday = day - ((today.getDay() + 6) % 7);
  const date3 = new Date(year, month, monday);
  const sunday = new Date(year, month, monday + 6);
  const lastDayOfMonth = new Date(year, month + 1, 0);
  return { date1, date3, toDate: sunday.getMonth() === month ? sunday : lastDayOfMonth };
}

/**
 * Returns the day of a date that `String(date)` has written for the server. Its time is left out, so that the day stays
 * the same when the device changes its time zone.
 */
export const writtenDay = (date: string): Date => new Date(date.slice(0, 'Fri Jan 01 2027'.length));
