import { readSignInAnswer } from '../../contract/index.ts';
import { askWithoutSession } from '../../net/signin/index.ts';
import { account } from './account.ts';
import { refusalOf } from './refusals.ts';
import { logoutPath, signInAddress, signInData, siteChoice } from './requests.ts';
import { readInfo } from './server-check.ts';

/**
 * Opens a session on the server for a user who has signed in without a network, with the password that he used. The
 * session of the device's last user ends. False if the server refuses him, so that he has to sign in again.
 */
export async function openSession(): Promise<boolean> {
  await readInfo();
  // If this fails, the new session replaces the old one all the same.
  await askWithoutSession(signInAddress(logoutPath)).catch(() => {});
  const text = await askWithoutSession(signInAddress('AuthenticateServlet'), await signInData(), 'POST');
  const answer = readSignInAnswer(text);
  if (refusalOf(answer) || answer.deviceStatus || answer.upgradeMessage || answer.otherSession) return false;
  const { selectedAppName } = account.connection;
  for (const choice of [{ APPNAME: selectedAppName, flag: 'N' }, siteChoice()])
    await askWithoutSession(signInAddress('WebQXTAuthenticateServlet'), choice);
  return true;
}
