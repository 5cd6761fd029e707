/*
 * Keeps the invitations that users send, and answers requests to list them, add one, change its
 * status and set the password of a person who has accepted. The state lives in memory per company:
 * a list for each user, and a map from request references to the same invitation objects, through
 * which a repeated request finds what it created. Status and password requests look for the code
 * only in the list of the user who asks. Adding an invitation, or setting its status to "P", also
 * puts a mail into the company's `sent` list.
 */
import { mdiAccountPlusOutline } from '@mdi/js';
import {
  invitationsPath,
  userTypeOpt,
  type Invitation,
  type InvitationAnswer,
  type InvitationForm,
  type InvitationList,
  type InvitationStatus,
} from '../../src/contract/index.ts';
import { lookUp, type Company } from '../company/index.ts';
import { drawPicture } from '../company/pictures.ts';
import { dayFromToday } from '../company/samples.ts';
import { answerOnce } from '../once.ts';
import type { Call, Conversation, Reply, SessionCall } from '../suite.ts';

/** Invitations by company, and then by the code of the user who has sent them. */
const invitationsByUser = new WeakMap<Company, Map<string, Invitation[]>>();

/** New invitations by company, and then by user code and reference of the request. */
const savedByCompany = new WeakMap<Company, Map<string, Invitation>>();
function savedByReference(company: Company): Map<string, Invitation> {
  // Setting the map matters only on the first call; later calls put the same one back.
  const invitations = savedByCompany.get(company) ?? new Map<string, Invitation>();
  savedByCompany.set(company, invitations);
  return invitations;
}

const createInvitations = (): Invitation[] => {
  const invitation = (
    code: string,
    status: InvitationStatus,
    userType: string,
    name: string,
    entityCode: string,
    rest: Partial<Invitation> = {},
  ): Invitation => {
    const [firstName = '', lastName = ''] = name.split(' ');
    // The last digit of the code spreads the dates: 10232 gives 2 * 3, so it was sent 6 days ago.
    // `rest` comes last so that a sample can replace any of these values.
    return {
      code,
      status,
      userType,
      firstName,
      middleName: '',
      lastName,
      entityCode,
      emailId: `${name.toLowerCase().replace(' ', '.')}@example.com`,
      mobileNo: `98200${code}`,
      accessType: 'FULL',
      profileId: 'FIELD',
      siteCode: 'S001',
      deptCode: '',
      grade: '',
      names: {},
      sentOn: dayFromToday(-Number(code.slice(-1)) * 3),
      ...rest,
    };
  };
  return [
    invitation('10231', 'R', 'E', 'Tess Okafor', 'E00103', { userCode: 'TESS', deptCode: 'SERVICE', grade: 'G2' }),
    invitation('10232', 'P', 'C', 'Dario Conti', 'C1004', { accessType: 'VIEW', profileId: 'GUEST' }),
    invitation('10233', 'C', 'S', 'Helle Strand', 'V202', { accessType: 'VIEW', profileId: 'GUEST' }),
  ];
};

function invitationsOf({ suite: { company }, session: { user } }: SessionCall): Invitation[] {
  const all = invitationsByUser.get(company) ?? new Map<string, Invitation[]>();
  invitationsByUser.set(company, all);
  // Every user starts with an own set of samples, so a code such as 10231 is unique only within
  // one user's list.
  if (!all.has(user.code)) all.set(user.code, createInvitations());
  return all.get(user.code)!;
}

/** Adds the names that belong to the invitation's codes. Lists show them after the codes. */
function describe(company: Company, invitation: Invitation): Invitation {
  // The user type must be one of `userTypeOpt`, because its data model decides where the codes are
  // looked up.
  const { dataModel } = userTypeOpt.find(({ value }) => value === invitation.userType)!;
  const columns = ['profileId', 'siteCode', 'entityCode', 'deptCode', 'grade'] as const;
  const names = columns.flatMap((column) => {
    // Rows are read by position: the first value is the code and the second its name. A code that
    // is not found gets no name.
    const rows = lookUp(company, dataModel, column).map((row) => Object.values(row));
    const name = rows.find(([code]) => code === invitation[column])?.[1];
    return name ? [[column, name]] : [];
  });
  // The result is a copy, so the names are looked up for each list and the stored invitation stays
  // as it is.
  return { ...invitation, names: Object.fromEntries(names) as Invitation['names'] };
}

