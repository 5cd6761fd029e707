import {
  checkNull,
  messageOf,
  plainAlert,
  VeltoConstants,
  VeltoGlobal,
  whileBusy,
  writeLog,
  type AppScreen,
} from '../../base/index.ts';
import {
  readApplications,
  readSignInAnswer,
  readSites,
  type ApplicationEntry,
  type SiteEntry,
} from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { SuiteFailure, type Parameters } from '../../net/index.ts';
import { waitForSession, whileOthersWait } from '../../net/signin/index.ts';
import { listForOtherSites, moveToSite, type WaitingTransaction } from '../../offline/index.ts';
import { lastSignIn } from '../../storage/index.ts';
import { confirmLoss } from '../../widgets/index.ts';
import { account, isHostedLogin, SignInRefused } from '../account/account.ts';
import { readConnections, storeConnection } from '../account/connections.ts';
import { keepAnswer } from '../account/stored-answers.ts';
import { refusalOf } from '../account/refusals.ts';
import { ask, orElse, readConfirmation, requestServer, siteChoice } from '../account/requests.ts';
import type { SignInScreen } from '../forms/ask-on-screen.ts';
import { confirmChoices } from '../account/server-session.ts';
import { chooseApplication, chooseSite, descriptionOf } from '../forms/choices.ts';
import { beginSession, openStartScreen, proceedAfterAuthentication } from './start-panel.ts';

/** Asks for the application and the site, unless the stored connection names them, and opens the start panel. */
export async function chooseApplicationAndSite(screen: SignInScreen): Promise<void> {
  // A stored connection names the application, so the server can hear of it while it lists all of them.
  const { selectedAppName } = account.connection;
  const isKnown = selectedAppName !== '' && selectedAppName === VeltoConstants.conApplNm;
  const earlyChoice = isKnown ? tellApplication(selectedAppName) : undefined;
  earlyChoice?.catch(() => {});
  const application = await findApplication(screen);
  if (account.isNewConnection) await throwIfConnectionExists(application);
  await whileBusy(() => enterApplication(application, earlyChoice), loadingApplication);
  const [sites] = await whileBusy(
    () => Promise.all([findSites(), loadApplicationInfo(application)]),
    loadingApplication,
  );
  await drawNoOfSites(screen, sites);
  await storeConnection(account.connection, account.user?.buildNo ?? '');
  await proceedAfterAuthentication(screen);
}

/**
 * Changes the application of the signed-in user; the site stays. Returns the new application's dashboard, or the
 * current screen if the user has unsaved work that he doesn't want to lose.
 */
export async function changeApplication(application: ApplicationEntry): Promise<AppScreen> {
  if (!(await confirmLoss())) return VeltoGlobal.getInstance().currentScreen!;
  const { conApplNm, applicationGroup, applicationDescription } = VeltoConstants;
  const change = async () => {
    try {
      await useApplication(application);
      await loadApplicationInfo(application);
    } catch (error) {
      Object.assign(VeltoConstants, { conApplNm, applicationGroup, applicationDescription });
      keepChoices(error);
      throw error;
    }
    await restartSession();
  };
  return whileBusy(async () => {
    await whileOthersWait(change);
    return openDashboard();
  });
}

/** Changes the site of the signed-in user; the application stays. Returns the same as `changeApplication`. */
export async function changeSite(site: SiteEntry): Promise<AppScreen> {
  if (!(await confirmLoss())) return VeltoGlobal.getInstance().currentScreen!;
  const connection = { ...account.connection };
  const waiting = await findWaitingWork(site);
  if (!(await confirmWaitingWork(site, waiting))) return VeltoGlobal.getInstance().currentScreen!;
  const change = async () => {
    try {
      await setSelectedSiteInfo(site, waiting);
    } catch (error) {
      Object.assign(account.connection, connection);
      keepChoices(error);
      throw error;
    }
    await restartSession();
  };
  return whileBusy(async () => {
    await whileOthersWait(change);
    return openDashboard();
  });
}

/**
 * Has the server told the choices that the app goes on showing, before any other request. Without an answer, it may
 * have taken the new one, and the next order would belong to another site.
 */
function keepChoices(error: unknown): void {
  const isRefused = error instanceof SuiteFailure && error.reason === 'errors';
  if (!isRefused) waitForSession(confirmChoices);
}

/** Begins a new session with the changed connection. */
async function restartSession(): Promise<void> {
  await storeConnection(account.connection, account.user?.buildNo ?? '');
  await beginSession();
}

/** Opens the first screens of a new session. Returns the dashboard. */
async function openDashboard(): Promise<AppScreen> {
  const state = VeltoGlobal.getInstance();
  // "Back" leads from the dashboard to the start panel. On a tablet, both stand side by side.
  await openStartScreen('startPanel', state.homeTitle);
  const dashboard = await openStartScreen('dashboard', state.homeTitle);
  // The user's unfinished work in this application opens again over the dashboard.
  setTimeout(() => state.events.emit('started', state));
  return dashboard;
}

/**
 * Asks about applications and sites. With the name of an application, the `flag` "N" tells the server that it is used,
 * and "C" asks whether it works offline.
 */
const askAuthentication = (parameters: Parameters) => ask('WebQXTAuthenticateServlet', parameters);

async function findApplication(screen: SignInScreen): Promise<ApplicationEntry> {
  const request = askAuthentication({ userId: account.userId, ACTION: 'GET_APPLICATIONS' });
  // If the server answers with an error, the user gets the application "SFA".
  const applications = readApplications(
    await whileBusy(() => orElse(request, 'SFA[null]CRM'), 'Loading application list'),
  );
  const groups = applications.map(({ name, description, group }) => [name, `${description}~${group}`]);
  await lastSignIn.applicationGroups.keep(JSON.stringify(Object.fromEntries(groups)));
  const [first, second] = applications;
  if (!first) throw new SignInRefused('No Applications associated to this user!');
  const stored = applications.find(({ name }) => name === account.connection.selectedAppName);
  const chosen = stored ?? (second ? await chooseApplication(screen, applications) : first);
  if (!chosen) throw new SignInRefused();
  return chosen;
}

