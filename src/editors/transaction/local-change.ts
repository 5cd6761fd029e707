import { debugLog, messageOf } from '../../base/index.ts';
import { readTransaction, type FieldId, type LocalChange, type TransactionRow } from '../../contract/index.ts';
import { writeRows } from './request.ts';
import type { TransactionState } from './state.ts';

type LocalItemChange = (...given: (string | number)[]) => unknown;
const page = window as { localItemChange?: unknown };
const scripts = new Map<string, LocalItemChange>();

/** Forgets the function of an object's script, because the next script may bring another one. */
export function forgetLocalItemChange(objName: string): void {
  scripts.delete(objName);
  page.localItemChange = undefined;
}
/** Registers the function of the object's script, which is in the page now. It works out changes on the device. */
export function findLocalItemChange(objName: string): void {
  if (typeof page.localItemChange === 'function') scripts.set(objName, page.localItemChange as LocalItemChange);
}

/** A change of a row that the object's script is told of. */
export interface LocalEvent {
  /** For "select" and "deselect" the name tells what the user did with the whole row. */
  field: FieldId;
  before?: string;
  action?: string;
  /** Takes the place of the field's value, for an event that belongs to no field. */
  value?: string;
}

/**
 * Runs the object's own script after a change, and returns the rows that it changes. This needs no network. The result
 * is empty if the object has no such script.
 */
export function runLocalItemChange(state: TransactionState, event: LocalEvent): TransactionRow[] {
  const { data, details, objName, way } = state;
  const { field, before = '', action = 'itemchange' } = event;
  const { formNo, domId, name } = field;
  const script = scripts.get(objName);
  const row = data.getRow(formNo, domId);
  if (!script || !row) return [];
  const { value = row.values[name] ?? '' } = event;
  const above = way.place.above?.row;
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
  const place = [String(formNo), 'itemchange', objName, writeRows([row]), field, domId, ''];
  try {
    const answer = script(...place, value, String(formNo), '', '', before, values.item_code ?? '', '');
    const rows = typeof answer === 'string' && answer.trim() ? readTransaction(answer).rows : [];
    const changed = rows.find((one) => one.formNo === formNo)?.values ?? {};
    return Object.fromEntries(Object.entries(changed).filter(([name, text]) => text !== row.values[name]));
  } catch (error) {
    debugLog(`In performLocalItemChange - Exception - [${messageOf(error)}]`);
    return {};
  }
}
