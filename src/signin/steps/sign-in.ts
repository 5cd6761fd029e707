import {
  equalsIgnoreCase,
  isTrue,
  messageOf,
  VeltoConstants,
  VeltoGlobal,
  whileBusy,
  writeLog,
} from '../../base/index.ts';
import { passwordDigest, readSignInAnswer, type SignInAnswer, type VerifiedUser } from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { isNetworkPoor, SuiteFailure } from '../../net/index.ts';
import { waitForSession } from '../../net/signin/index.ts';
import { lastSignIn } from '../../storage/index.ts';
import { account, isHostedLogin, ServerOutOfReach, serverSilent, SignInRefused } from '../account/account.ts';
import {
  countSignIn,
  emptyConnection,
  enterConnection,
  passwordChoice,
  keptPasswordName,
  readConnectionsOf,
  writeConnection,
  type StoredConnectionRecord,
} from '../account/connections.ts';
import { findAnswer, forgetAnswer, hasAnswers, keepAnswer } from '../account/stored-answers.ts';
import { finishLogout } from '../account/logout.ts';
import { storedPin } from '../account/pin.ts';
import { requestServer } from '../account/requests.ts';
import { findSecret } from '../account/secrets.ts';
import { checkServer } from '../account/server-check.ts';
import { openSession } from '../account/server-session.ts';
import type { SignInScreen } from '../forms/ask-on-screen.ts';
import { chooseApplication } from '../forms/choices.ts';
import type { SignInEntry } from '../forms/credential-form.ts';
import { chooseApplicationAndSite } from './application.ts';
import { evaluate } from './evaluation.ts';
import { generateNewPin, generatePin } from './new-pin.ts';
import { proceedAfterAuthentication } from './start-panel.ts';

/**
 * Signs the user in and opens his start panel. Throws if he has to correct the form. Asks him for the application if
 * `application` is empty.
 */
export async function signIn(screen: SignInScreen, entry: SignInEntry, application = ''): Promise<void> {
  beginConnection(entry.hostUrl, application);
  VeltoConstants.currentPassword = passwordDigest(entry.password);
  VeltoGlobal.getInstance().offline = entry.workOffline === true;
  if (entry.workOffline || (await isNetworkPoor())) return signInOffline(screen);
  if (!(await signInAtServer(screen))) return;
  const hasAgreed = await offerQuickSignIn(screen);
  await chooseApplicationAndSite(screen);
  if (hasAgreed) await checkQuickSignIn();
}

/** Signs in a user who has entered a code. */
export async function signInVerified(screen: SignInScreen, { answer, userId, digest }: VerifiedUser): Promise<void> {
  beginConnection(VeltoConstants.loginHostUrl);
  account.userId = userId;
  VeltoConstants.currentPassword = digest;
  await signInOnline(answer);
  const hasAgreed = await offerQuickSignIn(screen);
  await chooseApplicationAndSite(screen);
  if (hasAgreed) await checkQuickSignIn();
  if (account.isPinForgotten) generateNewPin(account.userId);
  account.isPinForgotten = false;
}

