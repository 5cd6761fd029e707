import { isOffline } from '../../net/index.ts';

const drawn = new WeakMap<HTMLElement, string>();

/** Draws a list that has changed. One that has not stays: whoever comes back finds the keys on the row he left by. */
export function drawRows<Row>(list: HTMLElement, rows: readonly Row[], create: (row: Row) => HTMLElement): boolean {
  // The pictures of people come with the network.
  const text = JSON.stringify([rows, isOffline()]);
  if (drawn.get(list) === text) return false;
  drawn.set(list, text);
  list.replaceChildren(...rows.map(create));
  return true;
}
