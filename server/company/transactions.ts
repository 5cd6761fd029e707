import { messageOf, parseDate } from '../../src/base/index.ts';
import { readTransaction, type RowValues, type ServerError, type TransactionRow } from '../../src/contract/index.ts';
import { may, newRow, rowsOf, type Column, type SuiteObject, type Work } from './definitions.ts';
import type { Company, User } from './index.ts';
import { findMaster, findObject, findRecord, headOf, recordsOf, writeRecord } from './records.ts';
import { datePattern } from './samples.ts';

export interface Saved {
  /** Key of the saved transaction; empty when it was refused. */
  tranId: string;
  errors: Partial<ServerError>[];
  rows: TransactionRow[];
}

const refuse = (id: string, message: string, description: string, column?: string): Partial<ServerError> => ({
  id,
  message,
  description,
  column,
});

/** Error in an entered value, in words for the user; undefined for a valid value. */
function faultOf(company: Company, column: Column, value: string): string | undefined {
  if (!value) return column.required ? 'must be filled' : undefined;
  if (column.limit && value.length > column.limit) return `takes at most ${column.limit} characters`;
  // Some fields keep several of their options.
  const isChosen = !['tokens', 'layout', 'switches'].includes(column.edit ?? '') && !column.format;
  if (isChosen && column.options && !(value in column.options)) return 'is not on the list';
  const keys = column.edit === 'multi' ? value.split(',') : [value];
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

/** Missing and wrong values of one row. */
export function checkRow(company: Company, object: SuiteObject, row: TransactionRow): Partial<ServerError>[] {
  const form = object.forms[row.formNo - 1];
  if (!form || row.state?.updateFlag === 'D') return [];
  const place = form.scrFlag === 'F' ? form.title : `${form.title}, row ${row.domId}`;
  return form.columns
    .filter(({ fixed }) => !fixed)
    .flatMap((column) => {
      const fault = faultOf(company, column, row.values[column.name] ?? '');
      return fault
        ? [
            {
              ...refuse('FIELD', `${column.label} ${fault}.`, `Please correct it under ${place}.`, column.name),
              domId: row.domId,
            },
          ]
        : [];
    });
}

/** A new row with the values that it begins with. */
export function beginRow(
  company: Company,
  user: User,
  object: SuiteObject,
  formNo: number,
  domId: number,
): TransactionRow {
  const form = object.forms[formNo - 1]!;
  const blank = Object.fromEntries(form.columns.map(({ name }) => [name, '']));
  const chosen = form.choice?.(company)[domId - 1];
  const values = { ...blank, ...object.begin?.(formNo, { company, user, rows: [] }), ...chosen };
  return newRow(formNo, domId, values, form.key);
}

/** A chosen row has the number that it is offered under, in every transaction. */
export function numberChoices(company: Company, { forms }: SuiteObject, rows: TransactionRow[]): TransactionRow[] {
  forms.forEach(({ choice, key }, index) => {
    if (!choice) return;
    const keyOf = (values: RowValues) => key.map((name) => values[name]).join();
    const numbers = new Map(choice(company).map((values, at) => [keyOf(values), at + 1]));
    for (const row of rowsOf(rows, index + 1)) row.domId = numbers.get(keyOf(row.values)) ?? row.domId + 10000;
  });
  return rows;
}

/** Takes entered rows into a transaction. What only the server fills stays as it is. */
export function enterRows({ company, user, rows }: Work, object: SuiteObject, entered: TransactionRow[]): void {
  for (const { formNo, domId, values, state, taxes } of entered) {
    const form = object.forms[formNo - 1];
    if (!form) continue;
    let row = rows.find((known) => known.formNo === formNo && known.domId === domId);
    if (!row) rows.push((row = beginRow(company, user, object, formNo, domId)));
    for (const { name, fixed } of form.columns)
      if (!fixed && values[name] !== undefined) row.values[name] = values[name].trim();
    row.taxes = taxes ?? row.taxes;
    row.state!.updateFlag = state?.updateFlag === 'D' ? 'D' : row.dbId ? 'E' : 'A';
  }
}

function nextNumber(company: Company, { name, prefix = '' }: SuiteObject): string {
  const numbers = recordsOf(company, name).map(([head]) => Number(head?.dbId.slice(prefix.length)));
  return `${prefix}${Math.max(1000, ...numbers) + 1}`;
}

/** Checks a transaction, works out what follows from it, gives it its key and keeps it. Forced, it passes warnings. */
export function saveRows(
  company: Company,
  user: User,
  object: SuiteObject,
  sent: TransactionRow[],
  isForced = false,
): Saved {
  const work = { company, user, rows: structuredClone(sent) };
  const refused = (...errors: Partial<ServerError>[]): Saved => ({ tranId: '', errors, rows: sent });
  const head = rowsOf(work.rows, 1)[0];
  if (!head) return refused(refuse('EMPTY', 'There is nothing to save.', object.title));
  const before = findRecord(company, object.name, head.dbId);
  if (!may(object, user, head.dbId ? 'E' : 'A') || (before && object.shows?.(headOf(before), user) === false))
    return refused(refuse('RIGHTS', 'You may not save this.', `${user.name} has no right to change ${object.title}.`));

  object.recompute?.(work);
  const errors = work.rows.flatMap((row) => checkRow(company, object, row));
  if (!errors.length) errors.push(...(object.check?.(work) ?? []).filter(({ type }) => !isForced || type !== 'W'));
  const [keyColumn = ''] = object.forms[0]!.key;
  const tranId = head.dbId || (object.prefix ? nextNumber(company, object) : (head.values[keyColumn] ?? ''));
  head.values[keyColumn] = tranId;
  const records = recordsOf(company, object.name);
  const place = records.findIndex(([known]) => known?.dbId === tranId);
  if (head.dbId && place < 0) errors.push(refuse('GONE', `${tranId} is no longer there.`, object.title));
  if (!head.dbId && place >= 0) errors.push(refuse('KEY', `${tranId} exists already.`, object.title, keyColumn));
  if (errors.length) return refused(...errors);

  const rows = writeRecord(object, work.rows);
  company.records.set(object.name, place < 0 ? [...records, rows] : records.with(place, rows));
  object.saved?.({ ...work, rows });
  return { tranId, errors: [], rows };
}

/** Rows of a transaction that a client has put together: the saved rows, with the changes that the client may make. */
export function rebuild(company: Company, user: User, object: SuiteObject, sent: TransactionRow[]): TransactionRow[] {
  const key = rowsOf(sent, 1)[0]?.dbId ?? '';
  const rows = numberChoices(company, object, structuredClone(findRecord(company, object.name, key) ?? []));
  enterRows({ company, user, rows }, object, sent);
  // A record that is gone is not taken for a new one.
  for (const head of rowsOf(rows, 1)) head.dbId = key;
  return rows;
}

/**
 * Saves a whole transaction that a client kept, all its forms in one XML. A refusal returns the errors; the client gets
 * them as `errorAnswer(...errors)`.
 */
export function saveTransaction(company: Company, user: User, objName: string, detailXml: string): Saved {
  const object = findObject(company, objName);
  if (!object) return { tranId: '', errors: [refuse('OBJECT', 'Nothing is known by this name.', objName)], rows: [] };
  return saveRows(company, user, object, rebuild(company, user, object, readTransaction(detailXml).rows));
}
