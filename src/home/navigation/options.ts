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

/** Screens that open with their title alone. */
type OptionScreen = { [Name in keyof Screens]: [string] extends Screens[Name] ? Name : never }[keyof Screens];

/** A part of the app that the home leads to. */
export interface Option {
  name: string;
  /** Style class of its picture. */
  image: string;
  screen: OptionScreen;
  screenKey: string;
  /** First letters of the paths that lead into this part. */
  prefix: string;
  /** Opens the item that a path names behind the prefix. */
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
/** In the order in which the home shows them. */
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
const all = Object.values(options);
export const homePrefix = 'HOM.';

/** Options that have a tile. Parts that the app lacks have none, nor has the dashboard where it stands beside them. */
export function getOptions(): Option[] {
  const state = VeltoGlobal.getInstance();
  const isBeside = state.deviceType === 'Tablet' && !state.isMenuCollapsed();
  return all.filter((one) => isScreenDefined(one.screen) && !(one === options.dashboard && isBeside));
}

/** Remembers where the user is: after the end of a session, the next sign-in leads there again. */
function remember(path: string, optionName: string): void {
  Object.assign(VeltoGlobal.getInstance(), { redirectPath: '', currentPath: path, returnScreenName: optionName });
}

/** Opens an option, as it was left or at an item. Null when it doesn't open; the user knows why. */
export async function openOption(
  { name, screen, screenKey, prefix, openItem }: Option,
  item = '',
): Promise<AppScreen | null> {
  if (!isScreenDefined(screen)) {
    plainAlert(notImplemented);
    return null;
  }
  remember(prefix, name);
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

/** "GROUP~DOC_IDS~1,2~FILE_NAMES~a.pdf,b.pdf" */
function readSocialTarget(text: string): Screens['social'][1] {
  const [group = '', documents = ''] = text.split('~DOC_IDS~');
  const [documentIds = [], fileNames = []] = documents
    .split('~FILE_NAMES~')
    .map((list) => list.split(',').filter(Boolean));
  return { group, documentIds, fileNames };
}

/** An object of the user's menus, by its name alone. */
async function openByName(objName: string): Promise<AppScreen | null> {
  VeltoConstants.pendingObjName = '';
  // Without a menu the home shows, and the explorer tells why.
  const menu = await VeltoExpFeedGen.getInstance()
    .get()
    .catch(() => null);
  const entry = userMenu.find(objName);
  if (entry) return createMVeltoEditorPanel(entry);
  if (menu) plainAlert(`Your menu has no ${objName}.`);
  return null;
}

/** "sales_order:SO-1140" */
async function openRecord(path: string): Promise<AppScreen> {
  const objName = path.slice(0, path.indexOf(':'));
  return openScreen('editor', await findEntry(objName), { mode: 'V', keyValues: path.slice(objName.length + 1) });
}

/**
 * Opens what a path names: four letters for a part of the app, behind them an item in it, or the name of an object,
 * behind it ":" and the key of a record. Notifications, the native shell and the end of a session leave such paths.
 * Null when it leads nowhere.
 */
export async function redirect(path: string, argument = ''): Promise<AppScreen | null> {
  const [prefix, rest] = [path.slice(0, 4), path.slice(4)];
  switch (prefix) {
    case homePrefix:
      return null;
    case 'MNU.': {
      const screen = await openOption(options.explorer, rest);
      remember(path, 'Dashboard');
      return screen;
    }
    case 'NTF.': {
      // Only the native start opens the notification itself.
      const screen = await openOption(options.dashboard);
      remember('', 'Dashboard');
      return screen;
    }
    case 'AST.':
      return openScreen('assistant', argument || rest);
  }
  const wanted = all.find((one) => one.prefix === prefix);
  if (wanted) return openOption(wanted, rest);
  return path.includes(':') ? openRecord(path) : openByName(path);
}

/** The option that the user has chosen last. */
export const getLastOption = (): Option | undefined =>
  all.find(({ name, screen }) => name === VeltoGlobal.getInstance().returnScreenName && isScreenDefined(screen));
