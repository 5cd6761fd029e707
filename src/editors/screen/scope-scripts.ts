import { debugLog, equalsIgnoreCase, messageOf, VeltoGlobal } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { askSuite, isOffline } from '../../net/index.ts';
import { forgetLocalItemChange, registerLocalItemChange } from '../transaction/index.ts';

const copyOf = (objName: string) => `scopeData/${encodeURIComponent(objName)}.js`;
const scripts = new Map<string, HTMLScriptElement>();

/** Takes an object's script out of the page. */
export function removeScopeScript(objName: string): void {
  scripts.get(objName)?.remove();
  scripts.delete(objName);
  forgetLocalItemChange(objName);
}

async function readScript(objName: string, isOfflineEnabled: boolean): Promise<string> {
  if (isOffline()) return (await (await nativeShell.files.read(copyOf(objName)))?.text()) ?? '';
  const text = await askSuite({ servlet: `webqxt/js/${encodeURIComponent(objName)}.js`, quiet: true });
  if (/^\s*</.test(text)) throw new Error('A page came instead, perhaps that of the sign-in.');
  const sharedState = VeltoGlobal.getInstance();
  if (isOfflineEnabled || (equalsIgnoreCase(sharedState.callerInterface, 'MOBILE') && !sharedState.isHostedMode()))
    nativeShell.files.write(copyOf(objName), text).catch((error) => debugLog(messageOf(error)));
  return text;
}

/**
 * Loads an object's own script into the page. It brings the object's scope data and functions for its editor; many
 * objects have none. The device keeps a copy for times without a network.
 */
export async function loadScopeScript(objName: string, isOfflineEnabled: boolean): Promise<void> {
  removeScopeScript(objName);
  const script = document.createElement('script');
  scripts.set(objName, script);
  try {
    script.textContent = await readScript(objName, isOfflineEnabled);
    // The editor may have closed meanwhile.
    if (scripts.get(objName) !== script) return;
    document.head.append(script);
    registerLocalItemChange(objName);
  } catch (error) {
    debugLog(`Scope data of ${objName}: ${messageOf(error)}`);
  }
}
