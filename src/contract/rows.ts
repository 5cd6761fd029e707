import { escapeXml, parseXml, writeXml, xmlElement } from '../base/index.ts';

/**
 * A transaction on the wire, in every answer and request that carries one, and kept on the device:
 *
 *   <Root><Header><editFlag>E</editFlag></Header><Errors></Errors>
 *     <Detail1 domID="1" dbID="SO-1042"><attribute selected="N" updateFlag="E" status="O" pkNames="order_no"/>
 *       <order_no><![CDATA[SO-1042]]></order_no>…</Detail1>
 *     <Detail2 domID="1">…</Detail2></Root>
 *
 * A column with `visible="0"` has no field in that row.
 *
 * Settled: rows stand under any root (`DocumentRoot` too) and at any depth; an answer may hold rows of several forms,
 * each row whole; `prv_tran_id` holds the key of a transaction that was just saved. Only this module reads and writes
 * this XML. All other code uses rows.
 */
export interface TransactionRow {
  formNo: number;
  /** Number of the row in its form, from 1. */
  domId: number;
  /** Key in the database; empty for a new row. */
  dbId: string;
  /** Whether the row is chosen, in forms that are selections. */
  selected?: 'Y' | 'N';
  state?: RowState;
  /** Text of each column. Names with "~" are companions of a column and never leave the device. */
  values: RowValues;
  /** Columns whose fields do not show in this row, although the layout has them. */
  hidden?: readonly string[];
  /** Tax lines, as the server wrote them. */
  taxes?: string;
}

export type RowValues = Record<string, string>;

/** The row's `attribute` element. */
export interface RowState {
  /** Only for the suite. Whether the user has chosen the row stands in `TransactionRow.selected`. */
  selected: string;
  /** "A" added, "E" edited, "D" deleted, empty when not touched. */
  updateFlag: string;
  /** "N" for a new row, "O" for one that the database knows. */
  status: string;
  /** Columns of the row's key. */
  pkNames: string[];
}

export interface TransactionAnswer {
  editFlag: string;
  /** Key of the transaction that was just saved; empty otherwise. */
  tranId: string;
  rows: TransactionRow[];
}

export const splitKey = (key: string): string[] => key.split(':').filter(Boolean);

const stateAttributes = ['selected', 'updateFlag', 'status', 'pkNames'] as const;

function readState(attribute: (name: string) => string | null | undefined): RowState {
  const [selected = '', updateFlag = '', status = '', pkNames = ''] = stateAttributes.map(
    (name) => attribute(name) ?? '',
  );
  return { selected, updateFlag, status, pkNames: splitKey(pkNames) };
}

/**
 * Reads the `attribute` element from a text, which feed rows and field parameters have under `ATTRIBUTE_NODE`. The text
 * may hold the whole row, which has attributes of the same names.
 */
export function readAttributeNode(text: string): RowState {
  const [element] = /<attribute\b[^>]*>/.exec(text) ?? [text];
  return readState((name) => new RegExp(`\\b${name}\\s*=\\s*(["'])(.*?)\\1`).exec(element)?.[2]);
}

export const writeAttributeNode = (state: RowState, isChanged = false): string =>
  xmlElement('attribute', { IS_CHANGE: isChanged ? 'Y' : null, ...state, pkNames: state.pkNames.join(':') });

function readRow(element: Element, isAnswer: boolean): TransactionRow {
  const row: TransactionRow = {
    formNo: Number(element.tagName.slice('Detail'.length)),
    // A text behind a colon is no part of the number. Tax lines may write the attribute's name in another way.
    domId: parseInt(element.getAttribute('domID') ?? element.getAttribute('domId') ?? '', 10) || 0,
    dbId: element.getAttribute('dbID') ?? '',
    values: {},
  };
  const selected = element.getAttribute('selected');
  if (selected) row.selected = selected === 'Y' ? 'Y' : 'N';
  for (let child = element.firstElementChild; child; child = child.nextElementSibling) {
    const { tagName } = child;
    if (tagName === 'attribute') row.state = readState((name) => child!.getAttribute(name));
    else if (tagName === 'ATTRIBUTE_NODE') row.state = readAttributeNode(child.textContent ?? '');
    else if (tagName === 'Taxes') row.taxes = writeXml(child);
    else {
      const value = child.textContent ?? '';
      // Some servers write an empty column by this word.
      row.values[tagName] = isAnswer && value.trim() === 'null' ? '' : value;
      if (child.getAttribute('visible') === '0') row.hidden = [...(row.hidden ?? []), tagName];
    }
  }
  return row;
}

