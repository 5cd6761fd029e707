import { readSourceAnswer, type DashboardRow, type SourceAnswer } from '../../../contract/index.ts';
import { throwIfRefused, unreadable } from '../../core/server.ts';

/** Reads the answer of a data source. Throws an error with words for the user if it is a refusal, or empty. */
export function readAnswer(answer: unknown): SourceAnswer {
  let content: SourceAnswer;
  try {
    content = readSourceAnswer(answer);
  } catch {
    throw unreadable();
  }
  // An answer with rows refuses nothing.
  if (content.data === undefined) throwIfRefused(content);
  return content;
}

/** The rows in the answer of a data source, however deep they lie. None when the answer has no rows. */
export function rowsOf(answer: unknown): DashboardRow[] {
  if (Array.isArray(answer)) return answer as DashboardRow[];
  if (answer === null || typeof answer !== 'object') return [];
  const { data, DETAILS } = answer as Record<string, unknown>;
  const rows = data ?? DETAILS;
  // A single row may stand without a list.
  const isRow = typeof rows === 'object' && rows !== null && !('data' in rows) && !('DETAILS' in rows);
  return isRow && !Array.isArray(rows) ? [rows as DashboardRow] : rowsOf(rows);
}

/** The name under which the rows hold a column: data sources and metadata differ in letter case. */
export function columnIn(row: DashboardRow | undefined, name: string): string {
  if (!row || name in row) return name;
  const upperName = name.toUpperCase();
  return Object.keys(row).find((key) => key.toUpperCase() === upperName) ?? name;
}

export const valueIn = (row: DashboardRow, name: string): unknown => row[columnIn(row, name)];

export const textIn = (row: DashboardRow, name: string): string => String(valueIn(row, name) ?? '');

/** A figure as data sources write it: 1200, "1200" or "1,200". NaN for a text that is none. */
export function readFigure(value: unknown): number {
  if (typeof value === 'number') return value;
  const text = String(value ?? '').trim();
  return /\d/.test(text) && /^-?[\d,]*(\.\d*)?$/.test(text) ? Number(text.replaceAll(',', '')) : NaN;
}

/** The figure in a column. A value that is no figure counts as 0. */
export const numberIn = (row: DashboardRow, name: string): number => readFigure(valueIn(row, name)) || 0;
