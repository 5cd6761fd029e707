import { VeltoGlobal } from '../../base/index.ts';
import { readSyncVerdict, type TransactionRow } from '../../contract/index.ts';
import { isNetworkPoor, RequestStopped } from '../../net/index.ts';
import {
  getLastSyncAnswer,
  isOffline,
  listKept,
  sync,
  SyncStopped,
  writeOfflineDataToFile,
  type MVeltoOffline,
} from '../../offline/index.ts';

/**
 * Sends a finished transaction that waits on the device, where there is a network. Gives the key that the server has
 * for it; null while it waits on. What the server refuses is the editor's again.
 */
export async function deliver(offline: MVeltoOffline, rows: TransactionRow[], title: string): Promise<string | null> {
  // A request that was to reach the server past the device's own road has left nothing there.
  if (VeltoGlobal.getInstance().keepOnline) {
    offline.putRows(rows);
    await writeOfflineDataToFile(offline, title);
  }
  if (isOffline() || (await isNetworkPoor())) return null;
  const { objName, offlineId } = offline;
  const stopped = await sync(objName).then(
    () => null,
    (error: unknown) => {
      if (error instanceof SyncStopped) return error;
      throw error;
    },
  );
  // Another one, in front of it, may have stopped the run.
  if ((await listKept()).some((kept) => kept.offlineId === offlineId)) return null;
  if (stopped) throw new RequestStopped('errors', { status: 200, text: stopped.answer });
  const verdict = readSyncVerdict(200, getLastSyncAnswer(), offlineId);
  return verdict && 'tranId' in verdict ? verdict.tranId : '';
}
