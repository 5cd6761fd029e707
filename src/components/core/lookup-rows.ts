import { readPophelpAnswer } from '../../contract/index.ts';

/** A row of a look-up; its `id` says what was chosen, with the keys at its end: "Albion Stores (C100)". */
export type LookupRow = Record<string, string> & { id: string };

/** Keys of a chosen row. The name in front of them may have parentheses of its own. */
export const keysOf = (id: string): string[] =>
  (/\(([^()]*)\)\s*$/.exec(id)?.[1] ?? '')
    .split(',')
    .map((key) => key.trim())
    .filter(Boolean);
/** The first key of a chosen row, which filters take. An id without keys is returned whole. */
export const keyOf = (id: string): string => keysOf(id)[0] ?? id;
export const nameOf = (id: string): string => id.replace(/\s*\([^()]*\)\s*$/, '') || id;

/**
 * Rows of a look-up's answer. The key stands in the first column, and the name in the one that goes into the field, or
 * behind the key.
 */
export function readLookupRows(text: string): LookupRow[] {
  const { rows, defaultCol } = readPophelpAnswer(text);
  return rows.map((row) => {
    const values = Object.values(row);
    const name = (defaultCol > 1 ? values[defaultCol - 1] : values[1]) ?? values[0] ?? '';
    return { ...row, id: row.id ?? `${name} (${values[0] ?? ''})` };
  });
}
