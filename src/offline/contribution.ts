import { exportToWindow, messageOf, VeltoGlobal, writeTraceLog } from '../base/index.ts';
import { registerOfflineRoad } from '../net/index.ts';
import { offlineNews } from './news.ts';
import { encodeQrCode } from './qr-code.ts';

const load = () => import('./index.ts');

async function sendWaiting(): Promise<void> {
  const offline = await load();
  await offline.networkFoundAndSync(String(!offline.isOffline()));
}

/** The user's waiting work shows up, is sent if there is a network, and his data models are brought up to date. */
async function beginSession(): Promise<void> {
  const offline = await load();
  await offline.tellPages();
  await sendWaiting();
  await offline.setUpDataModels();
}

const logged = (work: Promise<unknown>) =>
  void work.catch((error) => writeTraceLog(`Offline data: ${messageOf(error)}`));

export function contribute(): void {
  exportToWindow({ getEncodedQr: encodeQrCode });
  registerOfflineRoad(async (request, send) => (await load()).offlineRoad(request, send));
  VeltoGlobal.getInstance().events.on('signedIn', (signedIn) =>
    // Nobody goes on with what another user had open.
    logged(signedIn ? beginSession() : load().then(({ offlineStates }) => offlineStates.clear())),
  );
  offlineNews.on('released', () => logged(sendWaiting()));
  // A native shell says the same through `networkConnected`.
  window.addEventListener('online', () => logged(load().then((offline) => offline.networkFoundAndSync('true'))));
}
