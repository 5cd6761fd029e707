import { passwordDigest, type ApplicationEntry, type SignInAnswer, type SiteEntry } from '../../src/contract/index.ts';

export interface User {
  /** User code, as the server writes it. */
  code: string;
  name: string;
  passwordDigest: string;
  employeeCode: string;
  designation: string;
  /** Names of the applications that the user may open. */
  applications: string[];
  sites: string[];
  email: string;
  mobile: string;
  /** Wrong passwords in a row. */
  wrongTries: number;
  /** The account is locked after too many wrong passwords. The new password that was sent by mail opens it. */
  locked: boolean;
  /**
   * Sign-in from a new device: it is allowed, verified by a code that is sent to the mobile, approved by an
   * administrator, or refused for good.
   */
  newDevices: 'allowed' | 'verified' | 'approved' | 'refused';
  /** The user may have only one session at a time. */
  singleSession: boolean;
  /** Status with which the sign-in is refused although the password is right. */
  refusal?: SignInAnswer['status'];
  /** The answer to the sign-in recommends or requires an update of the app. */
  update?: 'recommended' | 'required';
  /** Parts of the app that the user's menu leaves out, "S:NO~W:NO": see `features` in `contract/signin.ts`. */
  features?: string;
}

export interface Application extends ApplicationEntry {
  /** The application works without a network. */
  offline: boolean;
}
export type Site = SiteEntry;

export interface Device {
  id: string;
  userCode: string;
  /** False while the administrator has not approved the device. */
  registered: boolean;
}

/** A one-time code that was sent to a user. */
export interface SentCode {
  userCode: string;
  code: string;
}

export interface People {
  users: User[];
  applications: Application[];
  sites: Site[];
  devices: Device[];
  /** Codes by their purpose, for instance "device D1 of MAYA". */
  codes: Map<string, SentCode>;
  /** Users who have entered a valid code and may set a new password, by session id. */
  passwordResets: Map<string, User>;
  /** Values by user code, a blank and `object.preference`: "MAYA sales_order.VIEW". */
  preferences: Map<string, string>;
  /** Names of a user's favourite objects, by user code, a blank and the application: "MAYA SFA". */
  favourites: Map<string, string[]>;
  /** Mails and text messages that the suite has sent, oldest first. */
  sent: { to: string; text: string }[];
}

const user = (
  code: string,
  name: string,
  employeeCode: string,
  designation: string,
  applications: string[],
  sites: string[],
  rest: Partial<User> = {},
): User => ({
  code,
  name,
  passwordDigest: passwordDigest('welcome'),
  employeeCode,
  designation,
  applications,
  sites,
  email: `${code.toLowerCase()}@example.com`,
  mobile: '5550100' + employeeCode.slice(-3),
  wrongTries: 0,
  locked: false,
  newDevices: 'allowed',
  singleSession: false,
  ...rest,
});

const technician = (code: string, name: string, employeeCode: string, rest: Partial<User> = {}) =>
  user(code, name, employeeCode, 'Service Technician', ['ESS'], ['S001'], rest);

export const createPeople = (): People => ({
  applications: [
    { name: 'SFA', description: 'Sales Force Automation', group: 'CRM', offline: true },
    { name: 'ESS', description: 'Employee Self Service', group: 'HRM', offline: false },
  ],
  sites: [
    { code: 'S001', description: 'Harbour Depot', profileId: 'FIELD' },
    { code: 'S002', description: 'North Market, Hall 2', profileId: 'FIELD' },
  ],
  users: [
    user('MAYA', 'Maya Lindqvist', 'E00101', 'Field Sales Executive', ['SFA', 'ESS'], ['S001', 'S002']),
    user('OMAR', 'Omar Haddad', 'E00102', 'Regional Sales Manager', ['SFA', 'ESS'], ['S001', 'S002']),
    user('NORA', 'Nora Castell', 'E00113', 'Head of Sales', ['SFA', 'ESS'], ['S001', 'S002']),
    technician('TESS', 'Tess Okafor', 'E00103', { features: 'W:NO~S:NO' }),
    // Each of these users meets a different obstacle at the sign-in.
    technician('LEON', 'Leon Brandt', 'E00104', { locked: true, passwordDigest: passwordDigest('Unlock-104') }),
    technician('VERA', 'Vera Costa', 'E00105', { newDevices: 'verified' }),
    technician('ASHA', 'Asha Nair', 'E00106', { newDevices: 'approved' }),
    technician('NILS', 'Nils Berg', 'E00107', { newDevices: 'refused' }),
    technician('SOLE', 'Sole Ricci', 'E00108', { singleSession: true }),
    technician('REMY', 'Remy Laurent', 'E00109', { refusal: 'RESIGNED' }),
    technician('JUNE', 'June Park', 'E00110', { refusal: 'NO_JOIN_DATE' }),
    technician('WILL', 'Will Tanaka', 'E00111', { update: 'recommended' }),
    technician('MUSA', 'Musa Diallo', 'E00112', { update: 'required' }),
  ],
  devices: [],
  codes: new Map(),
  passwordResets: new Map(),
  preferences: new Map(),
  favourites: new Map([['MAYA SFA', ['customer']]]),
  sent: [],
});
