import { exportToWindow, messageOf, VeltoGlobal, writeTraceLog } from '../base/index.ts';
import { isOffline } from '../net/index.ts';
import { offlineNews } from './news.ts';

const load = () => import('./index.ts');

const sendWaiting = async () => (await load()).networkFoundAndSync(String(!isOffline()));

/** The user's waiting work shows up, is sent if there is a network, and his data models are brought up to date. */
async function beginSession(): Promise<void> {
  const offline = await load();
  exportToWindow({ getEncodedQr: offline.encodeQrCode });
  await offline.tellPages();
  await sendWaiting();
  await offline.setUpDataModels();
}

const logged = (work: Promise<unknown>) =>
  void work.catch((error) => writeTraceLog(`Offline data: ${messageOf(error)}`));

export function contribute(): void {
  VeltoGlobal.getInstance().events.on('signedIn', (signedIn) => signedIn && logged(beginSession()));
  offlineNews.on('released', () => logged(sendWaiting()));
  // A native shell says the same through `networkConnected`.
  window.addEventListener('online', () => logged(load().then((offline) => offline.networkFoundAndSync('true'))));
}
