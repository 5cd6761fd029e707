import type { PivotGrid } from '../model/grid.ts';

/** Cells of a grid in pixels. All rows are of one height, since the grid counts them by it. */
export interface Measures {
  rowHeight: number;
  /** Width of the first column. */
  firstWidth: number;
  /** Where each other column begins, from the end of the first one; the last entry is the end of all. */
  offsets: number[];
}

/** Largest number of texts that are measured for the widths of the columns. */
const mostTexts = 3000;
const padding = 20;

const longestWord = (text: string) => Math.max(0, ...text.split(/\s+/).map((word) => word.length));

/** Width in pixels from which names stand in one line. */
const widePage = 600;

/** Two lines hold a text, if its longest word does not need more. */
const inTwoLines = (text: string) => Math.max(Math.ceil(text.length / 2) + 2, longestWord(text));

/** Rows whose texts are measured for the widths: the first ones, and the totals at the end. */
function sampleOf({ rowCount, columnCount }: PivotGrid): number[] {
  const count = Math.min(rowCount, Math.max(2, Math.floor(mostTexts / (columnCount + 1))), 100);
  return [...Array.from({ length: count }, (_, row) => row), rowCount - 1].filter((row) => row >= 0);
}

/**
 * Measures a grid for some room. The first column leaves space for others on a phone; columns grow where room is left.
 * `letter` is the width of a figure in pixels.
 */
export function measureGrid(grid: PivotGrid, room: number, letter: number, rowHeight: number): Measures {
  const rows = sampleOf(grid);
  const widthOf = (letters: number, least: number, most: number) =>
    Math.round(Math.min(Math.max(letters * letter + padding, least), most));
  const lettersOf = room < widePage ? inTwoLines : ({ length }: string) => length + 1;
  const names = rows.map((row) => {
    const { text, indent, isOpen } = grid.rowAt(row);
    return lettersOf(text) + indent * 2 + (isOpen === undefined ? 0 : 3);
  });
  const firstLetters = Math.max(lettersOf(grid.corner.text) + 2, lettersOf(grid.caption), ...names);
  const firstWidth = grid.columnCount ? widthOf(firstLetters, 90, Math.max(room * 0.42, 110)) : room;

  const heads = new Map<number, number>();
  for (const { column, columns, text, isOpen } of grid.headers)
    if (columns === 1)
      heads.set(column, Math.max(heads.get(column) ?? 0, inTwoLines(text) + (isOpen === undefined ? 2 : 4)));
  const widths = Array.from({ length: grid.columnCount }, (_, column) => {
    const texts = rows.map((row) => grid.textAt(row, column));
    const letters = texts.map((text) => (grid.isNumber(column) ? text.length : inTwoLines(text)));
    return widthOf(Math.max(heads.get(column) ?? 0, ...letters), 64, Math.max(room * 0.6, 160));
  });
  const sum = widths.reduce((total, width) => total + width, 0);
  const growth = sum ? Math.max(1, (room - firstWidth) / sum) : 1;
  const offsets = [0];
  for (const width of widths) offsets.push(offsets.at(-1)! + width * growth);
  return { rowHeight, firstWidth, offsets };
}

/** Place of the last entry that is not above a value, in a rising list. */
export function placeIn(offsets: readonly number[], value: number): number {
  let [low, high] = [0, offsets.length - 1];
  while (low < high) {
    const middle = Math.ceil((low + high) / 2);
    if (offsets[middle]! <= value) low = middle;
    else high = middle - 1;
  }
  return low;
}
