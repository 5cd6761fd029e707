import { sessionCodes } from '../src/contract/index.ts';
import type { SuiteAnswer } from './suite.ts';

/**
 * The stand-in's second handwriting (trial "otherwise"). It writes an answer in another form with the same meaning, as
 * the suite's real server may do. The app has to understand both.
 *
 * - XML: single quotes, attributes in alphabetical order, further ones and a further element, comments, indentation,
 *   escaped texts in place of CDATA sections, no empty attributes. Some empty columns hold the word `null`.
 * - JSON: further members, indentation, numbers as texts and texts as numbers, null in place of empty texts. A list may
 *   become an object with numbered members.
 * - Parts that the suite may leave out are missing, and so are some empty texts and lists. A single record may stand
 *   without its list.
 * - Both begin with a byte order mark and have Windows line ends. Texts whose letters ISO-8859-1 has are in that
 *   encoding, without the mark.
 *
 * Values stay as they are: "0071" never becomes 71, and spaces in a text are kept. A record gets no further columns,
 * and their order stays. Pages, scripts, pictures and plain words are not changed.
 */
export function writeOtherwise(answer: SuiteAnswer): SuiteAnswer {
  const { body, type } = answer;
  if (typeof body !== 'string' || !/^(text\/(xml|plain)|application\/json)\b/.test(type)) return answer;
  const written = rewrite(body);
  const letters = written.replace(byteOrderMark, '');
  // Without a letter beyond ASCII, both encodings are the same.
  if (!/[^\0-\x7f]/.test(letters) || /[^\0-\xff]/.test(letters)) return { ...answer, body: written };
  const bytes = Uint8Array.from(letters.replace('encoding="UTF-8"', 'encoding="ISO-8859-1"'), (letter) =>
    letter.charCodeAt(0),
  );
  return { ...answer, type: `${type.split(';')[0]};charset=ISO-8859-1`, body: bytes };
}

const byteOrderMark = '\uFEFF';
const lineEnd = '\r\n';

