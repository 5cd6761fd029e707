import { getValueByTagName, parseXml } from '../../base/index.ts';
import type { RowValues } from '../../contract/index.ts';

export type RowFilter = (values: RowValues, text: string) => boolean;

/** By number: any place in the value, the whole value, its beginning. */
const matches: ((value: string, text: string) => boolean)[] = [
  (value, text) => value.toLowerCase().includes(text.toLowerCase()),
  (value, text) => value === text,
  (value, text) => value.toLowerCase().startsWith(text.toLowerCase()),
];

/** How the rows of a form are searched, as its scan metadata tells; null for a form without a search. */
export function readAutoSearch(scanMetadata: string): RowFilter | null {
  if (!scanMetadata.startsWith('<AUTO_SEARCH')) return null;
  const told = parseXml(scanMetadata);
  const columns = getValueByTagName(told, 'FIELD').split(',').map((name) => name.trim()).filter(Boolean); // prettier-ignore
  const fits = matches[Number(getValueByTagName(told, 'MATCH_TYPE'))] ?? matches[0]!;
  return (values, text) => (columns.length ? columns : Object.keys(values)).some((name) => fits(values[name] ?? '', text)); // prettier-ignore
}
