import { getValueByTagName, messageOf, parseDate, parseXml, xmlElement } from '../base/index.ts';
import { attributeRecord } from './records.ts';

/**
 * Calendars: `CalenderContolServlet`, spelled as the suite does. `calObjName` names the calendar, or the object whose
 * calendar it is; `VIEW_MODE` is always "G". Settled:
 *
 * - `GET_ACTIONS` gives what the user may do with a calendar or, by `editorObjName`, with records of that object:
 *     <Actions planMode="" frame=""><action id="F" title="Submit" kind="S"/>…</Actions>
 *   An answer without actions gives no rights. The app ignores an empty answer, and uses the last one that it got.
 * - `GET_BROW_DATA_DEF` gives the `CalendarDefinition`.
 * - `GET_DATA` gives the six weeks from the Monday of the week in which the month begins, whatever the view.
 *   `VIEW_TYPE`, `YEAR`, `month` and `day` name the period that the user looks at, for the spreadsheets in the
 *   answer. `USER_ARG` is the person whose calendar it is.
 * - `GET_OBJNAME` gives the `object` to add at `eventDate`, in place of an open slot.
 * - `SAVE_DATA` with `id`, `eventStartDate` and `eventEndDate`, and `DEL_TRAN` with `id`, `pkValues` and `lineNo`,
 *   answer "Success", or `calendarRefusal` when the entry stays as it was. So it does after an empty answer to
 *   `SAVE_DATA`. A sentence is shown to the user. `id` is the object's name, "_" and the
 *   transaction's key.
 * - `SUBMIT_PLAN` and `CONFIRM_PLAN` with `YEAR`, `month` and `USER_ARG` answer the words that the user reads.
 * - `SynchronizeCalendarDataServlet?filePath=…` writes the file of a spreadsheet anew; `CalendarDownloadServlet` with
 *   `fileName`, `objName` and `downloadName` gives it.
 * - `CalendarSummaryServlet` with `period` ("202405") and `argument` (the `frame` of the actions) gives the page with
 *   the summary of a month.
 *
 * Dates are in the application's date format, with the time behind them. "9:30" is a valid time, too.
 */
export const calendarServlet = 'CalenderContolServlet';
export const calendarRefusal = 'FAILED';

/** Period that the calendar shows. */
export type TargetView = 'MONTHLY' | 'WEEKLY' | 'DAILY';

const blankAction = {
  /** One letter: C confirm, F submit, B export; E edit, V view, A add, D delete. */
  id: '',
  title: '',
  /** "S" for "F" or "C": the calendar has a footer, in which the user submits or confirms his plan. */
  kind: '',
};
/** Something that the user may do with a calendar, or with the records in it. */
export type CalendarAction = typeof blankAction;
const action = attributeRecord('action', blankAction);

/** The answer to `GET_ACTIONS`. */
export interface CalendarActions {
  actions: CalendarAction[];
  /** "baseline": the plan can only be viewed. */
  planMode: string;
  /** Argument for the summary of the month, which floats over the calendar. Empty for a calendar without one. */
  frame: string;
}

export const writeCalendarActions = ({ actions, planMode, frame }: CalendarActions): string =>
  xmlElement('Actions', { planMode, frame }, { xml: actions.map((one) => action.write(one)).join('') });

export function readCalendarActions(text: string): CalendarActions {
  const root = parseXml(text);
  const attribute = (name: string) => root.documentElement.getAttribute(name)?.trim() ?? '';
  const actions = action.readAll(root).map(({ id, title, kind }) => ({
    id: id.trim().toUpperCase(),
    title,
    kind: kind.trim().toUpperCase(),
  }));
  return { actions: actions.filter(({ id }) => id), planMode: attribute('planMode'), frame: attribute('frame') };
}

/** An object whose records stand in a calendar. */
const blankObject = {
  objName: '',
  title: '',
  objType: 'T',
  /** Columns that hold the time of an entry. */
  startColumn: '',
  endColumn: '',
  /** "Y": they hold dates without a time. */
  wholeDays: '',
};
export type EntryObject = typeof blankObject;
export const EntryObject = attributeRecord('object', blankObject);

