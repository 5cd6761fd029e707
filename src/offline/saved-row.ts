import type { RowValues } from '../contract/index.ts';

type Row = Record<string, unknown>;

/** A row of a data model's text: where it stands, and its columns. */
interface FoundRow {
  start: number;
  end: number;
  row: Row;
}

/** Position of the next such brace before or after a position. The start must lie outside of quoted texts. */
function findBrace(text: string, from: number, step: 1 | -1, brace: '{' | '}'): number {
  let isInText = false;
  for (let at = from; at >= 0 && at < text.length; at += step) {
    if (text[at] === brace && !isInText) return at;
    if (text[at] !== '"') continue;
    let escapes = 0;
    while (text[at - 1 - escapes] === '\\') escapes++;
    if (escapes % 2 === 0) isInText = !isInText;
  }
  return -1;
}

function readRow(text: string, start: number): FoundRow | null {
  const end = start < 0 ? -1 : findBrace(text, start, 1, '}') + 1;
  return end > 0 ? { start, end, row: JSON.parse(text.slice(start, end)) as Row } : null;
}

function findRow(text: string, key: string): FoundRow | null {
  const written = JSON.stringify(key).replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
  const found = new RegExp(`(?<!\\\\)"id"\\s*:\\s*${written}`).exec(text);
  return found && readRow(text, findBrace(text, found.index - 1, -1, '{'));
}

/** Key and name stand in a row twice: as `id` and `value`, and in columns of their own. */
const mirrorOf = (row: Row, name: 'id' | 'value') =>
  Object.keys(row).find((column) => column !== 'id' && column !== 'value' && row[column] === row[name]);

/**
 * Adds a saved record to the text of a data model, or replaces its row, without parsing all rows: there may be a
 * hundred thousand. Null when the text has no row to take the columns from.
 */
export function putRow(text: string, key: string, values: RowValues): string | null {
  const list = /^\s*(?:\{\s*"DETAILS"\s*:\s*)?\[\s*(?=\{)/.exec(text)?.[0].length;
  if (list === undefined) return null;
  const before = findRow(text, key);
  const pattern = before ?? readRow(text, list);
  if (!pattern) return null;
  const [keyColumn, nameColumn] = [mirrorOf(pattern.row, 'id'), mirrorOf(pattern.row, 'value')];
  const row: Row = Object.fromEntries(
    Object.entries(pattern.row).map(([column, told]) => [column, values[column] ?? (before ? told : '')]),
  );
  if (keyColumn) row[keyColumn] = key;
  if ('id' in row) row.id = key;
  if ('value' in row) row.value = nameColumn ? row[nameColumn] : key;
  const written = JSON.stringify(row);
  return before
    ? text.slice(0, before.start) + written + text.slice(before.end)
    : `${text.slice(0, list)}${written},${text.slice(list)}`;
}
