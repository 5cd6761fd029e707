import {
  compileAssignment,
  compileCondition,
  messageOf,
  pageStore,
  writeLog,
  type Scope,
} from '../../../../base/index.ts';
import type { Aggregation, CardRow, DashboardRow, DataFormat } from '../../../../contract/index.ts';
import { page, userName } from '../../../core/page.ts';
import { getSVGImage } from '../../engine/pictures.ts';
import { columnIn, readFigure, textIn, valueIn } from '../../engine/rows.ts';

// Functions that shape the rows of a board's panels. Names in capitals are given by the suite.

/** Rows that belong together. Aggregates of the group are written into its first row. */
export type Group = DashboardRow[];
type RowOrGroup = DashboardRow | Group;

/** Names of a list of columns, each once: "AMT, QTY,". */
const columnsOf = (list = ''): string[] => [
  ...new Set(
    list
      .split(',')
      .map((name) => name.trim())
      .filter(Boolean),
  ),
];

/** A value as the whole number that totals and averages count; 0 for a value that is no figure. */
export const getIntValue = (value: unknown): number => Math.round(readFigure(value)) || 0;

/** A copy of plain data. A value that cannot be written as JSON is returned itself. */
export function DEEP_CLONE<Value>(value: Value): Value {
  try {
    return JSON.parse(JSON.stringify(value)) as Value;
  } catch {
    return value;
  }
}

/** Groups the rows that agree in the columns, in the order in which they first appear. */
export function GROUP_BY_KEYS(rows: DashboardRow[], groupBy: string): Group[] {
  const columns = columnsOf(groupBy);
  const groups = new Map<string, Group>();
  for (const row of rows) {
    const key = columns.map((column) => textIn(row, column)).join('\0');
    const group = groups.get(key);
    if (group) group.push(row);
    else groups.set(key, [row]);
  }
  return [...groups.values()];
}

/** Writes a value for each column into the first row of a group. All are computed before the first is written. */
function aggregate(group: Group, keys: string, valueOf: (group: Group, column: string) => unknown): DashboardRow {
  const first = group[0] ?? {};
  const values = columnsOf(keys).map((column) => [columnIn(first, column), valueOf(group, column)]);
  return Object.assign(first, Object.fromEntries(values));
}

const totalOf = (rows: DashboardRow[], column: string): number =>
  rows.reduce((total, row) => total + getIntValue(valueIn(row, column)), 0);
const meanOf = (rows: DashboardRow[], column: string): number =>
  rows.length ? getIntValue(totalOf(rows, column) / rows.length) : 0;

interface Aggregate {
  /** With `returnRows`, returns the elements themselves. The first row of each group has the results. */
  (elements: RowOrGroup[], keys: string, returnRows: true): RowOrGroup[];
  /** Returns one row for each group. */
  (groups: Group[], keys: string): DashboardRow[];
  /** Returns the result for the first column of plain rows. */
  (rows: DashboardRow[], keys: string): number;
}
const aggregateBy = (valueOf: (rows: DashboardRow[], column: string) => number) =>
  ((elements: RowOrGroup[], keys: string, returnRows = false) => {
    const groups = elements.filter((element): element is Group => Array.isArray(element));
    const summaries = groups.map((group) => ({ ...aggregate(group, keys, valueOf) }));
    if (returnRows) return elements;
    if (groups.length) return summaries;
    const [column] = columnsOf(keys);
    return column ? valueOf(elements as DashboardRow[], column) : 0;
  }) as Aggregate;

export const SUM = aggregateBy(totalOf);
export const AVERAGE = aggregateBy(meanOf);

/**
 * Writes the least or greatest figure of each group into its first row, as it is written in the data; 0 without one.
 */
export function MINMAX(groups: RowOrGroup[], keys: string, mode: 'MIN' | 'MAX'): RowOrGroup[] {
  const sign = mode === 'MAX' ? 1 : -1;
  for (const group of groups)
    if (Array.isArray(group))
      aggregate(group, keys, (rows, column) => {
        const values = rows.map((row) => valueIn(row, column)).filter((value) => !Number.isNaN(readFigure(value)));
        return values.length
          ? values.reduce((best, value) => (sign * (readFigure(value) - readFigure(best)) > 0 ? value : best))
          : 0;
      });
  return groups;
}

export function COUNT(groups: RowOrGroup[], keys: string): RowOrGroup[] {
  for (const group of groups) if (Array.isArray(group)) aggregate(group, keys, ({ length }) => length);
  return groups;
}

const aggregations: [keyof Aggregation, (groups: Group[], keys: string) => unknown][] = [
  ['SUM', (groups, keys) => SUM(groups, keys, true)],
  ['AVG', (groups, keys) => AVERAGE(groups, keys, true)],
  ['MIN', (groups, keys) => MINMAX(groups, keys, 'MIN')],
  ['MAX', (groups, keys) => MINMAX(groups, keys, 'MAX')],
  ['COUNT', COUNT],
];

/** One row for each group. Aggregations read the rows as they came; of two for one column the later one counts. */
export function APPLY_AGGREGATION(rows: DashboardRow[], groupBy: string, request: Aggregation): DashboardRow[] {
  const groups = GROUP_BY_KEYS(rows, groupBy);
  const results = groups.map(([first]) => DEEP_CLONE(first!));
  for (const [name, apply] of aggregations) {
    const keys = request[name];
    if (!keys) continue;
    const copies = groups.map(([first, ...others]) => [{ ...first }, ...others]);
    apply(copies, keys);
    results.forEach((result, index) => {
      for (const key of columnsOf(keys)) result[columnIn(result, key)] = valueIn(copies[index]![0]!, key);
    });
  }
  return results.length ? results : rows;
}

