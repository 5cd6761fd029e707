import type { ObjectRecord, RowValues, StatusChange } from '../contract/index.ts';
import type { OptionsOf } from './titles.ts';

/** State of a record, as lists show it: open, confirmed, cancelled, closed or in approval. */
export interface Status {
  /** Style of its flag. */
  flag: string;
  text: string;
}

/**
 * States that a record can reach. The object names the column and the value that mark each one; the answer to an action
 * names the state by `word`.
 */
const states = [
  { flag: 'cancelFlag', text: 'Cancelled', word: 'CANCEL_COL', column: 'cancelCol', value: 'cancelVal' },
  { flag: 'closeFlag', text: 'Closed', word: 'CLOSE_COL', column: 'closeCol', value: 'closeVal' },
  { flag: 'confirmFlag', text: 'Confirmed', word: 'CONFIRM_COL', column: 'confirmCol', value: 'confirmVal' },
  { flag: 'inWfFlag', text: 'In approval', word: 'IN_WF_COL', column: null, value: null },
] as const;

/** Null for an object whose records have no states. */
export function getStatus(values: RowValues, object: ObjectRecord, optionsOf: OptionsOf): Status | null {
  const textOf = (column: string) => optionsOf(column)?.get(values[column] ?? '');
  for (const { flag, text, word, column, value } of states) {
    const name = column && object[column];
    if (name && values[name] === object[value]) return { flag, text: textOf(name) ?? text };
    if (values[word]) return { flag, text };
  }
  return object.confirmCol ? { flag: 'unConfirmedFlag', text: textOf(object.confirmCol) ?? 'Open' } : null;
}

/** Gives a record's values after an action: the server's short answer names only the state that it has now. */
export function applyStatus(values: RowValues, object: ObjectRecord, told: StatusChange): RowValues {
  if (!told.column || !told.value) return values;
  const state = states.find(({ word }) => word === told.column.toUpperCase());
  const name = state?.column && object[state.column];
  if (name) return { ...values, [name]: object[state.value] };
  return { ...values, [state?.word ?? told.column]: told.value };
}
