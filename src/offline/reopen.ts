import { openScreen, VeltoGlobal } from '../base/index.ts';
import { MenuEntry } from '../contract/index.ts';
import { forgetAttachments } from './attachments.ts';
import { hold, isHeldHere, isSendingAnywhere, release } from './holds.ts';
import { objTypeOf, readKeptForms, type KeptTransaction } from './kept.ts';
import { offlineNews } from './news.ts';
import { MVeltoOffline } from './transaction.ts';

async function open(kept: KeptTransaction, title: string): Promise<void> {
  const { objName, dataKey, failure } = kept;
  if (await isSendingAnywhere()) throw new Error('Sync in progress, transaction can not be edited.');
  const forms = await readKeptForms(kept);
  // Another page of the app may have sent it.
  if (!forms.size) throw new Error('This is no longer on the device. It was sent or deleted.');
  const isOfflineEnabled = String(!VeltoGlobal.getInstance().isHostedMode());
  const objType = objTypeOf(kept);
  const transaction = new MVeltoOffline(objName, dataKey.slice(objName.length), { ...kept, forms });
  const keyValues = transaction.getRows(1)[0]?.dbId;
  const entry = MenuEntry.of({ objName, objType, title, isOfflineEnabled, editMode: keyValues ? 'E' : 'A' });
  if (objType === 'S') await openScreen('survey', entry, { kept: transaction });
  else await openScreen('editor', entry, { kept: transaction, keyValues, notice: failure });
}

/** Opens a waiting transaction in its editor again; what the editor saves then takes its place. */
export async function navigateToEditor(kept: KeptTransaction, title = ''): Promise<void> {
  // The row was pressed twice.
  if (isHeldHere(kept.offlineId)) return;
  if (!(await hold(kept.offlineId))) throw new Error('This is open in another page of the app.');
  try {
    await open(kept, title);
  } catch (error) {
    release(kept.offlineId);
    throw error;
  }
}

/**
 * Releases the transaction of an editor that has closed. If it waits on the device, it can be sent again, without
 * unsaved changes.
 */
export function closeOffline(transaction: MVeltoOffline): void {
  if (!transaction.isKept) forgetAttachments(transaction.objName + transaction.editorId);
  if (release(transaction.offlineId) && transaction.isKept) offlineNews.emit('released', transaction);
}
