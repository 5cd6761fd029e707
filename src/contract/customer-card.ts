import type { RecordStatus } from './record-status.ts';

/**
 * A customer with his calls and courses. `GET customerCardSource?CUST_CODE` is a data source of dashboards:
 * `{ result: { status }, data: CustomerCard }`.
 */
export const customerCardSource = 'CustomerCardServlet';

export interface CustomerCard {
  CUST_CODE: string;
  CUST_NAME: string;
  CURR_STATUS: RecordStatus;
  SECTIONS: CustomerSection[];
  /** The latest first. */
  CALL_HISTORY?: CustomerCall[];
  COURSE_HISTORY?: CustomerCourse[];
}
/**
 * A part of the card: "profile" has the customer's photo and texts, "icon" a picture and texts, "choice" a list that
 * chooses what the card shows below, "deactivate" a button that takes the customer out of use.
 */
export interface CustomerSection {
  kind: 'profile' | 'icon' | 'choice' | 'deactivate';
  /** Name of a picture of the bundle. */
  icon?: string;
  detail?: CustomerDetail[];
  choices?: { id: string; value: string }[];
}
export interface CustomerDetail {
  /** "icon": the value names a picture of the bundle. */
  type: 'text' | 'icon';
  displayVal?: string;
  value?: string;
  /** Values of a style. */
  fontSize?: string;
  color?: string;
}
export interface CustomerCall {
  CALL_DATE: string;
  PURPOSE?: string;
  SALES_PERS?: string;
  ORDER_DETAILS?: { ITEM_DESCR: string; QUANTITY: string | number; VALUE: string | number }[];
  /** Some sources write BRAND and ACTUAL_ORDER. */
  BRAND_DETAILS?: {
    BRAND_DESCR?: string;
    BRAND?: string;
    ORDER_COUNT?: string | number;
    ACTUAL_ORDER?: string | number;
  }[];
  /** The picture is a path of the server, with or without a slash at its beginning. */
  DISPLAY_DETAILS?: { DISPLAY_AREA: string; DISPLAY_IMAGE: string }[];
}
export interface CustomerCourse {
  COURSE_NAME: string;
  COURSE_DATE: string;
  RESULT?: string;
}
