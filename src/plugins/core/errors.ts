import { parseXml } from '../../base/index.ts';
import { tellsSessionEnd } from '../../contract/index.ts';

const invalidDocument = 'ERR_MSG :INVALID_DOCUMENT';
const invalidAccess = '<description><![CDATA[INVALID_ACCESS]]></description>';
const partTemplates: Record<string, string> = { message: 'Message : %\n', description: 'Description : %' };

/**
 * Reads the error in an answer of the document servlet: its type and message, or null when there is none. The type "W"
 * is a warning, which the user may ignore.
 */
export function readServerError(text: string): { type: string; message: string } | null {
  // JSON holds data, whose texts may look like an error.
  if (/^\s*[{[]/.test(text)) return null;
  if (![invalidDocument, '<Errors>', '<error id='].some((marker) => text.includes(marker))) return null;
  if (text.includes(invalidAccess) || tellsSessionEnd(text))
    return { type: 'E', message: 'Session timeout, can not continue.' };
  const rest = text.replaceAll(invalidDocument, '');
  try {
    const [error] = parseXml(rest).getElementsByTagName('error');
    const message = [...(error?.children ?? [])].map(({ tagName, textContent }) =>
      (partTemplates[tagName] ?? '').replace('%', () => textContent ?? ''),
    );
    return { type: error?.getAttribute('type') || 'E', message: message.join('') };
  } catch {
    return { type: 'E', message: rest };
  }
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
