import {
  isScreenDefined,
  openScreen,
  plainAlert,
  screenRegistry,
  VeltoConstants,
  VeltoGlobal,
  type AppScreen,
  type Screens,
} from '../../base/index.ts';
import { tellFailure } from '../../net/index.ts';
import { findEntry, userMenu } from '../../objects/index.ts';
import { createMVeltoEditorPanel, notImplemented } from '../object/index.ts';
import { VeltoExpFeedGen } from '../menu/menu.ts';

/** Names of screens that can be opened with only a title. */
type DestinationScreen = { [Name in keyof Screens]: [string] extends Screens[Name] ? Name : never }[keyof Screens];

/** A part of the app that has a tile on the start panel. */
export interface Destination {
  name: string;
  /** Style class of its picture. */
  image: string;
  screen: DestinationScreen;
  screenKey: string;
  /** The first four characters of paths into this part. */
  prefix: string;
  /** Opens the item that follows the prefix in a path. */
  openItem?: (item: string) => Promise<AppScreen>;
}

const destination = (
  name: string,
  image: string,
  screen: DestinationScreen,
  screenKey: string,
  prefix: string,
  openItem?: (item: string) => Promise<AppScreen>,
): Destination => ({ name, image, screen, screenKey, prefix, openItem });
/** All destinations, in the order of their tiles. */
export const destinations = {
  favourite: destination('Favourite', 'favouriteImg', 'favourites', 'M_Favourite', 'FAV.'),
  inbox: destination('Workflow', 'workflowImg', 'inbox', 'M_Workflow', 'WFL.', (id) =>
    openScreen('inbox', 'Workflow', id),
  ),
  dashboard: destination('Dashboard', 'dashboardImg', 'dashboard', 'M_Dashboard', 'DAS.', (page) =>
    openScreen('dashboard', 'Dashboard', Number(page)),
  ),
  explorer: destination('Explorer', 'veltoexplorerImg', 'explorer', 'M_VeltoExplorer', 'EXP.', (path) =>
    openScreen('explorer', 'Explorer', path),
  ),
  social: destination('Social', 'colaborateImg', 'social', 'M_Social', 'SOC.', (target) =>
    openScreen('social', 'Social', readSocialTarget(target)),
  ),
};
const allDestinations = Object.values(destinations);
export const homePrefix = 'HOM.';

/** The destinations with a tile: those whose screen exists. The dashboard has none if it is shown beside the tiles. */
export function getDestinations(): Destination[] {
  const state = VeltoGlobal.getInstance();
  const isDashboardBeside = state.deviceType === 'Tablet' && !state.isMenuCollapsed();
  return allDestinations.filter(
    (one) => isScreenDefined(one.screen) && !(one === destinations.dashboard && isDashboardBeside),
  );
}

/** Stores where the user is. If the server ends the session, the next sign-in leads back there. */
function storePath(path: string, name: string): void {
  Object.assign(VeltoGlobal.getInstance(), { redirectPath: '', currentPath: path, returnScreenName: name });
}

/** Opens a destination, at `item` or as the user has left it. If it fails, shows the reason and returns null. */
export async function openDestination(
  { name, screen, screenKey, prefix, openItem }: Destination,
  item = '',
): Promise<AppScreen | null> {
  if (!isScreenDefined(screen)) {
    plainAlert(notImplemented);
    return null;
  }
  storePath(prefix, name);
  try {
    if (item && openItem) return await openItem(item);
    const alive = screenRegistry.get(screenKey);
    if (!alive) return await openScreen(screen, name);
    alive.enter();
    return alive;
  } catch (error) {
    tellFailure(error, 'Excepetion :VeltoOptions: enter() '); // the suite's own spelling
    return null;
  }
}

/** Reads a group and documents to post in it, such as "GROUP~DOC_IDS~1,2~FILE_NAMES~a.pdf,b.pdf". */
function readSocialTarget(text: string): Screens['social'][1] {
  const [group = '', documents = ''] = text.split('~DOC_IDS~');
  const [documentIds = [], fileNames = []] = documents
    .split('~FILE_NAMES~')
    .map((list) => list.split(',').filter(Boolean));
  return { group, documentIds, fileNames };
}

/** Opens an object of the user's menu by its name. */
async function openByName(objName: string): Promise<AppScreen | null> {
  VeltoConstants.pendingObjName = '';
  // Without a menu, nothing opens; the explorer shows the reason.
  const menu = await VeltoExpFeedGen.getInstance()
    .get()
    .catch(() => null);
  const entry = userMenu.find(objName);
  if (entry) return createMVeltoEditorPanel(entry);
  if (menu) plainAlert(`Your menu has no ${objName}.`);
  return null;
}

/** Opens the record of a path such as "sales_order:SO-1140". */
async function openRecord(path: string): Promise<AppScreen> {
  const objName = path.slice(0, path.indexOf(':'));
  return openScreen('editor', await findEntry(objName), { mode: 'V', keyValues: path.slice(objName.length + 1) });
}

/**
 * Opens what a path names, or returns null if nothing opens. A path is the prefix of a part of the app with an item in
 * it, or the name of an object, which ":" and the key of a record may follow. Paths come from notifications, the native
 * shell and the end of a session.
 */
export async function redirect(path: string, argument = ''): Promise<AppScreen | null> {
  const [prefix, rest] = [path.slice(0, 4), path.slice(4)];
  switch (prefix) {
    case homePrefix:
      return null;
    // An entry of the menu. From its screen, Home leads to the dashboard.
    case 'MNU.': {
      const screen = await openDestination(destinations.explorer, rest);
      storePath(path, 'Dashboard');
      return screen;
    }
    case 'NTF.': {
      // Only the native start opens the notification itself.
      const screen = await openDestination(destinations.dashboard);
      storePath('', 'Dashboard');
      return screen;
    }
    case 'AST.':
      return openScreen('assistant', argument || rest);
  }
  const named = allDestinations.find((one) => one.prefix === prefix);
  if (named) return openDestination(named, rest);
  return path.includes(':') ? openRecord(path) : openByName(path);
}

/** The destination that the user has opened last. */
export const getLastDestination = (): Destination | undefined =>
  allDestinations.find(
    ({ name, screen }) => name === VeltoGlobal.getInstance().returnScreenName && isScreenDefined(screen),
  );
