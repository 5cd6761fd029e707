import { escapeHtml, xmlElement } from '../base/index.ts';

/** Codes with which the server tells that it has ended the session: as the whole answer, or in an error of it. */
export const sessionCodes = ['SESSIONOUT', 'SESSIONEXP', 'SESSIONKIL', 'SESSIONCHG'] as const;
export type SessionCode = (typeof sessionCodes)[number];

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

/**
 * One tag, comment, CDATA section, instruction or script of a text. An unclosed one goes on to the end, since an answer
 * may be cut.
 */
const markup =
  /<!--[^]*?(?:-->|$)|<!\[CDATA\[([^]*?)(?:\]\]>|$)|<\?[^]*?(?:\?>|$)|<(script|style)\b[^>]*>[^]*?(?:<\/\2>|$)|<(\/?)([\w:.-]+)((?:[^"'<>]|"[^"]*"|'[^']*')*)>/gi;

const entities: Record<string, string> = { lt: '<', gt: '>', amp: '&', quot: '"', apos: "'" };
const unescapeXml = (text: string) =>
  text.replace(/&(?:#(\d+)|#x([\da-f]+)|(\w+));/gi, (entity, decimal, hex, name: string) =>
    decimal || hex ? String.fromCodePoint(decimal ? Number(decimal) : parseInt(hex, 16)) : (entities[name] ?? entity),
  );

const readAttributes = (text: string): Record<string, string> =>
  Object.fromEntries(
    [...text.matchAll(/([\w:.-]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g)].map(([, name, double, single]) => [
      name!,
      unescapeXml(double ?? single ?? ''),
    ]),
  );

type Parts = [name: string, text: string][];

/** Makes an error of its attributes and its parts, which have these names or stand in this order. */
function createError(attributes: Record<string, unknown>, parts: Parts, ownText = ''): ServerError {
  const textOf = (name: string) => parts.find(([part]) => part === name)?.[1];
  const others = parts.filter(([name]) => !['message', 'trace', 'description'].includes(name));
  const attribute = (name: string) => (attributes[name] === undefined ? '' : String(attributes[name] ?? ''));
  return {
    id: attribute('id'),
    type: attribute('type'),
    message: (textOf('message') ?? others.shift()?.[1] ?? ownText).trim(),
    description: (textOf('description') ?? others.shift()?.[1] ?? '').trim(),
    column: attribute('column_name').replace(/^null$/, '') || undefined,
    domId: Number(attribute('dom_id')) || undefined,
  };
}

/**
 * Reads the errors in a text with markup. It need not be one document: an answer may have several parts, and may be cut
 * within an error.
 */
function readMarkup(text: string): ServerError[] {
  if (!/<error\b/i.test(text)) return [];
  const errors: ServerError[] = [];
  let isInList = false;
  let error: { attributes: Record<string, string>; parts: Parts; ownText: string } | undefined;
  let part: Parts[number] | undefined;
  const addText = (words: string) => {
    if (part) part[1] += words;
    else if (error) error.ownText += words;
  };
  const endError = () => {
    if (error) errors.push(createError(error.attributes, error.parts, error.ownText));
    error = part = undefined;
  };
  let position = 0;
  for (const found of text.matchAll(markup)) {
    const [whole, section, , slash, name, attributes = ''] = found;
    if (error) addText(unescapeXml(text.slice(position, found.index)));
    position = found.index + whole.length;
    const isOpen = !slash && !attributes.endsWith('/');
    if (section !== undefined) addText(section);
    else if (name === 'Errors') {
      endError();
      isInList = isOpen;
    } else if (name === 'error' && slash) endError();
    else if (name === 'error' && !error) {
      const values = readAttributes(attributes);
      // Outside a list, an element without an id is a record's column that has the same name.
      if (!isInList && values.id === undefined) continue;
      error = { attributes: values, parts: [], ownText: '' };
      if (!isOpen) endError();
    } else if (error && name && slash) part = name === part?.[0] ? undefined : part;
    else if (error && name && !part) {
      error.parts.push([name, '']);
      part = isOpen ? error.parts.at(-1) : undefined;
    }
  }
  if (error) addText(unescapeXml(text.slice(position)));
  endError();
  return errors;
}

const isJson = (text: string) => /^\s*[{[]/.test(text);

/** Results that say no. A saved record may have the status "N" for "new". */
export const refusedResult = /^(false|fail(ed|ure)?|error|unsuccessful)$/i;
const grantedResult = /^(true|success(ful(ly)?)?|ok|done|yes|y)$/i;
/** Texts that stand for no error. */
export const noReason = /^(|null|undefined|false|none|0)$/i;

/** Longest refusal without a list of errors, in characters. Records are mostly longer, and are not looked through. */
const longestRefusal = 4000;

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/**
 * Reads a refusal that has no list of errors: `{"EXCEPTION":"…"}`, `{"error":"…"}`, `{"status":500}` or
 * `{"result":{"status":"failure","message":"…"}}`. An error beside a result that says yes does not count.
 */
function readPlainRefusal(answer: unknown): ServerError[] {
  if (!isRecord(answer)) return [];
  const inner = Object.entries(answer).find(([name]) => name.toLowerCase() === 'result')?.[1];
  const members = [answer, isRecord(inner) ? inner : {}].flatMap((level) => Object.entries(level));
  const find = (...names: string[]): string[] =>
    members
      .filter(([name]) => names.includes(name.toLowerCase()))
      .map(([, value]) => (isRecord(value) ? value.message : value))
      .filter((value) => ['string', 'boolean', 'number'].includes(typeof value))
      .map((value) => String(value).trim());
  const results = find('result', 'status', 'success');
  const isFailure = (status: string) => /^[45]\d\d$/.test(status);
  const saysNo = results.some((result) => refusedResult.test(result)) || find('status').some(isFailure);
  const [reason = ''] = find('exception', 'error', 'errormessage').filter((text) => !noReason.test(text));
  if (!saysNo && (!reason || results.some((result) => grantedResult.test(result)))) return [];
  const [words = ''] = find('message', 'msg', 'description').filter((text) => !noReason.test(text));
  const isReason = reason && !refusedResult.test(reason) && reason !== 'true';
  return [createError({}, [['message', isReason ? reason : refusedResult.test(words) ? '' : words]])];
}

/**
 * Reads the member `Errors` of an answer in JSON, or a refusal without it. Records in the answer may hold the same
 * words, which report nothing.
 */
function readJson(text: string): ServerError[] {
  const isShort = text.length <= longestRefusal;
  if (!isShort && !text.includes('"Errors"')) return [];
  try {
    const answer = JSON.parse(text.trim()) as { Errors?: unknown };
    const { Errors: list } = answer;
    if (list === undefined && isShort) return readPlainRefusal(answer);
    const isGroup = typeof list === 'object' && list !== null && 'error' in list;
    return [isGroup ? list.error : (list ?? [])]
      .flat()
      .filter((error) => error && (typeof error !== 'object' || Object.keys(error).length > 0))
      .map((error) => {
        const members = typeof error === 'object' ? (error as Record<string, unknown>) : { message: error };
        return createError(
          members,
          ['message', 'description'].map((name) => [name, String(members[name] ?? '')]),
        );
      });
  } catch {
    // A cut answer that begins with errors is still a refusal.
    return /^\s*\{\s*"Errors"/.test(text) ? [createError({}, [])] : [];
  }
}

/** Beginning of a file that reports errors: there may be one element around them. */
const errorsFirst = /^\s*(<\?xml[^>]*>\s*)?(<!--[^]*?-->\s*)*(<(?!\/)\w[^>]*>\s*)?<(Errors|error)\b/;

/** An answer that consists of an empty list of errors. It tells no reason, but it tells nothing else either. */
const onlyEmptyList =
  /^\s*(<\?xml[^>]*>\s*)?(<(?!\/)\w[^>]*>\s*)?<Errors\b[^>]*(\/>|>\s*<\/Errors>)\s*(<\/[\w:.-]+>\s*)?$/;

/** Words with which the document servlet begins its answer if there is no such document, or none for this user. */
const invalidDocument = 'ERR_MSG :INVALID_DOCUMENT';
const invalidDocumentFirst = new RegExp(
  `^\\s*(<\\?xml[^>]*>\\s*)?(<\\w[^>]*>\\s*)?(<!\\[CDATA\\[)?\\s*${invalidDocument}`,
);

/** Whether the document servlet tells that there is no such document, or none for this user. */
export const isInvalidDocument = (text: string): boolean => invalidDocumentFirst.test(text);

/** Reads a refusal of the document servlet. Other errors, or a reason in plain words, may follow its first words. */
function readInvalidDocument(text: string): ServerError[] {
  const rest = text.replaceAll(invalidDocument, '').trim();
  const errors = readMarkup(rest);
  return errors.length ? errors : [createError({ type: 'E' }, [], rest.startsWith('<') ? '' : rest)];
}

/**
 * Returns the errors that an answer reports, in their order. The errors stand in one or more `Errors` elements, in any
 * part of the answer, or in its member `Errors` if it is JSON. Texts of records never count, whatever people have
 * typed. A file only reports errors if it begins with them.
 */
export function readErrors(text: string, isFile = false): ServerError[] {
  if (isInvalidDocument(text)) return readInvalidDocument(text);
  if (isFile && !isJson(text) && !errorsFirst.test(text)) return [];
  if (!isJson(text)) return readMarkup(text);
  return isFile ? [] : readJson(text);
}

/** Whether an answer refuses the request by errors, also by an empty list of errors that stands alone. */
export const reportsErrors = (text: string, isFile = false): boolean =>
  readErrors(text, isFile).length > 0 || onlyEmptyList.test(text);

/** Whether an answer consists of an empty list of errors. To a check, that says that nothing is wrong. */
export const hasNoErrors = (text: string): boolean => onlyEmptyList.test(text);

/** Returns the warnings of an answer that reports nothing worse: the user may decide to go on. Otherwise empty. */
export function readWarnings(text: string): ServerError[] {
  const errors = readErrors(text);
  return errors.every(({ type }) => type.toUpperCase() === 'W') ? errors : [];
}

/**
 * Returns the errors that the user has to read: those of the type "X", or all of them where none has this type, since
 * some servers mark their errors otherwise.
 */
export function errorsForUser(errors: ServerError[]): ServerError[] {
  const marked = errors.filter(({ type }) => type.toUpperCase() === 'X');
  return marked.length ? marked : errors;
}

/** Returns the words of an error for the user, without empty lines. */
export const errorWords = ({ message, description }: ServerError): string =>
  [message, description].filter(Boolean).join('\n');

const code = `(?:${sessionCodes.join('|')})`;
const wholeCode = new RegExp(
  `^\\s*(<\\?xml[^>]*>\\s*)?(<\\w[^>]*>\\s*)?(<!\\[CDATA\\[)?["'\\s]*${code}["'\\s]*(\\]\\]>)?\\s*(</\\w+>\\s*)?$`,
);
const codeFirst = new RegExp(`^\\s*${code}\\b`);

/**
 * Whether the server has ended the session: the answer is one of the codes, or an error in it has one. A customer, a
 * post or a file may hold the same text, which ends nothing.
 */
export function tellsSessionEnd(text: string, isFile = false): boolean {
  if (!sessionCodes.some((sessionCode) => text.includes(sessionCode))) return false;
  return (
    wholeCode.test(text) ||
    readErrors(text, isFile).some(({ id, message, description }) =>
      [id, message, description].some((part) => codeFirst.test(part)),
    )
  );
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
