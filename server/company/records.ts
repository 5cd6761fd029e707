import type { RowValues, TransactionRow } from '../../src/contract/index.ts';
import { rowsOf, savedRow, type Area, type SuiteObject } from './definitions.ts';

/** A saved transaction: the rows of all its forms. */
export type SavedRecord = TransactionRow[];

/** A transaction that a client works on, from its first call to the finish. */
export interface OpenEditor {
  object: SuiteObject;
  /** "A" add, "E" edit, "V" view. */
  mode: string;
  rows: TransactionRow[];
  /** The process that was started last, and how it has ended; nothing while it runs. */
  started?: { id: string; end?: string };
  /** What was saved, and the answer to it: a client that did not get it asks again. */
  finished?: { content: string; tranId: string; answer: string };
}

export interface Records {
  objects: SuiteObject[];
  /** What the areas add to the menu. */
  menu: NonNullable<Area['menu']>[];
  /** By object, oldest first. */
  records: Map<string, SavedRecord[]>;
  /** By user and editor id. */
  openEditors: Map<string, OpenEditor>;
}

export const findObject = (company: Records, objName: string): SuiteObject | undefined =>
  company.objects.find(({ name }) => name === objName);

export const recordsOf = (company: Records, objName: string): SavedRecord[] => company.records.get(objName) ?? [];

/** Values of the first form. */
export const headOf = (record: SavedRecord): RowValues => rowsOf(record, 1)[0]?.values ?? {};

export const findRecord = (company: Records, objName: string, key: string): SavedRecord | undefined =>
  key ? recordsOf(company, objName).find(([head]) => head?.dbId === key) : undefined;

/** Values of the master record that a lookup has chosen. */
export function findMaster(company: Records, objName: string, key = ''): RowValues | undefined {
  const record = findRecord(company, objName, key);
  return record && headOf(record);
}

/** Whether every word stands somewhere in the row, in any letter case. */
export function matches(values: RowValues, text: string): boolean {
  const all = Object.values(values).join('\n').toLowerCase();
  return text
    .toLowerCase()
    .split(/\s+/)
    .every((word) => all.includes(word));
}

/** Records that a lookup offers for a field, key first; none when the field has no lookup. */
export function lookUp(company: Records, objName: string, fieldName: string, text = ''): RowValues[] {
  const columns = findObject(company, objName)?.forms.flatMap((form) => form.columns) ?? [];
  const source = columns.find(({ name }) => name.toLowerCase() === fieldName.toLowerCase())?.lookup;
  return source
    ? recordsOf(company, source)
        .map(headOf)
        .filter((values) => matches(values, text))
    : [];
}

/** Rows as the database keeps them: numbered afresh, without the deleted ones, each with its key. */
export const writeRecord = ({ forms }: SuiteObject, rows: TransactionRow[]): SavedRecord =>
  forms.flatMap(({ key, columns }, index) => {
    const kept = rowsOf(rows, index + 1).filter(({ state }) => state?.updateFlag !== 'D');
    return kept.map(({ values, taxes }, at) => {
      const known = columns.map(({ name }) => [name, values[name] ?? '']);
      const row = savedRow(index + 1, at + 1, Object.fromEntries(known) as RowValues, key);
      return taxes === undefined ? row : { ...row, taxes };
    });
  });
