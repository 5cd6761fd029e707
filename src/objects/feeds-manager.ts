import { parseDate, VeltoConstants } from '../base/index.ts';
import type { RowValues } from '../contract/index.ts';
import type { OptionsOf } from './titles.ts';

/** A row of a list, whatever shows it. */
export interface Feed {
  values: RowValues;
  /** Whether the row is chosen, in lists that are selections. */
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
  const wanted = value.toUpperCase();
  const fits = {
    [FeedMatchType.contains]: (text: string) => text.toUpperCase().includes(wanted),
    [FeedMatchType.equals]: (text: string) => text === value,
    [FeedMatchType.startsWith]: (text: string) => text.toUpperCase().startsWith(wanted),
  }[type];
  const names = columns.split(',').map((name) => name.trim());
  const all = names.includes('');
  return ({ values }) =>
    (all ? Object.keys(values) : names).some((name) => {
      const text = values[name];
      return text ? fits(optionsOf?.(name)?.get(text) ?? text) : false;
    });
}

/** A day in one of the patterns, in milliseconds. */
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

const kinds: ((text: string) => number)[] = [
  Number,
  readDate(() => VeltoConstants.applDateFormat),
  readDate(() => VeltoConstants.applDateTimeFormat),
];

/** Sorts a column as numbers, dates or times when every value is one, otherwise as texts. */
function sortKeys(texts: string[]): (number | string)[] {
  for (const read of kinds) {
    const known = new Map<string, number>();
    const isKind = texts.every((text) => {
      if (!known.has(text)) known.set(text, read(text));
      return !Number.isNaN(known.get(text));
    });
    if (isKind) return texts.map((text) => known.get(text)!);
  }
  return texts;
}

/** Searches, filters and sorts the rows of one list on the device. */
export class FeedsManager<Row extends Feed> {
  matchType: FeedMatchType = FeedMatchType.contains;
  /** Whether a search shows selected rows, unselected ones, or all. */
  view: FeedSelectionMode = 'A';
  ascending = true;
  /** Rows that the last filter has kept. */
  private current: readonly Row[];
  /** Rows that show, in their order. */
  visible: readonly Row[];

  constructor(
    private readonly feeds: readonly Row[],
    private readonly optionsOf?: OptionsOf,
  ) {
    this.current = this.visible = feeds;
  }

  private find(rows: readonly Row[], columns: string, values: string[]): readonly Row[] {
    const tests = values.map((value) => matches(columns, value, this.matchType, this.optionsOf));
    return rows.filter((row) => tests.every((test) => test(row)));
  }

  /** Shows the rows that hold every value; without a value, all rows. */
  search(columns: string, ...values: string[]): void {
    const wanted = values.filter(Boolean);
    const isInView = ({ selected }: Row) => this.view === 'A' || (selected === 'Y') === (this.view === 'S');
    this.visible = wanted.length ? this.find(this.current, columns, wanted).filter(isInView) : this.current;
  }

  /** Keeps selected rows ("MAPPED"), unselected ones ("NOTMAPPED"), or both, of those that hold the value. */
  filterMapped(columns: string, value: string, view: string): void {
    const [mapped, others] = ['Y', ''].map((wanted) =>
      this.feeds.filter(({ selected }) => (selected === 'Y') === (wanted === 'Y')),
    ) as [Row[], Row[]];
    const groups: Record<string, Row[]> = { MAPPED: mapped, NOTMAPPED: others };
    const found = value ? this.find(groups[view] ?? [...others, ...mapped], columns, [value]) : this.feeds;
    this.visible = found.length ? found : (groups[view] ?? this.feeds);
    if (!found.length) throw new Error('No match found.');
    this.current = found;
  }

  /** Rows with equal values keep their order, in both directions. */
  sortFeedsOnColumn(column: string): void {
    const keys = sortKeys(this.current.map(({ values }) => (values[column] ?? '').trim()));
    const sign = this.ascending ? 1 : -1;
    const order = this.current.map((row, index) => ({ row, key: keys[index]! }));
    order.sort((one, other) => (one.key === other.key ? 0 : one.key < other.key ? -sign : sign));
    this.current = this.visible = order.map(({ row }) => row);
  }
}
