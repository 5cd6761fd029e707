import { mdiCellphoneKey, mdiLockReset, mdiLogout, mdiMapMarkerOutline, mdiSwapHorizontal, mdiSync } from '@mdi/js';
import { isTrue, openScreen, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { openMyPlaces } from '../../bridges/bundle/index.ts';
import { DialogPopup, h, icon, Widget } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import { listWaiting, listRefusedFiles, listStranded } from '../../offline/index.ts';
import { account } from '../account/account.ts';
import { logoutUser } from '../account/logout.ts';
import { storedPin } from '../account/pin.ts';
import { addChangePasswordUI } from '../steps/change-password.ts';
import { openPinPopup } from '../steps/new-pin.ts';
import { DeviceList } from './device-list.ts';
import { findOtherApplications, offerApplications } from './other-applications.ts';
import { BluetoothToggle } from './preferences.ts';
import { UserImage } from './user-image.ts';
import './user-panel.css';

/** The panel of the signed-in user, with his application, his site, and buttons for his account. */
class UserPanel extends DialogPopup {
  constructor() {
    super({ style: 'poupPanel user-panel', glass: 'bgGlass' }, true);
    const { userId, userName, applicationDescription } = VeltoConstants;
    this.add(new UserImage({ class: 'logUserImage' }));
    this.add(new Widget(h('strong', { class: 'userNameLabel' }, userName || userId)));
    for (const text of [userId, applicationDescription, account.connection.selectedSiteDescr])
      this.add(new Widget(h('span', { class: 'userHtmlinfo' }, text)));
  }

  /** Adds a button. It shows how many transactions and files are `waiting`, and how many of them were refused. */
  addEntry(
    text: string,
    picture: string,
    open: () => Promise<unknown>,
    waiting: readonly { failure: string }[] = [],
  ): void {
    const onclick = () => {
      this.hide();
      open().catch((error) => tellFailure(error));
    };
    const refused = waiting.filter(({ failure }) => failure).length;
    const note = refused ? [h('span', { class: 'refused-note' }, `${refused} refused`)] : [];
    const count = waiting.length ? [h('span', { class: 'count-badge' }, String(waiting.length))] : [];
    const parts = [icon(picture), text, ...note, ...count];
    this.add(new Widget(h('button', { type: 'button', class: 'optionLabel', onclick }, ...parts)));
  }
}

/** Opens the panel under the user's picture. */
export async function openUserPanel(anchor: Element): Promise<void> {
  const [applications, waiting, pin] = await Promise.all([
    findOtherApplications(),
    // The user must be able to log out even if storage fails.
    Promise.all([listWaiting(), listStranded(), listRefusedFiles()]).then(
      (lists) => lists.flat(),
      () => [],
    ),
    storedPin(VeltoConstants.userId).find(),
  ]);
  const panel = new UserPanel();
  if (applications.length)
    panel.addEntry('Change Application', mdiSwapHorizontal, () => offerApplications(applications));
  panel.addEntry('My Places', mdiMapMarkerOutline, async () => openMyPlaces());
  // A page that the server hosts keeps no work on the device, and no password that a PIN could stand for.
  if (!VeltoGlobal.getInstance().isHostedMode()) {
    panel.addEntry('Offline Data', mdiSync, () => openScreen('sync'), waiting);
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
