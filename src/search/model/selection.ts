import {
  passesFilter,
  readExpression,
  valueReaderOf,
  type ColumnInfo,
  type FilterCondition,
  type QuickFilter,
} from '../../contract/index.ts';
import { FeedMatchType, matches, type FeedRow, type OptionsOf } from '../../objects/index.ts';
import { datePattern } from './calendar.ts';

/** The user's choices in the smart filter. */
export interface Selection {
  /** Values by column. */
  values: Readonly<Record<string, readonly string[]>>;
  /** Names of expressions that must hold. */
  conditions: readonly string[];
  tags: readonly string[];
  /** Words that a row must hold. */
  text: string;
}
export const nothing: Selection = { values: {}, conditions: [], tags: [], text: '' };

export const countOf = ({ values, conditions, tags, text }: Selection): number =>
  Object.values(values).flat().length + conditions.length + tags.length + (text ? 1 : 0);

/** What a feed opens with: the saved values of columns, and the expressions that are enabled by default. */
export const defaultsOf = (filters: readonly QuickFilter[]): Selection => ({
  ...nothing,
  values: Object.fromEntries(
    filters.filter(({ type, values }) => type === 'C' && values.length).map(({ column, values }) => [column, values]),
  ),
  conditions: filters.filter(({ type, isDefault }) => type === 'E' && isDefault).map(({ name }) => name),
});

/** A selection without the choices of removed filters, which would hide rows for no visible reason. */
export const keepOffered = (selection: Selection, filters: readonly QuickFilter[]): Selection => {
  const isOffered = (type: QuickFilter['type'], key: 'column' | 'name', value: string) =>
    filters.some((filter) => filter.type === type && filter[key] === value);
  return {
    ...selection,
    values: Object.fromEntries(Object.entries(selection.values).filter(([column]) => isOffered('C', 'column', column))),
    conditions: selection.conditions.filter((name) => isOffered('E', 'name', name)),
  };
};

export interface Known {
  filters: readonly QuickFilter[];
  columnInfo: readonly ColumnInfo[];
  optionsOf: OptionsOf;
  tagsOf(row: FeedRow): readonly string[];
}

/** Tests a row of the device by columns' physical names. */
export function compileConditions(
  columnInfo: readonly ColumnInfo[],
  conditions: readonly FilterCondition[],
): (row: FeedRow) => boolean {
  const columns = new Map(
    columnInfo.map(({ physicalName, logicalName, type }) => [
      physicalName.toUpperCase(),
      { name: logicalName, read: valueReaderOf(type, datePattern()) },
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
 * Tests rows by a selection. A row needs one of the chosen values of each column, one of the chosen tags, and must
 * meet all conditions.
 */
export function compileSelection(selection: Selection, known: Known): (row: FeedRow) => boolean {
  const { filters, columnInfo, optionsOf, tagsOf } = known;
  const tests: ((row: FeedRow) => boolean)[] = [];
  for (const [column, wanted] of Object.entries(selection.values))
    if (wanted.length) tests.push(({ values }) => wanted.includes(values[column]?.trim() ?? ''));
  for (const name of selection.conditions) {
    const expression = filters.find((filter) => filter.type === 'E' && filter.name === name)?.values[0];
    if (expression) tests.push(compileConditions(columnInfo, readExpression(expression)));
  }
  if (selection.tags.length) tests.push((row) => tagsOf(row).some((tag) => selection.tags.includes(tag)));
  for (const word of selection.text.split(/\s+/).filter(Boolean))
    tests.push(matches('', word, FeedMatchType.contains, optionsOf));
  return (row) => tests.every((test) => test(row));
}

export interface OfferedValue {
  value: string;
  text: string;
  /** Number of rows with this value. */
  count: number;
}

/** The values of a column to choose from, sorted by their texts. Chosen ones stay when no row has them any more. */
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
