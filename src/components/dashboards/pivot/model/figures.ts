import type { Axis } from './axis.ts';
import type { ReportMeasure } from './report.ts';
import { zeros, type DataTable } from './table.ts';

interface Calculation {
  /** Name for the user. It stands before the name of the column: "Sum of Amount". */
  title: string;
  /** Joins two values, or the totals of two groups. */
  fold: (one: number, other: number) => number;
  /** The figure of a group, from the fold of its values and their number. */
  finish?: (total: number, count: number) => number;
}
const add = (one: number, other: number) => one + other;

/** Calculations by their names. Each works on the single values: an average is never made of averages. */
export const calculations: Record<string, Calculation> = {
  sum: { title: 'Sum', fold: add },
  average: { title: 'Average', fold: add, finish: (total, count) => total / count },
  count: { title: 'Count', fold: add },
  max: { title: 'Largest', fold: Math.max },
  min: { title: 'Smallest', fold: Math.min },
};

/** Name of a measure's calculation in `calculations`; undefined for one that this version doesn't know. */
export function calculationOf({ aggregation }: ReportMeasure): string | undefined {
  const written = (aggregation || 'sum').toLowerCase();
  const name = written === 'avg' ? 'average' : written;
  return Object.hasOwn(calculations, name) ? name : undefined;
}

/** The values that a measure adds up or compares: one for each row of the data, NaN where it has none. */
interface MeasureValues {
  values: readonly number[];
  calculation: Calculation;
}

/** Totals of one measure for all groups of an axis, with the number of values in each. */
class GroupTotals {
  readonly totals: number[];
  readonly counts: number[];

  constructor(
    private readonly axis: Axis,
    private readonly calculation: Calculation,
  ) {
    this.totals = zeros(axis.count);
    this.counts = zeros(axis.count);
  }

  /** Adds a value, or the total of `count` values, to a group. NaN is left out. */
  add(group: number, value: number, count: number): void {
    const { totals, counts, calculation } = this;
    if (Number.isNaN(value)) return;
    totals[group] = counts[group] ? calculation.fold(totals[group]!, value) : value;
    counts[group]! += count;
  }

  /** Figures of all groups. Values were added to the lowest groups only; here they go up to those above. */
  finish(): readonly number[] {
    const { axis, totals, counts, calculation } = this;
    for (let level = axis.depth - 1; level >= 0; level--)
      for (let group = axis.firstGroups[level]!; group < axis.firstGroups[level + 1]!; group++) {
        const [first, last] = axis.childrenOf(group);
        for (let child = first; child < last; child++)
          if (counts[child]) this.add(group, totals[child]!, counts[child]!);
      }
    const { finish } = calculation;
    for (let group = 0; group < totals.length; group++)
      totals[group] = !counts[group] ? NaN : finish ? finish(totals[group]!, counts[group]!) : totals[group]!;
    return totals;
  }
}

/**
 * Beyond this number of figures, those of earlier rows are dropped, and calculated again when they scroll into view.
 */
const mostCachedFigures = 1_000_000;

/** Calculates the figures of a report, for one row or one column at a time. NaN stands where there is no value. */
export class Figures {
  private readonly measureValues: MeasureValues[];
  private readonly columnLeafByRow: readonly number[];
  private readonly figuresByRow = new Map<number, (readonly number[])[]>();

  constructor(
    private readonly table: DataTable,
    private readonly rows: Axis,
    private readonly columns: Axis,
    measures: readonly ReportMeasure[],
  ) {
    this.columnLeafByRow = columns.leafByRow(table.rows.length);
    this.measureValues = measures.map((measure) => {
      const name = calculationOf(measure);
      const column = table.find(measure.uniqueName);
      const read = name === 'count' ? table.presenceOf : table.numbersOf;
      return {
        values: name && column !== undefined ? read.call(table, column) : zeros(table.rows.length).fill(NaN),
        calculation: calculations[name ?? 'sum']!,
      };
    });
  }

  hasDecimals(measure: number): boolean {
    const { values, calculation } = this.measureValues[measure]!;
    return calculation === calculations.average || this.table.hasDecimals(values);
  }

  /** Numbers of the data's rows that a figure is made of, in the order of the data. */
  recordsOf(rowGroup: number, columnGroup: number): readonly number[] {
    const [first, last] = this.columns.leavesOf(columnGroup);
    const records = this.rows.sortedRows.slice(...this.rows.rangeOf(rowGroup)).filter((row) => {
      const column = this.columnLeafByRow[row]!;
      return column >= first && column < last;
    });
    return records.sort((one, other) => one - other);
  }

  /** Figures of one group of rows by measure, each for all groups of columns. */
  ofRow(group: number): (readonly number[])[] {
    let figures = this.figuresByRow.get(group);
    if (figures) return figures;
    const { columns, rows, columnLeafByRow } = this;
    const [from, to] = rows.rangeOf(group);
    const firstLeaf = columns.firstGroups[columns.depth]!;
    figures = this.measureValues.map(({ values, calculation }) => {
      const totals = new GroupTotals(columns, calculation);
      for (let index = from; index < to; index++) {
        const row = rows.sortedRows[index]!;
        totals.add(firstLeaf + columnLeafByRow[row]!, values[row]!, 1);
      }
      return totals.finish();
    });
    if (this.figuresByRow.size * columns.count >= mostCachedFigures) this.figuresByRow.clear();
    this.figuresByRow.set(group, figures);
    return figures;
  }

  /** Figures of one group of columns and one measure, for all groups of rows. */
  ofColumn(group: number, measure: number): readonly number[] {
    const { columns, rows, columnLeafByRow } = this;
    const { values, calculation } = this.measureValues[measure]!;
    const { sortedRows, leafStarts } = rows;
    const [first, last] = columns.leavesOf(group);
    const totals = new GroupTotals(rows, calculation);
    for (let leaf = 0; leaf < leafStarts.length - 1; leaf++) {
      let [total, count] = [NaN, 0];
      for (let index = leafStarts[leaf]!; index < leafStarts[leaf + 1]!; index++) {
        const row = sortedRows[index]!;
        // All rows belong to group 0.
        if (group && (columnLeafByRow[row]! < first || columnLeafByRow[row]! >= last)) continue;
        const value = values[row]!;
        if (Number.isNaN(value)) continue;
        total = count ? calculation.fold(total, value) : value;
        count++;
      }
      totals.add(rows.firstGroups[rows.depth]! + leaf, total, count);
    }
    return totals.finish();
  }
}
