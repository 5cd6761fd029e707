import {
  addDays,
  addMonths,
  addYears,
  differenceInDays,
  endOfMonth,
  getQuarter,
  startOfMonth,
  startOfWeek,
} from 'date-fns';
import { formatDate, parseDate } from '../../base/index.ts';

/** A range of days, from the first to the last one. */
export interface Span {
  from: Date;
  to: Date;
}
export interface Period extends Span {
  kind: PeriodKind;
  /** The period as the text box shows it. */
  text: string;
}

/** The user's settings for periods. */
export interface Calendar {
  today: Date;
  /** Pattern in which days are shown and typed. */
  datePattern: string;
  /** The configured accounting year. Other years begin and end on the same days. */
  accountingYear: Span;
}

export const getFirstAndLastDateOfMonth = (month: number, year: number): Span => {
  const from = new Date(year, month - 1, 1);
  return { from, to: endOfMonth(from) };
};

/** The two whole months before a month. */
export const getLastTwoMonthsDates = (month: number, year: number): Span => ({
  from: new Date(year, month - 3, 1),
  to: endOfMonth(new Date(year, month - 2, 1)),
});

export const getFirstAndLastDateOfYear = (year: number): Span => ({
  from: new Date(year, 0, 1),
  to: new Date(year, 11, 31),
});

/** The week that contains today. It begins on Monday, as in the planner. */
export function getFirstAndLastDateOfWeek({ today }: Calendar): Span {
  const from = startOfWeek(today, { weekStartsOn: 1 });
  return { from, to: addDays(from, 6) };
}

/** An accounting year that begins in `first` and ends in `last`, on the same days as the configured one. */
export function getFirstAndLastDateOfAccountingYear(first: number, last: number, { accountingYear }: Calendar): Span {
  const { from, to } = accountingYear;
  return { from: new Date(first, from.getMonth(), from.getDate()), to: new Date(last, to.getMonth(), to.getDate()) };
}

/** Number of a day's week. The first week of a year ends on 6 January, so this is not the ISO number. */
export const getWeekNo = (date: Date): number =>
  Math.floor(differenceInDays(date, new Date(date.getFullYear() - 1, 11, 31)) / 7) + 1;

const notANumber = 'Please Enter Year & Date In Digits( Character(s)/String Not Allowed )';
const wrongYear = 'Please Check! Year Should Be Greater Than/Equal To 1900';
const wrongMonth = `${wrongYear} & Month Between 1-12 !`;
const wrongForm = 'Please Enter Year In 4 Digit Format & Month In 2 Digit Format.';

/**
 * Reads the numbers in a typed text. Throws an error with a message for the user: `lengthMessage` for a wrong length.
 */
function numbersIn(typed: string, pattern: RegExp, length: number, lengthMessage: string): number[] {
  if (typed.length !== length) throw new Error(lengthMessage);
  const [, ...numbers] = pattern.exec(typed) ?? [];
  if (!numbers.length) throw new Error(notANumber);
  return numbers.map(Number);
}

function readMonth(typed: string): [year: number, month: number] {
  const [year = 0, month = 0] = numbersIn(typed, /^(\d{4})(\d{2})$/, 6, wrongForm);
  if (year < 1900 || month < 1 || month > 12) throw new Error(wrongMonth);
  return [year, month];
}
function readYears(typed: string): [first: number, last: number] {
  const [first = 0, last = 0] = numbersIn(typed, /^(\d{4}).(\d{4})$/, 9, wrongForm);
  if (first < 1900 || last < 1900) throw new Error(wrongMonth);
  return [first, last];
}
const monthText = (date: Date) => formatDate(date, 'yyyyMM');
const yearsText = ({ from, to }: Span) => `${from.getFullYear()}-${to.getFullYear()}`;

/** How a kind of period is shown, typed and changed. */
interface Kind {
  title: string;
  /** The text that the text box shows for a span. */
  write(span: Span, calendar: Calendar): string;
  /** The period that contains today. */
  current(calendar: Calendar): Span;
  /** Reads a typed period, or throws an error with a message for the user. A kind without it cannot be typed. */
  read?(typed: string, calendar: Calendar): Span;
  /** The previous (-1) or next (1) period. A kind without it has no neighbours. */
  step?(span: Span, direction: 1 | -1, calendar: Calendar): Span;
}

const monthAt = (date: Date) => getFirstAndLastDateOfMonth(date.getMonth() + 1, date.getFullYear());
const quarterAt = (date: Date): Span => {
  const from = startOfMonth(addMonths(date, -(date.getMonth() % 3)));
  return { from, to: endOfMonth(addMonths(from, 2)) };
};
const accountingYearAt = (year: number, calendar: Calendar) => {
  const { from, to } = calendar.accountingYear;
  return getFirstAndLastDateOfAccountingYear(year, year + to.getFullYear() - from.getFullYear(), calendar);
};

