/**
 * Suggestions of a field, from the address of a list that the server searches. The address has a query already.
 *
 * Settled: `refid` names the control that asks. The typed text is sent as `text` or, to the address of a look-up
 * (`FIELD_NAME=SITE_CODE`), under the field's name, `SITE_CODE`. With the `refid` "list" the server answers the
 * entries of a pasted `list`, `S001, S002`, and leaves out what it doesn't know. All answers are those of a look-up, or
 * rows as JSON.
 */
export const pastedList = 'list';

/** Entries of a pasted list: separated by commas, semicolons, tabs or lines. */
export const readPastedList = (text: string): string[] =>
  text
    .split(/[,;\t\r\n]+/)
    .map((entry) => entry.trim())
    .filter(Boolean);