const json = (value: unknown): Reply => ({ type: 'application/json; charset=utf-8', body: JSON.stringify(value) });
const answer = (result: InvitationAnswer): Reply => json(result);
const refused = (message: string): Reply => answer({ result: 'failure', message });

const send = ({ suite: { company } }: Call, { emailId, firstName }: Invitation): void =>
  void company.sent.push({ to: emailId, text: `Dear ${firstName}, you are invited to use the suite.` });

function add(call: SessionCall): Reply {
  const form = JSON.parse(call.body) as InvitationForm;
  const invitations = invitationsOf(call);
  // A request that comes again, perhaps with corrections, changes the invitation that it has created.
  const reference = `${call.session.user.code} ${call.get('randomStr')}`;
  const earlierInvitation = savedByReference(call.suite.company).get(reference);
  // Addresses are compared without regard to case. The request's own earlier invitation is left
  // out, or sending it again would be refused as a duplicate.
  const isSameAddress = (one: Invitation) =>
    one !== earlierInvitation && one.emailId.toLowerCase() === form.emailId.toLowerCase();
  if (invitations.some(isSameAddress)) return refused(`${form.emailId} is invited already.`);
  // The object stays the same, so the corrections show in the user's list as well. No second mail
  // is sent.
  if (earlierInvitation) Object.assign(earlierInvitation, form);
  else {
    // The new code is one above the highest: after the samples, 10234. The list is never empty
    // here, as it starts with samples and nothing removes any.
    const code = String(Math.max(...invitations.map((invitation) => Number(invitation.code))) + 1);
    // The fixed values follow the form's, so a request cannot choose its own code or status.
    const invitation: Invitation = { ...form, code, status: 'P', names: {}, sentOn: dayFromToday(0) };
    invitations.unshift(invitation);
    savedByReference(call.suite.company).set(reference, invitation);
    send(call, invitation);
  }
  return answer({ result: 'success' });
}

function setStatus(call: SessionCall): Reply {
  const invitation = invitationsOf(call).find(({ code }) => code === call.get('code'));
  if (!invitation) return refused('This invitation is gone.');
  // Acceptance is final: from "R" no other status can be reached here.
  if (invitation.status === 'R') return refused('This invitation was accepted in the meantime.');
  return answerOnce(call, () => {
    invitation.status = call.get('status') as InvitationStatus;
    // Going back to "P" renews the invitation, with today's date and another mail. Other values
    // change only the status.
    if (invitation.status === 'P') {
      invitation.sentOn = dayFromToday(0);
      send(call, invitation);
    }
    return answer({ result: 'success' });
  });
}

function setPassword(call: SessionCall): Reply {
  const invitation = invitationsOf(call).find(({ code }) => code === call.get('code'));
  // If there is no invitation, or nobody has accepted it, this compares with undefined and finds
  // no user, so one refusal covers both cases.
  const user = call.suite.company.users.find(({ code }) => code === invitation?.userCode);
  if (!user) return refused('Only a person who has accepted an invitation has a password.');
  // The lock and the count of wrong tries are reset too, so that a locked user can log in with the
  // new password.
  Object.assign(user, { passwordDigest: call.get('newPwdSHA256'), wrongTries: 0, locked: false });
  return answer({ result: 'success' });
}

const conversation = (path: string, reply: Conversation['answer']): Conversation => ({
  path: `${invitationsPath}/${path}`,
  answer: reply,
});

export const conversations: Conversation[] = [
  conversation('list', (call) =>
    json({
      invitations: invitationsOf(call).map((one) => describe(call.suite.company, one)),
      licences: [
        { User_Lic_Type: 'FULL', User_Lic_Descr: 'All functions' },
        { User_Lic_Type: 'VIEW', User_Lic_Descr: 'View and approve' },
      ],
    } satisfies InvitationList),
  ),
  conversation('add', add),
  conversation('status', setStatus),
  conversation('password', setPassword),
  {
    path: 'images/menuImages/web/Nebulor/userInviation.png',
    answer: () => ({ type: 'image/svg+xml', body: drawPicture(mdiAccountPlusOutline) }),
  },
];
