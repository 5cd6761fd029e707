import { equalsIgnoreCase, isTrue, VeltoConstants, VeltoGlobal, whileBusy } from '../base/index.ts';
import {
  passwordDigest,
  readServerInfo,
  readSignInAnswer,
  type SignInAnswer,
  type VerifiedUser,
} from '../contract/index.ts';
import { VeltoAlertBox } from '../kit/index.ts';
import { checkIsNetworkActiveFirst, isNetworkPoor, plainRequest, waitForSession } from '../net/index.ts';
import { chooseWork } from './application.ts';
import { chooseApplication } from './choices.ts';
import {
  emptyConnection,
  enterConnection,
  keepsPasswordKey,
  readConnectionsOf,
  readForAll,
  storeForAll,
  writeConnection,
  type StoredConnectionRecord,
} from './connections.ts';
import { badServer, type SignInEntry } from './credential-form.ts';
import { evaluate } from './evaluation.ts';
import { findAnswer, keepAnswer } from './kept-answers.ts';
import { generatePin } from './new-pin.ts';
import { pinKey } from './pin.ts';
import { requestServer } from './requests.ts';
import { openSession } from './server-session.ts';
import { isHostedLogin, signInSession, SignInRefused, type SignInScreen } from './session.ts';
import { proceedAfterAuthentication } from './start-panel.ts';

/**
 * From the Login click to the start panel. It fails when the user has to have another look at the form. The user
 * chooses his application where none is given.
 */
export async function signIn(screen: SignInScreen, entry: SignInEntry, application = ''): Promise<void> {
  beginConnection(entry.hostUrl, application);
  VeltoConstants.currentPassword = passwordDigest(entry.password);
  VeltoGlobal.getInstance().offline = entry.workOffline === true;
  if (entry.workOffline || (await isNetworkPoor())) return signInOffline(screen);
  await signInOnline();
  await offerQuickSignIn(screen);
  await chooseWork(screen);
}

/** The same for a user whom the server knows by a code already. */
export async function signInVerified(screen: SignInScreen, { answer, userId, digest }: VerifiedUser): Promise<void> {
  beginConnection(VeltoConstants.loginHostUrl);
  signInSession.userId = userId;
  VeltoConstants.currentPassword = digest;
  await signInOnline(answer);
  await offerQuickSignIn(screen);
  await chooseWork(screen);
}

