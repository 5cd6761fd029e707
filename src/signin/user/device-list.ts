import { debugLog, messageOf, nullToEmpty, writeTraceLog } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { h, Panel } from '../../kit/index.ts';

/** The devices that are paired with this one, as the native shell tells them. */
export class DeviceList extends Panel {
  constructor() {
    super(h('div', { class: 'deviceList', role: 'list', 'aria-label': 'Paired devices' }));
  }

  /** Others see this device, and it sees them, while its Bluetooth is on. */
  showFor(isOn: boolean): void {
    this.element.hidden = !isOn;
    if (!isOn) return;
    nativeShell.exec<string>('AdvertiseDetails', 'getAdvertisingDetails').then(
      (told) => this.refreshDevicesHrzPnl(told),
      (error) => writeTraceLog(`The device does not tell its paired devices: ${messageOf(error)}`),
    );
  }

  refreshDevicesHrzPnl(told: string | null): void {
    this.element.replaceChildren();
    try {
      const { pairedDevices } = JSON.parse(told || '{}') as { pairedDevices?: Record<string, unknown>[] };
      for (const { deviceName, status, deviceType } of pairedDevices ?? [])
        this.addDeviceRow(nullToEmpty(deviceName), nullToEmpty(status), nullToEmpty(deviceType));
      if (!pairedDevices?.length) this.addDeviceRow();
    } catch (error) {
      debugLog(`Exception in refreshDevicesHrzPnl=[${messageOf(error)}]`);
    }
  }

  /** Without a device, says that there is none. */
  addDeviceRow(name?: string, status = '', type = ''): void {
    if (name === undefined)
      return this.element.replaceChildren(h('span', { class: 'bleNoDeviceFoundCss' }, 'No Devices found'));
    const picture = h('span', { class: type === 'Tab' ? 'tabIcon' : 'mobIcon' });
    const state = h('span', { class: 'bleDeviceStatusLblCss' }, status);
    state.classList.toggle('connected', status === 'connected');
    this.element.append(
      h(
        'div',
        { class: 'deviceRow', role: 'listitem' },
        h('span', { class: 'bleDevicecircle' }, picture),
        h('span', { class: 'bleDeviceNameLblCss' }, name),
        state,
      ),
    );
  }
}
