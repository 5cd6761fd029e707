import { parseDate } from '../../base/index.ts';
import { documentDate } from '../../contract/index.ts';

export type SorterType = 'STRING' | 'DATE';
export type SortOrder = 'DESCENDING' | 'ASCENDING';

const timeOf = (text: string): number => {
  try {
    return parseDate(text, documentDate).getTime();
  } catch {
    // Keys without a date come before those with one.
    return 0;
  }
};

/** Puts keys into the order of their texts. Those with equal texts keep theirs. */
export class Sorter {
  constructor(
    private readonly type: SorterType,
    private readonly order: SortOrder,
  ) {}

  sort<Key>(texts: Map<Key, string>): Key[] {
    const way = this.order === 'ASCENDING' ? 1 : -1;
    const isDate = this.type === 'DATE';
    const valued = [...texts].map(([key, text]) => [key, isDate ? timeOf(text) : text] as const);
    return valued.sort(([, one], [, other]) => way * (one < other ? -1 : Number(one > other))).map(([key]) => key);
  }
}
