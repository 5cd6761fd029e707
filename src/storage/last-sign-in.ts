import { deviceValue } from './values.ts';

/** What the last sign-in has left on the device. The sign-in writes it; pages and page scripts read it at any time. */
export const lastSignIn = {
  userName: deviceValue('userName'),
  siteCode: deviceValue('siteCode'),
  hostUrl: deviceValue('hostUrl'),
  /** First part of the names of what belongs to one connection. */
  connection: deviceValue('curConnection'),
  /** JSON: description and group by application, parted by "~". */
  applicationGroups: deviceValue('applGrpDetails'),
  /** Labels of the application, parted by commas. */
  labels: deviceValue('DESCDETAILS'),
  /** Whether the server wants positions: `VeltoConstants.GEO_POS_OPTION`. */
  positionOption: deviceValue('GEO_POS_OPTION'),
};
