import { readPophelpAnswer, type PophelpAnswer } from '../../contract/index.ts';
import { unreadable } from './server.ts';

/** A row of a look-up. Its `id` is the name of the record with its keys in parentheses: "Albion Stores (C100)". */
export type LookupRow = Record<string, string> & { id: string };

/** Keys in the `id` of a row. The name in front of them may have parentheses of its own. */
export const keysOf = (id: string): string[] =>
  (/\(([^()]*)\)\s*$/.exec(id)?.[1] ?? '')
    .split(',')
    .map((key) => key.trim())
    .filter(Boolean);
/** The first key in the `id` of a row, which filters take. An id without keys is returned whole. */
export const keyOf = (id: string): string => keysOf(id)[0] ?? id;
export const nameOf = (id: string): string => id.replace(/\s*\([^()]*\)\s*$/, '') || id;

function readAnswer(text: string): PophelpAnswer {
  try {
    return readPophelpAnswer(text);
  } catch {
    throw unreadable();
  }
}

/**
 * Reads the rows of a look-up's answer. The first column has the key. The name stands in the default column of the
 * answer, or in the second one when that is the key's. A column `id` may be an ordinary one: only if it ends with keys
 * in all rows does it stand for the record.
 */
export function readLookupRows(text: string): LookupRow[] {
  // The server may answer nothing where no record fits.
  if (!text.trim()) return [];
  const { rows, defaultCol } = readAnswer(text);
  if (rows.every(({ id = '' }) => keysOf(id).length)) return rows as LookupRow[];
  return rows.map((row) => {
    const values = Object.values(row);
    const name = (defaultCol > 1 ? values[defaultCol - 1] : values[1]) ?? values[0] ?? '';
    return { ...row, id: `${name} (${values[0] ?? ''})` };
  });
}
