import { formatDate, isTrue, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { readTransaction, type MenuEntry, type RowValues, type TransactionRow } from '../../contract/index.ts';
import { isNetworkPoor, RequestStopped, type TakeError } from '../../net/index.ts';
import { isObjOfflineEnabled, writeBlankForm, type ObjDetails } from '../../objects/index.ts';
import {
  getSyncedKey,
  isOffline,
  listKept,
  offlineStates,
  sync,
  SyncStopped,
  writeOfflineDataToFile,
  type MVeltoOffline,
} from '../../offline/index.ts';
import { NotSaved, VeltoStorage } from '../../storage/index.ts';

/** What the device is to hold of a transaction, where its object may be worked on offline. */
export const openState = ({ objName, isOfflineEnabled }: MenuEntry): MVeltoOffline | null =>
  isTrue(isOfflineEnabled) || isObjOfflineEnabled(objName) ? offlineStates.open(objName) : null;

/** What the server has put into its last new row of a form. */
interface Beginning {
  day: string;
  values: RowValues;
}

const keyOf = ({ objName }: ObjDetails, formNo: number) => `${objName}_${formNo}_BLANK_ROW`;
const today = () => formatDate(new Date(), VeltoConstants.applDateFormat);

/** Notes how the server begins a row of the form, for work without it. */
export const keepBeginning = (details: ObjDetails, { formNo, values }: TransactionRow): Promise<void> =>
  VeltoStorage.setItem(keyOf(details, formNo), JSON.stringify({ day: today(), values } satisfies Beginning));

/** A new row that the server has not been asked for. It begins like the server's last one, and with today's date. */
export async function beginRow(details: ObjDetails, formNo: number, domId: number): Promise<TransactionRow> {
  const layout = details.getLayout(formNo) ?? { fields: [], groupBoxes: [], keyFields: [] };
  const [blank] = readTransaction(writeBlankForm(details.objName, layout)).rows;
  const kept = await VeltoStorage.getItem(keyOf(details, formNo));
  const { day = '', values = {} } = kept ? (JSON.parse(kept) as Beginning) : {};
  const fresh = Object.entries(values).map(([name, value]) => [name, value && value === day ? today() : value]);
  return { ...blank!, formNo, domId, values: { ...blank!.values, ...(Object.fromEntries(fresh) as RowValues) } };
}

/**
 * Sends a finished transaction that waits on the device, where there is a network. Gives the key that the server has
 * for it; null while it waits on. What the server refuses is the editor's again.
 */
export async function deliver(
  offline: MVeltoOffline,
  rows: TransactionRow[],
  title: string,
  takeError: TakeError,
): Promise<string | null> {
  // A request that was to reach the server past the device's own road has left nothing there.
  if (VeltoGlobal.getInstance().keepOnline) {
    offline.putRows(rows);
    await writeOfflineDataToFile(offline, title);
  }
  const isReachable = !isOffline() && !(await isNetworkPoor());
  const running = isReachable ? sync({ state: offline, takeError }) : null;
  const stopped = await running?.then(
    () => null,
    (error: unknown) => {
      if (error instanceof SyncStopped) return error;
      throw error;
    },
  );
  const { offlineId } = offline;
  if (stopped?.reason === 'refused' && stopped.offlineId === offlineId) throw new RequestStopped('errors');
  if (!offline.isKept && !getSyncedKey(offlineId)) throw new NotSaved();
  // One in front of it may have got no answer.
  const isWaiting = offline.isKept && (await listKept()).some((kept) => kept.offlineId === offlineId);
  return isWaiting ? null : getSyncedKey(offlineId);
}
