import {
  passesFilter,
  readExpression,
  valueReaderOf,
  type ColumnInfo,
  type FilterCondition,
  type QuickFilter,
} from '../../contract/index.ts';
import { FeedMatchType, matches, type FeedRow, type OptionsOf } from '../../objects/index.ts';
import { serverDatePattern } from './calendar.ts';

/** The user's choices in the smart filter. */
export interface Selection {
  /** Values by column. */
  values: Readonly<Record<string, readonly string[]>>;
  /** Names of the chosen quick filters of type "E". A row must meet the expressions of all of them. */
  expressionNames: readonly string[];
  tags: readonly string[];
  /** Words that a row must contain. */
  text: string;
}
export const emptySelection: Selection = { values: {}, expressionNames: [], tags: [], text: '' };

export const countOf = ({ values, expressionNames, tags, text }: Selection): number =>
  Object.values(values).flat().length + expressionNames.length + tags.length + (text ? 1 : 0);

/**
 * The selection with which a feed opens: the saved values of columns (quick filters of type "C"), and the expressions
 * that are enabled by default (type "E").
 */
export const defaultsOf = (filters: readonly QuickFilter[]): Selection => ({
  ...emptySelection,
  values: Object.fromEntries(
    filters.filter(({ type, values }) => type === 'C' && values.length).map(({ column, values }) => [column, values]),
  ),
  expressionNames: filters.filter(({ type, isDefault }) => type === 'E' && isDefault).map(({ name }) => name),
});

/** Removes choices from a selection whose filters no longer exist. They would hide rows for no visible reason. */
export const keepOffered = (selection: Selection, filters: readonly QuickFilter[]): Selection => {
  const isOffered = (type: QuickFilter['type'], key: 'column' | 'name', value: string) =>
    filters.some((filter) => filter.type === type && filter[key] === value);
  return {
    ...selection,
    values: Object.fromEntries(Object.entries(selection.values).filter(([column]) => isOffered('C', 'column', column))),
    expressionNames: selection.expressionNames.filter((name) => isOffered('E', 'name', name)),
  };
};

/** The list's quick filters, columns, texts of options and tags, by which a selection is tested. */
export interface FilterContext {
  filters: readonly QuickFilter[];
  columnInfo: readonly ColumnInfo[];
  optionsOf: OptionsOf;
  tagsOf(row: FeedRow): readonly string[];
}

/** Returns a test of loaded rows by conditions, which name columns by their physical names. */
export function compileConditions(
  columnInfo: readonly ColumnInfo[],
  conditions: readonly FilterCondition[],
): (row: FeedRow) => boolean {
  const columns = new Map(
    columnInfo.map(({ physicalName, logicalName, type }) => [
      physicalName.toUpperCase(),
      { name: logicalName, read: valueReaderOf(type, serverDatePattern()) },
    ]),
  );
  return ({ values }) =>
    passesFilter(conditions, (physicalName) => {
      const column = columns.get(physicalName.toUpperCase());
      if (!column) throw new Error(`${physicalName} is no column of this list.`);
      return { text: values[column.name] ?? '', read: column.read };
    });
}

/**
 * Returns a test of rows by a selection. A row needs one of the chosen values of each column, one of the chosen tags,
 * and must meet all chosen expressions.
 */
export function compileSelection(selection: Selection, context: FilterContext): (row: FeedRow) => boolean {
  const { filters, columnInfo, optionsOf, tagsOf } = context;
  const tests: ((row: FeedRow) => boolean)[] = [];
  for (const [column, chosenValues] of Object.entries(selection.values))
    if (chosenValues.length) tests.push(({ values }) => chosenValues.includes(values[column]?.trim() ?? ''));
  for (const name of selection.expressionNames) {
    const expression = filters.find((filter) => filter.type === 'E' && filter.name === name)?.values[0];
    if (expression) tests.push(compileConditions(columnInfo, readExpression(expression)));
  }
  if (selection.tags.length) tests.push((row) => tagsOf(row).some((tag) => selection.tags.includes(tag)));
  for (const word of selection.text.split(/\s+/).filter(Boolean))
    tests.push(matches('', word, FeedMatchType.contains, optionsOf));
  return (row) => tests.every((test) => test(row));
}

/** A value of a column that the user can choose. */
export interface OfferedValue {
  value: string;
  text: string;
  /** Number of rows with this value. */
  count: number;
}

/**
 * The values of a column that the user can choose, sorted by their texts. Chosen ones stay, even if no row has them.
 */
export function valuesOf(
  column: string,
  rows: readonly FeedRow[],
  chosen: readonly string[],
  optionsOf: OptionsOf,
): OfferedValue[] {
  const counts = new Map(chosen.map((value) => [value, 0]));
  for (const { values } of rows) {
    const value = values[column]?.trim() ?? '';
    counts.set(value, (counts.get(value) ?? 0) + 1);
  }
  const offered = [...counts].map(([value, count]) => {
    return { value, count, text: optionsOf(column)?.get(value) ?? (value || '(none)') };
  });
  return offered.toSorted((one, other) => one.text.localeCompare(other.text, undefined, { numeric: true }));
}
