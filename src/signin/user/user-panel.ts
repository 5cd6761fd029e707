import { mdiCellphoneKey, mdiLockReset, mdiLogout, mdiSwapHorizontal, mdiSync } from '@mdi/js';
import { isTrue, openScreen, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { DialogPopup, h, icon, Widget } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import { listKept, listStranded } from '../../offline/index.ts';
import { account } from '../account/account.ts';
import { readForAll } from '../account/connections.ts';
import { logoutUser } from '../account/logout.ts';
import { pinKey } from '../account/pin.ts';
import { addChangePasswordUI } from '../steps/change-password.ts';
import { openPinPopup } from '../steps/new-pin.ts';
import { DeviceList } from './device-list.ts';
import { findOtherApplications, offerApplications } from './other-applications.ts';
import { BluetoothToggle } from './preferences.ts';
import { UserImage } from './user-image.ts';
import './user-panel.css';

/** Who is signed in, where, and what he can do about it. */
class UserPanel extends DialogPopup {
  constructor() {
    super({ style: 'poupPanel user-panel', glass: 'bgGlass' }, true);
    this.events.on('hide', () => this.dispose());
    const { userId, userName, applicationDescription } = VeltoConstants;
    this.add(new UserImage({ class: 'logUserImage' }));
    this.add(new Widget(h('strong', { class: 'userNameLabel' }, userName || userId)));
    for (const text of [userId, applicationDescription, account.connection.selectedSiteDescr])
      this.add(new Widget(h('span', { class: 'userHtmlinfo' }, text)));
  }

  addEntry(text: string, picture: string, open: () => Promise<unknown>, waiting = 0): void {
    const onclick = () => {
      this.hide();
      open().catch((error) => tellFailure(error));
    };
    const count = waiting ? [h('span', { class: 'count-badge' }, String(waiting))] : [];
    this.add(new Widget(h('button', { type: 'button', class: 'optionLabel', onclick }, icon(picture), text, ...count)));
  }
}

/** Opens the panel under the user's picture. */
export async function openUserPanel(anchor: Element): Promise<void> {
  const [applications, kept, pin] = await Promise.all([
    findOtherApplications(),
    // The user must be able to log out even if storage fails.
    Promise.all([listKept(), listStranded()]).then(
      (lists) => lists.flat(),
      () => [],
    ),
    readForAll(pinKey(VeltoConstants.userId)),
  ]);
  const panel = new UserPanel();
  if (applications.length)
    panel.addEntry('Change Application', mdiSwapHorizontal, () => offerApplications(applications));
  // A page that the server hosts keeps no work on the device, and no password that a PIN could stand for.
  if (!VeltoGlobal.getInstance().isHostedMode()) {
    panel.addEntry('Offline Data', mdiSync, () => openScreen('sync'), kept.length);
    const mode = pin ? 'Change PIN' : 'Set PIN';
    // Where a native shell has signed the user in, there is no password that a PIN could stand for.
    const hasPassword = isTrue(VeltoConstants.userConnections) && VeltoConstants.currentPassword;
    if (hasPassword) panel.addEntry(mode, mdiCellphoneKey, () => openPinPopup(mode));
    const bluetooth = panel.add(new BluetoothToggle('Bluetooth Device'));
    const devices = panel.add(new DeviceList());
    bluetooth.events.on('change', (isOn) => devices.showFor(isOn));
    devices.showFor(bluetooth.isOn);
  }
  panel.addEntry('Change Password', mdiLockReset, addChangePasswordUI);
  panel.addEntry('Logout', mdiLogout, logoutUser);
  panel.showAt(anchor);
}
