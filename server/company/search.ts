import { parseDate } from '../../src/base/index.ts';
import {
  passesFilter,
  readQuery,
  valueReaderOf,
  type ColumnInfo,
  type FeedArgument,
  type FeedSettings,
  type QuickFilter,
  type RowValues,
  type SavedFilter,
  type SearchArgument,
} from '../../src/contract/index.ts';
import type { Column, SuiteObject } from './definitions.ts';
import type { Company, User } from './index.ts';
import { datePattern } from './samples.ts';

/** Filters, settings and earlier searches of all users. The keys of the first three are "MAYA sales_order". */
interface SearchState {
  saved: Map<string, SavedFilter[]>;
  settings: Map<string, FeedSettings>;
  /** Searched texts, the latest first. */
  searches: Map<string, string[]>;
  /** Tag ids by user, reference series and record. */
  tags: Map<string, Map<string, Map<string, string[]>>>;
}
const states = new WeakMap<Company, SearchState>();

export function searchStateOf(company: Company): SearchState {
  let state = states.get(company);
  if (!state) {
    state = { saved: new Map(), settings: new Map(), searches: new Map(), tags: new Map() };
    states.set(company, state);
  }
  return state;
}

const keyOf = (user: User, objName: string) => `${user.code} ${objName}`;
function getOrCreate<Value>(map: Map<string, Value>, key: string, create: () => Value): Value {
  if (!map.has(key)) map.set(key, create());
  return map.get(key)!;
}

/** Columns of a feed's rows. Filters name them as columns of the table H: "H.CUST_CODE". */
const feedColumns = ({ forms }: SuiteObject): Column[] => forms[0]!.columns.filter(({ edit }) => edit !== 'attach');
export const physicalNameOf = ({ name }: Pick<Column, 'name'>): string => `H.${name.toUpperCase()}`;

export const columnInfoOf = (object: SuiteObject): Partial<ColumnInfo>[] =>
  feedColumns(object)
    .filter(({ hidden, label }) => !hidden && label)
    .map((column) => ({
      displayName: column.label,
      logicalName: column.name,
      physicalName: physicalNameOf(column),
      type: column.type,
    }));

const periodArguments: Partial<SearchArgument>[] = [
  { name: 'from_date', label: 'From', type: 'date', period: 'from', required: 'Y' },
  { name: 'to_date', label: 'To', type: 'date', period: 'to', required: 'Y' },
];
/** Search arguments of an object. An object with a period has two more: the first and the last day. */
export const searchArgumentsOf = ({ period, searchArguments = [] }: SuiteObject): Partial<SearchArgument>[] => [
  ...(period ? periodArguments : []),
  ...searchArguments,
];

/**
 * Returns a test for rows that match a feed's query and arguments. Throws for an invalid query or an unknown column.
 */
export function compileSearch(
  object: SuiteObject,
  query: string,
  feedArguments: FeedArgument[],
): (head: RowValues) => boolean {
  const columns = new Map(
    feedColumns(object).map((column) => [
      physicalNameOf(column),
      { name: column.name, read: valueReaderOf(column.type ?? 'char', datePattern) },
    ]),
  );
  const filters = readQuery(query);
  for (const { column } of filters.flat())
    if (!columns.has(column.toUpperCase())) throw new Error(`${column} is no column of ${object.title}.`);
  const periodTexts = ['from_date', 'to_date'].map(
    (name) => feedArguments.find((argument) => argument.name === name)?.value ?? '',
  );
  const [from, to] = periodTexts.map((text) => (text ? parseDate(text, datePattern).getTime() : null));
  const requestedValues = (object.searchArguments ?? []).map(({ name = '' }) => {
    const value = feedArguments.find((argument) => argument.name === name)?.value ?? '';
    return { name, values: value.split(',').filter(Boolean) };
  });
  return (head) => {
    if (requestedValues.some(({ name, values }) => values.length && !values.includes(head[name] ?? ''))) return false;
    const day = object.period && head[object.period.column];
    const time = day ? parseDate(day, datePattern).getTime() : 0;
    if (day && ((from && time < from) || (to && time > to))) return false;
    const valueOf = (column: string) => {
      const { name, read } = columns.get(column.toUpperCase())!;
      return { text: head[name] ?? '', read };
    };
    return filters.every((filter) => passesFilter(filter, valueOf));
  };
}

export const savedFiltersOf = (company: Company, user: User, object: SuiteObject): SavedFilter[] =>
  getOrCreate(searchStateOf(company).saved, keyOf(user, object.name), () =>
    object.name === 'sales_order'
      ? [
          { name: 'Large ones', expression: " H.TOTAL > '1000' ", isDefault: false },
          { name: 'Of a customer?', expression: " H.CUST_CODE = '?' ", isDefault: false },
        ]
      : structuredClone(object.savedFilters ?? []),
  );

const tags: FeedSettings['tags'] = [
  { id: '1', description: 'Call back', colour: 'red' },
  { id: '2', description: 'Waiting for a reply', colour: 'yellow' },
  { id: '3', description: 'Important', colour: 'purple' },
  { id: '4', description: 'Settled', colour: 'green' },
];

/** A user's settings for the feed of an object. At first they filter by the columns that have options. */
export const settingsOf = (company: Company, user: User, object: SuiteObject): FeedSettings =>
  getOrCreate(searchStateOf(company).settings, keyOf(user, object.name), () => ({
    tags: structuredClone(tags),
    filters: object.forms.flatMap(({ columns }, index) =>
      columns
        .filter(({ options, hidden }) => options && !hidden)
        .map(({ name, label }): QuickFilter => {
          const form = { formNo: index + 1, choice: 'many', isDefault: false } as const;
          return { ...form, name: label, type: 'C', column: name, values: [] };
        }),
    ),
  }));

export const topSearchesOf = (company: Company, user: User, objName: string): string[] =>
  getOrCreate(searchStateOf(company).searches, keyOf(user, objName), () => []);

/** Tag ids of a user by series and record. At first the order DO-1001 is tagged as important. */
export const tagsOf = (company: Company, user: User): Map<string, Map<string, string[]>> =>
  getOrCreate(searchStateOf(company).tags, user.code, () => new Map([['D-ORD', new Map([['DO-1001', ['3']]])]]));
