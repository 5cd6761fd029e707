import { readSignInAnswer } from '../../contract/index.ts';
import { askWithoutSession } from '../../net/signin/index.ts';
import { account } from './account.ts';
import { forgetAnswer } from './kept-answers.ts';
import { isPasswordRefused, refusalOf } from './refusals.ts';
import { logoutPath, signInAddress, signInData, siteChoice } from './requests.ts';
import { forgetPassword } from './secrets.ts';
import { readInfo } from './server-check.ts';

/**
 * Opens a session on the server for a user who has signed in without a network, with the password that he used. The
 * session of the device's last user ends. Returns false if the server refuses him, so that he has to sign in again. A
 * password that has become wrong is removed from the device.
 */
export async function openSession(): Promise<boolean> {
  await readInfo();
  // If this fails, the new session replaces the old one all the same.
  await askWithoutSession(signInAddress(logoutPath)).catch(() => {});
  const text = await askWithoutSession(signInAddress('AuthenticateServlet'), await signInData(), 'POST');
  const answer = readSignInAnswer(text);
  if (isPasswordRefused(answer)) {
    account.changedPasswordOf = account.connection.curUser;
    await forgetPassword(account.connection);
    await forgetAnswer(account.userId);
  }
  if (refusalOf(answer) || answer.deviceStatus || answer.upgradeMessage || answer.otherSession) return false;
  const { selectedAppName } = account.connection;
  for (const choice of [{ APPNAME: selectedAppName, flag: 'N' }, siteChoice()])
    await askWithoutSession(signInAddress('WebQXTAuthenticateServlet'), choice);
  return true;
}
