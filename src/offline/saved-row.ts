import type { RowValues } from '../contract/index.ts';

type Row = Record<string, unknown>;

/** A row of a data model's text: its first position, the position behind it, and its columns. */
interface FoundRow {
  start: number;
  end: number;
  row: Row;
}

/** Position of the next brace from `from` on, forwards or backwards. `from` must lie outside of quoted texts. */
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
  const keyPattern = JSON.stringify(key).replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
  const found = new RegExp(`(?<!\\\\)"id"\\s*:\\s*${keyPattern}`).exec(text);
  return found && readRow(text, findBrace(text, found.index - 1, -1, '{'));
}

/** The column that repeats `id` or `value`: a row has its key and its name twice. */
const mirrorOf = (row: Row, name: 'id' | 'value') =>
  Object.keys(row).find((column) => column !== 'id' && column !== 'value' && row[column] === row[name]);

/**
 * Adds a saved record to the text of a data model, or replaces its row, without parsing all rows: there may be a
 * hundred thousand. Returns null when the text has no row that shows the columns.
 */
export function putRow(text: string, key: string, values: RowValues): string | null {
  const firstRow = /^\s*(?:\{\s*"DETAILS"\s*:\s*)?\[\s*(?=\{)/.exec(text)?.[0].length;
  if (firstRow === undefined) return null;
  const oldRow = findRow(text, key);
  const template = oldRow ?? readRow(text, firstRow);
  if (!template) return null;
  const [keyColumn, nameColumn] = [mirrorOf(template.row, 'id'), mirrorOf(template.row, 'value')];
  const row: Row = Object.fromEntries(
    Object.entries(template.row).map(([column, value]) => [column, values[column] ?? (oldRow ? value : '')]),
  );
  if (keyColumn) row[keyColumn] = key;
  if ('id' in row) row.id = key;
  if ('value' in row) row.value = nameColumn ? row[nameColumn] : key;
  const written = JSON.stringify(row);
  return oldRow
    ? text.slice(0, oldRow.start) + written + text.slice(oldRow.end)
    : `${text.slice(0, firstRow)}${written},${text.slice(firstRow)}`;
}
