/**
 * Transactions that an editor of this page has open, by offline id, with the function that releases each. A sync leaves
 * them out. Browser locks show them to the other pages of the app, and end with the page. (`markWorkOpen` has locks for
 * another purpose: what is not saved yet must not be continued in two pages.)
 */
const reserved = new Map<string, () => void>();

const lockOf = (offlineId: string) => `Velto transaction ${offlineId}`;
const syncLock = 'Velto sync';
const filesLock = 'Velto files';

/** Browsers have locks on pages with https only. Elsewhere a page sees just its own editors. */
const locks = (): LockManager | undefined => navigator.locks;

const lockNames = async (): Promise<string[]> => {
  const { held: heldLocks = [] } = (await locks()?.query()) ?? {};
  return heldLocks.map(({ name }) => name ?? '');
};

/** Whether an editor of this page has the transaction open. */
export const isReservedHere = (offlineId: string): boolean => reserved.has(offlineId);

/** Reserves a transaction for an editor. Resolves to false when another editor has it. */
export async function reserve(offlineId: string): Promise<boolean> {
  if (reserved.has(offlineId)) return false;
  reserved.set(offlineId, () => {});
  const isFree = await new Promise<boolean>((resolve) => {
    if (!locks()) return resolve(true);
    void locks()!.request(lockOf(offlineId), { ifAvailable: true }, (lock) => {
      resolve(lock !== null);
      return lock && new Promise<void>((release) => reserved.set(offlineId, release));
    });
  });
  if (!isFree) reserved.delete(offlineId);
  return isFree;
}

/** Ends a reservation. Returns false when there was none. */
export function release(offlineId: string): boolean {
  reserved.get(offlineId)?.();
  return reserved.delete(offlineId);
}

/** Offline ids of the transactions that editors have open, in any page of the app. */
export async function listReserved(): Promise<Set<string>> {
  const elsewhere = (await lockNames()).map((name) => name.replace(lockOf(''), ''));
  return new Set([...reserved.keys(), ...elsewhere]);
}

/** Runs the work while no other page of the app sends transactions. Rejects when the signal aborts the wait. */
export const whileSending = async (signal: AbortSignal, work: () => Promise<void>): Promise<void> =>
  locks() ? locks()!.request(syncLock, { signal }, work) : work();

/**
 * Runs the work while no other page of the app sends loose files. It has a lock of its own, so that transactions need
 * not wait for files.
 */
export const whileSendingFiles = async (work: () => Promise<void>): Promise<void> =>
  locks() ? locks()!.request(filesLock, work) : work();

export const isSendingAnywhere = async (): Promise<boolean> => (await lockNames()).includes(syncLock);
