import {
  isScreenDefined,
  openScreen,
  plainAlert,
  screenRegistry,
  VeltoConstants,
  VeltoGlobal,
  type AppScreen,
} from '../../base/index.ts';
import { tellFailure } from '../../net/index.ts';
import { userMenu } from '../../objects/index.ts';
import { createMVeltoEditorPanel, notImplemented } from '../object/index.ts';
import { VeltoExpFeedGen } from './menu.ts';

/** A part of the app that the home leads to. */
export interface Option {
  name: string;
  /** Style class of its picture. */
  image: string;
  screen: string;
  screenKey: string;
  /** Begins the paths that lead into it. */
  prefix: string;
}

const option = (name: string, image: string, screen: string, screenKey: string, prefix: string): Option => ({
  name,
  image,
  screen,
  screenKey,
  prefix,
});
/** In the order in which the home shows them. */
const options = {
  favourite: option('Favourite', 'favouriteImg', 'favourites', 'M_Favourite', 'FAV.'),
  workflow: option('Workflow', 'workflowImg', 'workflow', 'M_Workflow', 'WFL.'),
  dashboard: option('Dashboard', 'dashboardImg', 'dashboard', 'M_Dashboard', 'DAS.'),
  explorer: option('Explorer', 'veltoexplorerImg', 'explorer', 'M_VeltoExplorer', 'EXP.'),
  social: option('Social', 'colaborateImg', 'social', 'M_Social', 'SOC.'),
};
const all = Object.values(options);
export const homePrefix = 'HOM.';

/** A tablet has its dashboard open already. What is not part of the app has no tile. */
export const getOptions = (): Option[] =>
  all.filter(
    (one) =>
      isScreenDefined(one.screen) && !(one === options.dashboard && VeltoGlobal.getInstance().deviceType === 'Tablet'),
  );

/** Remembers where the user is: after the end of a session, the next sign-in leads there again. */
function remember(path: string, optionName: string): void {
  Object.assign(VeltoGlobal.getInstance(), { redirectPath: '', currentPath: path, returnScreenName: optionName });
}

/** Opens an option: as it was left, or at the target that is asked for. Null when it doesn't open; the user knows why. */
export async function openOption(
  { name, screen, screenKey, prefix }: Option,
  target?: unknown,
): Promise<AppScreen | null> {
  if (!isScreenDefined(screen)) {
    plainAlert(notImplemented);
    return null;
  }
  remember(prefix, name);
  try {
    const alive = target ? null : screenRegistry.get(screenKey);
    if (!alive) return await openScreen(screen, name, target);
    alive.enter();
    return alive;
  } catch (error) {
    tellFailure(error, 'Excepetion :VeltoOptions: enter() '); // the suite's own spelling
    return null;
  }
}

/** "GROUP~DOC_IDS~1,2~FILE_NAMES~a.pdf,b.pdf": a group of the collaboration, and documents to share in it. */
function readSocialTarget(text: string) {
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
  await VeltoExpFeedGen.getInstance()
    .getTree()
    .catch(() => null);
  const entry = userMenu.find(objName);
  return entry ? createMVeltoEditorPanel(entry) : null;
}

/**
 * Opens what a path names: four letters for a part of the app, behind them an item in it, or the name of an object.
 * Notifications, the native shell and the end of a session leave such paths. Null when it leads nowhere.
 */
export async function redirect(path: string, argument = ''): Promise<AppScreen | null> {
  const [prefix, rest] = [path.slice(0, 4), path.slice(4)];
  switch (prefix) {
    case homePrefix:
      return null;
    case options.social.prefix:
      return openOption(options.social, readSocialTarget(rest));
    case 'MNU.': {
      const screen = await openOption(options.explorer, rest);
      remember(path, 'Dashboard');
      return screen;
    }
    case 'NTF.': {
      // The native start opens what was asked for.
      const screen = await openOption(options.dashboard);
      remember('', 'Dashboard');
      return screen;
    }
    case 'AST.':
      if (isScreenDefined('assistant')) return openScreen('assistant', argument);
      plainAlert(notImplemented);
      return null;
  }
  const wanted = all.find((one) => one.prefix === prefix);
  return wanted ? openOption(wanted, rest) : openByName(path);
}

/** The option that the user has chosen last. */
export const getLastOption = (): Option | undefined =>
  all.find(({ name, screen }) => name === VeltoGlobal.getInstance().returnScreenName && isScreenDefined(screen));
