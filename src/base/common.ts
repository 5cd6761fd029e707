import { VeltoConstants } from './constants.ts';
import { Events } from './events.ts';
import { VeltoGlobal } from './global.ts';
import { DynamicHashMap } from './maps.ts';

let lastNumber = 0;

/** A number that no earlier call gave, not even before a restart: waiting transactions are told apart by it. */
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

/** "CUST_CODE" shows as "Cust Code" where nobody has given a column a name. */
export const getDefaultDisplayName = (column: string): string =>
  column
    .split('_')
    .filter(Boolean)
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1).toLowerCase())
    .join(' ');

/** Values that page scripts return to the field that opened them. */
export const pageScriptNews = new Events<{
  latlong: string;
  html: string;
  toggle: { value: string; title: string };
}>();
