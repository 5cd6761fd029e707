/**
 * Entries that a field of the component bundle suggests. The field has the address of a list on the server. Settled: it
 * adds these parameters to the address, and the server answers as to a look-up, or with rows as JSON.
 *
 * - `refid` names the field.
 * - `text` is what the user has typed. To the address of a look-up (`FIELD_NAME=SITE_CODE`), the typed text is sent
 *   under the name of the look-up's field, `SITE_CODE`.
 * - `refid=list` with a pasted `list`, "S001, S002", asks for these entries. The server leaves out those that it does
 *   not know.
 */
export const pastedList = 'list';

/** Entries of a pasted list: separated by commas, semicolons, tabs or lines. */
export const readPastedList = (text: string): string[] =>
  text
    .split(/[,;\t\r\n]+/)
    .map((entry) => entry.trim())
    .filter(Boolean);
