import { getValueByTagName, parseXml } from '../../base/index.ts';
import type { RowValues } from '../../contract/index.ts';
import { FeedMatchType, matches } from '../../objects/index.ts';

export type ValueFilter = (values: RowValues, text: string) => boolean;

/** Whether a form asks for a search over its rows, be they few or many. */
export const asksForSearch = (scanMetadata: string): boolean => scanMetadata.startsWith('<AUTO_SEARCH');

/** How the rows of a form are searched: as its scan metadata tells, else in all columns. */
export function readAutoSearch(scanMetadata: string): ValueFilter {
  if (!asksForSearch(scanMetadata)) return (values, text) => matches('', text, FeedMatchType.contains)({ values });
  const told = parseXml(scanMetadata);
  const columns = getValueByTagName(told, 'FIELD');
  const wanted = Number(getValueByTagName(told, 'MATCH_TYPE'));
  const type = Object.values(FeedMatchType).find((known) => known === wanted) ?? FeedMatchType.contains;
  return (values, text) => matches(columns, text, type)({ values });
}
