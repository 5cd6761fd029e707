import {
  debugLog,
  equalsIgnoreCase,
  getRandomNumber,
  openScreen,
  plainAlert,
  VeltoConstants,
  VeltoGlobal,
  type AppScreen,
  type Screens,
} from '../../base/index.ts';
import { MenuEntry, readStartData, readTexts, type NativeHandOver } from '../../contract/index.ts';
import { h, Widget } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import { findEntry, userMenu, type ObjectStart } from '../../objects/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { MV } from '../mv.ts';
import { useHeaderBar } from './header-bar.ts';
import { applyDeviceDetails, checkIfAuthenticated } from './shell-services.ts';

/** Opens the shell's exit view when the last screen has closed. */
const onClosed = () => queueMicrotask(() => void (VeltoGlobal.getInstance().currentScreen ?? checkIfAuthenticated()));

/** Prepares the page in a native start, where no sign-in has done it, and uses the shell's header bar. */
async function prepareNativePage(): Promise<void> {
  if (!VeltoConstants.isNativeMode) return;
  await new MV().initialize();
  useHeaderBar();
}

function returnToShellOnClose(screen: AppScreen): AppScreen {
  if (VeltoConstants.isNativeMode && screen instanceof Widget) screen.onDispose(onClosed);
  return screen;
}

async function show(...visit: Screens['visit']): Promise<AppScreen> {
  await prepareNativePage();
  return returnToShellOnClose(await openScreen('visit', ...visit));
}

/** Creates an entry that does not come from a menu. By default it has an id of the form that such entries have. */
const entryOf = (objName: string, objType: string, title: string, id = `ID001~${getRandomNumber()}`) =>
  MenuEntry.of({ id, objName, objType, title });

/**
 * Opens an object by its entry in the user's menus, or by a new one. `wizardParameters` are for an object with a
 * wizard.
 */
export async function openTransaction(
  id: string | undefined,
  objName: string,
  objType: string,
  title: string,
  wizardParameters: string,
): Promise<void> {
  const menuEntry = userMenu.find(objName, objType);
  const start = wizardParameters ? { wizardParameters } : {};
  if (menuEntry) await show('object', { ...menuEntry, title }, start);
  else if (VeltoConstants.isNativeMode && equalsIgnoreCase(objType, 'T')) {
    // The shell's page holds a dashboard, in whose place the object opens.
    document.getElementById('dashboard_content')?.replaceChildren();
    await show('feed', entryOf(objName, objType, title, id));
  } else await show('object', entryOf(objName, objType, title, id), start);
}

/** Opens an object by its name alone. */
export async function openMenuObject(objName: string, start?: ObjectStart): Promise<void> {
  await show('object', await findEntry(objName), start);
}

/** Opens one record of an object, to be viewed ("V") or edited ("E"). */
export async function openRecord(objName: string, keyValues: string, editMode: string): Promise<void> {
  await show('editor', { ...(await findEntry(objName)), editMode }, { keyValues });
}

/** Opens an object, or the assistant with a request. */
export async function openApplication(texts: Record<string, string>): Promise<void> {
  const { IS_TESSEL_ASSISTANT, OBJ_NAME = '', OBJ_TYPE, TITLE, START_DATA = '' } = texts;
  if (IS_TESSEL_ASSISTANT === 'true') {
    await prepareNativePage();
    returnToShellOnClose(await openScreen('redirect', 'AST.', JSON.stringify(texts)));
  } else {
    const entry = OBJ_TYPE && TITLE ? entryOf(OBJ_NAME, OBJ_TYPE, TITLE) : await findEntry(OBJ_NAME);
    await show('object', entry, { presets: readStartData(START_DATA) });
  }
}

/** Opens the screens that the shell has described on `NATIVE`, each once. */
export async function openNativeApplication(): Promise<void> {
  const { NATIVE } = window as { NATIVE?: NativeHandOver };
  if (!NATIVE) throw new Error('The shell has handed nothing over.');
  const openings: [json: string, open: (texts: Record<string, string>) => Promise<unknown>][] = [];
  const { JSONDATA = '', DASHBOARD } = NATIVE;
  NATIVE.JSONDATA = '';
  openings.push([JSONDATA, openApplication]);
  if (!DASHBOARD) debugLog('[openNativeApplication] No JSON Data Found.');
  else {
    if (DASHBOARD.JSONDATA && !DASHBOARD.IS_DATAMODEL_LOADED) {
      openings.push([DASHBOARD.JSONDATA, ({ PAGE = '1' }) => redirectToDashboard(PAGE)]);
      Object.assign(DASHBOARD, { JSONDATA: '', IS_DATAMODEL_LOADED: true });
    }
    openings.push([DASHBOARD.ANG_JSONDATA ?? '', openComponentDashboard]);
    DASHBOARD.ANG_JSONDATA = '';
  }
  const requestedScreens = openings.filter(([json]) => json);
  if (requestedScreens.length) document.getElementById('loader_screen')?.setAttribute('style', 'display:none');
  // If one does not open, the others still do.
  for (const [json, open] of requestedScreens)
    await Promise.resolve(json).then(readTexts).then(open).catch(tellFailure);
}

