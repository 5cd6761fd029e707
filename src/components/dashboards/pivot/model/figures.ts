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

/** Undefined for a calculation that this version doesn't know. */
export function calculationOf({ aggregation }: ReportMeasure): string | undefined {
  const name = (aggregation || 'sum').toLowerCase();
  const known = name === 'avg' ? 'average' : name;
  return Object.hasOwn(calculations, known) ? known : undefined;
}

interface Series {
  values: Float64Array;
  calculation: Calculation;
}

/** Folds of some groups and the number of their values. */
class Folds {
  readonly totals: Float64Array;
  readonly counts: Int32Array;

  constructor(
    private readonly axis: Axis,
    private readonly series: Series,
  ) {
    this.totals = new Float64Array(axis.count);
    this.counts = new Int32Array(axis.count);
  }

  /** Adds a value to a group. NaN is left out. */
  add(group: number, value: number, count: number): void {
    const { totals, counts, series } = this;
    if (Number.isNaN(value)) return;
    totals[group] = counts[group] ? series.calculation.fold(totals[group]!, value) : value;
    counts[group]! += count;
  }

  /** Figures of all groups, from the folds of the lowest ones. */
  finish(): Float64Array {
    const { axis, totals, counts, series } = this;
    for (let level = axis.depth - 1; level >= 0; level--)
      for (let group = axis.offsets[level]!; group < axis.offsets[level + 1]!; group++) {
        const [first, last] = axis.childrenOf(group);
        for (let child = first; child < last; child++)
          if (counts[child]) this.add(group, totals[child]!, counts[child]!);
      }
    const { finish } = series.calculation;
    for (let group = 0; group < totals.length; group++)
      totals[group] = !counts[group] ? NaN : finish ? finish(totals[group]!, counts[group]!) : totals[group]!;
    return totals;
  }
}

/** Largest number of figures that are kept. Beyond it, figures are calculated again when they scroll into view. */
const mostKept = 1_000_000;

/** Calculates the figures of a report, for one row or one column at a time. NaN stands where there is no value. */
export class Figures {
  private readonly series: Series[];
  private readonly columnLeaves: Int32Array;
  private readonly lines = new Map<number, Float64Array[]>();

  constructor(
    table: DataTable,
    private readonly rows: Axis,
    private readonly columns: Axis,
    measures: readonly ReportMeasure[],
  ) {
    this.columnLeaves = columns.leaves(table.rows.length);
    this.series = measures.map((measure) => {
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
    const { values, calculation } = this.series[measure]!;
    return calculation === calculations.average || values.some((value) => value % 1);
  }

  /** Places of the rows that a figure belongs to, in the order of the data. */
  recordsOf(rowGroup: number, columnGroup: number): Int32Array {
    const [first, last] = leavesBelow(this.columns, columnGroup);
    const records = this.rows.order.subarray(...this.rows.rangeOf(rowGroup)).filter((row) => {
      const column = this.columnLeaves[row]!;
      return column >= first && column < last;
    });
    return records.sort();
  }

  /** Figures of one group of rows by measure, each for all groups of columns. */
  ofRow(group: number): Float64Array[] {
    let line = this.lines.get(group);
    if (line) return line;
    const { columns, rows, columnLeaves } = this;
    const [from, to] = rows.rangeOf(group);
    const leaf = columns.offsets[columns.depth]!;
    line = this.series.map((series) => {
      const folds = new Folds(columns, series);
      for (let at = from; at < to; at++) {
        const row = rows.order[at]!;
        folds.add(leaf + columnLeaves[row]!, series.values[row]!, 1);
      }
      return folds.finish();
    });
    if (this.lines.size * columns.count >= mostKept) this.lines.clear();
    this.lines.set(group, line);
    return line;
  }

  /** Figures of one group of columns and one measure, for all groups of rows. */
  ofColumn(group: number, measure: number): Float64Array {
    const { columns, rows, columnLeaves } = this;
    const series = this.series[measure]!;
    const { values } = series;
    const { order } = rows;
    const [first, last] = leavesBelow(columns, group);
    const folds = new Folds(rows, series);
    for (let leaf = rows.offsets[rows.depth]!; leaf < rows.count; leaf++) {
      const [from, to] = rows.rangeOf(leaf);
      for (let at = from; at < to; at++) {
        const row = order[at]!;
        const column = columnLeaves[row]!;
        if (column >= first && column < last) folds.add(leaf, values[row]!, 1);
      }
    }
    return folds.finish();
  }
}

/** Groups of the last field below a group, counted from the first one of that field. */
function leavesBelow(axis: Axis, group: number): [number, number] {
  let [first, last] = [group, group + 1];
  for (let level = axis.levelOf(group); level < axis.depth; level++)
    [first, last] = [axis.childrenOf(first)[0], axis.childrenOf(last - 1)[1]];
  const leaf = axis.offsets[axis.depth]!;
  return [first - leaf, last - leaf];
}
