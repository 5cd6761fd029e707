import type { PivotGrid } from '../model/grid.ts';

/** Sizes of a grid's cells in pixels. All rows have the same height, so that a scroll position tells the first one. */
export interface GridSizes {
  rowHeight: number;
  /** Width of the first column. */
  firstWidth: number;
  /** Left edge of each further column, from the right edge of the first; last, the right edge of all. */
  offsets: number[];
  /** Size of the figures' letters: 1, or less where a figure would be wider than the room beside the first column. */
  figureScale: number;
  /** Width of the longest figure in each column of figures. Other columns have none. */
  figureWidths: (number | undefined)[];
}

/** Largest number of texts that are measured for the widths of the columns. */
const mostMeasuredTexts = 3000;
const padding = 20;

const longestWord = (text: string) => Math.max(0, ...text.split(/\s+/).map((word) => word.length));

/** Width of a page in pixels from which the names of rows stand in one line. */
const widePage = 600;

/** Digits that are as wide as a figure. Its separators are half as wide. */
export const digitsOf = (figure: string) => figure.length - figure.replace(/[^.,\s]/g, '').length / 2;

/** Letters that each line must have room for, so that two lines hold the text. */
const lettersForTwoLines = (text: string) => Math.max(Math.ceil(text.length / 2) + 2, longestWord(text));

/** Rows whose texts are measured for the widths: the first ones, and the last one, which may hold the totals. */
function measuredRowsOf({ rowCount, columnCount }: PivotGrid): number[] {
  const count = Math.min(rowCount, Math.max(2, Math.floor(mostMeasuredTexts / (columnCount + 1))), 100);
  return [...Array.from({ length: count }, (_, row) => row), rowCount - 1].filter((row) => row >= 0);
}

/**
 * Chooses sizes for the cells of a grid by their texts. On a phone the first column leaves space for others; where
 * there is more space than the texts need, the other columns grow. Widths are in pixels.
 */
export function gridSizesOf(grid: PivotGrid, availableWidth: number, digitWidth: number, rowHeight: number): GridSizes {
  const rows = measuredRowsOf(grid);
  const widthOf = (letters: number, least: number, most: number) =>
    Math.round(Math.min(Math.max(letters * digitWidth + padding, least), most));
  const lettersOf = availableWidth < widePage ? lettersForTwoLines : ({ length }: string) => length + 1;
  const rowHeadLetters = rows.map((row) => {
    const { text, indent, isOpen } = grid.rowHeadAt(row);
    return lettersOf(text) + indent * 2 + (isOpen === undefined ? 0 : 3);
  });
  const firstLetters = Math.max(lettersOf(grid.corner.text) + 2, lettersOf(grid.caption), ...rowHeadLetters);
  const firstWidth = grid.columnCount
    ? widthOf(firstLetters, 90, Math.max(availableWidth * 0.42, 110))
    : availableWidth;

  const headerLetters = new Map<number, number>();
  for (const { column, columnSpan, text, isOpen } of grid.headers)
    if (columnSpan === 1)
      headerLetters.set(
        column,
        Math.max(headerLetters.get(column) ?? 0, lettersForTwoLines(text) + (isOpen === undefined ? 2 : 4)),
      );
  const room = availableWidth - firstWidth;
  let widestFigure = 0;
  const figureWidths: (number | undefined)[] = [];
  const widths = Array.from({ length: grid.columnCount }, (_, column) => {
    const texts = rows.map((row) => grid.textAt(row, column));
    const isNumber = grid.isNumber(column);
    const letters = texts.map(isNumber ? digitsOf : lettersForTwoLines);
    if (isNumber) {
      widestFigure = Math.max(widestFigure, ...letters);
      figureWidths[column] = Math.max(...letters) * digitWidth;
    }
    // A figure that is cut looks like another one, so that its column is never wider than the room.
    const most = isNumber ? Math.max(room, 64) : Math.max(availableWidth * 0.6, 160);
    return widthOf(Math.max(headerLetters.get(column) ?? 0, ...letters), 64, most);
  });
  const sum = widths.reduce((total, width) => total + width, 0);
  const growth = sum ? Math.max(1, (availableWidth - firstWidth) / sum) : 1;
  const offsets = [0];
  for (const width of widths) offsets.push(offsets.at(-1)! + width * growth);
  const figureScale = widestFigure ? Math.min(1, Math.max(room - padding, 0) / (widestFigure * digitWidth)) : 1;
  return { rowHeight, firstWidth, offsets, figureScale, figureWidths };
}

/** Index of the last entry in a rising list that is not above a value. */
export function indexOfLastUpTo(offsets: readonly number[], value: number): number {
  let [low, high] = [0, offsets.length - 1];
  while (low < high) {
    const middle = Math.ceil((low + high) / 2);
    if (offsets[middle]! <= value) low = middle;
    else high = middle - 1;
  }
  return low;
}
