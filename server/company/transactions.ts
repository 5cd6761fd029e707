import { messageOf, parseDate } from '../../src/base/index.ts';
import {
  readArgument,
  readTransaction,
  type RowValues,
  type ServerError,
  type TransactionRow,
} from '../../src/contract/index.ts';
import { may, newRow, rowsOf, type Column, type SuiteObject, type Transaction } from './definitions.ts';
import type { Company, User } from './index.ts';
import { findMaster, findObject, findRecord, headOf, recordsOf, writeRecord } from './records.ts';
import { datePattern } from './samples.ts';
import { workOut } from './working-out.ts';

export interface SaveResult {
  /** Key of the saved transaction; empty when it was refused. */
  tranId: string;
  errors: Partial<ServerError>[];
  rows: TransactionRow[];
}

const errorWith = (id: string, message: string, description: string, column?: string): Partial<ServerError> => ({
  id,
  message,
  description,
  column,
});

/** Error in an entered value, in words for the user; undefined for a valid value. */
function faultOf(company: Company, column: Column, value: string): string | undefined {
  if (!value) return column.required ? 'must be filled' : undefined;
  if (column.limit && value.length > column.limit) return `takes at most ${column.limit} characters`;
  // The other inputs store several options in their value.
  const holdsOneOption = !['tokens', 'layout', 'switches'].includes(column.edit ?? '') && !column.format;
  const argument = column.edit === 'argument' ? readArgument(value) : undefined;
  if (holdsOneOption && column.options && !((argument?.type ?? value) in column.options)) return 'is not on the list';
  const keys = argument?.values.filter(Boolean) ?? (column.edit === 'multi' ? value.split(',') : [value]);
  if (column.lookup && keys.some((key) => !findMaster(company, column.lookup!, key))) return 'is not known';
  if (column.type === 'number' || column.type === 'decimal')
    return Number(value) >= 0 ? undefined : 'must be a number from 0 up';
  if (column.type !== 'date') return;
  try {
    parseDate(value, datePattern);
  } catch (error) {
    return messageOf(error);
  }
}

/** Errors for the missing and invalid values of a row. */
export function checkRow(company: Company, object: SuiteObject, row: TransactionRow): Partial<ServerError>[] {
  const form = object.forms[row.formNo - 1];
  if (!form || row.state?.updateFlag === 'D') return [];
  // Rows to choose from are numbered in the order of the offer, which users don't see.
  const hasNumber = form.scrFlag !== 'F' && !form.rowsToChooseFrom;
  const location = hasNumber ? `${form.title}, row ${row.domId}` : form.title;
  return form.columns
    .filter(({ fixed }) => !fixed)
    .flatMap((column) => {
      const fault = faultOf(company, column, row.values[column.name] ?? '');
      return fault
        ? [
            {
              ...errorWith('FIELD', `${column.label} ${fault}.`, `Please correct it under ${location}.`, column.name),
              domId: row.domId,
            },
          ]
        : [];
    });
}

/** A new row with its initial values. In a form with rows to choose from, `domId` names the chosen one. */
export function createRow(
  company: Company,
  user: User,
  object: SuiteObject,
  formNo: number,
  domId: number,
): TransactionRow {
  const form = object.forms[formNo - 1]!;
  const blank = Object.fromEntries(form.columns.map(({ name }) => [name, '']));
  const offeredValues = form.rowsToChooseFrom?.(company)[domId - 1];
  const values = { ...blank, ...object.initialValues?.(formNo, { company, user, rows: [] }), ...offeredValues };
  return newRow(formNo, domId, values, form.key);
}

/** Gives chosen rows the numbers under which `rowsToChooseFrom` offers them. */
export function numberChoices(company: Company, { forms }: SuiteObject, rows: TransactionRow[]): TransactionRow[] {
  forms.forEach(({ rowsToChooseFrom, key }, index) => {
    if (!rowsToChooseFrom) return;
    const keyOf = (values: RowValues) => key.map((name) => values[name]).join();
    const numbers = new Map(rowsToChooseFrom(company).map((values, at) => [keyOf(values), at + 1]));
    // Rows that are no longer offered get numbers behind all others.
    for (const row of rowsOf(rows, index + 1)) row.domId = numbers.get(keyOf(row.values)) ?? row.domId + 10000;
  });
  return rows;
}

/**
 * Copies entered values into a transaction's rows. Columns that only the server fills in keep their values, unless the
 * company works literally.
 */
