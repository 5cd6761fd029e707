import { getValueByTagName, parseXml } from '../../base/index.ts';
import type { RowValues } from '../../contract/index.ts';
import { FeedMatchType, matches } from '../../objects/index.ts';

export type RowFilter = (values: RowValues, text: string) => boolean;

/** How the rows of a form are searched, as its scan metadata tells; null for a form without a search. */
export function readAutoSearch(scanMetadata: string): RowFilter | null {
  if (!scanMetadata.startsWith('<AUTO_SEARCH')) return null;
  const told = parseXml(scanMetadata);
  const columns = getValueByTagName(told, 'FIELD');
  const wanted = Number(getValueByTagName(told, 'MATCH_TYPE'));
  const type = Object.values(FeedMatchType).find((known) => known === wanted) ?? FeedMatchType.contains;
  return (values, text) => matches(columns, text, type)({ values });
}