const blankDefinition = {
  /** Object whose calendar it is. */
  objName: '',
  /** Field in which the user chooses the person whose calendar shows. Empty if he may only see his own. */
  searchField: '',
  /** Columns of a person's name, with commas. */
  calendarFor: '',
  /** Letters of the views that it has: month, week and day. */
  views: 'MWD',
  /** "N": entries keep their time. */
  editable: '',
};
const definition = attributeRecord('Browse', blankDefinition);

export interface CalendarDefinition extends Readonly<typeof blankDefinition> {
  /** XSLT 1.0 that turns the object's records into a calendar. Empty if `GET_DATA` answers the calendar itself. */
  styleSheet: string;
}

export const writeCalendarDefinition = ({ styleSheet = '', ...attributes }: Partial<CalendarDefinition>): string =>
  definition.write(attributes, styleSheet && xmlElement('xsl', {}, styleSheet));

export function readCalendarDefinition(text: string): CalendarDefinition {
  const root = parseXml(text).documentElement;
  return { ...definition.read(root), styleSheet: getValueByTagName(root, 'xsl') };
}

const blankEntry = {
  /** See `EntryId`. */
  id: '',
  title: '',
  description: '',
  location: '',
  /** Names, with commas. */
  attendees: '',
  start: '',
  end: '',
  /** "Y": takes whole days, from `start` to `end`. */
  allDay: '',
  /** "Y": its time stays. */
  readOnly: '',
  /** "N": there is nothing to open. */
  open: '',
  /** A colour. */
  style: '',
  pkValues: '',
  lineNo: '',
};
const entry = attributeRecord('entry', blankEntry);

/** An entry of a calendar. */
export interface Appointment {
  id: string;
  title: string;
  description: string;
  location: string;
  attendees: string[];
  start: Date;
  /** The moment at which it is over; of an entry that takes whole days, midnight behind the last one. */
  end: Date;
  allDay: boolean;
  readOnly: boolean;
  canOpen: boolean;
  style: string;
  pkValues: string;
  linenoFldValues: string;
}

/** Id of a calendar's entry: its record, and the part of it, since one record may have several entries. */
export interface EntryId {
  tranId: string;
  objName: string;
  part: string;
}
const partSeparator = '-!SEP!-';
export const writeEntryId = ({ tranId, objName, part }: EntryId): string =>
  `${tranId}~${objName}${partSeparator}${part}`;
export function readEntryId(id: string): EntryId {
  const at = id.indexOf('~');
  const [objName = '', ...parts] = id.slice(at + 1).split(partSeparator);
  return { tranId: id.slice(0, Math.max(0, at)), objName, part: parts.join(partSeparator) };
}
/** The `id` of a calendar's entry in requests. */
export const entryKey = ({ objName, tranId }: Pick<EntryId, 'objName' | 'tranId'>): string => `${objName}_${tranId}`;

/** Object whose entries can only be viewed. */
export const viewOnlyObject = 'company_event';
/** Part of the object's name in an entry for free time, in which the user may plan something. */
export const slotMark = 'open_slot';

/** Completes the time of a date: "06/05/2024 9:30" becomes "06/05/2024 09:30:00". */
export function normaliseDateTime(text: string): string {
  const [date = '', time = '', ...rest] = text.trim().split(' ');
  if (rest.length) return text;
  if (!time.includes(':')) return `${date} 00:00:00`;
  const [hour = '', minutes = '', seconds = ''] = time.split(':');
  return `${date} ${hour.padStart(2, '0')}:${minutes || '00'}:${seconds || '00'}`;
}

const blankHoliday = { date: '', title: '' };
const holiday = attributeRecord('holiday', blankHoliday);
const file = attributeRecord('file', { path: '' });

