/**
 * Value of an argument field (`EditStyle` "argument"): the type that the user has chosen, "=", and what was entered for
 * it, with commas. The field's options are the types that it offers. Settled:
 *
 * | value | means |
 * | --- | --- |
 * | `site_code=S001,S004` | these sites |
 * | `site_code_range=S001,S004` | the sites from the one to the other, in either order; an empty end leaves that side open |
 * | `site_code_all`, `fin_entity`, `facility_code` | all sites, or those of the user's company or facility |
 *
 * The suite knows the sites of the last three. It may add them to the value for the user to see. Other types take
 * several values, as `site_code` does. A type without values makes an empty text, and a text without a type is a list
 * of sites.
 */
export interface ArgumentValue {
  /** Empty when none is chosen. */
  type: string;
  values: string[];
}

/** The entry that a type asks for: a list of values, the two ends of a range, or nothing. */
export type ArgumentEntry = 'list' | 'range' | 'none';

const entries: Partial<Record<string, ArgumentEntry>> = {
  site_code_range: 'range',
  site_code_all: 'none',
  fin_entity: 'none',
  facility_code: 'none',
};
export const entryOfArgument = (type: string): ArgumentEntry => entries[type] ?? 'list';

export function writeArgument({ type, values }: ArgumentValue): string {
  if (!type) return '';
  if (values.some(Boolean)) return `${type}=${values.join()}`;
  return entryOfArgument(type) === 'none' ? type : '';
}

export function readArgument(text: string): ArgumentValue {
  const end = text.indexOf('=');
  if (end >= 0) return { type: text.slice(0, end), values: text.slice(end + 1).split(',') };
  if (entryOfArgument(text) === 'none') return { type: text, values: [] };
  return text ? { type: 'site_code', values: text.split(',') } : { type: '', values: [] };
}
