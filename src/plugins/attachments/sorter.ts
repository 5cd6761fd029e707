import { parseDate } from '../../base/index.ts';
import { documentDatePattern } from '../../contract/index.ts';

export type SorterType = 'STRING' | 'DATE';
export type SortOrder = 'DESCENDING' | 'ASCENDING';

const timeOf = (text: string): number => {
  try {
    return parseDate(text, documentDatePattern).getTime();
  } catch {
    // Keys without a date count as the oldest.
    return 0;
  }
};

/** Sorts keys by their texts. Keys with equal texts stay in their order. */
export class Sorter {
  constructor(
    private readonly type: SorterType,
    private readonly order: SortOrder,
  ) {}

  sort<Key>(texts: Map<Key, string>): Key[] {
    const sign = this.order === 'ASCENDING' ? 1 : -1;
    const isDate = this.type === 'DATE';
    const valued = [...texts].map(([key, text]) => [key, isDate ? timeOf(text) : text.toLowerCase()] as const);
    return valued.sort(([, one], [, other]) => sign * (one < other ? -1 : Number(one > other))).map(([key]) => key);
  }
}
