import { parseDate } from '../base/index.ts';
import { attributeRecord } from './records.ts';

/**
 * Filters of a feed are written in a small language: conditions, each joined to the next one. ` H.TOTAL > '100' AND
 * H.CITY IN ('Norwick','Salt Quay') `. Settled:
 *
 * - Columns have their physical names, which come with `OBJ_DETAILS` (`ColumnInfo`).
 * - Every value is quoted, with its own quotes written twice. A value that is "?" is asked for when the filter is used.
 * - AND binds more closely than OR. The query of a feed (`ADV_QRY`) holds the filters in use: "(…)And(…)".
 * - Texts compare in any letter case, days in the pattern in which the feed shows them.
 */
export const filterOperators = [
  '=',
  '>',
  '<',
  '>=',
  '<=',
  '!=',
  'LIKE ENDS WITH',
  'LIKE STARTS WITH',
  'CONTAINS',
  'IN',
  'BETWEEN',
] as const;
/** "LIKE" alone is an exact match. The app does not offer it, but filters may hold it. */
export type FilterOperator = (typeof filterOperators)[number] | 'LIKE';

export interface FilterCondition {
  /** Physical name. */
  column: string;
  operator: FilterOperator;
  /** The two ends of a BETWEEN, the items of an IN, else one. */
  values: string[];
  /** Joins the condition to the next one. */
  joint: '' | 'AND' | 'OR';
}

/**
 * A column that a filter can name: `displayName` is for the user, `logicalName` the column of the feed's rows, and
 * `physicalName` that of the database, "H.TOTAL". Only columns with a "." in the last one are offered.
 */
const blankColumn = { displayName: '', logicalName: '', physicalName: '', type: 'char', computeString: '' };
export type ColumnInfo = typeof blankColumn;
export const ColumnInfo = attributeRecord('ColumnInfo', blankColumn);

const quoted = (text: string) => `'${text.replaceAll("'", "''")}'`;

const operatorWriters: Record<FilterOperator, [operator: string, value: (values: string[]) => string]> = {
  '=': ['=', ([value = '']) => quoted(value)],
  '>': ['>', ([value = '']) => quoted(value)],
  '<': ['<', ([value = '']) => quoted(value)],
  '>=': ['>=', ([value = '']) => quoted(value)],
  '<=': ['<=', ([value = '']) => quoted(value)],
  '!=': ['!=', ([value = '']) => quoted(value)],
  LIKE: ['LIKE', ([value = '']) => quoted(value)],
  'LIKE ENDS WITH': ['LIKE', ([value = '']) => quoted(`%${value}`)],
  'LIKE STARTS WITH': ['LIKE', ([value = '']) => quoted(`${value}%`)],
  CONTAINS: ['LIKE', ([value = '']) => quoted(`%${value}%`)],
  IN: ['IN', (values) => `(${values.map(quoted).join(',')})`],
  BETWEEN: ['BETWEEN', ([from = '', to = '']) => `${quoted(from)} AND ${quoted(to)}`],
};

type Joints = Record<FilterCondition['joint'], string>;
const capitals: Joints = { '': '', AND: 'AND', OR: 'OR' };
/** Joints as the search menu writes them. */
export const wordJoints: Joints = { '': '', AND: 'And', OR: 'Or' };

