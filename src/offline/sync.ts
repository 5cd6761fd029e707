import {
  buildQueryString,
  debugLog,
  DynamicHashMap,
  equalsIgnoreCase,
  messageOf,
  VeltoConstants,
  VeltoGlobal,
} from '../base/index.ts';
import { readSyncVerdict, writeSentTransaction } from '../contract/index.ts';
import { VeltoAlertBox } from '../kit/index.ts';
import {
  getHostUrl,
  isNetworkPoor,
  RequestStopped,
  VeltoRequestBuilder,
  type Answer,
  type TakeError,
} from '../net/index.ts';
import { attachmentsKey, cachedAttachments, syncAttachment, whileSyncing } from './attachments.ts';
import {
  dataKeyOf,
  drop,
  isOurs,
  listKept,
  noteFailure,
  readKeptForms,
  tellWebStorage,
  walkKept,
  withoutPlace,
  type KeptTransaction,
} from './kept.ts';
import { offlineNews } from './news.ts';
import { describe, syncTodaysDashboard } from './save.ts';
import { joinForms, offlineStates, type FormTexts, type MVeltoOffline } from './state.ts';

export const connectFirst = 'This action requires network connection. \nPlease connect and try again.';

/**
 * A run has ended early: the transaction at its head was refused, its attachments were, or it got no answer. It waits,
 * like those behind it. The message is for the user; it is empty when he knows already.
 */
export class SyncStopped extends Error {
  constructor(
    readonly reason: 'refused' | 'attachments' | 'unanswered',
    message: string,
    /** Offline id of that transaction. */
    readonly offlineId: string,
  ) {
    super(message);
  }
}

/** An editor that has just saved its transaction. What the server finds wrong with it is the editor's to show. */
export interface SavingEditor {
  state: MVeltoOffline;
  takeError: TakeError;
}

interface Run {
  editor?: SavingEditor;
  /** The user goes on without waiting for the rest. */
  signal: AbortSignal;
}

async function exchange(
  kept: KeptTransaction,
  xml: string,
  { editor, signal }: Run,
  isRepeat = false,
): Promise<Answer> {
  const host = getHostUrl();
  // Someone else may have signed in since it was read, or the same user elsewhere.
  if (!isOurs(kept)) throw new SyncStopped('unanswered', '', kept.offlineId);
  const builder = new VeltoRequestBuilder('POST', `${host}/tarvex/RIADataSyncServlet`);
  builder.showLoading = false;
  builder.signal = signal;
  const isEditors = editor?.state.offlineId === kept.offlineId;
  // Why others are refused stands on the sync screen.
  builder.takeError = isEditors ? editor!.takeError : () => true;
  const envelope = DynamicHashMap.of<string | null>({
    REQUEST_DATA: buildQueryString(writeSentTransaction({ ...kept, xml })),
    FORM_NO: '-100',
    IS_SYNC_REQ: 'true',
    // Nobody is asked to connect: what does not arrive waits on.
    IS_BACKGROUND_SYNC: 'true',
  });
  try {
    return await builder.sendMapRequest(envelope);
  } catch (error) {
    if (!(error instanceof RequestStopped)) throw error;
    if (error.reason === 'errors' && error.answer) return error.answer;
    const isLost = error.reason === 'network' && !signal.aborted;
    // An editor waits. The server may have taken it, and its answer got lost: it gives the same one again.
    if (isLost && isEditors && !isRepeat && !(await isNetworkPoor()))
      return exchange(kept, xml, { editor, signal }, true);
    throw new SyncStopped('unanswered', isLost ? connectFirst : '', kept.offlineId);
  }
}

async function sendAttachments(kept: KeptTransaction): Promise<void> {
  if (!kept.attachments.length && !cachedAttachments(kept.dataKey).length) return;
  offlineNews.emit('progress', 'Syncing attachment...');
  try {
    const arrived = await syncAttachment(attachmentsKey(kept.dataKey), { offerLater: true, more: kept.attachments });
    if (arrived) return;
  } catch (error) {
    if (!(error instanceof RequestStopped)) {
      await noteFailure(kept, messageOf(error));
      throw new SyncStopped('attachments', messageOf(error), kept.offlineId);
    }
  }
  throw new SyncStopped('unanswered', '', kept.offlineId);
}

const keys = new Map<string, string>();
/** The key that the server has given a transaction which it took while this page lives; else the empty text. */
export const getSyncedKey = (offlineId: string): string => keys.get(offlineId) ?? '';

/**
 * Resolves when the server has everything of a transaction, so that it may leave the device. Gives what was sent; null
 * for one of others that was refused in the run of an editor, whose own one it does not hold up.
 */
