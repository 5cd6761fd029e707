import { openScreen, VeltoConstants, VeltoGlobal } from '../base/index.ts';
import { MenuEntry } from '../contract/index.ts';
import { rawStore } from '../storage/index.ts';
import { readKeptForms, type KeptTransaction } from './kept.ts';
import { offlineStates } from './state.ts';

/** Opens a waiting transaction in its editor again; what the editor saves then takes its place. */
export async function navigateToEditor(kept: KeptTransaction, title = ''): Promise<void> {
  const { objName, dataKey, offlineId } = kept;
  const isOfflineEnabled = String(!VeltoGlobal.getInstance().isHostedMode());
  const objType = rawStore.get(`${objName}_OFFLINE-OBJTYPE`) || 'T';
  VeltoConstants.currentObjType = objType;
  // The editor finds its rows here, and the key of the record that they change.
  const state = offlineStates.open(objName, { offlineId, forms: await readKeptForms(kept) });
  const keyValues = state.getRows(1)[0]?.dbId;
  const entry = MenuEntry.of({ objName, objType, title, isOfflineEnabled, editMode: keyValues ? 'E' : 'A' });
  try {
    await openScreen('editor', entry, { editorId: dataKey.slice(objName.length), keyValues });
  } catch (error) {
    offlineStates.close(state);
    throw error;
  }
}
