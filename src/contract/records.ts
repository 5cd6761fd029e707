import { xmlElement } from '../base/index.ts';

/**
 * A record of texts that travels as the attributes of one element. A missing attribute has the text of the blank
 * record.
 */
export function attributeRecord<Texts extends Record<string, string>>(tag: string, blank: Texts) {
  const names = Object.keys(blank);
  return {
    of: (attributes: Partial<Texts>): Texts => ({ ...blank, ...attributes }),
    read: (element: Element): Texts =>
      Object.fromEntries(names.map((name) => [name, element.getAttribute(name) ?? blank[name]])) as Texts,
    readAll(parent: Document | Element): Texts[] {
      return [...parent.getElementsByTagName(tag)].map(this.read);
    },
    write: (record: Partial<Texts>, xml = ''): string =>
      xmlElement(tag, Object.fromEntries(names.map((name) => [name, record[name] || null])), { xml }),
  };
}

/**
 * Parses JSON whose members are texts, but for the named ones, which are numbers. Servers may write a number as a text,
 * a code as a number, and `null` for an empty text.
 */
export const parseRecords = (json: string, numbers: readonly string[]): unknown =>
  JSON.parse(json, (name, value: unknown) => {
    if (typeof value === 'boolean' || (typeof value === 'object' && value !== null)) return value;
    return numbers.includes(name) ? Number(value) || 0 : String(value ?? '');
  });

/** Members of the suite's JSON that are lists of records. With a single entry, the suite may leave out the list. */
const listMembers = new Set([
  ...[
    'views',
    'tiles',
    'data_sources',
    'links',
    'tabs',
    'chartConfig',
    'column_group',
    'columnsList',
    'measures',
    'item',
  ],
  ...['presentations', 'brands', 'brandContents', 'userDocContents', 'REFERENCES', 'invitations', 'docTypes'],
  ...['videoList', 'questionList', 'answMetadata', 'remarks', 'codes', 'lines', 'sellOut', 'divisions', 'rows'],
  ...['SECTIONS', 'choices', 'CALL_HISTORY', 'ORDER_DETAILS', 'BRAND_DETAILS', 'DISPLAY_DETAILS'],
  ...['COURSE_HISTORY', 'VISIT_SUMMARY', 'EVENTS', 'ACTIVITY_DATA', 'SESSIONS', 'ACTIVITIES', 'TEAM', 'VISITS'],
  ...['PATIENT_FAMILY', 'INTENTS', 'INTENT_ARGS', 'didYouMean', 'MY_LAYOUT', 'datasets', 'dataFormats', 'composite'],
]);

/** Members whose lists hold rows with free columns. There can be many rows, and none of them has such lists. */
const rowMembers = new Set(['data', 'DETAILS', 'rows']);

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/**
 * Whether a record stands in the place of a list. Other answers have records of another kind under the last two names.
 */
const isSingleEntry = (name: string, value: Record<string, unknown>): boolean =>
  listMembers.has(name) ||
  (name === 'filter' && 'col_name' in value) ||
  (name === 'detail' && !('@ref_id' in value) && !('keyName' in value));

function restoreLists(value: unknown): unknown {
  if (Array.isArray(value)) value.forEach(restoreLists);
  else if (isRecord(value))
    for (const [name, member] of Object.entries(value)) {
      if (!Array.isArray(member) || !rowMembers.has(name)) restoreLists(member);
      if (isRecord(member) && isSingleEntry(name, member)) value[name] = [member];
    }
  return value;
}

/** Parses an answer of the suite, in which lists of one record may be written as that record. */
export const parseAnswer = (json: string): unknown => restoreLists(JSON.parse(json));

/** The members of a record that JSON may lack or write otherwise, each with the value that stands for nothing. */
type Blank = string | number | boolean | object;

/**
 * Completes a value of JSON by a blank one, whose members say what each is: a text, a number, a yes or no, a record, or
 * a list with the blank of its entries. Members that are missing or null become blank, numbers become texts and texts
 * numbers, and a single record becomes a list. Members that the blank lacks stay as they are.
 */
export function completeRecord<Value extends Blank>(blank: Value, value: unknown): Value {
  if (Array.isArray(blank)) {
    const entries: unknown[] = value === null || value === undefined || value === '' ? [] : [value].flat();
    return (blank.length ? entries.map((entry) => completeRecord(blank[0] as Blank, entry)) : entries) as Value & Blank;
  }
  if (typeof blank === 'object') {
    const record = isRecord(value) ? value : {};
    const members = Object.entries(blank).map(([name, empty]) => [name, completeRecord(empty as Blank, record[name])]);
    return { ...record, ...(Object.fromEntries(members) as object) } as Value;
  }
  if (value === null || value === undefined || typeof value === 'object') return blank;
  if (typeof blank === 'number') return (Number(value) || 0) as Value;
  if (typeof blank === 'boolean') return (value === true || /^(true|y|yes|1)$/i.test(String(value))) as Value;
  return String(value as string | number | boolean) as Value;
}
