import { debugLog, messageOf, nullToEmpty, writeTraceLog } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { h, Panel } from '../../kit/index.ts';

/** The list of devices that are paired with this one. The native shell knows them. */
export class DeviceList extends Panel {
  constructor() {
    super(h('div', { class: 'deviceList', role: 'list', 'aria-label': 'Paired devices' }));
  }

  /** Shows the list while Bluetooth is on. */
  showFor(isOn: boolean): void {
    this.element.hidden = !isOn;
    if (!isOn) return;
    nativeShell.exec<string>('AdvertiseDetails', 'getAdvertisingDetails').then(
      (details) => this.refreshDevicesHrzPnl(details),
      (error) => writeTraceLog(`The paired devices cannot be read: ${messageOf(error)}`),
    );
  }

  refreshDevicesHrzPnl(details: string | null): void {
    this.element.replaceChildren();
    try {
      const { pairedDevices } = JSON.parse(details || '{}') as { pairedDevices?: Record<string, unknown>[] };
      for (const { deviceName, status, deviceType } of pairedDevices ?? [])
        this.addDeviceRow(nullToEmpty(deviceName), nullToEmpty(status), nullToEmpty(deviceType));
      if (!pairedDevices?.length) this.addDeviceRow();
    } catch (error) {
      debugLog(`Exception in refreshDevicesHrzPnl=[${messageOf(error)}]`);
    }
  }

  /** Adds the row of a device. Without a name, the list only shows that there are no devices. */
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
