import { mdiBluetooth } from '@mdi/js';
import { Events, messageOf, writeLog } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { h, icon, Widget } from '../../kit/index.ts';
import { askForChange, tellFailure } from '../../net/index.ts';
import { deviceValue } from '../../storage/index.ts';

/** Stores a preference of the user on the server. */
export async function setUserPreference(objName: string, name: string, value: string): Promise<void> {
  const preference = { OBJ_NAME: objName, PREF_NAME: name, PREF_VAL: value, PREF_VAL_TYPE: 'String' };
  const parameters = { ACTION: 'SET_USER_PREF', ...preference };
  const servlet = 'WebQXTRequestHandlerServlet';
  await askForChange({ servlet, parameters, method: 'POST', quiet: true }, 'repeat');
}

/** Switches the device's visibility to others: "Yes" or "No". Returns its answer, or the message of a failure. */
export function updateToggleValue(value: string): Promise<unknown> {
  writeLog(`[In updateToggleValue method]toggle val::[ ${value} ]`);
  return nativeShell.exec('AdvertiseDetails', 'updateToggleValue', [value]).catch(messageOf);
}

const bluetooth = 'bluetoothDevice';
const isVisible = deviceValue(bluetooth);

/** A switch for the device's visibility to others. If the server refuses a change, it switches back. */
export class BluetoothToggle extends Widget {
  readonly events = new Events<{ change: boolean }>();

  constructor(label: string) {
    const name = h('span', { class: 'togglePnlName' }, label);
    super(
      h('button', { type: 'button', role: 'switch', class: 'optionLabel bleoutertglHzPnl' }, icon(mdiBluetooth), name),
    );
    this.element.append(h('span', { class: 'switch-track' }));
    this.show(isVisible.text === 'Yes');
    this.listen(this.element, 'click', () => this.flip());
  }

  get isOn(): boolean {
    return this.element.ariaChecked === 'true';
  }

  private show(on: boolean): void {
    this.element.ariaChecked = String(on);
  }

  private async flip(): Promise<void> {
    this.show(!this.isOn);
    const value = this.isOn ? 'Yes' : 'No';
    try {
      await setUserPreference('user_info', bluetooth, value);
      await isVisible.save(value);
      await updateToggleValue(value);
      this.events.emit('change', this.isOn);
    } catch (error) {
      this.show(!this.isOn);
      tellFailure(error);
    }
  }
}
