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
type OptionScreen = { [Name in keyof Screens]: [string] extends Screens[Name] ? Name : never }[keyof Screens];

/** A part of the app that has a tile on the start panel. */
export interface Option {
  name: string;
  /** Style class of its picture. */
  image: string;
  screen: OptionScreen;
  screenKey: string;
  /** The first four characters of paths into this part. */
  prefix: string;
  /** Opens the item that follows the prefix in a path. */
  openItem?: (item: string) => Promise<AppScreen>;
}

const option = (
  name: string,
  image: string,
  screen: OptionScreen,
  screenKey: string,
  prefix: string,
  openItem?: (item: string) => Promise<AppScreen>,
): Option => ({ name, image, screen, screenKey, prefix, openItem });
/** All options, in the order of their tiles. */
export const options = {
  favourite: option('Favourite', 'favouriteImg', 'favourites', 'M_Favourite', 'FAV.'),
  workflow: option('Workflow', 'workflowImg', 'workflow', 'M_Workflow', 'WFL.', (id) =>
    openScreen('workflow', 'Workflow', id),
  ),
  dashboard: option('Dashboard', 'dashboardImg', 'dashboard', 'M_Dashboard', 'DAS.', (page) =>
    openScreen('dashboard', 'Dashboard', Number(page)),
  ),
  explorer: option('Explorer', 'veltoexplorerImg', 'explorer', 'M_VeltoExplorer', 'EXP.', (path) =>
    openScreen('explorer', 'Explorer', path),
  ),
  social: option('Social', 'colaborateImg', 'social', 'M_Social', 'SOC.', (target) =>
    openScreen('social', 'Social', readSocialTarget(target)),
  ),
};
const allOptions = Object.values(options);
export const homePrefix = 'HOM.';

/** The options with a tile: those whose screen exists. The dashboard has none if it is shown beside the tiles. */
export function getOptions(): Option[] {
  const state = VeltoGlobal.getInstance();
  const isDashboardBeside = state.deviceType === 'Tablet' && !state.isMenuCollapsed();
  return allOptions.filter((one) => isScreenDefined(one.screen) && !(one === options.dashboard && isDashboardBeside));
}

/** Stores where the user is. If the server ends the session, the next sign-in leads back there. */
function storePath(path: string, optionName: string): void {
  Object.assign(VeltoGlobal.getInstance(), { redirectPath: '', currentPath: path, returnScreenName: optionName });
}

/** Opens an option, at `item` or as the user has left it. If it fails, shows the reason and returns null. */
export async function openOption(
  { name, screen, screenKey, prefix, openItem }: Option,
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
    case 'MNU.': {
      const screen = await openOption(options.explorer, rest);
      storePath(path, 'Dashboard');
      return screen;
    }
    case 'NTF.': {
      // Only the native start opens the notification itself.
      const screen = await openOption(options.dashboard);
      storePath('', 'Dashboard');
      return screen;
    }
    case 'AST.':
      return openScreen('assistant', argument || rest);
  }
  const namedOption = allOptions.find((one) => one.prefix === prefix);
  if (namedOption) return openOption(namedOption, rest);
  return path.includes(':') ? openRecord(path) : openByName(path);
}

/** The option that the user has chosen last. */
export const getLastOption = (): Option | undefined =>
  allOptions.find(({ name, screen }) => name === VeltoGlobal.getInstance().returnScreenName && isScreenDefined(screen));
