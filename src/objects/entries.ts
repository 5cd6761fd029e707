import { checkNull, VeltoConstants, VeltoGlobal } from '../base/index.ts';
import type { MenuEntry } from '../contract/index.ts';
import { VeltoStorage } from '../storage/index.ts';

const screens: Record<string, string> = {
  T: 'feed',
  W: 'editor',
  Z: 'editor',
  P: 'editor',
  I: 'page',
  R: 'report',
  G: 'dashboardReport',
  C: 'calendar',
  M: 'calendar',
  S: 'survey',
  N: 'notificationLog',
  A: 'component',
  J: 'component',
};
/** Objects with a screen of their own. */
const ownScreens: Record<string, string> = {
  'S survey_tracking': 'surveyTracking',
  'S emp_survey_summary': 'surveySummary',
  'A message_comp': 'notifications',
};

/** Name of the screen that shows an entry; null when there is none for its type. */
export function getScreenName({ objType, objName }: Pick<MenuEntry, 'objType' | 'objName'>): string | null {
  const letter = objType.trim().toUpperCase();
  return ownScreens[`${letter} ${objName}`] ?? screens[letter] ?? null;
}

/** Whether the user may work on an object without a network. */
export function isObjOfflineEnabled(objName: string): boolean {
  const listed = checkNull(VeltoStorage.getItemSync(`OFFLINE-OBJ-${VeltoConstants.userId}`)).split(',');
  return listed.some((name) => name.trim() === objName) && !VeltoGlobal.getInstance().isHostedMode();
}
