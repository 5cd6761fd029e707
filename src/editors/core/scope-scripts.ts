import { debugLog, equalsIgnoreCase, messageOf, VeltoGlobal } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { getHostUrl, plainRequest } from '../../net/index.ts';
import { isOffline } from '../../offline/index.ts';

const copyOf = (objName: string) => `scopeData/${objName}.js`;
const scripts = new Map<string, HTMLScriptElement>();

/** Takes an object's script out of the page. */
export function removeScopeScript(objName: string): void {
  scripts.get(objName)?.remove();
  scripts.delete(objName);
}

function put(objName: string, source: string): void {
  removeScopeScript(objName);
  const script = document.createElement('script');
  script.src = source;
  script.addEventListener('error', () => debugLog(`No scope data for ${objName}`));
  scripts.set(objName, script);
  document.head.append(script);
}

/**
 * Puts an object's own script into the page: editors and fields find the object's scope data there, and work without it
 * where there is none. Online it comes from the suite's server, which leaves a copy for the next time without a network.
 */
export async function loadScopeScript(objName: string, isOfflineEnabled: boolean): Promise<void> {
  const state = VeltoGlobal.getInstance();
  try {
    if (isOffline()) {
      const copy = await nativeShell.files.read(copyOf(objName));
      if (copy) put(objName, URL.createObjectURL(new Blob([copy], { type: 'text/javascript' })));
      return;
    }
    const address = `${getHostUrl()}/tarvex/webqxt/js/${encodeURIComponent(objName)}.js`;
    put(objName, address);
    if (!isOfflineEnabled && (!equalsIgnoreCase(state.callerInterface, 'MOBILE') || state.isHostedMode())) return;
    const { status, text } = await plainRequest('GET', address);
    // A page of the sign-in is no script.
    if (status === 200 && !/^\s*</.test(text)) await nativeShell.files.write(copyOf(objName), text);
  } catch (error) {
    debugLog(`Scope data of ${objName}: ${messageOf(error)}`);
  }
}
