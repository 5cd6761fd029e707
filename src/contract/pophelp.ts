import { cdata, checkNull, escapeXml, parseXml, xmlElement } from '../base/index.ts';

/**
 * Fields of a look-up's definition, and the attributes of a `POPUP` element that hold them. The suite calls look-ups
 * "pop-help". The app uses those that are explained here. The others are the server's own.
 */
const attributes = {
  autoFillLen: 'AUTO_FILL_LEN',
  /** Number of characters after which the typed text is searched; 3 where there is none. */
  autoMinLen: 'AUTO_MIN_LENGTH',
  chgDate: 'CHG_DATE',
  chgTerm: 'CHG_TERM',
  chgUser: 'CHG_USER',
  /** Number of the column whose text goes into the field, from 1. */
  defaultCol: 'DEFAULT_COL',
  distOpt: 'DIST_OPT',
  dwObject: 'DW_OBJECT',
  /** Field that the look-up belongs to. */
  fieldName: 'FIELD_NAME',
  filterString: 'FILTER_STRING',
  height: 'HEIGHT',
  helpOption: 'HELP_OPTION',
  id: 'ID',
  /** "X" for a look-up that all objects share. */
  modName: 'MOD_NAME',
  /** Title of the list. */
  msgTitle: 'MSG_TITLE',
  /** "1": several records may be chosen. */
  multiOpt: 'MULTI_OPT',
  pageContext: 'PAGE_CONTEXT',
  pophelpCols: 'POPHELP_COLS',
  pophelpSource: 'POPHELP_SOURCE',
  popupXslName: 'POPUP_XSL_NAME',
  popAlign: 'POP_ALIGN',
  queryMode: 'QUERY_MODE',
  /** Names of the fields whose values the server's query uses. Requests for records send them back. */
  sqlInput: 'SQL_INPUT',
  /** "?": the server searches for the typed text. All other look-ups only have a whole list. */
  sqlStr: 'SQL_STR',
  /** Columns with the description and the address of a record's picture. */
  thumbAltCol: 'THUMB_ALT_COL',
  thumbImageCol: 'THUMB_IMAGE_COL',
  thumbObj: 'THUMB_OBJ',
  width: 'WIDTH',
  /** Data model with the records, which the device then searches itself. */
  dataModelName: 'DATA_MODEL_NAME',
  /** Chooses records of the data model: `cust_type == :order_type:` compares a column with a field of the form. */
  filterExpr: 'FILTER_EXPR',
  itemChange: 'ITEM_CHANGE',
  validateData: 'VALIDATE_DATA',
  msgNo: 'MSG_NO',
  msgType: 'MSG_TYPE',
  msgStr: 'MSG_STR',
  msgDescr: 'MSG_DESCR',
  objNameDs: 'OBJ_NAME__DS',
  objNameDsRights: 'OBJ_NAME__DS_RIGHTS',
  layout: 'LAYOUT',
} as const;

type Field = keyof typeof attributes;
const fields = Object.keys(attributes) as Field[];

/**
 * Definition of a field's look-up: the source of its values, and how they are searched, filtered and shown. All members
 * are texts.
 */
export type PophelpMetadata = Record<Field, string>;

/** Fields that `toXml` writes as plain texts. */
// prettier-ignore
const textFields: Field[] = [
  'dwObject', 'msgTitle', 'width', 'height', 'chgDate', 'chgUser', 'chgTerm', 'distOpt', 'filterString', 'sqlInput',
  'defaultCol', 'popAlign', 'queryMode', 'pageContext', 'multiOpt', 'pophelpSource', 'thumbObj', 'thumbImageCol',
  'thumbAltCol', 'itemChange', 'validateData',
];
/** Fields that `toString` writes. */
// prettier-ignore
const loggedFields: Field[] = [
  'id', 'autoFillLen', 'autoMinLen', 'chgDate', 'chgTerm', 'chgUser', 'defaultCol', 'distOpt', 'dwObject', 'fieldName',
  'filterString', 'height', 'helpOption', 'modName', 'msgTitle', 'pageContext', 'pophelpCols', 'pophelpSource',
  'popupXslName', 'popAlign', 'queryMode', 'sqlInput', 'sqlStr', 'thumbAltCol', 'thumbImageCol', 'thumbObj', 'width',
  'dataModelName',
];

