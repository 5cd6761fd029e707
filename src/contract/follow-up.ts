/**
 * Follow-up actions: numbered lines that the suite keeps for an object, each with an e-mail and a text message that it
 * may send. All requests are GETs of `followUpServlet` with an `ACTION`. Settled:
 *
 * - "OBJNAME_LIST" answers the names of objects, "[sales_order,visit]", and "SEARCH_FOLLOW_UP_ACTIONS" the lines of
 *   `OBJ_NAME` as `{"ROOT": {"FOLLOW_UP_ACTION": […]}}`.
 * - "ADD_FOLLOW_UP_ACTION", "EMAIL_FORMAT" and "SMS_FORMAT" save what `JSON_DATA` holds, once under the same
 *   `randomStr`. The first one answers "Success", or why it refuses. The others refuse by an error. Any other answer of
 *   theirs means that the format is saved, and a sentence in it is shown.
 */
export const followUpServlet = 'WEBQXTRIARequestHandlerServlet';

export interface FollowUpAction {
  OBJ_NAME: string;
  /** A number, or a text that is one. */
  LINE_NO: number | string;
  DESCR: string;
  /** Event that sets off the action: a key of `followUpEvents`. */
  EVENT: string;
  /** Codes of its formats; empty where it has none. */
  EMAIL_FORMAT?: string;
  SMS_FORMAT?: string;
}
export const followUpEvents: Record<string, string> = { A: 'Added', E: 'Changed', C: 'Confirmed', X: 'Cancelled' };

/** Format of an e-mail or text message, with the number of the line that it belongs to. */
interface FollowUpFormat {
  FORMAT_CODE: string;
  OBJ_NAME: string;
  LINE_NO: number | string;
  SEND_TO: string;
}
export interface EmailFormat extends FollowUpFormat {
  SUBJECT: string;
  BODY: string;
}
export interface SmsFormat extends FollowUpFormat {
  MESSAGE: string;
}

export interface FollowUpAnswer {
  /** Without actions, the list or the whole member is missing or empty. */
  ROOT?: { FOLLOW_UP_ACTION?: FollowUpAction[] | FollowUpAction | '' | null } | '' | null;
}
