import { escapeHtml, parseXml, xmlElement } from '../base/index.ts';

/** Texts that end a session, wherever they stand in an answer. */
export const sessionCodes = ['SESSIONOUT', 'SESSIONEXP', 'SESSIONKIL', 'SESSIONCHG'] as const;
export type SessionCode = (typeof sessionCodes)[number];

/** An answer that holds this text reports a failure. An empty `<Errors></Errors>` does not hold it. */
export const errorMarker = '<error id=';

/** Type "X" is shown to the user. */
export interface ServerError {
  id: string;
  type: string;
  message: string;
  description: string;
  /** Column that the error is about. */
  column?: string;
}

/** `<Errors>` with its errors, to stand anywhere in an answer. */
export function writeErrors(errors: Partial<ServerError>[]): string {
  const written = errors.map(({ id = 'ERR', type = 'X', message = '', description = '', column }) =>
    xmlElement(
      'error',
      { id, type, column_name: column },
      { xml: xmlElement('message', {}, message) + xmlElement('description', {}, description) },
    ),
  );
  return `<Errors>${written.join('')}</Errors>`;
}

/** A whole answer that only reports errors. */
export const errorAnswer = (...errors: Partial<ServerError>[]) => `<Root>${writeErrors(errors)}</Root>`;

/** Throws when the text is no XML or an error lacks its message or description. */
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
    };
  });
}

/** Markup that tells an error beside its field, for page scripts. */
export function createErrorFieldMessageString(error: Pick<ServerError, 'message' | 'description'> | null): string {
  if (!error) return '';
  const [message, description] = [error.message, error.description].map(escapeHtml);
  const texts = { errorMsgid: message, errorDescid: description, errorTraceid: message };
  return `<html>${Object.entries(texts).map(([id, text]) => `<span id='${id}'>${text}</span>`).join('<br>')}</html>`; // prettier-ignore
}