function beginConnection(hostUrl: string, application = ''): void {
  VeltoConstants.loginHostUrl = hostUrl;
  account.connection = {
    ...emptyConnection(),
    selectedAppName: application,
    curServerIP: hostUrl.replace(/^https?:\/\//, ''),
    currhostUrl: hostUrl,
    selectedDeviceType: VeltoGlobal.getInstance().deviceType,
  };
}

/** Signs in with a stored connection and the digest of its password. */
export async function signInAgain(
  screen: SignInScreen,
  connection: StoredConnectionRecord,
  digest: string,
): Promise<void> {
  account.userId = connection.curUser;
  account.connection = { ...connection };
  VeltoConstants.loginHostUrl = connection.currhostUrl;
  VeltoConstants.currentPassword = digest;
  if (await isNetworkPoor()) {
    if (worksOffline(connection)) return signInOffline(screen, connection);
    throw new SignInRefused('Poor Network');
  }
  if (await signInAtServer(screen, connection)) await chooseApplicationAndSite(screen);
}

/**
 * Signs in at the server, and returns true. If the server cannot be reached, the user may go on with the data of this
 * device, after the same check as without a network: then it returns false.
 */
async function signInAtServer(screen: SignInScreen, connection?: StoredConnectionRecord): Promise<boolean> {
  try {
    await signInOnline();
    return true;
  } catch (error) {
    if (!(error instanceof ServerOutOfReach) || !(await mayWorkOffline(connection))) throw error;
    const question = 'The server cannot be reached. Do you want to go on with the data on this device?';
    if (!(await VeltoAlertBox.getInstance().showConfirm(question))) throw error;
    await signInOffline(screen, connection);
    return false;
  }
}

async function mayWorkOffline(connection?: StoredConnectionRecord): Promise<boolean> {
  const connections = connection ? [connection] : await readConnectionsOf(account.userId);
  return connections.some(worksOffline) && Boolean(await findAnswer(account.userId).catch(() => null));
}

async function signInOnline(verifiedAnswer?: string): Promise<void> {
  VeltoGlobal.getInstance().connectionMode = 'ONLINE';
  await whileBusy(checkServer);
  await whileBusy(finishLogout);
  const { answer, text } = await evaluate(
    verifiedAnswer ?? (await whileBusy(authenticateUser, 'Authenticating user')),
  ).catch(async (error) => {
    if (error instanceof SignInRefused && error.field === 'password')
      // The stored answer would still let this password in without a network.
      await forgetAnswer(account.userId).catch((problem) => writeLog(messageOf(problem)));
    throw error;
  });
  account.changedPasswordOf = '';
  account.userId = await spellingOf(answer.userCode || account.userId);
  await acceptUser(answer);
  await keepAnswer(account.userId, text);
}

async function authenticateUser(): Promise<string> {
  try {
    return await requestServer();
  } catch (error) {
    const isSilent = error instanceof SuiteFailure && ['network', 'answer'].includes(error.reason);
    throw isSilent ? new ServerOutOfReach(serverSilent) : error;
  }
}

/**
 * Returns the user's id in the letter case in which this device has stored his data, else in the server's. A new
 * spelling would hide his data, and the server would not know his own posts and groups by it. If he has data under two
 * spellings, he chooses by what he types.
 */
async function spellingOf(userCode: string): Promise<string> {
  const storedIds = (await readConnectionsOf(userCode)).map(({ curUser }) => curUser);
  return storedIds.find((id) => id === account.userId) || storedIds[0] || userCode;
}

/** Takes over the server's data about the user. */
async function acceptUser(user: SignInAnswer): Promise<void> {
  if (user.userCode && !equalsIgnoreCase(user.userCode, account.userId)) account.userId = user.userCode;
  account.user = user;
  Object.assign(account.connection, { curUser: account.userId, curUserName: user.userName });
  Object.assign(VeltoConstants, {
    userId: account.userId,
    userName: user.userName,
    userType: user.userType,
    userLevel: user.userLevel,
    userLanguage: user.language,
    employeeCode: user.employeeCode,
    employeeName: [user.firstName, user.middleName, user.lastName].filter(Boolean).join(' '),
    minPasswordLength: Number(user.minPasswordLength),
    autoSync: user.autoSync,
    featuresStr: user.features,
    GEO_POS_OPTION: user.geoPosOption || '0',
    pageSize: Number(user.pageSize) || VeltoConstants.pageSize,
    accountingYear: user.accountingYear,
  });
  await lastSignIn.positionOption.keep(VeltoConstants.GEO_POS_OPTION);
}

/** Asks at a user's first sign-in whether to store his password, and for a PIN. Returns whether he has agreed now. */
async function offerQuickSignIn(screen: SignInScreen): Promise<boolean> {
  const userId = account.userId;
  const keeps = passwordChoice(userId);
  // Browsers store passwords themselves, and an app without stored connections has its own check box for it.
  if (isHostedLogin() || !isTrue(VeltoConstants.userConnections) || (await keeps.find()) !== null) return false;
  const isWanted = await VeltoAlertBox.getInstance().showConfirm('Do you want to save password ?');
  if (isWanted && (await storedPin(userId).find()) === null) await generatePin(screen, userId);
  await keeps.keep(isWanted ? '1' : '0');
  return isWanted;
}

/**
 * Tells the user if the phone has not stored his password after all. The PIN would open nothing without it, so both are
 * asked for again at the next sign-in.
 */
async function checkQuickSignIn(): Promise<void> {
  const { connection, userId } = account;
  if (await findSecret(keptPasswordName(connection))) return;
  await Promise.all([storedPin(userId).remove(), passwordChoice(userId).remove()]);
  const words = 'This phone could not store your password, so you need it again for the next sign-in. No PIN is set.';
  void VeltoAlertBox.getInstance().showAlert(words);
}

/** Signs in without a network, with the stored answer to an earlier sign-in with the same password. */
async function signInOffline(screen: SignInScreen, storedConnection?: StoredConnectionRecord): Promise<void> {
  const text = await findAnswer(account.userId).catch((error) => {
    writeLog(`The secure store fails: ${messageOf(error)}`);
    throw new SignInRefused('This device cannot check your password now. Please sign in with a network.');
  });
  if (text === null && !(await hasAnswers(account.userId)))
    throw new SignInRefused(`${noData(account.userId)}. Please connect to a network for the first sign-in.`);
  if (text === null) throw new SignInRefused('Invalid username or password.', 'password');
  if (!text) throw new SignInRefused('Poor Network');
  const connection = storedConnection ?? (await findConnection(screen, account.userId));
  // The keys of his data hold his name in the letter case of that time.
  account.userId = connection.curUser;
  await acceptUser(readSignInAnswer(text));
  account.connection = connection;
  VeltoGlobal.getInstance().connectionMode = 'AUTO';
  await writeConnection(connection);
  await countSignIn();
  await enterConnection(connection);
  // The password may only go to the server of this connection, whatever address he has typed.
  VeltoConstants.loginHostUrl = connection.currhostUrl;
  waitForSession(openSession);
  await proceedAfterAuthentication(screen);
}

const noData = (userId: string) => `No cache data available for user ${userId}`;

const worksOffline = ({ appConnOpt }: StoredConnectionRecord) => !['', '0'].includes(appConnOpt);

/** Finds the user's connection that works without a network. If he has several, he chooses one. */
async function findConnection(screen: SignInScreen, userId: string): Promise<StoredConnectionRecord> {
  const connections = (await readConnectionsOf(userId)).filter(worksOffline);
  const [first, second] = connections;
  if (!first) throw new SignInRefused(noData(userId));
  if (!second) return first;
  const applications = connections.map(({ selectedAppName: name, curAppDesc }) => ({ name, description: curAppDesc }));
  const chosen = await chooseApplication(screen, applications);
  if (!chosen) throw new SignInRefused();
  return connections[applications.indexOf(chosen)]!;
}
