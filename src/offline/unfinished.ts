import { isOpenHere, markWorkClosed, markWorkOpen, VeltoConstants } from '../base/index.ts';
import { currentOwner } from '../storage/index.ts';
import { cachedAttachments, forgetUnsavedAttachments } from './attachments.ts';
import type { MissingAnswers } from '../transactions/index.ts';
import { defineDrafts } from './drafts.ts';
import { listWaiting, type WaitingTransaction } from './waiting.ts';
import type { FormTexts, MVeltoOffline } from './transaction.ts';

/** An unfinished transaction as the device keeps it, in case that the app ends. */
export interface Unfinished {
  /** Application and site in which the transaction was begun. */
  applicationAndSite: string;
  objName: string;
  objType: string;
  title: string;
  key: string;
  offlineId: string;
  /** Version of the waiting transaction that the user was changing; 0 for a transaction that was not stored yet. */
  version?: number;
  /** Caching ids of the files that were saved with it. Those that the change has added are not among them. */
  attachments?: string[] | null;
  /** Whether only the server can save it. */
  needsServer?: boolean;
  /** Id under which the server was asked to save it, if it had not answered: it may be there already. */
  finishId?: string;
  /** XML from outside the app that names the form which a wizard begins with. */
  wizardParameters?: string;
  /** Name of the document that the transaction was begun from. */
  documentName?: string;
  /** Fields of which the server has not answered what follows from them, with their values. */
  missingAnswers?: MissingAnswers;
  /** Whether the user was told, in another application or site, that he has not finished it. */
  isNamed?: boolean;
  /** XML of each form, by its number. */
  forms: [string, string][];
}

/** The user's unfinished transactions, by the ids of their editors. */
export const unfinishedTransactions = defineDrafts<Unfinished>('TRANSACTIONS');

export const currentApplicationAndSite = () => `${VeltoConstants.conApplNm} ${currentOwner().siteCode}`;

/** Keeps the entered forms of an open transaction. Resolves when the device has them. */
export function keepUnfinished(
  { objName, editorId, offlineId, version, attachments, forms }: MVeltoOffline,
  details: Omit<
    Unfinished,
    'applicationAndSite' | 'objName' | 'offlineId' | 'version' | 'attachments' | 'isNamed' | 'forms'
  >,
): Promise<void> {
  markWorkOpen(editorId);
  const applicationAndSite = currentApplicationAndSite();
  const transaction = { ...details, applicationAndSite, objName, offlineId, version, attachments, forms: [...forms] };
  return unfinishedTransactions().set(editorId, transaction);
}

/** Forgets a transaction that is saved, or that the user has given up. */
export function dropUnfinished(editorId: string): void {
  if (!isOpenHere(editorId)) return;
  markWorkClosed(editorId);
  unfinishedTransactions().delete(editorId);
}

/**
 * Returns the offline ids of waiting transactions that have unfinished changes. Unfinished copies of transactions that
 * were saved since are forgotten: they stay behind when the app ends while a transaction is being finished.
 */
export async function findUnfinishedChanges(): Promise<Set<string>> {
  const versions = new Map((await listWaiting()).map(({ offlineId, version }) => [offlineId, version]));
  if (!versions.size) return new Set();
  const transactions = unfinishedTransactions();
  await transactions.load();
  const changed = new Set<string>();
  for (const id of transactions.subjects) {
    const { offlineId, version = 0 } = transactions.get(id)!;
    if (versions.get(offlineId) === version) changed.add(offlineId);
    else if (versions.has(offlineId)) transactions.delete(id);
  }
  return changed;
}

/**
 * Returns the forms of a waiting transaction as the user was changing them when its page of the app ended; null if it
 * has no unfinished changes.
 */
export async function readChangedForms({ offlineId }: WaitingTransaction): Promise<FormTexts | null> {
  if (!(await findUnfinishedChanges()).has(offlineId)) return null;
  const transactions = unfinishedTransactions();
  const changed = transactions.subjects.map((id) => transactions.get(id)!).find((copy) => copy.offlineId === offlineId);
  return changed ? new Map(changed.forms) : null;
}

/** Forgets the unfinished changes of a waiting transaction. */
export async function forgetChanges(changedId: string): Promise<void> {
  const transactions = unfinishedTransactions();
  await transactions.load();
  for (const id of transactions.subjects) {
    const { attachments, objName, offlineId } = transactions.get(id)!;
    if (offlineId !== changedId) continue;
    transactions.delete(id);
    if (attachments) forgetUnsavedAttachments(objName + id, attachments);
  }
}

/** Caching ids of the files that belong to unfinished transactions. */
export async function listUnfinishedFiles(): Promise<string[]> {
  const transactions = unfinishedTransactions();
  await transactions.load();
  return transactions.subjects.flatMap((id) => cachedAttachments(transactions.get(id)!.objName + id));
}