/** Separators between the parts of an answer. Each part is a document of its own, or a plain text. */
const separators = /(~(?:SEPE?|OBJSEP|ELEMSEP|@!|#)?~)/;

function rewrite(text: string): string {
  const document = rewriteDocument(text);
  if (document !== null) return `${byteOrderMark}${document}${lineEnd}`;
  // The end of a process: the editor's id, "~" and a document.
  const [, id, data] = /^([^~<{]+~)(<[^]*)$/.exec(text) ?? [];
  if (id && data) return id + (rewriteDocument(data) ?? data);
  const parts = text.split(separators).map((part) => rewriteDocument(part) ?? part);
  return parts.join('');
}

/** Null if the text is neither an XML document nor a JSON object or list. */
function rewriteDocument(text: string): string | null {
  if (/^\s*</.test(text)) return rewriteXml(text);
  if (!/^\s*[{[]/.test(text)) return null;
  try {
    // Layouts have "~" as a separator, so that their texts may not hold it.
    const tilde = text.includes('~') ? '~' : '\\u007e';
    const answer: unknown = JSON.parse(text);
    const written = JSON.stringify(rewriteJson(answer, isEnvelope(answer)), null, 2);
    return written.replaceAll('~', tilde).replaceAll('\n', lineEnd);
  } catch {
    return null;
  }
}

interface XmlElement {
  name: string;
  attributes: [name: string, value: string][];
  /** Elements, and texts in their escaped form. */
  content: (XmlElement | string)[];
}

const xmlPart =
  /<\?[^]*?\?>|<!--[^]*?-->|<!\[CDATA\[([^]*?)\]\]>|<\/([\w:.-]+)\s*>|<([\w:.-]+)((?:\s+[\w:.-]+\s*=\s*(?:"[^"]*"|'[^']*'))*)\s*(\/?)>|([^<]+)/y;

const escapeText = (text: string) => text.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/>/g, '&gt;');

/** Reads the element that an XML document consists of. Null if the text is no such document. */
function readXml(text: string): XmlElement | null {
  const root: XmlElement = { name: '', attributes: [], content: [] };
  const open = [root];
  xmlPart.lastIndex = 0;
  while (xmlPart.lastIndex < text.length) {
    const part = xmlPart.exec(text);
    if (!part) return null;
    const [, section, end, name, attributes = '', isEmpty, plain] = part;
    const parent = open.at(-1)!;
    if (section !== undefined) parent.content.push(escapeText(section));
    else if (plain !== undefined) parent.content.push(plain);
    else if (name) {
      const element: XmlElement = {
        name,
        attributes: [...attributes.matchAll(/([\w:.-]+)\s*=\s*(["'])([^]*?)\2/g)].map(([, key = '', , value = '']) => [
          key,
          value,
        ]),
        content: [],
      };
      parent.content.push(element);
      if (!isEmpty) open.push(element);
    } else if (end && open.pop()!.name !== end) return null;
  }
  const [element, ...others] = root.content.filter((part) => typeof part !== 'string' || part.trim());
  return open.length === 1 && !others.length && typeof element === 'object' ? element : null;
}

/** Markup that is shown as it is, in which an empty element must not be shortened. */
const isMarkup = ({ name }: XmlElement) =>
  /^(html|body|div|span|table|form|section|p|b|h\d|ul|svg|xsl:.*)$/i.test(name);

function rewriteXml(text: string): string | null {
  const root = readXml(text);
  if (!root || isMarkup(root)) return null;
  const further = root.content.some((part) => typeof part === 'object')
    ? [{ name: 'server_state', attributes: [], content: ['7'] } satisfies XmlElement]
    : [];
  const written = writeElement({ ...root, content: [...further, ...root.content] }, lineEnd);
  return `<?xml version="1.0" encoding="UTF-8"?>${lineEnd}<!-- Begin -->${lineEnd}${written}${lineEnd}<!-- End -->`;
}

/** Elements that hold the columns of a row. */
const isRow = (name: string) => /^Detail\d+$/.test(name);

function writeElement({ name, attributes, content: parts }: XmlElement, indentation: string, parent = ''): string {
  const content = parts.filter((part) => typeof part === 'string' || !optionalParts.includes(part.name));
  const written = attributesOf(name, attributes).map(
    ([key, value]) => ` ${key}='${value.replaceAll("'", '&apos;').replaceAll('&quot;', '"')}'`,
  );
  const start = `<${name}${written.join('')}`;
  const elements = content.filter((part) => typeof part === 'object');
  const hasText = content.some((part) => typeof part === 'string' && part.trim());
  if (!content.length)
    return isRow(parent) && name !== 'attribute' && takesSecondForm(name) ? `${start}>null</${name}>` : `${start}/>`;
  // Spaces only count where there are no elements beside them.
  if (!elements.length || hasText) {
    const inner = content.map((part) => (typeof part === 'string' ? part : writeElement(part, '', name)));
    return `${start}>${inner.join('')}</${name}>`;
  }
  if (name === 'error') elements.push({ name: 'trace', attributes: [], content: ['at line 7'] });
  const inner = indentation && `${indentation}  `;
  const lines = elements.map((element) => inner + writeElement(element, inner, name));
  return `${start}>${lines.join('')}${indentation}</${name}>`;
}

/** Elements without a further attribute: all attributes of a "Total" are figures. */
const completeElements = ['Total'];

function attributesOf(name: string, attributes: XmlElement['attributes']): XmlElement['attributes'] {
  const filled = attributes
    .filter(([, value]) => value !== '')
    .map(([key, value]): [string, string] => [key, key === 'FIELD_NAME' ? value.toUpperCase() : value]);
  if (name === 'error') {
    // The code of a session that has ended is needed. All others are only there for the log.
    const needed = filled.filter(([key, value]) => key !== 'id' || sessionCodes.some((code) => code === value));
    return needed.sort(([one], [other]) => Number(one === 'id') - Number(other === 'id') || one.localeCompare(other));
  }
  // Tax lines come back from the client with the attributes that they were sent with.
  const mayGrow = filled.length && !completeElements.includes(name) && !filled.some(([key]) => key === 'a_state');
  const further: XmlElement['attributes'] = mayGrow ? [['a_state', '7']] : [];
  return [...further, ...filled].sort(([one], [other]) => (one < other ? -1 : 1));
}

/** Members whose lists hold records: every member of a record is a column. */
const recordLists = ['data', 'DETAILS', 'rows', 'lines', 'response'];
/** Members that a library gets as they are. */
const libraryMembers = ['options'];

/**
 * Members and elements that an answer may lack. A post's reactions and comments have requests of their own, and a
 * synced transaction is known by its key.
 */
const optionalParts = ['reactions', 'comments', 'syncedId'];

/** Lists that may also be objects with numbered members. */
const numberedLists = ['VISIT_INFO'];

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null;

/** The name of a member decides which of two forms it gets, so that a walk meets the same forms each time. */
const takesSecondForm = (name: string): boolean =>
  [...name].reduce((sum, letter) => sum + letter.charCodeAt(0), 0) % 2 === 1;

/** Members that go back to the server as they came, or whose names are those of fields. */
const fixedMembers = ['values', 'VALUES', 'fields'];

/** `mayGrow` says that the object has members of fixed names, so that there may be others beside them. */
function rewriteJson(value: unknown, mayGrow = false): unknown {
  if (typeof value === 'number') return String(value);
  if (typeof value === 'string') return rewriteText(value);
  if (Array.isArray(value)) return value.map((item) => rewriteJson(item, mayGrow));
  if (!isObject(value)) return value;
  const members = Object.entries(value).flatMap(([name, member]): [string, unknown][] => {
    if (optionalParts.includes(name)) return [];
    if (libraryMembers.includes(name) || fixedMembers.includes(name)) return [[name, member]];
    const isEmpty = member === '' || (Array.isArray(member) && !member.length);
    if (isEmpty && mayGrow && takesSecondForm(name)) return [];
    const written = rewriteJson(member, Array.isArray(member) && !recordLists.includes(name));
    if (Array.isArray(written) && written.length === 1 && isObject(written[0]) && !Array.isArray(written[0]) && mayGrow)
      return [[name, takesSecondForm(name) ? written[0] : written]];
    return [[name, numberedLists.includes(name) && Array.isArray(written) ? { ...written } : written]];
  });
  return Object.fromEntries(mayGrow ? [['a_state', 7], ...members] : members);
}

function rewriteText(text: string): string | number | null {
  if (text === '') return null;
  const number = Number(text);
  return Number.isFinite(number) && String(number) === text ? number : text;
}

/** Whether the members of an answer have fixed names. Otherwise they may be codes, or the numbers of a list. */
const isEnvelope = (answer: unknown): boolean =>
  isObject(answer) &&
  !Array.isArray(answer) &&
  // Every value of a document is shown.
  !('lines' in answer) &&
  Object.entries(answer).some(([name, member]) => isObject(member) && /^[A-Za-z]/.test(name));
