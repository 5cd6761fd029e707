/*
 * Defines the leave request as an object of the suite, with its form, approval and checks, and
 * generates sample requests for it. A request begins with the approval 'W' and moves to 'Y' or 'N'
 * either through the services `approve` and `refuse` or through `storeOutcome`; from then on
 * `check` rejects it. `recompute` and `check` both use `daysBetween`, so the days shown and the
 * test of the dates follow the same count.
 */
import { escapeHtml, parseDate } from '../../src/base/index.ts';
import type { RowValues } from '../../src/contract/index.ts';
import { day, editAction, list, number, rowsOf, serverAction, text, type SuiteObject } from './definitions.ts';
import { datePattern, dayFromToday, pick } from './samples.ts';

/**
 * The keys are what `leave_type` stores. Their order also decides which kind each sample request
 * gets.
 */
const leaveTypes = { ANN: 'Annual leave', SIC: 'Sick leave', PAR: 'Parental leave', UNP: 'Unpaid leave' };
const millisecondsPerDay = 86_400_000;

/**
 * Counts both the first and the last day: 01/06 to 03/06 gives 3, a single day gives 1, and an end
 * one day before the start gives 0. Rounding takes up an hour lost or gained if the clocks change
 * in between.
 */
const daysBetween = (from: string | undefined, to: string | undefined): number => {
  try {
    const [first, last] = [from, to].map((text) => parseDate(text ?? '', datePattern).getTime());
    return Math.round((last! - first!) / millisecondsPerDay) + 1;
  } catch {
    // A date that cannot be parsed counts as no days, which `check` treats like an end before the
    // start.
    return 0;
  }
};

/**
 * HTML of a request for its approver. The button calls the client's `innerDivFunction`, which reads the hidden fields
 * and loads the leave calendar into "expandyDemoDiv".
 */
function drawLeave(head: RowValues): string {
  // The defaults keep the word "undefined" out of the HTML. A leave type without a label is shown
  // by its stored code.
  const { leave_no = '', emp_code = '', emp_name = '', from_date = '', to_date = '', leave_type = '' } = head;
  const hidden = (id: string, value: string) => `<input type="hidden" id="${id}" value="${escapeHtml(value)}">`;
  const rows = Object.entries({
    Name: emp_name,
    Kind: leaveTypes[leave_type as keyof typeof leaveTypes] ?? leave_type,
    From: from_date,
    To: to_date,
    Days: head.days ?? '',
    Reason: head.reason ?? '',
  }).map(([name, value]) => `<tr><th>${name}</th><td>${escapeHtml(value)}</td></tr>`);
  return (
    hidden('tran_id', leave_no) +
    hidden('lve_date_fr', from_date) +
    hidden('lve_date_to', to_date) +
    hidden('employee_emp_name', emp_name) +
    hidden('emp_code', emp_code) +
    `<table>${rows.join('')}</table>` +
    `<p><button type="button" id="calanderIcn" onclick="innerDivFunction('${leave_no}')">Who else is away</button></p>` +
    '<div class="container1" id="hideDiv" style="visibility: hidden"><h2>Leave calendar</h2><div id="expandyDemoDiv"></div></div>'
  );
}

