import { Pipe, type PipeTransform } from '@angular/core';
import { cleanNumber, roundFigure } from '../../../../base/index.ts';
import type { DashboardRow, TableColumn } from '../../../../contract/index.ts';

const numberOf = (value: unknown): number => Number(value) || 0;

/** Whether a planning grid takes a typed or pasted text: "1,234", "2,5", or nothing, which counts as 0. */
export const isPlannedFigure = (text: string): boolean => /^[\p{Nd}\s.,٫٬'’]*$/u.test(text);

/** A figure that was typed or pasted. A text that the grid does not take counts as 0, also a negative figure. */
const readTyped = (text: string): number => (isPlannedFigure(text) ? numberOf(cleanNumber(text, 3)) : 0);

/**
 * Each value column (hidden) stands between others of the same product: two before it the entered figure, then the
 * rate, and behind it the quantity.
 */
const [inputOffset, rateOffset, quantityOffset] = [-2, -1, 1];

/**
 * The last rows of a planning grid: total quantities of the first and second group of rows, then their total values.
 */
export const totalRowCount = 4;

/** Totals of a product group, made of the second group of rows. */
export interface GroupTotal {
  GROUP_CODE: string;
  /** Total value. */
  TOTAL: number;
  /** Format code of the group. */
  MKTR: string;
  /** Total quantity. */
  TOTAL_QTY: number;
}

/**
 * Keeps values, quantities and totals of a planning grid in step with what is entered. It changes the rows in place.
 */
export class DefinedCellTotals {
  /** Indexes of the value columns. */
  readonly defineCellsTotalIndxArr: number[];
  /** Totals that were reported last, by product group. */
  private readonly sellOutTotalMap = new Map<string, string>();

  constructor(
    private readonly rows: DashboardRow[],
    private readonly columns: TableColumn[],
    /** Labels of the two groups of rows. */
    private readonly groupSumOfKeys: string[],
    private readonly report: (total: GroupTotal) => void,
  ) {
    this.defineCellsTotalIndxArr = columns.flatMap(({ visible, name }, index) =>
      visible === 'N' && name.includes('_TOTAL_VAL') ? [index] : [],
    );
    for (const column of this.defineCellsTotalIndxArr)
      for (const [index, row] of rows.entries())
        if (index >= rows.length - totalRowCount) this.calculateDefinedCellsTotal(index, column);
        else this.saveValues(row, column);
  }

  /** The totals of all product groups, as they are now. */
  groupTotals(): GroupTotal[] {
    const groups = new Map(this.defineCellsTotalIndxArr.map((column) => [this.columns[column]!.group_id, column]));
    return [...groups.values()].map((column) => this.groupTotal(column));
  }

  /** A number cell that was emptied, or is negative, holds "0". Only the totals of the row's own group change. */
  setChangeValue(value: string, rowIndex: number, columnIndex: number): void {
    const row = this.rows[rowIndex]!;
    const isNumber = this.columns[columnIndex]!.inputType === 'number';
    const figure = String(readTyped(value));
    this.set(row, columnIndex, isNumber ? figure : value);
    const valueColumn = columnIndex - inputOffset;
    this.saveValues(row, valueColumn);
    const rowGroup = this.groupSumOfKeys.indexOf(String(row.LABEL));
    if (rowGroup < 0) return;
    const { length } = this.rows;
    for (const index of [length - totalRowCount + rowGroup, length - 2 + rowGroup])
      this.calculateDefinedCellsTotal(index, valueColumn);
    if (rowGroup === 1) this.emitDefinedCellTotal(valueColumn);
  }

  /** Fills one of the total rows for the columns of a product, which are found from its value column. */
  private calculateDefinedCellsTotal(rowIndex: number, column: number): void {
    const row = this.rows[rowIndex]!;
    const totalIndex = rowIndex - (this.rows.length - totalRowCount);
    const rowGroup = totalIndex % 2;
    const quantity = this.sumOf(rowGroup, column + quantityOffset);
    if (totalIndex < 2) {
      this.set(row, column + quantityOffset, quantity);
      this.set(row, column + inputOffset, quantity);
      return;
    }
    const value = this.sumOf(rowGroup, column);
    this.set(row, column, value);
    this.set(row, column + inputOffset, value);
    if (rowGroup === 1) this.set(row, column + quantityOffset, quantity);
  }

  private sumOf(rowGroup: number, column: number): number {
    const label = this.groupSumOfKeys[rowGroup];
    const rows = this.rows.slice(0, -totalRowCount).filter(({ LABEL }) => LABEL === label);
    return rows.reduce((sum, row) => sum + numberOf(this.get(row, column)), 0);
  }

  /** Reports the new totals of a product group. */
  private emitDefinedCellTotal(column: number): void {
    const total = this.groupTotal(column);
    const reportedTotal = `${total.TOTAL} ${total.TOTAL_QTY}`;
    if (this.sellOutTotalMap.get(total.GROUP_CODE) === reportedTotal) return;
    this.sellOutTotalMap.set(total.GROUP_CODE, reportedTotal);
    this.report(total);
  }

  /** Totals of the product group that a value column belongs to. */
  private groupTotal(column: number): GroupTotal {
    const { group_id: groupId = '', format = '' } = this.columns[column]!;
    const last = this.rows.at(-1)!;
    let [TOTAL, TOTAL_QTY] = [0, 0];
    for (const index of this.defineCellsTotalIndxArr) {
      if (this.columns[index]!.group_id !== groupId) continue;
      TOTAL += numberOf(this.get(last, index));
      TOTAL_QTY += numberOf(this.get(last, index + quantityOffset));
    }
    return { GROUP_CODE: groupId, TOTAL, MKTR: format, TOTAL_QTY };
  }

  private saveValues(row: DashboardRow, column: number): void {
    const entered = numberOf(this.get(row, column + inputOffset));
    this.set(row, column, entered * numberOf(this.get(row, column + rateOffset)));
    this.set(row, column + quantityOffset, entered);
  }

  private get(row: DashboardRow, column: number): unknown {
    return row[this.columns[column]?.name ?? ''];
  }
  private set(row: DashboardRow, column: number, value: unknown): void {
    const name = this.columns[column]?.name;
    if (name) row[name] = value;
  }
}

/**
 * The total of a row over its columns that are not frozen, without the last one. In a planning grid the values count,
 * in thousands; its total rows show theirs as they are, and quantities without decimals.
 */
@Pipe({ name: 'qvRowTotal', pure: false })
export class QVRowTotalPipe implements PipeTransform {
  transform(
    _changeValue: unknown,
    rowIndex: number,
    rows: DashboardRow[],
    valueColumns: number[],
    names: string[],
    freezColumns: number,
    isScaled: boolean,
    quantityColumns: number[],
  ): string | number {
    const hasTotals = valueColumns.length > 0 && names.join().includes('_TOTAL');
    // 4 and 3 for the rows with total quantities, 2 and 1 for those with total values.
    const fromEnd = rows.length - rowIndex;
    let sum = 0;
    let [isQuantity, isBottom] = [false, false];
    for (let column = freezColumns; column < names.length - 1; column++) {
      const value = rows[rowIndex]?.[names[column]!];
      if (value === undefined || value === null || value === '') continue;
      if (!hasTotals) [isQuantity, isBottom] = [false, false];
      else if (valueColumns.includes(column)) {
        isQuantity = false;
        if (fromEnd <= 2) isBottom = true;
      } else if ((fromEnd === 3 || fromEnd === 4) && quantityColumns.includes(column))
        [isQuantity, isBottom] = [true, false];
      else continue;
      sum += numberOf(value);
    }
    // Quantities have up to three decimals. Sums of them may differ by a tiny fraction.
    if (isQuantity) return roundFigure(sum, 3);
    return roundFigure(isScaled && !isBottom ? sum / 1000 : sum, 2).toFixed(2);
  }
}