/** Returns the name of a field's element in an answer. It is the attribute's name, but for one field. */
const elementName = (field: Field) => (field === 'multiOpt' ? 'MULTIPLE_OPT' : attributes[field]);

export const PophelpMetadata = {
  /** Reads a definition. Attributes that the element lacks are empty texts. */
  read: (popup: Element): PophelpMetadata =>
    Object.fromEntries(fields.map((field) => [field, popup.getAttribute(attributes[field]) ?? ''])) as PophelpMetadata,

  /** Writes a definition as a `POPUP` element. */
  write: (definition: Partial<PophelpMetadata>): string =>
    xmlElement('POPUP', Object.fromEntries(fields.map((field) => [attributes[field], definition[field]]))),

  /** Writes the definition as the answer to a look-up holds it. */
  toXml(definition: PophelpMetadata, fieldName: string): string {
    const element = (name: string, value: string) => `<${name}>${value}</${name}>`;
    const metadata = [
      element('FIELD_NAME', escapeXml(fieldName)),
      element('MOD_NAME', escapeXml(definition.modName)),
      // Readers of this text expect the bracket in front of the query.
      element('SQL_STR', cdata(`[${definition.sqlStr}`)),
      ...textFields.map((field) => element(elementName(field), escapeXml(definition[field]))),
      element('LAYOUT', cdata(definition.layout)),
    ];
    return `<?xml version='1.0' encoding='utf-8'?><DOCUMENTROOT>${element('METADATA', metadata.join(''))}</DOCUMENTROOT>`;
  },

  /** Returns the definition as a text for the log. */
  toString: (definition: PophelpMetadata): string =>
    loggedFields.map((field) => `${field}[${definition[field]}]`).join(''),

  /** Returns how many characters the user must type before the look-up asks the server. */
  searchLength: ({ autoMinLen }: PophelpMetadata): number => (/^\s*\d+\s*$/.test(autoMinLen) ? Number(autoMinLen) : 3),
};

/** A field whose look-up is searched, with the values of its form. */
export interface LookupRequest {
  OBJ_NAME: string;
  FIELD_NAME: string;
  /** `sqlInput` of the look-up's definition. */
  SQL_INPUT?: string;
  EDITOR_ID?: string;
  FORM_NO?: string;
  /** Values of the form as XML. */
  PARAMXML?: string;
  /** Key of the open record, and "A", "E" or "V" for its mode. */
  PKVLAUE?: string;
  EDIT_FLAG?: string;
}

/**
 * Parameters of the search for a typed text, which travels under the name of the field. Without a text, they lead to a
 * list that is searched later. The suite expects all of them, also where they are empty.
 */
export const lookupSearch = (request: LookupRequest, typed?: string): Record<string, string> => ({
  // The text stands first, so that a field called "ACTION" replaces nothing.
  ...(typed !== undefined && { [request.FIELD_NAME.toUpperCase()]: typed }),
  OBJ_NAME: request.OBJ_NAME,
  ACTION: 'AUTO_SEARCH_POPHELP',
  FIELD_NAME: request.FIELD_NAME,
  SQL_INPUT: request.SQL_INPUT ?? '',
  EDITOR_ID: request.EDITOR_ID ?? '',
  FORM_NO: request.FORM_NO ?? '',
  PARAMXML: request.PARAMXML ?? '',
  PKVLAUE: request.PKVLAUE ?? '',
  EDIT_FLAG: request.EDIT_FLAG ?? '',
});

/** A record of a look-up: column to text, in the order of the columns. */
export type PophelpRow = Record<string, string>;

/** Answer to a look-up: `ACTION=AUTO_SEARCH_POPHELP` for typed text, `OBJ_POPHELP` for all records. */
export interface PophelpAnswer {
  title: string;
  /** Column whose text goes into the field, counted from 1. */
  defaultCol: number;
  /** Several records may be chosen. */
  multiple: boolean;
  /** Column with the address of a record's picture; empty when there is none. */
  thumbImageCol: string;
  thumbAltCol: string;
  rows: PophelpRow[];
}

/** Returns how the definition wants the records to be shown. */
const displayOf = (definition: Partial<PophelpMetadata>): Omit<PophelpAnswer, 'rows'> => ({
  title: definition.msgTitle ?? '',
  defaultCol: Math.max(1, parseInt(definition.defaultCol ?? '', 10) || 1),
  multiple: parseInt(definition.multiOpt ?? '', 10) > 0,
  thumbImageCol: definition.thumbImageCol ?? '',
  thumbAltCol: definition.thumbAltCol ?? '',
});
export const plainPophelpAnswer = displayOf({});

