/*
 * Sends plain alerts to the suite's own alert box, starts the busy indicator and hides open dialog
 * popups when the session changes.
 */
import { replacePlainAlert, VeltoGlobal } from '../base/index.ts';
import { VeltoAlertBox } from './alert-box.ts';
import { showBusyStack } from './loading.ts';
import { DialogPopup } from './popup.ts';

export function contribute(): void {
  replacePlainAlert((message) => void VeltoAlertBox.getInstance().showAlert(message));
  showBusyStack();
  VeltoGlobal.getInstance().events.on('sessionChanged', () => DialogPopup.hideAll());
}
