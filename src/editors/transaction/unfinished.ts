import { getDefaultDisplayName, isOpenElsewhere, isOpenHere } from '../../base/index.ts';
import { MenuEntry } from '../../contract/index.ts';
import {
  currentApplicationAndSite,
  findUnfinishedChanges,
  listWaiting,
  MVeltoOffline,
  reserve,
  unfinishedTransactions,
  type WaitingTransaction,
} from '../../offline/index.ts';
import type { EditorStart } from './types.ts';

/** The user's transactions that were unfinished when the app ended. */
interface FoundWork {
  /** Transactions that were begun in this application and site. They are reserved for this page of the app. */
  starts: EditorStart[];
  /** Surveys that wait on the device, and have unfinished changes. */
  surveys: WaitingTransaction[];
  /** Titles of transactions that were begun in another application or site. Each is named once. */
  titlesElsewhere: string[];
}

/** Finds the user's unfinished work after the app has started. */
export async function findUnfinished(): Promise<FoundWork> {
  const transactions = unfinishedTransactions();
  await transactions.load();
  // Called for its effect: it forgets transactions that were saved meanwhile.
  await findUnfinishedChanges();
  const found: FoundWork = { starts: [], surveys: [], titlesElsewhere: [] };
  for (const editorId of transactions.subjects) {
    const unfinished = transactions.get(editorId)!;
    const { applicationAndSite, forms, objName, objType, title, ...saved } = unfinished;
    const { key, needsServer, finishId, wizardParameters, documentName, missingAnswers } = saved;
    if (isOpenHere(editorId) || (await isOpenElsewhere(editorId))) continue;
    if (applicationAndSite !== currentApplicationAndSite()) {
      if (!saved.isNamed) found.titlesElsewhere.push(title || getDefaultDisplayName(objName));
      transactions.set(editorId, { ...unfinished, isNamed: true });
      continue;
    }
    if (objType === 'S') {
      found.surveys.push(...(await listWaiting()).filter(({ offlineId }) => offlineId === saved.offlineId));
      continue;
    }
    // If two pages of the app start together, only one of them gets the transaction.
    if (!(await reserve(saved.offlineId))) continue;
    const waiting = new MVeltoOffline(objName, editorId, { ...saved, forms: new Map(forms), isUnfinished: true });
    const mode = key ? 'E' : 'A';
    const entry = MenuEntry.of({ objName, objType, title, isOfflineEnabled: String(!needsServer), editMode: mode });
    found.starts.push({ entry, mode, key, waiting, finishId, wizardParameters, documentName, missingAnswers });
  }
  return found;
}