export function writePophelpAnswer(answer: Partial<PophelpAnswer>): string {
  const { title, defaultCol, multiple, thumbImageCol, thumbAltCol, rows = [] } = { ...plainPophelpAnswer, ...answer };
  const elements = (values: Record<string, string | number>) =>
    Object.entries(values)
      .map(([name, value]) => xmlElement(name, {}, String(value)))
      .join('');
  const metadata = elements({
    MSG_TITLE: title,
    DEFAULT_COL: defaultCol,
    MULTIPLE_OPT: multiple ? 1 : 0,
    THUMB_IMAGE_COL: thumbImageCol,
    THUMB_ALT_COL: thumbAltCol,
  });
  const details = rows.map((row) => `<DETAIL>${elements(row)}</DETAIL>`).join('');
  return `<DOCUMENTROOT><METADATA>${metadata}</METADATA><GROUP0><HEADER0>${details}</HEADER0></GROUP0></DOCUMENTROOT>`;
}

const childrenNamed = (parents: Element[], name: string) =>
  parents.flatMap((parent) => [...parent.children].filter(({ tagName }) => tagName === name));

/** Gives all rows the same columns, because a look-up counts them by their place. Rows may lack empty columns. */
function alignColumns(rows: PophelpRow[]): PophelpRow[] {
  const counts = rows.map((row) => Object.keys(row).length);
  const longest = rows[counts.indexOf(Math.max(...new Set(counts)))] ?? {};
  const names = [...new Set([longest, ...rows].flatMap((row) => Object.keys(row)))];
  if (counts.every((count) => count === names.length)) return rows;
  return rows.map((row) => Object.fromEntries(names.map((name) => [name, row[name] ?? ''])));
}

/**
 * Reads the rows of a data model. They may have their key and name once more, as `id` and `value`, for lists. These are
 * left out if another column has the same texts in all rows; otherwise they are columns of their own.
 */
function readModelRows(details: readonly unknown[]): PophelpRow[] {
  const rows = alignColumns(
    details.map((detail) =>
      Object.fromEntries(Object.entries(detail ?? {}).map(([column, text]) => [column, checkNull(text)])),
    ),
  );
  const listNames = ['id', 'value'];
  const others = Object.keys(rows[0] ?? {}).filter((name) => !listNames.includes(name));
  const repeated = listNames.filter((name) => others.some((other) => rows.every((row) => row[name] === row[other])));
  if (!repeated.length) return rows;
  return rows.map((row) => Object.fromEntries(Object.entries(row).filter(([name]) => !repeated.includes(name))));
}

/**
 * Reads the records of a look-up: the server's XML, or the JSON of a data model (`{"DETAILS": [{…}]}` or a bare list).
 * The definition tells how to show them, unless the text does. Throws when the text is neither.
 */
export function readPophelpAnswer(text: string, definition: Partial<PophelpMetadata> = {}): PophelpAnswer {
  if (!/^\s*</.test(text)) {
    const data = JSON.parse(text) as { DETAILS?: unknown } | null;
    const details = Array.isArray(data) ? data : data?.DETAILS;
    if (!Array.isArray(details)) throw new Error('no DETAILS');
    return { ...displayOf(definition), rows: readModelRows(details) };
  }
  const root = parseXml(text).documentElement;
  if (root.tagName !== 'DOCUMENTROOT') throw new Error('no records');
  const metadata = childrenNamed([root], 'METADATA')[0];
  const textOf = (field: Field) =>
    checkNull(metadata?.getElementsByTagName(elementName(field))[0]?.textContent) || definition[field];
  return {
    ...displayOf({
      msgTitle: textOf('msgTitle'),
      defaultCol: textOf('defaultCol'),
      multiOpt: textOf('multiOpt'),
      thumbImageCol: textOf('thumbImageCol'),
      thumbAltCol: textOf('thumbAltCol'),
    }),
    rows: alignColumns(
      childrenNamed(childrenNamed(childrenNamed([root], 'GROUP0'), 'HEADER0'), 'DETAIL').map((detail) =>
        Object.fromEntries([...detail.children].map(({ tagName, textContent }) => [tagName, textContent ?? ''])),
      ),
    ),
  };
}
