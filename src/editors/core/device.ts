import { formatDate, isTrue, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import {
  readSyncVerdict,
  readTransaction,
  type MenuEntry,
  type RowValues,
  type TransactionRow,
} from '../../contract/index.ts';
import { isNetworkPoor, RequestStopped, type TakeError } from '../../net/index.ts';
import { isObjOfflineEnabled, writeBlankForm, type ObjDetails } from '../../objects/index.ts';
import {
  getLastSyncAnswer,
  isOffline,
  listKept,
  offlineStates,
  sync,
  SyncStopped,
  writeOfflineDataToFile,
  type MVeltoOffline,
} from '../../offline/index.ts';
import { VeltoStorage } from '../../storage/index.ts';

/** States that an editor works on. */
const claimed = new WeakSet<MVeltoOffline>();

/** The state that was opened for this editor, else one of its own where the object may be worked on offline. */
export function claimState({ objName, isOfflineEnabled }: MenuEntry): MVeltoOffline | null {
  const { current } = offlineStates;
  const given = current?.objName === objName && !claimed.has(current) ? current : null;
  const staysOffline = isTrue(isOfflineEnabled) || isObjOfflineEnabled(objName);
  const state = given ?? (staysOffline ? offlineStates.open(objName) : null);
  if (state) claimed.add(state);
  return state;
}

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
  const { objName, offlineId } = offline;
  const isReachable = !isOffline() && !(await isNetworkPoor());
  const running = isReachable ? sync({ objName, takeError }) : null;
  const stopped = await running?.then(
    () => null,
    (error: unknown) => {
      if (error instanceof SyncStopped) return error;
      throw error;
    },
  );
  // A run that was under way may have sent it before, or one in front of it has got no answer.
  if ((await listKept()).some((kept) => kept.offlineId === offlineId)) return null;
  if (stopped?.offlineId === offlineId) throw new RequestStopped('errors');
  const verdict = readSyncVerdict(200, getLastSyncAnswer(), offlineId);
  return verdict && 'tranId' in verdict ? verdict.tranId : '';
}
