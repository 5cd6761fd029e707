import { figureLanguage, roundFigure } from '../../base/index.ts';
import type { Cell, ReportRow } from '../../contract/index.ts';

/** The text of a cell. */
export const textOf = (cell: Cell | undefined): string =>
  cell === null || cell === undefined ? '' : String(cell).trim();

/** The text of a cell, with grouped digits. Codes and years that are texts stay as they are. */
export const formatCell = (cell: Cell | undefined, decimals = 0): string =>
  typeof cell === 'number'
    ? roundFigure(cell, 2).toLocaleString(figureLanguage, { minimumFractionDigits: decimals, maximumFractionDigits: 2 })
    : textOf(cell);

/** Decimals that all numbers of a column show, so that they stand below each other. */
export const decimalsIn = (rows: readonly ReportRow[], column: string): number =>
  rows.some(({ [column]: cell }) => typeof cell === 'number' && !Number.isInteger(cell)) ? 2 : 0;

/** The number in a cell, with or without commas between its groups; null where there is none. */
export function numberOf(cell: Cell | undefined): number | null {
  const text = textOf(cell).replaceAll(',', '');
  const number = Number(text);
  return text === '' || Number.isNaN(number) ? null : number;
}

/** Adds up columns over all rows. Cells without a number count for nothing. */
export const subTitleValTotal = (rows: readonly ReportRow[], columns: readonly string[]): number =>
  rows.reduce((sum, row) => columns.reduce((inner, column) => inner + (numberOf(row[column]) ?? 0), sum), 0);

/** The server's text about how the rows were selected, from the last row that has one. */
export const buildChartDataMSSG = (rows: readonly ReportRow[]): string =>
  textOf(rows.findLast((row) => 'selction_criteria' in row)?.selction_criteria); // the suite's own spelling

const suffixes: [threshold: number, suffix: string][] = [
  [1e12, 'T'],
  [1e9, 'B'],
  [1e6, 'M'],
  [1e3, 'K'],
];

/**
 * A number in few letters: 24.5, 999, 1.5K, 15K, 150K. From 1000 on, fractions are rounded first and the rest is cut,
 * so that the text never promises too much: 15,999 is 15K.
 */
export function formatWithSuffix(value: number): string {
  if (value < 0) return `-${formatWithSuffix(-value)}`;
  const whole = Math.round(value);
  const [threshold, suffix] = suffixes.find(([least]) => least <= whole) ?? [];
  if (!threshold) return formatCell(value);
  const tenths = Math.trunc(whole / (threshold / 10));
  return `${tenths < 100 ? tenths / 10 : Math.trunc(tenths / 10)}${suffix}`;
}

/** Returns a group with its rows: the selected one, or else the group of the first row. */
export function getFltrDataJson(rows: readonly ReportRow[], column: string, selected = ''): [string, ReportRow[]] {
  const group = selected || textOf(rows[0]?.[column]);
  return [group, rows.filter((row) => textOf(row[column]) === group)];
}

/** A day that a grid shows as d/M/yyyy or d/M/yy, as yyyyMMdd. Empty for other texts. */
function sortableDayOf(text: string): string {
  const [, day, month, year = ''] = /^(\d\d?)\/(\d\d?)\/(\d\d|\d{4})$/.exec(text) ?? [];
  return day && month ? `${year.length === 2 ? '20' : ''}${year}${month.padStart(2, '0')}${day.padStart(2, '0')}` : '';
}

/** Order of two cells: days by the calendar, numbers by their size, all others by their letters. */
export function compareCells(one: Cell | undefined, other: Cell | undefined): number {
  const [first, second] = [textOf(one), textOf(other)];
  const [day, otherDay] = [sortableDayOf(first), sortableDayOf(second)];
  if (day && otherDay) return Number(day) - Number(otherDay);
  const [number, otherNumber] = [numberOf(one), numberOf(other)];
  if (number !== null && otherNumber !== null) return number - otherNumber;
  return first < second ? -1 : Number(first > second);
}