async function send(kept: KeptTransaction, forms: FormTexts, run: Run): Promise<string | null> {
  const { objName, offlineId } = kept;
  const xml = joinForms(forms);
  const { status, text } = await exchange(kept, xml, run);
  const verdict = readSyncVerdict(status, text, offlineId);
  if (!verdict) {
    // A page of someone else comes from a network that wants to be signed in to.
    const reason = status === 200 ? connectFirst : `The server has not answered (status ${status}). Please try again.`;
    throw new SyncStopped('unanswered', reason, offlineId);
  }
  if ('refusal' in verdict) {
    const own = run.editor?.state.offlineId === offlineId ? run.editor.state : null;
    // An editor that has just begun it holds it, and saves it again. One that waited before stays in any case.
    if (!own || own.isInOfflineEdit) await noteFailure(kept, verdict.refusal);
    else if (own.isKept && (await drop(kept)).length) {
      own.isKept = false;
      syncTodaysDashboard(objName, forms, 'D');
    }
    if (run.editor && !own) return null;
    throw new SyncStopped('refused', verdict.refusal, offlineId);
  }
  keys.set(offlineId, verdict.tranId);
  await sendAttachments(kept);
  return xml;
}

/** What was taken leaves screens and device at most this often: each time costs as much as some requests. */
const dropPause = 250;

async function runThrough(run: Run): Promise<string> {
  const { state } = run.editor ?? {};
  if (state && !state.isKept) {
    await send(withoutPlace(describe(state)), state.forms, run);
    return 'Total processed : [1]';
  }
  const taken: KeptTransaction[] = [];
  let processed = 0;
  let lastXml = '';
  let dropping: Promise<unknown> = Promise.resolve();
  let droppedAt = performance.now();
  try {
    for await (const [kept, forms] of walkKept()) {
      const sent = offlineStates.isHeld(kept.offlineId) ? null : await send(kept, forms, run);
      if (sent === null) continue;
      lastXml = sent;
      taken.push(kept);
      processed++;
      // Those that a killed page leaves behind are sent again, which the server knows.
      if (performance.now() - droppedAt < dropPause) continue;
      await dropping;
      dropping = drop(...taken.splice(0));
      dropping.catch(() => {});
      droppedAt = performance.now();
    }
  } finally {
    if (lastXml) tellWebStorage((store) => store.set('LAST_TRANS_XML', lastXml));
    await Promise.all([dropping, drop(...taken)]);
  }
  if (processed) offlineNews.emit('progress', 'Syncing data complete');
  else await syncAttachment('ATTACH_CACHING_IDS');
  return `Total processed : [${processed}]`;
}

async function runVisibly(editor?: SavingEditor): Promise<string> {
  const state = VeltoGlobal.getInstance();
  const leaving = new AbortController();
  const work = () => runThrough({ editor, signal: leaving.signal });
  state.setSyncRunning(true);
  try {
    return await whileSyncing('Synchronising data', work, () => leaving.abort());
  } finally {
    state.setSyncRunning(false);
  }
}

let lastRun: Promise<unknown> = Promise.resolve();

/**
 * Sends what waits, in the order of saving, and rejects with a SyncStopped at the first that does not get through. An
 * editor that has just saved its transaction makes itself known: refused, a new one leaves the device, as the editor
 * holds it.
 */
export function sync(editor?: SavingEditor): Promise<string> {
  const begun = lastRun.then(() => runVisibly(editor));
  lastRun = begun.catch(() => {});
  return begun;
}

export const getOfflineTransCnt = async (): Promise<number> => (await listKept()).length;
export const getOfflineFailedTransCnt = async (): Promise<number> =>
  (await listKept()).filter(({ failure }) => failure).length;

/** The network is back, as the native shell or the browser tells. What the server has refused holds up the run. */
export async function networkFoundAndSync(isNetwork: string): Promise<void> {
  const isWanted = equalsIgnoreCase(isNetwork, 'true') && equalsIgnoreCase(VeltoConstants.autoSync, 'Y');
  if (!isWanted || VeltoGlobal.getInstance().isSyncRunning()) return;
  try {
    if (await isNetworkPoor()) return;
    const waiting = await listKept();
    if (!waiting.length || waiting.some(({ failure }) => failure)) return;
    debugLog(`onSuccess :: result : [${await sync()}]`);
  } catch (error) {
    debugLog(`onFailure :: reason : [${messageOf(error)}]`);
    // It may be days since he has saved it, and he is at something else now.
    if (error instanceof SyncStopped && error.reason !== 'unanswered')
      void VeltoAlertBox.getInstance().showAlert(error.message, 'Offline Data');
  }
}

async function remove(kept: KeptTransaction): Promise<boolean> {
  const forms = await readKeptForms(kept);
  // What a run has just sent may be on the server already.
  if (VeltoGlobal.getInstance().isSyncRunning() || !(await drop(kept)).length) return false;
  tellWebStorage((store) => store.remove(attachmentsKey(kept.dataKey)));
  syncTodaysDashboard(kept.objName, forms, 'D');
  return true;
}

/** Deletes a waiting transaction when the user confirms it; false when it stays. */
export async function performOfflineDelete(kept: KeptTransaction): Promise<boolean> {
  if (VeltoGlobal.getInstance().isSyncRunning()) return false;
  const question = 'Are you sure want to delete this transaction?';
  return (await VeltoAlertBox.getInstance().showConfirm(question)) && remove(kept);
}

/** Deletes the waiting transaction of an object's current editor, for a summary page whose user has confirmed it. */
export async function performOfflineAction(action: string, objName: string): Promise<boolean> {
  if (!equalsIgnoreCase(action, 'Delete')) return false;
  const dataKey = dataKeyOf(objName);
  const kept = (await listKept()).find((other) => other.dataKey === dataKey);
  return kept !== undefined && remove(kept);
}
