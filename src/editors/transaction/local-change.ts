import { debugLog, messageOf } from '../../base/index.ts';
import { readTransaction, type FieldId, type LocalChange, type TransactionRow } from '../../contract/index.ts';
import { writeRows } from './request.ts';
import type { TransactionState } from './state.ts';

type LocalItemChange = (...given: (string | number)[]) => unknown;
const page = window as { localItemChange?: unknown };
const scripts = new Map<string, LocalItemChange>();

/** The next script in the page may have one of its own. */
export function forgetLocalItemChange(objName: string): void {
  scripts.delete(objName);
  page.localItemChange = undefined;
}
/** Finds what the object's script, which is in the page now, works out on the device. */
export function findLocalItemChange(objName: string): void {
  if (typeof page.localItemChange === 'function') scripts.set(objName, page.localItemChange as LocalItemChange);
}

/** What has happened to a row. */
export interface LocalEvent {
  /** For "select" and "deselect" the name tells what the user did with the whole row. */
  field: FieldId;
  before?: string;
  action?: string;
  /** Takes the place of the field's value, for an event that belongs to no field. */
  value?: string;
}

/**
 * What the object's own script says to follow from a change: it is there at once, and without a network. None where the
 * object has no such script.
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

/** The same for a form that a component shows: the values that change, by column. */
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
