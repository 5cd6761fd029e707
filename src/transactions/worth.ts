import type { FormField } from '../contract/index.ts';

/** Finds the field that holds a row's worth: the last visible amount that only the server works out. */
export const findWorthField = (fields: readonly FormField[]): FormField | undefined =>
  fields.findLast(({ dataType, readOnly, visible }) => dataType === 'decimal' && readOnly && visible);

/** Shown at a changed field whose item change has no answer. */
export const noAnswerYet = 'The server has not worked this out yet. It will when you go on.';
/** Asks the user before a transaction is saved although answers are missing. */
export const missingAnswersQuestion =
  'The server has not worked out what follows from some of your entries. Amounts may be missing. Do you want to save it so?';
/** Asks the user before a transaction is saved again that may have been saved by a server that has forgotten it. */
export const secondSaveQuestion = 'It may have been saved already: please look first. Do you want to save it again?';