function collectRows(element: Element, rows: TransactionRow[], isAnswer: boolean): TransactionRow[] {
  if (/^Detail-?\d+$/.test(element.tagName)) rows.push(readRow(element, isAnswer));
  else
    for (let child = element.firstElementChild; child; child = child.nextElementSibling)
      collectRows(child, rows, isAnswer);
  return rows;
}

/** Reads a transaction that the server has answered. Throws when the text is no XML. */
export const readAnsweredTransaction = (text: string): TransactionAnswer => readTransaction(text, true);

/** Reads a transaction as it was sent or stored: texts stay as they were typed. Throws when the text is no XML. */
export function readTransaction(text: string, isAnswer = false): TransactionAnswer {
  const root = parseXml(text).documentElement;
  const textOf = (name: string) => root.getElementsByTagName(name)[0]?.textContent?.trim() ?? '';
  return { editFlag: textOf('editFlag'), tranId: textOf('prv_tran_id'), rows: collectRows(root, [], isAnswer) };
}

/** Writes a row. The rows of a process also name their object (`objName`) and form. */
export function writeRow(
  { formNo, domId, dbId, selected, state, values, hidden, taxes = '' }: TransactionRow,
  objName = '',
): string {
  const fields = Object.entries(values)
    .filter(([name]) => !name.includes('~'))
    .map(([name, value]) => xmlElement(name, { visible: hidden?.includes(name) ? 0 : null }, value));
  const owner = objName ? { objContext: formNo, objName } : {};
  return xmlElement(
    `Detail${formNo}`,
    { ...owner, domID: domId, dbID: dbId, selected },
    { xml: (state ? writeAttributeNode(state) : '') + fields.join('') + taxes },
  );
}

/** Writes a transaction, as the server answers it and as the device stores a form. */
export function writeTransaction({ editFlag, tranId, rows }: Partial<TransactionAnswer>): string {
  const saved = tranId ? xmlElement('prv_tran_id', {}, tranId) : '';
  const head = `<Header><editFlag>${escapeXml(editFlag || 'null')}</editFlag></Header><Errors></Errors>`;
  return `<?xml version='1.0'?><Root>${head}${saved}${(rows ?? []).map((row) => writeRow(row)).join('')}</Root>`;
}

/** Names one field of one row: "Detail2.3.qty". Fields, their inputs and field parameters have this id. */
export interface FieldId {
  formNo: number;
  domId: number;
  name: string;
}
export const writeFieldId = ({ formNo, domId, name }: FieldId): string => `Detail${formNo}.${domId}.${name}`;

/** Reads a field id. Its numbers may begin with zeros, and there may be a text behind the row number: "2:1". */
export function readFieldId(text: string): FieldId | null {
  const [, formNo, domId, name] = /^Detail(-?\d+)\.(\d+)(?::[^.]*)?\.(.+)$/.exec(text) ?? [];
  return formNo && domId && name ? { formNo: Number(formNo), domId: Number(domId), name } : null;
}

/**
 * Returns all values of a row by their field ids, as an editor sends them beside the parameters of a step. Hidden
 * fields store several values joined by "~~", and send them joined by ",". In any other field, "~~" was typed by the
 * user.
 */
export function writeFieldParameters(
  row: TransactionRow,
  isHidden: (name: string) => boolean = () => false,
): [string, string][] {
  const { formNo, domId, state, values } = row;
  const marks = state && {
    ...state,
    pkNames: state.pkNames.join(':'),
    ATTRIBUTE_NODE: writeAttributeNode(state, true),
  };
  // A column may be called "status" too: then it is the column that travels under the name.
  return Object.entries({ domID: String(domId), ...marks, ...values })
    .filter(([name]) => !name.includes('~'))
    .map(([name, value]) => [
      writeFieldId({ formNo, domId, name }),
      isHidden(name) ? value.replaceAll('~~', ',') : value,
    ]);
}

export function readFieldParameters(parameters: Iterable<[string, string]>): TransactionRow[] {
  const rows = new Map<string, TransactionRow>();
  for (const [key, value] of parameters) {
    const field = readFieldId(key);
    if (!field) continue;
    const { formNo, domId, name } = field;
    const rowKey = `${formNo}.${domId}`;
    let row = rows.get(rowKey);
    if (!row) rows.set(rowKey, (row = { formNo, domId, dbId: '', values: {} }));
    if (name === 'ATTRIBUTE_NODE') row.state = readAttributeNode(value);
    else if (name !== 'domID') row.values[name] = value;
  }
  return [...rows.values()];
}
