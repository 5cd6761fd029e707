import { VeltoConstants, VeltoGlobal, type Screens } from '../base/index.ts';
import type { MenuEntry } from '../contract/index.ts';
import { deviceValue } from '../storage/index.ts';
import type { FeedQuery } from './feed-parts.ts';

/** How an object's screen opens: what its menu entry does not say. */
export interface ObjectStart {
  /** "A" adds, "E" edits, "V" only shows. */
  mode?: 'A' | 'E' | 'V';
  /** The record's key, each value followed by ":". */
  keyValues?: string;
  /** Values that a new transaction begins with, by column. */
  presets?: Record<string, string>;
  /** Narrows a list when it opens, until the user searches in it otherwise. */
  query?: FeedQuery;
  /** Id of the link that opened the screen. It is not offered again. */
  sourceLinkId?: string;
  /** Parameters of a wizard that is opened from outside the app: XML whose `startForm` names its first form. */
  wizardParameters?: string;
}

/** Screens that show an object. */
export type ObjectScreen = {
  [Name in keyof Screens]: [entry: MenuEntry, start?: ObjectStart] extends Screens[Name] ? Name : never;
}[keyof Screens];

/**
 * By object type. "T" is an object with records, "W" and "Z" are wizards, "P" a process, "I" a page of the suite, "M" a
 * calendar with a map, "J" a process that a component of the bundle shows.
 */
const screensByType: Record<string, ObjectScreen> = {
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
/** By object type and name, for objects with a screen of their own. */
const screensByObject: Record<string, ObjectScreen> = {
  'S survey_tracking': 'surveyTracking',
  'S emp_survey_summary': 'surveySummary',
  'A message_comp': 'notifications',
};

/** Name of the screen that shows an entry; null when there is none for its type. */
export function getScreenName({ objType, objName }: Pick<MenuEntry, 'objType' | 'objName'>): ObjectScreen | null {
  const letter = objType.trim().toUpperCase();
  return screensByObject[`${letter} ${objName}`] ?? screensByType[letter] ?? null;
}

/** Whether the user may work on an object without a network. */
export function isObjOfflineEnabled(objName: string): boolean {
  const offlineObjects = deviceValue(`OFFLINE-OBJ-${VeltoConstants.userId}`).list;
  return offlineObjects.includes(objName) && !VeltoGlobal.getInstance().isHostedMode();
}
