import { messageOf, writeLog } from '../base/index.ts';

/**
 * Logs a failure and throws it again, as it is or as `answer`. In the logged line "%" becomes the reason. The value
 * that was to be stored is never logged.
 */
export const failed =
  (line: string, answer?: string) =>
  (error: unknown): never => {
    writeLog(line.replace('%', () => messageOf(error)));
    throw answer ? new Error(answer, { cause: error }) : error;
  };
