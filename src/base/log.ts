import { VeltoConstants } from './constants.ts';

type Line = string | (() => string);

/** Which lines go into the log: none, the normal ones, or debug lines too. */
export type LogLevel = 'none' | 'normal' | 'debug';
let level: LogLevel = 'normal';
export function setLogLevel(wanted: LogLevel): void {
  level = wanted;
}

function write(line: string): void {
  if (level === 'none') return;
  const { customLog } = window as { customLog?: (line: string) => void };
  if (customLog) customLog(line);
  else console.log(line);
}

/** The main log. */
export const writeLog = write;
/** The second log: storage, host address, sync, data models. */
export const writeTraceLog = write;

export function isDebugging(): boolean {
  return level === 'debug' || VeltoConstants.debugFlag === '1';
}

/** Written only while debugging; pass a function where building the text costs something. */
export function debugLog(line: Line): void {
  if (isDebugging()) writeLog(typeof line === 'string' ? line : line());
}
export function debugTraceLog(line: Line): void {
  if (isDebugging()) writeTraceLog(typeof line === 'string' ? line : line());
}
