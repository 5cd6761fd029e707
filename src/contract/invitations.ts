/**
 * Invitations to become a user of the suite. Settled: the suite answers below `invitationsPath`.
 *
 * | path | answers |
 * | --- | --- |
 * | `list` | `InvitationList`: those of the signed-in user |
 * | `add` (POST, an `InvitationForm` as JSON) | `InvitationAnswer` |
 * | `status` (POST of `code` and `status`) | `InvitationAnswer`; "P" sends the invitation again |
 * | `password` (POST of `code` and `newPwdSHA256`) | `InvitationAnswer`; only for a person who has accepted |
 */
export const invitationsPath = 'rest/userInvitation';

/** "P" waits, "R" has accepted, "C" is withdrawn. */
export type InvitationStatus = 'P' | 'R' | 'C';

/** Kinds of users, each with the data model that its fields are looked up in. */
export const userTypeOpt = [
  { value: 'P', text: 'SalesPerson', dataModel: 'VeltoREGSALESPERS' },
  { value: 'C', text: 'Customer', dataModel: 'VeltoREGCUSTOMER' },
  { value: 'S', text: 'Supplier', dataModel: 'VeltoREGSUPPLIER' },
  { value: 'E', text: 'Employee', dataModel: 'VeltoREGEMPLOYEE' },
] as const;

/** Form for a new invitation. */
export interface InvitationForm {
  userType: string;
  firstName: string;
  middleName: string;
  lastName: string;
  emailId: string;
  mobileNo: string;
  /** `User_Lic_Type` of an access type. */
  accessType: string;
  profileId: string;
  siteCode: string;
  entityCode: string;
  deptCode: string;
  grade: string;
}

export interface Invitation extends InvitationForm {
  code: string;
  status: InvitationStatus;
  /** When the invitation was last sent, in the application's date format. */
  sentOn: string;
  /** Names of the looked-up records, by column. */
  names: Partial<Record<keyof InvitationForm, string>>;
  /** The user that the person has become. */
  userCode?: string;
}

/** An access type that the company has licences for. */
export interface UserLicence {
  User_Lic_Type: string;
  User_Lic_Descr: string;
}

export interface InvitationList {
  invitations: Invitation[];
  licences: UserLicence[];
}

export interface InvitationAnswer {
  result: 'success' | 'failure';
  /** Why it was refused, in words for the user. */
  message?: string;
}
