/*
 * Serves the calendar of customer visits: its actions and definitions, the entries of a month,
 * changes to visits, the closing of a month's plan and the export to Excel. `personOf` and
 * `monthOf` settle whose calendar and which month a request means. `getPlanState` then governs
 * what may change: `writeMonth` reports it to the page, and `findOpenVisit` refuses to move or
 * delete a visit whose plan has a state. No export is stored; `writeMonth` puts a file name into
 * its answer, and `writeSpreadsheet` later reads the person, view and date back out of that name.
 */
import { addDays, format, isSameMonth, startOfMonth, startOfWeek } from 'date-fns';
import writeExcelFile from 'write-excel-file/universal';
import { parseDate } from '../../src/base/index.ts';
import {
  calendarRefusal,
  calendarServlet,
  EntryObject,
  errorAnswer,
  viewOnlyObject,
  slotMark,
  writeCalendar,
  writeCalendarActions,
  writeCalendarDefinition,
  writeEntryId,
  type RowValues,
  type WrittenCalendar,
} from '../../src/contract/index.ts';
import { getPlanState, momentPattern, planName } from '../company/areas/calendar.ts';
import {
  findObject,
  headOf,
  may,
  newRow,
  recordsOf,
  saveRows,
  writeRecord,
  type Company,
  type SavedRecord,
} from '../company/index.ts';
import { datePattern } from '../company/samples.ts';
import type { Conversation, Reply, SessionCall } from '../suite.ts';

/**
 * Sent with the entries of a month and also as the answer to GET_OBJNAME, so both name the same
 * columns for start and end.
 */
const visitObject = { objName: 'planned_visit', title: 'Planned Visits', startColumn: 'start_at', endColumn: 'end_at' };
/**
 * Keyed by the `purpose` of a visit. A visit with another purpose gets no style.
 */
const colours: Record<string, string> = { NEW: '#1b7f4b', ORD: '#1a63d6', SRV: '#b04f00', PAY: '#7a3fb0' };

/** XSL that turns the feed of leave requests into entries of a calendar. */
const leaveSheet = `<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">
  <xsl:template match="/"><Calendar defaultTransMode="E">
    ${EntryObject.write({ objName: 'leave_request', title: 'Leave Requests', startColumn: 'from_date', endColumn: 'to_date', wholeDays: 'Y' })}
    <xsl:for-each select="//Detail1"><entry id="{leave_no}~leave_request" title="{emp_name}" description="{reason}"
      start="{from_date}" end="{to_date}" allDay="Y" readOnly="Y" pkValues="{leave_no}"/></xsl:for-each>
  </Calendar></xsl:template></xsl:stylesheet>`;

/** Code of the person whose calendar is shown. Only OMAR may see those of others. */
const personOf = ({ session, get }: SessionCall): string =>
  session.user.code === 'OMAR' && get('USER_ARG') ? get('USER_ARG') : session.user.code;

const visitsOf = (company: Company, person: string): RowValues[] =>
  recordsOf(company, 'planned_visit')
    .map(headOf)
    .filter(({ sales_pers }) => sales_pers === person);

/**
 * Requests count months from 1 and `Date` counts them from 0: YEAR 2024 with month 3 gives 1 March
 * 2024.
 */
const monthOf = ({ get }: SessionCall): Date => new Date(Number(get('YEAR')), Number(get('month')) - 1, 1);

