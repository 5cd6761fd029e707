/*
 * Defines what a sales calendar shows: planned visits, which users edit, and sales people, company
 * events and the monthly state of visit plans. `createArea` pairs each definition with sample
 * records and adds the menu entries. The sample dates are worked out from the current day at that
 * moment, so the calendar is filled around today. For a planned visit, `recompute` fills in what
 * follows from the customer and the user, and `check` refuses impossible times and months whose
 * plan is closed. It learns of closed months from `getPlanState`, which finds plans by the key
 * that `planName` writes.
 */
import { format, addDays, addMinutes, startOfDay } from 'date-fns';
import { messageOf, parseDate } from '../../../src/base/index.ts';
import type { RowValues } from '../../../src/contract/index.ts';
import { day, editAction, list, rowsOf, text, type Area, type Column, type SuiteObject } from '../definitions.ts';
import { findMaster, headOf, recordsOf, type Records } from '../records.ts';
import { datePattern, dayFromToday, pick } from '../samples.ts';

/** Pattern in which the suite writes a date with its time. */
export const momentPattern = `${datePattern} HH:mm:ss`;
const moment = (name: string, label: string): Column =>
  text(name, label, { type: 'datetime', edit: 'datetime', required: true });

/**
 * The keys are stored in a visit and the texts are shown. The sample visits run through the keys
 * in turn, so a new purpose also changes which one each of them gets.
 */
const purposes = { NEW: 'New products', ORD: 'Order', SRV: 'Complaint', PAY: 'Payment' };

const plannedVisit: SuiteObject = {
  name: 'planned_visit',
  title: 'Planned Visits',
  type: 'T',
  application: 'SFA',
  rights: { MAYA: 'AEVD', OMAR: '*' },
  prefix: 'PV-',
  offline: true,
  summary: 'html',
  actions: [editAction],
  forms: [
    {
      title: 'Visit',
      scrFlag: 'F',
      key: ['plan_no'],
      dispMetadata: '<cust_name> - <start_at> - <purpose>',
      columns: [
        text('plan_no', 'Plan', { fixed: true, hidden: true }),
        text('cust_code', 'Customer', { lookup: 'customer', required: true, recomputes: true }),
        text('cust_name', 'Name', { fixed: true }),
        text('city', 'Place', { fixed: true }),
        moment('start_at', 'From'),
        moment('end_at', 'Until'),
        list('purpose', 'Purpose', purposes, { required: true }),
        text('remarks', 'Remarks', { edit: 'textarea', limit: 250 }),
        text('sales_pers', 'Sales person', { lookup: 'sales_person' }),
      ],
    },
  ],
  // Sales people see their own visits, and OMAR sees those of everyone.
  isVisibleTo: ({ sales_pers }, user) => sales_pers === user.code || user.code === 'OMAR',
  initialValues: (): RowValues => ({ purpose: 'ORD' }),
  recompute({ company, user, rows }) {
    for (const { values } of rowsOf(rows, 1)) {
      // An unknown or missing customer empties the name and the place, so no details of a former
      // customer stay behind.
      const { cust_name = '', city = '' } = findMaster(company, 'customer', values.cust_code) ?? {};
      // Only a visit without a sales person goes to the user. One that Omar edits for Maya stays
      // hers.
      Object.assign(values, { cust_name, city, sales_pers: values.sales_pers || user.code });
    }
  },
  check({ company, rows }) {
    const { start_at = '', end_at = '', sales_pers = '' } = rowsOf(rows, 1)[0]!.values;
    const refuse = (message: string) => [{ id: 'TIME', message, description: 'Please choose another time.' }];
    try {
      // A time that `parseDate` cannot read throws, and the catch below turns the error into a
      // refusal with its message.
      const [start, end] = [start_at, end_at].map((time) => parseDate(time, momentPattern)) as [Date, Date];
      // Any state but the empty one closes the month, submitted as well as confirmed. Only the
      // start counts: a visit that runs past midnight into the next month is judged by the month
      // in which it begins.
      if (getPlanState(company, sales_pers, start)) return refuse('The plan of this month is closed.');
      // Equal times are refused too, so a visit lasts longer than nothing.
      return start < end ? [] : refuse('A visit ends after it begins.');
    } catch (error) {
      return refuse(messageOf(error));
    }
  },
};

/** Sales people. Managers can choose whose calendar they see. */
const salesPerson: SuiteObject = {
  name: 'sales_person',
  title: 'Sales Persons',
  type: 'T',
  application: 'SFA',
  rights: { others: 'V' },
  forms: [
    {
      title: 'Person',
      scrFlag: 'F',
      key: ['sales_pers'],
      dispMetadata: '<first_name> - <last_name>',
      columns: [text('sales_pers', 'Code'), text('first_name', 'First name'), text('last_name', 'Last name')],
    },
  ],
};

