import { VeltoConstants } from './constants.ts';

type Line = string | (() => string);

/** The lines that go into the log: none, the normal ones, or debug lines too. */
export type LogLevel = 'none' | 'normal' | 'debug';
let level: LogLevel = 'normal';
export function setLogLevel(newLevel: LogLevel): void {
  level = newLevel;
}

function write(line: string): void {
  if (level === 'none') return;
  const { customLog } = window as { customLog?: (line: string) => void };
  if (customLog) customLog(line);
  else console.log(line);
}

/** Writes to the main log. */
export const writeLog = write;
/** Writes lines about storage, host address, sync and data models. At present they go to the main log, too. */
export const writeTraceLog = write;

export function isDebugging(): boolean {
  return level === 'debug' || VeltoConstants.debugFlag === '1';
}

/** Writes a line to the main log while debugging. A function as `line` only runs then: use it for costly texts. */
export function debugLog(line: Line): void {
  if (isDebugging()) writeLog(typeof line === 'string' ? line : line());
}
export function debugTraceLog(line: Line): void {
  if (isDebugging()) writeTraceLog(typeof line === 'string' ? line : line());
}
