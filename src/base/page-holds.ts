/**
 * Names of work that this page of the app has open, with the functions that release it. Browser locks show the names to
 * the other pages, and end with the page. Browsers have locks on pages with https only.
 */
const heldNames = new Map<string, () => void>();
const lockOf = (name: string) => `Velto work ${name}`;

export function holdWork(name: string): void {
  if (heldNames.has(name)) return;
  heldNames.set(name, () => {});
  void navigator.locks?.request(
    lockOf(name),
    () => new Promise<void>((end) => (heldNames.has(name) ? void heldNames.set(name, end) : end())),
  );
}

export function releaseWork(name: string): void {
  heldNames.get(name)?.();
  heldNames.delete(name);
}

export const isHeldHere = (name: string): boolean => heldNames.has(name);

/** Whether another page of the app has the work open. */
export async function isHeldElsewhere(name: string): Promise<boolean> {
  if (heldNames.has(name)) return false;
  const { held: heldLocks = [] } = (await navigator.locks?.query()) ?? {};
  return heldLocks.some((lock) => lock.name === lockOf(name));
}