/** The whole number that a value begins with: 1200 for "1,200", 12 for "12 pieces". */
function leadingNumber(value: unknown): number {
  const figure = readFigure(value);
  return Number.isNaN(figure) ? parseInt(String(value ?? ''), 10) : Math.trunc(figure);
}

const collator = new Intl.Collator('en', { numeric: true });

/**
 * Sorts a copy. Numbers go down unless the order is "ASC"; dates, which are written as numbers, and texts go up. Rows
 * without a number are the last.
 */
export function SORT_BY(rows: DashboardRow[], column: string, type = '', order = ''): DashboardRow[] {
  if (type !== 'number' && type !== 'date')
    return rows.toSorted((one, other) => collator.compare(textIn(one, column), textIn(other, column)));
  const sign = type === 'date' || order === 'ASC' ? 1 : -1;
  const sortKeyOf = (row: DashboardRow) => {
    const number = leadingNumber(valueIn(row, column));
    return Number.isNaN(number) ? Infinity : sign * number;
  };
  return rows
    .map((row) => ({ row, key: sortKeyOf(row) }))
    .sort((one, other) => (one.key === other.key ? 0 : one.key - other.key))
    .map(({ row }) => row);
}

/**
 * The signed-in user's place among others, by score: "2:3" gives the two rows above the user's own and the three
 * below. Beyond the ends of the list stand empty rows, so that a leaderboard keeps its height. Equal scores share a
 * rank, unless the ranks are sequential. A user who is not in the list counts as standing above its first row.
 */
export function RANK(
  rows: DashboardRow[],
  scoreColumn: string,
  userColumn: string,
  window = '',
  isSequential = false,
): DashboardRow[] {
  const [before, after] = window.includes(':')
    ? window.split(':').map((count) => parseInt(count, 10) || 0)
    : [0, rows.length];
  const ranked = SORT_BY(rows, scoreColumn, 'number', 'DESC');
  let [rank, lastScore] = [0, ''];
  ranked.forEach((row, index) => {
    const score = textIn(row, scoreColumn);
    if (isSequential || !index || score !== lastScore) rank = index + 1;
    lastScore = score;
    row.rank = rank;
  });
  const user = userName();
  const userIndex = ranked.findIndex((row) => textIn(row, userColumn).trim() === user);
  const result: DashboardRow[] = [];
  for (let index = userIndex - before!; index <= userIndex + after!; index++) {
    const row = ranked[index];
    // By this image, the user's own row shows his photo, and all others show the same drawing of a person.
    result.push(row ? Object.assign(row, { image: index === userIndex ? `USER:${user}` : 'USER_STATIC' }) : {});
  }
  return result;
}

const userMark = 'USER:';

function findImage(row: CardRow): string | undefined {
  const { image, image_column: column = '', thumb_obj: object } = row;
  if (!image && column) {
    if (column.includes(userMark)) return page.getUserImage(textIn(row, column.replace(userMark, '')));
    return object ? page.getResourceImage(object, textIn(row, column)) : textIn(row, column);
  }
  if (image === 'USER_STATIC') return getSVGImage('avatar.svg');
  return image?.includes(userMark) ? page.getUserImage(image.replace(userMark, '')) : image;
}

/** Writes the addresses of a row's pictures into the row. */
export function updateImage<Row extends CardRow>(row: Row): Row {
  const image = findImage(row);
  if (image !== undefined) row.image = image;
  if (row.alt_image_column) row.alt_image = getSVGImage(textIn(row, row.alt_image_column));
  return row;
}

type Rule = [holds: (scope: Scope) => boolean, steps: ((scope: Scope) => void)[]];
/** Compiled rules, by the list in the metadata. They are dropped with the metadata of a closed dashboard. */
const compiledRules = new WeakMap<readonly DataFormat[], Rule[]>();
function rulesOf(formats: readonly DataFormat[]): Rule[] {
  let rules = compiledRules.get(formats);
  if (!rules) {
    rules = formats
      .filter((format) => format?.formatCondition)
      .map(({ formatCondition, formatExpressions = [] }) => [
        compileCondition(formatCondition),
        formatExpressions.map(compileAssignment),
      ]);
    compiledRules.set(formats, rules);
  }
  return rules;
}

/** Changes data, a row or all of them, by the rules of a component. */
export function formatData<Data>(data: Data, component_config: { dataFormats?: DataFormat[] }): Data {
  const { dataFormats } = component_config;
  if (!dataFormats) return data;
  const scope = { data, component_config };
  for (const [holds, steps] of rulesOf(dataFormats)) if (holds(scope)) for (const run of steps) run(scope);
  return data;
}

/**
 * Puts a value of web storage into a card, filled up with blanks to ten characters. Without a stored value, the card's
 * own column of that name is used.
 */
export function updateStorageValue(card: CardRow | undefined): void {
  if (!card) return;
  try {
    const { _STORAGE_KEY: key = '', _OBJECT_KEY: column } = card;
    const stored = pageStore().getItem(key);
    const value = stored === null || stored === 'null' ? card[key] : stored;
    if (column && typeof value === 'string') card[column] = value.padEnd(10);
  } catch (error) {
    writeLog(`updateStorageValue :: exception ${messageOf(error)}`);
  }
}

/** Follows a banner: an address opens in the browser, and an object's name its list. */
export function openBannerLink(link: string): void {
  if (/^https?:\/\//i.test(link)) window.open(link, '_blank', 'noopener');
  else void page.openList(link);
}
