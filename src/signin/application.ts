/*
 * Brings a user whom the server has accepted to an application and a site, and moves a running
 * session to another application. Both ways go through processUserData, which names the
 * application to the server and writes what it learns into signInSession.connection, while
 * VeltoConstants holds the current application. At sign-in the site follows the application, and
 * the connection is stored once both are set. Where the user can't go on, SignInRefused is thrown,
 * without a message if he was asked and chose nothing.
 */
import { checkNull, VeltoConstants, VeltoGlobal, whileBusy, type AppScreen } from '../base/index.ts';
import {
  readApplications,
  readSignInAnswer,
  readSites,
  type ApplicationEntry,
  type SiteEntry,
} from '../contract/index.ts';
import { chooseApplication, chooseSite, descriptionOf } from './choices.ts';
import { readConnections, storeConnection, storeForAll } from './connections.ts';
import { refusalOf } from './evaluation.ts';
import { keepAnswer } from './kept-answers.ts';
import { ask, orElse, requestServer } from './requests.ts';
import { isHostedLogin, signInSession, SignInRefused, type SignInScreen } from './session.ts';
import { beginSession, openStartScreen, proceedAfterAuthentication } from './start-panel.ts';

/** What an accepted user works in: one of his applications, at one of his sites. A stored connection knows both. */
export async function chooseWork(screen: SignInScreen): Promise<void> {
  const application = await findApplication(screen);
  // A duplicate has to be refused here, before processUserData starts the application and the
  // connection is stored a second time.
  if (signInSession.isNewConnection) await refuseKnownConnection(application);
  await processUserData(application);
  await drawNoOfSites(screen);
  // Stored only now that application and site are both set, so a refusal or failed request in the
  // steps above can't leave a half-filled connection behind.
  await storeConnection(signInSession.connection, signInSession.user?.buildNo ?? '');
  await proceedAfterAuthentication(screen);
}

/** The user of a running session goes over to another of his applications; the site stays. Gives the dashboard. */
export async function changeApplication(application: ApplicationEntry): Promise<AppScreen> {
  // processUserData overwrites these three before its first request, so they are saved here and
  // put back if it fails.
  const { conApplNm, applicationGroup, applicationDescription } = VeltoConstants;
  try {
    // With false, no sign-in to the new application is made, and so no answer of it is kept for
    // use without a network.
    await processUserData(application, false);
  } catch (error) {
    Object.assign(VeltoConstants, { conApplNm, applicationGroup, applicationDescription });
    throw error;
  }
  await storeConnection(signInSession.connection, signInSession.user?.buildNo ?? '');
  await beginSession();
  return openStartScreen('dashboard', VeltoGlobal.getInstance().homeTitle);
}

const askAuthentication = (parameters: Record<string, string>) => ask('WebQXTAuthenticateServlet', parameters);

async function findApplication(screen: SignInScreen): Promise<ApplicationEntry> {
  const request = askAuthentication({ userId: signInSession.userId, ACTION: 'GET_APPLICATIONS' });
  const applications = readApplications(
    await whileBusy(() => orElse(request, 'SFA[null]CRM'), 'Loading application list'),
  );
  // An application "A" with description "Sales" and group "G" becomes "A": "Sales~G" in the stored
  // object. If a name occurs twice, the later entry wins.
  const groups = applications.map(({ name, description, group }) => [name, `${description}~${group}`]);
  await storeForAll('applGrpDetails', JSON.stringify(Object.fromEntries(groups)));
  const [first, second] = applications;
  if (!first) throw new SignInRefused('No Applications associated to this user!');
  const known = applications.find(({ name }) => name === signInSession.connection.selectedAppName);
  // The connection's own application wins without a question. Otherwise a single application is
  // taken as it is, and the user is asked only from two upwards.
  const chosen = known ?? (second ? await chooseApplication(screen, applications) : first);
  if (!chosen) throw new SignInRefused();
  return chosen;
}

async function refuseKnownConnection({ name }: ApplicationEntry): Promise<void> {
  const { curUser, curServerIP } = signInSession.connection;
  // User, application and server must all match, letter case included. For a hosted login the
  // server's address is left out, so the same user and application are enough.
  const isKnown = (await readConnections()).some(
    (known) =>
      known.curUser === curUser &&
      known.selectedAppName === name &&
      (isHostedLogin() || known.curServerIP === curServerIP),
  );
  if (isKnown)
    throw new SignInRefused(
      'Connection to this server already existing on application list, tap on the connection to login to the application',
    );
}

