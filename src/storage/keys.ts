import { pageStore } from './web-storage.ts';

/** Keys that all users of the device share. */
export const globalKeys = new Set([
  'userName', 'siteCode', 'hostUrl', 'themeColor', 'counter', 'curConnection', 'CURR_CONN_ID', 'clientLogoPath',
  'APPL_DATE_FORMAT', 'APPL_DATETIME_FORMAT', 'GEO_POS_OPTION', 'DESCDETAILS', 'apkVersion', 'checkData',
  'DownloadFiles', 'bluetoothDevice', 'CURRENT_GEO_POS', 'CURRENT_GEO_POS_NAME', 'GEOPOS_ACCURACY',
  // Work summaries, which the dashboards read at once.
  'CurrentDayWorkSKUDtlServlet', 'CurrentDaySummaryDetailServlet', 'MTDWorkDetailServlet', 'MTDWorkSummaryServlet',
  'CurrentDayWorkDtlServlet', 'CurrentDaySummaryServlet', 'MTDWorkDtlParentServlet', 'MTDWorkParentServlet',
]); // prettier-ignore

/**
 * Keys that name their user or connection themselves, and are read before anyone has signed in: stored connections,
 * what belongs to one of them, and a user's PIN, kept password, sign-in answers, application group and offline objects.
 */
const globalForms = [
  // Keys of cached answers begin with a path, and may hold what somebody has typed.
  /^([^/]*_)?h:/,
  /(^|\.\/)(BUILD_NO|AuthenticateURL)$/,
  /^(iPin_|APP_GROUP_|OFFLINE-OBJ-)/,
  /_isPasswordStore$/,
  /_\/tarvex\/AuthenticateServlet\?USER=/,
];

export const isGlobal = (key: string): boolean => globalKeys.has(key) || globalForms.some((form) => form.test(key));

let owner: { userName: string; siteCode: string } | undefined;

/** The user whose values this page reads and writes. Another tab may have stored its own user in web storage. */
export const setOwner = (userName: string, siteCode: string): void => void (owner = { userName, siteCode });

/** The key under which a value is stored: with the user and the site, unless all users share it. */
export function effectiveKey(key: string): string {
  if (isGlobal(key)) return key;
  const userName = owner?.userName ?? pageStore().getItem('userName');
  const siteCode = owner?.siteCode ?? pageStore().getItem('siteCode');
  return userName === null || siteCode === null ? key : `${key}_${userName}_${siteCode}`;
}
