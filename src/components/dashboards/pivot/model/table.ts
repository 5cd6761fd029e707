import type { DashboardRow } from '../../../../contract/index.ts';
import { columnIn, readFigure } from '../../engine/rows.ts';
import { compareMembers } from './member-order.ts';

/** A column with its members, numbered in their order: row 3 has the member `texts[codes[3]]`. */
export interface MemberColumn {
  codes: Int32Array;
  texts: string[];
}

/** The names of the columns are gathered from this many rows, since a row may lack some. */
const mostSearched = 200;

const isBlank = (value: unknown) => value === null || value === undefined || value === '';

/** Rows of a report as typed columns. Each is read when it is first needed. */
export class DataTable {
  /** Names of the columns as the rows spell them. */
  readonly names: string[];
  private readonly members = new Map<string, MemberColumn>();
  private readonly values = new Map<string, Float64Array>();
  private readonly numeric = new Map<string, boolean>();

  constructor(
    readonly rows: readonly DashboardRow[],
    private readonly dateFormat: string,
  ) {
    this.names = [...new Set(rows.slice(0, mostSearched).flatMap((row) => Object.keys(row)))];
  }

  /** The column of that name, in any letter case; undefined when the rows have none. */
  find(name: string): string | undefined {
    if (this.names.includes(name)) return name;
    const column = columnIn(Object.fromEntries(this.names.map((key) => [key, key])), name);
    return this.names.includes(column) ? column : undefined;
  }

  membersOf(name: string): MemberColumn {
    let column = this.members.get(name);
    if (!column) this.members.set(name, (column = this.readMembers(name)));
    return column;
  }

  /** Numbers of a column; NaN where a row has none. */
  numbersOf(name: string): Float64Array {
    return this.readValues(`number ${name}`, name, readFigure);
  }

  /** 1 for each row with a value in the column, NaN for the others. */
  presenceOf(name: string): Float64Array {
    return this.readValues(`presence ${name}`, name, (value) => (isBlank(value) ? NaN : 1));
  }

  /** Whether the column holds numbers and nothing else. */
  isNumeric(name: string): boolean {
    let isNumeric = this.numeric.get(name);
    if (isNumeric === undefined) {
      const [numbers, presence] = [this.numbersOf(name), this.presenceOf(name)];
      isNumeric =
        presence.includes(1) && numbers.every((value, row) => !Number.isNaN(value) || Number.isNaN(presence[row]));
      this.numeric.set(name, isNumeric);
    }
    return isNumeric;
  }
  hasDecimals(name: string): boolean {
    return this.numbersOf(name).some((value) => value % 1);
  }

  private readValues(key: string, name: string, read: (value: unknown) => number): Float64Array {
    let values = this.values.get(key);
    if (!values) {
      values = new Float64Array(this.rows.length);
      for (let row = 0; row < values.length; row++) values[row] = read(this.rows[row]![name]);
      this.values.set(key, values);
    }
    return values;
  }

  private readMembers(name: string): MemberColumn {
    const { rows } = this;
    const codes = new Int32Array(rows.length);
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
    const ranks = new Int32Array(sortedCodes.length);
    for (const [rank, code] of sortedCodes.entries()) ranks[code] = rank;
    for (let row = 0; row < codes.length; row++) codes[row] = ranks[codes[row]!]!;
    return { codes, texts: sortedCodes.map((code) => unsorted[code]!) };
  }
}

/** Numbers of the rows that pass all filters. A filter for a column that the data lack lets all pass. */
export function selectRows(table: DataTable, filters: { uniqueName: string; members: string[] }[]): Int32Array {
  const memberChecks = filters.flatMap(({ uniqueName, members }) => {
    const name = members.length ? table.find(uniqueName) : undefined;
    if (name === undefined) return [];
    const { codes, texts } = table.membersOf(name);
    const chosen = new Set(members.map((member) => member.trim()));
    return { codes, isChosen: Uint8Array.from(texts, (text) => Number(chosen.has(text.trim()))) };
  });
  const selected = new Int32Array(table.rows.length);
  let count = 0;
  for (let row = 0; row < selected.length; row++)
    if (!memberChecks.length || memberChecks.every(({ codes, isChosen }) => isChosen[codes[row]!]))
      selected[count++] = row;
  return selected.subarray(0, count);
}
