import type { MemberColumn } from './table.ts';

/** A code below `count` for each row of the data. */
type RowCodes = Pick<MemberColumn, 'codes'> & { count: number };

/**
 * Sorts rows by their codes. Counting them is fast, since the codes are few; rows with the same code keep their order.
 */
function sortByCode(rows: Int32Array, { codes, count }: RowCodes): Int32Array {
  const nextIndex = new Int32Array(count + 1);
  for (let index = 0; index < rows.length; index++) nextIndex[codes[rows[index]!]! + 1]!++;
  for (let code = 0; code < count; code++) nextIndex[code + 1]! += nextIndex[code]!;
  const sorted = new Int32Array(rows.length);
  for (let index = 0; index < rows.length; index++) {
    const row = rows[index]!;
    sorted[nextIndex[codes[row]!]!++] = row;
  }
  return sorted;
}
export const sortByMember = (rows: Int32Array, { codes, texts }: MemberColumn): Int32Array =>
  sortByCode(rows, { codes, count: texts.length });

/** Sorting once by more codes than these takes longer than sorting by two columns one after the other. */
const mostCodes = 2 ** 16;

/** Joins neighbouring columns into one with a code for each pair of their members, so that fewer sorts are needed. */
function joinColumns(fields: readonly MemberColumn[]): RowCodes[] {
  const joined: RowCodes[] = [];
  for (const { codes, texts } of fields) {
    const last = joined.at(-1);
    const count = texts.length;
    if (!last || last.count * count > mostCodes) {
      joined.push({ codes, count });
      continue;
    }
    const pairs = new Int32Array(codes.length);
    for (let row = 0; row < codes.length; row++) pairs[row] = last.codes[row]! * count + codes[row]!;
    joined[joined.length - 1] = { codes: pairs, count: last.count * count };
  }
  return joined;
}

/**
 * The groups of a report's rows, or of its columns, by their numbers. Group 0 holds all rows of the data (level 0). The
 * groups of the first field follow (level 1), then those of the second one, and so on.
 */
export class Axis {
  /** Numbers of the data's rows, sorted by the fields, so that the rows of each group stand together. */
  readonly sortedRows: Int32Array;
  /** The first group of each level; a last entry holds the number of all groups. */
  readonly firstGroups: number[] = [0, 1];
  /** By level: where each group begins in `sortedRows`; a last entry holds the number of rows. */
  private readonly rowStarts: Int32Array[];
  /** By level: where the children of each group begin within the next level; a last entry holds their number. */
  private readonly childStarts: Int32Array[] = [];

  constructor(
    rows: Int32Array,
    readonly fields: readonly MemberColumn[],
  ) {
    this.sortedRows = joinColumns(fields).reduceRight(sortByCode, rows);
    this.rowStarts = [Int32Array.of(0, rows.length)];
    for (const { codes } of fields) this.divide(codes);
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

  /** Where a group begins and ends in `sortedRows`, the end exclusive. */
  rangeOf(group: number): [number, number] {
    const level = this.levelOf(group);
    const index = group - this.firstGroups[level]!;
    return [this.rowStarts[level]![index]!, this.rowStarts[level]![index + 1]!];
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
    const row = this.sortedRows[this.rangeOf(group)[0]]!;
    return this.fields.slice(0, this.levelOf(group)).map(({ codes, texts }) => texts[codes[row]!]!);
  }
  memberOf(group: number): string {
    return this.pathOf(group).at(-1) ?? '';
  }
  /** Number of the group's own member in its column. */
  codeOf(group: number): number {
    return this.fields[this.levelOf(group) - 1]!.codes[this.sortedRows[this.rangeOf(group)[0]]!]!;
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

  /**
   * The group of the last field that each row of the data belongs to, counted from the first group of that field.
   * Without fields all rows belong to group 0.
   */
  leafByRow(rowCount: number): Int32Array {
    const leafByRow = new Int32Array(rowCount);
    if (!this.depth) return leafByRow;
    const starts = this.rowStarts.at(-1)!;
    for (let leaf = 0; leaf < starts.length - 1; leaf++)
      for (let index = starts[leaf]!; index < starts[leaf + 1]!; index++) leafByRow[this.sortedRows[index]!] = leaf;
    return leafByRow;
  }

  /** Adds a level: divides the groups of the lowest one by the codes of the next field. */
  private divide(codes: Int32Array): void {
    const { sortedRows } = this;
    const parentStarts = this.rowStarts.at(-1)!;
    const starts = new Int32Array(sortedRows.length + 1);
    const childStarts = new Int32Array(parentStarts.length);
    let count = 0;
    for (let parent = 0; parent < parentStarts.length - 1; parent++) {
      childStarts[parent] = count;
      let lastCode = -1;
      for (let index = parentStarts[parent]!; index < parentStarts[parent + 1]!; index++) {
        const code = codes[sortedRows[index]!]!;
        if (code !== lastCode) starts[count++] = index;
        lastCode = code;
      }
    }
    childStarts[parentStarts.length - 1] = count;
    starts[count] = sortedRows.length;
    this.rowStarts.push(starts.subarray(0, count + 1));
    this.childStarts.push(childStarts);
    this.firstGroups.push(this.firstGroups.at(-1)! + count);
  }
}
