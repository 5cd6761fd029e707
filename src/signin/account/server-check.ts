import { messageOf, VeltoConstants, VeltoGlobal, writeTraceLog } from '../../base/index.ts';
import { readServerInfo, serverInfoQuestion, type ServerInfo } from '../../contract/index.ts';
import { checkConnection, keepDateFormats, SuiteFailure } from '../../net/index.ts';
import { askWithoutSession } from '../../net/signin/index.ts';
import { deviceValue, lastSignIn } from '../../storage/index.ts';
import { badServer, serverFailed, ServerOutOfReach, serverSilent } from './account.ts';
import { signInAddress } from './requests.ts';

class ForeignServer extends Error {}

/**
 * Asks the server for its date formats. Throws if the answer is not from a server of the suite, but for instance from a
 * network's sign-in page.
 */
export async function readInfo(): Promise<ServerInfo> {
  const text = await askWithoutSession(signInAddress(serverInfoQuestion.servlet, serverInfoQuestion.parameters));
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

/** Makes sure that the address belongs to a server of the suite, before any password is sent there. */
export async function checkServer(): Promise<void> {
  checkIsNetworkActiveFirst();
  const info = await readInfo().catch((error) => {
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
