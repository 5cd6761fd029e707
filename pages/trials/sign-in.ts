import { passwordDigest } from '../../src/contract/index.ts';

/** Signs the sample user in at the stand-in, without the app's own screen. Returns the answer. */
export async function signIn(user = 'MAYA', application = 'SFA'): Promise<string> {
  const parameters = {
    action: 'MVLOGIN',
    USER: user,
    PASSWORD: passwordDigest('welcome'),
    isSHA256Appld: 'true',
    conApplNm: application,
  };
  const answer = await fetch('/tarvex/AuthenticateServlet', { method: 'POST', body: new URLSearchParams(parameters) });
  return answer.text();
}
