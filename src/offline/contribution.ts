import { exportToWindow, messageOf, VeltoGlobal, writeTraceLog } from '../base/index.ts';
import { isOffline } from '../net/index.ts';
import { offlineNews } from './news.ts';

const load = () => import('./index.ts');

const sendWaiting = async () => (await load()).networkFoundAndSync(String(!isOffline()));

/** Counts and sends the user's waiting transactions after the sign-in, and brings his data models up to date. */
async function beginSession(): Promise<void> {
  const offline = await load();
  exportToWindow({ getEncodedQr: offline.encodeQrCode });
  logFailure(offline.updateWaitingLists());
  await sendWaiting();
  await offline.setUpDataModels();
}

const logFailure = (work: Promise<unknown>) =>
  void work.catch((error) => writeTraceLog(`Offline data: ${messageOf(error)}`));

export function contribute(): void {
  VeltoGlobal.getInstance().events.on('sessionChanged', (signedIn) => signedIn && logFailure(beginSession()));
  // While an editor had the transaction open, no sync could send it.
  offlineNews.on('released', () => logFailure(sendWaiting()));
  // A transaction that was just saved is sent in the background if its own screen has not sent it.
  offlineNews.on('changed', () => logFailure(load().then((offline) => offline.sendSavedLater())));
  // Refused files count together with refused transactions.
  offlineNews.on('files', () => logFailure(load().then((offline) => offline.updateWaitingLists())));
  // A native shell calls `networkConnected` instead.
  window.addEventListener('online', () => logFailure(load().then((offline) => offline.networkFoundAndSync('true'))));
}
