import type { PophelpRow } from './pophelp.ts';

/** Returns the items whose text contains every typed word. `textOf` returns that text in lower case. */
function containing<T>(items: readonly T[], typed: string, textOf: (item: T) => string): T[] {
  const words = typed.toLowerCase().split(/\s+/);
  return items.filter((item) => {
    const text = textOf(item);
    return words.every((word) => text.includes(word));
  });
}

/** Returns the items whose text contains every typed word, in any order and letter case. */
export const matchingItems = <T>(items: readonly T[], typed: string, textOf: (item: T) => string): T[] =>
  containing(items, typed, (item) => textOf(item).toLowerCase());

/** Search texts of records, in lower case. Building them again with each typed letter would be slow for a long list. */
const searchTexts = new WeakMap<PophelpRow, { columns: string; text: string }>();

function searchTextOf(row: PophelpRow, columns: readonly string[], key: string): string {
  const stored = searchTexts.get(row);
  if (stored?.columns === key) return stored.text;
  const text = `\n${columns.map((column) => row[column]).join('\n')}`.toLowerCase();
  searchTexts.set(row, { columns: key, text });
  return text;
}

/**
 * Finds the records of a look-up that contain the typed text in the given columns: first those with a column that
 * begins with it, then those with a word that does.
 */
export function matchingRows<Row extends PophelpRow>(
  rows: readonly Row[],
  typed: string,
  columns: readonly string[],
): readonly Row[] {
  const searchText = typed.trim().toLowerCase();
  if (!searchText) return rows;
  const key = columns.join();
  const textOf = (row: Row) => searchTextOf(row, columns, key);
  /** Rows with a column that begins with the text, those with such a word, and all others. */
  const ranks: Row[][] = [[], [], []];
  for (const row of containing(rows, searchText, textOf)) {
    const text = textOf(row);
    ranks[text.includes(`\n${searchText}`) ? 0 : text.includes(` ${searchText}`) ? 1 : 2]!.push(row);
  }
  return ranks.flat();
}
