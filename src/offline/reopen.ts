import { openScreen, VeltoGlobal } from '../base/index.ts';
import { MenuEntry } from '../contract/index.ts';
import { forgetAttachments, forgetUnsavedAttachments } from './attachments.ts';
import { reserve, isReservedHere, isSendingAnywhere, release } from './reserved.ts';
import { objTypeOf, readWaitingForms, type WaitingTransaction } from './waiting.ts';
import { offlineNews } from './news.ts';
import { MVeltoOffline } from './transaction.ts';
import { readChangedForms, unfinishedTransactions } from './unfinished.ts';

const isOfflineEnabled = (): string => String(!VeltoGlobal.getInstance().isHostedMode());

/** Opens the editor or the survey with the rows that are stored on the device. */
async function open(waiting: WaitingTransaction, title: string): Promise<void> {
  const { objName, dataKey, failure } = waiting;
  const changedForms = await readChangedForms(waiting);
  // A sync leaves out what has unfinished changes.
  if (!changedForms && (await isSendingAnywhere())) throw new Error('Sync in progress, transaction can not be edited.');
  const forms = changedForms ?? (await readWaitingForms(waiting));
  // Another page of the app may have sent it.
  if (!forms.size) throw new Error('This is no longer on the device. It was sent or deleted.');
  const objType = objTypeOf(waiting);
  const isUnfinished = changedForms !== null;
  const transaction = new MVeltoOffline(objName, dataKey.slice(objName.length), { ...waiting, forms, isUnfinished });
  const keyValues = transaction.getRows(1)[0]?.dbId;
  const entry = MenuEntry.of({
    objName,
    objType,
    title,
    isOfflineEnabled: isOfflineEnabled(),
    editMode: keyValues ? 'E' : 'A',
  });
  if (objType === 'S') await openScreen('survey', entry, { waiting: transaction });
  else await openScreen('editor', entry, { waiting: transaction, keyValues, notice: failure });
}

/** Offline ids of the transactions whose editors are about to open. */
const openingIds = new Set<string>();

/**
 * Opens a waiting transaction in its editor again. The editor's next save replaces it. If only its files wait, the
 * server's record opens instead, because the server would refuse changes to the transaction.
 */
export async function navigateToEditor(waiting: WaitingTransaction, title = ''): Promise<void> {
  const { objName, recordKey } = waiting;
  if (recordKey) {
    const entry = MenuEntry.of({ objName, objType: objTypeOf(waiting), title, isOfflineEnabled: isOfflineEnabled() });
    return void (await openScreen('editor', entry, { mode: 'V', keyValues: `${recordKey}:` }));
  }
  // The server has saved the transaction without telling the record's key, so that the record cannot be opened.
  if (waiting.isOnServer) throw new Error('The server has this already. Only its files are still waiting.');
  const { offlineId } = waiting;
  // The row was pressed twice.
  if (openingIds.has(offlineId)) return;
  if (isReservedHere(offlineId)) throw new Error('You have this open already, and have not finished it.');
  openingIds.add(offlineId);
  try {
    if (!(await reserve(offlineId))) throw new Error('This is open in another page of the app.');
    await open(waiting, title).catch((error) => {
      release(offlineId);
      throw error;
    });
  } finally {
    openingIds.delete(offlineId);
  }
}

/**
 * Releases the transaction of an editor that has closed. If it waits on the device, it can be sent again, without
 * unsaved changes.
 */
export function closeOffline(transaction: MVeltoOffline): void {
  const { attachments, editorId, isStored, objName } = transaction;
  const isGivenUp = !unfinishedTransactions().get(editorId);
  if (!isStored) forgetAttachments(objName + editorId);
  else if (attachments && isGivenUp) forgetUnsavedAttachments(objName + editorId, attachments);
  if (release(transaction.offlineId) && transaction.isStored) offlineNews.emit('released', transaction);
}
