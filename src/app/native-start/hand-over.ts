import { debugLog, messageOf, VeltoGlobal } from '../../base/index.ts';
import { takeOver, type HandedOver } from '../../signin/hand-over/index.ts';

/**
 * Reads the user whom the shell hands over: `{"USER": "MAYA", "conApplNm": "SFA", "hostUrl": "https://…"}`. Settled: it
 * may add the user's `EMP_CODE` and `AUTO_SYNC`, as the answer to a sign-in has them.
 */
function readHandOver(json: string): HandedOver {
  const values = JSON.parse(json) as Record<string, unknown>;
  const [user, application, hostUrl] = ['USER', 'conApplNm', 'hostUrl'].map((name) => {
    const text = values[name];
    if (typeof text !== 'string') throw new Error(`${name} is missing`);
    return text.trim();
  });
  const [employeeCode, autoSync] = ['EMP_CODE', 'AUTO_SYNC'].map((name) => String(values[name] ?? '').trim());
  return { user: user!, application: application!, hostUrl: hostUrl!, employeeCode, autoSync };
}

/** Takes over the user whom the shell has signed in, at the start and after the end of a session. */
export function setVeltoConstant(json: string): void {
  try {
    takeOver(readHandOver(json));
  } catch (error) {
    debugLog(`[setVeltoConstant] Exception=[${messageOf(error)}]`);
  }
}

/** Takes over the user and gets his data models; a new session gets them by itself. */
export async function downloadDataModel(json: string): Promise<void> {
  const isSessionNew = !VeltoGlobal.getInstance().isSignedIn();
  setVeltoConstant(json);
  if (!isSessionNew) await (await import('../../offline/index.ts')).downloadDataModels();
}
