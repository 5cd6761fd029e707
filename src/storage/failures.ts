import { messageOf, writeLog } from '../base/index.ts';

/**
 * Logs a failure and throws it again, as it is or with another `message`. In the logged line "%" becomes the reason.
 * The value that was to be stored is never logged.
 */
export const logAndThrow =
  (line: string, message?: string) =>
  (error: unknown): never => {
    writeLog(line.replace('%', () => messageOf(error)));
    throw message ? new Error(message, { cause: error }) : error;
  };
