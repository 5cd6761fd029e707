import { pageStore } from '../base/index.ts';

/** Keys that all users of the device share. `VeltoStorage` looks here, since its callers only know a value's name. */
export const globalKeys = new Set([
  'userName', 'siteCode', 'hostUrl', 'themeColor', 'counter', 'curConnection', 'CURR_CONN_ID', 'clientLogoPath',
  'APPL_DATE_FORMAT', 'APPL_DATETIME_FORMAT', 'GEO_POS_OPTION', 'DESCDETAILS', 'apkVersion', 'checkData',
  'DownloadFiles', 'bluetoothDevice', 'CURRENT_GEO_POS', 'CURRENT_GEO_POS_NAME', 'GEOPOS_ACCURACY',
  // Work summaries, which the dashboards read at once.
  'CurrentDayWorkSKUDtlServlet', 'CurrentDaySummaryDetailServlet', 'MTDWorkDetailServlet', 'MTDWorkSummaryServlet',
  'CurrentDayWorkDtlServlet', 'CurrentDaySummaryServlet', 'MTDWorkDtlParentServlet', 'MTDWorkParentServlet',
]); // prettier-ignore

let owner: { userName: string; siteCode: string } | undefined;

/** Sets the user whose values this page reads and writes. Another tab may have stored its own user in web storage. */
export const setKeyOwner = (userName: string, siteCode: string): void => void (owner = { userName, siteCode });

/** The user and the site whose values this page reads and writes. Both are null before the first sign-in. */
export const currentOwner = (): Record<'userName' | 'siteCode', string | null> => ({
  userName: owner?.userName ?? pageStore().getItem('userName'),
  siteCode: owner?.siteCode ?? pageStore().getItem('siteCode'),
});

/** The key under which a value of the signed-in user at his site is stored. */
export function userKey(name: string): string {
  const { userName, siteCode } = currentOwner();
  return userName === null || siteCode === null ? name : `${name}_${userName}_${siteCode}`;
}
