import {
  equalsIgnoreCase,
  isScreenDefined,
  isTrue,
  messageOf,
  openScreen,
  plainAlert,
  VeltoGlobal,
  whileBusy,
  type AppScreen,
} from '../../base/index.ts';
import {
  componentCopies,
  dashboardCopyKey,
  dashboardNameOf,
  openingCopyKey,
  type MenuEntry,
} from '../../contract/index.ts';
import { isOffline, tellFailure } from '../../net/index.ts';
import { getScreenName, isObjOfflineEnabled, type ObjectStart } from '../../objects/index.ts';
import { deviceValue } from '../../storage/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';

export const notImplemented = 'This feature is not yet implemented in mobile edition.';

/** Whether the device has a copy of the entry's dashboard or component, which can be shown without a network. */
function hasDeviceCopy({ objName }: MenuEntry): boolean {
  const dashboard = dashboardNameOf(objName);
  const key = dashboard === null ? openingCopyKey(objName) : dashboardCopyKey(dashboard);
  return componentCopies.get(key) !== null;
}

/**
 * Messages for the entry types that need a network, unless their object is enabled for work without one: pages (I) and
 * components (A).
 */
const networkMessages: Record<string, string> = {
  I: 'Poor Network',
  A: ' This transaction requires network connection. Please connect and try again !',
};

/** Stores the type with which an object is first opened. Its waiting transactions are opened again with this type. */
function storeObjType({ objName, objType }: MenuEntry): void {
  const storedType = deviceValue(`${objName}_OFFLINE-OBJTYPE`);
  if (!equalsIgnoreCase(VeltoGlobal.getInstance().callerInterface, 'MOBILE') || storedType.text.trim()) return;
  // If the type cannot be stored, the object can still be looked at, and worked on with a network.
  void storedType.keep(objType);
}

const withOfflineFlag = (entry: MenuEntry): MenuEntry => ({
  ...entry,
  isOfflineEnabled: String(isObjOfflineEnabled(entry.objName)),
});

/** Opens an entry's editor, with a new transaction or the record that `start` names. */
export const openEditor = (entry: MenuEntry, start?: ObjectStart): Promise<AppScreen> =>
  whileBusy(() => openScreen('editor', withOfflineFlag(entry), start));

async function dispatch(entry: MenuEntry, start?: ObjectStart): Promise<AppScreen | null> {
  const type = entry.objType.trim().toUpperCase();
  const name = getScreenName(entry);
  const lacksNetwork = isOffline() && !isTrue(entry.isOfflineEnabled) && !hasDeviceCopy(entry);
  const refusal = name && isScreenDefined(name) ? lacksNetwork && networkMessages[type] : notImplemented;
  if (!name || refusal) {
    plainAlert(refusal || notImplemented);
    return null;
  }
  if (isTrue(entry.isOfflineEnabled)) storeObjType(entry);
  return whileBusy(() => openScreen(name, entry, start), name === 'feed' ? 'Loading HomePage...' : undefined);
}

/**
 * Opens the screen for an entry's type. All menus, links and paths open objects through this function. If it fails, the
 * user sees the reason, and the result is null.
 */
export async function createMVeltoEditorPanel(entry: MenuEntry, start?: ObjectStart): Promise<AppScreen | null> {
  try {
    return await dispatch(withOfflineFlag(entry), start);
  } catch (error) {
    const message = messageOf(error);
    tellFailure(error, `Exception MVeltoEditor in createMVeltoEditorPanel${message} : `);
    return null;
  }
}

/** The current screen, for entries that open none themselves. Before the first screen has opened, an empty one. */
export const getShownScreen = (title: string): AppScreen =>
  VeltoGlobal.getInstance().currentScreen ?? new WallToWallPanel(title);

export const openObject = async (entry: MenuEntry, start?: ObjectStart): Promise<AppScreen> =>
  (await createMVeltoEditorPanel(entry, start)) ?? getShownScreen(entry.title);
