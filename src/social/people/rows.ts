import { isOffline } from '../../net/index.ts';

const drawnTexts = new WeakMap<HTMLElement, string>();

/**
 * Draws a list if its rows have changed, and returns whether it did. An unchanged list stays, so that the focus remains
 * on the row that was opened.
 */
export function drawRows<Row>(list: HTMLElement, rows: readonly Row[], create: (row: Row) => HTMLElement): boolean {
  // Pictures of people are missing without a network, so the list is drawn again when it returns.
  const text = JSON.stringify([rows, isOffline()]);
  if (drawnTexts.get(list) === text) return false;
  drawnTexts.set(list, text);
  list.replaceChildren(...rows.map(create));
  return true;
}
