import type { ObjectRecord, RowValues, StatusChange } from '../contract/index.ts';
import type { OptionsOf } from './titles.ts';

/** State of a record, as lists show it: open, confirmed, cancelled, closed or in approval. */
export interface Status {
  /** Style of its flag. */
  flag: string;
  text: string;
}

/**
 * States that a record can reach. `columnField` and `valueField` are the fields of the object's description that name
 * the column and the value by which a record has the state. `name` is its name in the answer to an action.
 */
const states = [
  { flag: 'cancelFlag', text: 'Cancelled', name: 'CANCEL_COL', columnField: 'cancelCol', valueField: 'cancelVal' },
  { flag: 'closeFlag', text: 'Closed', name: 'CLOSE_COL', columnField: 'closeCol', valueField: 'closeVal' },
  { flag: 'confirmFlag', text: 'Confirmed', name: 'CONFIRM_COL', columnField: 'confirmCol', valueField: 'confirmVal' },
  { flag: 'inWfFlag', text: 'In approval', name: 'IN_WF_COL', columnField: null, valueField: null },
] as const;

/** State of a record. Null for an object whose records have no states. */
export function getStatus(values: RowValues, object: ObjectRecord, optionsOf: OptionsOf): Status | null {
  const textOf = (column: string) => optionsOf(column)?.get(values[column] ?? '');
  for (const { flag, text, name, columnField, valueField } of states) {
    const column = columnField && object[columnField];
    if (column && values[column] === object[valueField]) return { flag, text: textOf(column) ?? text };
    if (values[name]) return { flag, text };
  }
  return object.confirmCol ? { flag: 'unConfirmedFlag', text: textOf(object.confirmCol) ?? 'Open' } : null;
}

/** Gives a record's values after an action has changed its state. */
export function applyStatus(values: RowValues, object: ObjectRecord, change: StatusChange): RowValues {
  if (!change.column || !change.value) return values;
  const state = states.find(({ name }) => name === change.column.toUpperCase());
  const column = state?.columnField && object[state.columnField];
  if (column) return { ...values, [column]: object[state.valueField] };
  return { ...values, [state?.name ?? change.column]: change.value };
}
