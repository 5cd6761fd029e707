import { holdWork, isHeldElsewhere, isHeldHere, releaseWork, VeltoConstants } from '../../base/index.ts';
import { MenuEntry } from '../../contract/index.ts';
import { forgetFinished, loadDrafts, MVeltoOffline, reserve, unfinishedTransactions } from '../../offline/index.ts';
import { currentOwner } from '../../storage/index.ts';
import type { EditorStart } from './types.ts';

const currentApplicationAndSite = () => `${VeltoConstants.conApplNm} ${currentOwner().siteCode}`;

/** Keeps the entered rows of an open transaction. */
export function keepUnfinished(
  { entry, key = '' }: EditorStart,
  { objName, editorId, offlineId, forms }: MVeltoOffline,
) {
  holdWork(editorId);
  const { objType, title } = entry;
  const applicationAndSite = currentApplicationAndSite();
  const transaction = { applicationAndSite, objName, objType, title, key, offlineId, forms: [...forms] };
  unfinishedTransactions().set(editorId, transaction);
}

/** Forgets a transaction that is saved, or that the user has given up. */
export function dropUnfinished(editorId: string): void {
  if (!isHeldHere(editorId)) return;
  releaseWork(editorId);
  unfinishedTransactions().delete(editorId);
}

/** The user's transactions that were unfinished when the app ended. */
interface FoundWork {
  /** Transactions that were begun in this application and site. They are reserved for this page. */
  starts: EditorStart[];
  /** Titles of the others. */
  titlesElsewhere: string[];
}

export async function findUnfinished(): Promise<FoundWork> {
  await loadDrafts();
  await forgetFinished();
  const transactions = unfinishedTransactions();
  const found: FoundWork = { starts: [], titlesElsewhere: [] };
  for (const editorId of transactions.subjects) {
    const { applicationAndSite, objName, objType, title, key, offlineId, forms } = transactions.get(editorId)!;
    if (isHeldHere(editorId) || (await isHeldElsewhere(editorId))) continue;
    if (applicationAndSite !== currentApplicationAndSite()) {
      found.titlesElsewhere.push(title);
      continue;
    }
    // Of two pages that start together, one gets it.
    if (!(await reserve(offlineId))) continue;
    holdWork(editorId);
    const waiting = new MVeltoOffline(objName, editorId, { offlineId, forms: new Map(forms), isUnfinished: true });
    const mode = key ? 'E' : 'A';
    const entry = MenuEntry.of({ objName, objType, title, isOfflineEnabled: 'true', editMode: mode });
    found.starts.push({ entry, mode, key, waiting });
  }
  return found;
}
