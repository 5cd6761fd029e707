import type { RowValues, TransactionRow } from '../../src/contract/index.ts';
import { rowsOf, savedRow, type Area, type SuiteObject } from './definitions.ts';

/** A saved record: the rows of all its forms, the row of the first form first. */
export type SavedRecord = TransactionRow[];

/** A transaction that is open in a client's editor. */
export interface OpenEditor {
  object: SuiteObject;
  /** "A" add, "E" edit, "V" view. */
  mode: string;
  rows: TransactionRow[];
  /** The process that was started last. `end` is its result, which is missing while it runs. */
  started?: { id: string; end?: string };
  /** The last save, with its answer. A client that did not get the answer sends the same content again. */
  finished?: { content: string; tranId: string; answer: string };
}

export interface Records {
  objects: SuiteObject[];
  /** Menu entries of the areas. */
  menu: NonNullable<Area['menu']>[];
  /** Records by the name of their object, oldest first. */
  records: Map<string, SavedRecord[]>;
  /** Open editors by user code, "/" and editor id. */
  openEditors: Map<string, OpenEditor>;
}

export const findObject = (company: Records, objName: string): SuiteObject | undefined =>
  company.objects.find(({ name }) => name === objName);

export const recordsOf = (company: Records, objName: string): SavedRecord[] => company.records.get(objName) ?? [];

/** Values of a record's first form. */
export const headOf = (record: SavedRecord): RowValues => rowsOf(record, 1)[0]?.values ?? {};

export const findRecord = (company: Records, objName: string, key: string): SavedRecord | undefined =>
  key ? recordsOf(company, objName).find(([head]) => head?.dbId === key) : undefined;

/** Values of the first form of a record, for instance of the customer whose key is in an order. */
export function findMaster(company: Records, objName: string, key = ''): RowValues | undefined {
  const record = findRecord(company, objName, key);
  return record && headOf(record);
}

/** Whether the row contains every word of the text, in any letter case. */
export function matches(values: RowValues, text: string): boolean {
  const all = Object.values(values).join('\n').toLowerCase();
  return text
    .toLowerCase()
    .split(/\s+/)
    .every((word) => all.includes(word));
}

/** Records that a field's look-up offers, their keys in the first column. Empty if the field has no look-up. */
export function lookUp(company: Records, objName: string, fieldName: string, text = ''): RowValues[] {
  const columns = findObject(company, objName)?.forms.flatMap((form) => form.columns) ?? [];
  const source = columns.find(({ name }) => name.toLowerCase() === fieldName.toLowerCase())?.lookup;
  return source
    ? recordsOf(company, source)
        .map(headOf)
        .filter((values) => matches(values, text))
    : [];
}

/** Rows of a transaction as the database stores them: without the deleted ones, renumbered, each with its key. */
export const writeRecord = ({ forms }: SuiteObject, rows: TransactionRow[]): SavedRecord =>
  forms.flatMap(({ key, columns }, index) => {
    const remaining = rowsOf(rows, index + 1).filter(({ state }) => state?.updateFlag !== 'D');
    return remaining.map(({ values, taxes }, at) => {
      const cells = columns.map(({ name }) => [name, values[name] ?? '']);
      const row = savedRow(index + 1, at + 1, Object.fromEntries(cells) as RowValues, key);
      return taxes === undefined ? row : { ...row, taxes };
    });
  });
