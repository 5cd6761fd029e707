import { messageOf, VeltoConstants, VeltoGlobal, writeTraceLog } from '../../base/index.ts';
import { readServerInfo, type ServerInfo } from '../../contract/index.ts';
import { checkConnection, SuiteFailure } from '../../net/index.ts';
import { askWithoutSession } from '../../net/signin/index.ts';
import { deviceValue, lastSignIn } from '../../storage/index.ts';
import { badServer, ServerOutOfReach, serverSilent } from './account.ts';
import { dateFormat, dateTimeFormat } from './connections.ts';
import { signInAddress } from './requests.ts';

class ForeignServer extends Error {}

/**
 * Asks the server for its date formats. Throws if the answer is not from a server of the suite, but for instance from a
 * network's sign-in page.
 */
export async function readInfo(): Promise<ServerInfo> {
  const text = await askWithoutSession(signInAddress('WelcomeMsgServlet', { action: 'GET_SERVER_INFO' }));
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
    // A failure of the server, or a page of the network in its place, looks the same as a wrong address.
    const hasAnswered = error instanceof SuiteFailure || error instanceof ForeignServer;
    throw new ServerOutOfReach(hasAnswered ? badServer : serverSilent, 'server');
  });
  VeltoConstants.applDateFormat = info.dateFormat;
  VeltoConstants.applDateTimeFormat = info.dateTimeFormat;
  await dateFormat.keep(info.dateFormat);
  await dateTimeFormat.keep(info.dateTimeFormat);
  await lastSignIn.positionOption.keep(VeltoConstants.GEO_POS_OPTION);
  await deviceValue('isLogin').keep('1');
}
