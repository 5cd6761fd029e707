import type { Axis } from './axis.ts';
import type { ReportMeasure } from './report.ts';
import type { DataTable } from './table.ts';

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
  values: Float64Array;
  calculation: Calculation;
}

/** Totals of one measure for all groups of an axis, with the number of values in each. */
class GroupTotals {
  readonly totals: Float64Array;
  readonly counts: Int32Array;

  constructor(
    private readonly axis: Axis,
    private readonly measure: MeasureValues,
  ) {
    this.totals = new Float64Array(axis.count);
    this.counts = new Int32Array(axis.count);
  }

  /** Adds a value, or the total of `count` values, to a group. NaN is left out. */
  add(group: number, value: number, count: number): void {
    const { totals, counts, measure } = this;
    if (Number.isNaN(value)) return;
    totals[group] = counts[group] ? measure.calculation.fold(totals[group]!, value) : value;
    counts[group]! += count;
  }

  /** Figures of all groups. Values were added to the lowest groups only; here they go up to those above. */
  finish(): Float64Array {
    const { axis, totals, counts, measure } = this;
    for (let level = axis.depth - 1; level >= 0; level--)
      for (let group = axis.firstGroups[level]!; group < axis.firstGroups[level + 1]!; group++) {
        const [first, last] = axis.childrenOf(group);
        for (let child = first; child < last; child++)
          if (counts[child]) this.add(group, totals[child]!, counts[child]!);
      }
    const { finish } = measure.calculation;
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
  private readonly columnLeafByRow: Int32Array;
  private readonly figuresByRow = new Map<number, Float64Array[]>();

  constructor(
    table: DataTable,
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
        values: name && column !== undefined ? read.call(table, column) : new Float64Array(table.rows.length).fill(NaN),
        calculation: calculations[name ?? 'sum']!,
      };
    });
  }

  hasDecimals(measure: number): boolean {
    const { values, calculation } = this.measureValues[measure]!;
    return calculation === calculations.average || values.some((value) => value % 1);
  }

  /** Numbers of the data's rows that a figure is made of, in the order of the data. */
  recordsOf(rowGroup: number, columnGroup: number): Int32Array {
    const [first, last] = leavesBelow(this.columns, columnGroup);
    const records = this.rows.sortedRows.subarray(...this.rows.rangeOf(rowGroup)).filter((row) => {
      const column = this.columnLeafByRow[row]!;
      return column >= first && column < last;
    });
    return records.sort();
  }

  /** Figures of one group of rows by measure, each for all groups of columns. */
  ofRow(group: number): Float64Array[] {
    let figures = this.figuresByRow.get(group);
    if (figures) return figures;
    const { columns, rows, columnLeafByRow } = this;
    const [from, to] = rows.rangeOf(group);
    const firstLeaf = columns.firstGroups[columns.depth]!;
    figures = this.measureValues.map((measure) => {
      const totals = new GroupTotals(columns, measure);
      for (let index = from; index < to; index++) {
        const row = rows.sortedRows[index]!;
        totals.add(firstLeaf + columnLeafByRow[row]!, measure.values[row]!, 1);
      }
      return totals.finish();
    });
    if (this.figuresByRow.size * columns.count >= mostCachedFigures) this.figuresByRow.clear();
    this.figuresByRow.set(group, figures);
    return figures;
  }

  /** Figures of one group of columns and one measure, for all groups of rows. */
  ofColumn(group: number, measure: number): Float64Array {
    const { columns, rows, columnLeafByRow } = this;
    const measureValues = this.measureValues[measure]!;
    const { values } = measureValues;
    const { sortedRows } = rows;
    const [first, last] = leavesBelow(columns, group);
    const totals = new GroupTotals(rows, measureValues);
    for (let leaf = rows.firstGroups[rows.depth]!; leaf < rows.count; leaf++) {
      const [from, to] = rows.rangeOf(leaf);
      for (let index = from; index < to; index++) {
        const row = sortedRows[index]!;
        const column = columnLeafByRow[row]!;
        if (column >= first && column < last) totals.add(leaf, values[row]!, 1);
      }
    }
    return totals.finish();
  }
}

/**
 * First and last group of the last field below a group, the latter exclusive, counted from the first one of that field.
 */
function leavesBelow(axis: Axis, group: number): [number, number] {
  let [first, last] = [group, group + 1];
  for (let level = axis.levelOf(group); level < axis.depth; level++)
    [first, last] = [axis.childrenOf(first)[0], axis.childrenOf(last - 1)[1]];
  const firstLeaf = axis.firstGroups[axis.depth]!;
  return [first - firstLeaf, last - firstLeaf];
}
