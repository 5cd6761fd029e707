/*
 * Checks how entries are read, how periods are named and stepped, and where entries are drawn, all
 * with dates of 2024. Entries go through the writer and the reader first, so the placing functions
 * get them just as reading leaves them. Each result is cut down to short rows of titles and
 * numbers before it is compared.
 */
import { expect, test } from 'vitest';
import { readCalendar, writeCalendar, type Appointment } from '../../contract/index.ts';
import { downloadName, periodOf, periodText, stepDate } from './dates.ts';
import { fillWeek, indexDays, placeTimed } from './entry-places.ts';

const read = (...entries: [title: string, start: string, end: string, allDay?: string][]) =>
  readCalendar(
    writeCalendar({ entries: entries.map(([title, start, end, allDay]) => ({ title, start, end, allDay })) }),
    'dd/MM/yyyy',
  );
/**
 * Months count from 1 here. The result is local midnight, which is also the key of a day in the
 * index.
 */
const on = (month: number, day: number) => new Date(2024, month - 1, day);

test('an entry with a bad date is left out and told; times may be short', () => {
  const { entries, faults } = read(
    ['late', '06/05/2024 9:5', '06/05/2024 10'],
    ['day', '06/05/2024', '07/05/2024', 'Y'],
    ['bad', '31/02/2024 09:00', ''],
    ['odd', '06/05/2024 25:00', ''],
    ['short', '06/05/2024 9:5', '06/05/2024 10:00:00'],
  );
  const days = entries.map(({ title, start, end }) => [title, start.toTimeString().slice(0, 8), end.getDate()]);
  // The end of a whole-day entry is exclusive: 07/05 is its last day, so its end is read as the
  // 8th.
  expect(days).toEqual([
    ['day', '00:00:00', 8],
    ['short', '09:05:00', 6],
  ]);
  // 'late' starts at the same time as 'short' but fails, because its end has an hour without
  // minutes.
  expect(faults.map((fault) => fault.split(':')[0])).toEqual(['late', 'bad', 'odd']);
});

// 12 May is a Sunday, so its week began on the 6th. 1 May is a Wednesday, in the week from 29
// April.
test.each([
  [
    'a week is named by its Monday, on a Sunday too',
    'WEEKLY',
    on(5, 12),
    '06 – 12 May 2024',
    'Calendar_06_To_12-May-2024',
  ],
  ['over the end of a month', 'WEEKLY', on(5, 1), '29 Apr – 05 May 2024', 'Calendar_29_To_05-May-2024'],
  ['a month', 'MONTHLY', on(5, 12), 'May\u00a02024', 'Calendar_May-2024'],
  ['a day', 'DAILY', on(5, 12), '12 May 2024', 'Calendar_12-May-2024'],
] as const)('%s', (_, view, date, text, file) => {
  const period = periodOf(view, date);
  expect([periodText(view, period, date), downloadName(view, period, date, 'en')]).toEqual([text, file]);
});

test('a file for a Russian user names both months, and a page further starts at the first of its month', () => {
  expect(downloadName('WEEKLY', periodOf('WEEKLY', on(5, 1)), on(5, 1), 'ru')).toBe('Calendar_29-апр_To_05-май-2024');
  expect(stepDate('MONTHLY', on(1, 31), 1)).toEqual(on(2, 1));
  // 1 September is a Sunday and the 30th a Monday, so the month touches six weeks, from 26 August
  // to 6 October.
  expect(periodOf('MONTHLY', on(9, 1))).toEqual({ first: on(8, 26), days: 42 });
});

test('entries that overlap share the width of the day; a free column belongs to its neighbour', () => {
  const { entries } = read(
    ['a', '06/05/2024 09:00', '06/05/2024 12:00'],
    ['b', '06/05/2024 09:00', '06/05/2024 10:00'],
    ['c', '06/05/2024 09:30', '06/05/2024 11:00'],
    ['d', '06/05/2024 11:00', '06/05/2024 12:00'],
    ['e', '06/05/2024 12:00', '06/05/2024 12:05'],
  );
  const placed = placeTimed(entries).map(({ entry, from, to, left, width }) => [
    entry.title,
    from / 60,
    to - from,
    Math.round(left * 3),
    Math.round(width * 3),
  ]);
  // Widths are in thirds. 'd' goes below 'b', the first column free at 11:00, and also takes the
  // column of 'c', which ends at that moment. 'e' starts just as the group ends, so it has the
  // full width, and its 5 minutes are drawn as 20.
  expect(placed).toEqual([
    ['a', 9, 180, 0, 1],
    ['b', 9, 60, 1, 1],
    ['c', 9.5, 90, 2, 1],
    ['d', 11, 60, 1, 2],
    ['e', 12, 20, 0, 3],
  ]);
});

test('a week shows long entries first, the others where a line is free, and counts the rest', () => {
  const { entries } = read(
    ['fair', '04/05/2024', '07/05/2024', 'Y'],
    ['call', '06/05/2024 09:00', '06/05/2024 10:00'],
    ['visit', '06/05/2024 11:00', '06/05/2024 12:00'],
    ['night', '08/05/2024 22:00', '09/05/2024 06:00'],
    ['early', '08/05/2024 08:00', '08/05/2024 09:00'],
  );
  const index = indexDays(entries);
  const week = { first: on(5, 6), days: 7 };
  const days = Array.from({ length: 7 }, (_, day) => index.get(on(5, 6 + day).getTime()) ?? { long: [], timed: [] });
  const { bars, hidden } = fillWeek(days, week, 2);
  const title = ({ title }: Appointment) => title;
  expect(bars.map(({ entry, day, days, line }) => [title(entry), day, days, line])).toEqual([
    ['fair', 0, 2, 0],
    ['night', 2, 2, 0],
    ['call', 0, 1, 1],
    ['early', 2, 1, 1],
  ]);
  expect(hidden).toEqual([1, 0, 0, 0, 0, 0, 0]);
});
