import { parseDate, VeltoConstants } from '../base/index.ts';
import type { RowValues } from '../contract/index.ts';
import type { OptionsOf } from './titles.ts';

/** A row of a list, as far as `FeedsManager` reads it. */
export interface Feed {
  values: RowValues;
  /** Whether the row is chosen, in a list from which the user chooses rows. */
  selected?: 'Y' | 'N';
}

export const FeedMatchType = { contains: 0, equals: 1, startsWith: 2 } as const;
export type FeedMatchType = (typeof FeedMatchType)[keyof typeof FeedMatchType];

/** "S" selected rows, "U" unselected ones, "A" all. */
export type FeedSelectionMode = 'S' | 'U' | 'A';

/**
 * Tests rows for a value in one of the columns, a list with commas; an empty list searches all columns. Letter case
 * counts only for the match type "equals".
 */
export function matches(
  columns: string,
  value: string,
  type: FeedMatchType,
  optionsOf?: OptionsOf,
): (feed: Feed) => boolean {
  const upperCaseValue = value.toUpperCase();
  const fits = {
    [FeedMatchType.contains]: (text: string) => text.toUpperCase().includes(upperCaseValue),
    [FeedMatchType.equals]: (text: string) => text === value,
    [FeedMatchType.startsWith]: (text: string) => text.toUpperCase().startsWith(upperCaseValue),
  }[type];
  const names = columns.split(',').map((name) => name.trim());
  const searchesAllColumns = names.includes('');
  return ({ values }) =>
    (searchesAllColumns ? Object.keys(values) : names).some((name) => {
      const text = values[name];
      return text ? fits(optionsOf?.(name)?.get(text) ?? text) : false;
    });
}

/** Reads dates in a pattern, as milliseconds. Missing dates come first; NaN stands for a text that is no date. */
const readDate =
  (pattern: () => string) =>
  (text: string): number => {
    if (!text) return -Infinity;
    try {
      return parseDate(text, pattern()).getTime();
    } catch {
      return NaN;
    }
  };

const valueReaders: ((text: string) => number)[] = [
  Number,
  readDate(() => VeltoConstants.applDateFormat),
  readDate(() => VeltoConstants.applDateTimeFormat),
];

/** Sort keys of a column's texts: numbers if all texts are numbers, or all dates, or all times; otherwise the texts. */
function sortKeys(texts: string[]): (number | string)[] {
  for (const read of valueReaders) {
    const numbers = new Map<string, number>();
    const isKind = texts.every((text) => {
      if (!numbers.has(text)) numbers.set(text, read(text));
      return !Number.isNaN(numbers.get(text));
    });
    if (isKind) return texts.map((text) => numbers.get(text)!);
  }
  return texts;
}

/** Searches, filters and sorts the rows of one list on the device. */
export class FeedsManager<Row extends Feed> {
  matchType: FeedMatchType = FeedMatchType.contains;
  /** Whether a search shows selected rows, unselected ones, or all. */
  view: FeedSelectionMode = 'A';
  ascending = true;
  /** Rows that passed the last filter. */
  private filtered: readonly Row[];
  /** Rows that show, in their order. */
  visible: readonly Row[];

  constructor(
    private readonly feeds: readonly Row[],
    private readonly optionsOf?: OptionsOf,
  ) {
    this.filtered = this.visible = feeds;
  }

  private find(rows: readonly Row[], columns: string, values: string[]): readonly Row[] {
    const tests = values.map((value) => matches(columns, value, this.matchType, this.optionsOf));
    return rows.filter((row) => tests.every((test) => test(row)));
  }

  /** Shows the filtered rows that contain every value; without values, all filtered rows. */
  search(columns: string, ...values: string[]): void {
    const searchValues = values.filter(Boolean);
    const isInView = ({ selected }: Row) => this.view === 'A' || (selected === 'Y') === (this.view === 'S');
    this.visible = searchValues.length
      ? this.find(this.filtered, columns, searchValues).filter(isInView)
      : this.filtered;
  }

  /**
   * Filters the rows that contain the value: selected ones ("MAPPED"), unselected ones ("NOTMAPPED"), or both. Without
   * a value, all rows show. Throws if no row fits, and then shows all of that kind.
   */
  filterMapped(columns: string, value: string, view: string): void {
    const mapped = this.feeds.filter(({ selected }) => selected === 'Y');
    const others = this.feeds.filter(({ selected }) => selected !== 'Y');
    const groups: Record<string, readonly Row[]> = { MAPPED: mapped, NOTMAPPED: others };
    const found = value ? this.find(groups[view] ?? [...others, ...mapped], columns, [value]) : this.feeds;
    this.visible = found.length ? found : (groups[view] ?? this.feeds);
    if (!found.length) throw new Error('No match found.');
    this.filtered = found;
  }

  /** Rows with equal values keep their order, in both directions. */
  sortFeedsOnColumn(column: string): void {
    const keys = sortKeys(this.filtered.map(({ values }) => (values[column] ?? '').trim()));
    const sign = this.ascending ? 1 : -1;
    const sorted = this.filtered.map((row, index) => ({ row, key: keys[index]! }));
    sorted.sort((one, other) => (one.key === other.key ? 0 : one.key < other.key ? -sign : sign));
    this.filtered = this.visible = sorted.map(({ row }) => row);
  }
}
