/**
 * Tasks that a user gives to a colleague. Settled: POST `rest/userTask` with a task as JSON creates it, or changes the
 * one of the same `REF_SER` and `REF_ID`; GET answers the fields of its form. A refusal has the `result` "failure" and
 * a `message`. The same `randomStr` counts once.
 */
export const userTaskPath = 'rest/userTask';

export interface UserTask {
  USER_ID__ASSIGNED: string;
  USER_ID__REPORT_TO: string;
  TASK_DESCR: string;
  /** "P": pending. */
  CURR_STATUS: string;
  /** "P": planned. */
  TASK_TYPE: string;
  REF_SER: string;
  /** The record that the task is about; empty for a task of its own. */
  REF_ID: string;
  /** Further fields of the form. */
  [field: string]: string;
}

export interface UserTaskField {
  /** Member of the task. */
  name: string;
  label: string;
  /** "dd" a drop-down list, "tf" a text field. */
  type: 'dd' | 'tf';
  values?: string[];
  /** A text field with the suggestions of a look-up. */
  autosuggest?: { obj_name: string; field_name: string };
}

export interface UserTaskAnswer {
  result?: string;
  message?: string;
  fields?: UserTaskField[];
}