/** Events of the company. Every calendar shows them, and users cannot change them. */
const companyEvent: SuiteObject = {
  name: 'company_event',
  title: 'Company Events',
  type: 'T',
  application: 'SFA',
  rights: { others: 'V' },
  summary: 'html',
  forms: [
    {
      title: 'Event',
      scrFlag: 'F',
      key: ['event_no'],
      dispMetadata: '<event_title> - <from_date>',
      columns: [
        text('event_no', 'Event', { hidden: true }),
        text('event_title', 'Title'),
        text('place', 'Place'),
        day('from_date', 'From'),
        day('to_date', 'To'),
      ],
    },
  ],
};

/** State of the visit plan of each person and month. */
const visitPlan: SuiteObject = {
  name: 'visit_plan',
  title: 'Visit Plans',
  type: 'T',
  application: 'SFA',
  rights: {},
  forms: [{ title: 'Plan', scrFlag: 'F', key: ['plan'], columns: [text('plan', 'Plan'), text('state', 'State')] }],
};
/** Key of a visit plan: "MAYA 2027-01". */
export const planName = (person: string, month: Date): string => `${person} ${format(month, 'yyyy-MM')}`;

/** State of a person's visit plan for a month: "F" submitted, "Y" confirmed, the empty text while it is open. */
export function getPlanState(company: Records, person: string, month: Date): string {
  const name = planName(person, month);
  // A month without a record counts as open, so records are needed only for plans that were
  // submitted or confirmed. Any day of the month leads to the same key.
  return (
    recordsOf(company, 'visit_plan')
      .map(headOf)
      .find(({ plan }) => plan === name)?.state ?? ''
  );
}

/**
 * Planned visits on all working days, from five weeks ago to six weeks ahead. Today and tomorrow have visits also if
 * they are on a weekend.
 */
function visits(): RowValues[][][] {
  const planned: RowValues[][][] = [];
  for (let dayOffset = -35; dayOffset < 45; dayOffset++) {
    const date = addDays(startOfDay(new Date()), dayOffset);
    const isSoon = dayOffset === 0 || dayOffset === 1;
    // `getDay` gives 0 for Sunday and 6 for Saturday, and both leave no remainder when divided by
    // 6.
    if (date.getDay() % 6 === 0 && !isSoon) continue;
    // Start hour and minutes of each visit. Two of the visits overlap.
    const times = [
      [9, 60],
      [10.5, 45],
      [11, 60],
      [14, 90],
    ].slice(0, 2 + (Math.abs(dayOffset) % 3));
    // The slice above leaves two to four visits, depending on the day: two for today, three for
    // tomorrow, four for the day after, then two again. The overlap, 10:30 to 11:15 against 11:00,
    // needs a day with at least three.
    for (const [hour = 0, minutes = 0] of times) {
      // Half hours work as fractions: 10.5 times 60 is 630 minutes after midnight, 10:30.
      const start = addMinutes(date, hour * 60);
      // Counts on across all days, so each plan number occurs once.
      const index = planned.length;
      // Steps of 7 through 24 customers reach every one before the first returns: C1001, C1008,
      // C1015, C1022, then C1005. Every ninth visit, from index 8 on, is Omar's.
      const values = {
        plan_no: `PV-${1001 + index}`,
        cust_code: `C${1001 + ((index * 7) % 24)}`,
        start_at: format(start, momentPattern),
        end_at: format(addMinutes(start, minutes), momentPattern),
        purpose: pick(Object.keys(purposes), index),
        remarks: '',
        sales_pers: index % 9 === 8 ? 'OMAR' : 'MAYA',
      };
      planned.push([[values]]);
    }
  }
  return planned;
}

/**
 * The numbers are days from today until the spread copy replaces them with dates: the fair begins
 * in two days and ends in four.
 */
const events = (): RowValues[][][] =>
  [
    { event_no: 'EV-1', event_title: 'Spring fair', place: 'Northgate Halls', from_date: 2, to_date: 4 },
    { event_no: 'EV-2', event_title: 'Sales meeting', place: 'Harbour Depot', from_date: 9, to_date: 9 },
  ].map((event) => [[{ ...event, from_date: dayFromToday(event.from_date), to_date: dayFromToday(event.to_date) }]]);

/**
 * Going back from today by the day of the month lands on the last day of the month before: 15
 * March less 15 days is the end of February. In the menu, a plain name stands for an object listed
 * above, while the two calendars are no objects of this area and bring their own title and type.
 */
export const createArea = (): Area => ({
  objects: [
    [plannedVisit, visits()],
    [
      salesPerson,
      [
        [[{ sales_pers: 'MAYA', first_name: 'Maya', last_name: 'Lindqvist' }]],
        [[{ sales_pers: 'OMAR', first_name: 'Omar', last_name: 'Haddad' }]],
      ],
    ],
    [companyEvent, events()],
    // Maya's plan of last month is confirmed.
    [visitPlan, [[[{ plan: planName('MAYA', addDays(new Date(), -new Date().getDate())), state: 'Y' }]]]],
  ],
  menu: {
    SFA: {
      Planning: [
        { objName: 'visit_calendar', title: 'Visit Planner', objType: 'C', isOfflineEnabled: 'true' },
        'planned_visit',
        'company_event',
      ],
    },
    ESS: {
      'My work': [{ objName: 'leave_calendar', title: 'Leave Calendar', objType: 'C', isOfflineEnabled: 'true' }],
    },
  },
});
