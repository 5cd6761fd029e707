import { buildQueryString, VeltoConstants } from '../base/index.ts';
import { readSignInAnswer } from '../contract/index.ts';
import { plainRequest, textOf, type Method } from '../net/index.ts';
import { siteChoice } from './application.ts';
import { refusalOf } from './evaluation.ts';
import { logoutPath, signInData } from './requests.ts';
import { signInSession } from './session.ts';

/**
 * For who has come in without a network. On the server the device still passes for its last user, so that session ends,
 * and the password that has let him in here opens his own. False when the server wants to see the user himself.
 */
export async function openSession(): Promise<boolean> {
  const ask = async (method: Method, path: string, body?: string) =>
    textOf(await plainRequest(method, `${VeltoConstants.loginHostUrl}/tarvex/${path}`, { body }));
  await ask('GET', logoutPath);
  const data = buildQueryString(Object.entries(await signInData()));
  const answer = readSignInAnswer(await ask('POST', 'AuthenticateServlet', data));
  if (refusalOf(answer) || answer.deviceStatus || answer.upgradeMessage || answer.otherSession) return false;
  const { selectedAppName } = signInSession.connection;
  for (const choice of [{ APPNAME: selectedAppName, flag: 'N' }, siteChoice()])
    await ask('GET', `WebQXTAuthenticateServlet?${buildQueryString(Object.entries(choice))}`);
  return true;
}