/** Writes conditions as a text. Throws for an invalid name of a column. */
export function writeExpression(conditions: readonly FilterCondition[], joints = capitals): string {
  return conditions
    .map(({ column, operator, values, joint }) => {
      if (!/^[\w.$#]+$/.test(column)) throw new Error(`"${column}" is no column.`);
      const [symbol, valueOf] = operatorWriters[operator];
      return ` ${column} ${symbol} ${valueOf(values)} ${joints[joint]}`;
    })
    .join('');
}

const literal = "'(?:[^']|'')*'";
const condition = new RegExp(
  `\\s*([\\w.$#]+)\\s+(<=|>=|!=|<>|=|<|>|LIKE|IN|BETWEEN)\\s*` +
    `(\\(\\s*${literal}(?:\\s*,\\s*${literal})*\\s*\\)|${literal}(?:\\s+AND\\s+${literal})?)\\s*(AND|OR)?\\s*`,
  'iy',
);
const likePatterns: [pattern: RegExp, operator: FilterOperator][] = [
  [/^%([^]*)%$/, 'CONTAINS'],
  [/^%([^]*)$/, 'LIKE ENDS WITH'],
  [/^([^]*)%$/, 'LIKE STARTS WITH'],
];

function readCondition([, column = '', symbol = '', valueList = '', joint = '']: RegExpExecArray): FilterCondition {
  const literals = valueList.match(new RegExp(literal, 'g')) ?? [];
  const values = literals.map((text) => text.slice(1, -1).replaceAll("''", "'"));
  const found = { column, joint: joint.toUpperCase() as FilterCondition['joint'] };
  const operator = (symbol === '<>' ? '!=' : symbol.toUpperCase()) as FilterOperator;
  const [first = ''] = values;
  if (operator === 'LIKE')
    for (const [pattern, like] of likePatterns) {
      const [, value] = pattern.exec(first) ?? [];
      if (value !== undefined) return { ...found, operator: like, values: [value] };
    }
  // BETWEEN with one value, "?", asks for both ends.
  if (operator === 'BETWEEN' && values.length === 1) values.push(first);
  return { ...found, operator, values };
}

/** Whether the user enters this value when he uses the filter. */
export const isPrompt = (value: string): boolean => value === '?';

/** Returns the conditions whose values the user enters when he uses the filter, one entry for each such value. */
export const promptsOf = (conditions: readonly FilterCondition[]): FilterCondition[] =>
  conditions.flatMap((condition) => condition.values.filter(isPrompt).map(() => condition));

/** Returns the entries of a list that was typed with commas. */
export const entriesOf = (text: string): string[] =>
  text
    .split(',')
    .map((entry) => entry.trim())
    .filter(Boolean);

/** Reads conditions from a position of the text on. `end` is the position behind them. */
function readFrom(text: string, from: number): [conditions: FilterCondition[], end: number] {
  const conditions: FilterCondition[] = [];
  let end = from;
  do {
    condition.lastIndex = end;
    const match = condition.exec(text);
    if (!match) throw new Error(`This filter cannot be read: ${text}`);
    conditions.push(readCondition(match));
    end = condition.lastIndex;
  } while (conditions.at(-1)!.joint);
  return [conditions, end];
}

/** Reads the conditions of a filter. Throws when the text is no expression. */
export function readExpression(text: string): FilterCondition[] {
  const [conditions, end] = readFrom(text, 0);
  if (end < text.length) throw new Error(`This filter cannot be read: ${text}`);
  return conditions;
}

export const writeQuery = (filters: readonly FilterCondition[][]): string =>
  filters.map((conditions) => `(${writeExpression(conditions)})`).join('And');

/** Reads the filters of a query, all of which must hold. Throws when the text is no query. */
export function readQuery(text: string): FilterCondition[][] {
  const filters: FilterCondition[][] = [];
  for (let at = 0; at < text.length;) {
    const [open] = /^\s*(?:And\s*)?\(/i.exec(text.slice(at)) ?? [];
    if (!open || /And/i.test(open) !== filters.length > 0) throw new Error(`This query cannot be read: ${text}`);
    const [conditions, end] = readFrom(text, at + open.length);
    if (text[end] !== ')') throw new Error(`This query cannot be read: ${text}`);
    filters.push(conditions);
    at = end + 1;
  }
  return filters;
}

/**
 * Reads a column's texts so that they compare in their own order: days and numbers by size, texts in any letter case.
 */
export type ValueReader = (text: string) => number | string;
const asText = (text: string) => text.trim().toLowerCase();

export function valueReaderOf(type: string, datePattern: string): ValueReader {
  const bySize = (read: (text: string) => number) => (text: string) => {
    try {
      const size = text.trim() ? read(text) : NaN;
      return Number.isNaN(size) ? asText(text) : size;
    } catch {
      return asText(text);
    }
  };
  if (type.startsWith('date'))
    return bySize((text) => parseDate(text.slice(0, datePattern.length), datePattern).getTime());
  return type === 'number' || type === 'decimal' ? bySize((text) => Number(text.replaceAll(',', ''))) : asText;
}

interface Value {
  size: number | string;
  text: string;
}
const blank: Value = { size: '', text: '' };
const isSame = (value: Value, [first = blank]: Value[]) => value.size === first.size;
const tests: Record<FilterOperator, (value: Value, others: Value[]) => boolean> = {
  '=': isSame,
  LIKE: isSame,
  '!=': (value, others) => !isSame(value, others),
  IN: (value, others) => others.some((other) => isSame(value, [other])),
  '>': ({ size }, [first = blank]) => size > first.size,
  '<': ({ size }, [first = blank]) => size < first.size,
  '>=': ({ size }, [first = blank]) => size >= first.size,
  '<=': ({ size }, [first = blank]) => size <= first.size,
  BETWEEN: ({ size }, [from = blank, to = blank]) => size >= from.size && size <= to.size,
  'LIKE ENDS WITH': ({ text }, [first = blank]) => text.endsWith(first.text),
  'LIKE STARTS WITH': ({ text }, [first = blank]) => text.startsWith(first.text),
  CONTAINS: ({ text }, [first = blank]) => text.includes(first.text),
};
/** Operators that can match a row without a value. For all others such a row never passes. */
const emptyValueOperators: FilterOperator[] = ['=', '!=', 'LIKE', 'IN'];

/** Whether a row passes a filter. `valueOf` returns the row's text in a column (by physical name), and its reader. */
export function passesFilter(
  conditions: readonly FilterCondition[],
  valueOf: (column: string) => { text: string; read: ValueReader },
): boolean {
  let group = true;
  for (const { column, operator, values, joint } of conditions) {
    const { text, read } = valueOf(column);
    const comparable = (content: string): Value => ({ size: read(content), text: asText(content) });
    const canPass = text.trim() !== '' || emptyValueOperators.includes(operator);
    group &&= canPass && tests[operator](comparable(text), values.map(comparable));
    if (joint === 'AND') continue;
    if (group) return true;
    group = true;
  }
  return false;
}
