/**
 * The formats in which the app speaks with the suite, the native shell and its own component bundle. Most files
 * describe one conversation: its requests, its types, and functions that read and write them. A comment after
 * "Settled:" is our own decision on a point that the suite had left open. The suite's server must follow it, as the
 * stand-in in `server/` does.
 */
export * from './account-activity.ts';
export * from './annotations.ts';
export * from './appointments.ts';
export * from './argument-types.ts';
export * from './assistant.ts';
export * from './background-jobs.ts';
export * from './calendar.ts';
export * from './component-bundle.ts';
export * from './component-copies.ts';
export * from './component-dashboards.ts';
export * from './composed-presentations.ts';
export * from './composites.ts';
export * from './content-library.ts';
export * from './courses.ts';
export * from './customer-card.ts';
export * from './dashboards.ts';
export * from './data-models.ts';
export * from './documents.ts';
export * from './editors.ts';
export * from './errors.ts';
export * from './extraction.ts';
export * from './failure.ts';
export * from './feeds.ts';
export * from './filters.ts';
export * from './follow-up.ts';
export * from './form-view.ts';
export * from './invitations.ts';
export * from './lookup-search.ts';
export * from './maps.ts';
export * from './master-records.ts';
export * from './menu.ts';
export * from './my-places.ts';
export * from './native-start.ts';
export * from './notifications.ts';
export * from './objects.ts';
export * from './outcome.ts';
export * from './page-functions.ts';
export * from './pophelp.ts';
export * from './presentations.ts';
export * from './processes.ts';
export * from './push.ts';
export * from './record-status.ts';
export * from './records.ts';
export * from './reports.ts';
export { TransactionReader } from './row-reader.ts';
export * from './rows.ts';
export * from './sales-day.ts';
export * from './sales-plans.ts';
export * from './scan.ts';
export * from './search.ts';
export * from './shipping-codes.ts';
export * from './signin.ts';
export * from './social.ts';
export * from './suggestions.ts';
export * from './surveys.ts';
export * from './sync.ts';
export * from './tagged-entries.ts';
export * from './taxes.ts';
export * from './transaction-flow.ts';
export * from './upload-progress.ts';
export * from './user-tasks.ts';
export * from './visit-map.ts';
export * from './workflow.ts';
