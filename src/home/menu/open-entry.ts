import {
  getRandomNumber,
  isTrue,
  messageOf,
  plainAlert,
  VeltoConstants,
  VeltoGlobal,
  whileBusy,
  writeLog,
  type AppScreen,
} from '../../base/index.ts';
import type { MenuEntry } from '../../contract/index.ts';
import { Widget } from '../../kit/index.ts';
import { checkGpsShowSetting, isOffline, tellFailure } from '../../net/index.ts';
import { isObjOfflineEnabled, loadObjDetails } from '../../objects/index.ts';
import { isSettingUp } from '../../offline/index.ts';
import { createMVeltoEditorPanel, openEditor } from '../object/index.ts';
import { isForAdding } from './menu.ts';
import { rememberOpened } from './recent.ts';

/** Whether the object cannot be opened because there is no network. The mode AUTO follows a sign-in without one. */
const needsNetwork = ({ objName }: MenuEntry): boolean =>
  VeltoGlobal.getInstance().connectionMode === 'AUTO' &&
  isOffline() &&
  VeltoConstants.offlineRestriction === '0' &&
  !isObjOfflineEnabled(objName);

/** Message with the reason why an entry cannot be opened now; empty if it can. */
function refusalOf(entry: MenuEntry): string {
  if (isSettingUp())
    return 'The option set up is going on, you can check the status in sync dashboard and try again later.';
  if (isTrue(entry.freezOption)) return entry.freezMessage || `${entry.title} cannot be opened now.`;
  if (needsNetwork(entry)) return 'This transaction requires network connection.\nPlease connect and try again.';
  return '';
}

/** Shows the device's location settings if the suite requires a position. Returns false if that fails. */
async function isPositionReady(): Promise<boolean> {
  try {
    await checkGpsShowSetting();
    return true;
  } catch (error) {
    writeLog(`Exception VeltoGlobal in checkGpsShowSetting [${messageOf(error)}]`);
    return false;
  }
}

/** Opens the object's list, and a new transaction on top of it. */
async function openForAdding(entry: MenuEntry): Promise<AppScreen | null> {
  const details = await whileBusy(() => loadObjDetails(entry.objName, { objType: entry.objType }));
  if (!details.may('A', 'I')) throw new Error('You are not authorized user to add transaction.');
  const list = await createMVeltoEditorPanel({ ...entry, objType: 'T', title: details.object?.title || entry.title });
  // Entries that do not come from a menu have ids of this form.
  return list && openEditor({ ...entry, objType: 'T', id: `ID001~${getRandomNumber()}` }, { mode: 'A' });
}

async function open(entry: MenuEntry): Promise<AppScreen | null> {
  try {
    if (!(await isPositionReady())) return null;
    return await (isForAdding(entry) ? openForAdding(entry) : createMVeltoEditorPanel(entry));
  } catch (error) {
    tellFailure(error);
    return null;
  }
}

/** The entry that was opened last, and its screen. The screen is null while it is opening. */
let lastOpened: { entry: MenuEntry; screen: AppScreen | null } | null = null;

/** Whether an entry is opening, or its screen is visible beside the menu, as on a tablet. */
const isOpen = (entry: MenuEntry): boolean =>
  lastOpened?.entry.id === entry.id &&
  isForAdding(lastOpened.entry) === isForAdding(entry) &&
  (!lastOpened.screen ||
    (lastOpened.screen instanceof Widget && lastOpened.screen.element.getClientRects().length > 0));

/** Opens the entry that the user has chosen in a menu, or tells him why it does not open. */
export async function openMenuEntry(entry: MenuEntry): Promise<void> {
  const refusal = refusalOf(entry);
  if (refusal) return plainAlert(refusal);
  if (isOpen(entry)) return;
  const opening = (lastOpened = { entry, screen: null as AppScreen | null });
  // Stored at once, because the user may be back at the start panel before the screen has loaded.
  void rememberOpened(entry.id);
  opening.screen = await open(entry);
  if (!opening.screen && lastOpened === opening) lastOpened = null;
}
