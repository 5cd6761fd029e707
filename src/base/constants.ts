/**
 * Values that every folder may read, as long as the page lives. One folder writes each, and stores it where it must
 * outlive the page.
 */
export const VeltoConstants = {
  /** "1" turns on every debug line. */
  debugFlag: '0',
  /** Whether the native shell has its own sign-in and menu, and opens single screens of the app. */
  isNativeMode: false,
  /** "true": the app keeps stored connections. */
  userConnections: '',
  /** How often the stored connections have been listed. The first list opens the last connection by itself. */
  connectionListCount: 0,

  userId: '',
  userName: '',
  employeeName: '',
  employeeCode: '',
  /** "E" for an employee. */
  userType: '',
  /** Sent to the server when the app asks for the user's sites. */
  userLevel: '',
  userLanguage: '',
  /** Parts of the app that the user's menu leaves out, joined by "~". */
  featuresStr: '',
  /** Chooses the variant of a form's layout. */
  profileId: '',
  /** Digest of the signed-in user's password, for the password change; never written anywhere. */
  currentPassword: '',
  minPasswordLength: 0,

  /** Application (connection) name. */
  conApplNm: '',
  /** Code of the group that the application belongs to. */
  applicationGroup: '',
  /** Name of the application for the user. */
  applicationDescription: '',
  /** Labels of the application, separated by commas. The second one begins with the client's name. */
  descriptionDetails: '',
  /** Hash and package id of the installed app, from its shell. */
  applicationHashCode: '',
  applicationId: '',
  /** Address of the current connection; null as long as nobody has set one. */
  hostUrl: null as string | null,
  /** Address that the sign-in under way goes to. */
  loginHostUrl: '',
  /** Host of a page whose users sign in by a code to their phone. */
  codeLoginHost: '',
  /** Id of this device, sent with every request; a native shell may supply it. */
  deviceUuid: '',

  /** Object that a notification asks to open after sign-in. */
  pendingObjName: '',
  /** Objects whose wizards record a batch in manufacturing: names from the start page, with commas between them. */
  bmrObjName: 'NO_VALUE',

  /** Date format in which days are shown and typed; empty where they show as the server sends them. */
  displayDateFormat: '',
  /** Date format of days in rows and requests. */
  applDateFormat: 'dd/MM/yyyy',
  applDateTimeFormat: 'dd/MM/yyyy HH:mm:ss',
  /** Number of rows that a feed loads at once. The server may set another one at the sign-in. */
  pageSize: 20,
  /** First and last day of the accounting year, as the server writes days, with a comma between. */
  accountingYear: '',

  themeName: 'blue',
  themeColor: '',
  secondThemeColor: '',

  /** "0" no position on requests, "1" wanted, "2" and "3" required. */
  GEO_POS_OPTION: '0',
  currentGeoPos: '',
  currentGeoPosName: '',
  geoPosAccuracy: '',
  /** Whether requests carry the position. */
  geoPosStatus: false,

  /** "0": without a network the menus open only what can be worked on offline. */
  offlineRestriction: '0',
  /** "Y": waiting work is sent as soon as the network returns. */
  autoSync: '',
  /** "Y": the user may delete work that waits on the device. */
  showOfflineDelete: 'Y',
};
