import { writeFigure } from '../../../../base/index.ts';
import type { DashboardRow } from '../../../../contract/index.ts';
import type { ReportView } from './report.ts';

/** A cell of the header. It may span several columns and lines. */
export interface GridHeader {
  text: string;
  column: number;
  columnSpan: number;
  line: number;
  lineSpan: number;
  /** Undefined when there are no groups below. */
  isOpen?: boolean;
  /** The field whose members stand in the header. */
  field?: string;
  /** Set when the rows are sorted by this column. */
  order?: 'asc' | 'desc';
  /** Returns the report as it is after the header was pressed. */
  press: () => ReportView;
}

/** The first cell of a row, with the row's name. */
export interface RowHead {
  text: string;
  /** Steps to the right, for groups in groups. */
  indent: number;
  /** Undefined when there are no groups below. */
  isOpen?: boolean;
  isTotal: boolean;
}

/** The data of a cell, as tiles receive them. */
export interface CellData {
  type: 'value' | 'header';
  rowIndex: number;
  columnIndex: number;
  label: string;
  /** Column of the data: in a grouped grid the field that its row belongs to. None in totals. */
  hierarchy?: { uniqueName: string };
  measure?: { uniqueName: string };
  /** Member that the cell belongs to: in a flat grid its own text, else the member of its row. */
  member: string;
}

/** A report laid out in rows and columns. The first column holds the names of the rows and has the number -1. */
export interface PivotGrid {
  readonly rowCount: number;
  readonly columnCount: number;
  /** Lines of the header. */
  readonly lineCount: number;
  readonly headers: readonly GridHeader[];
  /** The header of the first column. */
  readonly corner: GridHeader;
  /** Title of the figures when no header has it, or else an empty text. */
  readonly caption: string;
  /** Titles of the fields that the rows are grouped by; in a flat grid that of the first column. */
  readonly rowFieldTitles: readonly string[];
  /** The row's members of these fields: one for a group of the first field, two for a group within it. */
  rowMembersAt(row: number): string[];
  rowHeadAt(row: number): RowHead;
  /** Finds a row again in a grid of the same data: `later.rowOf(grid.keyAt(3))`; -1 when it no longer shows. */
  keyAt(row: number): unknown;
  rowOf(key: unknown): number;
  textAt(row: number, column: number): string;
  /** The same as `textAt`, with figures as numbers; null for an empty cell. */
  valueAt(row: number, column: number): string | number | null;
  isNumber(column: number): boolean;
  cellAt(row: number, column: number): CellData;
  /** The data that a cell belongs to, by the columns' names: its row, or the members of its groups. Null for totals. */
  dataAt(row: number, column: number): DashboardRow | null;
  /** Numbers of the data's rows that a figure is made of; null in a flat grid, which shows these rows itself. */
  recordsAt(row: number, column: number): readonly number[] | null;
  /** Returns the report as it is after the group of a row was opened or closed; null for a row without groups. */
  toggle(row: number): ReportView | null;
}

/** Writes the figures of a column alike: all with two decimals if any has some. */
export const figureFormat =
  (hasDecimals: boolean) =>
  (value: number): string =>
    Number.isNaN(value) ? '' : writeFigure(value, hasDecimals ? 2 : 0);
