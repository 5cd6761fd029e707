import { equalsIgnoreCase, VeltoGlobal } from '../../base/index.ts';
import { loadObjectScript, removeObjectScript } from '../../objects/index.ts';
import { forgetLocalItemChange, registerLocalItemChange } from '../transaction/index.ts';

/** Takes an object's script out of the page. */
export function removeScopeScript(objName: string): void {
  removeObjectScript(objName);
  forgetLocalItemChange(objName);
}

/** Loads an object's own script for its editor. The device keeps a copy for times without a network. */
export async function loadScopeScript(objName: string, isOfflineEnabled: boolean): Promise<void> {
  removeScopeScript(objName);
  const sharedState = VeltoGlobal.getInstance();
  const isOnPhone = equalsIgnoreCase(sharedState.callerInterface, 'MOBILE') && !sharedState.isHostedMode();
  if (await loadObjectScript(objName, isOfflineEnabled || isOnPhone)) registerLocalItemChange(objName);
}
