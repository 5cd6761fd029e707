import {
  debugLog,
  equalsIgnoreCase,
  getRandomNumber,
  openScreen,
  plainAlert,
  VeltoConstants,
  VeltoGlobal,
  type AppScreen,
} from '../../base/index.ts';
import { MenuEntry } from '../../contract/index.ts';
import { h, Widget } from '../../kit/index.ts';
import { isObjOfflineEnabled, loadMenuInfo, userMenu } from '../../objects/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { MV } from '../mv.ts';
import { applyDeviceDetails, checkIfAuthenticated } from './shell-services.ts';

/** What a screen gets beside its menu entry when the shell opens it. */
export interface ShellStart {
  /** For the object's summary pages and wizards; only they know its form. */
  startData?: string;
  /** The record to open. */
  keyValues?: string;
}

/** Where the last screen closes nothing is left to see, and the shell takes over. */
function onClosed(screen: AppScreen): void {
  const state = VeltoGlobal.getInstance();
  if (state.homeScreen === screen) state.homeScreen = null;
  queueMicrotask(() => void (state.currentScreen ?? checkIfAuthenticated()));
}

/** The first screen is the one that the later ones lead back to. */
async function show(name: string, entry: MenuEntry, start: ShellStart = {}): Promise<AppScreen> {
  const screen = await openScreen(name, entry, start);
  VeltoGlobal.getInstance().homeScreen ??= screen;
  if (screen instanceof Widget) screen.onDispose(() => onClosed(screen));
  return screen;
}

const entryOf = (objName: string, objType: string, title: string, id = `ID001~${getRandomNumber()}`) =>
  MenuEntry.of({ id, objName, objType, title });

/** Opens what was asked for past the menus; from there the way home leads to the dashboard. */
function openFromOutside(screenName: string, entry: MenuEntry, start?: ShellStart): Promise<AppScreen> {
  VeltoGlobal.getInstance().returnScreenName = 'Dashboard';
  return show(screenName, entry, start);
}

export async function openTransaction(id: string, objName: string, objType: string, title: string): Promise<void> {
  const known = userMenu.find(objName, objType);
  if (known) await openFromOutside('object', { ...known, title });
  else if (VeltoConstants.isNativeMode && equalsIgnoreCase(objType, 'T')) {
    // The shell's page holds a dashboard, in whose place the object opens.
    document.getElementById('dashboard_content')?.replaceChildren();
    await openFromOutside('feed', entryOf(objName, objType, title, id));
  } else await openFromOutside('object', entryOf(objName, objType, title, id));
}

/** Entry of an object of which only the name is known: from the user's menus, else by what the server says of it. */
async function findEntry(objName: string): Promise<MenuEntry> {
  const known = userMenu.find(objName);
  if (known) {
    debugLog('Obj Name matched');
    return known;
  }
  const told = await loadMenuInfo(objName);
  if (!told) throw new Error(`${objName} is not known here.`);
  return entryOf(objName, told.objType, told.description);
}

/** Opens an object by its name alone. */
export async function openMenuObject(objName: string): Promise<void> {
  await openFromOutside('object', await findEntry(objName));
}

/** Opens one record of an object, to be viewed ("V") or edited ("E"). */
export async function openRecord(objName: string, keyValues: string, editMode: string): Promise<void> {
  const entry = await findEntry(objName);
  const isOfflineEnabled = String(isObjOfflineEnabled(objName));
  await openFromOutside('editor', { ...entry, isOfflineEnabled, editMode }, { keyValues });
}

export async function redirectToDashboard(pageId: string | number): Promise<void> {
  const page = Number(pageId);
  if (!Number.isInteger(page)) throw new Error(`${pageId} is no page`);
  const path = { redirectPath: '', currentPath: 'DAS.', returnScreenName: 'Dashboard' };
  Object.assign(VeltoGlobal.getInstance(), path);
  await openScreen('dashboard', 'Dashboard', page);
}

type Drawing = [themeName: string, objName: string, title: string, objType: string, startData: string];

/** Gets look and session values ready for a screen that the shell opens. */
async function prepare([themeName, objName, title, objType]: Drawing): Promise<MenuEntry> {
  await new MV().initialize();
  await applyDeviceDetails(themeName);
  VeltoConstants.displayDateFormat ||= 'dd-MMM-yyyy';
  VeltoConstants.currentObjName = objName;
  VeltoConstants.currentObjType = objType;
  return entryOf(objName, objType, title);
}

export async function drawObjectHomePage(...drawing: Drawing): Promise<void> {
  const entry = await prepare(drawing);
  const screen = await show('feed', entry, { startData: drawing[4] });
  // This road has no menu: the label leads back to the shell.
  const label = h('button', { type: 'button', class: 'menuLabel backButton', onclick: checkIfAuthenticated }, 'Menu');
  if (screen instanceof WallToWallPanel) screen.setUserInfoParts(label, null);
}

export async function drawCompactEditor(...args: [...Drawing, keyValues: string, editMode: string]): Promise<void> {
  const [themeName, objName, title, objType, startData, keyValues, editMode] = args;
  const entry = await prepare([themeName, objName, title, objType, startData]);
  debugLog(`dispDate is in draw comact editor[${VeltoConstants.displayDateFormat}]`);
  const state = VeltoGlobal.getInstance();
  const isHosted = state.isHostedMode();
  state.setHostedMode(true);
  state.compactStart = true;
  const adds = equalsIgnoreCase(editMode, 'A');
  debugLog('calling drawCompactEditor');
  const start = { startData, keyValues: adds ? '' : keyValues };
  const screen = await show('editor', { ...entry, linkValue: entry.id, editMode }, start);
  // What is opened after it works as before.
  const leave = () => {
    state.setHostedMode(isHosted);
    state.compactStart = false;
  };
  if (screen instanceof Widget) screen.onDispose(leave);
}

/** Opens whatever the suite's object-type dispatcher knows. */
export async function createEditors(...drawing: Drawing): Promise<void> {
  VeltoGlobal.getInstance().setHostedMode(false);
  const entry = await prepare(drawing);
  VeltoConstants.themeColor = '#4285f4';
  await show('object', entry, { startData: drawing[4] });
}

/** Opens the types that the shell shows on their own. */
export async function drawEditors(...drawing: Drawing): Promise<void> {
  if (['T', 'W', 'P', 'R', 'C', 'M'].includes(drawing[3])) await createEditors(...drawing);
  else plainAlert('This feature is not yet implemented in mobile edition.');
}
