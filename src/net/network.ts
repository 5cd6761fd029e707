import { VeltoGlobal } from '../base/index.ts';
import { isPoor, nativeShell } from '../bridges/index.ts';

/** Whether the user works without the network, by his choice or because the device has none. */
export const isOffline = (): boolean => VeltoGlobal.getInstance().offline || nativeShell.networkType() === 'none';

/** Whether the network is too weak to work on. */
export async function isNetworkPoor(): Promise<boolean> {
  try {
    return isPoor(await nativeShell.checkBandwidth());
  } catch {
    return nativeShell.networkType() === 'none';
  }
}

/** Whether it makes sense to ask the server. */
export const isServerInReach = async (): Promise<boolean> => !isOffline() && !(await isNetworkPoor());

/** Describes the network for page scripts: "online:WiFi connection", for instance. */
export function checkConnection(): string {
  const names: Record<string, string> = {
    unknown: 'Unknown connection',
    ethernet: 'Ethernet connection',
    wifi: 'WiFi connection',
    '2g': 'Cell 2G connection',
    '3g': 'Cell 3G connection',
    '4g': 'Cell 4G connection',
    cellular: 'Cell generic connection',
    none: 'No network connection',
  };
  return `${navigator.onLine ? 'online' : 'offline'}:${names[nativeShell.networkType()] ?? names.unknown}`;
}
