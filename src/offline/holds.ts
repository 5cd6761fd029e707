/**
 * Transactions that an editor of this page has open, by offline id, with the function that releases each. A sync leaves
 * them out. Browser locks show them to the other pages of the app, and end with the page.
 */
const held = new Map<string, () => void>();

const lockOf = (offlineId: string) => `Velto transaction ${offlineId}`;
const syncLock = 'Velto sync';
const filesLock = 'Velto files';

/** Browsers have locks on pages with https only. Elsewhere a page sees just its own editors. */
const locks = (): LockManager | undefined => navigator.locks;

const namesOfLocks = async (): Promise<string[]> => {
  const { held: taken = [] } = (await locks()?.query()) ?? {};
  return taken.map(({ name }) => name ?? '');
};

export const isHeldHere = (offlineId: string): boolean => held.has(offlineId);

/** Reserves a transaction for an editor. Resolves to false when another editor has it. */
export async function hold(offlineId: string): Promise<boolean> {
  if (held.has(offlineId)) return false;
  held.set(offlineId, () => {});
  const isFree = await new Promise<boolean>((resolve) => {
    if (!locks()) return resolve(true);
    void locks()!.request(lockOf(offlineId), { ifAvailable: true }, (lock) => {
      resolve(lock !== null);
      return lock && new Promise<void>((release) => held.set(offlineId, release));
    });
  });
  if (!isFree) held.delete(offlineId);
  return isFree;
}

/** Gives whether it was held. */
export function release(offlineId: string): boolean {
  held.get(offlineId)?.();
  return held.delete(offlineId);
}

export async function listHeld(): Promise<Set<string>> {
  const elsewhere = (await namesOfLocks()).map((name) => name.replace(lockOf(''), ''));
  return new Set([...held.keys(), ...elsewhere]);
}

/** One page at a time sends transactions. Rejects when the signal comes first. */
export const whileSending = async (signal: AbortSignal, work: () => Promise<void>): Promise<void> =>
  locks() ? locks()!.request(syncLock, { signal }, work) : work();

/**
 * Runs the work while no other page of the app sends loose files. It has a lock of its own, so that transactions need
 * not wait for files.
 */
export const whileSendingFiles = async (work: () => Promise<void>): Promise<void> =>
  locks() ? locks()!.request(filesLock, work) : work();

export const isSendingAnywhere = async (): Promise<boolean> => (await namesOfLocks()).includes(syncLock);