/** Requests for leave, which the manager approves. */
export const leaveRequest: SuiteObject = {
  name: 'leave_request',
  title: 'Leave Requests',
  type: 'T',
  application: 'ESS',
  rights: { OMAR: '*', others: 'AEV' },
  prefix: 'L-',
  forms: [
    {
      title: 'Leave',
      scrFlag: 'F',
      key: ['leave_no'],
      dispMetadata: '<emp_name> - <leave_type> - <from_date> - <to_date>',
      columns: [
        text('leave_no', 'Request', { fixed: true }),
        text('emp_code', 'Employee', { fixed: true, hidden: true }),
        text('emp_name', 'Name', { fixed: true }),
        list('leave_type', 'Kind', leaveTypes, { required: true }),
        day('from_date', 'From', { required: true, recomputes: true }),
        day('to_date', 'To', { required: true, recomputes: true }),
        number('days', 'Days', { fixed: true }),
        text('phone', 'Phone on leave', { format: '[phone]' }),
        text('reason', 'Reason', { edit: 'textarea', limit: 250 }),
        list('approval', 'Approval', { W: 'Waiting', Y: 'Approved', N: 'Refused' }, { fixed: true }),
      ],
    },
  ],
  actions: [
    editAction,
    serverAction('C', 'Confirm', 'approve', { swipePosition: '-1' }),
    serverAction('X', 'Cancel', 'refuse', { swipePosition: '-2' }),
  ],
  // Employees see their own requests. OMAR sees them all because `rolesOf` names him as the
  // approver, so both places must change together.
  isVisibleTo: ({ emp_code }, user) => emp_code === user.employeeCode || user.code === 'OMAR',
  services: {
    // Changes the row that is passed in; the returned column is a different one from `approval`.
    approve(head) {
      head.approval = 'Y';
      return { column: 'CONFIRM_COL', value: 'Y' };
    },
    refuse(head) {
      head.approval = 'N';
      return { column: 'CANCEL_COL', value: 'Y' };
    },
  },
  approval: {
    series: 'L-REQ',
    rolesOf: () => [{ name: 'Manager', userCode: 'OMAR' }],
    reasons: { S: ['Enjoy your time', 'Please hand over first'], R: ['Too many are away', 'Please choose other days'] },
    // Once a request is settled there is nothing left to sign.
    needsSignature: ({ approval }) => approval === 'W',
    entryTexts: ({ emp_name = '', leave_type = '', days, from_date = '' }) => ({
      title: `${leaveTypes[leave_type as keyof typeof leaveTypes]}, ${days} days from ${from_date}`,
      sender: emp_name,
      createDate: dayFromToday(-2),
    }),
    // 'S' approves, and every other kind refuses. `void` drops the value of the assignment.
    storeOutcome: (head, kind) => void (head.approval = kind === 'S' ? 'Y' : 'N'),
    draw: drawLeave,
  },
  messages: { NOEDITC: 'An approved request stays as it is.', NOEDITX: 'A refused request stays as it is.' },
  // 'W' is required from the start, because `check` rejects any other state.
  initialValues: (_, { user }): RowValues => ({ emp_code: user.employeeCode, emp_name: user.name, approval: 'W' }),
  // Dates in the wrong order show 0 days, not a negative number.
  recompute({ rows }) {
    for (const { values } of rowsOf(rows, 1))
      values.days = String(Math.max(0, daysBetween(values.from_date, values.to_date)));
  },
  // An empty list means that nothing is wrong. The state is tested first, so a settled request
  // gets that message even if its dates are wrong too.
  check({ rows }) {
    const { from_date, to_date, approval } = rowsOf(rows, 1)[0]!.values;
    if (approval !== 'W')
      return [{ id: 'LEAVE', message: 'This request is settled.', description: 'Ask for a new one.' }];
    if (daysBetween(from_date, to_date) > 0) return [];
    return [
      { id: 'LEAVE', column: 'to_date', message: 'The leave ends before it begins.', description: 'Check the dates.' },
    ];
  },
};

/** Employees who have asked for leave. */
const staff = [
  ['E00101', 'Maya Lindqvist'], ['E00103', 'Tess Okafor'], ['E00104', 'Leon Brandt'], ['E00105', 'Vera Costa'],
]; // prettier-ignore

export const leaves = (): RowValues[][][] =>
  Array.from({ length: 22 }, (_, index) => {
    const [emp_code = '', emp_name = ''] = pick(staff, index);
    // Starts lie nine days apart, from 126 days ago (index 0) over today (index 14) to 63 days
    // ahead (index 21). A leave lasts two to seven days, so no two samples overlap. The first 13
    // are settled, the rest wait.
    const from = (index - 14) * 9;
    const request = {
      leave_no: `L-${1001 + index}`,
      emp_code,
      emp_name,
      leave_type: pick(Object.keys(leaveTypes), index * 3),
      from_date: dayFromToday(from),
      to_date: dayFromToday(from + 1 + (index % 6)),
      phone: '',
      reason: index % 4 ? '' : 'Family visit',
      approval: index < 13 ? pick(['Y', 'Y', 'N'], index) : 'W',
    };
    return [[request]];
  });