/** Opens a dashboard of the component bundle, by its name. */
async function openComponentDashboard({ NAME = '', TITLE = NAME }: Record<string, string>): Promise<void> {
  await prepareNativePage();
  await openScreen('componentDashboard', { name: NAME, title: TITLE });
}

/** Opens a page of the app's dashboard, by its number. */
export async function redirectToDashboard(pageId: string | number): Promise<void> {
  const page = Number(pageId);
  if (!Number.isInteger(page)) throw new Error(`${pageId} is no page`);
  await prepareNativePage();
  await openScreen('redirect', `DAS.${page}`);
}

type Drawing = [themeName: string, objName: string, title: string, objType: string, startData: string];

/** Applies the theme and session values for a screen that the shell opens, and returns the screen's menu entry. */
async function prepareEntry([themeName, objName, title, objType]: Drawing, color?: string): Promise<MenuEntry> {
  await new MV().initialize();
  await applyDeviceDetails(themeName, color);
  VeltoConstants.displayDateFormat ||= 'dd-MMM-yyyy';
  return entryOf(objName, objType, title);
}

/** Adds a button that leads back to the shell, in place of the menu's. */
function addShellButton(screen: AppScreen): void {
  const label = h('button', { type: 'button', class: 'menuLabel backButton', onclick: checkIfAuthenticated }, 'Menu');
  if (screen instanceof WallToWallPanel) screen.setUserInfoParts(label, null);
}

/** Opens the list of an object's records. */
export async function drawObjectHomePage(...drawing: Drawing): Promise<void> {
  const entry = await prepareEntry(drawing);
  const [, , , , startData] = drawing;
  addShellButton(await show('feed', entry, { presets: readStartData(startData) }));
}

/** Opens a record in its editor; with the mode "A" a new one. */
export async function drawCompactEditor(...args: [...Drawing, keyValues: string, editMode: string]): Promise<void> {
  const [themeName, objName, title, objType, startData, keyValues, editMode] = args;
  const entry = await prepareEntry([themeName, objName, title, objType, startData]);
  debugLog(`dispDate is in draw comact editor[${VeltoConstants.displayDateFormat}]`);
  const state = VeltoGlobal.getInstance();
  const isHosted = state.isHostedMode();
  state.setHostedMode(true);
  const isNew = equalsIgnoreCase(editMode, 'A');
  debugLog('calling drawCompactEditor');
  const start = { presets: readStartData(startData), keyValues: isNew ? '' : keyValues };
  const screen = await show('editor', { ...entry, linkValue: entry.id, editMode }, start);
  // The hosted mode only applies to this editor.
  if (screen instanceof Widget) screen.onDispose(() => state.setHostedMode(isHosted));
}

/** Opens an object. `phoneTypes` are the types whose screens are shown as on a phone, on all devices. */
async function openObject(drawing: Drawing, phoneTypes: string[]): Promise<void> {
  VeltoGlobal.getInstance().setHostedMode(false);
  const entry = await prepareEntry(drawing, '#4285f4');
  const [, objName, , objType, startData] = drawing;
  if (phoneTypes.includes(objType)) VeltoGlobal.getInstance().setDeviceType('Mobile');
  const start = { presets: readStartData(startData) };
  // Visits can always be entered without a network, even if their object does not allow it.
  const isVisit = objType === 'W' && objName.includes('strg_meet_dcr_realtime');
  const screen = await (isVisit
    ? show('editor', { ...entry, isOfflineEnabled: 'true' }, start)
    : show('object', entry, start));
  if (objType === 'G') addShellButton(screen);
}

/** Opens an object of any type. Dashboard reports (G) are shown as on a phone. */
export const createEditors = (...drawing: Drawing): Promise<void> => openObject(drawing, ['G']);

/**
 * Opens an object of a type that the shell can show as a single screen: a list (T), an editor (W, P), a report (R) or a
 * calendar (C, M). Refuses all other types.
 */
export async function drawEditors(...drawing: Drawing): Promise<void> {
  const [, , , objType] = drawing;
  if (['T', 'W', 'P', 'R', 'C', 'M'].includes(objType)) await openObject(drawing, ['R', 'C', 'M']);
  else plainAlert('This feature is not yet implemented in mobile edition.');
}

/** Opens the home of the collaboration. */
export async function drawSocial(themeName: string, startData: string): Promise<void> {
  VeltoGlobal.getInstance().setHostedMode(false);
  await prepareEntry([themeName, '', 'Social', '', startData]);
  useHeaderBar();
  await openScreen('redirect', 'SOC.');
}