/** Entries of the six weeks that the page of a month shows, from the Monday of its first week. */
function writeMonth(call: SessionCall): string {
  const { company } = call.suite;
  const [month, person] = [monthOf(call), personOf(call)];
  // For March 2024, whose first day is a Friday, `first` is Monday 26 February and `last` is 8
  // April. `last` itself is no longer shown.
  const first = startOfWeek(month, { weekStartsOn: 1 });
  const last = addDays(first, 42);
  // Tests for overlap, not for containment: an event that begins before the first day still counts
  // if it ends on or after it. With one argument the period is a single day.
  const isShown = (from: string, to = from) =>
    parseDate(to, datePattern) >= first && parseDate(from, datePattern) < last;
  const entries: WrittenCalendar['entries'] = [];
  // Collects the days that have a visit, so that the last loop can leave them without an empty
  // slot. The visits must therefore be handled first.
  const planned = new Set<string>();
  for (const visit of visitsOf(company, person)) {
    const { plan_no = '', cust_name, city, purpose = '', start_at = '', end_at, remarks } = visit;
    // Cuts the time off a text such as `12/03/2024 9:00`. The rest must have the form of
    // `datePattern`, because the last loop looks up days in `planned` by their text.
    const day = start_at.slice(0, 10);
    if (!isShown(day)) continue;
    planned.add(day);
    const date = parseDate(day, datePattern);
    entries.push({
      id: writeEntryId({ tranId: plan_no, objName: 'planned_visit', part: '1' }),
      title: cust_name,
      location: city,
      description: remarks,
      start: start_at,
      end: end_at,
      style: colours[purpose],
      // `confirmed` below closes the days of this month. Days of other months belong to other plans.
      readOnly: !isSameMonth(date, month) && getPlanState(company, person, date) ? 'Y' : '',
      pkValues: plan_no,
      lineNo: '1',
    });
  }
  // These events are not filtered by person, so they appear in everybody's calendar. One without a
  // `to_date` is tested as a single day.
  for (const { event_no = '', event_title, place, from_date = '', to_date } of recordsOf(company, viewOnlyObject).map(
    headOf,
  ))
    if (isShown(from_date, to_date))
      entries.push({
        id: writeEntryId({ tranId: event_no, objName: viewOnlyObject, part: '1' }),
        title: event_title,
        location: place,
        start: from_date,
        end: to_date,
        allDay: 'Y',
        style: '#52606d',
      });
  // Working days of the next 45 days without a visit get an empty slot.
  for (let dayIndex = 0; dayIndex < 42; dayIndex++) {
    const date = addDays(first, dayIndex);
    const day = format(date, datePattern);
    // `getDay()` is 0 on Sunday and 6 on Saturday, and both leave 0 when divided by 6, so only
    // Monday to Friday pass. `date` is a midnight, which for today has already gone by, so
    // tomorrow is the earliest day that can get a slot.
    const isNear = date > new Date() && date < addDays(new Date(), 45) && date.getDay() % 6 > 0;
    if (!isNear || planned.has(day)) continue;
    // No record stands behind a slot, so its day serves as the id, and `slotMark` in place of an
    // object's name tells it from a visit.
    const id = writeEntryId({ tranId: day, objName: slotMark, part: '1' });
    entries.push({ id, title: 'Nothing planned yet', start: `${day} 9:00`, end: `${day} 10:00`, style: '#66727f' });
  }
  return writeCalendar({
    confirmed: getPlanState(company, person, month),
    defaultTransMode: may(findObject(company, 'planned_visit')!, call.session.user, 'E') ? 'E' : 'V',
    objects: [visitObject],
    holidays: [{ date: `01/05/${month.getFullYear()}`, title: 'Labour Day' }],
    files: [`/suite/HeaderDataFiles/${fileNameOf(call)}`],
    entries,
  });
}

/**
 * Name of a calendar's file. It holds the person, the view and the date, so that the file can be written on request.
 */
const fileNameOf = (call: SessionCall): string =>
  [personOf(call), call.get('VIEW_TYPE'), call.get('YEAR'), call.get('month'), call.get('day')].join('_') + '.xlsx';

/**
 * The keys pick the values of each row and the texts become the headings. Both follow the order
 * given here, so a new column needs just one entry.
 */
const columns = { start_at: 'From', end_at: 'Until', cust_name: 'Customer', city: 'Place', remarks: 'Remarks' };