export interface CalendarAnswer {
  /** "Y" confirmed, "F" submitted, anything else open. */
  confirmed: string;
  /** "V": the calendar can only be viewed. */
  defaultTransMode: string;
  /** Objects of the entries. A new entry becomes a record of the first one. */
  objects: EntryObject[];
  /** Name of each holiday, by the time at which it begins. */
  holidays: Map<number, string>;
  /** Spreadsheets of what the user looks at, as paths on the server. */
  files: string[];
  /** Sorted by their start. Of entries that begin together, the longest is the first. */
  entries: Appointment[];
  /** Messages for entries that could not be read. */
  faults: string[];
}

export interface WrittenCalendar extends Pick<CalendarAnswer, 'confirmed' | 'defaultTransMode' | 'files'> {
  objects: Partial<EntryObject>[];
  holidays: (typeof blankHoliday)[];
  entries: Partial<typeof blankEntry>[];
}

export const writeCalendar = (calendar: Partial<WrittenCalendar>): string => {
  const { confirmed, defaultTransMode, objects = [], holidays = [], files = [], entries = [] } = calendar;
  const parts = [
    ...objects.map((one) => EntryObject.write(one)),
    ...holidays.map((one) => holiday.write(one)),
    ...files.map((path) => file.write({ path })),
    ...entries.map((one) => entry.write(one)),
  ];
  return xmlElement('Calendar', { confirmed, defaultTransMode }, { xml: parts.join('') });
};

export const compareEntries = (one: Appointment, other: Appointment): number =>
  one.start.getTime() - other.start.getTime() || other.end.getTime() - one.end.getTime();

/** Throws when the text is no XML. */
export function readCalendar(text: string, datePattern: string): CalendarAnswer {
  const root = parseXml(text);
  const attribute = (name: string) => root.documentElement.getAttribute(name)?.trim() ?? '';
  /** Dates that have been read already, as hundreds of entries stand on a few days. */
  const days = new Map<string, Date>();
  const readTime = (written: string, daysLater = 0) => {
    const [day = '', time = ''] = normaliseDateTime(written).split(' ');
    if (!days.has(day)) days.set(day, parseDate(day, datePattern));
    const [hours = 0, minutes = 0, seconds = 0] = time.split(':').map(Number);
    const date = new Date(days.get(day)!);
    date.setDate(date.getDate() + daysLater);
    if (!(hours < 24 && minutes < 60 && date.setHours(hours, minutes, seconds)))
      throw new Error(`"${written}" is no time`);
    return date;
  };
  const faults: string[] = [];
  /** Reads each element. One that cannot be read is left out and reported among the faults. */
  const readEach = <Raw extends { title: string }, T>(raw: Raw[], read: (one: Raw) => T): T[] =>
    raw.flatMap((one) => {
      try {
        return [read(one)];
      } catch (error) {
        faults.push(`${one.title}: ${messageOf(error)}`);
        return [];
      }
    });
  const entries = readEach(entry.readAll(root), (one): Appointment => {
    const { attendees, lineNo, allDay, readOnly, open, ...texts } = one;
    const [start, end] = [readTime(one.start), readTime(one.end || one.start, allDay === 'Y' ? 1 : 0)];
    if (end < start) throw new Error(`ends before it begins (${one.start})`);
    return {
      ...texts,
      attendees: attendees.split(',').filter(Boolean),
      linenoFldValues: lineNo,
      start,
      end,
      allDay: allDay === 'Y',
      readOnly: readOnly === 'Y',
      canOpen: open !== 'N',
    };
  });
  const holidays = readEach(holiday.readAll(root), ({ date, title }) => [readTime(date).getTime(), title] as const);
  return {
    confirmed: attribute('confirmed').toUpperCase(),
    defaultTransMode: attribute('defaultTransMode').toUpperCase(),
    objects: EntryObject.readAll(root),
    holidays: new Map(holidays),
    files: file.readAll(root).map(({ path }) => path),
    entries: entries.sort(compareEntries),
    faults,
  };
}