/** Starts the application, and learns what the connection to it is like. */
async function processUserData(application: ApplicationEntry, signsIn = true): Promise<void> {
  const { name, group } = application;
  const description = descriptionOf(application);
  // The server has answered for this application already.
  const isSignedIn = VeltoConstants.conApplNm === name;
  // isSignedIn has to be worked out before this, because the name it compares is overwritten here.
  Object.assign(VeltoConstants, { conApplNm: name, applicationGroup: group, applicationDescription: description });
  await whileBusy(async () => {
    if (signsIn && !isSignedIn) await signInToApplication();
    await askAuthentication({ APPNAME: name, flag: 'N' });
    const [appConnOpt, curDescrLable] = await Promise.all([getApplConnection(name), getDisplayLabels()]);
    // Assigned after all requests, so a failure before leaves the connection's four fields at the
    // former application.
    Object.assign(signInSession.connection, {
      selectedAppName: name,
      curAppDesc: description,
      appConnOpt,
      curDescrLable,
    });
  }, 'Loading application information');
}

/** The same credentials for the chosen application: its answer lets the user in when there is no network. */
async function signInToApplication(): Promise<void> {
  const text = await requestServer();
  const refusal = refusalOf(readSignInAnswer(text));
  if (refusal) throw new SignInRefused(refusal);
  // Reached only if the answer holds no refusal, so a refused sign-in is never kept as one that
  // lets the user in later.
  await keepAnswer(signInSession.userId, text);
}

async function getApplConnection(name: string): Promise<string> {
  // An empty answer also becomes "0", so the connection gets a value in either case.
  return checkNull(await orElse(askAuthentication({ APPNAME: name, flag: 'C' }), '0')) || '0';
}

/** The application's label. */
async function getDisplayLabels(): Promise<string> {
  const parameters = { action: 'GETDISPLAYDETAILS', displayName: 'display-name', description: 'description' };
  const details = await orElse(ask('WelcomeMsgServlet', parameters), '');
  if (!details) return 'SFA [Sales Force Automation]';
  VeltoConstants.descriptionDetails = details;
  await storeForAll('DESCDETAILS', details);
  // The label is the second part between commas: "x, Field Sales, y" gives "Field Sales". Without
  // a comma there is no second part, and the connection keeps the label it had.
  return details.split(',')[1]?.trim() ?? signInSession.connection.curDescrLable;
}

/** The user works for one site at a time; where he has only one there is nothing to choose. */
async function drawNoOfSites(screen: SignInScreen): Promise<void> {
  const userId = signInSession.userId;
  const parameters = { userId, userLevel: VeltoConstants.userLevel, ACTION: 'GET_SITES', FORM_NO: '0' };
  const sites = readSites(await askAuthentication(parameters));
  if (!sites.length) throw new SignInRefused('There is no site for this user.');
  const known = sites.find(({ code }) => code === signInSession.connection.selectedSiteCode);
  // The same order as for applications: the stored site, then the only one, then the user's
  // choice. A stored code that the server no longer lists therefore leads to a new choice.
  const site = known ?? (sites.length === 1 ? sites[0] : await chooseSite(screen, sites));
  if (!site) throw new SignInRefused();
  await setSelectedSiteInfo(site);
}

async function setSelectedSiteInfo({ code, description, profileId }: SiteEntry): Promise<void> {
  const site = { selectedSiteCode: code, selectedSiteDescr: description, selectedSiteProfileId: profileId };
  // Must precede the request, since siteChoice reads the site from the connection.
  Object.assign(signInSession.connection, site);
  await askAuthentication(siteChoice());
}

/** Tells the server for which site the user works. */
export function siteChoice(): Record<string, string> {
  const { selectedSiteCode, selectedSiteDescr, selectedSiteProfileId } = signInSession.connection;
  return {
    userId: signInSession.userId,
    ACTION: 'SET_SELECTED_SITE_CODE',
    selectedSiteCode,
    selectedSiteDescr,
    selectedProfileId: selectedSiteProfileId,
  };
}
