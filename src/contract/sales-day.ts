/**
 * A salesperson's day against his plan. `GET salesDaySource` is a data source of dashboards:
 * `{ result: { status }, data: SalesDay }`.
 */
export const salesDaySource = 'SalesDayServlet';

export interface SalesDay {
  VISIT_SUMMARY: VisitSummary[];
  /** How the day's calls have gone. */
  CALL_RESULT_DESCR?: string;
  /** In the order of their time. */
  EVENTS: DayEvent[];
  /** Kinds of customer that are counted, by `CUST_TYPE`, separated by commas. */
  COUNTED_TYPES: string;
}
export interface VisitSummary {
  /** "Unlisted": visits that were not planned. */
  OPTION_NAME: string;
  OPTION_VALUE: string | number;
  /** Names the picture. */
  OPTION_TYPE: string;
}
export interface DayEvent {
  /** "10:30 AM"; missing if it is not known. */
  EVENT_TIME?: string;
  /** "MISSED" for a call that was not made. */
  CUST_TYPE: string;
  CUST_TYPE_DESCR: string;
  CUST_CODE: string;
  CUST_NAME: string;
  CITY?: string;
  PURPOSE?: string;
  ORDER_VALUE?: string;
  REMARKS?: string;
}
