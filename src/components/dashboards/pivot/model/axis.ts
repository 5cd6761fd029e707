import type { MemberColumn } from './table.ts';

type Codes = Pick<MemberColumn, 'codes'> & { count: number };

/** A stable sort in two passes, as the codes are few and dense. */
function sort(rows: Int32Array, { codes, count }: Codes): Int32Array {
  const places = new Int32Array(count + 1);
  for (let at = 0; at < rows.length; at++) places[codes[rows[at]!]! + 1]!++;
  for (let code = 0; code < count; code++) places[code + 1]! += places[code]!;
  const sorted = new Int32Array(rows.length);
  for (let at = 0; at < rows.length; at++) {
    const row = rows[at]!;
    sorted[places[codes[row]!]!++] = row;
  }
  return sorted;
}
export const sortByMember = (rows: Int32Array, { codes, texts }: MemberColumn): Int32Array =>
  sort(rows, { codes, count: texts.length });

/** More codes than these are slower to sort by than two columns one after the other. */
const mostCodes = 2 ** 16;

/** Columns that are sorted by in one go: neighbours have one code for each pair of their members. */
function joinColumns(fields: readonly MemberColumn[]): Codes[] {
  const joined: Codes[] = [];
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
 * The groups of a report's rows, or of its columns. Group 0 is the whole; the groups of the first field follow, then
 * those of the second one, and so on. The rows of each group stand together in `order`.
 */
export class Axis {
  readonly order: Int32Array;
  /** Where the groups of each level begin; a last entry tells their number. */
  readonly offsets: number[] = [0, 1];
  /** First row of each group in `order`, and behind the last one of a level the number of rows. */
  private readonly starts: Int32Array[];
  private readonly children: Int32Array[] = [];

  constructor(
    rows: Int32Array,
    readonly fields: readonly MemberColumn[],
  ) {
    this.order = joinColumns(fields).reduceRight(sort, rows);
    this.starts = [Int32Array.of(0, rows.length)];
    for (const { codes } of fields) this.divide(codes);
  }

  get depth(): number {
    return this.fields.length;
  }
  get count(): number {
    return this.offsets.at(-1)!;
  }

  /** 0 for the whole, 1 for groups of the first field. */
  levelOf(group: number): number {
    let level = 0;
    while (group >= this.offsets[level + 1]!) level++;
    return level;
  }

  /** First and last row of a group in `order`, the latter exclusive. */
  rangeOf(group: number): [number, number] {
    const level = this.levelOf(group);
    const at = group - this.offsets[level]!;
    return [this.starts[level]![at]!, this.starts[level]![at + 1]!];
  }

  /** First and last group below a group, the latter exclusive; none below a group of the last field. */
  childrenOf(group: number): [number, number] {
    const level = this.levelOf(group);
    const children = this.children[level];
    if (!children) return [0, 0];
    const at = group - this.offsets[level]!;
    return [this.offsets[level + 1]! + children[at]!, this.offsets[level + 1]! + children[at + 1]!];
  }

  /** Members from the first field down to the group's own. */
  pathOf(group: number): string[] {
    const row = this.order[this.rangeOf(group)[0]]!;
    return this.fields.slice(0, this.levelOf(group)).map(({ codes, texts }) => texts[codes[row]!]!);
  }
  memberOf(group: number): string {
    return this.pathOf(group).at(-1) ?? '';
  }
  /** Number of the group's own member in its column. */
  codeOf(group: number): number {
    return this.fields[this.levelOf(group) - 1]!.codes[this.order[this.rangeOf(group)[0]]!]!;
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

  /** Groups of the last field, for each row of the data; without fields all belong to the whole. */
  leaves(rowCount: number): Int32Array {
    const leaves = new Int32Array(rowCount);
    if (!this.depth) return leaves;
    const starts = this.starts.at(-1)!;
    for (let leaf = 0; leaf < starts.length - 1; leaf++)
      for (let at = starts[leaf]!; at < starts[leaf + 1]!; at++) leaves[this.order[at]!] = leaf;
    return leaves;
  }

  private divide(codes: Int32Array): void {
    const { order } = this;
    const above = this.starts.at(-1)!;
    const starts = new Int32Array(order.length + 1);
    const children = new Int32Array(above.length);
    let count = 0;
    for (let parent = 0; parent < above.length - 1; parent++) {
      children[parent] = count;
      let last = -1;
      for (let at = above[parent]!; at < above[parent + 1]!; at++) {
        const code = codes[order[at]!]!;
        if (code !== last) starts[count++] = at;
        last = code;
      }
    }
    children[above.length - 1] = count;
    starts[count] = order.length;
    this.starts.push(starts.subarray(0, count + 1));
    this.children.push(children);
    this.offsets.push(this.offsets.at(-1)! + count);
  }
}
