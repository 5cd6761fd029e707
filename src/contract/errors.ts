import { escapeHtml, parseXml, xmlElement } from '../base/index.ts';

/** Codes with which the server tells that it has ended the session: as the whole answer, or in an error of it. */
export const sessionCodes = ['SESSIONOUT', 'SESSIONEXP', 'SESSIONKIL', 'SESSIONCHG'] as const;
export type SessionCode = (typeof sessionCodes)[number];

/** Beginning of every error that an answer reports. An empty `<Errors></Errors>` holds none. */
export const errorMarker = '<error id=';

/** An error of an answer. Type "X" is an error for the user, "W" a warning that he may pass. */
export interface ServerError {
  id: string;
  type: string;
  message: string;
  description: string;
  /** Column that the error is about. */
  column?: string;
  /** Number of the row, where several were sent. */
  domId?: number;
}

/** Writes errors as an `<Errors>` element, which may stand anywhere in an answer. */
export function writeErrors(errors: Partial<ServerError>[]): string {
  const written = errors.map(({ id = 'ERR', type = 'X', message = '', description = '', column, domId }) =>
    xmlElement(
      'error',
      { id, type, column_name: column, dom_id: domId },
      { xml: xmlElement('message', {}, message) + xmlElement('description', {}, description) },
    ),
  );
  return `<Errors>${written.join('')}</Errors>`;
}

/** Writes an answer that only reports errors. */
export const errorAnswer = (...errors: Partial<ServerError>[]) => `<Root>${writeErrors(errors)}</Root>`;

/** Reads the errors of an answer. Throws when the text is no XML, or an error lacks its message or description. */
export function readErrors(text: string): ServerError[] {
  return [...parseXml(text).querySelectorAll('Errors > *')].map((error) => {
    const [message, description] = error.children;
    if (!message || !description) throw new Error('an error without a message and a description');
    return {
      id: error.getAttribute('id') ?? '',
      type: error.getAttribute('type') ?? '',
      message: message.textContent ?? '',
      description: description.textContent ?? '',
      column: error.getAttribute('column_name') ?? undefined,
      domId: Number(error.getAttribute('dom_id')) || undefined,
    };
  });
}

const withoutTexts = (xml: string) => xml.replace(/<!\[CDATA\[[^]*?\]\]>/g, '');

const isJson = (text: string) => /^\s*[{[]/.test(text);

/** Whether an answer holds nothing but errors: at its beginning there may be an element around them. */
const isErrorList = (text: string) => /^\s*(<\?xml[^>]*>\s*)?(<(?!\/)\w[^>]*>\s*)?<(Errors|error)\b/.test(text);

/**
 * Whether an answer reports errors. The text of an error that stands in a CDATA section or in JSON belongs to a record,
 * and does not count. A file only reports errors if it begins with them.
 */
export const reportsErrors = (text: string, isFile = false): boolean =>
  text.includes(errorMarker) &&
  !isJson(text) &&
  (!isFile || isErrorList(text)) &&
  withoutTexts(text).includes(errorMarker);

const code = `(?:${sessionCodes.join('|')})`;
const wholeCode = new RegExp(
  `^\\s*(<\\?xml[^>]*>\\s*)?(<\\w[^>]*>\\s*)?(<!\\[CDATA\\[)?["'\\s]*${code}["'\\s]*(\\]\\]>)?\\s*(</\\w+>\\s*)?$`,
);
const codeFirst = new RegExp(`^\\s*${code}\\b`);
const codeInError = new RegExp(`<error\\b[^>]*\\b${code}\\b`);

/**
 * Whether the server has ended the session: the answer is one of the codes, or an error in it has one. A customer, a
 * post or a file may hold the same text, which ends nothing.
 */
export function tellsSessionEnd(text: string, isFile = false): boolean {
  if (!sessionCodes.some((sessionCode) => text.includes(sessionCode))) return false;
  if (wholeCode.test(text)) return true;
  if (isJson(text) || (isFile && !isErrorList(text))) return false;
  try {
    return [...parseXml(text).querySelectorAll('Errors > error')].some((error) =>
      [error.id, ...[...error.children].map(({ textContent }) => textContent)].some((part) => codeFirst.test(part)),
    );
  } catch {
    return isErrorList(text) && codeInError.test(withoutTexts(text));
  }
}

/** Writes the markup of an error beside its field, for page scripts. */
export function createErrorFieldMessageString(error: Pick<ServerError, 'message' | 'description'> | null): string {
  if (!error) return '';
  const [message, description] = [error.message, error.description].map(escapeHtml);
  const texts = { errorMsgid: message, errorDescid: description, errorTraceid: message };
  return `<html>${Object.entries(texts)
    .map(([id, text]) => `<span id='${id}'>${text}</span>`)
    .join('<br>')}</html>`;
}
