import { messageOf, VeltoConstants, VeltoGlobal, writeTraceLog } from '../../base/index.ts';
import { readServerInfo, serverInfoQuestion, type ServerInfo } from '../../contract/index.ts';
import { checkConnection, keepDateFormats, suiteAddress, SuiteFailure } from '../../net/index.ts';
import { askWithoutSession } from '../../net/signin/index.ts';
import { deviceValue, lastSignIn } from '../../storage/index.ts';
import { badServer, serverFailed, ServerOutOfReach, serverSilent } from './account.ts';
import { signInAddress } from './requests.ts';

class ForeignServer extends Error {}

/**
 * Asks a server for its date formats. Throws if the answer is not from a server of the suite, but for instance from a
 * network's sign-in page.
 */
export async function readInfo(hostUrl = VeltoConstants.loginHostUrl): Promise<ServerInfo> {
  const { servlet, parameters } = serverInfoQuestion;
  const text = await askWithoutSession(suiteAddress(`${hostUrl}/tarvex/${servlet}`, parameters));
  const info = readServerInfo(text);
  if (!info) throw new ForeignServer('This is not a server of the suite.');
  return info;
}

/** Tries the server once after the start of the app. The sign-in doesn't wait for it; a failure is only logged. */
function checkIsNetworkActiveFirst(): void {
  const state = VeltoGlobal.getInstance();
  writeTraceLog(`Inside VeltoGlobal checkIsNetworkActiveFirst [${state.networkProbed}]`);
  if (state.networkProbed) return;
  state.networkProbed = true;
  if (state.isHostedMode()) return;
  // For instance "online:WiFi connection".
  const [status, network] = checkConnection().split(':');
  if (status !== 'online' || network === 'Unknown connection' || network === 'No network connection') return;
  askWithoutSession(signInAddress('WelcomeMsgServlet', { action: 'WELCOMEMSG' })).catch((error) =>
    writeTraceLog(`No answer from the server: ${messageOf(error)}`),
  );
}

/** Milliseconds for which a server that has answered counts as checked. */
const checkLifetime = 60_000;

interface ServerCheck {
  hostUrl: string;
  begin: number;
  /** Null if the check has failed. */
  info: Promise<ServerInfo | null>;
}

/** The latest check that began while a user typed his password. */
let earlyCheck: ServerCheck | null = null;

const findEarlyCheck = (hostUrl: string): ServerCheck | null =>
  earlyCheck?.hostUrl === hostUrl && performance.now() < earlyCheck.begin + checkLifetime ? earlyCheck : null;

/** Begins to check a server while the user types his password, so that he does not wait for it afterwards. */
export function checkAhead(hostUrl: string): void {
  if (findEarlyCheck(hostUrl)) return;
  earlyCheck = { hostUrl, begin: performance.now(), info: readInfo(hostUrl).catch(() => null) };
}

/** Returns what the early check has found. Without one, or after a failure, the server is asked now. */
async function findInfo(hostUrl: string): Promise<ServerInfo> {
  const check = findEarlyCheck(hostUrl);
  // An early check counts for one sign-in. For the next one, the user types again.
  earlyCheck = null;
  return (await check?.info) ?? readInfo(hostUrl);
}

/** Makes sure that the address belongs to a server of the suite, before any password is sent there. */
export async function checkServer(): Promise<void> {
  checkIsNetworkActiveFirst();
  const info = await findInfo(VeltoConstants.loginHostUrl).catch((error) => {
    VeltoGlobal.getInstance().networkProbed = false;
    writeTraceLog(`No server of the suite: ${messageOf(error)}`);
    if (error instanceof SuiteFailure && (error.answer?.status ?? 0) >= 500) throw new ServerOutOfReach(serverFailed);
    // A network's sign-in page, which answers in place of the server, counts as a wrong address.
    const hasAnswered = error instanceof SuiteFailure || error instanceof ForeignServer;
    throw new ServerOutOfReach(hasAnswered ? badServer : serverSilent, 'server');
  });
  await keepDateFormats(info, signInAddress(''));
  await lastSignIn.positionOption.keep(VeltoConstants.GEO_POS_OPTION);
  await deviceValue('isLogin').keep('1');
}
