/*
 * Passes the storage functions to `exportToWindow` in one object, where a later spread wins on
 * equal names, and starts recording the preference without waiting; a rejection is only logged.
 */
import { exportToWindow, messageOf, writeLog } from '../base/index.ts';
import { databaseFunctions } from './indexed-db.ts';
import { pageDatabase } from './page-database.ts';
import { convertToBase64, pageTools } from './page-tools.ts';
import { recordPreference } from './preference.ts';

export function contribute(): void {
  exportToWindow({ ...databaseFunctions, ...pageDatabase, ...pageTools, convertToBase64 });
  recordPreference().catch((error) => writeLog(`The storage preference is not recorded: ${messageOf(error)}`));
}
