import { messageOf, writeLog } from '../base/index.ts';

/**
 * Passes a failure on to the caller, as it is or as `answer`. The log gets the line with the reason in place of "%",
 * and never what was to be stored.
 */
export const failed =
  (line: string, answer?: string) =>
  (error: unknown): never => {
    writeLog(line.replace('%', () => messageOf(error)));
    throw answer ? new Error(answer, { cause: error }) : error;
  };
