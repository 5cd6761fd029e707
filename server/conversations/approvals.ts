/*
 * Answers an approver's requests: the list of waiting entries, the HTML of one record and the
 * signature that settles it, along with a table of approved leaves and a plain text attachment.
 * The inbox requests share one servlet path and are told apart by their `action`. Drawing and
 * signing both look the record up in the inbox of the session's user through `findInboxEntry`; the
 * lookup decides whether a record is drawn and whether a signature needs the password, while
 * `signRecord` decides whether the signature counts.
 */
import { escapeHtml } from '../../src/base/index.ts';
import { errorAnswer, readSignature, signServlet, writeInbox } from '../../src/contract/index.ts';
import { findInbox, signRecord } from '../company/approvals.ts';
import { findObject, findRecord, headOf } from '../company/index.ts';
import type { Conversation, Reply, SessionCall } from '../suite.ts';

const findInboxEntry = ({ suite, session }: SessionCall, objName: string, refId: string) =>
  findInbox(suite.company, session.user).find((entry) => entry.objName === objName && entry.refId === refId);

/** Answers an approval's HTML, or refuses it if the record no longer waits for the user. */
function draw(call: SessionCall, part?: string): Reply {
  const { company } = call.suite;
  const [objName, refId] = [call.get('OBJ_NAME'), call.get('REF_ID')];
  const approval = findObject(company, objName)?.approval;
  const record = findRecord(company, objName, refId);
  // It is not enough that the record exists. It must also stand in this user's inbox, so a page
  // that was left open, or a REF_ID meant for somebody else, gets WF_SETTLED.
  if (!approval || !record || !findInboxEntry(call, objName, refId))
    return errorAnswer({ id: 'WF_SETTLED', message: 'This no longer waits for you.', description: refId });
  return { type: 'text/html', body: approval.draw(headOf(record), company, part) };
}

function sign(call: SessionCall): string {
  const { suite, session } = call;
  const { entry, kind, remarks } = readSignature(call.get('SIGN_XML'));
  const listedEntry = findInboxEntry(call, entry.objName, entry.refId);
  // PASSWORD is compared with the stored digest as it stands, so the request has to carry the
  // digest and not the typed text.
  if (listedEntry?.needsPassword && call.get('PASSWORD') !== session.user.passwordDigest)
    return errorAnswer({ id: 'WF_PASSWORD', message: 'The password is not right.', description: 'Please try again.' });
  if (signRecord(suite.company, session.user, { ...entry, kind, remarks })) return 'Success';
  const description = `${entry.refId} was settled by somebody else.`;
  return errorAnswer({ id: 'WF_SETTLED', message: 'This no longer waits for you.', description });
}

/** List of the latest approved leaves of the other colleagues. */
function drawLeaveCalendar({ suite, get }: SessionCall): Reply {
  // The cut to four comes after the filter and follows the stored order, not the dates. Without
  // any leave requests the table keeps just its heading.
  const others = (suite.company.records.get('leave_request') ?? [])
    .map(headOf)
    .filter(({ approval, emp_code }) => approval === 'Y' && emp_code !== get('empCode'))
    .slice(-4);
  const rows = others.map(
    ({ emp_name = '', from_date, to_date }) =>
      `<tr><td>${escapeHtml(emp_name)}</td><td>${from_date}</td><td>${to_date}</td></tr>`,
  );
  return { type: 'text/html', body: `<table><tr><th>Away</th><th>From</th><th>To</th></tr>${rows.join('')}</table>` };
}

export const conversations: Conversation[] = [
  {
    path: signServlet,
    action: 'TABLE',
    answer: ({ suite, session }) => writeInbox(findInbox(suite.company, session.user)),
  },
  { path: signServlet, action: 'DETAIL', answer: (call) => draw(call) },
  { path: signServlet, action: 'INNER_DETAIL', answer: (call) => draw(call, call.get('WF_ID')) },
  { path: signServlet, action: 'SIGN', answer: sign },
  { path: 'webqxt/jsp/LeaveCal.jsp', answer: drawLeaveCalendar },
  { path: 'webqxt/jsp/LeaveCalendarView.jsp', answer: drawLeaveCalendar },
  {
    path: 'webqxt/jsp/DownloadAttachment.jsp',
    answer: ({ get }) => ({ type: 'text/plain', body: `Offer for ${get('refId')}` }),
  },
];
