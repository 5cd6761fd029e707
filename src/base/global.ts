import { busyStack } from './busy.ts';
import { Events } from './events.ts';
import { endSessionValues } from './per-session.ts';
import { screenRegistry, type AppScreen } from './screens.ts';
import { equalsIgnoreCase } from './texts.ts';

export type DeviceOS = 'iOS' | 'Android' | 'Other';
export type DeviceType = 'Mobile' | 'Tablet';
export type OSVersion =
  | 'iOS6to9' | 'iOSOther' | 'Android6' | 'Android5' | 'Android4' | 'Android3' | 'AndroidOther' | ''; // prettier-ignore
/** "ONLINE" after a sign-in at the server, "AUTO" after one that the device has checked without a network. */
export type ConnectionMode = 'ONLINE' | 'AUTO';
/** "MV" if the app itself signs the user in, "TarvexVelto" if a web page of the suite does. */
export type LoginMode = 'MV' | 'TarvexVelto' | '';

interface StateNews {
  /** At sign-in, at sign-out, and when the user changes the application or site. True while somebody is signed in. */
  sessionChanged: boolean;
  /** The user has signed in, and his first screen shows. */
  started: VeltoGlobal;
  syncRunning: boolean;
  /** Number of transactions and files on the device that the server has refused. */
  refusedCount: number;
  menuCollapsed: boolean;
}

/** State that every screen shares. One folder writes a field, all others read it; lint checks that. */
export class VeltoGlobal {
  private static instance: VeltoGlobal | undefined;
  static getInstance(): VeltoGlobal {
    return (this.instance ??= new VeltoGlobal());
  }
  private constructor() {}

  readonly events = new Events<StateNews>();

  deviceOS: DeviceOS = 'Other';
  deviceType: DeviceType = 'Mobile';
  osVersion: OSVersion = '';
  batteryStatus = '';
  imeiNumber = '';
  /** The app's own folder on the device, with a slash at its end. */
  localFilesFolder = '';

  loginMode: LoginMode = '';
  connectionMode: ConnectionMode = 'ONLINE';
  /** "MOBILE" or "BROWSER"; many screens lay themselves out by it. */
  callerInterface = 'MOBILE';
  /** The server has ended the session. The next sign-in leads back to `currentPath`. */
  sessionOut = false;
  /** The sign-in has opened again after the end of the session. */
  loginReopened = false;
  /** A new version of the app runs for the first time. */
  appUpdated = false;
  /** The user works offline by choice. */
  offline = false;
  /** The sign-in has tried the server once since the start of the app. */
  networkProbed = false;
  /** Offline-enabled editors work with the server too. */
  keepOnline = false;
  /** The user cannot choose another device type when he signs in. */
  deviceLocked = false;

  /**
   * Path of the screen that opens after the next sign-in, "SOC.G1" for instance: four characters name the destination,
   * the others an item in it.
   */
  redirectPath = '';
  /** The user came by tapping a notification. */
  openedFromNotification = false;
  /** Name of the destination that the user has opened last, "Dashboard" for instance. */
  returnScreenName = '';
  /** Path of the destination that the user has opened last. */
  currentPath = '';
  currentScreen: AppScreen | null = null;
  /** The screen with which the session has begun: the start panel, a menu, or the first screen of a native start. */
  homeScreen: AppScreen | null = null;
  homeTitle = '';

  /** "/" + connection key + "./": begins the storage keys of the current connection. */
  connectionKeyPath = '';

  sideMenuWidth = 0;

  private hosted = false;
  private signedIn = false;
  private syncing = false;
  private refused = 0;
  private collapsed = false;

  /** Whether a page of the server hosts the app. It has no shell then, and saves nothing on the device. */
  isHostedMode(): boolean {
    (window as { hostedModeValue?: string }).hostedModeValue = String(this.hosted);
    return this.hosted;
  }
  setHostedMode(hosted: boolean): void {
    this.hosted = hosted;
  }
  /** Sets the hosted mode by the text of the page element: "True" in any letter case means hosted. */
  setHostedModeText(text: string): void {
    this.hosted = equalsIgnoreCase(text, 'True');
  }

  isSignedIn(): boolean {
    return this.signedIn;
  }
  /**
   * Called at sign-in, at sign-out, and when the user changes the application or site. Ends all screens and values of
   * the session before.
   */
  setSignedIn(signedIn: boolean): void {
    this.signedIn = signedIn;
    screenRegistry.clear();
    endSessionValues();
    this.sideMenuWidth = 0;
    this.events.emit('sessionChanged', signedIn);
    // Tells page scripts that listen to the browser's history. The app's own listeners ignore this event.
    window.dispatchEvent(new PopStateEvent('popstate', { state: history.state }));
  }

  /** Sets the device type. The start reads it from the device; the user may choose another one when he signs in. */
  setDeviceType(type: DeviceType): void {
    this.deviceType = type;
  }

  isSyncRunning(): boolean {
    return this.syncing;
  }
  setSyncRunning(running: boolean): void {
    this.syncing = running;
    this.events.emit('syncRunning', running);
  }

  getRefusedCount(): number {
    return this.refused;
  }
  setRefusedCount(count: number): void {
    this.refused = count;
    this.events.emit('refusedCount', count);
  }

  isMenuCollapsed(): boolean {
    return this.collapsed;
  }
  setMenuCollapsed(collapsed: boolean): void {
    // Each open screen reports the same value when the device has turned.
    if (collapsed === this.collapsed) return;
    this.collapsed = collapsed;
    this.events.emit('menuCollapsed', collapsed);
  }

  /** Sets the host with which page scripts and the server's own forms begin their addresses. */
  setPageHostUrl(hostUrl: string): void {
    (window as { hostURL?: string }).hostURL = hostUrl;
  }

  setLoading(busy: boolean): void {
    if (busy) busyStack.push();
    else busyStack.pop();
  }
  setLoadingInfo(text: string): void {
    busyStack.setInfo(text);
  }

  /** Whether the next sign-in leads to an item, not only to a destination. */
  hasRedirect(): boolean {
    return this.redirectPath.length > 4;
  }
}
