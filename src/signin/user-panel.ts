/*
 * Shows who is signed in and where, with a menu of what he can do. `openUserPanel` first gathers
 * what decides the entries, then builds a new panel and adds them, so that it appears complete. A
 * click hides the panel, which also disposes of it, before the chosen action starts.
 */
import { mdiCellphoneKey, mdiLockReset, mdiLogout, mdiSwapHorizontal, mdiSync } from '@mdi/js';
import { isTrue, openScreen, VeltoConstants, VeltoGlobal } from '../base/index.ts';
import { DialogPopup, h, icon, Widget } from '../kit/index.ts';
import { tellFailure } from '../net/index.ts';
import { listKept } from '../offline/index.ts';
import { addChangePasswordUI } from './change-password.ts';
import { readForAll } from './connections.ts';
import { logoutUser } from './logout.ts';
import { openPinPopup } from './new-pin.ts';
import { findOtherApplications, offerApplications } from './other-applications.ts';
import { pinKey } from './pin.ts';
import { BluetoothToggle } from './preferences.ts';
import { signInSession } from './session.ts';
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
    for (const text of [userId, applicationDescription, signInSession.connection.selectedSiteDescr])
      this.add(new Widget(h('span', { class: 'userHtmlinfo' }, text)));
  }

  /**
   * `waiting` appears as a badge, 3 as "3"; with 0 there is none. Nobody awaits the promise that a
   * click starts, so its failure is caught here and told to the user.
   */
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
  // If `listKept` fails, the panel still opens, just without a badge. A failure of either other
  // call rejects the whole, and no panel appears.
  const [applications, kept, pin] = await Promise.all([
    findOtherApplications(),
    // Where the device keeps nothing the user still has to get out.
    listKept().catch(() => []),
    readForAll(pinKey(VeltoConstants.userId)),
  ]);
  const panel = new UserPanel();
  if (applications.length)
    panel.addEntry('Change Application', mdiSwapHorizontal, () => offerApplications(applications));
  // A page that the server hosts keeps no work on the device, and no password that a PIN could stand for.
  if (!VeltoGlobal.getInstance().isHostedMode()) {
    panel.addEntry('Offline Data', mdiSync, () => openScreen('sync'), kept.length);
    // The same words label the entry and go to `openPinPopup` as its mode, so rewording them here
    // also changes what the popup receives.
    const mode = pin ? 'Change PIN' : 'Set PIN';
    if (isTrue(VeltoConstants.userConnections)) panel.addEntry(mode, mdiCellphoneKey, () => openPinPopup(mode));
    panel.add(new BluetoothToggle('Bluetooth Device'));
  }
  panel.addEntry('Change Password', mdiLockReset, addChangePasswordUI);
  panel.addEntry('Logout', mdiLogout, logoutUser);
  panel.showAt(anchor);
}
