import { debugLog, messageOf, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { rawStore } from '../../storage/index.ts';

/** What the shell knows when it starts the app: `{"USER": "MAYA", "conApplNm": "SFA", "hostUrl": "https://…"}`. */
function readHandOver(json: string): { user: string; application: string; hostUrl: string } {
  const told = JSON.parse(json) as Record<string, unknown>;
  const [user, application, hostUrl] = ['USER', 'conApplNm', 'hostUrl'].map((name) => {
    const text = told[name];
    if (typeof text !== 'string') throw new Error(`${name} is missing`);
    return text.trim();
  });
  return { user: user!, application: application!, hostUrl: hostUrl! };
}

/** Takes over the user whom the shell has signed in, at the start and after the end of a session. */
export function setVeltoConstant(json: string): void {
  try {
    const { user, application, hostUrl } = readHandOver(json);
    Object.assign(VeltoConstants, { userId: user, conApplNm: application, hostUrl, loginHostUrl: hostUrl });
    // Storage keeps each user's data apart by these two.
    const site = rawStore.get('userName') === user ? rawStore.get('siteCode') : '';
    rawStore.set('userName', user);
    rawStore.set('siteCode', site);
    const state = VeltoGlobal.getInstance();
    state.setSignedIn(true);
    state.events.emit('started', state);
  } catch (error) {
    debugLog(`[setVeltoConstant] Exception=[${messageOf(error)}]`);
  }
}

/** Takes over the user and gets his data models; a new session gets them by itself. */
export async function downloadDataModel(json: string): Promise<void> {
  const state = VeltoGlobal.getInstance();
  const isSessionNew = !state.isSignedIn();
  setVeltoConstant(json);
  state.connectionMode = 'ONLINE';
  if (!isSessionNew) await (await import('../../offline/index.ts')).downloadDataModels();
}
