/**
 * Sign-ins of users, and the objects that they have opened. `GET accountActivitySource` is a data source of dashboards:
 * `{ result: { status }, data: AccountActivity }`. `USER_ID` limits it to some users: their codes, with commas.
 */
export const accountActivitySource = 'AccountActivityServlet';

export interface AccountActivity {
  ACTIVITY_DATA: UserActivity[];
}
/** A user's sessions, and those of the people who report to him. */
export interface UserActivity {
  USER_ID: string;
  USER_NAME: string;
  DESIGNATION?: string;
  /** Battery levels in percent. Empty if the device has not sent them. */
  LOGIN_BATTERY_STATUS?: string | number;
  LOGOUT_BATTERY_STATUS?: string | number;
  /** The latest first. */
  SESSIONS?: SessionActivity[];
  /** Users who report to this one. */
  TEAM?: UserActivity[];
}
/** One session of a user: from a sign-in to the sign-out. */
export interface SessionActivity {
  /** "31/01/2027 08:05:00" */
  LOGIN_TIME: string;
  /** Empty while the session is open. */
  LOGOUT_TIME?: string;
  ACTIVITIES?: ActivityItem[];
}
/** An object that was opened in a session. */
export interface ActivityItem {
  OBJ_NAME: string;
  DESCR: string;
  ACCESS_TIME: string;
}
