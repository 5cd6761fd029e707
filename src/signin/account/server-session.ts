import { readSignInAnswer } from '../../contract/index.ts';
import { SuiteFailure, type Parameters } from '../../net/index.ts';
import { askWithoutSession } from '../../net/signin/index.ts';
import { account } from './account.ts';
import { forgetAnswer } from './stored-answers.ts';
import { hasQuestions, isPasswordRefused, refusalOf } from './refusals.ts';
import { logoutPath, readConfirmation, signInAddress, signInData, siteChoice } from './requests.ts';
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
  if (refusalOf(answer) || hasQuestions(answer)) return false;
  return confirmChoices();
}

/**
 * Tells the server the application and the site that the app shows. Returns false if it refuses the site, so that the
 * user has to sign in again.
 */
export async function confirmChoices(): Promise<boolean> {
  const choose = (choice: Parameters) => askWithoutSession(signInAddress('WebQXTAuthenticateServlet'), choice);
  await choose({ APPNAME: account.connection.selectedAppName, flag: 'N' });
  try {
    readConfirmation(await choose(siteChoice()));
  } catch (error) {
    // Without this choice, waiting orders would arrive under another site.
    if (error instanceof SuiteFailure && error.reason === 'errors') return false;
    throw error;
  }
  return true;
}
