import { getValueByTagName, parseXml } from '../../base/index.ts';
import type { RowValues } from '../../contract/index.ts';
import { FeedMatchType, matches } from '../../objects/index.ts';

export type ValueFilter = (values: RowValues, text: string) => boolean;

/** Whether a form has a search over its rows even if they are few. */
export const asksForSearch = (scanMetadata: string): boolean => scanMetadata.startsWith('<AUTO_SEARCH');

/**
 * Creates the search over the rows of a form: in the columns that its scan metadata names, or else in all. Metadata:
 * `<AUTO_SEARCH_INFO><FIELD>item_code,item_descr</FIELD><MATCH_TYPE>0</MATCH_TYPE></AUTO_SEARCH_INFO>`.
 */
export function readAutoSearch(scanMetadata: string): ValueFilter {
  if (!asksForSearch(scanMetadata)) return (values, text) => matches('', text, FeedMatchType.contains)({ values });
  const metadata = parseXml(scanMetadata);
  const columns = getValueByTagName(metadata, 'FIELD');
  const typeNumber = Number(getValueByTagName(metadata, 'MATCH_TYPE'));
  const type = Object.values(FeedMatchType).find((matchType) => matchType === typeNumber) ?? FeedMatchType.contains;
  return (values, text) => matches(columns, text, type)({ values });
}
