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

/** From now on the server would answer this tab's requests for another user, application or site. */
async function endSession({ userId, userName }: Session): Promise<void> {
  const isAnother = userId !== currentSession().userId;
  redirectToLoginPage();
  const who = isAnother ? `${userName} has signed in` : 'You have signed in to another application or site';
  await VeltoAlertBox.getInstance().showAlert(`${who} in another window of this browser. Please sign in again here.`);
}

let tabs: BroadcastChannel | undefined;

function follow(): BroadcastChannel {
  const channel = new BroadcastChannel('velto-session');
  channel.onmessage = ({ data }: MessageEvent<Session>) => {
    const { hostUrl, userId, work } = currentSession();
    const isOurs = data.hostUrl !== hostUrl || (data.userId === userId && data.work === work);
    if (VeltoGlobal.getInstance().isSignedIn() && !isOurs) void endSession(data);
  };
  return channel;
}

/**
 * All tabs of a browser share one session with a server, so a sign-in in one tab ends the sessions of the others.
 * Called after each sign-in: tells them, and listens for theirs.
 */
export function tellOtherTabs(): void {
  tabs ??= follow();
  tabs.postMessage(currentSession());
}
