import { VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { expectDateFormats } from '../../net/index.ts';
import { lastSignIn, setOwner } from '../../storage/index.ts';

/** A user whom the native shell has signed in itself. */
export interface HandedOver {
  user: string;
  application: string;
  hostUrl: string;
  employeeCode?: string;
  /** "N": work that waits on the device is sent only when the user asks for it. */
  autoSync?: string;
}

/** Begins the session of such a user, at the start of the app and after the end of an earlier session. */
export function takeOver({ user, application, hostUrl, employeeCode = '', autoSync }: HandedOver): void {
  Object.assign(VeltoConstants, {
    userId: user,
    conApplNm: application,
    hostUrl,
    loginHostUrl: hostUrl,
    employeeCode,
    autoSync: autoSync || 'Y',
    GEO_POS_OPTION: lastSignIn.positionOption.text || VeltoConstants.GEO_POS_OPTION,
  });
  expectDateFormats();
  const site = lastSignIn.userName.text === user ? lastSignIn.siteCode.text : '';
  void setOwner(user, site);
  const state = VeltoGlobal.getInstance();
  state.connectionMode = 'ONLINE';
  state.setSignedIn(true);
  state.events.emit('started', state);
}
