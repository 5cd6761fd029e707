import { addDays, differenceInCalendarDays, startOfDay } from 'date-fns';
import type { Appointment } from '../../contract/index.ts';
import { minutesOf, type Period } from './dates.ts';

const dayLength = 24 * 3_600_000;

/** Whether an entry stands above the hours: it takes whole days, or goes on over midnight. */
export const isMultiDay = ({ allDay, start, end }: Appointment): boolean =>
  allDay ||
  end.getTime() - start.getTime() > dayLength ||
  new Date(Math.max(end.getTime() - 1, start.getTime())).getDate() !== start.getDate();

/**
 * An entry between the hours of one day, in minutes since midnight; its place in the day's width counts from 0 to 1.
 */
export interface TimedEntry {
  entry: Appointment;
  from: number;
  to: number;
  left: number;
  width: number;
}

/** The shortest entry that is drawn, in minutes, so that there is room for its title. */
const shortest = 20;

/** Places the entries of one day, which come in their order. Those that overlap share the width of the day. */
export function placeTimed(entries: readonly Appointment[]): TimedEntry[] {
  const placed: TimedEntry[] = [];
  /** A group of entries that overlap, by the column in which they stand. */
  let columns: TimedEntry[][] = [];
  let groupEnd = 0;
  const close = () => {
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
    const from = Math.min(minutesOf(entry.start), 24 * 60 - shortest);
    const to = Math.max(from + shortest, minutesOf(entry.end) || (entry.end > entry.start ? 24 * 60 : 0));
    const one = { entry, from, to, left: 0, width: 1 };
    if (from >= groupEnd) close();
    groupEnd = Math.max(columns.length ? groupEnd : 0, to);
    const free = columns.find((column) => column.at(-1)!.to <= from);
    if (free) free.push(one);
    else columns.push([one]);
    placed.push(one);
  }
  close();
  return placed;
}

/** An entry as a bar over days of one row. */
export interface Bar {
  entry: Appointment;
  /** Place of its first day in the row, and how many days of the row it covers. */
  day: number;
  days: number;
  /** The line of the bar, counted from the top. */
  line: number;
}

/** Stacks entries over the days of a row of at most 30: each in the first line that is free there. */
export function stackBars(entries: readonly Appointment[], { first, days }: Period): Bar[] {
  /** The taken days of each line, with one bit for each day. */
  const lines: number[] = [];
  return entries.flatMap((entry) => {
    const last = differenceInCalendarDays(Math.max(entry.end.getTime() - 1, entry.start.getTime()), first);
    const day = Math.max(0, differenceInCalendarDays(entry.start, first));
    const to = Math.min(days - 1, last);
    if (to < day) return [];
    const taken = (2 << to) - (1 << day);
    let line = lines.findIndex((others) => !(others & taken));
    if (line < 0) line = lines.length;
    lines[line] = (lines[line] ?? 0) | taken;
    return [{ entry, day, days: to - day + 1, line }];
  });
}

/** Entries of one day in their order: those that stand above the hours, and those between them. */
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
      let known = index.get(time);
      if (!known) index.set(time, (known = { long: [], timed: [] }));
      known[kind].push(entry);
      day = startOfDay(addDays(day, 1));
    } while (day < entry.end);
  }
  return index;
}

/** Fills the lines of a week, long entries first, and counts what each day has no room for. */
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
