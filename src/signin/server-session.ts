import { buildQueryString, VeltoConstants } from '../base/index.ts';
import { readServerInfo, readSignInAnswer } from '../contract/index.ts';
import { plainRequest, textOf, type Method } from '../net/index.ts';
import { siteChoice } from './application.ts';
import { refusalOf } from './evaluation.ts';
import { logoutPath, signInData } from './requests.ts';
import { signInSession } from './session.ts';

/** Every request waits meanwhile. */
const patience = 20_000;

/**
 * For who has come in without a network. On the server the device still passes for its last user, so that session ends,
 * and the password that has let him in here opens his own. False when the server wants to see the user himself.
 */
export async function openSession(): Promise<boolean> {
  const request = (method: Method, path: string, body?: string) => {
    const signal = AbortSignal.timeout(patience);
    return plainRequest(method, `${VeltoConstants.loginHostUrl}/tarvex/${path}`, { body, signal });
  };
  const ask = async (...asked: Parameters<typeof request>) => textOf(await request(...asked));
  // The network may want to be signed in to itself, and answer in the server's place.
  if (!readServerInfo(await ask('GET', 'WelcomeMsgServlet?action=GET_SERVER_INFO')))
    throw new Error('This is no server of the suite.');
  await request('GET', logoutPath);
  const data = buildQueryString(Object.entries(await signInData()));
  const answer = readSignInAnswer(await ask('POST', 'AuthenticateServlet', data));
  if (refusalOf(answer) || answer.deviceStatus || answer.upgradeMessage || answer.otherSession) return false;
  const { selectedAppName } = signInSession.connection;
  for (const choice of [{ APPNAME: selectedAppName, flag: 'N' }, siteChoice()])
    await ask('GET', `WebQXTAuthenticateServlet?${buildQueryString(Object.entries(choice))}`);
  return true;
}