function beginConnection(hostUrl: string, application = ''): void {
  VeltoConstants.loginHostUrl = hostUrl;
  signInSession.connection = {
    ...emptyConnection(),
    selectedAppName: application,
    curServerIP: hostUrl.replace(/^https?:\/\//, ''),
    currhostUrl: hostUrl,
    selectedDeviceType: VeltoGlobal.getInstance().deviceType,
  };
}

/** The same in a stored connection, which tells everything but the password. */
export async function signInAgain(
  screen: SignInScreen,
  connection: StoredConnectionRecord,
  digest: string,
): Promise<void> {
  signInSession.userId = connection.curUser;
  signInSession.connection = { ...connection };
  VeltoConstants.loginHostUrl = connection.currhostUrl;
  VeltoConstants.currentPassword = digest;
  if (await isNetworkPoor()) {
    if (worksOffline(connection)) return signInOffline(screen, connection);
    throw new SignInRefused('Poor Network');
  }
  await signInOnline();
  await chooseWork(screen);
}

async function signInOnline(known?: string): Promise<void> {
  VeltoGlobal.getInstance().connectionMode = 'ONLINE';
  await whileBusy(() => checkServer(VeltoConstants.loginHostUrl));
  const { answer, text } = await evaluate(known ?? (await whileBusy(requestServer, 'Authenticating user')));
  await acceptUser(answer);
  await keepAnswer(signInSession.userId, text);
}

/** No credentials leave before the address has proved to be the suite's. */
async function checkServer(hostUrl: string): Promise<void> {
  try {
    checkIsNetworkActiveFirst(hostUrl);
    const { text } = await plainRequest('GET', `${hostUrl}/tarvex/WelcomeMsgServlet?action=GET_SERVER_INFO`, {
      signal: AbortSignal.timeout(20_000),
    });
    const info = readServerInfo(text);
    if (!info) throw new Error('This is no server of the suite.');
    VeltoConstants.applDateFormat = info.dateFormat;
    VeltoConstants.applDateTimeFormat = info.dateTimeFormat;
    await storeForAll('APPL_DATE_FORMAT', info.dateFormat);
    await storeForAll('APPL_DATETIME_FORMAT', info.dateTimeFormat);
    await storeForAll('GEO_POS_OPTION', VeltoConstants.GEO_POS_OPTION);
    await storeForAll('isLogin', '1');
  } catch {
    VeltoGlobal.getInstance().networkProbed = false;
    throw new SignInRefused(badServer, 'server');
  }
}

/** The session knows the user as the server does; the letter case stays as he types it. */
async function acceptUser(user: SignInAnswer): Promise<void> {
  if (user.userCode && !equalsIgnoreCase(user.userCode, signInSession.userId)) signInSession.userId = user.userCode;
  signInSession.user = user;
  Object.assign(signInSession.connection, { curUser: signInSession.userId, curUserName: user.userName });
  Object.assign(VeltoConstants, {
    userId: signInSession.userId,
    userName: user.userName,
    userType: user.userType,
    userLevel: user.userLevel,
    userLanguage: user.language,
    employeeCode: user.employeeCode,
    employeeName: [user.firstName, user.middleName, user.lastName].filter(Boolean).join(' '),
    minPasswordLength: Number(user.minPasswordLength),
    autoSync: user.autoSync,
    GEO_POS_OPTION: user.geoPosOption || '0',
    pageSize: Number(user.pageSize) || VeltoConstants.pageSize,
  });
  await storeForAll('GEO_POS_OPTION', VeltoConstants.GEO_POS_OPTION);
}

/** On this user's first sign-in: whether the next ones are to do without the password. */
async function offerQuickSignIn(screen: SignInScreen): Promise<void> {
  const userId = signInSession.userId;
  const key = keepsPasswordKey(userId);
  // A browser has no store that is safe enough for a password; it offers its own. So does the form of an app that stores
  // no connections.
  if (isHostedLogin() || !isTrue(VeltoConstants.userConnections) || (await readForAll(key)) !== null) return;
  const keeps = await VeltoAlertBox.getInstance().showConfirm('Do you want to save password ?');
  if (keeps && (await readForAll(pinKey(userId))) === null) await generatePin(screen, userId);
  await storeForAll(key, keeps ? '1' : '0');
}

/** Without a network the same user comes in with the same password, into what the device remembers. */
async function signInOffline(screen: SignInScreen, known?: StoredConnectionRecord): Promise<void> {
  const text = await findAnswer(signInSession.userId);
  if (text === null) throw new SignInRefused('Invalid username or password.', 'password');
  if (!text) throw new SignInRefused('Poor Network');
  const connection = known ?? (await findConnection(screen, signInSession.userId));
  // His data lies under his name as he typed it then.
  signInSession.userId = connection.curUser;
  await acceptUser(readSignInAnswer(text));
  signInSession.connection = connection;
  VeltoGlobal.getInstance().connectionMode = 'AUTO';
  await writeConnection(connection);
  await enterConnection(connection);
  // Whatever server he has typed: his password goes to the one whose work he is in.
  VeltoConstants.loginHostUrl = connection.currhostUrl;
  waitForSession(openSession);
  await proceedAfterAuthentication(screen);
}

const worksOffline = ({ appConnOpt }: StoredConnectionRecord) => !['', '0'].includes(appConnOpt);

/** One of the user's connections that may be worked in without a network. */
async function findConnection(screen: SignInScreen, userId: string): Promise<StoredConnectionRecord> {
  const connections = (await readConnectionsOf(userId)).filter(worksOffline);
  const [first, second] = connections;
  if (!first) throw new SignInRefused(`No cache data available for user ${userId}`);
  if (!second) return first;
  const applications = connections.map(({ selectedAppName: name, curAppDesc }) => ({ name, description: curAppDesc }));
  const chosen = await chooseApplication(screen, applications);
  if (!chosen) throw new SignInRefused();
  return connections[applications.indexOf(chosen)]!;
}