async function throwIfConnectionExists({ name }: ApplicationEntry): Promise<void> {
  const { curUser, curServerIP } = account.connection;
  const isStored = (await readConnections()).some(
    (connection) =>
      connection.curUser === curUser &&
      connection.selectedAppName === name &&
      (isHostedLogin() || connection.curServerIP === curServerIP),
  );
  if (isStored)
    throw new SignInRefused(
      'Connection to this server already existing on application list, tap on the connection to login to the application',
    );
}

const loadingApplication = 'Loading application information';

/** Tells the server which application is used. */
const tellApplication = (name: string): Promise<string> => askAuthentication({ APPNAME: name, flag: 'N' });

/** Uses an application from now on. `choice` is the answer of a server that has been told already. */
async function useApplication(application: ApplicationEntry, choice?: Promise<unknown>): Promise<void> {
  const { name, group } = application;
  const applicationDescription = descriptionOf(application);
  Object.assign(VeltoConstants, { conApplNm: name, applicationGroup: group, applicationDescription });
  await (choice ?? tellApplication(name));
}

/**
 * Uses the application that the user has chosen for this sign-in. `earlyChoice` is the answer of a server that was told
 * the stored application before.
 */
async function enterApplication(application: ApplicationEntry, earlyChoice?: Promise<unknown>): Promise<void> {
  const isSignedIn = VeltoConstants.conApplNm === application.name;
  if (isSignedIn) return useApplication(application, earlyChoice);
  // The server must not hear of the stored application after the chosen one.
  await earlyChoice?.catch(() => {});
  VeltoConstants.conApplNm = application.name;
  await signInToApplication();
  await useApplication(application);
}

/** Loads the application's label, and whether it works offline. */
async function loadApplicationInfo(application: ApplicationEntry): Promise<void> {
  const { name } = application;
  const [appConnOpt, curDescrLable] = await Promise.all([getApplConnection(name), getDisplayLabels()]);
  const curAppDesc = descriptionOf(application);
  Object.assign(account.connection, { selectedAppName: name, curAppDesc, appConnOpt, curDescrLable });
}

/** Signs in to the chosen application too. Its answer is stored for sign-ins without a network. */
async function signInToApplication(): Promise<void> {
  const text = await requestServer();
  const refusal = refusalOf(readSignInAnswer(text));
  if (refusal) throw new SignInRefused(refusal);
  await keepAnswer(account.userId, text);
}

/** Returns "0" if the application only works online. */
async function getApplConnection(name: string): Promise<string> {
  return checkNull(await orElse(askAuthentication({ APPNAME: name, flag: 'C' }), '0')) || '0';
}

/** The application's label. */
async function getDisplayLabels(): Promise<string> {
  const parameters = { action: 'GETDISPLAYDETAILS', displayName: 'display-name', description: 'description' };
  const details = await orElse(ask('WelcomeMsgServlet', parameters), '');
  if (!details) return 'SFA [Sales Force Automation]';
  VeltoConstants.descriptionDetails = details;
  await lastSignIn.labels.keep(details);
  return details.split(',')[1]?.trim() ?? account.connection.curDescrLable;
}

async function findSites(): Promise<SiteEntry[]> {
  const { userId } = account;
  const parameters = { userId, userLevel: VeltoConstants.userLevel, ACTION: 'GET_SITES', FORM_NO: '0' };
  return readSites(await askAuthentication(parameters));
}

/** Asks for the site, if the user has more than one. */
async function drawNoOfSites(screen: SignInScreen, sites: SiteEntry[]): Promise<void> {
  if (!sites.length) throw new SignInRefused('There is no site for this user.');
  const stored = sites.find(({ code }) => code === account.connection.selectedSiteCode);
  const site = stored ?? (sites.length === 1 ? sites[0] : await chooseSite(screen, sites));
  if (!site) throw new SignInRefused();
  const waiting = await findWaitingWork(site);
  if (!(await confirmWaitingWork(site, waiting))) throw new SignInRefused();
  await setSelectedSiteInfo(site, waiting);
}

/** Saved work that waits for another site. The user must be able to work at this one even if storage fails. */
const findWaitingWork = ({ code }: SiteEntry): Promise<WaitingTransaction[]> => listForOtherSites(code).catch(() => []);

/** Asks before such work is sent for this site. True without a question if there is none. */
async function confirmWaitingWork({ code, description }: SiteEntry, waiting: WaitingTransaction[]): Promise<boolean> {
  if (!waiting.length) return true;
  const question = `Some of your saved work has not been sent yet. If you go on, it will be sent for ${description || code}. Do you want to go on?`;
  return VeltoAlertBox.getInstance().showConfirm(question, 'Warning');
}

async function setSelectedSiteInfo(
  { code, description, profileId }: SiteEntry,
  waiting: WaitingTransaction[],
): Promise<void> {
  const site = { selectedSiteCode: code, selectedSiteDescr: description, selectedSiteProfileId: profileId };
  Object.assign(account.connection, site);
  // Throws if the server has not taken the choice, because orders would belong to another site.
  const words = readConfirmation(await askAuthentication(siteChoice()));
  // If this fails, the user is asked again at the next sign-in.
  if (waiting.length) await moveToSite(waiting, code).catch((error) => writeLog(messageOf(error)));
  if (words) plainAlert(words);
}
