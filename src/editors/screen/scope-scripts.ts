import { debugLog, equalsIgnoreCase, messageOf, VeltoGlobal } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { askSuite, isOffline } from '../../net/index.ts';
import { findLocalItemChange, forgetLocalItemChange } from '../transaction/index.ts';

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
  const state = VeltoGlobal.getInstance();
  if (isOfflineEnabled || (equalsIgnoreCase(state.callerInterface, 'MOBILE') && !state.isHostedMode()))
    nativeShell.files.write(copyOf(objName), text).catch((error) => debugLog(messageOf(error)));
  return text;
}

/**
 * Puts an object's own script into the page: editors and fields find the object's scope data there, and work without it
 * where there is none. Online it comes from the suite's server, which leaves a copy for the next time without a
 * network.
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
    findLocalItemChange(objName);
  } catch (error) {
    debugLog(`Scope data of ${objName}: ${messageOf(error)}`);
  }
}
