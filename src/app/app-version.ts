import { checkNull, equalsIgnoreCase, messageOf, VeltoGlobal, writeTraceLog } from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import { deviceValue } from '../storage/index.ts';

/** Version of the app that ran last on this device. */
const storedVersion = deviceValue('apkVersion');

/** Returns the version as it is stored: "2-4-1" for "v2.4.1". */
function versionOf(text: string): string {
  const cleaned = checkNull(text);
  return checkNull(cleaned.slice(cleaned.indexOf('v') + 1)).replaceAll('.', '-');
}

/** Removes the files of an earlier version of the app, which are of no use to this one. */
async function removeDirectoryifNeeded(current: string, previous: string): Promise<void> {
  writeTraceLog('VeltoGlobal Inside removeDirectoryifNeeded');
  if (!current.includes('-') || !previous.includes('-') || equalsIgnoreCase(current, previous)) return;
  try {
    await nativeShell.files.removeFolder('base');
    writeTraceLog('DeleteDirectory onSuccess result [Directory deleted successfully.]');
  } catch (error) {
    writeTraceLog(`DeleteDirectory onFailure reason [${messageOf(error)}]`);
  }
}

/** Compares the installed app with the one that ran last. */
export async function checkAppVersion(versionText: string): Promise<void> {
  writeTraceLog(`onSuccess checkApkVersion result [${versionText}]`);
  const current = versionOf(versionText);
  if (!current) return;
  const previous = checkNull(storedVersion.text);
  writeTraceLog(`Inside removeDirectoryifNeeded apkVersion [${current}] prevVersion [${previous}]`);
  VeltoGlobal.getInstance().appUpdated = previous !== '' && !equalsIgnoreCase(current, previous);
  await removeDirectoryifNeeded(current, previous);
  await storedVersion.keep(current);
}
