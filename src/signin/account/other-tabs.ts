import { VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { redirectToLoginPage } from '../../net/index.ts';
import { account } from './account.ts';

interface Session {
  hostUrl: string;
  userId: string;
  userName: string;
  /** Application and site. */
  work: string;
}

const currentSession = (): Session => ({
  hostUrl: VeltoConstants.loginHostUrl,
  userId: VeltoConstants.userId.toUpperCase(),
  userName: VeltoConstants.userName || VeltoConstants.userId,
  work: `${VeltoConstants.conApplNm} ${account.connection.selectedSiteCode}`,
});

/**
 * Signs this tab out after a sign-in in another one: the server would answer its requests for the other user,
 * application or site.
 */
async function endSession({ userId, userName }: Session): Promise<void> {
  const isAnother = userId !== currentSession().userId;
  redirectToLoginPage();
  const event = isAnother ? `${userName} has signed in` : 'You have signed in to another application or site';
  await VeltoAlertBox.getInstance().showAlert(`${event} in another window of this browser. Please sign in again here.`);
}

let tabs: BroadcastChannel | undefined;

function listenToTabs(): BroadcastChannel {
  const channel = new BroadcastChannel('velto-session');
  channel.onmessage = ({ data }: MessageEvent<Session>) => {
    const { hostUrl, userId, work } = currentSession();
    const isReplaced = data.hostUrl === hostUrl && (data.userId !== userId || data.work !== work);
    if (VeltoGlobal.getInstance().isSignedIn() && isReplaced) void endSession(data);
  };
  return channel;
}

/**
 * All tabs of a browser share one session with a server, so a sign-in in one tab ends the sessions of the others.
 * Called after each sign-in: reports it to the other tabs, and listens for sign-ins there.
 */
export function tellOtherTabs(): void {
  tabs ??= listenToTabs();
  tabs.postMessage(currentSession());
}