export function enterRows({ company, user, rows }: Transaction, object: SuiteObject, entered: TransactionRow[]): void {
  for (const { formNo, domId, values, state, taxes } of entered) {
    const form = object.forms[formNo - 1];
    if (!form) continue;
    let row = rows.find((other) => other.formNo === formNo && other.domId === domId);
    if (!row) rows.push((row = createRow(company, user, object, formNo, domId)));
    for (const { name, fixed } of form.columns)
      if ((!fixed || company.isLiteral) && values[name] !== undefined) row.values[name] = values[name].trim();
    row.taxes = taxes ?? row.taxes;
    row.state!.updateFlag = state?.updateFlag === 'D' ? 'D' : row.dbId ? 'E' : 'A';
  }
}

function nextNumber(company: Company, { name, prefix = '' }: SuiteObject): string {
  const numbers = recordsOf(company, name).map(([head]) => Number(head?.dbId.slice(prefix.length)));
  return `${prefix}${Math.max(1000, ...numbers) + 1}`;
}

/** Checks a transaction and saves it under its key. If `isForced`, warnings do not prevent the save. */
export function saveRows(
  company: Company,
  user: User,
  object: SuiteObject,
  sent: TransactionRow[],
  isForced = false,
): SaveResult {
  const transaction = { company, user, rows: structuredClone(sent) };
  const refused = (...errors: Partial<ServerError>[]): SaveResult => ({ tranId: '', errors, rows: sent });
  const head = rowsOf(transaction.rows, 1).find(({ state }) => state?.updateFlag !== 'D');
  if (!head) return refused(errorWith('EMPTY', 'There is nothing to save.', object.title));
  const savedRecord = findRecord(company, object.name, head.dbId);
  if (
    !may(object, user, head.dbId ? 'E' : 'A') ||
    (savedRecord && object.isVisibleTo?.(headOf(savedRecord), user) === false)
  )
    return refused(
      errorWith('RIGHTS', 'You may not save this.', `${user.name} has no right to change ${object.title}.`),
    );

  workOut(transaction, object);
  const errors = transaction.rows.flatMap((row) => checkRow(company, object, row));
  if (!errors.length)
    errors.push(...(object.check?.(transaction) ?? []).filter(({ type }) => !isForced || type !== 'W'));
  const [keyColumn = ''] = object.forms[0]!.key;
  const tranId = head.dbId || (object.prefix ? nextNumber(company, object) : (head.values[keyColumn] ?? ''));
  head.values[keyColumn] = tranId;
  const records = recordsOf(company, object.name);
  const index = records.findIndex(([headRow]) => headRow?.dbId === tranId);
  if (head.dbId && index < 0) errors.push(errorWith('GONE', `${tranId} is no longer there.`, object.title));
  if (!head.dbId && index >= 0) errors.push(errorWith('KEY', `${tranId} exists already.`, object.title, keyColumn));
  if (errors.length) return refused(...errors);

  const rows = writeRecord(object, transaction.rows);
  company.records.set(object.name, index < 0 ? [...records, rows] : records.with(index, rows));
  object.afterSave?.({ ...transaction, rows });
  return { tranId, errors: [], rows };
}

/** The saved rows of a record with the values that a client has sent. For a new record all rows are new. */
export function mergeSentRows(
  company: Company,
  user: User,
  object: SuiteObject,
  sent: TransactionRow[],
): TransactionRow[] {
  const key = rowsOf(sent, 1)[0]?.dbId ?? '';
  const rows = numberChoices(company, object, structuredClone(findRecord(company, object.name, key) ?? []));
  enterRows({ company, user, rows }, object, sent);
  // Without this, a record that was deleted meanwhile would be saved as a new one.
  for (const head of rowsOf(rows, 1)) head.dbId = key;
  return rows;
}

/**
 * Saves a whole transaction that was entered without a network: one XML with the rows of all its forms. If it is
 * refused, the result has the errors, which the caller sends as `errorAnswer(...errors)`.
 */
export function saveTransaction(
  company: Company,
  user: User,
  objName: string,
  detailXml: string,
  isForced = false,
): SaveResult {
  const object = findObject(company, objName);
  if (!object)
    return { tranId: '', errors: [errorWith('OBJECT', 'Nothing is known by this name.', objName)], rows: [] };
  const rows = mergeSentRows(company, user, object, readTransaction(detailXml).rows);
  return saveRows(company, user, object, rows, isForced);
}
