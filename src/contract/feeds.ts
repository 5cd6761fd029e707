import { parseXml, xmlElement } from '../base/index.ts';
import { readAnsweredTransaction, writeTransaction, type TransactionRow } from './rows.ts';

/**
 * Rows of a feed: `WEBQXTRIARequestHandlerServlet?ACTION=XML_DATA_HDR_LIST` with `OBJ_NAME`, `ADV_QRY`, `ARG_NAMES`,
 * `ARG_TYPES`, `ARG_VALUES`, `SEARCH_PARAM`, `CURR_ROW_NUM` and `UPTO_ROW_NUM`. Settled:
 *
 * - The rows are those of the object's main form, newest first, in the form of `rows.ts`; `domID` counts through the
 *   whole feed, so row 21 is the first of the second page of 20. Each row says by `pkNames` which columns make its key.
 * - Without row numbers every match comes in one answer, which is what a search asks for. A page shorter than was asked
 *   for is the last; behind the last one comes an empty page.
 * - `SEARCH_PARAM` matches any column of the row, in any letter case; several words must all be found.
 * - `ADV_QRY` holds filters: see `filters.ts`.
 */
export const writeFeedRows = (rows: TransactionRow[]): string => writeTransaction({ rows });

/** Reads the rows of a feed. Rows without a number are left out. */
export const readFeedRows = (text: string, formNo = 1): TransactionRow[] =>
  readAnsweredTransaction(text).rows.filter((row) => row.formNo === formNo && row.domId > 0);

/**
 * Returns the path of the file that holds the rows, if the server answers with its number ("Success,17") or its path
 * instead of the rows. Otherwise the empty text.
 */
export function readRowsFile(answer: string): string {
  const [, file = ''] = /^\s*Success\s*,([^,]*)/.exec(answer) ?? [];
  if (!file.trim()) return '';
  const isNumber = Number.isFinite(Number(file));
  // One slash in front keeps the path on the suite's own host.
  return isNumber ? `/VeltoRIA/HeaderDataFiles/HDR_DATA(${file.trim()}).xml` : `/${file.trim().replace(/^[/\\]+/, '')}`;
}

/** A search argument of an object, with the value that the user has entered. */
export interface FeedArgument {
  name: string;
  type: string;
  value: string;
}

/**
 * `ARG_NAMES` and `ARG_TYPES` are lists with commas. `ARG_VALUES` has a ":" between the values, which are sent as they
 * are: "01/02/2027:C1001". Only a ":" or "%" inside a value, that of a time for instance, is in the percent form.
 */
export const writeFeedArguments = (feedArguments: readonly FeedArgument[]): Record<string, string> => ({
  ARG_NAMES: feedArguments.map(({ name }) => name).join(),
  ARG_TYPES: feedArguments.map(({ type }) => type).join(),
  ARG_VALUES: feedArguments.map(({ value }) => value.replace(/[%:]/g, encodeURIComponent)).join(':'),
});

export function readFeedArguments(get: (name: string) => string): FeedArgument[] {
  const types = get('ARG_TYPES').split(',');
  const values = get('ARG_VALUES').split(':').map(decodeURIComponent);
  const names = get('ARG_NAMES').split(',').filter(Boolean);
  return names.map((name, at) => ({ name, type: types[at] ?? '', value: values[at] ?? '' }));
}

/**
 * The user's searches. `ACTION=SEARCH_HISTORY` with `OBJ_NAME`, `SEARCH_STRING` and `SEARCH_CONTEXT` stores one and
 * answers "Success"; `ACTION=SEARCH_TOP` with `OBJ_NAME` and `SEARCH_CONTEXT` gives those to suggest.
 */
export const writeTopSearches = (searches: readonly string[]): string =>
  `<Root>${searches.map((search) => xmlElement('SEARCH_STRING', {}, search)).join('')}</Root>`;
export const readTopSearches = (text: string): string[] =>
  [...parseXml(text).getElementsByTagName('SEARCH_STRING')].map(({ textContent }) => textContent?.trim() ?? '').filter(Boolean); // prettier-ignore