async function writeSpreadsheet(call: SessionCall): Promise<Reply> {
  // Takes the name apart in the order in which `fileNameOf` joined it:
  // `OMAR_MONTHLY_2024_3_15.xlsx` gives OMAR, MONTHLY and the numbers 2024, 3 and 15. No part may
  // contain an underscore itself, or the later ones would shift.
  const [person = '', view, ...date] = call.get('fileName').replace('.xlsx', '').split('_');
  const { user } = call.session;
  // The person comes from the requested name here and not from `personOf`, so the right to see
  // that calendar has to be checked again.
  if (person !== user.code && user.code !== 'OMAR')
    return errorAnswer({ id: 'RIGHTS', message: 'You may not open this.', description: person });
  const [year = 0, month = 0, day = 0] = date.map(Number);
  // `month` counts from 1, hence the subtraction. Below, `new Date(year, month, 0)` makes use of
  // the difference: day 0 of the following month is the last day of this one, so 2024 and 2 give
  // 29 days. A view other than MONTHLY or WEEKLY covers just the day in the name.
  const shown = new Date(year, month - 1, day);
  // First day and number of days of the period that the calendar showed.
  const [first, days] = {
    MONTHLY: [startOfMonth(shown), new Date(year, month, 0).getDate()] as const,
    WEEKLY: [startOfWeek(shown, { weekStartsOn: 1 }), 7] as const,
  }[view ?? ''] ?? [shown, 1];
  const visits = visitsOf(call.suite.company, person).filter(({ start_at = '' }) => {
    const start = parseDate(start_at, momentPattern);
    // The end is exclusive and falls on a midnight, so a visit at 17:00 on the last day is still
    // included.
    return start >= first && start < addDays(first, days);
  });
  const rows = visits.map((visit) => Object.keys(columns).map((name) => ({ value: visit[name] })));
  const heads = Object.values(columns).map((value) => ({ value, fontWeight: 'bold' as const }));
  const file = await writeExcelFile([heads, ...rows]).toBlob();
  return { type: file.type, body: new Uint8Array(await file.arrayBuffer()) };
}

/** The visit of an entry, if the user may still change it. */
function findOpenVisit(call: SessionCall): SavedRecord | undefined {
  const { company } = call.suite;
  // What remains of the id must equal the `dbId` of the record's first row. If nothing matches,
  // the result is undefined and the callers answer with a refusal.
  const key = call.get('id').replace('planned_visit_', '');
  const record = recordsOf(company, 'planned_visit').find(([head]) => head?.dbId === key);
  // Without a record both values are empty. The test of `record` in the return below comes first,
  // so an empty `start_at` is not parsed in that case.
  const { sales_pers = '', start_at = '' } = record ? headOf(record) : {};
  const isMine = sales_pers === call.session.user.code || call.session.user.code === 'OMAR';
  // The plan that counts is the one of the visit's owner at the visit's present start, not the one
  // of the user. Once it has a state, OMAR can't change the visit either.
  return record && isMine && !getPlanState(company, sales_pers, parseDate(start_at, momentPattern))
    ? record
    : undefined;
}

function moveVisit(call: SessionCall): Reply {
  const record = findOpenVisit(call);
  if (!record) return calendarRefusal;
  // The new times go into a copy. Written into the stored record, they would remain there even if
  // `saveRows` answered with errors.
  const [head, ...others] = structuredClone(record);
  Object.assign(head!.values, { start_at: call.get('eventStartDate'), end_at: call.get('eventEndDate') });
  const object = findObject(call.suite.company, 'planned_visit')!;
  const { errors } = saveRows(call.suite.company, call.session.user, object, [head!, ...others]);
  return errors.length ? errorAnswer(...errors) : 'Success';
}

function deleteVisit(call: SessionCall): Reply {
  const record = findOpenVisit(call);
  // Deleting needs the right `D` on top of an open visit. Either refusal gives the same answer.
  if (!record || !may(findObject(call.suite.company, 'planned_visit')!, call.session.user, 'D')) return calendarRefusal;
  const { records } = call.suite.company;
  // The record is removed by identity, not by key, which relies on `recordsOf` handing out the
  // same record objects on both calls.
  records.set(
    'planned_visit',
    recordsOf(call.suite.company, 'planned_visit').filter((other) => other !== record),
  );
  return 'Success';
}

