import { readErrors, reportsErrors, tellsSessionEnd } from '../../contract/index.ts';

/**
 * Reads the error in an answer of the document servlet: its type and message, or null when there is none. The type "W"
 * is a warning, which the user may ignore.
 */
export function readServerError(text: string): { type: string; message: string } | null {
  if (!reportsErrors(text)) return null;
  const errors = readErrors(text);
  if (tellsSessionEnd(text) || errors.some(({ description }) => description === 'INVALID_ACCESS'))
    return { type: 'E', message: 'Session timeout, can not continue.' };
  const [{ type = '', message = '', description = '' } = {}] = errors;
  const lines = (message && `Message : ${message}\n`) + (description && `Description : ${description}`);
  return { type: type || 'E', message: lines };
}

/**
 * Returns the message of an error in an answer, on request with its type in front: "W~SEP~MESSAGE"; null without one.
 */
export function parseServerError(text: string, withType = false): string | null {
  const error = readServerError(text);
  return error && (withType ? `${error.type}~SEP~${error.message}` : error.message);
}

/** Returns an answer that holds no error; otherwise throws its message. */
export function throwIfServerError(text: string): string {
  const error = readServerError(text);
  if (error) throw new Error(error.message || 'The server has refused this.');
  return text;
}
