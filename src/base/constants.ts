/**
 * Values of the running session. They live as long as the page; what must survive it is kept in storage by its owner.
 */
export const VeltoConstants = {
  /** "1" turns on every debug line. */
  debugFlag: '0',
  isNativeMode: false,
  /** "true": the app keeps stored connections. */
  userConnections: '',

  userId: '',
  userName: '',
  employeeName: '',
  employeeCode: '',
  userType: '',
  userLanguage: '',
  /** Digest of the signed-in user's password, for the password change; never written anywhere. */
  currentPassword: '',
  minPasswordLength: 0,

  /** Application (connection) name. */
  conApplNm: '',
  applicationGroup: '',
  applicationDescription: '',
  descriptionDetails: '',
  applicationHashCode: '',
  /** Address of the current connection; null as long as nobody has set one. */
  hostUrl: null as string | null,

  currentObjName: '',
  currentObjType: '',
  /** Object that a notification asks to open after sign-in. */
  pendingObjName: '',
  /** Comma-terminated names of the objects that open in the observation editor. */
  bmrObjName: 'NO_VALUE',

  displayDateFormat: '',
  applDateFormat: 'dd/MM/yyyy',
  applDateTimeFormat: 'dd/MM/yyyy HH:mm:ss',
  pageSize: 20,
  columnMinLength: 10,

  themeName: 'blue',
  themeColor: '',
  secondThemeColor: '',

  /** "0" no position on requests, "1" wanted, "2" and "3" required. */
  GEO_POS_OPTION: '0',
  currentGeoPos: '',
  currentGeoPosName: '',
  geoPosAccuracy: '',
  geoPosStatus: false,

  /** "Y": waiting work is sent as soon as the network returns. */
  autoSync: '',
};
