import { holdWork, isHeldElsewhere, isHeldHere, releaseWork, VeltoConstants } from '../../base/index.ts';
import { MenuEntry } from '../../contract/index.ts';
import { defineDrafts, listWaiting, loadDrafts, MVeltoOffline } from '../../offline/index.ts';
import { currentOwner } from '../../storage/index.ts';
import type { EditorStart } from './types.ts';

/** An unfinished transaction as the device keeps it, in case that the app ends. */
interface Unfinished {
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
/** Unfinished transactions by the ids of their editors. */
const drafts = defineDrafts<Unfinished>('TRANSACTIONS');

const currentApplicationAndSite = () => `${VeltoConstants.conApplNm} ${currentOwner().siteCode}`;

/** Keeps the entered rows of an open transaction. */
export function keepUnfinished(
  { entry, key = '' }: EditorStart,
  { objName, editorId, offlineId, forms }: MVeltoOffline,
) {
  holdWork(editorId);
  const { objType, title } = entry;
  const applicationAndSite = currentApplicationAndSite();
  drafts().set(editorId, { applicationAndSite, objName, objType, title, key, offlineId, forms: [...forms] });
}

/** Forgets a transaction that is saved, or that the user has given up. */
export function dropUnfinished(editorId: string): void {
  if (!isHeldHere(editorId)) return;
  releaseWork(editorId);
  drafts().delete(editorId);
}

/** Finds the user's transactions that were unfinished when the app ended in this application and site. */
export async function findUnfinished(): Promise<EditorStart[]> {
  await loadDrafts();
  const userDrafts = drafts();
  const found: EditorStart[] = [];
  for (const editorId of userDrafts.subjects) {
    const { applicationAndSite, objName, objType, title, key, offlineId, forms } = userDrafts.get(editorId)!;
    if (applicationAndSite !== currentApplicationAndSite()) continue;
    if (isHeldHere(editorId) || (await isHeldElsewhere(editorId))) continue;
    // The app has ended after the transaction was saved on the device.
    if ((await listWaiting()).some((waiting) => waiting.offlineId === offlineId)) {
      userDrafts.delete(editorId);
      continue;
    }
    holdWork(editorId);
    const waiting = new MVeltoOffline(objName, editorId, { offlineId, forms: new Map(forms) });
    waiting.isStored = false;
    const mode = key ? 'E' : 'A';
    const entry = MenuEntry.of({ objName, objType, title, isOfflineEnabled: 'true', editMode: mode });
    found.push({ entry, mode, key, waiting });
  }
  return found;
}
