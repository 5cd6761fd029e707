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
import { componentCopies, dashboardCopyKey, dashboardOf, type MenuEntry } from '../../contract/index.ts';
import { isOffline, tellFailure } from '../../net/index.ts';
import { getScreenName, isObjOfflineEnabled, type ObjectStart } from '../../objects/index.ts';
import { deviceValue } from '../../storage/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';

export const notImplemented = 'This feature is not yet implemented in mobile edition.';

/** True when the device has a copy of the entry's dashboard, which can be shown without a network. */
function wasSeen({ objName }: MenuEntry): boolean {
  const dashboard = dashboardOf(objName);
  return dashboard !== null && componentCopies.get(dashboardCopyKey(dashboard)) !== null;
}

/** Types that cannot do without a network, unless their object can, with what the user is told. */
const networkOnly: Record<string, string> = {
  I: 'Poor Network',
  A: ' This transaction requires network connection. Please connect and try again !',
};

/** Stores the type that an object is first opened with. The sync run opens the object's waiting transactions by it. */
function keepObjType({ objName, objType }: MenuEntry): void {
  const storedType = deviceValue(`${objName}_OFFLINE-OBJTYPE`);
  if (!equalsIgnoreCase(VeltoGlobal.getInstance().callerInterface, 'MOBILE') || storedType.text.trim()) return;
  // Without it the object can still be looked at, and worked on with a network.
  void storedType.keep(objType);
}

const withOfflineFlag = (entry: MenuEntry): MenuEntry => ({
  ...entry,
  isOfflineEnabled: String(isObjOfflineEnabled(entry.objName)),
});

/** Opens an entry's editor: with a new transaction, or with the record that `start` tells of. */
export const openEditor = (entry: MenuEntry, start?: ObjectStart): Promise<AppScreen> =>
  whileBusy(() => openScreen('editor', withOfflineFlag(entry), start));

async function dispatch(entry: MenuEntry, start?: ObjectStart): Promise<AppScreen | null> {
  const type = entry.objType.trim().toUpperCase();
  const name = getScreenName(entry);
  const needsNetwork = isOffline() && !isTrue(entry.isOfflineEnabled) && !wasSeen(entry);
  const refusal = name && isScreenDefined(name) ? needsNetwork && networkOnly[type] : notImplemented;
  if (!name || refusal) {
    plainAlert(refusal || notImplemented);
    return null;
  }
  if (isTrue(entry.isOfflineEnabled)) keepObjType(entry);
  return whileBusy(() => openScreen(name, entry, start), name === 'feed' ? 'Loading HomePage...' : undefined);
}

/**
 * Opens the screen that an entry's type calls for; every way to an object leads here. Null when none has opened: the
 * user knows why.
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

/** The current screen, for entries that open none themselves. At the very start an empty one takes its place. */
export const stayHere = (title: string): AppScreen =>
  VeltoGlobal.getInstance().currentScreen ?? new WallToWallPanel(title);

export const openObject = async (entry: MenuEntry, start?: ObjectStart): Promise<AppScreen> =>
  (await createMVeltoEditorPanel(entry, start)) ?? stayHere(entry.title);
