import { openScreen, VeltoConstants, VeltoGlobal } from '../base/index.ts';
import { MenuEntry } from '../contract/index.ts';
import { rawStore, VeltoStorage } from '../storage/index.ts';
import { readKeptForms, type KeptTransaction } from './kept.ts';
import { joinForms, offlineStates } from './state.ts';

/** Opens a waiting transaction in its editor again; what the editor saves then takes its place. */
export async function navigateToEditor(kept: KeptTransaction): Promise<void> {
  const { objName, dataKey, offlineId } = kept;
  const state = VeltoGlobal.getInstance();
  const objType = rawStore.get(`${objName}_OFFLINE-OBJTYPE`);
  const editorId = dataKey.slice(objName.length);
  const forms = await readKeptForms(kept);
  await VeltoStorage.setItem('Sync_First_Call_XML', joinForms(forms));
  VeltoConstants.currentObjName = objName;
  VeltoConstants.currentObjType = objType;
  state.editorIds.set(objName, editorId);
  const entry = MenuEntry.of({ objName, objType, isOfflineEnabled: String(!state.isHostedMode()) });
  offlineStates.open(objName, { offlineId, forms });
  try {
    await openScreen('editor', entry, { editorId });
  } catch (error) {
    offlineStates.close();
    throw error;
  }
}
