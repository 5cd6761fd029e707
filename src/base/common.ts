import { VeltoConstants } from './constants.ts';
import { Events } from './events.ts';
import { VeltoGlobal } from './global.ts';
import { DynamicHashMap } from './maps.ts';

let lastNumber = 0;

/**
 * Returns a number that no earlier call has returned, not even before a restart. It is the id of an editor, or the
 * reference by which the server recognises a save that is sent again.
 */
export function getRandomNumber(): number {
  const fresh = Date.now() * 1000 + Math.floor(Math.random() * 1000);
  return (lastNumber = Math.max(fresh, lastNumber + 1));
}

/** Text of the request parameter `DEVICETYPE`. */
export const getDeviceType = (): string => (VeltoGlobal.getInstance().deviceType === 'Tablet' ? 'TABPC' : 'MV');

/** Parameters that most requests carry beside their own. */
export const getCommonParams = (): DynamicHashMap =>
  DynamicHashMap.of<string | null>({
    USER_ID: VeltoConstants.userId,
    conApplNm: VeltoConstants.conApplNm,
    LOGIN_MODE: VeltoGlobal.getInstance().loginMode,
    DEVICETYPE: getDeviceType(),
  });

/** Returns the name of a column that has none of its own: "Cust Code" for "CUST_CODE". */
export const getDefaultDisplayName = (column: string): string =>
  column
    .split('_')
    .filter(Boolean)
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1).toLowerCase())
    .join(' ');

/** Passes on the values that page scripts return to the field that opened them. */
export const pageScriptNews = new Events<{
  /** Position of a map, or the positions of a route with "~" between them. */
  latlong: string;
  /** Markup of a toggle. */
  html: string;
  /** "Y" or "N", and the title of the toggle's field. */
  toggle: { value: string; title: string };
}>();