/** Submits ("F") or confirms ("Y") the visit plan of a month. */
function closePlan(state: 'F' | 'Y') {
  return (call: SessionCall): Reply => {
    const { company } = call.suite;
    const plan = planName(personOf(call), monthOf(call));
    // Leaves out an earlier record of the same plan before the new one is added, so that a plan
    // has one record at most. Confirming a submitted plan thus replaces its `F` with `Y`.
    const others = recordsOf(company, 'visit_plan').filter((record) => headOf(record).plan !== plan);
    const object = findObject(company, 'visit_plan')!;
    company.records.set('visit_plan', [...others, writeRecord(object, [newRow(1, 1, { plan, state }, ['plan'])])]);
    return state === 'F' ? 'The plan has been submitted.' : 'The plan has been confirmed.';
  };
}

const actionsOfCalendar = ({ session, get }: SessionCall): string => {
  const isLeader = session.user.code === 'OMAR';
  const close = isLeader ? { id: 'C', title: 'Confirm plan', kind: 'S' } : { id: 'F', title: 'Submit plan', kind: 'S' };
  // Only the visit calendar has buttons. For another calendar the list is empty, which also leaves
  // `frame` empty for the leader.
  const actions = get('calObjName') === 'visit_calendar' ? [close, { id: 'B', title: 'Export', kind: '' }] : [];
  return writeCalendarActions({ actions, planMode: '', frame: isLeader && actions.length ? 'VISITS' : '' });
};

const calendar = (action: string, answer: (call: SessionCall) => Reply | Promise<Reply>): Conversation => ({
  path: calendarServlet,
  action,
  answer,
});

export const conversations: Conversation[] = [
  calendar('GET_ACTIONS', (call) => {
    const { suite, session, get } = call;
    // One action answers two questions: without an object for the editor the page gets the buttons
    // of the calendar, and with one it gets the user's rights to that object.
    if (!get('editorObjName')) return actionsOfCalendar(call);
    const object = findObject(suite.company, get('editorObjName'));
    // Each letter is a right that is tested on its own, and those granted are sent as the ids of
    // actions. An unknown object yields none.
    const rights = [...'EVAD'].filter((letter) => object && may(object, session.user, letter));
    return writeCalendarActions({
      actions: rights.map((id) => ({ id, title: '', kind: '' })),
      planMode: '',
      frame: '',
    });
  }),
  calendar('GET_BROW_DATA_DEF', ({ session, get }) =>
    get('calObjName') === 'leave_calendar'
      ? writeCalendarDefinition({ objName: 'leave_request', styleSheet: leaveSheet })
      : writeCalendarDefinition({
          objName: 'planned_visit',
          ...(session.user.code === 'OMAR' && { searchField: 'sales_pers', calendarFor: 'first_name,last_name' }),
        }),
  ),
  calendar('GET_DATA', writeMonth),
  calendar('GET_OBJNAME', () => EntryObject.write(visitObject)),
  calendar('SAVE_DATA', moveVisit),
  calendar('DEL_TRAN', deleteVisit),
  calendar('SUBMIT_PLAN', closePlan('F')),
  calendar('CONFIRM_PLAN', closePlan('Y')),
  {
    path: 'CalendarSummaryServlet',
    answer({ suite, get }) {
      // The period is a year followed by a month: `202403` becomes `/03/2024`, which is found
      // within `12/03/2024 9:00`. The visits of all people are counted.
      const month = `/${get('period').slice(4)}/${get('period').slice(0, 4)}`;
      const visits = recordsOf(suite.company, 'planned_visit')
        .map(headOf)
        .filter((visit) => visit.start_at?.includes(month));
      const style = 'margin: 0; padding: 4px 8px; background: #fff7d4; font: 14px/1.3 sans-serif';
      return { type: 'text/html', body: `<body style="${style}">All teams:<br><b>${visits.length} visits</b></body>` };
    },
  },
  // Files are written when they are requested, so there is nothing to refresh.
  { path: 'SynchronizeCalendarDataServlet', answer: () => 'Success' },
  { path: 'CalendarDownloadServlet', answer: writeSpreadsheet },
];
