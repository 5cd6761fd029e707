import type { TransactionRow } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { findWorth, type OpenTransaction } from '../transaction/index.ts';

/** The total worth of the rows; empty where the form has no amounts. */
export function describeWorth({ details }: OpenTransaction, rows: readonly TransactionRow[]): HTMLElement[] {
  const worth = rows[0] && findWorth(details, rows[0].formNo);
  const rowsWithWorth = rows.filter(({ values }) => worth && values[worth.name]);
  if (!worth || !rowsWithWorth.length) return [];
  const countedRows = rowsWithWorth.filter(({ values }) => Number.isFinite(Number(values[worth.name])));
  const total = countedRows.reduce((sum, { values }) => sum + Number(values[worth.name]), 0);
  // The total is unknown until the server has worked out the worth of each row.
  const totalText = countedRows.length === rows.length ? total.toFixed(worth.precision) : '–';
  return [h('strong', {}, `${worth.label} ${totalText}`)];
}
