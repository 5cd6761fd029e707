import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { checkNull, getValueByTagName, isWebPage, parseXml, xmlElement } from '../base/index.ts';

/** A password or PIN as it is sent and compared: 64 lower-case hexadecimal digits. */
export const passwordDigest = (text: string): string => bytesToHex(sha256(utf8ToBytes(text)));

type Texts<Names extends Record<string, string>> = Record<keyof Names, string>;

/** Reads and writes a record whose members are texts, each in an element of its own. */
function elementTexts<Names extends Record<string, string>>(names: Names) {
  const members = Object.entries(names) as [keyof Names, string][];
  return {
    write: (record: Partial<Texts<Names>>) =>
      members.map(([member, tag]) => (record[member] ? xmlElement(tag, {}, record[member]) : '')).join(''),
    read: (node: Document | Element) =>
      Object.fromEntries(
        members.map(([member, tag]) => [member, checkNull(getValueByTagName(node, tag))]),
      ) as Texts<Names>,
  };
}

/** The app asks for the server's formats before it sends any credentials. */
export const serverInfoQuestion = { servlet: 'WelcomeMsgServlet', parameters: { action: 'GET_SERVER_INFO' } };
/** The answer. Formats that are missing in it stay as they are. */
const serverInfo = elementTexts({ dateFormat: 'APPL_DATE_FORMAT', dateTimeFormat: 'APPL_DATETIME_FORMAT' });
export type ServerInfo = ReturnType<typeof serverInfo.read>;
export const writeServerInfo = (info: ServerInfo) => xmlElement('SERVER_INFO', {}, { xml: serverInfo.write(info) });
/**
 * Reads the formats of the server. Null when the answer does not come from a server of the suite. The sign-in page of a
 * network may repeat the address of the question, so only the element counts.
 */
export function readServerInfo(text: string): ServerInfo | null {
  if (isWebPage(text)) return null;
  try {
    const document = parseXml(text);
    const [info] = document.getElementsByTagName('SERVER_INFO');
    if (!info) return null;
    const { dateFormat, dateTimeFormat } = serverInfo.read(document);
    // Without them, days would be written in another form than the server reads. Some servers write them as attributes.
    const attribute = (name: string) => info.getAttribute(name)?.trim() ?? '';
    return {
      dateFormat: dateFormat || attribute('APPL_DATE_FORMAT'),
      dateTimeFormat: dateTimeFormat || attribute('APPL_DATETIME_FORMAT'),
    };
  } catch {
    return null;
  }
}

/**
 * Answer of `AuthenticateServlet` to `MVLOGIN` and to everything that ends a sign-in: `VERIFY_USER_DEVICE`,
 * `CANCEL_DEVICE_VREFN`, `VERIFY_OTP`. Elements without a text are left out.
 */
const signIn = elementTexts({
  status: 'STATUS_CODE',
  /**
   * Number of wrong passwords that locked the account. The server has sent the user a new password, which unlocks it.
   */
  lockedAfter: 'ACCOUNT_LOCKED',
  /** Number of wrong passwords, too, but only in the answer to the attempt that has locked the account. */
  justLockedAfter: 'WRONG_LOGIN_COUNT_EXCEED',
  deviceStatus: 'DEVICE_STATUS',
  /** "Y": devices that are not registered are refused, and their approval can't be requested. */
  strictlyEnforced: 'STRICTLY_ENFORCED',
  /** "Y": the approval of this device has been asked for already. */
  approvalPending: 'WORKFLOW_INVOKED',
  /** Details that the app sends back to the server to register the device. */
  deviceDetails: 'DETAIL_XML',
  /** "Y": the user is signed in on another phone, under this session. */
  otherSession: 'SESSEXIST',
  otherSessionId: 'mobileSessionIdToRemove',
  /** The installed app is too old to go on, or just not the newest. */
  upgradeMessage: 'upgradeMessage',
  recommendedMessage: 'recommendedMessage',

  userCode: 'USER_CODE',
  userName: 'USER_NAME',
  userType: 'USER_TYPE',
  userLevel: 'USER_LEVEL',
  language: 'USER_LANGUAGE',
  employeeCode: 'EMP_CODE',
  firstName: 'EMP_FNAME',
  middleName: 'EMP_MNAME',
  lastName: 'EMP_LNAME',
  minPasswordLength: 'MIN_PWD_LENGTH',
  /** Whether requests carry the position: "0" no, "1" if there is one, "2" and "3" always. */
  geoPosOption: 'GEO_POS_OPTION',
  /** "Y": waiting transactions are sent by themselves. */
  autoSync: 'AUTO_SYNC',
  /** Number of rows that a list asks for at once. */
  pageSize: 'pageSize',
  /** First and last day, with a comma between. */
  accountingYear: 'ACCOUNTING_YEAR',
  buildNo: 'buildNo',
  /** Parts of the app that the user's menu leaves out, joined by "~": "E:NO", "W:NO", "S:NO", "D:NO". */
  features: 'FEATURES',
});
type SignInTexts = ReturnType<typeof signIn.read>;
export interface SignInAnswer extends SignInTexts {
  status: '' | 'ACCEPTED' | 'INVALID' | 'RESIGNED' | 'NO_JOIN_DATE';
  /** "VERIFY": a code is on its way to the user. "INVALID_OTP": the code was a wrong one. */
  deviceStatus: '' | 'VERIFY' | 'INVALID_OTP' | 'NOT_REGISTERED';
}
export const writeSignInAnswer = (answer: Partial<SignInAnswer>) =>
  xmlElement('Root', {}, { xml: signIn.write(answer) });
