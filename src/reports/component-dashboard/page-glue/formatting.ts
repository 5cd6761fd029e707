import { figureLanguage } from '../../../base/index.ts';

// Components and their markup call every function that is exported here on the window: see `index.ts`.

/** A number with digits grouped as in India: 23,45,678. */
export const numFormat = (value: number | string, maxDecimals: number): string =>
  Number(value).toLocaleString(figureLanguage, { minimumFractionDigits: 0, maximumFractionDigits: maxDecimals });

const units: [from: number, symbol: string][] = [
  [10_000_000, 'Cr'],
  [100_000, 'L'],
  [1000, 'K'],
];
const inRupees = (value: number | string): string => {
  const [from, symbol] = units.find(([least]) => Math.abs(Number(value)) >= least) ?? [];
  return from ? `${(Number(value) / from).toFixed(2)} ${symbol}` : String(value);
};

/** A format that shows the whole amount: the largest number of decimals follows. */
const longFormatPrefix = 'MAX_FR_DIG_';

/**
 * A figure of a tile. The format "RS" gives a short amount in rupees (₹ 1.50 L), "MAX_FR_DIG_2" a long one with up to 2
 * decimals, "%" a percentage. Zero and missing figures give a blank, and so do negative ones without a format.
 */
export function formattedValue(value: number | string, format = ''): string | number {
  const isFormatted = format === 'RS' || format === '%' || format.startsWith(longFormatPrefix);
  if (!(isFormatted ? Number(value) : Number(value) > 0)) return ' ';
  if (format === 'RS') return `₹ ${inRupees(value)}`;
  if (format.startsWith(longFormatPrefix))
    return `₹ ${numFormat(value, Number(format.slice(longFormatPrefix.length)) || 0)}`;
  return format === '%' ? `${Number(value).toFixed(2)} %` : value;
}

type Row = Record<string, unknown>;
export interface Group extends Row {
  id: number;
  collapsed: boolean;
  children: (Row | Group)[];
}

/** True for the columns that belong to a group itself: CUST and CUST_NAME for the key CUST. */
export const checkPropForGroup = (name: string, key: string): boolean => name === key || name.includes(`${key}_`);

const columnsOf = (row: Row, key: string, isOfGroup: boolean): Row =>
  Object.fromEntries(Object.entries(row).filter(([name]) => checkPropForGroup(name, key) === isOfGroup));

export const getItemByKey = (list: Row[], key: string, value: unknown): Row | undefined =>
  list.find((item) => String(item[key]) === String(value));

/** Returns the list in ascending order. Numbers and dates are sorted by the whole number that they begin with. */
export function SORT<Item extends Row>(list: Item[], key: string, type: string): Item[] {
  const valueOf = (item: Item) => (type === 'number' ? parseInt(String(item[key]), 10) : item[key]) as number;
  return [...list].sort((one, other) => (valueOf(one) < valueOf(other) ? -1 : valueOf(one) > valueOf(other) ? 1 : 0));
}

/** Groups rows by the key at the index `level` of `keys`, and within each group by the keys that follow it. */
export function groupArray(rows: Row[], keys: string[], level: number, collapsed = false): Group[] {
  const key = keys[level];
  if (key === undefined) return [];
  const groups = new Map<string, Group>();
  for (const row of rows) {
    const value = String(row[key]);
    let group = groups.get(value);
    if (!group) {
      group = { ...columnsOf(row, key, true), id: level - 1, collapsed, children: [] };
      groups.set(value, group);
    }
    group.children.push({ ...columnsOf(row, key, false), collapsed });
  }
  const next = keys[level + 1];
  if (next)
    for (const group of groups.values()) {
      const children = groupArray(group.children, keys, level + 1, collapsed);
      group.children = next.includes('DATE') ? SORT(children, next, 'number') : children;
    }
  return [...groups.values()];
}

/** Groups rows by all keys. The first entry of `keys` is not a key. */
export const groupArrayMain = (rows: Row[], keys: string[], collapsed: boolean): Group[] =>
  groupArray(rows, keys, 1, collapsed);
