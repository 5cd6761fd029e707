import { addDays, differenceInCalendarDays, startOfDay } from 'date-fns';
import type { Appointment } from '../../contract/index.ts';
import { minutesOf, type Period } from './dates.ts';

const dayLength = 24 * 3_600_000;

/** True if an entry stands above the hours, because it takes whole days or goes on over midnight. */
export const isMultiDay = ({ allDay, start, end }: Appointment): boolean =>
  allDay ||
  end.getTime() - start.getTime() > dayLength ||
  new Date(Math.max(end.getTime() - 1, start.getTime())).getDate() !== start.getDate();

/**
 * The place of an entry between the hours of a day: `from` and `to` in minutes since midnight, `left` and `width` as
 * shares of the day's width.
 */
export interface TimedEntry {
  entry: Appointment;
  from: number;
  to: number;
  left: number;
  width: number;
}

/** The shortest entry that is drawn, in minutes, so that there is room for its title. */
const minLength = 20;

/** Places the entries of one day, which come in their order. Those that overlap share the width of the day. */
export function placeTimed(entries: readonly Appointment[]): TimedEntry[] {
  const placed: TimedEntry[] = [];
  /** The columns of a group of entries that overlap. */
  let columns: TimedEntry[][] = [];
  let groupEnd = 0;
  const placeGroup = () => {
    columns.forEach((column, index) => {
      for (const one of column) {
        // An entry also takes the free columns on its right.
        const isTaken = (other: TimedEntry) => other.from < one.to && one.from < other.to;
        let next = index + 1;
        while (next < columns.length && !columns[next]!.some(isTaken)) next++;
        one.left = index / columns.length;
        one.width = (next - index) / columns.length;
      }
    });
    columns = [];
  };
  for (const entry of entries) {
    const from = Math.min(minutesOf(entry.start), 24 * 60 - minLength);
    const to = Math.max(from + minLength, minutesOf(entry.end) || (entry.end > entry.start ? 24 * 60 : 0));
    const one = { entry, from, to, left: 0, width: 1 };
    if (from >= groupEnd) placeGroup();
    groupEnd = Math.max(columns.length ? groupEnd : 0, to);
    const free = columns.find((column) => column.at(-1)!.to <= from);
    if (free) free.push(one);
    else columns.push([one]);
    placed.push(one);
  }
  placeGroup();
  return placed;
}

/** The place of an entry that is drawn as a bar over days of one row. */
export interface Bar {
  entry: Appointment;
  /** Place of its first day in the row, and how many days of the row it covers. */
  day: number;
  days: number;
  /** The line of the bar, counted from the top. */
  line: number;
}

/** Places entries as bars over the days of a row, each in the first line that is free. A row has at most 30 days. */
export function stackBars(entries: readonly Appointment[], { first, days }: Period): Bar[] {
  /** The taken days of each line, with one bit for each day. */
  const lines: number[] = [];
  return entries.flatMap((entry) => {
    const last = differenceInCalendarDays(Math.max(entry.end.getTime() - 1, entry.start.getTime()), first);
    const day = Math.max(0, differenceInCalendarDays(entry.start, first));
    const lastDay = Math.min(days - 1, last);
    if (lastDay < day) return [];
    const taken = (2 << lastDay) - (1 << day);
    let line = lines.findIndex((others) => !(others & taken));
    if (line < 0) line = lines.length;
    lines[line] = (lines[line] ?? 0) | taken;
    return [{ entry, day, days: lastDay - day + 1, line }];
  });
}

/** The entries of a day in their order: `long` ones stand above the hours, `timed` ones between them. */
export interface DayEntries {
  long: readonly Appointment[];
  timed: readonly Appointment[];
}
export const emptyDay: DayEntries = { long: [], timed: [] };

/** The entries of each day, by the time at which the day begins. */
export type DayIndex = ReadonlyMap<number, DayEntries>;

export function indexDays(entries: readonly Appointment[]): DayIndex {
  const index = new Map<number, { long: Appointment[]; timed: Appointment[] }>();
  for (const entry of entries) {
    const kind = isMultiDay(entry) ? 'long' : 'timed';
    let day = startOfDay(entry.start);
    do {
      const time = day.getTime();
      let entriesOfDay = index.get(time);
      if (!entriesOfDay) index.set(time, (entriesOfDay = { long: [], timed: [] }));
      entriesOfDay[kind].push(entry);
      day = startOfDay(addDays(day, 1));
    } while (day < entry.end);
  }
  return index;
}

/**
 * Places the entries of a week in its lines, long ones first. `hidden` counts the entries of each day without a place.
 */
export function fillWeek(
  week: readonly DayEntries[],
  period: Period,
  lines: number,
): { bars: Bar[]; hidden: number[] } {
  const long = stackBars([...new Set(week.flatMap((day) => day.long))], period);
  const bars = long.filter(({ line }) => line < lines);
  const hidden = week.map(({ timed }, day) => {
    const ofDay = long.filter((bar) => bar.day <= day && day < bar.day + bar.days);
    const taken = new Set(ofDay.map(({ line }) => line));
    const free = Array.from({ length: lines }, (_, line) => line).filter((line) => !taken.has(line));
    timed.slice(0, free.length).forEach((entry, at) => bars.push({ entry, day, days: 1, line: free[at]! }));
    return Math.max(0, timed.length - free.length) + ofDay.filter(({ line }) => line >= lines).length;
  });
  return { bars, hidden };
}
