import androidBlue from './sheets/android-blue.css?url';
import androidPhone from './sheets/android-phone.css?url';
import androidTablet from './sheets/android-tablet.css?url';
import boxedFields from './sheets/boxed-fields.css?url';
import calendar from './sheets/served/calendar.css?url';
import collaboration from './sheets/collaboration.css?url';
import common from './sheets/common.css?url';
import contentChoice from './sheets/content-choice.css?url';
import contentList from './sheets/content-list.css?url';
import contentPlugin from './sheets/content-plugin.css?url';
import dashboard from './sheets/dashboard.css?url';
import dataTable from './sheets/data-table.css?url';
import desktop from './sheets/desktop.css?url';
import fieldWork from './sheets/field-work.css?url';
import iosBlue from './sheets/ios-blue.css?url';
import iosDefault from './sheets/ios-default.css?url';
import iosPhone from './sheets/ios-phone.css?url';
import iosRed from './sheets/ios-red.css?url';
import iosTablet from './sheets/ios-tablet.css?url';
import notification from './sheets/served/notification.css?url';
import orange from './sheets/orange.css?url';
import orangeLoginBar from './sheets/orange-login-bar.css?url';
import percentChart from './sheets/percent-chart.css?url';
import red from './sheets/red.css?url';
import redLoginBar from './sheets/red-login-bar.css?url';
import smallScreen from './sheets/small-screen.css?url';
import { SheetResource } from './sheet.ts';

/**
 * Sheets for single devices and themes: `plan.ts` picks a set for the page. A set's common sheet bears the name of the
 * set; a name with a dot is a sheet for one of its devices.
 */
const sets = {
  // iPhones and iPads: blue, orange (the default of a native shell), and red.
  IosSheetB: new SheetResource(iosBlue),
  'IosSheetB.phone': new SheetResource(iosPhone),
  'IosSheetB.tablet': new SheetResource(iosTablet),
  IosSheetA: new SheetResource(iosDefault),
  'IosSheetA.phone': new SheetResource(iosPhone),
  'IosSheetA.tablet': new SheetResource(iosTablet),
  RedIosSheet: new SheetResource(iosRed),
  'RedIosSheet.phone': new SheetResource(iosPhone),
  'RedIosSheet.tablet': new SheetResource(iosTablet),

  // Android is blue. The orange and the red set are for Android and computers.
  AndroidSheet: new SheetResource(androidBlue),
  // On a low page, this one takes the place of the common sheet.
  'AndroidSheet.smallScreen': new SheetResource(smallScreen),
  'AndroidSheet.phone': new SheetResource(androidPhone),
  'AndroidSheet.tablet': new SheetResource(androidTablet),
  OrangeSheet: new SheetResource(orange),
  'OrangeSheet.android': new SheetResource(orangeLoginBar),
  RedSheet: new SheetResource(red),
  'RedSheet.android': new SheetResource(redLoginBar),
  DesktopSheet: new SheetResource(desktop),
};

/**
 * Every sheet by its name. A screen that needs one calls `sheets.NAME.ensureInjected()` before it draws. A class that
 * only one feature wears belongs into a sheet beside that feature's code, which imports it.
 */
export const sheets = {
  CommonSheet: new SheetResource(common),
  ...sets,

  CollaborationSheet: new SheetResource(collaboration),
  NotificationSheet: new SheetResource(notification),
  /** For the list of a library's documents, and for the popup with "Cancel" and "Done". */
  'ContentPopupSheet.list': new SheetResource(contentList),
  'ContentPopupSheet.choice': new SheetResource(contentChoice),
  DataTableSheet: new SheetResource(dataTable),
  CalendarSheet: new SheetResource(calendar),
  FieldWorkSheet: new SheetResource(fieldWork),
  ContentPluginSheet: new SheetResource(contentPlugin),
  /** For fields outside the editor: of search, of reports and of popups. */
  BoxedFieldsSheet: new SheetResource(boxedFields),
  DashboardSheet: new SheetResource(dashboard),
  PercentChartSheet: new SheetResource(percentChart),
};
export type SheetName = keyof typeof sheets;
export const setSheets = Object.keys(sets) as SheetName[];
