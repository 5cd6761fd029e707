import type { ObjectRecord, RowValues, StatusChange } from '../contract/index.ts';
import type { OptionsOf } from './titles.ts';

/** Where a record stands in its life. */
export interface Status {
  /** Style of its flag. */
  flag: string;
  text: string;
}

/**
 * Ways out of the first state. An object names the column that tells of each, and its value then; a server that has just
 * run an action on a record tells it by a word of its own.
 */
const states = [
  { flag: 'cancelFlag', text: 'Cancelled', word: 'CANCEL_COL', column: 'cancelCol', value: 'cancelVal' },
  { flag: 'closeFlag', text: 'Closed', word: 'CLOSE_COL', column: 'closeCol', value: 'closeVal' },
  { flag: 'confirmFlag', text: 'Confirmed', word: 'CONFIRM_COL', column: 'confirmCol', value: 'confirmVal' },
  { flag: 'inWfFlag', text: 'In approval', word: 'IN_WF_COL', column: null, value: null },
] as const;

/** Null for an object whose records have no such life. */
export function getStatus(values: RowValues, object: ObjectRecord, optionsOf: OptionsOf): Status | null {
  const textOf = (column: string) => optionsOf(column)?.get(values[column] ?? '');
  for (const { flag, text, word, column, value } of states) {
    const name = column && object[column];
    if (name && values[name] === object[value]) return { flag, text: textOf(name) ?? text };
    if (values[word]) return { flag, text };
  }
  return object.confirmCol ? { flag: 'unConfirmedFlag', text: textOf(object.confirmCol) ?? 'Open' } : null;
}

/** Values of a record after an action, as far as the server has told of them. */
export function applyStatus(values: RowValues, object: ObjectRecord, told: StatusChange): RowValues {
  if (!told.column || !told.value) return values;
  const state = states.find(({ word }) => word === told.column.toUpperCase());
  const name = state?.column && object[state.column];
  if (name) return { ...values, [name]: object[state.value] };
  return { ...values, [state?.word ?? told.column]: told.value };
}
