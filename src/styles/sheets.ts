import androidBlue from './sheets/android-blue.css?url';
import androidPhone from './sheets/android-phone.css?url';
import androidTablet from './sheets/android-tablet.css?url';
import common from './sheets/common.css?url';
import desktop from './sheets/desktop.css?url';
import everywhere from './sheets/everywhere.css?url';
import iosBlue from './sheets/ios-blue.css?url';
import iosDefault from './sheets/ios-default.css?url';
import iosPhone from './sheets/ios-phone.css?url';
import iosRed from './sheets/ios-red.css?url';
import iosTablet from './sheets/ios-tablet.css?url';
import orange from './sheets/orange.css?url';
import orangeLoginBar from './sheets/orange-login-bar.css?url';
import red from './sheets/red.css?url';
import redLoginBar from './sheets/red-login-bar.css?url';
import { SheetResource } from './sheet.ts';

/**
 * Every sheet by its name; a set's common sheet bears the name of the set. Add a feature's sheet here and have the
 * feature call `sheets.NAME.ensureInjected()` before it draws its first screen.
 */
export const sheets = {
  CommonSheet: new SheetResource(common),
  'IosSheetB.companion': new SheetResource(everywhere),

  IosSheetB: new SheetResource(iosBlue),
  'IosSheetB.phone': new SheetResource(iosPhone),
  'IosSheetB.tablet': new SheetResource(iosTablet),
  IosSheetA: new SheetResource(iosDefault),
  'IosSheetA.phone': new SheetResource(iosPhone),
  'IosSheetA.tablet': new SheetResource(iosTablet),
  RedIosSheet: new SheetResource(iosRed),
  'RedIosSheet.phone': new SheetResource(iosPhone),
  'RedIosSheet.tablet': new SheetResource(iosTablet),

  AndroidSheet: new SheetResource(androidBlue),
  'AndroidSheet.smallScreen': new SheetResource(androidBlue),
  'AndroidSheet.phone': new SheetResource(androidPhone),
  'AndroidSheet.tablet': new SheetResource(androidTablet),
  OrangeSheet: new SheetResource(orange),
  'OrangeSheet.android': new SheetResource(orangeLoginBar),
  RedSheet: new SheetResource(red),
  'RedSheet.android': new SheetResource(redLoginBar),
  DesktopSheet: new SheetResource(desktop),
};
export type SheetName = keyof typeof sheets;

/** In the page before any set, in this order. What all forms, dashboards or posts need comes between these two. */
export const startSheets: SheetName[] = ['CommonSheet', 'IosSheetB.companion'];
