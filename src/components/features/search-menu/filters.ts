import { parseDate, plainNumber } from '../../../base/index.ts';
import {
  isPrompt,
  entriesOf,
  filterOperators,
  promptsOf,
  readExpression,
  valueReaderOf,
  wordJoints,
  writeExpression,
  type ColumnInfo,
  type FilterCondition,
  type FilterOperator,
  type SavedFilter,
} from '../../../contract/index.ts';

/** A column that a filter can name, with the texts of its codes if it has any. */
export interface FilterColumn extends ColumnInfo {
  options: ReadonlyMap<string, string> | null;
}

/** A filter of the search panel: a permanent one of the object, or one that the user has built. */
export interface SearchFilter {
  id: number;
  name: string;
  /** Expression of a permanent filter, as the server keeps it. */
  savedExpression?: string;
  /** Empty for a permanent filter that cannot be read. */
  conditions: readonly FilterCondition[];
  isTicked: boolean;
  /** One text for each value that the conditions ask for. */
  answers: readonly string[];
}

let lastFilterId = 0;

export const createFilter = (conditions: readonly FilterCondition[], name: string): SearchFilter => ({
  id: ++lastFilterId,
  name,
  conditions,
  isTicked: true,
  answers: promptsOf(conditions).map(() => ''),
});

export function readPermanentFilter({ name, expression, isDefault }: SavedFilter): SearchFilter {
  let conditions: FilterCondition[] = [];
  try {
    conditions = readExpression(expression);
  } catch {
    // An expression that this page cannot read goes to the server as it is.
  }
  const isAsking = promptsOf(conditions).length > 0;
  return { ...createFilter(conditions, name), savedExpression: expression, isTicked: isDefault && !isAsking };
}

/** Columns that the user can choose for a filter: those whose physical name includes a table, "H.ORDER_DATE". */
export const offeredColumns = (columns: readonly FilterColumn[]): FilterColumn[] =>
  columns.filter(({ physicalName }) => physicalName.includes('.'));

/**
 * Finds a column by its physical name. A permanent filter may name one that the object does not list: its values are
 * texts.
 */
export const findColumn = (columns: readonly FilterColumn[], physicalName: string): FilterColumn =>
  columns.find((column) => column.physicalName.toUpperCase() === physicalName.toUpperCase()) ?? {
    ...{ displayName: physicalName, logicalName: physicalName, physicalName },
    ...{ type: 'char', computeString: '', options: null },
  };

export const isDay = ({ type }: Pick<ColumnInfo, 'type'>): boolean => type.startsWith('date');
export const isNumber = ({ type }: Pick<ColumnInfo, 'type'>): boolean => type === 'number' || type === 'decimal';

/** Reads an entered value as the server takes it. Throws, in words for the user, when the column has no such value. */
export function readValue(column: Pick<ColumnInfo, 'type'>, text: string, datePattern: string): string {
  const value = text.trim();
  if (isDay(column)) parseDate(value, datePattern);
  if (!isNumber(column)) return value;
  const number = plainNumber(value);
  if (!/^-?\d*\.?\d+$/.test(number)) throw new Error(`"${value}" is not a number.`);
  return number;
}

/** Reads what stands in the fields of a condition: both ends of a BETWEEN, the entries of an IN, or one value. */
export function readValues(
  column: Pick<ColumnInfo, 'type'>,
  operator: FilterOperator,
  texts: readonly string[],
  datePattern: string,
): string[] {
  const entries = operator === 'IN' ? texts.flatMap(entriesOf) : texts;
  if (!entries.length || entries.some((text) => !text.trim()))
    throw new Error('Please ! Provide Value(s) In The Value Textbox(s)');
  const isPart = operator.includes('LIKE') || operator === 'CONTAINS';
  const values = entries.map((text) => (isPart ? text.trim() : readValue(column, text, datePattern)));
  const [from = '', to = ''] = values.map(valueReaderOf(column.type, datePattern));
  if (operator === 'BETWEEN' && from > to) throw new Error('The second value lies before the first one.');
  return values;
}

/** The condition as the user reads it: "Region = North And". */
export function labelOf(condition: FilterCondition, columns: readonly FilterColumn[]): string {
  const { displayName, options } = findColumn(columns, condition.column);
  const values = condition.values.map((value) => options?.get(value) ?? value);
  const shown = values.join(condition.operator === 'BETWEEN' ? ' and ' : ', ');
  return [displayName, condition.operator, shown, wordJoints[condition.joint]].filter(Boolean).join(' ');
}

