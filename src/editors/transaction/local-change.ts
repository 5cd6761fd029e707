import { debugLog, messageOf } from '../../base/index.ts';
import { readTransaction, type FieldId, type LocalChange, type TransactionRow } from '../../contract/index.ts';
import { writeRows } from './request.ts';
import type { TransactionState } from './state.ts';

/**
 * The function of an object's script. It gets the form's number, the kind of event, the object, the row as XML, the
 * field, the row's number, the form's name and the field's value; then the number of the form above and of its row, an
 * empty text, the value before the change, the row's item code and an empty text. It returns the changed rows as XML.
 */
type LocalItemChange = (...values: (string | number)[]) => unknown;
const pageWindow = window as { localItemChange?: unknown };
/** The functions by object. */
const scripts = new Map<string, LocalItemChange>();

/** Removes the function of an object's script, so that it does not answer for the next script. */
export function forgetLocalItemChange(objName: string): void {
  scripts.delete(objName);
  pageWindow.localItemChange = undefined;
}
/** Registers the function by which the object's script, now in the page, handles item changes on the device. */
export function registerLocalItemChange(objName: string): void {
  if (typeof pageWindow.localItemChange === 'function')
    scripts.set(objName, pageWindow.localItemChange as LocalItemChange);
}

/** A change of a row, as it is reported to the object's script. */
export interface LocalEvent {
  /** The changed field. If the user has chosen or given up the whole row, its name is "select" or "deselect". */
  field: FieldId;
  /** Value of the field before the change. */
  before?: string;
  /** Kind of the event, by the names that scripts expect; "itemchange" by default. */
  action?: string;
  /** Replaces the field's value in the report, for an event that belongs to no field. */
  value?: string;
}

/**
 * Runs the object's own script after a change, without a network. Returns the rows that it changes: none if the object
 * has no such script.
 */
export function runLocalItemChange(transaction: TransactionState, event: LocalEvent): TransactionRow[] {
  const { data, details, objName, pages } = transaction;
  const { field, before = '', action = 'itemchange' } = event;
  const { formNo, domId, name } = field;
  const script = scripts.get(objName);
  const row = data.getRow(formNo, domId);
  if (!script || !row) return [];
  const { value = row.values[name] ?? '' } = event;
  const above = pages.current.above?.row;
  try {
    const answer = script(
      String(formNo),
      action,
      objName,
      writeRows([row]),
      name,
      domId,
      details.getForm(formNo)?.formName ?? '',
      value,
      String(above?.formNo ?? formNo),
      String(above?.domId ?? ''),
      '',
      before,
      row.values.item_code ?? '',
      '',
    );
    const text = typeof answer === 'string' ? answer.trim() : '';
    return text ? readTransaction(text).rows : [];
  } catch (error) {
    debugLog(`In performLocalItemChange - Exception - [${messageOf(error)}]`);
    return [];
  }
}

/** Runs the script for a form that a component shows, and returns the changed values by column. */
export function findLocalChanges(change: LocalChange): Record<string, string> {
  const { objName, formNo, domId = 1, field, value, before = '', values } = change;
  const script = scripts.get(objName);
  if (!script) return {};
  const row: TransactionRow = { formNo, domId, dbId: '', values: { ...values, [field]: value } };
  const firstArguments = [String(formNo), 'itemchange', objName, writeRows([row]), field, domId, ''];
  try {
    const answer = script(...firstArguments, value, String(formNo), '', '', before, values.item_code ?? '', '');
    const rows = typeof answer === 'string' && answer.trim() ? readTransaction(answer).rows : [];
    const changedValues = rows.find((changedRow) => changedRow.formNo === formNo)?.values ?? {};
    return Object.fromEntries(Object.entries(changedValues).filter(([name, text]) => text !== row.values[name]));
  } catch (error) {
    debugLog(`In performLocalItemChange - Exception - [${messageOf(error)}]`);
    return {};
  }
}