/** The kinds of periods. An object's metadata names its first period by these letters. */
export const periodKinds = {
  D: {
    title: 'Day',
    write: ({ from }, { datePattern }) => formatDate(from, datePattern),
    current: ({ today }) => ({ from: today, to: today }),
    read(typed, { datePattern }) {
      let from: Date;
      try {
        from = parseDate(typed, datePattern);
      } catch {
        throw new Error('Please Check The Date & Re-Enter !');
      }
      if (from.getFullYear() < 1900) throw new Error(wrongYear);
      return { from, to: from };
    },
    step: ({ from }, direction) => ({ from: addDays(from, direction), to: addDays(from, direction) }),
  },
  W: {
    title: 'Week',
    write: ({ from }) => String(getWeekNo(from)),
    current: getFirstAndLastDateOfWeek,
    step: ({ from, to }, direction) => ({ from: addDays(from, 7 * direction), to: addDays(to, 7 * direction) }),
  },
  M: {
    title: 'Month',
    write: ({ from }) => monthText(from),
    current: ({ today }) => monthAt(today),
    read(typed) {
      const [year, month] = readMonth(typed);
      return getFirstAndLastDateOfMonth(month, year);
    },
    step: ({ from }, direction) => monthAt(addMonths(from, direction)),
  },
  Q: {
    title: 'Quarter',
    write: ({ from }) => `${from.getFullYear()}-${getQuarter(from)}`,
    current: ({ today }) => quarterAt(today),
    read(typed) {
      const [year = 0, quarter = 0] = numbersIn(
        typed,
        /^(\d{4})-([1-4])$/,
        6,
        'Please Enter The Year, "-" & The Quarter.',
      );
      if (year < 1900) throw new Error(wrongYear);
      return quarterAt(new Date(year, 3 * quarter - 3, 1));
    },
    step: ({ from }, direction) => quarterAt(addMonths(from, 3 * direction)),
  },
  Y: {
    title: 'Year',
    write: ({ from }) => String(from.getFullYear()),
    current: ({ today }) => getFirstAndLastDateOfYear(today.getFullYear()),
    read(typed) {
      const [year = 0] = numbersIn(typed, /^(\d{4})$/, 4, 'Please Enter Year In 4 Digit Format');
      if (year < 1900) throw new Error(wrongYear);
      return getFirstAndLastDateOfYear(year);
    },
    step: ({ from }, direction) => getFirstAndLastDateOfYear(from.getFullYear() + direction),
  },
  A: {
    title: 'Accounting Year',
    write: yearsText,
    current: ({ accountingYear }) => accountingYear,
    read: (typed, calendar) => getFirstAndLastDateOfAccountingYear(...readYears(typed), calendar),
    step: ({ from }, direction, calendar) => accountingYearAt(from.getFullYear() + direction, calendar),
  },
  /** Two whole months. The text names the month after them. */
  P: {
    title: 'Last 2 Months',
    write: ({ to }) => monthText(addMonths(startOfMonth(to), 1)),
    current: ({ today }) => getLastTwoMonthsDates(today.getMonth() + 1, today.getFullYear()),
    read(typed) {
      const [year, month] = readMonth(typed);
      return getLastTwoMonthsDates(month, year);
    },
    step: ({ from }, direction) => ({
      from: addMonths(from, 2 * direction),
      to: endOfMonth(addMonths(from, 2 * direction + 1)),
    }),
  },
  /** Many years. At first they begin ten years before the accounting year, in the month of today, and end today. */
  L: {
    title: 'All',
    write: yearsText,
    current: ({ today, accountingYear }) => {
      const { from } = accountingYear;
      return { from: new Date(from.getFullYear() - 10, today.getMonth(), from.getDate()), to: today };
    },
    read(typed, { today }) {
      const [first, last] = readYears(typed);
      return { from: new Date(first, today.getMonth(), 1), to: addYears(today, last - today.getFullYear()) };
    },
  },
} satisfies Record<string, Kind>;
export type PeriodKind = keyof typeof periodKinds;
const kindOf = (kind: PeriodKind): Kind => periodKinds[kind];

const periodOf = (kind: PeriodKind, span: Span, calendar: Calendar): Period => ({
  kind,
  ...span,
  text: kindOf(kind).write(span, calendar),
});

export const currentPeriod = (kind: PeriodKind, calendar: Calendar): Period =>
  periodOf(kind, kindOf(kind).current(calendar), calendar);

export const canBeTyped = (kind: PeriodKind): boolean => kindOf(kind).read !== undefined;

/** Reads a typed period, or throws an error with a message for the user. */
export const readPeriod = (kind: PeriodKind, typed: string, calendar: Calendar): Period =>
  periodOf(kind, kindOf(kind).read!(typed.trim(), calendar), calendar);

/** The previous (-1) or next (1) period; the same one if its kind has no neighbours. */
export function stepPeriod(period: Period, direction: 1 | -1, calendar: Calendar): Period {
  const { step } = kindOf(period.kind);
  return step ? periodOf(period.kind, step(period, direction, calendar), calendar) : period;
}