/** The expression of a filter. Throws, in words for the user, while an answer is missing or cannot be read. */
export function getFilterExpr(filter: SearchFilter, columns: readonly FilterColumn[], datePattern: string): string {
  const { savedExpression, conditions, answers } = filter;
  if (savedExpression !== undefined && !answers.length) return savedExpression;
  let next = 0;
  const filled = conditions.map((condition) => {
    if (!condition.values.some(isPrompt)) return condition;
    const column = findColumn(columns, condition.column);
    const texts = condition.values.map((value) => (isPrompt(value) ? (answers[next++] ?? '') : value));
    if (texts.some((text) => !text.trim())) throw new Error(`Please enter value for ${column.displayName} field.`);
    return { ...condition, values: readValues(column, condition.operator, texts, datePattern) };
  });
  return writeExpression(filled, wordJoints);
}

/** The query text of the filters that are ticked. */
export function getAdvQuery(
  all: readonly SearchFilter[],
  columns: readonly FilterColumn[],
  datePattern: string,
): string {
  return all
    .filter(({ isTicked }) => isTicked)
    .map((filter) => getFilterExpr(filter, columns, datePattern))
    .filter((expression) => expression.trim())
    .map((expression) => `(${expression})`)
    .join('And');
}

/** A built filter as the filter editor hands it over: one list for each part of the conditions. */
export interface FilterRecord {
  /** The name of the filter: all labels. */
  filterNameArrForExprMap: string;
  /** Labels. */
  filterNamesArrLst: string[];
  /** Logical names. */
  fieldNameArrLst: string[];
  operatorNameArrLst: string[];
  promtValuOptArr: ('Value' | 'Prompt')[];
  /** A text, both ends of a BETWEEN, or the entries of an IN. */
  filterValueArrLst: (string | string[])[];
  /** False for a condition that asks the user for its value. */
  isValueCheckBoxStatusArr: boolean[];
  /** "And" or "Or", by which a condition is joined to the next one; empty for the last. */
  codtnValueArr: string[];
  /** Types of the columns, by logical name. */
  fieldTypeMap: Record<string, string>;
  isDateArr: boolean[];
  /** Numbers of all rows, and the places of the rows that are followed by another one. */
  andOrAddArr: string[];
  indexArrayForPushAndOrAddArr: number[];
  /** Place and name of the filter that this one replaces; null and the empty text for none. */
  selectedInputFieldIndx: number | null;
  editselectedFilterName: string;
}

/** Names the filter that the user removes in the editor. */
export interface RemovalRecord {
  editselectedInputFieldIndx: number;
  editselectedFilterName: string;
}

export function writeFilterRecord(
  conditions: readonly FilterCondition[],
  columns: readonly FilterColumn[],
  replaced: Pick<FilterRecord, 'selectedInputFieldIndx' | 'editselectedFilterName'>,
): FilterRecord {
  const usedColumns = conditions.map(({ column }) => findColumn(columns, column));
  const labels = conditions.map((condition) => labelOf(condition, columns));
  const isAsking = conditions.map((condition) => promptsOf([condition]).length > 0);
  return {
    ...replaced,
    filterNameArrForExprMap: labels.join(' '),
    filterNamesArrLst: labels,
    fieldNameArrLst: usedColumns.map(({ logicalName }) => logicalName),
    operatorNameArrLst: conditions.map(({ operator }) => operator),
    promtValuOptArr: isAsking.map((asks) => (asks ? 'Prompt' : 'Value')),
    filterValueArrLst: conditions.map(({ values }, at) =>
      isAsking[at] ? '' : values.length > 1 ? values : (values[0] ?? ''),
    ),
    isValueCheckBoxStatusArr: isAsking.map((asks) => !asks),
    codtnValueArr: conditions.map(({ joint }) => wordJoints[joint]),
    fieldTypeMap: Object.fromEntries(usedColumns.map(({ logicalName, type }) => [logicalName, type])),
    isDateArr: usedColumns.map(isDay),
    andOrAddArr: conditions.map((_, at) => String(at)),
    indexArrayForPushAndOrAddArr: conditions.flatMap(({ joint }, at) => (joint ? [at] : [])),
  };
}

/** Values of a condition that asks the user for them: a "?" for each. */
export const promptValuesOf = (operator: FilterOperator): string[] => (operator === 'BETWEEN' ? ['?', '?'] : ['?']);

/** Reads the conditions of a built filter. Throws for a column or an operator that is not offered. */
export function readFilterRecord(record: FilterRecord, columns: readonly FilterColumn[]): FilterCondition[] {
  return record.fieldNameArrLst.map((name, at) => {
    const column = offeredColumns(columns).find(({ logicalName }) => logicalName === name);
    const operator = filterOperators.find((one) => one === record.operatorNameArrLst[at]);
    if (!column || !operator) throw new Error('No Filter Expression Is Created !');
    const isAsking = record.promtValuOptArr[at] === 'Prompt';
    const values = isAsking ? promptValuesOf(operator) : [record.filterValueArrLst[at] ?? ''].flat();
    const joint = (record.codtnValueArr[at] ?? '').toUpperCase() as FilterCondition['joint'];
    return { column: column.physicalName, operator, values, joint };
  });
}
