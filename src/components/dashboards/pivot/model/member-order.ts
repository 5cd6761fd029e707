import { parseDate } from '../../../../base/index.ts';
import { readFigure } from '../../engine/rows.ts';

const collator = new Intl.Collator(undefined, { numeric: true });

/** Times of the texts by the first pattern that suits all of them; null when none does. */
function timesOf(texts: readonly string[], patterns: string[]): number[] | null {
  for (const pattern of patterns)
    try {
      return texts.map((text) => (text ? parseDate(text, pattern).getTime() : -Infinity));
    } catch {
      // The next pattern may suit the texts.
    }
  return null;
}

/**
 * Returns a function that compares two texts of a column by their indexes in the list: numbers by size, days and months
 * by time, all others as people would sort them.
 */
export function compareMembers(texts: readonly string[], dateFormat: string): (one: number, other: number) => number {
  const isNumeric = texts.every((text) => !text || !Number.isNaN(readFigure(text)));
  const values = isNumeric
    ? texts.map((text) => (text ? readFigure(text) : -Infinity))
    : texts.every((text) => !text || /^\d.*\d$/.test(text))
      ? timesOf(texts, [dateFormat, 'MM/yyyy'])
      : null;
  if (values) return (one, other) => (values[one]! < values[other]! ? -1 : Number(values[one]! > values[other]!));
  return (one, other) => collator.compare(texts[one]!, texts[other]!);
}
