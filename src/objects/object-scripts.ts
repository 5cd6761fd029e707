import { debugLog, messageOf } from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import { askSuite, isOffline } from '../net/index.ts';

const copyOf = (objName: string) => `scopeData/${encodeURIComponent(objName)}.js`;
const scripts = new Map<string, HTMLScriptElement>();

/** Takes an object's script out of the page. */
export function removeObjectScript(objName: string): void {
  scripts.get(objName)?.remove();
  scripts.delete(objName);
}

async function readScript(objName: string, keepsCopy: boolean): Promise<string> {
  if (isOffline()) return (await (await nativeShell.files.read(copyOf(objName)))?.text()) ?? '';
  const text = await askSuite({ servlet: `webqxt/js/${encodeURIComponent(objName)}.js`, quiet: true });
  if (/^\s*</.test(text)) throw new Error('A page came instead, perhaps that of the sign-in.');
  if (keepsCopy) nativeShell.files.write(copyOf(objName), text).catch((error) => debugLog(messageOf(error)));
  return text;
}

/**
 * Loads an object's own script into the page. It brings the object's scope data and functions for its form; many
 * objects have none. With `keepsCopy` the device keeps it for times without a network. Resolves to whether it runs.
 */
export async function loadObjectScript(objName: string, keepsCopy = false): Promise<boolean> {
  removeObjectScript(objName);
  const script = document.createElement('script');
  scripts.set(objName, script);
  try {
    script.textContent = await readScript(objName, keepsCopy);
    // The form may have closed meanwhile.
    if (scripts.get(objName) !== script) return false;
    document.head.append(script);
    return true;
  } catch (error) {
    debugLog(`Scope data of ${objName}: ${messageOf(error)}`);
    return false;
  }
}
