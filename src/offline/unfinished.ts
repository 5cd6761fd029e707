import { cachedAttachments } from './attachments.ts';
import { defineDrafts, loadDrafts } from './drafts.ts';
import { listWaiting } from './kept.ts';

/** An unfinished transaction as the device keeps it, in case that the app ends. */
export interface Unfinished {
  /** Application and site in which the transaction was begun. */
  applicationAndSite: string;
  objName: string;
  objType: string;
  title: string;
  key: string;
  offlineId: string;
  /** XML of each form, by its number. */
  forms: [string, string][];
}

/** The user's unfinished transactions, by the ids of their editors. */
export const unfinishedTransactions = defineDrafts<Unfinished>('TRANSACTIONS');

/**
 * Forgets the unfinished copies of transactions that wait on the device. They stay behind when the app ends while a
 * transaction is being finished.
 */
export async function forgetFinished(): Promise<void> {
  const waitingIds = new Set((await listWaiting()).map(({ offlineId }) => offlineId));
  if (!waitingIds.size) return;
  await loadDrafts();
  const transactions = unfinishedTransactions();
  for (const id of transactions.subjects) if (waitingIds.has(transactions.get(id)!.offlineId)) transactions.delete(id);
}

/** Caching ids of the files that belong to unfinished transactions. */
export async function listUnfinishedFiles(): Promise<string[]> {
  await loadDrafts();
  const transactions = unfinishedTransactions();
  return transactions.subjects.flatMap((id) => cachedAttachments(transactions.get(id)!.objName + id));
}
