import { deviceValue } from './values.ts';

/**
 * Values that the last sign-in has stored on the device. The sign-in writes them; pages and page scripts read them at
 * any time.
 */
export const lastSignIn = {
  userName: deviceValue('userName'),
  siteCode: deviceValue('siteCode'),
  hostUrl: deviceValue('hostUrl'),
  /** Prefix of the names of all values that belong to one connection. */
  connection: deviceValue('curConnection'),
  /** JSON: description and group by application, separated by "~". */
  applicationGroups: deviceValue('applGrpDetails'),
  /** Labels of the application, separated by commas. */
  labels: deviceValue('DESCDETAILS'),
  /** Whether the server wants positions: `VeltoConstants.GEO_POS_OPTION`. */
  positionOption: deviceValue('GEO_POS_OPTION'),
};