/** A server may also write the numbers of an account that is not locked: as "0" or "N". */
const withoutNo = (text: string) => (/^(0+|no?|false)$/i.test(text) ? '' : text);
export function readSignInAnswer(text: string): SignInAnswer {
  const answer = signIn.read(parseXml(text)) as SignInAnswer;
  const { lockedAfter, justLockedAfter } = answer;
  return { ...answer, lockedAfter: withoutNo(lockedAfter), justLockedAfter: withoutNo(justLockedAfter) };
}

/**
 * `VERIFY_OTP` answers with the user's credentials behind the sign-in answer. Some servers answer the password itself,
 * which becomes a digest at once: it is neither stored nor sent.
 */
export interface VerifiedUser {
  answer: string;
  userId: string;
  digest: string;
}
export const writeVerifiedUser = ({ answer, userId, digest }: VerifiedUser) => `${answer}~SEP~${userId}~SEPE~${digest}`;
/** Null when the credentials are missing. */
export function readVerifiedUser(text: string): VerifiedUser | null {
  const [, answer, userId, digest] = /^([^]*?)~SEP~([^]*?)~SEPE~([^]*)$/.exec(text) ?? [];
  if (!answer || !userId || !digest) return null;
  const isDigest = /^\s*[\da-f]{64}\s*$/i.test(digest);
  return { answer, userId: userId.trim(), digest: isDigest ? digest.trim().toLowerCase() : passwordDigest(digest) };
}

/**
 * `AuthenticateServlet?action=VERIFY_FORGOT_OTP` answers this text for a wrong code. For the right one it answers the
 * code of the user, who may have given his mail address, and the least length of his new password.
 */
export const wrongCode = 'INVALID_OTP';
const passwordReset = elementTexts({ userCode: 'USER_CODE', minLength: 'minPwdLen' });
export type PasswordReset = ReturnType<typeof passwordReset.read>;
export const writePasswordReset = (reset: PasswordReset) => xmlElement('Root', {}, { xml: passwordReset.write(reset) });
export const readPasswordReset = (text: string) => passwordReset.read(parseXml(text));

/** Answer of `CHANGE_PASSWD`. */
export type PasswordVerdict =
  'UPDATED' | 'INCORRECT_OLD_PWD' | 'PWD_EXIST' | 'PWD_USES_EMP_DETAILS' | 'PWD_USES_USER_DETAILS' | 'INVALID_PWD';

/**
 * `WebQXTAuthenticateServlet?ACTION=GET_APPLICATIONS`: `NAME[Description]GROUP,…`. A description may hold commas and
 * brackets, "Sales Force [EU]" for instance; names and groups hold none. "null" stands for no description.
 */
export interface ApplicationEntry {
  name: string;
  description: string;
  group: string;
}
export const writeApplications = (applications: ApplicationEntry[]) =>
  applications.map(({ name, description, group }) => `${name}[${description}]${group}`).join(',');
export const readApplications = (text: string): ApplicationEntry[] =>
  [...text.matchAll(/([^,[\]]+)\[([^]*?)\]([^,[\]]*)(?=,[^,[\]]+\[|[\s,]*$)/g)].map(
    ([, name = '', description = '', group = '']) => ({
      name: name.trim(),
      description: description.trim(),
      group: group.trim(),
    }),
  );

/**
 * Some answers are plain texts, which need no functions here. `WebQXTAuthenticateServlet?APPNAME=…` answers the
 * description of an application for `flag=N`, and its connection option ("0": online only) for `flag=C`.
 * `WelcomeMsgServlet?action=GETDISPLAYDETAILS` answers the application's name, a comma and its label.
 */

/** `WebQXTAuthenticateServlet?ACTION=GET_SITES`. */
const site = elementTexts({ code: 'SITE_CODE', description: 'SITE_DESCR', profileId: 'PROFILE_ID' });
export type SiteEntry = ReturnType<typeof site.read>;
export const writeSites = (sites: SiteEntry[]) =>
  xmlElement('Root', {}, { xml: sites.map((entry) => xmlElement('SITE', {}, { xml: site.write(entry) })).join('') });
export const readSites = (text: string): SiteEntry[] => [...parseXml(text).getElementsByTagName('SITE')].map(site.read);
