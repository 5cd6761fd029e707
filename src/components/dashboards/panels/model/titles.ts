import type { DashboardRow } from '../../../../contract/index.ts';
import { columnIn, textIn } from '../../engine/rows.ts';

/** The value of a column, or the name itself where the row has no such column. */
export const textOf = (row: DashboardRow, columnOrText = ''): string =>
  columnIn(row, columnOrText) in row ? textIn(row, columnOrText) : columnOrText;

/** First letters of the first and the last word: "NS" for "North Zone Sales". */
export function initialsOf(title: string): string {
  const words = title.trim().split(/\s+/).filter(Boolean);
  if (!words.length) return 'NA';
  const letters = words.length > 1 ? [words[0]!, words.at(-1)!] : words;
  return letters.map((word) => [...word][0]!.toUpperCase()).join('');
}
