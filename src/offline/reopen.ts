import { openScreen, VeltoConstants, VeltoGlobal } from '../base/index.ts';
import { MenuEntry } from '../contract/index.ts';
import { rawStore } from '../storage/index.ts';
import { readKeptForms, type KeptTransaction } from './kept.ts';
import { offlineStates } from './state.ts';

/** Opens a waiting transaction in its editor again; what the editor saves then takes its place. */
export async function navigateToEditor(kept: KeptTransaction, title = ''): Promise<void> {
  const { objName, dataKey, offlineId, failure } = kept;
  const forms = await readKeptForms(kept);
  // Another page of the app may have sent it.
  if (!forms.size) throw new Error('This is no longer on the device. It was sent or deleted.');
  // The row was pressed twice.
  if (offlineStates.isHeld(offlineId)) return;
  const isOfflineEnabled = String(!VeltoGlobal.getInstance().isHostedMode());
  const objType = rawStore.get(`${objName}_OFFLINE-OBJTYPE`) || 'T';
  VeltoConstants.currentObjType = objType;
  // The editor finds its rows here, and the key of the record that they change.
  const state = offlineStates.open(objName, { offlineId, forms });
  const keyValues = state.getRows(1)[0]?.dbId;
  const entry = MenuEntry.of({ objName, objType, title, isOfflineEnabled, editMode: keyValues ? 'E' : 'A' });
  try {
    const editorId = dataKey.slice(objName.length);
    await openScreen('editor', entry, { kept: state, editorId, keyValues, notice: failure });
  } catch (error) {
    offlineStates.close(state);
    throw error;
  }
}
