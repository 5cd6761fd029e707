import type { DashboardRow } from '../../../../contract/index.ts';
import { columnIn, readFigure } from '../../engine/rows.ts';
import { compareMembers } from './member-order.ts';

/**
 * A list of numbers for rows or groups, to be filled. It is a plain array, since browsers reuse the memory of these: to
 * prepare a typed array of 100,000 numbers takes longer than to fill it.
 */
export const zeros = (count: number): number[] => Array<number>(count).fill(0);

/** A column with its members, numbered in their order: row 3 has the member `texts[codes[3]]`. */
export interface MemberColumn {
  codes: readonly number[];
  texts: string[];
}

/** The names of the columns are gathered from this many rows, since a row may lack some. */
const mostSearched = 200;

const isBlank = (value: unknown) => value === null || value === undefined || value === '';

/** Entries by their keys: a `Map` or a `WeakMap`. */
interface Entries<Key, Entry> {
  get(key: Key): Entry | undefined;
  set(key: Key, entry: Entry): unknown;
}
/** The entry of a key. It is made when it is first needed. */
function entryOf<Key, Entry>(entries: Entries<Key, Entry>, key: Key, make: () => Entry): Entry {
  let entry = entries.get(key);
  if (entry === undefined) entries.set(key, (entry = make()));
  return entry;
}

/** Rows of a report as columns. Each is read when it is first needed. */
export class DataTable {
  /** Names of the columns as the rows spell them. */
  readonly names: string[];
  /** The number of each row, from 0. */
  readonly rowNumbers: readonly number[];
  private readonly members = new Map<string, MemberColumn>();
  private readonly values = new Map<string, readonly number[]>();
  private readonly numeric = new Map<string, boolean>();
  private readonly decimal = new WeakMap<readonly number[], boolean>();

  constructor(
    readonly rows: readonly DashboardRow[],
    private readonly dateFormat: string,
  ) {
    this.names = [...new Set(rows.slice(0, mostSearched).flatMap((row) => Object.keys(row)))];
    const rowNumbers = zeros(rows.length);
    for (let row = 0; row < rows.length; row++) rowNumbers[row] = row;
    this.rowNumbers = rowNumbers;
  }

  /** The column of that name, in any letter case; undefined when the rows have none. */
  find(name: string): string | undefined {
    if (this.names.includes(name)) return name;
    const column = columnIn(Object.fromEntries(this.names.map((key) => [key, key])), name);
    return this.names.includes(column) ? column : undefined;
  }

  membersOf(name: string): MemberColumn {
    return entryOf(this.members, name, () => this.readMembers(name));
  }

  /** Numbers of a column; NaN where a row has none. */
  numbersOf(name: string): readonly number[] {
    return entryOf(this.values, `number ${name}`, () => this.readValues(name, readFigure));
  }

  /** 1 for each row with a value in the column, NaN for the others. */
  presenceOf(name: string): readonly number[] {
    return entryOf(this.values, `presence ${name}`, () => this.readValues(name, (value) => (isBlank(value) ? NaN : 1)));
  }

  /** Whether the column holds numbers and nothing else. */
  isNumeric(name: string): boolean {
    return entryOf(this.numeric, name, () => {
      const [numbers, presence] = [this.numbersOf(name), this.presenceOf(name)];
      return presence.includes(1) && numbers.every((value, row) => !Number.isNaN(value) || Number.isNaN(presence[row]));
    });
  }
  /** Whether any of a column's numbers has decimals. */
  hasDecimals(values: readonly number[]): boolean {
    return entryOf(this.decimal, values, () => values.some((value) => value % 1));
  }

  private readValues(name: string, read: (value: unknown) => number): readonly number[] {
    const values = zeros(this.rows.length);
    for (let row = 0; row < values.length; row++) values[row] = read(this.rows[row]![name]);
    return values;
  }

  private readMembers(name: string): MemberColumn {
    const { rows } = this;
    const codes = zeros(rows.length);
    // An object finds texts faster than a map, and takes 5 and "5" for one member.
    const codeByText = Object.create(null) as Record<string, number>;
    const unsorted: string[] = [];
    for (let row = 0; row < codes.length; row++) {
      const value = (rows[row]![name] ?? '') as string;
      let code = codeByText[value];
      if (code === undefined) {
        codeByText[value] = code = unsorted.length;
        unsorted.push(String(value));
      }
      codes[row] = code;
    }
    const compare = compareMembers(unsorted, this.dateFormat);
    const sortedCodes = unsorted.map((_, code) => code).sort(compare);
    const ranks = zeros(sortedCodes.length);
    for (const [rank, code] of sortedCodes.entries()) ranks[code] = rank;
    for (let row = 0; row < codes.length; row++) codes[row] = ranks[codes[row]!]!;
    return { codes, texts: sortedCodes.map((code) => unsorted[code]!) };
  }
}

/** Numbers of the rows that pass all filters. A filter for a column that the data lack lets all pass. */
export function selectRows(table: DataTable, filters: { uniqueName: string; members: string[] }[]): readonly number[] {
  const memberChecks = filters.flatMap(({ uniqueName, members }) => {
    const name = members.length ? table.find(uniqueName) : undefined;
    if (name === undefined) return [];
    const { codes, texts } = table.membersOf(name);
    const chosen = new Set(members.map((member) => member.trim()));
    return { codes, isChosen: Uint8Array.from(texts, (text) => Number(chosen.has(text.trim()))) };
  });
  return memberChecks.reduce(
    (selected, { codes, isChosen }) => selected.filter((row) => isChosen[codes[row]!]),
    table.rowNumbers,
  );
}
