import { zeros, type MemberColumn } from './table.ts';

/**
 * The code of each row of the data: the number of its member in a column, or of its pair of members in joined columns.
 * All codes are below `count`.
 */
type RowCodes = Pick<MemberColumn, 'codes'> & { count: number };

/** Rows in groups that stand one after the other. */
interface GroupedRows {
  rows: number[];
  /** The index at which each group begins; a last entry holds the number of rows. */
  starts: number[];
}

/**
 * Groups rows by their codes. Counting them is fast, since the codes are few; rows with the same code keep their order.
 */
function groupByCode(rows: readonly number[], { codes, count }: RowCodes): GroupedRows {
  const nextIndex = zeros(count + 1);
  for (let index = 0; index < rows.length; index++) nextIndex[codes[rows[index]!]! + 1]!++;
  for (let code = 0; code < count; code++) nextIndex[code + 1]! += nextIndex[code]!;
  const starts = nextIndex.filter((start, code) => start !== nextIndex[code + 1]);
  const sorted = zeros(rows.length);
  for (let index = 0; index < rows.length; index++) {
    const row = rows[index]!;
    sorted[nextIndex[codes[row]!]!++] = row;
  }
  return { rows: sorted, starts };
}
export const sortByMember = (rows: readonly number[], { codes, texts }: MemberColumn): number[] =>
  groupByCode(rows, { codes, count: texts.length }).rows;

/** Sorting once by more codes than these takes longer than sorting by two columns one after the other. */
const mostCodes = 2 ** 16;

/** Joins neighbouring columns into one with a code for each pair of their members, so that fewer sorts are needed. */
function joinColumns(fields: readonly MemberColumn[]): RowCodes[] {
  const joined: { codes: number[]; count: number }[] = [];
  for (const { codes, texts } of fields) {
    const last = joined.at(-1);
    const count = texts.length;
    if (!last || last.count * count > mostCodes) {
      joined.push({ codes: codes.slice(), count });
      continue;
    }
    for (let row = 0; row < codes.length; row++) last.codes[row] = last.codes[row]! * count + codes[row]!;
    last.count *= count;
  }
  return joined;
}

/** Divides groups of rows wherever the code changes from one row to the next. Takes and returns their `starts`. */
function divide(rows: readonly number[], starts: readonly number[], codes: readonly number[]): number[] {
  const divided: number[] = [];
  for (let group = 0; group < starts.length - 1; group++) {
    let lastCode = -1;
    for (let index = starts[group]!; index < starts[group + 1]!; index++) {
      const code = codes[rows[index]!]!;
      if (code !== lastCode) divided.push(index);
      lastCode = code;
    }
  }
  divided.push(rows.length);
  return divided;
}

/**
 * The groups of a report's rows, or of its columns, by their numbers. Group 0 holds all rows of the data (level 0). The
 * groups of the first field follow (level 1), then those of the second one, and so on. The groups of the lowest level
 * are leaves: they are also counted from 0 on their own.
 */
export class Axis {
  /** Numbers of the data's rows, sorted by the fields, so that the rows of each group stand together. */
  readonly sortedRows: readonly number[];
  /** Where each leaf begins in `sortedRows`; a last entry holds the number of rows. */
  readonly leafStarts: readonly number[];
  /** The first group of each level; a last entry holds the number of all groups. */
  readonly firstGroups: number[] = [0, 1];
  /** The first row of each leaf, which has the members of the leaf and of the groups above it. */
  private readonly leafRows: readonly number[];
  /** By level: the first leaf of each group; a last entry holds the number of leaves. */
  private readonly firstLeaves: (readonly number[])[];
  /** By level: where the children of each group begin within the next level; a last entry holds their number. */
  private readonly childStarts: (readonly number[])[] = [];

  constructor(
    rows: readonly number[],
    readonly fields: readonly MemberColumn[],
  ) {
    // Rows are sorted by the first column last, so that its order counts most. The other columns divide its groups.
    const [first, ...others] = joinColumns(fields);
    const presorted = others.reduceRight((ordered, column) => groupByCode(ordered, column).rows, rows);
    const sorted = first ? groupByCode(presorted, first) : { rows, starts: [0, rows.length] };
    this.sortedRows = sorted.rows;
    this.leafStarts = others.reduce((starts, { codes }) => divide(sorted.rows, starts, codes), sorted.starts);
    this.leafRows = this.leafStarts.slice(0, -1).map((start) => sorted.rows[start]!);
    this.firstLeaves = [[0, this.leafRows.length]];
    for (const { codes } of fields) {
      const parents = this.firstLeaves.at(-1)!;
      const children = divide(this.leafRows, parents, codes);
      let lastChild = 0;
      this.childStarts.push(parents.map((leaf) => (lastChild = children.indexOf(leaf, lastChild))));
      this.firstLeaves.push(children);
      this.firstGroups.push(this.count + children.length - 1);
    }
  }

  get depth(): number {
    return this.fields.length;
  }
  get count(): number {
    return this.firstGroups.at(-1)!;
  }

  /** 0 for the whole, 1 for groups of the first field. */
  levelOf(group: number): number {
    let level = 0;
    while (group >= this.firstGroups[level + 1]!) level++;
    return level;
  }

  /** First and last leaf of a group, the latter exclusive. */
  leavesOf(group: number): [number, number] {
    const level = this.levelOf(group);
    const index = group - this.firstGroups[level]!;
    return [this.firstLeaves[level]![index]!, this.firstLeaves[level]![index + 1]!];
  }

  /** Where a group begins and ends in `sortedRows`, the end exclusive. */
  rangeOf(group: number): [number, number] {
    const [first, last] = this.leavesOf(group);
    return [this.leafStarts[first]!, this.leafStarts[last]!];
  }

  /** First and last group below a group, the latter exclusive; none below a group of the last field. */
  childrenOf(group: number): [number, number] {
    const level = this.levelOf(group);
    const childStarts = this.childStarts[level];
    if (!childStarts) return [0, 0];
    const index = group - this.firstGroups[level]!;
    return [this.firstGroups[level + 1]! + childStarts[index]!, this.firstGroups[level + 1]! + childStarts[index + 1]!];
  }

  /** Members from the first field down to the group's own. */
  pathOf(group: number): string[] {
    const row = this.leafRows[this.leavesOf(group)[0]]!;
    return this.fields.slice(0, this.levelOf(group)).map(({ codes, texts }) => texts[codes[row]!]!);
  }
  memberOf(group: number): string {
    return this.pathOf(group).at(-1) ?? '';
  }
  /** Number of the group's own member in its column. */
  codeOf(group: number): number {
    return this.fields[this.levelOf(group) - 1]!.codes[this.leafRows[this.leavesOf(group)[0]]!]!;
  }

  /** The group of a path; undefined when the data no longer has it. */
  find(path: readonly string[]): number | undefined {
    let group = 0;
    for (const [level, member] of path.entries()) {
      const [first, last] = this.childrenOf(group);
      const code = this.fields[level]?.texts.indexOf(member) ?? -1;
      let child = first;
      while (child < last && this.codeOf(child) !== code) child++;
      if (child === last) return undefined;
      group = child;
    }
    return group;
  }

  /** The leaf that each row of the data belongs to. */
  leafByRow(rowCount: number): number[] {
    const leafByRow = zeros(rowCount);
    for (let leaf = 1; leaf < this.leafRows.length; leaf++)
      for (let index = this.leafStarts[leaf]!; index < this.leafStarts[leaf + 1]!; index++)
        leafByRow[this.sortedRows[index]!] = leaf;
    return leafByRow;
  }
}
